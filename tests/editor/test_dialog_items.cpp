#include "tests/editor/editor_test.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>

using namespace vask;
using namespace vask::editor;
using texts = std::vector<std::string>;

namespace {

struct dialog_items : testing::Test {
    QDialog window;
    QDialog *const dialog = &window;

    template <class widget> widget &add(int item)
    {
        auto *it = new widget(dialog);
        it->setObjectName(QString::number(item));
        return *it;
    }
};

} // namespace

TEST_F(dialog_items, combos_are_filled_from_a_resource_however_it_is_cut)
{
    constexpr uint8_t resource[] = "\0\3"
                                   "\0\1\0\4EOak\0-\0eElm\0EX-ray\0"
                                   "\0\2\0\1ENo such combo\0"
                                   "\0\3\0\1EAsh";
    const QComboBox &combo = add<QComboBox>(11);
    add<QComboBox>(13);
    for (size_t size = 0; size <= sizeof(resource); ++size) {
        clear_combo_box(dialog, 11);
        clear_combo_box(dialog, 13);
        fill_combo_boxes(dialog, std::vector(resource, resource + size), 10);
    }
    add_combo_box_string(dialog, 13, "Yew");
    EXPECT_EQ(get_entries(dialog, 11), (texts{"Oak", "", "Elm", "X-ray"}));
    for (int row = 0; row < count_combo_box_entries(dialog, 11); ++row)
        EXPECT_EQ(combo.model()->index(row, 0).flags().testFlag(Qt::ItemIsEnabled), row == 0 || row == 3) << row;
    EXPECT_EQ(get_choice(dialog, 13), "Ash");
    Modify_Control(dialog, 13, control_inactive, 2);
    EXPECT_EQ(get_choice(dialog, 13), "Yew");
    EXPECT_FALSE(dialog_item_is_enabled(dialog, 13));
}

TEST_F(dialog_items, numbers_are_read_as_far_as_they_go)
{
    const QLineEdit &edit = add<QLineEdit>(3);
    const struct {
        const char *text;
        int32_t integer;
        double real;
    } cases[] = {{" +12.5 m", 12, 12.5}, {"-3e2", -3, -300}, {".25", 0, 0.25}, {"many", 0, 0}, {"", 0, 0}};
    for (const auto &it : cases) {
        set_dialog_item_text(dialog, 3, it.text);
        EXPECT_EQ(get_dialog_item_integer(dialog, 3), it.integer) << it.text;
        EXPECT_EQ(get_dialog_item_float(dialog, 3), it.real) << it.text;
    }
    set_dialog_item_float(dialog, 3, -2.0 / 3);
    select_dialog_item_text(dialog, 3, 32768, 32767);
    EXPECT_EQ(edit.selectedText(), "-0.67");
    set_dialog_item_integer(dialog, 3, 12345);
    select_dialog_item_text(dialog, 3, 1, 3);
    EXPECT_EQ(edit.selectedText(), "23");
}

TEST_F(dialog_items, one_of_a_group_is_ticked_and_one_button_is_the_default)
{
    for (const int item : {4, 5, 6})
        add<QCheckBox>(item).setChecked(item != 5);
    set_radio_group(dialog, 4, 5, 5);
    for (const int item : {4, 5, 6})
        EXPECT_EQ(get_control_value(dialog, item), item != 4) << item;

    const QPushButton &ok = add<QPushButton>(IDOK), &cancel = add<QPushButton>(IDCANCEL);
    set_default_dialog_button(dialog, IDOK);
    set_default_dialog_button(dialog, IDCANCEL);
    EXPECT_TRUE(cancel.isDefault() && !ok.isDefault());
    Modify_Control(dialog, IDOK, control_inactive, -1);
    EXPECT_FALSE(blink_dialog_button(dialog, IDOK));
    EXPECT_TRUE(blink_dialog_button(dialog, IDCANCEL) && !cancel.isDown());
}

TEST_F(dialog_items, an_item_inside_another_is_found_hidden_and_measured)
{
    QWidget &box = add<QWidget>(7), &edit = add<QLineEdit>(8);
    box.setGeometry(10, 20, 200, 100);
    edit.setParent(&box);
    edit.setGeometry(1, 2, 50, 30);
    EXPECT_EQ(get_dialog_item_rectangle(dialog, 8), (rectangle{22, 11, 52, 61}));
    hide_dialog_item(dialog, 8);
    EXPECT_FALSE(edit.isVisibleTo(dialog));
    show_dialog_item(dialog, 8);
    EXPECT_TRUE(edit.isVisibleTo(dialog));
}

TEST_F(dialog_items, an_alert_takes_its_parameters_and_its_place_and_tells_what_closed_it)
{
    add<QLabel>(3).setText("^0 has ^2^1^4 left^");
    add<QPushButton>(IDOK);
    add<QPushButton>(IDCANCEL);
    for (const auto &[position, share, button] : {std::tuple<uint8_t, int, int>{0x28, 2, IDOK}, {0x30, 3, IDCANCEL}}) {
        const uint8_t resource[14] = {0, 10, 0, 10, 0, 110, 0, 210, 0, 0, position, 0x55};
        in_next_dialog([share = share, button = button](QWidget *alert) {
            const QSize free = alert->screen()->size() - QSize(200, 100);
            EXPECT_EQ(alert->geometry(), QRect(free.width() / 2, free.height() / share, 200, 100));
            EXPECT_EQ(get_dialog_item_text(alert, 3), "Bo has 3^4 left^");
            click(alert, button);
            EXPECT_FALSE(is_open(alert));
        });
        EXPECT_EQ(run_alert(dialog, resource, {"Bo", "", "3"}), button);
    }
}
