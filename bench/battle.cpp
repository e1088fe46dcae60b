// Runs a map without a window, through the game's own start-up, main loop and drawing. The armies on it
// are ordered to attack each other. Its game folder is "battles" beside the program.
//
//     battle MAP TICKS [WORD...]
//     battle FILM [WORD...]
//
// A film is any file that the game recorded; it ends by itself.
//
// With a hardware device a line tells what a frame asked of the graphics card (mean/most).
//
// The last line tells how long ticks and frames took (mean/worst), the units alive and placed, and
// two numbers that change when the simulation does.

#include "cseries/exit_procedures.h"
#include "cseries/world_math.h"
#include "hardware/hardware_renderer.h"
#include "hardware/rendition/rendition.h"
#include "hardware/screen.h"
#include "platform/display.h"
#include "platform/png.h"
#include "platform/run_options.h"
#include "platform/sound_output.h"
#include "render/observer.h"
#include "shell/main_loop.h"
#include "shell/saved_games.h"
#include "shell/shell.h"
#include "simulation/map_actions/trace.h"
#include "simulation/match/commands.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/players.h"
#include "simulation/match/recording.h"
#include "simulation/match/recording_format.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/objects.h"
#include "sound/sound_manager.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"
#include "tests/support/starter_data.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

using namespace vask;

namespace {

constexpr uint32_t fixed_seed = 0x5EED;
constexpr const char *film_name = "film"; // of the one that is played
const std::filesystem::path game_folder = build_folder / "battles";

struct {
    std::string map, picture, sound;
    int32_t ticks = 0;
    int32_t width = 640, height = 480;
    uint16_t device_kind = software_device;
    bool is_film, is_unseen, is_close, is_peaceful, is_saved, has_fog, is_3d, lists_checksums, traces_script;
} battle;

constexpr struct {
    const char *word, *meaning;
    void (*take)();
} words[] = {
    {"no-drawing", "only the simulation", [] { battle.is_unseen = true; }},
    {"close", "look at the thick of the fight", [] { battle.is_close = true; }},
    {"peace", "both armies only march to and fro", [] { battle.is_peaceful = true; }},
    {"save", "save the game half way, and go on from there", [] { battle.is_saved = true; }},
    {"checksums", "list the checksum of each part of the world at each tick", [] { battle.lists_checksums = true; }},
    {"script", "write to the log what the map's script does", [] { battle.traces_script = true; }},
    {"direct3d", "draw on this hardware device", [] { battle.device_kind = direct3d_device; }},
    {"3dfx", "or on this", [] { battle.device_kind = glide_device; }},
    {"rendition", "or on this", [] { battle.device_kind = rendition_device; }},
    {"fog", "with fog, on a hardware device", [] { battle.has_fog = true; }},
    {"3d", "with 3D sound", [] { battle.is_3d = true; }},
};

void print_usage()
{
    std::fprintf(stderr, "battle MAP TICKS [WORD...]\nbattle FILM [WORD...]\n\n");
    std::fprintf(stderr, "  NAME.png    the last frame\n  NAME.wav    what it sounds like\n  800x600     the screen\n");
    for (const auto &it : words)
        std::fprintf(stderr, "  %-12s%s\n", it.word, it.meaning);
}

bool read_word(const std::string &word)
{
    for (const auto &it : words)
        if (word == it.word) {
            it.take();
            return true;
        }
    if (word.ends_with(".png"))
        battle.picture = word;
    else if (word.ends_with(".wav"))
        battle.sound = word;
    else if (word.find_first_not_of("0123456789") == word.npos)
        battle.ticks = std::atoi(word.c_str());
    else
        return std::sscanf(word.c_str(), "%dx%d", &battle.width, &battle.height) == 2;
    return true;
}

bool read_command_line(int count, char **arguments)
{
    if (count < 2)
        return false;
    battle.map = arguments[1];
    battle.is_film = std::filesystem::is_regular_file(battle.map);
    battle.ticks = battle.is_film ? INT32_MAX : 0;
    return std::all_of(arguments + 2, arguments + count, read_word) && battle.ticks > 0;
}

[[noreturn]] void fail(const std::string &reason)
{
    std::fprintf(stderr, "%s (the log: %s)\n", reason.c_str(), (game_folder / "vask_log.txt").c_str());
    exit_program(1);
}

struct timing {
    double sum = 0, worst = 0;
    int32_t count = 0;

