#include "shell/saved_games.h"

#include "bitmap_dialogs/text_prompts.h"
#include "cseries/errors.h"
#include "cseries/text.h"
#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "images/bitmaps.h"
#include "interface/screen_messages.h"
#include "render/renderer.h"
#include "render/view.h"
#include "screens/film_dialogs.h"
#include "shell/vask.h"
#include "simulation/match/recording.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int16_t snapshot_width = 160, snapshot_height = 120;

char last_saved_game[32] = ""; // its name; the tag is found by it

// The one that was saved or restored last.
tag_identifier find_last_saved_game()
{
    return last_saved_game[0] ? find_tag_by_name(saved_game_group, last_saved_game) : no_tag_identifier;
}

saved_game_header describe_view(const game_snapshot &snapshot)
{
    saved_game_header header{};
    const observer_location location = get_observer_location();
    header.snapshot_width = static_cast<uint16_t>(snapshot.width);
    header.snapshot_height = static_cast<uint16_t>(snapshot.height);
    header.pixel_format = static_cast<uint16_t>(snapshot.pixel_format);
    header.observer_x = static_cast<uint32_t>(location.x);
    header.observer_y = static_cast<uint32_t>(location.y);
    header.observer_facing = location.facing;
    header.observer_zoom = get_observer_zoom();
    const std::span<const message_history_entry> messages = get_message_history();
    std::copy(messages.begin(), messages.end(), header.messages);
    header.message_count = static_cast<uint16_t>(messages.size());
    return header;
}

template <class record> void append(std::vector<uint8_t> &data, const record *records, size_t count)
{
    const uint8_t *bytes = reinterpret_cast<const uint8_t *>(records);
    data.insert(data.end(), bytes, bytes + count * sizeof(record));
}

// All of the saved game's tag: what was recorded so far, behind a header of its own.
bool build_saved_game(const game_snapshot &snapshot, std::vector<uint8_t> &data)
{
    recording_header recorded;
    std::vector<uint8_t> commands;
    if (!read_recording_so_far(recorded, commands))
        return false;

    saved_game_header view = describe_view(snapshot);
    game_snapshot picture = snapshot;
    recording_header header =
        build_recording_header(recording_is_saved_game, recorded.setup, static_cast<uint32_t>(game_data->game_time),
            recorded.initializer_size, static_cast<uint32_t>(sizeof(view) + picture.pixels.size() * 2));
    header.outcome = sum_up_outcome();
    byte_swap_recording_header(header);
    byte_swap_saved_game_header(view);
    byte_swap_snapshot_pixels(picture.pixels.data(), picture.width, picture.height);
    append(data, &header, 1);
    append(data, &view, 1);
    append(data, picture.pixels.data(), picture.pixels.size());
    append(data, commands.data(), commands.size());
    return true;
}

// What it needs is here: a map of a plug-in is seen only once that is open.
bool game_can_be_set_up(const game_setup &setup)
{
    std::vector<int16_t> plugins;
    if (!find_plugins_of_game(setup, plugins))
        return false;
    return !plugins.empty() || find_tag("mesh"_tag, setup.map) != no_tag_identifier ||
        report_error(error_data_missing, __FILE__, __LINE__, "the map '%s' is missing", tag_to_string(setup.map));
}

// It will take the place of the last one, which is written again to see.
bool next_film_finds_room()
{
    const tag_identifier last = find_last_recording();
    return last == no_tag_identifier || copy_last_recording_to_replay(get_tag_name(last));
}

bool refuse(const char *reason, tag_identifier saved_game)
{
    show_notice(fill_text(reason, {get_tag_name(saved_game)}).c_str());
    return false;
}

} // namespace

bool can_save_game()
{
    return game_is_single_player() && game_is_to_be_recorded(*get_game_setup()) && game_data->game_time <= longest_saved_game;
}

