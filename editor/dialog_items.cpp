#include "editor/dialog_items.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "editor/widgets.h"

#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScreen>
#include <QSlider>
#include <QStandardItemModel>
#include <QThread>
#include <charconv>

namespace vask::editor {

namespace {

constexpr int longest_item_text = 256;

template <class widget> widget *find_item(QWidget *dialog, int item)
{
    return qobject_cast<widget *>(find_dialog_item(dialog, item));
}

// The number that the item's text starts with; 0 when there is none.
template <class number> number read_leading_number(QWidget *dialog, int item)
{
    const std::string text = get_dialog_item_text(dialog, item);
    number value = 0;
    const size_t start = std::min(text.find_first_not_of(" \t+"), text.size());
    std::from_chars(text.data() + start, text.data() + text.size(), value);
    return value;
}

void add_flagged_entry(QComboBox &combo, std::string_view text)
{
    if (text.substr(0, 2).find('-') != text.npos)
        return combo.insertSeparator(combo.count());
    combo.addItem(to_qt(text).mid(1));
    if (auto *model = qobject_cast<QStandardItemModel *>(combo.model()))
        model->item(combo.count() - 1)->setEnabled(text.starts_with('E'));
}

// Places an alert, fills its texts, and lets OK and Cancel end it.
void alert_dialog_procedure(QDialog *dialog, const rectangle &bounds, uint16_t position, const alert_parameters &parameters)
{
    const QSize size = dialog->screen()->size();
    const rectangle screen = {0, 0, static_cast<int16_t>(size.height()), static_cast<int16_t>(size.width())};
    const rectangle placed =
        position_rectangle(screen, bounds, position == alert_is_in_upper_third ? center_in_upper_third : center_in_middle);
    dialog->setGeometry(placed.left, placed.top, rect_width(placed), rect_height(placed));
    for (QWidget *child : dialog->findChildren<QWidget *>())
        if (const QVariant text = child->property("text"); text.isValid())
            child->setProperty("text", to_qt(fill_alert_text(text.toString().toStdString(), parameters)));
    for (const int item : {IDOK, IDCANCEL})
        if (auto *button = find_item<QAbstractButton>(dialog, item))
            QObject::connect(button, &QAbstractButton::clicked, dialog, [=] { dialog->done(item); });
}

} // namespace

QWidget *find_dialog_item(QWidget *dialog, int item)
{
    // A dialog that this one has opened is its child, and may use the same numbers.
    for (QWidget *found : dialog->findChildren<QWidget *>(QString::number(item)))
        if (found->window() == dialog->window())
            return found;
    return nullptr;
}

bool window_has_class(const QWidget *window, const std::string &class_name)
{
    constexpr std::pair<const char *, const char *> classes[] = {
        {"Button", "QAbstractButton"}, {"ComboBox", "QComboBox"}, {"Edit", "QLineEdit"}, {"Static", "QLabel"}};
    for (const auto &[name, widget_class] : classes)
        if (class_name == name)
            return window && window->inherits(widget_class);
    return false;
}

void Modify_Control(QWidget *dialog, int item, int16_t state, int16_t value)
{
    QWidget *widget = find_dialog_item(dialog, item);
    auto *button = qobject_cast<QAbstractButton *>(widget);
    auto *combo = qobject_cast<QComboBox *>(widget);
    const bool is_edit = window_has_class(widget, "Edit");
    if (!button && !combo && !is_edit && !window_has_class(widget, "Static"))
        return;

    if (state == control_active || state == control_inactive)
        widget->setEnabled(state == control_active);
    else if (state == control_highlighted && button)
        button->setDown(true);
    else if (state == control_highlighted)
        log_message(__FILE__, __LINE__, "item %d is no button, and can't be highlighted", item);

    if (value == -1)
        return;
    if (button)
        button->setChecked(value != 0);
    else if (combo)
        combo->setCurrentIndex(value - 1);
    else
        log_message(__FILE__, __LINE__, "item %d is a text, and has no value", item);
}

void set_radio_group(QWidget *dialog, int first_item, int last_item, int selected_item)
{
    for (int item = first_item; item <= last_item; ++item)
        Modify_Control(dialog, item, state_unchanged, item == selected_item);
}

int32_t get_control_value(QWidget *dialog, int item)
{
    QWidget *widget = find_dialog_item(dialog, item);
    if (auto *combo = qobject_cast<QComboBox *>(widget))
        return combo->currentIndex();
    if (auto *slider = qobject_cast<QSlider *>(widget))
        return slider->value();
    if (auto *list = qobject_cast<QListWidget *>(widget))
        return get_selected_row(list);
    auto *button = qobject_cast<QAbstractButton *>(widget);
    return button && button->isChecked();
}

void enable_dialog_items(QWidget *dialog, bool enable, std::initializer_list<int> items)
{
    for (const int item : items)
        if (QWidget *widget = find_dialog_item(dialog, item))
            widget->setEnabled(enable);
}

bool dialog_item_is_enabled(QWidget *dialog, int item)
{
    const QWidget *widget = find_dialog_item(dialog, item);
    return widget && widget->isEnabled();
}

void hide_dialog_item(QWidget *dialog, int item)
{
    if (QWidget *widget = find_dialog_item(dialog, item))
        widget->hide();
}

void show_dialog_item(QWidget *dialog, int item)
{
    if (QWidget *widget = find_dialog_item(dialog, item))
        widget->show();
}

rectangle get_dialog_item_rectangle(QWidget *dialog, int item)
{
    const QWidget *widget = find_dialog_item(dialog, item);
    if (!widget)
        return {};
    const QPoint corner = widget->mapTo(dialog, QPoint());
    rectangle area = {0, 0, static_cast<int16_t>(widget->height()), static_cast<int16_t>(widget->width())};
    return offset_rect(area, static_cast<int16_t>(corner.x()), static_cast<int16_t>(corner.y()));
}

void focus_dialog_item(QWidget *dialog, int item)
{
    if (QWidget *widget = find_dialog_item(dialog, item))
        widget->setFocus();
}

void set_dialog_item_text(QWidget *dialog, int item, const std::string &text)
{
    if (QWidget *widget = find_dialog_item(dialog, item))
        widget->setProperty("text", to_qt(text));
}

std::string get_dialog_item_text(QWidget *dialog, int item)
{
    const QWidget *widget = find_dialog_item(dialog, item);
    if (window_has_class(widget, "Edit") || window_has_class(widget, "Static"))
        return widget->property("text").toString().left(longest_item_text).toStdString();
    if (widget)
        log_message(__FILE__, __LINE__, "item %d is a %s, and has no text", item, widget->metaObject()->className());
    return {};
}

void select_dialog_item_text(QWidget *dialog, int item, int32_t start, int32_t end)
{
    auto *edit = find_item<QLineEdit>(dialog, item);
    if (edit && start == whole_text_start && end == whole_text_end)
        edit->selectAll();
    else if (edit)
        edit->setSelection(start, end - start);
}

int32_t get_dialog_item_integer(QWidget *dialog, int item) { return read_leading_number<int32_t>(dialog, item); }

double get_dialog_item_float(QWidget *dialog, int item) { return read_leading_number<double>(dialog, item); }

void set_dialog_item_integer(QWidget *dialog, int item, int32_t value)
{
    set_dialog_item_text(dialog, item, std::to_string(value));
}

void set_dialog_item_float(QWidget *dialog, int item, double value)
{
    set_dialog_item_text(dialog, item, QString::number(value, 'f', 2).toStdString());
}

bool blink_dialog_button(QWidget *dialog, int item)
{
    auto *button = find_item<QAbstractButton>(dialog, item);
    if (!button || !button->isEnabled())
        return false;
    button->setDown(true);
    button->repaint();
    delay_125_milliseconds();
    button->setDown(false);
    return true;
}

void delay_125_milliseconds() { QThread::msleep(125); }

void set_default_dialog_button(QWidget *dialog, int item)
{
    if (auto *button = find_item<QPushButton>(dialog, item))
        button->setDefault(true);
}

void set_slider(QWidget *dialog, int item, int32_t minimum, int32_t maximum, int32_t position)
{
    if (auto *slider = find_item<QSlider>(dialog, item)) {
        const QSignalBlocker quiet(slider);
        slider->setRange(minimum, maximum);
        slider->setSingleStep(std::max((maximum - minimum) / 256, 1));
        slider->setPageStep(std::max((maximum - minimum) / 10, 1));
        slider->setValue(position);
    }
}

void set_list_rows(QWidget *dialog, int item, const std::vector<std::string> &rows, int32_t selected)
{
    if (auto *list = find_item<QListWidget>(dialog, item)) {
        const QSignalBlocker quiet(list);
        list->clear();
        for (const std::string &row : rows)
            list->addItem(to_qt(row));
        list->setCurrentRow(selected);
    }
}

void fill_combo_boxes(QWidget *dialog, std::span<const uint8_t> resource, int item_offset)
{
    std::string_view rest(reinterpret_cast<const char *>(resource.data()), resource.size());
    const auto take_number = [&]() -> int16_t {
        const int16_t number = rest.size() < 2 ? 0 : static_cast<int16_t>(read_big_endian_16(rest.data()));
        rest.remove_prefix(std::min<size_t>(2, rest.size()));
        return number;
    };
    for (int16_t combos = take_number(); combos > 0 && !rest.empty(); --combos) {
        auto *combo = find_item<QComboBox>(dialog, take_number() + item_offset);
        for (int16_t strings = take_number(); strings > 0 && !rest.empty(); --strings) {
            const std::string_view text = rest.substr(0, rest.find('\0'));
            rest.remove_prefix(std::min(text.size() + 1, rest.size()));
            if (combo)
                add_flagged_entry(*combo, text);
        }
        if (combo)
            combo->setCurrentIndex(0);
    }
}

void add_combo_box_string(QWidget *dialog, int item, const std::string &text)
{
    if (auto *combo = find_item<QComboBox>(dialog, item))
        combo->addItem(to_qt(text));
}

void clear_combo_box(QWidget *dialog, int item)
{
    if (auto *combo = find_item<QComboBox>(dialog, item))
        combo->clear();
}

int32_t count_combo_box_entries(QWidget *dialog, int item)
{
    const auto *combo = find_item<QComboBox>(dialog, item);
    return combo ? combo->count() : 0;
}

std::string fill_alert_text(const std::string &text, const alert_parameters &parameters)
{
    std::string filled;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '^' && text[i + 1] >= '0' && text[i + 1] <= '3')
            filled += parameters[static_cast<size_t>(text[++i] - '0')];
        else
            filled += text[i];
    return filled;
}

int run_alert(QDialog *dialog, std::span<const uint8_t, 14> resource, const alert_parameters &parameters)
{
    constexpr uint16_t position_bits = 0x3800;
    const auto word = [&](size_t index) { return static_cast<int16_t>(read_big_endian_16(&resource[2 * index])); };
    return run_alert_dialog(dialog, {word(0), word(1), word(2), word(3)}, word(5) & position_bits, parameters);
}

int run_alert_dialog(QDialog *dialog, const rectangle &bounds, uint16_t position, const alert_parameters &parameters)
{
    alert_dialog_procedure(dialog, bounds, position, parameters);
    return dialog->exec() == IDOK ? IDOK : IDCANCEL;
}

rectangle position_rectangle(const rectangle &screen, const rectangle &area, int16_t mode)
{
    rectangle placed = area;
    if (mode == center_in_middle || mode == center_in_upper_third)
        center_rect(screen, area, placed, mode);
    return placed;
}

} // namespace vask::editor