    void add(double milliseconds, int32_t times)
    {
        sum += milliseconds;
        worst = std::max(worst, milliseconds / times);
        count += times;
    }
    double mean() const { return count ? sum / count : 0; }
};

int32_t count_units_in_play()
{
    int32_t count = 0;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index))
            count += is_in_play(*it);
    return count;
}

struct hardware_work {
    timing batches, tile_fills, bar_uploads, other_uploads, conversions;

    void add(const hardware_counts &frame)
    {
        batches.add(frame.batches, 1);
        tile_fills.add(frame.tile_fills, 1);
        bar_uploads.add(frame.bar_uploads, 1);
        other_uploads.add(frame.other_uploads, 1);
        conversions.add(frame.conversions, 1);
    }
    void print() const
    {
        const auto print_count = [](const char *name, const timing &it) {
            std::printf("%s=%.2f/%.0f", name, it.mean(), it.worst);
        };
        print_count("batches", batches);
        print_count(" tile_fills", tile_fills);
        print_count(" bar_uploads", bar_uploads);
        print_count(" other_uploads", other_uploads);
        print_count(" conversions", conversions);
        std::printf("\n");
    }
};

void choose_screen(screen_settings &settings)
{
    settings.flags = battle.has_fog ? settings.flags | screen_fog : settings.flags & ~screen_fog;
    for (settings.device = 0; const screen_device *device = get_screen_device(static_cast<int16_t>(settings.device));
         ++settings.device)
        for (settings.mode = 0; device->kind == battle.device_kind && settings.mode < device->mode_count; ++settings.mode)
            if (device->modes[settings.mode].width == battle.width && device->modes[settings.mode].height == battle.height)
                return;
    fail("there is no such device, or it has no screen of that size");
}

// The player's own settings are back as soon as the map has opened its screen.
void enter_map()
{
    screen_settings own_settings;
    load_screen_settings(own_settings);
    screen_settings settings = own_settings;
    choose_screen(settings);
    save_screen_settings(settings);
    do
        run_main_loop_pass();
    while (game_data->state != game_state_playing && game_data->state != game_state_main_menu);
    save_screen_settings(own_settings);
    if (game_data->state != game_state_playing)
        fail("the battle can't be started");
}

// Nobody is there to read a notice: without its button it goes to standard error.
void take_button_from_notices()
{
    const std::array<uint8_t, 12> no_items{};
    write_whole_local_tag("bina"_tag, get_tag_name(find_tag("bina"_tag, "suyw"_tag)), 1, no_items);
}

void bring_film()
{
    const std::filesystem::path film = game_folder / "recordings" / film_name;
    std::filesystem::create_directory(film.parent_path());
    std::error_code missing;
    if (!std::filesystem::equivalent(battle.map, film, missing)) // it may be the one that was played last
        std::filesystem::copy_file(battle.map, film, std::filesystem::copy_options::overwrite_existing);
}

void choose_game()
{
    game_setup &setup = *get_game_setup();
    if (!battle.is_film) {
        setup.random_seed = fixed_seed;
        setup.first_team_offset = static_cast<uint16_t>(fixed_seed);
        return;
    }
    run_main_loop_pass(); // a film follows on another state
    const tag_identifier film = find_tag_by_name(film_group, film_name);
    recording_header header;
    if (!open_recording_for_playback(film, setup) || !read_recording_header(film, header))
        fail("the film can't be played");
    if (header.game_time) // else it was never closed, and ends by itself
        battle.ticks = static_cast<int32_t>(header.game_time);
    set_next_game_state(game_state_playing);
}

