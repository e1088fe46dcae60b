// A whole machine fetches updates from a server on loopback. They are signed as a publisher would sign them.

#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/text_fields.h"
#include "definitions/string_definitions.h"
#include "metaserver/lobby_texts.h"
#include "metaserver/update_files.h"
#include "multiplayer/update_download.h"
#include "screens/main_menu.h"
#include "shell/main_loop.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/data_files.h"
#include "tag_files/local_tags.h"
#include "tag_files/plugins.h"
#include "tests/multiplayer/dialog_items.h"
#include "tests/support/network_players.h"
#include "tests/support/system_files.h"
#include "tests/support/update_server.h"

#include <fstream>
#include <gtest/gtest.h>
#include <numeric>
#include <set>
#include <sstream>
#include <sys/resource.h>

using namespace vask;
using namespace std::string_literals;
namespace fs = std::filesystem;

namespace {

const std::string script = "#!/bin/sh\ntest -e /proc/$$/fd/3 || echo $# > mark.new; mv mark.new mark\n";

std::string read_file(const std::string &path) { return (std::stringstream() << std::ifstream(path).rdbuf()).str(); }
void write_file(const std::string &path, const std::string &content) { std::ofstream(path) << content; }

std::string make_noise(size_t size)
{
    std::string noise(size, 0);
    std::ranges::generate(noise, [dice = std::minstd_rand()]() mutable { return static_cast<char>(dice() >> 8); });
    return noise;
}

struct publisher {
    temporary_folder folder;
    const std::string key = run("openssl genpkey -algorithm ed25519 -out key; "
                                "openssl pkey -in key -pubout -outform DER | tail -c 32 | od -An -v -tx1 | tr -d ' \\n'");

    std::string run(const std::string &command) const { return run_in(folder.path, command); }
    std::string sign(const std::string &line, const std::string &stream) const
    {
        write_file(folder.path + "/signed", line + '\n' + stream);
        return stream + run("openssl pkeyutl -sign -rawin -inkey key -in signed");
    }
};

struct updates : testing::Test, network_party {
    static inline bool is_updating = false; // in the machine
    publisher maker;
    update_server server;
    game_machine &machine = add_machine();
    const std::string folder = machine.folder.path + '/';

    updates()
    {
        each_millisecond = [this] { server.poll(); };
        set("VASK_UPDATE_PUBLIC_KEY", maker.key);
        set("VASK_UPDATE_DATA_PORT", std::to_string(server.data_port));
        write_file(folder + "updater.9.exe", "the old one");
        write_file(folder + "updater notes.txt", "the player's own");
        run_for(100);
        server.kind = 3;
        server.newest_number = 12;
        server.highest_load_order = 3;
        server.files = {{"program", maker.sign("program 12", pack_with_gzip(script))},
            {"installer", maker.sign("installer 12", pack_with_gzip("new things"))},
            {"plug-in 2", pack_with_gzip(make_plugin(2))}, {"plug-in 3", pack_with_gzip(make_plugin(3))}};
    }

    struct short_text {
        char text[300];
        short_text(const std::string &it) { copy_text(text, it.c_str()); }
    };
    void set(const char *variable, const std::string &value)
    {
        machine.ask([=, it = short_text(value)] { setenv(variable, it.text, true); });
    }

    // With one text, whose code is the order.
    std::string make_plugin(int16_t order, bool is_ordered = true)
    {
        machine.ask([=] {
            tag_identifier made = create_local_tag_with_subgroup("stli"_tag, static_cast<tag>(order), "news", 1);
            tag_file_write(made, 0, 4, "new\r");
            write_tag_file("made", "", is_ordered ? ordered_plugin_file : plugin_file, order, {&made, 1});
            delete_local_tag(made);
        });
        const std::string content = read_file(folder + "made");
        EXPECT_TRUE(fs::remove(folder + "made"));
        return content;
    }

    // Of the local tag that was made last.
    std::string make_plugin_of_tag(int16_t order, tag group, tag subgroup)
    {
        machine.ask([=] {
            tag_identifier made = find_tag(group, subgroup);
            write_tag_file("made", "", ordered_plugin_file, order, {&made, 1});
            delete_local_tag(made);
        });
        const std::string content = read_file(folder + "made");
        EXPECT_TRUE(fs::remove(folder + "made"));
        return content;
    }

