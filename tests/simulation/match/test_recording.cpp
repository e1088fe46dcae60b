#include "tests/support/dialog_test.h"
#include "tests/support/full_disk.h"
#include "tests/support/soldiers.h"

#include "interface/quit_dialog.h"
#include "interface/screen_messages.h"
#include "interface/selection_orders.h"
#include "screens/replay_report_dialog.h"
#include "shell/saved_games.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/monster_initializers.h"
#include "tag_files/local_tags.h"
#include "tag_files/stored_data_arrays.h"
#include "tag_files/tag_groups.h"

#include <filesystem>
#include <map>

using namespace vask;

namespace {

struct recording : battlefield {
    using story = std::map<int32_t, std::pair<uint32_t, uint32_t>>; // game time: seed and state

    static void start_fight()
    {
        std::vector<placed_soldier> soldiers;
        for (int32_t i = 0; i < 8; ++i) {
            soldiers.push_back({i & 1 ? bowman : swordsman, 0, 40 + i / 4, 60 + i % 4});
            soldiers.push_back({i & 1 ? bowman : swordsman, 1, 80 + i / 4, 60 + i % 4, 32768});
        }
        start_battle(soldiers, 5);
    }

    // What a player does now and then.
    static void give_order(int32_t game_time)
    {
        std::vector<int16_t> own;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (monsters.get(index) && monsters[index].player == 0)
                own.push_back(index);
        if (own.empty())
            return;
        const world_point2d goal{(50 + game_time / 40) * world_one, 64 * world_one};
        issue_movement_command(issued_by_player, {movement_takes_formation, formation_box, 0, 0},
            static_cast<int16_t>(own.size()), own.data(), 1, &goal);
    }

    static void watch(story &seen, int32_t until, bool gives_orders)
    {
        for (int32_t time = game_data->game_time / 64 * 64 + 64; time <= until; time += 64) {
            run_to(time);
            if (game_data->game_time == time)
                seen[time] = {get_game_random_seed(), checksum_world()};
            if (gives_orders && time % 256 == 0)
                give_order(time);
        }
    }

    // Where both were looked at, they are the same.
    static void expect_same(const story &played, const story &seen)
    {
        int32_t compared = 0;
        for (const auto &[time, state] : seen) {
            const auto then = played.find(time);
            if (then == played.end())
                continue;
            ++compared;
            ASSERT_EQ(then->second, state) << "at " << time;
        }
        EXPECT_GT(compared, 8);
    }

    static void give_orders(int32_t count) // one a pass
    {
        for (int32_t i = 0; i < count; ++i) {
            give_order(i * 10 % 2000);
            run_passes(1);
        }
    }

    static tag_identifier save(const char *name) { return write_saved_game(name, make_snapshot(160, 120)); }

    static void put(tag group, const char *name, const std::string &data)
    {
        tag_identifier made = create_local_tag(group, name, recording_version);
        EXPECT_TRUE(tag_file_write(made, 0, static_cast<uint32_t>(data.size()), data.data()));
    }

    // Without dialog layouts, notices go to standard error.
    template <class procedure> static std::string what_the_player_is_told(procedure run)
    {
        testing::internal::CaptureStderr();
        run();
        return testing::internal::GetCapturedStderr();
    }

    static tag_identifier copy_with(
        tag_identifier source, uint32_t offset, std::vector<uint8_t> bytes, uint32_t size = 0xFFFFFFFF)
    {
        std::string data = read_tag(source);
        data.resize(std::min<size_t>(data.size(), size));
        for (size_t i = 0; i < bytes.size() && offset + i < data.size(); ++i)
            data[offset + i] = static_cast<char>(bytes[i]);
        const tag_identifier copy = create_local_tag(get_tag_group(source), "damaged", recording_version);
        EXPECT_TRUE(tag_file_write(const_cast<tag_identifier &>(copy), 0, static_cast<uint32_t>(data.size()), data.data()));
        return copy;
    }

