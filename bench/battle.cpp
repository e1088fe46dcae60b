// Runs a map without a window, through the game's own start-up, main loop and drawing. The armies on it
// are ordered to attack each other. Its game folder is "battles" beside the program.
//
//     battle MAP TICKS [PICTURE.png] [SOUND.wav] [3d] [800x600] [no-drawing] [film] [close] [save] [peace]
//            [direct3d | 3dfx | rendition] [fog]
//
// Each run is recorded; "film" plays the last recording instead of a new game. "save" saves the game
// half way and goes on from there. "close" looks at the thick of the fight. In "peace" both armies
// only march to and fro. With a WAVE file the battle has sound, and the file gets the mix; "3d" is 3D sound.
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
#include "simulation/match/commands.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/players.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/objects.h"
#include "sound/sound_manager.h"
#include "tests/support/starter_data.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <string>
#include <string_view>
#include <vector>

using namespace vask;

namespace {

constexpr uint32_t fixed_seed = 0x5EED;

struct {
    std::string map, picture, sound;
    int32_t ticks = 0;
    int32_t width = 640, height = 480;
    uint16_t device_kind = software_device;
    bool has_fog = false;
    bool is_unseen = false;
    bool is_3d = false;
    bool is_film = false;
    bool is_close = false;
    bool is_saved = false;
    bool is_peaceful = false;
} battle;

const std::map<std::string_view, bool *> switches = {{"no-drawing", &battle.is_unseen}, {"film", &battle.is_film},
    {"close", &battle.is_close}, {"save", &battle.is_saved}, {"peace", &battle.is_peaceful}, {"fog", &battle.has_fog},
    {"3d", &battle.is_3d}};
const std::map<std::string_view, uint16_t> device_kinds = {
    {"direct3d", direct3d_device}, {"3dfx", glide_device}, {"rendition", rendition_device}};

bool read_words(int count, char **words)
{
    if (count < 3)
        return false;
    battle.map = words[1];
    battle.ticks = std::atoi(words[2]);
    for (int i = 3; i < count; ++i) {
        if (switches.contains(words[i]))
            *switches.at(words[i]) = true;
        else if (device_kinds.contains(words[i]))
            battle.device_kind = device_kinds.at(words[i]);
        else if (std::string_view(words[i]).ends_with(".wav"))
            battle.sound = words[i];
        else if (std::sscanf(words[i], "%dx%d", &battle.width, &battle.height) != 2)
            battle.picture = words[i];
    }
    return battle.ticks > 0;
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
    std::fprintf(stderr, "there is no such device, or it has no screen of that size\n");
    exit_program(1);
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
}

// The game that was played last, from its recording.
bool open_last_film()
{
    run_main_loop_pass();
    const tag_identifier film = find_last_recording();
    if (film == no_tag_identifier || !open_recording_for_playback(film, *get_game_setup()))
        return false;
    set_next_game_state(game_state_playing);
    return true;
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
        exit_program(1);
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
                distance2d(objects[monsters[index].object].location, objects[monsters[other].object].location) < 3 * world_one;
        if (count > most) {
            most = count;
            centre = index;
        }
    }
    if (centre == NONE)
        return;
    constexpr int32_t zoom = maximum_observer_zoom / 2, distance = 6781; // in the middle of the view
    const angle facing = get_observer_location().facing;
    world_point3d point = objects[monsters[centre].object].location;
    translate_point2d(point, -distance, facing);
    set_observer_location({point.x, point.y, facing}, zoom);
}

} // namespace

int main(int count, char **words)
{
    if (!read_words(count, words)) {
        std::fprintf(stderr,
            "battle MAP TICKS [PICTURE.png] [SOUND.wav] [3d] [800x600] [no-drawing] [film] [close] [save] [peace]\n"
            "       [direct3d | 3dfx | rendition] [fog]\n");
        return 2;
    }
    platform::run_options options = platform::make_unattended({});
    options.has_sound = !battle.sound.empty();
    options.game_folder = build_folder / "battles";
    copy_starter_game(options.game_folder);
    if (!platform::use_run_options(options)) {
        std::fprintf(stderr, "the game's folder can't be written to\n");
        return 1;
    }

    start_program(battle.is_film ? "" : ("-mesh " + battle.map).c_str());
    if (!battle.is_film) {
        get_game_setup()->random_seed = fixed_seed;
        get_game_setup()->first_team_offset = static_cast<uint16_t>(fixed_seed);
    } else if (!open_last_film()) {
        std::fprintf(stderr, "there is no recording to play\n");
        exit_program(1);
    }
    if (battle.device_kind == rendition_device && probe_rendition_device())
        add_screen_device(describe_rendition_device());
    set_drawing_enabled(!battle.is_unseen);
    enter_map();
    if (game_data->state != game_state_playing) {
        std::fprintf(stderr, "the map can't be started; vask_log.txt says why\n");
        exit_program(1);
    }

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
        std::fprintf(stderr, "couldn't write %s\n", battle.picture.c_str());
    if (!battle.sound.empty() && !write_sound())
        std::fprintf(stderr, "couldn't write %s\n", battle.sound.c_str());
    if (battle.device_kind != software_device)
        work.print();
    std::printf("ticks=%d tick_ms=%.2f/%.2f frame_ms=%.2f/%.2f units=%d/%d seed=0x%08X state=0x%08X\n", game_data->game_time,
        tick.mean(), tick.worst, frame.mean(), frame.worst, count_units_in_play(), placed, get_game_random_seed(),
        checksum_world());
    exit_program(exit_code_player_quit);
}
