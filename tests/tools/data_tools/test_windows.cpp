// Each tool's window: its main path, and what it refuses.

#include "tag_files/data_file_builds.h"
#include "tests/support/qt_application.h"
#include "tests/support/starter_data.h"
#include "tests/support/tag_store.h"
#include "tests/tools/data_tools/painted.h"
#include "tools/ambrel/window.h"
#include "tools/cyrel/window.h"
#include "tools/pelhune/window.h"
#include "tools/zirnel/window.h"

#include <QAction>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>

using namespace vask;

namespace {

// Somebody chooses the file in every file dialog, and reads every message.
struct tool_window : tag_store_test {
    std::string chosen = folder.path + "/local/collections/made", offered, told;
    QTimer user;

    tool_window()
    {
        platform::create_folder("local\\collections");
        QObject::connect(&user, &QTimer::timeout, [this] {
            if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                told += box->text().toStdString();
                box->accept();
            } else if (auto *files = qobject_cast<QFileDialog *>(QApplication::activeModalWidget())) {
                auto *name = files->findChild<QLineEdit *>("fileNameEdit");
                offered = name->text().toStdString();
                name->setText(QString::fromStdString(chosen));
                files->QDialog::done(QDialog::Accepted);
            }
        });
        user.start(1);
    }

    static void type(QWidget &window, const char *label, const std::string &text)
    {
        window.findChild<QLineEdit *>(label)->setText(QString::fromStdString(text));
    }
    std::string run(QWidget &window, const char *name) // what the user is told
    {
        if (auto *button = window.findChild<QAbstractButton *>(name))
            button->click();
        else
            window.findChild<QAction *>(name)->trigger();
        return std::exchange(told, "");
    }
    static bool store_has(tag code) { return open_tag_files() && find_tag(collection_group, code) != no_tag_identifier; }
};

TEST_F(tool_window, cyrel_makes_a_texture_and_pelhune_makes_it_the_games)
{
    cyrel::TForm1 builder;
    QWidget &page = *builder.findChild<QWidget *>("Textures");
    type(page, "Tag:", "abc");
    EXPECT_EQ(run(page, "Create"), "Enter a four character code for your texture!");
    type(page, "Tag:", "abcd");
    type(page, "Texture map file:", paint(folder.path + "/ground.bmp", 256, 256));
    EXPECT_EQ(run(page, "Create"), "Unable to read shadow bitmap!");
    type(page, "Shadow map file:", folder.path + "/ground.bmp");
    EXPECT_EQ(run(page, "Create"), "Texture written successfully");
    const std::string made = chosen, data = get_content(made).substr(64);

    pelhune::frmmain headers;
    EXPECT_EQ(run(headers, "Save"), "Open a file!");
    EXPECT_EQ(run(headers, "Open"), "");
    chosen = folder.path + "/ground.bmp";
    EXPECT_EQ(run(headers, "Open"), "Invalid File");
    run(headers, "Vask 2");
    type(headers, "Tag ID:", "ab");
    EXPECT_EQ(run(headers, "Save"), "The TAG ID String Must Be 4 Letters");
    type(headers, "Tag ID:", "ab-d");
    EXPECT_EQ(run(headers, "Save"), "Invalid Char");
    EXPECT_EQ(get_content(made).substr(60, 4), "vask");
    type(headers, "Tag ID:", "firs");
    EXPECT_EQ(run(headers, "Save"), "");
    EXPECT_TRUE(store_has("firs"_tag));
    EXPECT_TRUE(get_content(chosen).starts_with("BM"));

    for (const auto &[file, code] : {std::pair(made + " copy", "copy"_tag), {made, "same"_tag}}) {
        chosen = file;
        type(headers, "Tag ID:", tag_to_string(code));
        EXPECT_EQ(run(headers, "Save As"), "");
        EXPECT_TRUE(store_has(code));
        EXPECT_TRUE(get_content(file).substr(64) == data);
    }
}

TEST_F(tool_window, ambrel_makes_a_preview)
{
    ambrel::builder_dialog window;
    type(window, "Tag:", "prev");
    EXPECT_EQ(run(window, "Build..."), "You must specify both a name and four character tag!");
    type(window, "Name:", "preview");
    EXPECT_EQ(run(window, "Build..."), "Unable to open bitmap file for reading!");
    type(window, "Path:", paint(folder.path + "/preview.bmp", 377, 190));
    EXPECT_EQ(run(window, "Build..."), "");
    EXPECT_TRUE(store_has("prev"_tag));
}

TEST_F(tool_window, zirnel_sorts_the_groups_and_extracts_the_selected_tag)
{
    make_tag("wind"_tag, "gale"_tag, "gale", "blows");
    make_tag("amso"_tag, "hum_"_tag, "hum_hum", "hums");
    ASSERT_TRUE(build_plugin("extras", "", false, 0));
    const std::string plugin = folder.path + "/plugins/extras";
    std::string file = get_content(plugin);
    put_content(plugin, file.replace(file.find("hum_hum"), 7, "../up/x"));

    zirnel::CMainFrame window;
    EXPECT_FALSE(window.open_file(folder.path + "/vask_log.txt"));
    EXPECT_EQ(std::exchange(told, ""), "Invalid file format!");
    ASSERT_TRUE(window.open_file(plugin));
    auto *tree = window.findChild<QTreeWidget *>();
    EXPECT_EQ(tree->topLevelItem(0)->text(0) + tree->topLevelItem(1)->text(0), "ambient sounds (1)wind (1)");
    tree->setCurrentItem(tree->topLevelItem(0));
    EXPECT_FALSE(window.findChild<QAction *>("&Extract...")->isEnabled());
    tree->setCurrentItem(tree->topLevelItem(0)->child(0));
    EXPECT_EQ(run(window, "&Extract..."), "");
    EXPECT_EQ(offered, ".._up_x");
    EXPECT_EQ(get_content(chosen).substr(64), "hums");

    zirnel::CMainFrame next_time;
    run(next_time, "Recent File");
    EXPECT_EQ(next_time.windowTitle(), "extras - Zirnel");
    run(next_time, "New");
    EXPECT_EQ(next_time.findChild<QTreeWidget *>()->topLevelItemCount(), 0);
}

TEST(tool_programs, open_their_windows_and_wait)
{
    for (const char *name : {"cyrel", "ambrel", "zirnel", "pelhune"})
        expect_program_to_wait(build_folder / name);
}

} // namespace