void list_checksums()
{
    static int32_t next_tick = 0; // the first passes run none
    if (game_data->game_time < next_tick)
        return;
    next_tick = game_data->game_time + 1;
    std::fputs(list_checksums_of_world().c_str(), stdout);
}

// Orders come in as those of other players do over a network. So they all stand in the recording, and
// neither a film nor a saved game needs any from here.
void send_orders_as(int16_t player)
{
    while (command_header *command = dequeue_outgoing_command()) {
        command->player = static_cast<uint8_t>(player);
        command->time = game_data->command_time;
        enqueue_incoming_command(command);
        record_command(*command);
    }
}

using units = std::vector<int16_t>;

void attack(const units &army, const units &enemies)
{
    for (size_t first = 0; first < army.size() && !enemies.empty(); first += maximum_commanded_monsters) {
        const size_t count = std::min<size_t>(army.size() - first, maximum_commanded_monsters);
        const size_t first_enemy = std::min(first, enemies.size() - std::min(enemies.size(), count));
        const size_t enemy_count = std::min<size_t>(enemies.size() - first_enemy, maximum_commanded_monsters);
        issue_attack_command(issued_by_player, {attack_keeps_locked_target}, static_cast<int16_t>(count), &army[first],
            static_cast<int16_t>(enemy_count), &enemies[first_enemy]);
    }
}

// To and fro, past the place where the army stood first.
void march(const units &army, int16_t team, int32_t order_number)
{
    static world_point2d camps[2];
    if (army.empty())
        return;
    if (order_number == 0)
        get_monsters_center(static_cast<int16_t>(army.size()), army.data(), &camps[team]);
    const int32_t way = (order_number & 1 ? 6 : -6) * world_one;
    const world_point2d goal{camps[team].x, camps[team].y + way};
    for (size_t first = 0; first < army.size(); first += maximum_commanded_monsters)
        issue_movement_command(issued_by_player, {movement_takes_formation, formation_box, 0, 0},
            static_cast<int16_t>(std::min<size_t>(army.size() - first, maximum_commanded_monsters)), &army[first], 1, &goal);
}

constexpr int32_t ticks_between_orders = 512;
void give_orders()
{
    static int32_t next_order = 0;
    if (battle.is_film || game_data->game_time < next_order * ticks_between_orders)
        return;
    units armies[2];
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && is_in_play(*it) && (it->team == 0 || it->team == 1))
            armies[it->team].push_back(index);
    for (int16_t team = 0; team < 2; ++team) {
        if (battle.is_peaceful)
            march(armies[team], team, next_order);
        else
            attack(armies[team], armies[1 - team]);
        if (teams.get(team))
            send_orders_as(teams[team].captain);
    }
    ++next_order;
}

// The game goes on from a saved one, as if nothing had been.
void save_and_restore()
{
    const int32_t saved_time = game_data->game_time;
    if (write_saved_game("battle", make_snapshot(160, 120)) == no_tag_identifier)
        fail("the game can't be saved");
    const auto start = std::chrono::steady_clock::now();
    reload_game();
    enter_map();
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    std::printf("restored=%d of %d ticks in %.2f s\n", game_data->game_time, saved_time, seconds.count());
}

bool write_picture()
{
    const platform::surface image = platform::get_screen_image();
    return image.pixels &&
        platform::write_png(battle.picture.c_str(), image.pixels, image.width, image.height, image.bytes_per_row);
}