    // As a map maker could.
    void replace_text(int32_t index, const std::string &text)
    {
        machine.ask([=, it = short_text(text)] {
            static const std::vector<std::string> original = [] {
                std::vector<std::string> texts;
                for (int32_t i = 0; i < get_string_list_count(load_string_list("inms"_tag)); ++i)
                    texts.push_back(get_string_from_list(load_string_list("inms"_tag), i));
                return texts;
            }();
            static tag_identifier made = no_tag_identifier;
            std::string lines;
            for (int32_t i = 0; i < std::ssize(original); ++i)
                lines += (i == index ? it.text : original[static_cast<size_t>(i)]) + '\r';
            detach_string_list(load_string_list("inms"_tag));
            if (made != no_tag_identifier)
                delete_local_tag(made);
            made = create_local_tag_with_subgroup("stli"_tag, "inms"_tag, "other", 1);
            tag_file_write(made, 0, static_cast<uint32_t>(lines.size()), lines.data());
        });
    }

    // Every file with its content's hash and its right to run; but not what the game writes anyway.
    std::string describe_folder() const
    {
        std::set<std::string> lines;
        for (const std::string &place : {folder, folder + "plugins"})
            for (const fs::directory_entry &it : fs::directory_iterator(place))
                if (it.is_regular_file() && it.path().filename() != "vask_log.txt")
                    lines.insert(it.path().filename().string() + ' ' +
                        std::to_string(std::hash<std::string>()(read_file(it.path()))) +
                        (access(it.path().c_str(), X_OK) ? "\n" : " runs\n"));
        return std::accumulate(lines.begin(), lines.end(), ""s);
    }

    std::string get_front_text()
    {
        return machine.ask([] {
            char text[256] = "";
            static_text_get_text(get_front_dialog(), alert_text, text, sizeof(text));
            return std::string(text);
        });
    }

    void begin(uint16_t answer = ok_button)
    {
        server.requests.clear();
        machine.ask([port = server.get_port()] {
            is_updating = true;
            game_machine::errand = [=] {
                close_main_menu(); // the lobby has no dialog below
                run_update_download(3000000, platform::loopback_address, port);
                open_main_menu(nullptr);
                is_updating = false;
            };
        });
        run_for(100);
        machine.ask([=] { press_button(answer); });
    }

    // What the player is told at the end; he presses OK.
    std::string finish(uint32_t limit = 10000)
    {
        std::string told;
        EXPECT_TRUE(run_until(
            [&] {
                if (!machine.ask([] { return is_updating; }))
                    return true;
                const std::string text = get_front_text();
                const auto is_alert = [] { return get_dialog_default_item(get_front_dialog()) == alert_button; };
                if (text.starts_with("User") || (machine.ask(is_alert) && press(machine, alert_button)))
                    told = text;
                return false;
            },
            limit))
            << get_front_text();
        return told;
    }

    void expect_no_change(const std::string &told, uint32_t limit = 10000)
    {
        const std::string before = describe_folder();
        begin();
        const std::string text = finish(limit);
        EXPECT_NE(text.find(told), text.npos) << text;
        EXPECT_EQ(describe_folder(), before);
    }

    bool has_plugin(int32_t order)
    {
        return machine.ask([=] { return find_tag("stli"_tag, static_cast<tag>(order)) != no_tag_identifier; });
    }
};

} // namespace

