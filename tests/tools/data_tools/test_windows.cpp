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
#include <QThread>
#include <QTimer>
#include <QTreeWidget>
#include <numeric>

using namespace vask;

namespace {

// Somebody chooses the file in every file dialog, and reads every message and every other dialog.
struct tool_window : tag_store_test {
    const std::string collections = folder.path + "/local/collections", made = collections + "/prärie";
    std::string chosen = made; // "": he cancels
    std::string offered_folder, offered, told;
    QTimer user;

    tool_window()
    {
        QObject::connect(&user, &QTimer::timeout, [this] {
            if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                told += box->text().toStdString();
                box->accept();
            } else if (auto *files = qobject_cast<QFileDialog *>(QApplication::activeModalWidget())) {
                auto *name = files->findChild<QLineEdit *>("fileNameEdit");
                offered_folder = files->directory().path().toStdString();
                offered = name->text().toStdString();
                name->setText(QString::fromStdString(chosen));
                files->QDialog::done(chosen.empty() ? QDialog::Rejected : QDialog::Accepted);
            } else if (auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget())) {
                told += dialog->windowTitle().toStdString();
                for (const QLineEdit *edit : dialog->findChildren<QLineEdit *>())
                    told += "|" + edit->text().toStdString();
                dialog->findChild<QPushButton *>()->click();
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
    EXPECT_EQ(offered_folder, collections);
    const std::string data = get_content(made).substr(64);

    pelhune::frmmain headers;
    EXPECT_EQ(run(headers, "Save"), "Open a file!");
    EXPECT_EQ(run(headers, "Open"), "");
    EXPECT_EQ(headers.findChild<QLineEdit *>("Title:")->text().toStdString(), "prärie");
    EXPECT_EQ(offered_folder, collections);
    put_content(folder.path + "/short", std::string(40, 'a'));
    for (const auto &[file, message] : {std::pair("/gone", "File$ Does not lead to file"),
             {"/short", "File is not long enough"}, {"/ground.bmp", "Invalid File"}}) {
        chosen = folder.path + file;
        EXPECT_EQ(run(headers, "Open"), message);
    }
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
    chosen = folder.path + "/no folder/copy";
    EXPECT_EQ(run(headers, "Save As"), "File access Error");
    put_content(made, get_content(made).replace(10, 1, "!"));
    EXPECT_EQ(run(headers, "Save"), "The file has changed since it was opened. Open it again!");
    EXPECT_EQ(get_content(made)[10], '!');
}

TEST_F(tool_window, no_two_pictures_get_one_tag)
{
    cyrel::TForm1 cyrel;
    ambrel::builder_dialog ambrel;
    QWidget &page = *cyrel.findChild<QWidget *>("Previews");
    const std::string bitmap = paint(folder.path + "/preview.bmp", 377, 190),
                      conflict = " has this tag already. Choose another one!";
    for (QWidget *window : {&page, static_cast<QWidget *>(&ambrel)}) {
        type(*window, "Tag:", "pic1");
        type(*window, window == &page ? "Preview file:" : "Path:", bitmap);
    }
    type(ambrel, "Name:", "mine");
    EXPECT_EQ(run(page, "Create"), "Preview written successfully");
    EXPECT_EQ(run(page, "Create"), "Preview written successfully");
    chosen = made + " too";
    EXPECT_EQ(run(ambrel, "Build..."), "The picture \"prärie\"" + conflict);
    chosen = folder.path + "/for a friend";
    EXPECT_EQ(run(ambrel, "Build..."), "");
    chosen = made + " too";
    type(ambrel, "Tag:", "pic2");
    EXPECT_EQ(run(ambrel, "Build..."), "");
    chosen = made;
    type(page, "Tag:", "pic2");
    EXPECT_EQ(run(page, "Create"), "The picture \"prärie too\"" + conflict);
    type(page, "Tag:", "my-1");
    EXPECT_EQ(run(page, "Create"), "A tag has letters, digits, spaces and underscores only!");
}

TEST_F(tool_window, cyrel_makes_each_pages_own_kind_of_the_bitmap_browsed_for)
{
    const struct {
        const char *page;
        int width, height;
        const char *told, *bitmap_name;
    } cases[] = {{"Previews", 100, 60, "Incorrect bitmap file format"},
        {"Previews", 377, 190, "Preview written successfully", "preview image"},
        {"Overheads", 100, 60, "Overhead written successfully", "overhead image"}};
    cyrel::TForm1 builder;
    for (const auto &it : cases) {
        QWidget &page = *builder.findChild<QWidget *>(it.page);
        type(page, "Tag:", "abcd");
        paint(folder.path + "/picture.bmp", it.width, it.height);
        chosen = folder.path + "/picture";
        run(page, "Browse");
        chosen = "";
        run(page, "Browse");
        EXPECT_EQ(run(page, "Create"), "");
        chosen = made;
        EXPECT_EQ(run(page, "Create"), it.told);
        EXPECT_TRUE(
            it.bitmap_name ? get_content(made).find(it.bitmap_name) != std::string::npos : !std::filesystem::exists(made));
    }
}

TEST_F(tool_window, cyrel_wants_an_unused_color_other_than_the_first_for_blood)
{
    cyrel::TForm1 builder;
    QWidget &page = *builder.findChild<QWidget *>("Textures");
    const std::string path = folder.path + "/ground.bmp";
    std::string file = get_content(paint(path, 256, 256));
    type(page, "Tag:", "abcd");
    type(page, "Texture map file:", path);
    type(page, "Shadow map file:", path);
    for (const int first : {1, 0}) { // colours 1 to 255, then 0 to 254
        std::iota(file.end() - 255, file.end(), first);
        put_content(path, file);
        EXPECT_EQ(
            run(page, "Create"), first ? "Texture has no unused entries for blood colors" : "Texture written successfully");
    }
}

TEST_F(tool_window, ambrel_makes_a_preview_and_an_overhead_map)
{
    ambrel::builder_dialog window;
    type(window, "Tag:", "prev");
    EXPECT_EQ(run(window, "Build..."), "You must specify both a name and four character tag!");
    type(window, "Name:", "preview");
    EXPECT_EQ(run(window, "Build..."), "Unable to open bitmap file for reading!");
    type(window, "Path:", paint(folder.path + "/preview.bmp", 377, 190));
    EXPECT_EQ(run(window, "Build..."), "");
    EXPECT_EQ(offered_folder + "/" + offered, collections + "/preview");
    EXPECT_TRUE(store_has("prev"_tag));

    chosen = paint(folder.path + "/overhead.bmp", 100, 60);
    run(window, "Browse...");
    type(window, "Tag:", "over");
    run(window, "Overhead Map");
    chosen = folder.path + "/no folder/made";
    EXPECT_EQ(run(window, "Build..."), "Unable to open tag file for writing!");
    chosen = made;
    EXPECT_EQ(run(window, "Build..."), "");
    ASSERT_TRUE(store_has("over"_tag));
    EXPECT_EQ(get_tag_user_data(find_tag(collection_group, "over"_tag)), 32u);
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
    chosen = plugin;
    EXPECT_EQ(run(window, "&Extract..."), "A tag can't be extracted over the data file that it comes from.");
    chosen = folder.path + "/extracted";
    EXPECT_EQ(run(window, "&Extract..."), "");
    EXPECT_EQ(offered, ".._up_x");
    EXPECT_EQ(offered_folder, folder.path + "/local/ambient sounds");
    EXPECT_EQ(get_content(chosen).substr(64), "hums");
    put_content(plugin, get_content(plugin).replace(file.find("../up/x"), 1, "-"));
    EXPECT_EQ(run(window, "&Extract..."), plugin + " has changed since it was opened. Open it again.");

    zirnel::CMainFrame next_time;
    run(next_time, "Recent File");
    EXPECT_EQ(next_time.windowTitle(), "extras - Zirnel");
    run(next_time, "New");
    EXPECT_EQ(next_time.findChild<QTreeWidget *>()->topLevelItemCount(), 0);
}

TEST_F(tool_window, zirnel_shows_the_last_file_that_opened_and_remembers_four)
{
    zirnel::CMainFrame window;
    auto *tree = window.findChild<QTreeWidget *>();
    EXPECT_EQ(run(window, "&Properties..."), "Properties||");
    for (const std::string name : {"a", "b", "c", "d", "e", "c"}) {
        make_tag("wind"_tag, string_to_tag(("gal" + name).c_str()), name.c_str(), "blows");
        ASSERT_TRUE(build_plugin(name.c_str(), "http://maps.example", false, 0));
        chosen = folder.path + "/plugins/" + name;
        EXPECT_EQ(run(window, "&Open..."), "");
        EXPECT_FALSE(window.findChild<QAction *>("&Extract...")->isEnabled());
        ASSERT_EQ(tree->topLevelItemCount(), 1);
        tree->setCurrentItem(tree->topLevelItem(0)->child(0));
    }
    chosen = folder.path + "/gone";
    EXPECT_EQ(run(window, "&Open..."), chosen + " could not be opened.");
    EXPECT_EQ(run(window, "&Properties..."), "Properties|c|http://maps.example");
    EXPECT_EQ(run(window, "&About Zirnel..."), "About Zirnel");
    QString recent;
    for (const QAction *action : window.findChildren<QAction *>("Recent File"))
        recent += action->text().back();
    EXPECT_EQ(recent, "cedb");
}

TEST_F(tool_window, zirnel_hands_the_open_file_to_the_mail_program_where_there_is_one)
{
    const std::string mail_program = folder.path + "/xdg-email", mail = folder.path + "/mail", file = folder.path + "/a; $b";
    const QByteArray programs = qgetenv("PATH");
    qputenv("PATH", folder.path.c_str());
    EXPECT_FALSE(zirnel::CMainFrame().findChild<QAction *>("Sen&d..."));

    put_content(mail_program, "#!/bin/sh\nprintf '%s|' \"$@\" >" + quote(mail) + "\n");
    std::filesystem::permissions(mail_program, std::filesystem::perms::owner_all);
    put_content(file, std::string(124, 0) + "dng2");
    zirnel::CMainFrame window;
    EXPECT_FALSE(window.findChild<QAction *>("Sen&d...")->isEnabled());
    EXPECT_TRUE(window.open_file(file));
    run(window, "Sen&d...");
    qputenv("PATH", programs);
    for (int tries = 0; tries < 6000 && get_content(mail).empty(); ++tries)
        QThread::msleep(10);
    EXPECT_EQ(get_content(mail), "--attach|" + file + "|");
}

TEST(tool_programs, open_their_windows_and_wait)
{
    for (const char *name : {"cyrel", "ambrel", "zirnel", "pelhune"})
        expect_program_to_wait(build_folder / name);
}

} // namespace