    static bool play(tag_identifier film)
    {
        if (!open_recording_for_playback(film, *get_game_setup()))
            return false;
        set_next_game_state(game_state_playing);
        for (int32_t pass = 0; pass < 20 && game_data->state != game_state_playing; ++pass)
            run_passes(1);
        return game_data->state == game_state_playing;
    }

    // Until the menu is back, or a report is there to be read. The result is the film's last game time.
    static int32_t play_to_the_end(tag_identifier film)
    {
        if (!play(film))
            return NONE;
        int32_t last = 0;
        for (int32_t pass = 0; pass < 5000 && game_data->state == game_state_playing && !replay_report_dialog_is_open();
             ++pass) {
            last = game_data->game_time;
            run_passes(1);
        }
        return last;
    }
};

} // namespace

TEST_F(recording, a_film_plays_as_the_game_was_played)
{
    start_fight();
    story played, seen;
    watch(played, 1600, true);
    leave_battle();
    ASSERT_TRUE(play(find_last_recording()));
    EXPECT_EQ(game_data->type, game_type_replay);
    watch(seen, 1600, false);
    expect_same(played, seen);
    leave_battle();
}

TEST_F(recording, no_training_map_is_recorded_or_saved)
{
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) { mesh.header.flags |= map_is_training_map; });
    EXPECT_FALSE(recorder_is_recording());
    EXPECT_FALSE(can_save_game());
    start_fight();
    EXPECT_TRUE(recorder_is_recording());
    EXPECT_TRUE(can_save_game());
    leave_battle();
}

TEST_F(recording, a_film_ends_where_its_battle_was_left)
{
    make_tag("bina"_tag, "pocr"_tag, "report", dialog_test::encode_layout({{"butt"_tag, 1, {}}}));
    for (const bool is_campaign : {true, false}) {
        start_fight();
        restart_map();
        if (!is_campaign)
            get_game_setup()->options &= ~option_campaign;
        run_state_transitions();
        run_to(700);
        const int32_t left = game_data->game_time;
        leave_battle();
        EXPECT_EQ(play_to_the_end(find_last_recording()), left);
        EXPECT_EQ(replay_report_dialog_is_open(), !is_campaign);
        if (!is_campaign) { // who looks at another dialog meanwhile still wants to read it
            open_quit_dialog();
            close_quit_dialog();
            run_passes(2);
            EXPECT_EQ(game_data->state, game_state_playing);
        }
        close_replay_report_dialog();
        run_passes(2);
        EXPECT_EQ(game_data->state, game_state_main_menu);
    }
}

// A guest's film can hold another's numbers.
TEST_F(recording, a_film_that_ends_as_its_battle_did_is_of_no_other_version)
{
    start_fight();
    restart_map();
    get_game_setup()->options &= ~option_campaign;
    get_game_setup()->time_limit = 200;
    run_state_transitions();
    while (game_data->phase != phase_game_over || game_data->phase_countdown > 1)
        run_passes(1);
    run_game_frame(1, false);
    set_next_game_state(game_state_main_menu); // instead of another try
    run_state_transitions();
    const auto watch_film = [] {
        ASSERT_TRUE(play(find_last_recording()));
        mark_game_out_of_sync("a command says so");
        for (int32_t pass = 0; pass < 5000 && game_data->state == game_state_playing; ++pass) {
            close_replay_report_dialog();
            run_passes(1);
        }
    };
    EXPECT_EQ(what_the_player_is_told(watch_film), "");
    EXPECT_EQ(game_data->state, game_state_main_menu);
}