TEST_F(updates, one_offered_at_login_is_fetched_installed_and_started)
{
    const std::string installer = make_noise(5000000);
    server.files["installer"] = maker.sign("installer 12", pack_with_gzip(installer));
    server.intruders_file = pack_with_gzip(make_plugin(2, false));
    server.data_delay = 100;
    lobby_server lobby;
    lobby.instead_of_rooms = server.get_offer(5000000);
    each_millisecond = [&] { server.poll(), lobby.poll(); };
    set("VASK_LOBBY_SERVER", lobby.get_address());
    machine.ask([] { set_next_game_state(game_state_network_setup); });
    run_for(300);
    machine.ask([] {
        edit_control_set_text(get_front_dialog(), login_field, "Ann");
        edit_control_set_text(get_front_dialog(), password_field, "open sesame");
    });
    ASSERT_TRUE(press(machine, lobby_button) && press(machine, ok_button));
    ASSERT_TRUE(run_until([&] { return !lobby.get_heard(115).empty(); }));
    EXPECT_EQ(lobby_wire::number(lobby.get_heard(115)[0].body, 12, 4), 9u);
    run_for(300);

    machine.ask([] { press_button(ok_button); });
    ASSERT_THROW(run_for(10000), std::runtime_error) << get_front_text(); // the machine is gone
    siginfo_t ending;
    ASSERT_EQ(waitid(P_ALL, 0, &ending, WEXITED | WNOWAIT), 0);
    EXPECT_EQ(std::pair(ending.si_code, ending.si_status), std::pair(int{CLD_EXITED}, 0));
    for (int waited = 0; waited < 6000 && !fs::exists(folder + "mark"); ++waited)
        usleep(10000);

    EXPECT_EQ(server.requests, "versions;size;program;installer;plug-in 2;plug-in 3;");
    EXPECT_EQ(read_file(folder + "mark"), "0\n"); // no arguments, and not the machine's line
    EXPECT_EQ(read_file(folder + "updater.12.exe"), script);
    EXPECT_TRUE(read_file(folder + "new version") == installer);
    EXPECT_NE(access((folder + "new version").c_str(), X_OK), 0);
    EXPECT_EQ(read_file(folder + "fetched files.txt"), "installer\nplug-in 2\nplug-in 3\n");
    EXPECT_TRUE(fs::exists(folder + "updater notes.txt") && fs::exists(folder + "plugins/Patch 3"));
    EXPECT_FALSE(fs::exists(folder + "updater.9.exe"));
    EXPECT_EQ(describe_folder().find("xo94"), std::string::npos);
}

TEST_F(updates, plugins_are_loaded_and_need_no_key)
{
    write_file(folder + "plugins/long spoilt", std::string(200, 'x'));
    begin(2);
    EXPECT_EQ(finish() + server.requests, "");

    set("VASK_UPDATE_PUBLIC_KEY", "");
    begin();
    EXPECT_NE(finish().find("update_public_key"), std::string::npos);
    EXPECT_EQ(server.requests, "versions;size;plug-in 2;plug-in 3;");
    EXPECT_TRUE(has_plugin(2) && has_plugin(3));

    server.kind = 2;
    begin();
    EXPECT_EQ(finish(), "The game is up to date.");
    EXPECT_EQ(server.requests, "versions;size;");
    EXPECT_EQ(machine.ask([] { return get_local_update_number(); }), 12u) << "else the lobby would offer it again";

    set("VASK_UPDATE_PUBLIC_KEY", maker.key);
    server.newest_number = 13;
    server.files["program"] = maker.sign("program 13", pack_with_gzip(script));
    server.highest_load_order = 5;
    server.files["plug-in 4"] = pack_with_gzip(make_plugin(4));
    server.files["plug-in 5"] = pack_with_gzip(make_plugin(5));
    begin();
    EXPECT_EQ(finish(), "The game is up to date.");
    EXPECT_EQ(server.requests, "versions;size;program;plug-in 4;plug-in 5;");
    EXPECT_TRUE(has_plugin(3) && has_plugin(4) && has_plugin(5));
    EXPECT_TRUE(fs::exists(folder + "updater.13.exe"));
    EXPECT_FALSE(fs::exists(folder + "mark"));
}

TEST_F(updates, a_bad_file_changes_nothing)
{
    const std::map<std::string, std::string> good = server.files;
    const std::string stream = pack_with_gzip(script), plugin = good.at("plug-in 3");
    std::string altered = good.at("program");
    altered[20] ^= 1;
    const struct {
        const char *request;
        std::string content;
        const char *told;
    } cases[] = {
        {"program", stream, "signature"},
        {"program", "", "signature"},
        {"program", altered, "signature"},
        {"program", maker.sign("program 11", stream), "signature"},
        {"program", maker.sign("installer 12", stream), "signature"},
        {"program", publisher().sign("program 12", stream), "signature"},
        {"program", maker.sign("program 12", script), "damaged"},
        {"installer", good.at("program"), "signature"},
        {"plug-in 3", plugin.substr(0, plugin.size() - 3), "damaged"},
        {"plug-in 3", make_plugin(3), "damaged"},
        {"plug-in 3", "", "damaged"},
        {"plug-in 3", good.at("plug-in 2"), "not the one"},
        {"plug-in 3", pack_with_gzip(make_plugin(3, false)), "not the one"},
        {"plug-in 3", stream, "not the one"},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        server.files = good;
        server.files[it.request] = it.content;
        expect_no_change(it.told);
    }
    server.files = good;
    set("VASK_UPDATE_PUBLIC_KEY", maker.key.substr(2));
    expect_no_change("signature");
}

