#include "editor/color_picker.h"

#include "editor/dialog_items.h"
#include "editor/prompts.h"
#include "editor/widgets.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>

namespace vask::editor {

namespace {

constexpr const char *flag_labels[] = {"Is Reversed", "Uses Global Tint", "Is Unused"}; // from bit 0

QColor get_screen_color(uint16_t red, uint16_t green, uint16_t blue) { return {red >> 8, green >> 8, blue >> 8}; }
QColor get_screen_color(const rgb_color &color) { return get_screen_color(color.red, color.green, color.blue); }

QIcon draw_swatch(const QColor &color, QSize size = {32, 32})
{
    QIcon icon;
    for (const QIcon::Mode mode : {QIcon::Normal, QIcon::Selected}) {
        QPixmap swatch(size);
        swatch.fill(mode == QIcon::Selected ? Qt::white : Qt::black);
        QPainter(&swatch).fillRect(swatch.rect().adjusted(2, 2, -2, -2), color);
        icon.addPixmap(swatch, mode);
    }
    return icon;
}

QGroupBox *new_flag_boxes(uint16_t flags)
{
    auto *group = new QGroupBox("Color Flags");
    auto *layout = new QHBoxLayout(group);
    for (int bit = 0; bit < std::ssize(flag_labels); ++bit) {
        auto *box = new QCheckBox(flag_labels[bit]);
        box->setChecked(flags >> bit & 1);
        layout->addWidget(box);
    }
    return group;
}

uint16_t read_flag_boxes(const QGroupBox &group)
{
    uint16_t flags = 0, bit = 1;
    for (const QCheckBox *box : group.findChildren<QCheckBox *>()) {
        flags |= box->isChecked() ? bit : 0;
        bit <<= 1;
    }
    return flags;
}

struct color_control : control {
    color_control(shape its_shape, CCustomColorPickerDlg its_picker, std::function<QColor()> get)
        : picker(its_picker), get_color(std::move(get))
    {
        placed = its_shape;
    }

    QWidget *make_widget() override
    {
        button = new QPushButton(placed == shape::own_label ? to_qt(label) : QString());
        button->setAutoDefault(false);
        button->setIconSize(
            {get_text_columns_width(button, placed == shape::own_label ? 3 : 8), button->fontMetrics().height()});
        QObject::connect(button, &QPushButton::clicked, [this] {
            if (picker.DoModal() != IDOK)
                return;
            load();
            report_change();
        });
        return button;
    }
    void load() override { button->setIcon(draw_swatch(get_color(), button->iconSize() * 2)); }

private:
    CCustomColorPickerDlg picker;
    const std::function<QColor()> get_color;
    QPushButton *button = nullptr;
};

} // namespace

CCustomColorPickerDlg::CCustomColorPickerDlg(rgb_color &entry)
    : components{&entry.red, &entry.green, &entry.blue}, flags(&entry.flags)
{
}

CCustomColorPickerDlg::CCustomColorPickerDlg(uint16_t &red, uint16_t &green, uint16_t &blue) : components{&red, &green, &blue}
{
}

int CCustomColorPickerDlg::DoModal()
{
    QColorDialog dialog(get_front_window());
    dialog.setOption(QColorDialog::DontUseNativeDialog); // a desktop's own has no room for the boxes
    dialog.setCurrentColor(get_screen_color(*components[0], *components[1], *components[2]));
    set_item_number(dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok), IDOK);
    QGroupBox *flag_boxes = flags ? new_flag_boxes(*flags) : nullptr;
    if (auto *layout = qobject_cast<QBoxLayout *>(dialog.layout()); layout && flag_boxes)
        layout->insertWidget(layout->count() - 1, flag_boxes);
    if (dialog.exec() != QDialog::Accepted)
        return IDCANCEL;

    const QColor color = dialog.selectedColor();
    const int chosen[] = {color.red(), color.green(), color.blue()};
    for (int i = 0; i < 3; ++i)
        if (*components[i] >> 8 != chosen[i])
            *components[i] = static_cast<uint16_t>(chosen[i] << 8);
    if (flags)
        *flags = read_flag_boxes(*flag_boxes);
    return IDOK;
}

field color_button(std::string label, rgb_color &entry)
{
    return {std::move(label), std::make_shared<color_control>(control::shape::own_label, CCustomColorPickerDlg(entry), [&] {
                return get_screen_color(entry);
            })};
}

field plain_color_button(std::string label, uint16_t &red, uint16_t &green, uint16_t &blue)
{
    return {std::move(label),
        std::make_shared<color_control>(control::shape::labelled, CCustomColorPickerDlg(red, green, blue),
            [&] { return get_screen_color(red, green, blue); })};
}

QWidget *CColorTableListBox::make_widget()
{
    QListWidget *made = new_short_list();
    made->setToolTip("Double-click a colour to change it.");
    on_row_opened(made, [this](int row) { edit_row(row); });
    return list = made;
}

void CColorTableListBox::AddColor(const std::string &text, rgb_color &entry)
{
    entries.push_back(&entry);
    static_cast<QListWidget *>(list)->addItem(new QListWidgetItem(draw_swatch(get_screen_color(entry)), to_qt(text)));
}

void CColorTableListBox::clear()
{
    static_cast<QListWidget *>(list)->clear();
    entries.clear();
}

void CColorTableListBox::edit_row(int row)
{
    if (CCustomColorPickerDlg(*entries[row]).DoModal() != IDOK)
        return;
    static_cast<QListWidget *>(list)->item(row)->setIcon(draw_swatch(get_screen_color(*entries[row])));
    report_change();
}

} // namespace vask::editor