TEST_F(recording, a_saved_game_goes_on_as_it_would_have)
{
    start_fight();
    story played, restored;
    watch(played, 768, true);
    run_passes(2); // the last order is gathered, but not yet carried out
    const tag_identifier saved = write_saved_game("half way", make_snapshot(160, 120));
    ASSERT_NE(saved, no_tag_identifier);
    give_order(1000);
    watch(played, 1600, true);
    leave_battle();

    EXPECT_EQ(read_saved_game_snapshot(find_tag(saved_game_group, get_tag_subgroup(saved))).width, 160);
    reload_game();
    for (int32_t pass = 0; pass < 20 && game_data->state != game_state_playing; ++pass)
        run_passes(1);
    ASSERT_EQ(game_data->state, game_state_playing);
    EXPECT_EQ(game_data->type, game_type_single_player);
    EXPECT_GE(game_data->game_time, 768);
    select_alone(0);
    EXPECT_EQ(get_selection_formation(), formation_box);
    give_order(1000);
    watch(restored, 1600, true);
    EXPECT_FALSE(game_data->flags & game_is_out_of_sync);
    expect_same(played, restored);
    leave_battle();

    // Its recording holds the whole game, what came before the save too.
    story seen;
    ASSERT_TRUE(play(find_last_recording()));
    watch(seen, 1600, false);
    expect_same(played, seen);
    leave_battle();
}

TEST_F(recording, a_second_try_is_saved_with_the_veterans_that_fight_it)
{
    const auto count_veterans = [] {
        int16_t count;
        get_monster_initializers(&count);
        return count;
    };
    start_fight();
    build_monster_initializers(); // as when the side has won, but its mission has failed
    ASSERT_EQ(count_veterans(), 8);
    restart_map();
    run_passes(10);
    EXPECT_EQ(count_veterans(), 0);
    ASSERT_NE(save("second try"), no_tag_identifier);
    reload_game();
    run_passes(1);
    EXPECT_EQ(count_veterans(), 0) << "restored";
    build_monster_initializers();
    leave_battle();
    start_fight();
    EXPECT_EQ(count_veterans(), 0) << "from the main menu";
    leave_battle();
}

TEST_F(recording, a_save_that_is_loaded_as_the_battle_ends_is_restored)
{
    start_fight();
    run_to(100);
    ASSERT_NE(save("early"), no_tag_identifier);
    end_game();
    game_data->phase_countdown = 1;
    reload_game();
    run_game_frame(1, false); // the rest of the pass in which the player chose it
    run_passes(1);
    ASSERT_EQ(game_data->state, game_state_playing);
    EXPECT_FALSE(game_data->flags & game_has_ended);
    EXPECT_GE(game_data->game_time, 100);
    leave_battle();
}

// The report at the end of a film would halt the world that is being restored.
TEST_F(recording, a_save_of_an_ended_game_without_campaign_rules_is_restored)
{
    start_fight();
    restart_map();
    get_game_setup()->options &= ~option_campaign;
    get_game_setup()->time_limit = 1700; // restoring goes in steps of 1800
    run_state_transitions();
    run_to(1900);
    ASSERT_EQ(game_data->phase, phase_game_over);
    ASSERT_NE(save("over"), no_tag_identifier);
    reload_game();
    run_passes(1);
    EXPECT_TRUE(game_is_single_player());
    EXPECT_GE(game_data->game_time, 1900);
    leave_battle();
}

// Three announcements: the last passes of restoring would use up two, and the saved messages replace those.
TEST_F(recording, nothing_from_before_the_save_is_announced_after_it)
{
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 1, 42, 60}, {swordsman, 1, 42, 61}, {swordsman, 0, 110, 10}});
    restart_map();
    get_game_setup()->options &= ~option_campaign;
    get_game_setup()->time_limit = 61 * ticks_per_second;
    run_state_transitions();
    set_drawing_enabled(false);
    run_to(32 * ticks_per_second);
    const size_t told = get_message_history().size();
    ASSERT_GE(told, 3u) << "one minute left, a loss, half a minute left";
    ASSERT_NE(save("bereft"), no_tag_identifier);

    reload_game();
    run_passes(30);
    ASSERT_EQ(game_data->state, game_state_playing);
    EXPECT_EQ(get_message_history().size(), told);
    leave_battle();
}

