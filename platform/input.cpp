#include "platform/input.h"

#include "platform/clock.h"
#include "platform/display.h"
#include "platform/display_window.h"

#include <SDL.h>
#include <SDL_syswm.h>
#ifdef SDL_VIDEO_DRIVER_X11
#include <X11/XKBlib.h>
#include <X11/keysym.h>
#endif
#include <algorithm>
#include <bitset>
#include <deque>
#include <optional>
#include <utility>

namespace platform {

namespace {

// Buttons stand behind the keys in one table.
constexpr int16_t first_button = key_code_count;
constexpr int16_t table_size = first_button + mouse_button_count;
constexpr int16_t no_change = -1; // only the pointer moved
constexpr int16_t no_key = 0;     // only text came

// More than anybody types while nothing reads.
constexpr size_t maximum_waiting = 2000;

struct pointer_position {
    int16_t x, y;
};

struct input_event {
    uint32_t time;
    int16_t code;
    bool is_down;
    pointer_position pointer;
    char32_t character; // that the key typed

    bool is_key_press() const { return is_down && code < first_button; }
};

struct {
    std::deque<input_event> waiting;
    std::deque<window_event> window_events;
    std::bitset<table_size> down;
    std::deque<typed_key> typed;
    pointer_position pointer; // at the moment that was applied last
    pointer_position latest_pointer;
    bool pointer_is_away;               // from the window
    bool pointer_is_in_image = true;    // not on a black bar beside it
    uint32_t last_asked;                // when the system's events were last taken
    std::optional<uint32_t> server_lag; // our clock less the display server's
    std::deque<uint32_t> message_ages;  // of the server's messages, until their turn comes among the events
} input;

void apply_oldest()
{
    const input_event &event = input.waiting.front();
    if (event.code != no_change)
        input.down[size_t(event.code)] = event.is_down;
    input.pointer = event.pointer;
    input.waiting.pop_front();
}

void add_event(int16_t code, bool is_down, uint32_t time = milliseconds(), char32_t character = 0)
{
    const input_event event = {time, code, is_down, input.latest_pointer, character};
    if (code == no_change && !input.waiting.empty() && input.waiting.back().code == no_change &&
        input.waiting.back().time == event.time) {
        input.waiting.back() = event;
        return;
    }
    input.waiting.push_back(event);
    if (input.waiting.size() > maximum_waiting)
        apply_oldest();
}

int16_t convert_button(uint8_t system_button)
{
    switch (system_button) {
    case SDL_BUTTON_LEFT: return left_button;
    case SDL_BUTTON_RIGHT: return right_button;
    case SDL_BUTTON_MIDDLE: return middle_button;
    default: return mouse_button_count;
    }
}

char32_t take_character(const char *&text) // UTF-8
{
    const auto first = uint8_t(*text++);
    int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
    char32_t character = more ? first & (0x3F >> more) : first;
    for (; more > 0 && *text; --more)
        character = character << 6 | (uint8_t(*text++) & 0x3F);
    return character;
}

#ifdef SDL_VIDEO_DRIVER_X11
// What the X server has for a key in the layout that is chosen now: older SDL keeps to the one that it has started with.
KeySym get_server_symbol(SDL_Scancode key, uint16_t modifiers = 0)
{
    constexpr uint8_t codes[] = {0, 0, 0, 0, 38, 56, 54, 40, 26, 41, 42, 43, 31, 44, 45, 46, 58, 57, 32, 33, 24, 27, 39, 28, 30,
        55, 25, 53, 29, 52, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 0, 0, 0, 0, 0, 20, 21, 34, 35, 51, 51, 47, 48, 49, 59, 60,
        61};
    const uint8_t code = key == SDL_SCANCODE_RALT ? 108 : key < std::size(codes) ? codes[key] : 0;
    SDL_SysWMinfo window;
    SDL_VERSION(&window.version);
    if (!code || !SDL_GetWindowWMInfo(SDL_GetKeyboardFocus(), &window) || window.subsystem != SDL_SYSWM_X11)
        return NoSymbol;
    XkbStateRec state{};
    XkbGetState(window.info.x11.display, XkbUseCoreKbd, &state);
    const int level = (modifiers & KMOD_SHIFT ? 1 : 0) + (modifiers & KMOD_MODE ? 2 : 0);
    return XkbKeycodeToKeysym(window.info.x11.display, code, state.group, level);
}
#endif

// What a key types where no text comes for it: SDL sends none while text input is off, and newer SDL none with Alt.
char32_t get_sign_of_key(const SDL_Keysym &key)
{
    if (SDL_IsTextInputActive() && !(key.mod & KMOD_ALT))
        return 0;
#ifdef SDL_VIDEO_DRIVER_X11
    if (const KeySym symbol = get_server_symbol(key.scancode, key.mod); symbol != NoSymbol)
        return symbol < 0x100 ? char32_t(symbol) : 0; // Unicode begins alike
#endif
    if (key.sym < ' ' || key.sym == SDLK_DELETE || key.sym & SDLK_SCANCODE_MASK)
        return 0;
    return char32_t(key.mod & KMOD_SHIFT ? SDL_toupper(key.sym) : key.sym);
}

void take_window_message(uint8_t message)
{
    switch (message) {
    case SDL_WINDOWEVENT_FOCUS_LOST:
        for (const mouse_button button : {left_button, right_button, middle_button}) // the release may go to another window
            add_button_event(button, false);
        add_window_event(window_event::focus_lost);
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED: add_window_event(window_event::focus_gained); break;
    case SDL_WINDOWEVENT_ENTER:
    case SDL_WINDOWEVENT_LEAVE: input.pointer_is_away = message == SDL_WINDOWEVENT_LEAVE; break;
    case SDL_WINDOWEVENT_CLOSE: add_window_event(window_event::close_asked); break; // no SDL_QUIT beside the hidden window
    case SDL_WINDOWEVENT_SHOWN:
    case SDL_WINDOWEVENT_EXPOSED:
    case SDL_WINDOWEVENT_SIZE_CHANGED:
    case SDL_WINDOWEVENT_RESTORED: show_screen_again(); break;
    }
}

// Under X11, SDL stamps an event when it is asked for it; the server's own message, which comes just
// before, says when it happened. The message that came soonest tells how the two clocks stand.
uint32_t get_server_message_age([[maybe_unused]] const SDL_SysWMmsg &message)
{
#ifdef SDL_VIDEO_DRIVER_X11
    const XEvent &event = message.msg.x11.event;
    // Events of the server's input extension all begin so. Newer SDL has buttons and moves from it; older SDL tells of a move
    // just after the raw one.
    struct extension_event {
        XGenericEvent head;
        Time time;
    };
    const auto *extended = event.type == GenericEvent ? static_cast<const extension_event *>(event.xcookie.data) : nullptr;
    const bool has_time = extended || (event.type >= KeyPress && event.type <= MotionNotify);
    if (message.subsystem == SDL_SYSWM_X11 && has_time && !event.xany.send_event) {
        const Time time = extended ? extended->time : event.xkey.time; // keys, buttons and moves begin alike
        const uint32_t lag = milliseconds() - uint32_t(time);
        if (!input.server_lag || int32_t(lag - *input.server_lag) < 0)
            input.server_lag = lag;
        return lag - *input.server_lag;
    }
#endif
    return 0;
}

// Newer SDL keeps a message no longer than until it has told us of it.
int note_message_age(void *, SDL_Event *event)
{
    if (event->type == SDL_SYSWMEVENT)
        input.message_ages.push_back(get_server_message_age(*event->syswm.msg));
    return 0;
}

// Keys that only put an accent on the next letter are missing in SDL's keymap, but not in the X server's.
char32_t get_accent_of_key([[maybe_unused]] uint8_t key)
{
#ifdef SDL_VIDEO_DRIVER_X11
    constexpr char32_t accents[] = U"`´^~¯˘˙¨˚˝ˇ¸˛"; // from XK_dead_grave on
    const KeySym symbol = get_server_symbol(SDL_Scancode(key));
    if (symbol >= XK_dead_grave && symbol <= XK_dead_ogonek)
        return accents[symbol - XK_dead_grave];
#endif
    return 0;
}

void take_pointer(int32_t x, int32_t y)
{
    input.pointer_is_in_image = convert_window_position(x, y, input.latest_pointer.x, input.latest_pointer.y);
}

} // namespace

void take_text(const char *text, uint32_t time, const SDL_KeyboardEvent &key)
{
    if (key.repeat) // the system's repetitions are none of ours
        return;
    if (key.type == SDL_KEYDOWN && !input.waiting.empty() && input.waiting.back().is_key_press())
        input.waiting.back().character = take_character(text);
    while (*text) { // accents and input methods may keep their keys to themselves
        add_event(no_key, true, time, take_character(text));
        add_event(no_key, false, time);
    }
}

void take_text_input(bool take)
{
    if (SDL_WasInit(SDL_INIT_VIDEO) && take != bool(SDL_IsTextInputActive()))
        take ? SDL_StartTextInput() : SDL_StopTextInput();
}

void take_system_events()
{
    if (!SDL_WasInit(SDL_INIT_VIDEO))
        return;
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    SDL_DelEventWatch(note_message_age, nullptr); // SDL forgets it with a closed window
    SDL_AddEventWatch(note_message_age, nullptr);
    const uint32_t asked_before = std::exchange(input.last_asked, milliseconds());
    uint32_t server_age = 0;
    SDL_KeyboardEvent last_key{};
    for (SDL_Event event; SDL_PollEvent(&event);) {
        const uint32_t now = milliseconds(), age = std::max(server_age, SDL_GetTicks() - event.common.timestamp);
        const uint32_t time = now - std::min(age, now - asked_before);
        switch (event.type) {
        case SDL_SYSWMEVENT:
            if (!input.message_ages.empty()) {
                server_age = input.message_ages.front();
                input.message_ages.pop_front();
            }
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP: {
            SDL_Keysym &key = event.key.keysym;
#ifdef SDL_VIDEO_DRIVER_X11
            if (key.mod & KMOD_RALT && get_server_symbol(SDL_SCANCODE_RALT) == XK_ISO_Level3_Shift)
                key.mod ^= KMOD_RALT | KMOD_MODE; // older SDL takes AltGr for an Alt
#endif
            const bool is_alt_gr = key.scancode == SDL_SCANCODE_RALT && !(key.mod & KMOD_RALT);
            last_key = event.key;
            if (!event.key.repeat && key.scancode < key_code_count)
                add_event(int16_t(key.scancode), event.type == SDL_KEYDOWN && !is_alt_gr, time, get_sign_of_key(key));
            break;
        }
        case SDL_TEXTINPUT: take_text(event.text.text, time, std::exchange(last_key, {})); break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            take_pointer(event.button.x, event.button.y);
            if (event.type == SDL_MOUSEBUTTONDOWN && !input.pointer_is_in_image)
                add_event(no_change, false, time); // there is nothing to press
            else if (convert_button(event.button.button) != mouse_button_count)
                add_event(int16_t(first_button + convert_button(event.button.button)), event.type == SDL_MOUSEBUTTONDOWN, time);
            break;
        case SDL_MOUSEMOTION:
            take_pointer(event.motion.x, event.motion.y);
            add_event(no_change, false, time);
            break;
        case SDL_WINDOWEVENT: take_window_message(event.window.event); break;
        case SDL_RENDER_TARGETS_RESET:
        case SDL_RENDER_DEVICE_RESET: forget_window_texture(); break;
        case SDL_QUIT: add_window_event(window_event::close_asked); break;
        }
    }
    input.message_ages.clear();
}

window_event take_window_event()
{
    if (input.window_events.empty())
        return window_event::none;
    const window_event event = input.window_events.front();
    input.window_events.pop_front();
    return event;
}

void apply_input_until(uint32_t time)
{
    std::bitset<table_size> changed;
    while (!input.waiting.empty()) {
        const input_event &event = input.waiting.front();
        if (int32_t(event.time - time) > 0)
            return;
        const bool is_change = event.code != no_change && input.down[size_t(event.code)] != event.is_down;
        const bool is_click = is_change && event.code >= first_button;
        if (is_change) {
            if (changed[size_t(event.code)])
                return;
            changed[size_t(event.code)] = true;
            if (event.is_key_press())
                input.typed.push_back({uint8_t(event.code), event.character});
        }
        apply_oldest();
        if (is_click)
            return;
    }
}

bool key_is_down(uint8_t key) { return input.down[key]; }

bool button_is_down(mouse_button button) { return input.down[size_t(first_button + button)]; }

void get_pointer(int16_t &x, int16_t &y)
{
    // The image may have become smaller since the pointer last moved.
    const surface image = get_screen_image();
    x = int16_t(std::min<int32_t>(input.pointer.x, std::max(image.width - 1, 0)));
    y = int16_t(std::min<int32_t>(input.pointer.y, std::max(image.height - 1, 0)));
}

void set_pointer(int16_t x, int16_t y)
{
    const surface image = get_screen_image();
    input.pointer = {int16_t(std::clamp<int32_t>(x, 0, std::max(image.width - 1, 0))),
        int16_t(std::clamp<int32_t>(y, 0, std::max(image.height - 1, 0)))};
    input.latest_pointer = input.pointer;
    int32_t window_x, window_y;
    if (convert_image_position(input.pointer.x, input.pointer.y, window_x, window_y))
        move_system_pointer(window_x, window_y);
}

bool pointer_is_away() { return input.pointer_is_away || !input.pointer_is_in_image; }

bool take_typed_key(typed_key &typed)
{
    if (input.typed.empty())
        return false;
    typed = input.typed.front();
    input.typed.pop_front();
    return true;
}

char32_t get_printed_character(uint8_t key)
{
    const SDL_Keycode code = SDL_GetKeyFromScancode(SDL_Scancode(key));
    if (code <= ' ' || code == SDLK_DELETE || code & SDLK_SCANCODE_MASK)
        return get_accent_of_key(key);
    const bool is_small_letter = (code >= 'a' && code <= 'z') || (code >= 0xE0 && code <= 0xFE && code != 0xF7);
    return char32_t(is_small_letter ? code - 0x20 : code);
}

void skip_input()
{
    while (!input.waiting.empty())
        apply_oldest();
    input.typed.clear();
}

bool take_press(input_press &press)
{
    const auto found = std::find_if(input.waiting.begin(), input.waiting.end(), [](const input_event &event) {
        return event.is_down && event.code != no_change && event.code != first_button + middle_button;
    });
    if (found == input.waiting.end())
        return false;
    press.is_key = found->code < first_button;
    press.code = uint8_t(press.is_key ? found->code : found->code - first_button);
    input.waiting.erase(found);
    return true;
}

void add_key_event(uint8_t key, bool is_down, char32_t character) { add_event(key, is_down, milliseconds(), character); }

void add_button_event(mouse_button button, bool is_down) { add_event(int16_t(first_button + button), is_down); }

void add_pointer_event(int16_t x, int16_t y)
{
    input.latest_pointer = {x, y};
    add_event(no_change, false);
}

void add_window_event(window_event event) { input.window_events.push_back(event); }

} // namespace platform