tag_identifier write_saved_game(const char *name, const game_snapshot &snapshot)
{
    std::vector<uint8_t> data;
    if (!build_saved_game(snapshot, data))
        return no_tag_identifier;
    const tag_identifier saved_game = write_whole_local_tag(saved_game_group, name, recording_version, data);
    if (saved_game == no_tag_identifier)
        report_error(error_file_write, __FILE__, __LINE__, "Unable to write the recording up to this point");
    else
        copy_text(last_saved_game, get_tag_name(saved_game));
    return saved_game;
}

bool save_game()
{
    if (!can_save_game())
        return false;
    const game_snapshot snapshot = make_snapshot(snapshot_width, snapshot_height);
    char name[32];
    copy_text(name, last_saved_game);
    return !run_save_dialog(snapshot, name) || write_saved_game(name, snapshot) != no_tag_identifier;
}

bool load_saved_game_data(tag_identifier saved_game, game_setup &setup, restored_game &restored)
{
    recording_header header;
    saved_game_header view;
    if (!read_recording_header(saved_game, header) || !read_saved_game_header(saved_game, view) ||
        !saved_commands_are_whole(saved_game, header))
        return refuse("The saved game \"%s\" is damaged and can't be restored.", saved_game);
    if (!game_can_be_set_up(header.setup))
        return refuse(
            "The saved game \"%s\" needs a map or a plug-in that is not installed. vask_log.txt says more.", saved_game);
    if (!next_film_finds_room())
        return refuse("The saved game \"%s\" can't go on now: there is no room for its film. Is the disk full?", saved_game);
    if (!open_recording_for_playback(saved_game, setup))
        return refuse("The saved game \"%s\" can't be read.", saved_game);
    copy_text(last_saved_game, get_tag_name(saved_game));
    restored.game_time = static_cast<int32_t>(header.game_time);
    restored.location = {static_cast<int32_t>(view.observer_x), static_cast<int32_t>(view.observer_y), view.observer_facing};
    restored.zoom = view.observer_zoom;
    restored.message_count = view.message_count;
    std::copy(std::begin(view.messages), std::end(view.messages), restored.messages);
    return true;
}

bool load_saved_game(game_setup &setup, restored_game &restored)
{
    const tag_identifier saved_game = run_saved_game_list_dialog();
    return saved_game != no_tag_identifier && load_saved_game_data(saved_game, setup, restored);
}

bool reload_last_saved_game(game_setup &setup, restored_game &restored)
{
    const tag_identifier saved_game = find_last_saved_game();
    if (saved_game == no_tag_identifier) {
        start_single_player_map(first_map, false);
        return false;
    }
    return load_saved_game_data(saved_game, setup, restored);
}

bool has_last_saved_game() { return find_last_saved_game() != no_tag_identifier; }
void forget_last_saved_game() { last_saved_game[0] = 0; }

game_snapshot make_snapshot(int16_t width, int16_t height)
{
    owned_bitmap picture = new_bitmap(width, height, width * 2, pixel_format_565);
    view_data view;
    build_observer_view(view, 0);
    view.flags |= view_filters_landscape | view_is_demo | view_is_preview;
    if (hardware_renderer_is_running()) { // in the frame's corner, over the status bar
        view.device = screen.device_type;
        view.destination = get_hardware_screen_bitmap(get_bitmap_bounds(picture));
        begin_hardware_scene();
        render_view(view);
        end_hardware_scene();
        read_hardware_frame_buffer(get_bitmap_bounds(picture), picture);
        forget_bar_images();
    } else {
        view.destination = &picture;
        render_view(view);
    }

    game_snapshot snapshot{width, height, picture.pixel_format, std::vector<uint16_t>(static_cast<size_t>(width) * height)};
    for (int16_t row = 0; row < height; ++row)
        std::memcpy(&snapshot.pixels[static_cast<size_t>(row) * width], picture.pixels + row * picture.bytes_per_row,
            static_cast<size_t>(width) * 2);
    return snapshot;
}

} // namespace vask