TEST_F(recording, stored_data_arrays_come_back_and_those_of_another_kind_are_refused)
{
    start_fight();
    const tag_identifier stored = make_tag("text"_tag, "arra"_tag, "arrays", "head");
    const uint32_t state = checksum_world();
    ASSERT_TRUE(save_data_arrays(stored, 4));
    monsters[0].experience = 99;
    ASSERT_NE(checksum_world(), state);
    EXPECT_FALSE(load_data_arrays(stored, 3));
    clear_pending_error();
    EXPECT_TRUE(load_data_arrays(stored, 4));
    EXPECT_EQ(checksum_world(), state);
    leave_battle();
}

TEST_F(recording, many_orders_at_once_come_back_in_time)
{
    start_fight();
    run_to(50);
    set_game_halted_by_dialog(true);
    give_orders(200); // all for the same tick
    const size_t told = get_message_history().size();
    EXPECT_TRUE(told == 0 || !std::strstr(get_message_history().back().text, "not taken")) << get_message_history().back().text;
    give_orders(100);
    ASSERT_GT(get_message_history().size(), told);
    EXPECT_NE(std::string(get_message_history().back().text).find("not taken"), std::string::npos);
    set_game_halted_by_dialog(false);
    give_orders(1100);
    ASSERT_FALSE(game_data->flags & game_is_out_of_sync);
    const uint32_t seed = game_data->sync_random_seed;
    ASSERT_EQ(game_data->sync_game_time, 1024);
    ASSERT_NE(write_saved_game("busy", make_snapshot(160, 120)), no_tag_identifier);

    reload_game();
    run_passes(1);
    EXPECT_EQ(game_data->sync_random_seed, seed) << "restored";
    EXPECT_FALSE(game_data->flags & game_is_out_of_sync);
    leave_battle();

    ASSERT_TRUE(play(find_last_recording()));
    game_data->speed_index = highest_speed_index;
    run_to(1100);
    EXPECT_EQ(game_data->sync_random_seed, seed) << "a film at the highest speed";
    EXPECT_FALSE(game_data->flags & game_is_out_of_sync);
    leave_battle();
}

TEST_F(recording, damaged_films_are_refused_or_end)
{
    start_fight();
    give_orders(150);
    leave_battle();
    const std::string film = read_tag(find_last_recording());
    const struct damage {
        const char *what;
        uint32_t offset;
        std::vector<uint8_t> bytes;
    } refused[] = {
        {"a later version", 0, {0, 4}},
        {"commands outside", 4, {0x7F, 0, 0, 0}},
        {"no header", 12, {0, 0, 0, 0}},
        {"veterans outside", 20, {0xFF, 0xFF, 0xFF, 0}},
        {"half a veteran", 24, {0, 0, 0, 39}},
        {"seventeen players", 592, {0, 17}},
        {"a local player outside the list", 594, {0, 200}},
    };
    for (const damage &it : refused) {
        EXPECT_FALSE(recording_tag_is_readable(copy_with(find_last_recording(), it.offset, it.bytes))) << it.what;
        clear_pending_error();
    }
    constexpr uint32_t first_block = 2600;
    const uint32_t second_block = first_block + 8 + read_big_endian_16(&film[first_block + 4]);
    const damage ended[] = {
        {"a block of negative size", 4, {0xFF, 0}},
        {"more commands than fit", 6, {0xFF, 0xFF}},
        {"a command without a size", 8, {0, 0}},
        {"a command in a year", 12, {0x7F, 0, 0, 0}},
    };
    for (const damage &it : ended) {
        EXPECT_EQ(play_to_the_end(copy_with(find_last_recording(), first_block + it.offset, it.bytes)), NONE) << it.what;
        const int32_t end = play_to_the_end(copy_with(find_last_recording(), second_block + it.offset, it.bytes));
        EXPECT_TRUE(end > 0 && end < 150) << it.what;
    }
    for (uint32_t size = first_block; size < film.size(); size += 211)
        EXPECT_EQ(play_to_the_end(copy_with(find_last_recording(), 0, {}, size)) == NONE, size < second_block) << size;
}

