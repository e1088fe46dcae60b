#include "editor/application.h"
#include "editor/main_frame.h"
#include "editor/tag_commands.h"
#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_table.h"
#include "tests/editor/editor_test.h"

#include <QAction>
#include <QApplication>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QTreeWidget>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <fcntl.h>
#include <sys/file.h>

using namespace vask;
using namespace vask::editor;
using texts = std::vector<std::string>;

// The lightning "Bolt" is installed, in an older version; "arc" and "Zap" are local.
struct main_frame : editor_test {
    static constexpr tag group = "ligh"_tag;
    const std::string bolt = to_text(get_tag_group_default(group)) + "tail";
    std::unique_ptr<CQuillonFrameWnd> frame;
    QTreeWidget *tree = nullptr;

    main_frame()
    {
        const tag_identifier local = make_tag(group, "bolt"_tag, "Bolt", bolt, 0);
        vask::build_install_files();
        delete_local_tag(local);
        open_tag_files();
        make_tag(group, "zap_"_tag, "Zap", bolt + " of zap");
        make_tag(group, "arc_"_tag, "arc", bolt + " of arc");
        start(false);
    }

    void start(bool shift_is_held)
    {
        frame = std::make_unique<CQuillonFrameWnd>(shift_is_held);
        tree = frame->findChild<QTreeWidget *>();
    }
    QTreeWidgetItem *find(const char *text) { return tree->findItems(text, Qt::MatchStartsWith | Qt::MatchRecursive).value(0); }
    void select(const char *text) { tree->setCurrentItem(find(text)); }
    bool is_enabled(frame_command command) { return frame->get_command(command)->isEnabled(); }
    void run(frame_command command) { frame->get_command(command)->trigger(); }
    std::string read(const char *name) { return read_tag(find_tag_by_name(group, name)); }

    texts list_tags()
    {
        texts names;
        for (int row = 0; row < find("lightning")->childCount(); ++row)
            names.push_back(find("lightning")->child(row)->text(0).toStdString());
        return names;
    }

    // Names the new tag, and cancels the editor that opens on it.
    void run_and_name(frame_command command, const std::string &name, const std::string &title)
    {
        in_next_dialog([&](QWidget *dialog) {
            type_text(dialog, "Name:", name);
            click(dialog, IDOK);
            EXPECT_EQ(is_open(dialog), title.empty());
            if (!is_open(dialog))
                in_next_dialog([&](QWidget *editor) { EXPECT_EQ(get_title(editor), title); });
        });
        run(command);
    }
};

TEST_F(main_frame, shows_the_tags_by_group_and_offers_what_fits_the_selection)
{
    EXPECT_EQ(tree->topLevelItemCount(), 29);
    EXPECT_TRUE(find("lightning (3)"));
    EXPECT_EQ(list_tags(), (texts{"arc", "Bolt", "Zap"}));
    EXPECT_FALSE(is_enabled(new_of_group_command) || is_enabled(open_command) || is_enabled(dump_text_command));

    select("lightning");
    EXPECT_EQ(frame->get_command(new_of_group_command)->text(), "N&ew \"lightning\" tag");
    EXPECT_FALSE(is_enabled(duplicate_command));
    run(open_command);
    EXPECT_TRUE(find("lightning")->isExpanded());
    tag_identifier arc = find_tag_by_name(group, "arc");
    set_tag_name(arc, "\x80rc");
    run(dump_text_command);
    std::string dumped;
    platform::read_whole_file("lightning.txt", dumped);
    EXPECT_EQ(dumped, "Bolt\tbolt\r\r\nZap\tzap_\r\r\nÄrc\tarc_\r\r\n");

    make_tag("mode"_tag, "mill"_tag, "mill", "");
    for (tag code = 1; code <= 2000; ++code)
        add_tag_header({.name = "one of many", .group = "soun"_tag, .subgroup = code});
    start(true);
    EXPECT_TRUE(find("sounds (2000)"));
    EXPECT_EQ(tree->topLevelItemCount(), 38);
    select("mill");
    EXPECT_FALSE(is_enabled(open_command));
}

TEST_F(main_frame, an_edited_installed_tag_comes_back_when_its_copy_is_deleted)
{
    select("Bolt");
    EXPECT_FALSE(is_enabled(delete_command));
    in_next_dialog([](QWidget *dialog) {
        type_text(dialog, "Apparent # of Bolts:", "7");
        click(dialog, IDOK);
    });
    run(open_command);
    EXPECT_EQ(read("Bolt")[57], 7);
    ASSERT_TRUE(is_enabled(delete_command));
    run(delete_command);
    EXPECT_EQ(messages.back(), "Are you sure you want to delete 'Bolt'?");
    EXPECT_EQ(read("Bolt"), bolt);
    EXPECT_FALSE(is_enabled(delete_command));
}