bool write_sound()
{
    const std::vector<int16_t> mix = platform::take_sound_mix();
    const auto size = static_cast<uint32_t>(mix.size() * sizeof(int16_t));
    const struct {
        char file[4];
        uint32_t file_size;
        char kind_and_format[8];
        uint32_t format_size;
        uint16_t encoding, channels;
        uint32_t rate, bytes_per_second;
        uint16_t frame_size, bits;
        char data[4];
        uint32_t data_size;
    } header = {{'R', 'I', 'F', 'F'}, size + 36, {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '}, 16, 1, 2, platform::sound_rate,
        4 * platform::sound_rate, 4, 16, {'d', 'a', 't', 'a'}, size};
    std::ofstream file(battle.sound, std::ios::binary);
    file.write(reinterpret_cast<const char *>(&header), sizeof(header));
    return file.write(reinterpret_cast<const char *>(mix.data()), size).flush().good();
}

// From close by, at the attacker who has most others about him.
void look_at_fight()
{
    int16_t centre = NONE;
    int32_t most = 0;
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        if (!monsters.get(index) || !is_in_play(monsters[index]))
            continue;
        int32_t count = monsters[index].action == action_attacking ? 5 : 0;
        for (int16_t other = 0; other < monsters.high_water_count; ++other)
            count += monsters.get(other) &&
                distance2d(get_body(monsters[index]).location, get_body(monsters[other]).location) < 3 * world_one;
        if (count > most) {
            most = count;
            centre = index;
        }
    }
    if (centre == NONE)
        return;
    constexpr int32_t zoom = maximum_observer_zoom / 2, distance = 6781; // in the middle of the view
    const angle facing = get_observer_location().facing;
    world_point3d point = get_body(monsters[centre]).location;
    translate_point2d(point, -distance, facing);
    set_observer_location({point.x, point.y, facing}, zoom);
}

} // namespace

int main(int count, char **arguments)
{
    if (!read_command_line(count, arguments)) {
        print_usage();
        return 2;
    }
    platform::run_options options = platform::make_unattended({});
    options.has_sound = !battle.sound.empty();
    options.game_folder = game_folder;
    copy_starter_game(game_folder);
    if (battle.is_film)
        bring_film();
    if (!platform::use_run_options(options)) {
        std::fprintf(stderr, "the game's folder can't be written to\n");
        return 1;
    }

    start_program(battle.is_film ? "" : ("-mesh " + battle.map).c_str());
    take_button_from_notices();
    choose_game();
    if (battle.device_kind == rendition_device && probe_rendition_device())
        add_screen_device(describe_rendition_device());
    set_drawing_enabled(!battle.is_unseen);
    if (battle.traces_script)
        set_map_action_debugging(debugging_on);
    enter_map();

    // Nobody is there to close the tips.
    const bool opens_tips = game_preference_is_set(preference_open_information);
    set_game_preference(preference_open_information, false);

    set_3d_sound(battle.is_3d);
    prepare_sound_driver_for_new_map();
    platform::take_sound_mix();

    const int32_t placed = count_units_in_play();
    timing tick, frame;
    hardware_work work;
    while (game_data->game_time < battle.ticks && !(game_data->flags & game_has_ended)) {
        const int32_t before = game_data->game_time;
        if (battle.lists_checksums)
            list_checksums();
        give_orders();
        if (battle.is_close)
            look_at_fight();
        if (battle.is_saved && before >= battle.ticks / 2) {
            battle.is_saved = false;
            save_and_restore();
            continue;
        }
        run_main_loop_pass();
        if (const int32_t ticks = game_data->game_time - before; ticks > 0)
            tick.add(get_last_frame_times().world_milliseconds, ticks);
        if (!battle.is_unseen)
            frame.add(get_last_frame_times().drawing_milliseconds, 1);
        work.add(get_hardware_counts());
    }
    set_game_preference(preference_open_information, opens_tips);
    if (!battle.picture.empty() && !write_picture())
        fail("couldn't write " + battle.picture);
    if (!battle.sound.empty() && !write_sound())
        fail("couldn't write " + battle.sound);
    if (battle.device_kind != software_device)
        work.print();
    // Times differ from run to run: with checksums on standard output they'd only disturb.
    std::fprintf(battle.lists_checksums ? stderr : stdout,
        "ticks=%d tick_ms=%.2f/%.2f frame_ms=%.2f/%.2f units=%d/%d seed=0x%08X state=0x%08X\n", game_data->game_time,
        tick.mean(), tick.worst, frame.mean(), frame.worst, count_units_in_play(), placed, get_game_random_seed(),
        checksum_world());
    exit_program(exit_code_player_quit);
}
