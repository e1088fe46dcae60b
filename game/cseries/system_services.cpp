#include "cseries/system_services.h"

#include "cseries/exit_procedures.h"
#include "cseries/resource_strings.h"
#include "cseries/text.h"
#include "platform/clock.h"
#include "platform/message_box.h"
#include "platform/system.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace vask {

namespace {

constexpr char default_user_name[] = "Stranger";
constexpr int32_t resource_string_size = 255;

struct {
    void (*before)();
    void (*after)();
} alert_hooks;

struct {
    bool (*procedure)();
    int32_t identifier; // of the task installed last
    int16_t frequency;
    bool is_running;
    uint32_t last_tick;
    uint64_t elapsed; // milliseconds, beyond the tick count's wrap
    uint64_t calls_made;
    uint32_t time; // of the call being made
} timer_task;

uint64_t get_timer_task_calls_due()
{
    const uint32_t now = machine_tick_count();
    timer_task.elapsed += now - timer_task.last_tick;
    timer_task.last_tick = now;
    return std::max<uint64_t>(timer_task.elapsed * static_cast<uint64_t>(timer_task.frequency) / 1000, 1);
}

} // namespace

void initialize_system_layer() {}

uint32_t machine_tick_count() { return platform::milliseconds(); }

void get_name_from_system(char *name, int16_t size)
{
    const std::string user = platform::get_user_name();
    copy_text(name, size, user.empty() ? default_user_name : user.c_str());
}

char *get_resource_string(char *destination, int16_t list, int16_t index)
{
    copy_text(destination, resource_string_size, find_resource_string(list, index));
    return destination;
}

uint8_t *get_resource_pstring(uint8_t *destination, int16_t list, int16_t index)
{
    char text[resource_string_size];
    const size_t length = std::strlen(get_resource_string(text, list, index));
    destination[0] = static_cast<uint8_t>(length);
    std::memcpy(destination + 1, text, length);
    return destination;
}

int16_t count_resource_strings(int16_t list)
{
    int16_t count = 0;
    while (*find_resource_string(list, count))
        ++count;
    return count;
}

void alert_printf(const char *format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);

    if (alert_hooks.before)
        alert_hooks.before();
    platform::show_message_box("", text);
    if (alert_hooks.after)
        alert_hooks.after();
}

void set_alert_hooks(void (*before)(), void (*after)()) { alert_hooks = {before, after}; }

void string_list_alert(int16_t kind, int16_t, int16_t, int16_t)
{
    constexpr int16_t fatal_alert = 0;
    if (kind != fatal_alert)
        return;
    call_atexit_functions();
    std::exit(-1);
}

int32_t debug_break(const char *, ...) { return 0; }

int32_t rsprintf(...) { return debug_break("rsprintf not implemented!"); }

int32_t install_timer_task(int16_t frequency, bool (*procedure)())
{
    if (frequency <= 0 || !procedure)
        return -1;
    timer_task = {procedure, timer_task.identifier + 1, frequency, timer_task.is_running, machine_tick_count(), 0, 0, 0};
    return timer_task.identifier;
}

void remove_timer_task(int32_t) { timer_task.procedure = nullptr; }

void run_timer_task()
{
    // The task's own procedure may come by here again, remove the task or install another.
    if (!timer_task.procedure || timer_task.is_running)
        return;
    timer_task.is_running = true;
    const int32_t task = timer_task.identifier;
    const uint64_t calls_due = get_timer_task_calls_due();
    while (timer_task.procedure && timer_task.identifier == task && timer_task.calls_made < calls_due) {
        ++timer_task.calls_made;
        timer_task.time = timer_task.last_tick -
            static_cast<uint32_t>((calls_due - timer_task.calls_made) * 1000 / static_cast<uint64_t>(timer_task.frequency));
        const bool goes_on = timer_task.procedure();
        if (!goes_on && timer_task.identifier == task)
            timer_task.procedure = nullptr;
    }
    timer_task.is_running = false;
}

void forget_timer_task_calls()
{
    if (timer_task.procedure)
        timer_task.calls_made = get_timer_task_calls_due();
}

uint32_t get_timer_task_time() { return timer_task.time; }

uint32_t get_time_until_timer_task()
{
    constexpr uint32_t without_task = 30;
    if (!timer_task.procedure)
        return without_task;
    get_timer_task_calls_due(); // brings the elapsed time up to date
    const uint64_t frequency = static_cast<uint64_t>(timer_task.frequency);
    const uint64_t due = ((timer_task.calls_made + 1) * 1000 + frequency - 1) / frequency;
    return due > timer_task.elapsed ? static_cast<uint32_t>(due - timer_task.elapsed) : 0;
}

void c_to_pstring(char *text)
{
    const size_t length = std::min<size_t>(std::strlen(text), 255);
    std::memmove(text + 1, text, length);
    text[0] = static_cast<char>(length);
}

void convert_mac_characters(char *text, int32_t length)
{
    for (int32_t i = 0; i < length; ++i)
        switch (static_cast<uint8_t>(text[i])) {
        case '\t': text[i] = ' '; break;
        case 201: text[i] = '.'; break;
        case 208:
        case 209: text[i] = '-'; break;
        case 210:
        case 211: text[i] = '"'; break;
        case 212:
        case 213: text[i] = '\''; break;
        }
}

} // namespace vask