TEST_F(main_frame, new_tags_hold_their_groups_default)
{
    select("Zap");
    in_next_dialog([](QWidget *dialog) {
        EXPECT_EQ(static_cast<QPushButton *>(find_control(dialog, IDOK))->text(), "Create lightning...");
        choose(dialog, "Kind of tag:", "wind");
        click(dialog, IDOK);
        in_next_dialog([](QWidget *naming) {
            click(naming, IDOK);
            in_next_dialog([](QWidget *editor) { EXPECT_TRUE(get_title(editor).starts_with("new tag (")); });
        });
    });
    run(new_tag_command);
    EXPECT_EQ(read_tag(find_tag_by_name("wind"_tag, "new tag")), to_text(get_tag_group_default("wind"_tag)));
    select("Zap");
    run_and_name(new_of_group_command, "a:b", "a_b (a_b )");
    EXPECT_EQ(read("a_b") + "tail", bolt);
    EXPECT_EQ(get_tag_user_data(find_tag_by_name(group, "a_b")), 0xFFFFFFFF);

    const std::map<tag, size_t> sizes = {{"amso"_tag, 64}, {"arti"_tag, 168}, {"anim"_tag, 1024}, {"conn"_tag, 32},
        {"core"_tag, 384}, {"form"_tag, 40}, {"inte"_tag, 256}, {"ligh"_tag, 64}, {"phys"_tag, 64}, {"lpgr"_tag, 128},
        {"meef"_tag, 36}, {"medi"_tag, 256}, {"meli"_tag, 64}, {"mons"_tag, 1024}, {"obje"_tag, 64}, {"obpc"_tag, 256},
        {"part"_tag, 128}, {"prgr"_tag, 512}, {"proj"_tag, 256}, {"scen"_tag, 128}, {"soli"_tag, 256}, {"soun"_tag, 64},
        {"unit"_tag, 128}, {"wind"_tag, 128}};
    for (const tag_group_editor &entry : get_tag_group_editors())
        EXPECT_EQ(get_tag_group_default(entry.group).size(), sizes.contains(entry.group) ? sizes.at(entry.group) : 0)
            << tag_to_string(entry.group);
    EXPECT_EQ(read_big_endian_16(&get_tag_group_default("mons"_tag)[140 + 10]), 512); // an attack's range
    EXPECT_EQ(read_big_endian_32(&get_tag_group_default("meli"_tag)[32]), 0x40000000u);
}

TEST_F(main_frame, duplicates_replace_nothing_unasked)
{
    select("Bolt");
    run_and_name(duplicate_command, "old?", "old_ (old_)");
    EXPECT_EQ(read("old_"), bolt);
    EXPECT_EQ(get_tag_version(find_tag_by_name(group, "old_")), 0);

    select("Zap");
    answer = false;
    run_and_name(duplicate_command, "OLD*", "");
    EXPECT_EQ(messages.back(), "Replace existing \"OLD_\"?");
    run_and_name(duplicate_command, " . ", "");
    EXPECT_EQ(read("old_"), bolt);

    answer = true;
    tag_identifier zap = find_tag_by_name(group, "Zap");
    set_tag_user_data(zap, 7);
    run_and_name(duplicate_command, "new", "new (new )");
    EXPECT_EQ(get_tag_user_data(find_tag_by_name(group, "new")), 7);
    run_and_name(duplicate_command, "zap", "zap (zap_)");
    EXPECT_EQ(read("zap"), bolt + " of zap");
    for (const uint64_t room : {100, 10}) {
        const file_size_limit full_disk(room);
        for (const char *name : {"arc", "Bolt", "newer"})
            EXPECT_EQ(save_tag(group, name, 1, 0, std::vector<uint8_t>(200)), no_tag_identifier);
        EXPECT_EQ(read("Bolt"), bolt);
    }
    open_tag_files();
    EXPECT_EQ(read("arc"), bolt + " of arc");
    EXPECT_EQ(read("Bolt"), bolt);
    EXPECT_EQ(count_tags_of_group(group), 5);
}

TEST_F(main_frame, the_name_of_an_installed_tag_stays_its_own_while_a_renamed_copy_hides_it)
{
    const auto rename = [&](const char *name, const char *new_name) {
        select(name);
        in_next_dialog([=](QWidget *dialog) {
            type_text(dialog, "Name:", new_name);
            click(dialog, IDOK);
        });
        run(tag_info_command);
    };
    rename("Bolt", "hero");
    run_and_name(duplicate_command, "Bolt", "");
    rename("Zap", "Bolt");
    EXPECT_EQ(messages, texts(2, "The name \"Bolt\" belongs to the installed tag that \"hero\" replaces."));
    rename("hero", "Bolt");
    EXPECT_EQ(list_tags(), (texts{"arc", "Bolt", "Zap"}));
}

