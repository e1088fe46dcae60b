#include "screens/cutscenes.h"

#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "hardware/screen_windows.h"
#include "images/drawing.h"
#include "input/action_queue.h"
#include "input/application.h"
#include "input/key_codes.h"
#include "input/window_services.h"
#include "interface/game_flow.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/movie.h"
#include "platform/sound_output.h"
#include "simulation/world/mesh_file.h"
#include "sound/cd_audio.h"
#include "sound/sound_driver.h"
#include "sound/sound_manager.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>

namespace vask {

namespace {

constexpr int32_t greatest_movie_width = 640, greatest_movie_height = 480;
constexpr uint32_t longest_sleep = 10, longest_gap = 250; // milliseconds

struct {
    bool has_had_enough;
    bool holds_button; // as after the click that started the movie
} viewer;

struct movie_file {
    std::string path;
    platform::file_root root;
};

// The name may come from a map: one file name, nothing that leads elsewhere.
std::optional<movie_file> find_cutscene(const std::string &name)
{
    if (name.empty() || name.find_first_of("\\/:") != std::string::npos)
        return {};
    const std::string path = "cutscenes\\" + name;
    for (const platform::file_root root : {platform::file_root::game_folder, platform::file_root::disc})
        if (platform::find_entry(path.c_str(), root) == platform::entry_kind::file)
            return movie_file{path, root};
    return {};
}

void watch_viewer(const input_sample &sample)
{
    const bool holds_button = test_action_flag(sample, action_left_button) || test_action_flag(sample, action_right_button) ||
        test_action_flag(sample, action_middle_button);
    viewer.has_had_enough |=
        sample.typed_key == key_escape || sample.typed_key == key_space || (holds_button && !viewer.holds_button);
    viewer.holds_button = holds_button;
}

template <class drawing> void draw_on_screen(drawing draw)
{
    rectangle bounds;
    get_screen_rectangle(bounds);
    bitmap *frame = lock_frame_buffer(bounds);
    if (!frame)
        return;
    draw(*frame);
    unlock_frame_buffer(frame);
    copy_frame_buffer_to_screen(bounds, bounds);
    show_frame();
}

void show_picture(const platform::movie_picture &picture)
{
    draw_on_screen([&](bitmap &frame) {
        const int32_t left = (frame.width - picture.width) / 2, top = (frame.height - picture.height) / 2;
        for (int32_t y = 0; left >= 0 && top >= 0 && y < picture.height; ++y)
            std::memcpy(get_bitmap_pixel_address(frame, left, top + y), &picture.pixels[y * picture.stride], picture.width * 2);
    });
}

struct movie_playback {
    platform::picture_reader pictures;
    platform::sound_reader sound;
    platform::movie_picture picture;
    uint32_t start = 0;

    bool read_picture() { return pictures.read(picture, greatest_movie_width, greatest_movie_height); }
    uint32_t get_time() const { return machine_tick_count() - start; }

    // False: the viewer has had enough.
    bool wait_until(uint32_t time)
    {
        for (;;) {
            platform::feed_voice(movie_voice, sound);
            pump_window_messages();
            process_action_queue(watch_viewer);
            const uint32_t now = get_time();
            if (viewer.has_had_enough || now >= time)
                return !viewer.has_had_enough;
            platform::sleep_milliseconds(std::min(time - now, longest_sleep));
        }
    }

    // A machine that can't keep up leaves pictures out, and stays in time with the sound.
    void run()
    {
        viewer = {.holds_button = true};
        start = machine_tick_count();
        uint32_t last_shown = 0, end = 0;
        do {
            if (!wait_until(picture.time))
                return;
            end = picture.time + picture.duration;
            if (get_time() <= end || get_time() - last_shown >= longest_gap) {
                show_picture(picture);
                last_shown = get_time();
            }
        } while (read_picture());
        wait_until(end);
    }
};

bool play_movie(const movie_file &file, int32_t volume)
{
    const char *path = file.path.c_str();
    movie_playback movie;
    const bool is_playable = movie.pictures.open(path, file.root) && movie.read_picture();
    if (is_playable) {
        const bool has_sound = sound_is_available() && movie.sound.open(path, file.root);
        platform::set_voice_volume(movie_voice, get_volume_gain(volume));
        hide_cursor();
        pump_window_messages(); // what was pressed while the map ended
        flush_action_queue();
        movie.run();
        flush_action_queue();
        show_cursor();
        platform::stop_voice(movie_voice);
        if (has_sound && movie.sound.get_fault())
            log_message(nullptr, NONE, "couldn't play the sound of %s: %s", path, movie.sound.get_fault());
    }
    if (movie.pictures.get_fault())
        log_message(nullptr, NONE, "couldn't play %s: %s", path, movie.pictures.get_fault());
    return is_playable;
}

} // namespace

bool cutscene_exists(const char *file_name) { return find_cutscene(file_name).has_value(); }

bool play_cutscene(const char *file_name, int32_t volume)
{
    const std::optional<movie_file> file = find_cutscene(file_name);
    if (!file) {
        if (*file_name)
            log_message(__FILE__, __LINE__, "the film '%s' is not there", file_name);
        return false;
    }
    dispose_vask_map();
    stop_cd_audio(0);
    fill_screen(black_color);
    const bool was_played = play_movie(*file, volume);
    fill_screen(black_color);
    return was_played;
}

bool play_map_cutscene(tag map_tag, int16_t slot, int32_t volume)
{
    mesh_header header;
    if (!read_mesh_header(map_tag, &header))
        return false;
    const char *const names[] = {header.pre_game_movie, header.success_movie, header.failure_movie};
    return slot >= 0 && slot < std::ssize(names) && play_cutscene(names[slot], volume);
}

void fill_screen(const rgb_color &color)
{
    draw_on_screen([&](bitmap &frame) { fill_rect(frame, color, get_bitmap_bounds(frame), nullptr); });
}

} // namespace vask