TEST_F(recording, a_damaged_save_is_refused_and_the_battle_goes_on)
{
    start_fight();
    give_orders(500);
    const std::string whole = read_tag(save("spoilt"));
    constexpr size_t blocks = 2600 + 2608 + 160 * 120 * 2;
    const size_t second_block = blocks + 8 + read_big_endian_16(&whole[blocks + 4]);
    ASSERT_LT(second_block + 2048, whole.size());

    std::vector<std::string> damaged;
    for (size_t size :
        {size_t{0}, size_t{100}, size_t{2600}, size_t{4000}, size_t{20000}, second_block, whole.size() - 10, whole.size() - 1})
        damaged.push_back(whole.substr(0, size));
    for (size_t size = blocks; size < whole.size(); size += 611)
        damaged.push_back(whole.substr(0, size));
    const std::pair<size_t, char> changes[] = {
        {1, 4},                   // a later version
        {9, 0x7F},                // saved after days
        {48, 'x'},                // a map that isn't here
        {2600, 0x7F},             // the snapshot's width
        {blocks + 3, 1},          // final too early
        {blocks + 4, 0x7F},       // a block's size
        {second_block + 7, 1},    // its number of commands
        {second_block + 8, 0x7F}, // a command's size
        {second_block + 12, 1},   // its time
    };
    for (const auto &[offset, value] : changes)
        damaged.emplace_back(whole)[offset] = value;

    // Each gap is sound, but all of them make more than a day.
    std::string &endless = damaged.emplace_back(whole);
    int32_t time = 0;
    for (size_t block = blocks; block < whole.size(); block += 8 + read_big_endian_16(&whole[block + 4]))
        for (size_t i = 0, command = block + 8; i < read_big_endian_16(&whole[block + 6]); ++i) {
            write_big_endian_32(&endless[command + 4], time += 180 * ticks_per_second);
            command += read_big_endian_16(&whole[command]);
        }
    ASSERT_GT(time, longest_saved_game);
    write_big_endian_32(&endless[8], time);

    for (const std::string &data : damaged) {
        SCOPED_TRACE(&data - damaged.data());
        put(saved_game_group, "spoilt", data);
        const int32_t before = game_data->game_time;
        EXPECT_NE(what_the_player_is_told(reload_game).find("spoilt"), std::string::npos);
        give_orders(1);
        ASSERT_TRUE(recorder_is_recording());
        ASSERT_GT(game_data->game_time, before);
    }

    story played, restored;
    ASSERT_NE(save("good"), no_tag_identifier);
    watch(played, 1200, false);
    reload_game();
    run_passes(1);
    watch(restored, 1200, false);
    expect_same(played, restored);
    leave_battle();
}

TEST_F(recording, a_save_that_lacks_its_plug_in_is_refused_and_the_log_names_it)
{
    start_fight();
    tag_identifier saved = save("enlarged");
    recording_header header;
    ASSERT_TRUE(read_recording_header(saved, header));
    constexpr char list[] = "\x00\x01\x01\x02\x03\x04nowhere\x00url";
    std::ranges::copy(list, header.setup.plugins);
    ASSERT_TRUE(write_recording_header(saved, header));
    EXPECT_NE(what_the_player_is_told(reload_game).find("enlarged"), std::string::npos);
    std::string log;
    platform::read_whole_file("vask_log.txt", log);
    EXPECT_NE(log.find("nowhere - http://url"), std::string::npos) << log;
    leave_battle();
}

