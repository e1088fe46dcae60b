// Clock, alerts and timer task: what the engine asks of the machine. What needs the window is in
// input/window_services.h.
//
// Today's programs don't call get_resource_string, get_resource_pstring, count_resource_strings,
// alert_printf, string_list_alert, debug_break, rsprintf, c_to_pstring and convert_mac_characters.
#pragma once

#include <cstdint>

namespace vask {

void initialize_system_layer();

// Milliseconds since the system started. Wraps after 49.7 days: compare differences only.
uint32_t machine_tick_count();

void get_name_from_system(char *name, int16_t size); // the user's login name

// Texts of the program itself: list 128 and up, index from 0.
char *get_resource_string(char *destination, int16_t list, int16_t index); // at least 256 bytes
uint8_t *get_resource_pstring(uint8_t *destination, int16_t list, int16_t index);
int16_t count_resource_strings(int16_t list);

void alert_printf(const char *format, ...) __attribute__((format(printf, 1, 2)));
void set_alert_hooks(void (*before)(), void (*after)());
void string_list_alert(int16_t kind, int16_t list, int16_t index, int16_t error_code);

int32_t debug_break(const char *format, ...) __attribute__((format(printf, 1, 2))); // does nothing
int32_t rsprintf(...);

// One task, called a fixed number of times a second. There is no thread: the message pump makes the
// calls that are due, late ones at once. A procedure that returns false ends the task.
int32_t install_timer_task(int16_t frequency, bool (*procedure)());
void remove_timer_task(int32_t task);
void run_timer_task();          // the pump's part: makes the calls due now
void forget_timer_task_calls(); // what was due until now is not made up for

// The moment that the call being made stands for: of several late calls each has its own, and the
// last one has the present.
uint32_t get_timer_task_time();
uint32_t get_time_until_timer_task(); // milliseconds to the next call that will be due

// Texts written for another system.
void c_to_pstring(char *text);
void convert_mac_characters(char *text, int32_t length);

} // namespace vask