TEST_F(updates, a_planted_program_is_not_started)
{
    fs::remove(folder + "updater.9.exe");
    write_file(folder + "updater.12.exe", script);
    begin();
    EXPECT_NE(finish().find("could not be started"), std::string::npos);
    EXPECT_EQ(server.requests, "versions;size;installer;plug-in 2;plug-in 3;");
    EXPECT_TRUE(has_plugin(3));
}

TEST_F(updates, a_bad_name_changes_nothing)
{
    for (const std::string &name : {"../x\0"s, "a\\b\0"s, "c:x\0"s, "two\nlines\0"s, "..\0"s, "\0"s, "no end"s}) {
        SCOPED_TRACE(name);
        server.names["installer"] = name;
        expect_no_change("not safe");
    }
    server.names.clear();
    write_file(folder + "game", script);
    fs::permissions(folder + "game", fs::perms::owner_all);
    const std::pair<int32_t, std::string> texts[] = {{149, "GAME"}, {149, "plugins\\x"}, {149, "xo94.0"},
        {149, std::string(256, 'x')}, {150, "game"}, {150, "updater.12.exe"}, {150, "../x"}, {151, "tags\\x"},
        {151, std::string(250, 'x')}, {157, "..\\%d"}, {157, "Patch"}, {157, "Patch? %d"}, {158, "tags"}};
    for (const auto &[index, text] : texts) {
        SCOPED_TRACE(text);
        replace_text(index, text);
        expect_no_change("not safe");
    }
}

TEST_F(updates, a_plugin_names_no_file)
{
    replace_text(149, "alsoft.conf");
    server.files["plug-in 2"] = pack_with_gzip(make_plugin_of_tag(2, "stli"_tag, "inms"_tag));
    server.kind = 2;
    for (const uint32_t order : {2u, 3u}) {
        server.highest_load_order = order;
        begin();
        EXPECT_EQ(finish(), "The game is up to date.");
        EXPECT_EQ(read_file(folder + "fetched files.txt"), "plug-in " + std::to_string(order) + '\n');
    }
    EXPECT_FALSE(fs::exists(folder + "alsoft.conf"));
}

TEST_F(updates, a_plugin_with_which_the_game_could_not_start_is_taken_back)
{
    server.kind = 2;
    for (const auto &[group, subgroup] :
        {std::pair("inte"_tag, "stin"_tag), {"bina"_tag, "imm6"_tag}, {".256"_tag, "imm6"_tag}}) {
        machine.ask([group = group, subgroup = subgroup] {
            tag_identifier made = create_local_tag_with_subgroup(group, subgroup, "bad", 1);
            tag_file_write(made, 0, 1, "");
        });
        server.files["plug-in 3"] = pack_with_gzip(make_plugin_of_tag(3, group, subgroup));
        expect_no_change("can't load");
        EXPECT_NE(read_file(folder + "vask_log.txt").find("came from the file 'plugins\\Patch 3'"), std::string::npos);
    }
}

TEST_F(updates, a_download_that_fails_changes_nothing)
{
    using namespace lobby_wire;
    const struct {
        const char *request;
        std::string answer;
        const char *told;
    } cases[] = {
        {"plug-in 3", "", "is lost"},
        {"size", u16(303) + u16(2), "no sense"},
        {"versions", update_server::packet(300, u32(3) + u32(12) + u32(0x80000003)), "more plug-ins"},
    };
    for (const auto &it : cases) {
        server.instead_of_answer = {{it.request, it.answer}};
        expect_no_change(it.told);
    }
    server.instead_of_answer.clear();

    const std::string before = describe_folder();
    server.files["installer"] = maker.sign("installer 12", pack_with_gzip(std::string(80000000, 'x')));
    begin();
    ASSERT_TRUE(run_until([&] { return fs::exists(folder + "xo94.1"); })); // it is being unpacked
    machine.ask([] { press_button(cancel_button); });
    EXPECT_EQ(finish(), "User Cancelled or Operation Timed Out");
    EXPECT_EQ(describe_folder(), before);

    fs::create_directory(folder + "new version");
    expect_no_change("can't be written");
    fs::remove(folder + "new version");

    server.files["installer"] = maker.sign("installer 12", pack_with_gzip(std::string(3000000, 'x')));
    machine.ask([] {
        const rlimit small_disk = {1000000, 1000000};
        signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small_disk);
    });
    expect_no_change("can't be written");
    server.files["installer"] = make_noise(2000000);
    expect_no_change("can't be written");

    server.bytes_per_poll = 10;
    begin();
    ASSERT_TRUE(run_until([&] { return server.requests.ends_with("installer;"); }));
    run_for(200);
    machine.ask([] { press_button(cancel_button); });
    EXPECT_EQ(finish(), "User Cancelled or Operation Timed Out");
    EXPECT_EQ(describe_folder(), before);

    server.files.erase("installer");
    const uint32_t start = now;
    expect_no_change("Timed Out", 310000);
    EXPECT_GT(now - start, 300000u);

    const platform::socket_handle squatter = platform::open_listening_socket({platform::any_address, server.data_port});
    expect_no_change("update_data_port");
}

