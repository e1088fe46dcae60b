// Controls that show or edit one value: numbers, sliders, bars, colours.
#pragma once

#include "bitmap_dialogs/dialogs.h"

#include <span>

namespace vask {

// 'numb': a number with arrows that step while they are held, with Shift to the limit.
struct number_step {
    int32_t threshold, step;
}; // the step for values below the threshold
using number_formatter = void (*)(char (&text)[256], int32_t value);
int32_t number_field_handler(const control_event &event);
void number_field_set(dialog *owner, uint16_t item, int32_t minimum, int32_t maximum, int32_t value); // NONE keeps one
int32_t number_field_get_value(dialog *owner, uint16_t item);
void number_field_set_steps(dialog *owner, uint16_t item, std::span<const number_step> steps);
void number_field_set_formatter(dialog *owner, uint16_t item, number_formatter formatter);
void format_number(char (&text)[256], int32_t value);
void format_ticks_as_time(char (&text)[256], int32_t ticks); // minutes and seconds

// 'slid': its track belongs to the dialog's background.
int32_t slider_handler(const control_event &event);
void slider_set_range(dialog *owner, uint16_t item, int32_t minimum, int32_t maximum);
void slider_set_value(dialog *owner, uint16_t item, int32_t value);
int32_t slider_get_value(dialog *owner, uint16_t item);

// 'prog' and 'sacc' (a bar and a marker): 256 is full.
int32_t progress_bar_handler(const control_event &event);
void progress_bar_set_value(dialog *owner, uint16_t item, int16_t value);
int32_t gauge_handler(const control_event &event);
void gauge_set_first_value(dialog *owner, uint16_t item, int16_t value);
void gauge_set_second_value(dialog *owner, uint16_t item, int16_t value);

// 'colr': a wheel of hues and a bar of brightness.
int32_t color_control_handler(const control_event &event);
void color_control_set_color(dialog *owner, uint16_t item, const rgb_color &color);
rgb_color color_control_get_color(dialog *owner, uint16_t item);

} // namespace vask