TEST_F(main_frame, names_lose_the_letters_that_the_game_lacks_only_with_consent)
{
    const std::string question = "The game lacks these characters: л у к\nDo you want to store \"_\" in their place?";
    answer = false;
    select("Zap");
    run_and_name(duplicate_command, "лук", "");
    in_next_dialog([&](QWidget *dialog) {
        type_text(dialog, "Name:", "лук");
        click(dialog, IDOK);
    });
    run(tag_info_command);
    in_next_dialog([&](QWidget *dialog) {
        type_text(dialog, "Plugin name:", "лук");
        click(dialog, "All");
        click(dialog, IDOK);
    });
    run(build_plugin_command);
    EXPECT_EQ(messages, (texts{question, question, "Plugin name:\n" + question}));
    EXPECT_EQ(list_tags(), (texts{"arc", "Bolt", "Zap"}));
}

TEST_F(main_frame, tag_info_renames_unless_the_name_is_taken)
{
    select("Bolt");
    in_next_dialog([](QWidget *dialog) { click(dialog, IDOK); });
    run(tag_info_command);
    EXPECT_EQ(get_tag_file_type(find_tag_by_name(group, "Bolt")), install_file) << "a look changes nothing";
    select("Zap");
    in_next_dialog([](QWidget *dialog) {
        EXPECT_EQ(get_text(dialog, "Group:"), "lightning (ligh)");
        EXPECT_EQ(get_text(dialog, "Size:"), "75 bytes");
        type_text(dialog, "Name:", "ARC");
        click(dialog, IDOK);
        EXPECT_TRUE(is_open(dialog));
        type_text(dialog, "Name:", "Blitzstoß");
        choose(dialog, "Destination:", "Large Install");
        click(dialog, IDOK);
    });
    run(tag_info_command);
    EXPECT_EQ(list_tags(), (texts{"arc", "Blitzstoß", "Bolt"}));
    open_tag_files();
    EXPECT_STREQ(get_tag_name(find_tag(group, "zap_"_tag)), "Blitzsto\xA7");
    EXPECT_EQ(get_tag_destination(find_tag(group, "zap_"_tag)), large_install);
}

TEST_F(main_frame, a_plugin_holds_the_ticked_tags_and_the_icon)
{
    make_tag(collection_group, "##p#"_tag, "icon", "picture");
    make_tag("pref"_tag, "mine"_tag, "mine", "");
    in_next_dialog([&](QWidget *dialog) {
        EXPECT_EQ(get_entries(dialog, "Tags to include:"), (texts{"LIGH.Zap", "LIGH.arc", ".256.icon"}));
        click(dialog, IDOK);
        EXPECT_EQ(messages.back(), "No tags selected for plugin!");
        static_cast<QListWidget *>(find_control(dialog, "Tags to include:"))->item(0)->setCheckState(Qt::Checked);
        click(dialog, "Invert");
        click(dialog, IDOK);
    });
    run(build_plugin_command);

    answer = false;
    in_next_dialog([&](QWidget *dialog) {
        click(dialog, "All");
        click(dialog, "Remove");
        EXPECT_EQ(get_text(dialog, "Icon:"), "<none>");
        type_text(dialog, "Plugin name:", "PLUGIN");
        click(dialog, IDOK);
        EXPECT_EQ(messages.back(), "A plugin named PLUGIN already exists. Do you want to overwrite it?");
    });
    run(build_plugin_command);

    scan_plugin_folder();
    const int16_t plugins[] = {0};
    ASSERT_TRUE(open_tag_files(true, plugins));
    EXPECT_EQ(search_tags({.file_type = plugin_file}).size(), 2u);
    EXPECT_EQ(read("arc"), bolt + " of arc");
    EXPECT_EQ(read_tag(find_tag(collection_group, "##p#"_tag)), "picture");
}

TEST_F(main_frame, a_failed_plugin_build_brings_the_choices_back)
{
    const file_size_limit full_disk(100);
    in_next_dialog([&](QWidget *dialog) {
        type_text(dialog, "Plugin name:", "Storm");
        click(dialog, "All");
        click(dialog, IDOK);
        in_next_dialog([&](QWidget *again) {
            EXPECT_EQ(get_text(again, "Plugin name:"), "Storm");
            click(again, "None");
            click(again, IDOK);
        });
    });
    run(build_plugin_command);
    EXPECT_EQ(messages, (texts{"Plug-in file build failed!", "No tags selected for plugin!"}));
    EXPECT_EQ(platform::find_entry("plugins\\Storm"), platform::entry_kind::missing);
}

