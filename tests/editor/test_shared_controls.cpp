#include "editor/bitmap_preview.h"
#include "editor/character_table.h"
#include "editor/color_picker.h"
#include "editor/font_grid.h"
#include "editor/prompts.h"
#include "tests/editor/editor_test.h"

#include <QColorDialog>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

using namespace vask;
using namespace vask::editor;

TEST(character_table, converts_both_ways)
{
    build_character_table();
    EXPECT_EQ(windows_to_game_character(0xC4), 128);
    EXPECT_EQ(windows_to_game_character(0x80), '?');
    EXPECT_EQ(windows_to_game_character('?'), '?');
    EXPECT_EQ(game_to_windows_character(0xAD), '?');
    std::string every_code;
    for (int code = 0; code < 256; ++code)
        every_code += static_cast<char>(code);
    EXPECT_EQ(get_game_text(get_shown_text(every_code)), every_code);
    EXPECT_EQ(read_shown_text(get_shown_text(every_code)), every_code);
    EXPECT_EQ(get_game_text("u\u0308\U0001F600"), "\x9F?");
}

TEST(font_grid, every_character_gets_a_cell_or_none_does)
{
    EXPECT_EQ(lay_out_font_grid(2000, 2000, 10, 14, 95).scale, 4);
    const font_grid_layout tight = lay_out_font_grid(100, 60, 10, 14, 95);
    EXPECT_TRUE(tight.scale < 1 && tight.columns * tight.rows >= 95);
    EXPECT_EQ(lay_out_font_grid(100, 60, 10, 14, 0).scale, 0);
    EXPECT_EQ(lay_out_font_grid(10, 10, 1, 3000, 200).scale, 0);
}

TEST(prompts, only_yes_itself_answers_a_question_with_yes)
{
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape, Qt::Key_Y}) {
        in_next_dialog([key](QWidget *box) {
            QTest::keyClick(box, key);
            while (is_open(box)) // a button may show its click first
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        });
        EXPECT_EQ(ask_yes_or_no("Delete it?", "Deleting"), key == Qt::Key_Y) << key;
    }
}

namespace {

struct CSamplerDlg : CTagDialog {
    CSamplerDlg() : CTagDialog("text"_tag, "none"_tag, nullptr) {}
    bool read_tag_data() override { return true; }
    form describe_fields() override
    {
        return {field("", preview), field("", colors).on_change([this] { ++changes; }),
            field("", grid).on_change([this] { ++changes; })};
    }

    std::shared_ptr<CBitmapPreview> preview = std::make_shared<CBitmapPreview>();
    std::shared_ptr<CColorTableListBox> colors = std::make_shared<CColorTableListBox>();
    std::shared_ptr<CFontCharGrid> grid = std::make_shared<CFontCharGrid>();
    int changes = 0;
};

struct shared_controls : editor_test {
    CSamplerDlg dialog;
    shared_controls() { dialog.create_window(); }
    QWidget *get_sized(const char *name)
    {
        QWidget *widget = find_control(dialog.window, name);
        widget->setFixedSize(100, 100);
        return widget;
    }
};

} // namespace

TEST_F(shared_controls, the_preview_keeps_the_pictures_shape)
{
    const uint8_t pixels[] = {1, 0};
    dialog.preview->SetImage({2, 1}, pixels, {.colors = {white_color, {0x1234, 0x5678, 0xFFFF, 0}}}, white_color, 0);
    const QImage shown = get_sized("Preview")->grab().toImage();
    EXPECT_EQ(shown.pixel(10, 25), qRgb(0x12, 0x56, 0xFF));
    EXPECT_EQ(shown.pixel(10, 24), shown.pixel(90, 50));
    EXPECT_EQ(blend_with_tint(white_color, {0xFFFF, 0x4000, 0, 0}, 256), 0xFF4C00u);
}

TEST_F(shared_controls, a_picked_colour_is_stored_with_its_flags)
{
    rgb_color entry = {0x1111, 0x80FF, 0x3333, 0x8004};
    dialog.colors->AddColor("coat", entry);
    in_next_dialog([](QWidget *picker) {
        static_cast<QColorDialog *>(picker)->setCurrentColor({255, 128, 0});
        click(picker, "Is Reversed");
        click(picker, IDOK);
    });
    double_click_row(dialog.window, "", 0);
    EXPECT_EQ(entry, (rgb_color{0xFF00, 0x80FF, 0, 5}));
    EXPECT_EQ(dialog.changes, 1);
}

TEST_F(shared_controls, a_click_selects_the_character_under_it)
{
    const std::vector<uint8_t> ink(9 * 9);
    const std::vector<font_character> characters(3, {'a', 9, 9, 9, 0, 9, 0, ink.data()});
    dialog.grid->SetFont({.ascent = 9}, characters);
    QWidget *grid = get_sized("Characters");
    QTest::mouseClick(grid, Qt::LeftButton, {}, {70, 70});
    EXPECT_EQ(dialog.grid->GetSelection(), NONE);
    QTest::mousePress(grid, Qt::LeftButton, {}, {30, 70});
    grid->grab();
    QTest::mouseRelease(grid, Qt::LeftButton);
    EXPECT_EQ(dialog.grid->GetSelection(), 2);
    EXPECT_EQ(dialog.changes, 1);
}