TEST_F(recording, a_save_that_is_cut_while_it_is_restored_is_not_played_on)
{
    start_fight();
    give_orders(150);
    const std::string whole = read_tag(save("spoilt"));
    reload_game();
    put(saved_game_group, "spoilt", whole.substr(0, whole.size() - 10));
    EXPECT_NE(what_the_player_is_told([] { run_passes(1); }).find("could not be restored"), std::string::npos);
    EXPECT_EQ(game_data->state, game_state_main_menu);
}

TEST_F(recording, a_battle_that_changed_data_make_another_is_not_played_on_and_nothing_is_overwritten)
{
    start_fight();
    run_to(100);
    ASSERT_NE(save("of old"), no_tag_identifier);
    leave_battle();
    const std::string saved = read_tag(find_tag_by_name(saved_game_group, "of old")), film = read_tag(find_last_recording());

    army[0].cell_x += 1;
    for (tag group : {"mesh"_tag, collection_group})
        delete_tag_if_there(group, map);
    make_map_tags(map, map_submeshes, fill_map);
    const auto load = [] {
        reload_game();
        run_passes(2);
    };
    EXPECT_NE(what_the_player_is_told(load).find("another version"), std::string::npos);
    EXPECT_EQ(game_data->state, game_state_main_menu);
    const auto watch_film = [] {
        play(find_last_recording());
        mark_game_out_of_sync("a command says so");
        run_to(100); // it is shown all the same
        run_passes(150);
    };
    EXPECT_NE(what_the_player_is_told(watch_film).find("another version"), std::string::npos);
    EXPECT_EQ(game_data->state, game_state_main_menu);
    EXPECT_EQ(read_tag(find_tag_by_name(saved_game_group, "of old")), saved);
    EXPECT_EQ(read_tag(find_last_recording()), film);
}

TEST_F(recording, no_save_destroys_another)
{
    start_fight();
    give_orders(20);
    const auto read_save = [](const char *name) { return read_tag(find_tag_by_name(saved_game_group, name)); };
    const std::string first = read_tag(save("unfinished"));
    give_orders(20);
    ASSERT_NE(save("Second"), no_tag_identifier);
    ASSERT_NE(save("second."), no_tag_identifier);
    const std::string third = read_tag(save("SECOND"));
    EXPECT_EQ(read_save("unfinished"), first);
    EXPECT_EQ(read_save("second"), third);

    // The film goes, and with it what a save is made of.
    delete_local_tag(find_last_recording());
    give_orders(150);
    put(film_group, "last recording", first);
    EXPECT_EQ(save("unfinished"), no_tag_identifier);
    leave_battle();
    open_tag_files();
    EXPECT_EQ(read_save("unfinished"), first);
    EXPECT_STREQ(get_tag_name(find_tag_by_name(saved_game_group, "second")), "SECOND");
}

TEST_F(recording, the_last_recording_may_have_a_name_that_no_file_can)
{
    make_tag("stli"_tag, "inrf"_tag, "file names", "Last: game...\r");
    start_fight();
    give_orders(150);
    EXPECT_NE(find_last_recording(), no_tag_identifier);
    EXPECT_NE(save("named"), no_tag_identifier);
    leave_battle();
    delete_local_tag(find_tag("stli"_tag, "inrf"_tag));
}

TEST_F(recording, a_long_film_that_was_never_closed_plays_to_its_last_whole_block)
{
    start_fight();
    story played, seen;
    for (int32_t time = 64; time <= 768; time += 64) {
        give_orders(time - 4 - game_data->game_time - game_data->reserve_ticks);
        watch(played, time, false);
    }
    give_orders(150); // so that all that was watched is written
    const std::string killed = read_tag(find_last_recording());
    ASSERT_GT(killed.size(), 25000u);
    leave_battle();

    put(film_group, "killed", killed.substr(0, killed.size() - 10));
    ASSERT_TRUE(play(find_tag_by_name(film_group, "killed")));
    watch(seen, 768, false);
    expect_same(played, seen);
    EXPECT_FALSE(game_data->flags & game_is_out_of_sync);
    leave_battle();
}

