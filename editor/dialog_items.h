// The controls of a window, by their numbers.
//
// OK and Cancel have one, and whatever else its dialog numbers: it is the widget's object name. With these a dialog's rules
// read and set controls without a Qt header. A number that names nothing does nothing. Texts are UTF-8.
#pragma once

#include "images/rectangles.h"

#include <array>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <vector>

class QDialog;
class QWidget;

namespace vask::editor {

constexpr int IDOK = 1, IDCANCEL = 2; // the two buttons, and how a dialog ended
constexpr int first_own_item = 3;     // of those that a dialog numbers itself

QWidget *find_dialog_item(QWidget *dialog, int item);
bool window_has_class(const QWidget *window, const std::string &class_name); // "Button", "ComboBox", "Edit", "Static"

enum control_state : int16_t {
    state_unchanged = -1,
    control_active = 0,
    control_highlighted = 1, // buttons only
    control_inactive = 255,
};

// The value ticks a check box or chooses a combo's entry, counted from 1; -1 leaves it.
void Modify_Control(QWidget *dialog, int item, int16_t state, int16_t value);
void set_radio_group(QWidget *dialog, int first_item, int last_item, int selected_item);
int32_t get_control_value(QWidget *dialog, int item); // a tick, a slider's position, an entry or row from 0 (-1: none)

void enable_dialog_items(QWidget *dialog, bool enable, std::initializer_list<int> items);
bool dialog_item_is_enabled(QWidget *dialog, int item);
void hide_dialog_item(QWidget *dialog, int item);
void show_dialog_item(QWidget *dialog, int item);
void focus_dialog_item(QWidget *dialog, int item);
rectangle get_dialog_item_rectangle(QWidget *dialog, int item);

// Of edits and static texts.
void set_dialog_item_text(QWidget *dialog, int item, const std::string &text);
std::string get_dialog_item_text(QWidget *dialog, int item);
constexpr int32_t whole_text_start = 32768, whole_text_end = 32767; // together they select everything
void select_dialog_item_text(QWidget *dialog, int item, int32_t start, int32_t end);
int32_t get_dialog_item_integer(QWidget *dialog, int item);
double get_dialog_item_float(QWidget *dialog, int item);
void set_dialog_item_integer(QWidget *dialog, int item, int32_t value);
void set_dialog_item_float(QWidget *dialog, int item, double value);

bool blink_dialog_button(QWidget *dialog, int item); // false: it is no enabled button
void delay_125_milliseconds();
void set_default_dialog_button(QWidget *dialog, int item);

// These two are no change by the user: no rule hears of them.
void set_slider(QWidget *dialog, int item, int32_t minimum, int32_t maximum, int32_t position);
void set_list_rows(QWidget *dialog, int item, const std::vector<std::string> &rows, int32_t selected = -1);

// The resource: a count; for each combo its item, a count and strings that start with "E" (enabled),
// "e" (disabled) or "-" (a separator). Numbers are big-endian, 16 bits.
void fill_combo_boxes(QWidget *dialog, std::span<const uint8_t> resource, int item_offset);
void add_combo_box_string(QWidget *dialog, int item, const std::string &text);
void clear_combo_box(QWidget *dialog, int item);
int32_t count_combo_box_entries(QWidget *dialog, int item);

// Alerts: dialogs in whose texts "^0" to "^3" stand for parameters. The result is IDOK or IDCANCEL.
using alert_parameters = std::array<std::string, 4>;
constexpr uint16_t alert_is_centered = 0x2800, alert_is_in_upper_third = 0x3000;
std::string fill_alert_text(const std::string &text, const alert_parameters &parameters);
int run_alert(QDialog *dialog, std::span<const uint8_t, 14> resource, const alert_parameters &parameters);
int run_alert_dialog(QDialog *dialog, const rectangle &bounds, uint16_t position, const alert_parameters &parameters);
rectangle position_rectangle(const rectangle &screen, const rectangle &area, int16_t mode); // a centering, else unmoved

} // namespace vask::editor