TEST_F(updates, a_file_that_cannot_get_its_name_takes_the_others_back)
{
    write_file(folder + "new version", "of the last update");
    write_file(folder + "plugins/Patch 3", "the player's own");
    const std::string before = describe_folder();
    server.data_delay = 200;
    begin();
    ASSERT_TRUE(run_until([&] { return server.requests.ends_with("plug-in 3;"); }));
    ASSERT_TRUE(fs::remove(folder + "xo94.0")); // the program, which moves last
    EXPECT_NE(finish().find("Nothing was changed"), std::string::npos);
    EXPECT_EQ(describe_folder(), before);
}

TEST_F(updates, what_cannot_have_its_name_back_is_kept)
{
    write_file(folder + "plugins/Patch 3", "the player's own");
    write_file(folder + "packed", pack_with_gzip(make_plugin(3)));
    EXPECT_FALSE(machine.ask([] {
        pending_update files;
        platform::rename_file("packed", update_download_file);
        files.install_update_plugin(3, "");
        files.commit();
        platform::create_new_file("xo94.0"); // where the new one would have to go
        return files.take_back();
    }));
    EXPECT_EQ(read_file(folder + "xo94 old 1"), "the player's own");
}

TEST_F(updates, all_files_share_the_room_that_an_update_may_take)
{
    const auto [first, second] = machine.ask([] {
        pending_update files(1000);
        const std::string packed = pack_with_gzip(std::string(600, 'x'));
        platform::write_whole_file(update_download_file, packed.data(), packed.size());
        const update_fault fault = files.install_update_plugin(2, "");
        return std::array{fault, files.install_update_plugin(3, "")};
    });
    EXPECT_EQ(first, update_fault::is_no_plugin);
    EXPECT_EQ(second, update_fault::is_too_large);
}

TEST_F(updates, a_huge_unsigned_file_is_refused_without_being_held_in_memory)
{
    const update_fault fault = machine.ask([] {
        pending_update files;
        const std::string signature(64, '\xFF');
        platform::create_new_file(update_download_file);
        if (open_file file;
            !file.open(update_download_file, platform::write_access) || !file.write(1 << 30, 64, signature.data()))
            return update_fault::cannot_write;
        const std::string status = read_file("/proc/self/status");
        const rlim_t bytes = (std::stoull(status.substr(status.find("VmData:") + 7)) + 200000) * 1024;
        const rlimit little_memory = {bytes, bytes}; // only root may raise the second
        return setrlimit(RLIMIT_DATA, &little_memory) ? update_fault::none : files.install_update_program(12);
    });
    EXPECT_EQ(fault, update_fault::is_not_signed);
}

TEST_F(updates, plugins_that_cannot_be_loaded_are_told)
{
    const std::string second = make_plugin(2);
    for (int32_t copy = 0; copy < maximum_open_data_files; ++copy)
        write_file(folder + "plugins/Copy " + std::to_string(copy), second);
    server.kind = 2;
    expect_no_change("can't load");
}

TEST_F(updates, a_player_who_quits_meanwhile_is_left_no_temporary_file)
{
    write_file(folder + "xo94.7", "of a game that died");
    server.files.erase("plug-in 3");
    begin();
    ASSERT_TRUE(run_until([&] { return server.requests.ends_with("plug-in 3;"); }));
    ASSERT_THROW(machine.ask([] { quit_program(); }), std::runtime_error); // the machine is gone
    const std::string left = describe_folder();
    EXPECT_EQ(left.find("xo94"), left.npos) << left;
    EXPECT_FALSE(fs::exists(folder + "updater.12.exe") || fs::exists(folder + "plugins/Patch 2"));
}