TEST_F(recording, a_disk_that_is_full_for_a_while_costs_neither_the_save_nor_the_film)
{
    start_fight();
    story played, restored, seen;
    const auto play_on = [&](int32_t until) {
        for (int32_t time = game_data->game_time / 64 * 64 + 64; time <= until; time += 64) {
            give_orders(time - 4 - game_data->game_time - game_data->reserve_ticks);
            watch(played, time, false);
        }
    };
    play_on(192);
    {
        const full_disk disk(4096);
        play_on(448);
        EXPECT_EQ(save("no room"), no_tag_identifier);
        ASSERT_FALSE(get_message_history().empty());
        EXPECT_NE(std::string(get_message_history().back().text).find("disk full"), std::string::npos);
    }
    EXPECT_NE(save("some room"), no_tag_identifier);
    watch(played, 1152, false);
    leave_battle();
    ASSERT_TRUE(play(find_last_recording()));
    watch(seen, 1152, false);
    expect_same(played, seen);
    leave_battle();
    reload_game();
    run_state_transitions();
    watch(restored, 1152, false);
    expect_same(played, restored);
    leave_battle();
}

TEST_F(recording, a_full_disk_stops_no_film_and_the_last_one_stays_when_there_is_no_room_for_another)
{
    start_fight();
    give_orders(150);
    leave_battle();
    const std::string film = read_tag(find_last_recording());
    {
        const full_disk disk;
        EXPECT_TRUE(play(find_last_recording()));
        leave_battle();
        start_single_player_map(map, false);
        run_passes(1);
        EXPECT_EQ(game_data->state, game_state_main_menu);
    }
    open_tag_files();
    EXPECT_EQ(read_tag(find_last_recording()), film);
}

TEST_F(recording, a_battle_that_ends_on_a_full_disk_keeps_its_film_if_there_is_room_before_the_next)
{
    const auto end_on_full_disk = [] {
        const full_disk disk(3000);
        give_orders(150);
        story played;
        watch(played, 64, false);
        leave_battle();
    };
    for (const bool is_copied : {false, true}) {
        start_fight();
        EXPECT_NE(what_the_player_is_told(end_on_full_disk).find("battle's end can't be saved"), std::string::npos);
        EXPECT_TRUE(!is_copied || copy_last_recording_to_replay("kept"));
        const auto find_film = [&] { return is_copied ? find_tag_by_name(film_group, "kept") : find_last_recording(); };
        EXPECT_TRUE(play(find_film()));
        leave_battle();
        recording_header header;
        ASSERT_TRUE(read_recording_header(find_film(), header));
        EXPECT_GE(header.game_time, 64u); // is written last
    }
}

TEST_F(recording, on_a_full_disk_no_battle_is_given_up_for_a_save_that_could_not_go_on)
{
    start_fight();
    run_to(100);
    ASSERT_NE(save("kept"), no_tag_identifier);
    run_to(200);
    {
        const full_disk disk(2000); // a film is longer
        EXPECT_NE(what_the_player_is_told(reload_game).find("disk full"), std::string::npos);
        run_passes(5);
    }
    EXPECT_GT(game_data->game_time, 200);
    reload_game();
    run_passes(1);
    EXPECT_LT(game_data->game_time, 200);
    leave_battle();
}

TEST_F(recording, the_player_hears_when_no_film_can_be_written)
{
    start_fight();
    leave_battle();
    flush_tag_files();
    const std::string folder = platform::get_system_path("recordings");
    std::filesystem::rename(folder, folder + " aside");
    platform::create_new_file("recordings");
    start_single_player_map(map, false);
    EXPECT_NE(what_the_player_is_told([] { run_passes(1); }).find("recordings"), std::string::npos);
    EXPECT_EQ(game_data->state, game_state_main_menu);
    platform::delete_file("recordings");
    std::filesystem::rename(folder + " aside", folder);
    open_tag_files();
}