TEST_F(main_frame, install_files_are_replaced_by_the_local_tags_only_with_consent_and_only_whole)
{
    answer = false;
    run(build_install_files_command);
    answer = true;
    {
        const file_size_limit full_disk(100);
        run(build_install_files_command);
    }
    ASSERT_EQ(messages.size(), 3u);
    EXPECT_TRUE(messages[2].starts_with("An error occured building the monolithic file."));
    open_tag_files();
    EXPECT_EQ(read("Bolt"), bolt);

    tag_identifier zap = find_tag(group, "zap_"_tag);
    set_tag_destination(zap, large_install);
    run(build_install_files_command);
    EXPECT_EQ(messages.size(), 4u);
    for (const tag_identifier local : search_tags({.file_type = local_tag_file}))
        delete_local_tag(local);
    open_tag_files();
    EXPECT_EQ(count_tags_of_group(group), 2);
    EXPECT_EQ(read("Zap"), bolt + " of zap");
    platform::delete_file(get_install_file_path(large_install).c_str());
    open_tag_files();
    EXPECT_EQ(find_tag(group, "zap_"_tag), no_tag_identifier);
    EXPECT_EQ(read("arc"), bolt + " of arc");
}

TEST_F(main_frame, a_double_click_opens_and_a_right_click_offers_the_commands)
{
    frame->show();
    const auto place = [&](const char *text) { return tree->visualItemRect(find(text)).center(); };
    const auto double_click = [&](const char *text) {
        QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, place(text));
        QTest::mouseDClick(tree->viewport(), Qt::LeftButton, {}, place(text));
        QTest::mouseRelease(tree->viewport(), Qt::LeftButton, {}, place(text));
    };
    double_click("lightning");
    QApplication::sendPostedEvents();
    ASSERT_TRUE(find("lightning")->isExpanded());

    std::string title;
    double_click("Zap");
    in_next_dialog([&](QWidget *dialog) { title = get_title(dialog); });
    QApplication::sendPostedEvents();
    EXPECT_EQ(title, "Zap (zap_)");

    QTest::mouseMove(tree->viewport(), place("arc")); // a menu takes clicks only away from where the pointer opened it
    QContextMenuEvent right_click(QContextMenuEvent::Mouse, place("arc"), {});
    QApplication::sendEvent(tree->viewport(), &right_click);
    auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(frame->get_command(delete_command)).center());
    EXPECT_EQ(list_tags(), (texts{"Bolt", "Zap"}));

    run(quit_command);
    EXPECT_FALSE(is_open(frame.get()));
}

TEST_F(main_frame, the_key_that_closes_the_splash_does_nothing_else)
{
    frame->show();
    frame->activateWindow();
    QApplication::processEvents();
    select("lightning");
    show_splash(frame.get());
    QTest::keyClick(frame->windowHandle(), Qt::Key_Return);
    EXPECT_FALSE(find("lightning")->isExpanded());
    QApplication::processEvents();
    frame->activateWindow();
    QApplication::processEvents();
    QTest::keyClick(frame->windowHandle(), Qt::Key_Enter);
    EXPECT_TRUE(find("lightning")->isExpanded());
}

TEST_F(editor_test, a_second_copy_refuses_to_start_and_leaves_the_log_alone)
{
    const int lock = open((folder.path + "/local/vask2").c_str(), O_CREAT | O_RDWR, 0600);
    ASSERT_EQ(flock(lock, LOCK_EX), 0);
    initialize_error_manager("the first copy", "tesk_log.txt");
    write_log_line("of the first copy", false);
    EXPECT_FALSE(CQuillonApp().InitInstance());
    close(lock);
    EXPECT_EQ(messages.size(), 1u);
    std::string log;
    platform::read_whole_file("tesk_log.txt", log);
    EXPECT_TRUE(log.ends_with("of the first copy"));
}

TEST_F(main_frame, a_new_monster_of_the_right_name_opens_the_puzzle_and_stays_empty)
{
    std::string title;
    in_next_dialog([&](QWidget *dialog) {
        type_text(dialog, "Name:", "ZoViVi");
        click(dialog, IDOK);
        in_next_dialog([&](QWidget *puzzle) { title = get_title(puzzle); });
    });
    EXPECT_EQ(run_new_tag("mons"_tag), no_tag_identifier);
    EXPECT_EQ(title, "Dezida Rirevi Divaze Vozi");
    EXPECT_EQ(get_tag_size(find_tag_by_name("mons"_tag, "ZoViVi")), 0);
}
