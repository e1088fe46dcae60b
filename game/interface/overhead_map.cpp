#include "interface/overhead_map.h"

#include "definitions/string_definitions.h"
#include "images/drawing.h"
#include "input/action_queue.h"
#include "interface/overhead_map_picture.h"
#include "render/auto_camera.h"
#include "render/observer.h"
#include "render/scene.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/units/unit_commands.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vask {

namespace {

constexpr int32_t transition_ticks = 15;
constexpr uint16_t usual_transparency = 16384; // of the picture once it is shown
constexpr uint32_t ticks_between_pictures = 16;
constexpr int32_t maximum_pending_points = 19;
constexpr int32_t far_drawing_distance = 10, near_drawing_distance = 3; // pixels
constexpr int16_t margin = 5;
constexpr int16_t mode_caption_ticks = 15;
constexpr rgb_color camera_color = {65535, 65535, 0, 0};
constexpr tag mode_texts_tag = "moni"_tag;

enum map_state : int16_t { map_hidden, map_appearing, map_shown, map_disappearing };
enum map_press : uint16_t { no_press, press_elsewhere, press_on_map };
enum drawing_command : uint16_t { drawing_stroke, drawing_mode_begins, drawing_is_cleared };

struct {
    bool is_ready;
    map_state state;
    int32_t transition; // samples since the last change of state
    uint16_t colors;
    bool shows_teams_for_good; // the local team is out of the game

    bool is_current; // the picture
    uint32_t blink_time;
    int32_t game_time; // of the picture
    bool blinks;

    rectangle area; // on the view; empty while nothing is shown
    bool is_half_size;

    map_press press;
    std::optional<world_point2d> move_request;

    bool is_drawn_on;
    std::vector<drawing_point> pending; // not yet sent
    uint32_t last_point_time;
    std::vector<drawing_point> drawing;
} map;

// Strokes of the players.

void keep_drawing(const drawing_point *points, int32_t count)
{
    map.drawing.insert(map.drawing.end(), points, points + count);
    if (const size_t size = map.drawing.size(); size > maximum_drawing_points)
        map.drawing.erase(map.drawing.begin(), map.drawing.end() - maximum_drawing_points);
}

// A stroke that goes on keeps its last point as the next one's first.
void send_pending_points(drawing_command kind, bool is_final)
{
    if (map.pending.empty() || (!is_final && map.pending.size() < 2))
        return;
    std::vector<drawing_point> points = map.pending;
    points.push_back({0, 0});
    send_overhead_map_drawing_command(kind, static_cast<int16_t>(points.size()), points.data());
    keep_drawing(points.data(), static_cast<int32_t>(points.size()));
    if (is_final)
        map.pending.clear();
    else
        map.pending.erase(map.pending.begin(), map.pending.end() - 1);
}

void send_drawing_notice(drawing_command kind)
{
    const drawing_point end = {0, 0};
    send_overhead_map_drawing_command(kind, 1, &end);
}

int32_t get_pixel_distance(const drawing_point &a, const drawing_point &b)
{
    return integer_square_root(static_cast<uint32_t>((a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y)));
}

void add_pending_point(const drawing_point &point)
{
    const uint32_t now = game_data->real_time_ticks;
    if (!map.pending.empty()) {
        const int32_t distance = get_pixel_distance(point, map.pending.back());
        if (distance <= far_drawing_distance && (distance < near_drawing_distance || now == map.last_point_time))
            return;
        draw_overhead_stroke(map.pending.back(), point);
    }
    map.pending.push_back(point);
    map.last_point_time = now;
    if (map.pending.size() == maximum_pending_points)
        send_pending_points(drawing_stroke, false);
}

// The picture.

bool picture_is_due()
{
    return !map.is_current || game_data->real_time_ticks - map.blink_time >= ticks_between_pictures ||
        game_data->game_time - map.game_time >= static_cast<int32_t>(ticks_between_pictures);
}

void show_teams_once_local_team_is_out()
{
    const team *local = teams.get(get_local_team_index());
    if (map.shows_teams_for_good || !local || !(local->flags & team_is_out_of_the_game) || !game_is_networked())
        return;
    map.shows_teams_for_good = true;
    map.colors = overhead_shows_teams;
}

void compose_picture()
{
    send_pending_points(drawing_stroke, false);
    show_teams_once_local_team_is_out();
    compose_overhead_picture({map.colors, map.is_drawn_on, map.blinks, map.drawing});
    if (game_data->real_time_ticks - map.blink_time >= ticks_between_pictures) {
        map.blink_time = game_data->real_time_ticks;
        map.blinks = !map.blinks;
    }
    map.game_time = game_data->game_time;
    map.is_current = true;
}

struct map_transparency {
    uint16_t picture, lines;
};

map_transparency get_transparency()
{
    const int32_t part = map.transition * 65535 / transition_ticks,
                  picture_part = map.transition * (65535 - usual_transparency) / transition_ticks;
    switch (map.state) {
    case map_appearing: return {static_cast<uint16_t>(65535 - picture_part), static_cast<uint16_t>(65535 - part)};
    case map_disappearing: return {static_cast<uint16_t>(usual_transparency + picture_part), static_cast<uint16_t>(part)};
    default: return {usual_transparency, 0};
    }
}

rectangle get_map_area(const bitmap &view)
{
    const bitmap &picture = get_overhead_picture();
    const int32_t divisor = map.is_half_size ? 2 : 1;
    const point2d centering = get_overhead_centering();
    const int32_t width = picture.width / divisor, height = picture.height / divisor;
    const int32_t left = view.width - width + (centering.x - margin) / divisor, top = (centering.y + margin) / divisor;
    return make_rect(left, top, width, height);
}

point2d get_point_on_view(const world_point2d &point)
{
    const int32_t divisor = map.is_half_size ? 2 : 1;
    const point2d pixel = get_overhead_point(point);
    return {std::clamp(static_cast<int16_t>(map.area.left + pixel.x / divisor), map.area.left,
                static_cast<int16_t>(map.area.right - 1)),
        std::clamp(
            static_cast<int16_t>(map.area.top + pixel.y / divisor), map.area.top, static_cast<int16_t>(map.area.bottom - 1))};
}

void draw_camera(bitmap &view, uint16_t transparency)
{
    const auto draw = [&](const world_point2d &from, const world_point2d &to) {
        draw_line(view, camera_color, get_point_on_view(from), get_point_on_view(to), &map.area, transparency);
    };
    const auto get_point_toward = [](world_point2d point, int32_t distance, int32_t direction) {
        translate_point2d(point, distance, static_cast<angle>(direction));
        return point;
    };
    const observer_location camera = get_observer_location();
    const world_point2d position = {camera.x, camera.y}, ahead = get_point_toward(position, 7680, camera.facing);
    draw(position, ahead);
    if (map.is_half_size) {
        draw(ahead, get_point_toward(ahead, 2560, camera.facing + 27307));
        draw(ahead, get_point_toward(ahead, 2560, camera.facing - 27307));
    }
    world_point2d corners[4];
    get_view_footprint(position, camera.facing, corners);
    for (int32_t i = 0; i < 4; ++i)
        draw(corners[i], corners[(i + 1) % 4]);
}

void draw_overhead_map(const view_data &view)
{
    if (!map.is_ready || map.state == map_hidden)
        return;
    if (picture_is_due())
        compose_picture();
    bitmap &destination = *view.destination;
    map.is_half_size = destination.flags & bitmap_is_low_resolution;
    map.area = get_map_area(destination);
    const map_transparency transparency = get_transparency();
    draw_bitmap(destination, {map.area.left, map.area.top}, get_overhead_picture(), nullptr,
        get_overhead_shading(map.colors, destination), transparency.picture);
    draw_camera(destination, transparency.lines);
}

void enter_state(map_state state, int32_t transition)
{
    map.state = state;
    map.transition = transition;
    map.area = {};
    map.is_current = false;
}

void advance_transition()
{
    if (map.transition < transition_ticks)
        ++map.transition;
    if (map.transition < transition_ticks)
        return;
    if (map.state == map_appearing)
        enter_state(map_shown, transition_ticks);
    else if (map.state == map_disappearing)
        enter_state(map_hidden, transition_ticks);
}

// Clicks.

point2d get_picture_pixel(const input_sample &sample)
{
    const int32_t scale = map.is_half_size ? 2 : 1;
    return {static_cast<int16_t>((sample.mouse_x - map.area.left) * scale),
        static_cast<int16_t>((sample.mouse_y - map.area.top) * scale)};
}

bool mouse_is_on_map(const input_sample &sample)
{
    const point2d pixel = get_picture_pixel(sample);
    return point_in_rect(map.area, {sample.mouse_x, sample.mouse_y}) && overhead_pixel_is_seen(pixel.x, pixel.y);
}

bool draw_with_mouse(const input_sample &sample)
{
    const point2d pixel = get_picture_pixel(sample);
    const bitmap &picture = get_overhead_picture();
    if (!point_in_rect(get_bitmap_bounds(picture), pixel))
        return false;
    if (test_action_flag(sample, action_left_button))
        add_pending_point(get_drawing_point(pixel));
    return true;
}

bool point_with_mouse(const input_sample &sample)
{
    const point2d pixel = get_picture_pixel(sample);
    const world_point2d point = get_point_under_overhead_pixel(pixel.x, pixel.y);
    const bool has_option = test_action_flag(sample, action_option_key);
    if ((test_action_flag(sample, action_left_button_pressed) && has_option) ||
        test_action_flag(sample, action_right_button_pressed)) {
        map.move_request = point;
        return false; // the selection takes it from here
    }
    if (!test_action_flag(sample, action_left_button) || has_option)
        return false;
    if (!get_camera_mode())
        place_observer_within_bounds({point.x, point.y, get_observer_location().facing});
    return true;
}

bool handle_press(const input_sample &sample)
{
    if (!test_action_flag(sample, action_left_button) && !test_action_flag(sample, action_right_button)) {
        map.press = no_press;
        send_pending_points(drawing_stroke, true);
        return false;
    }
    const bool is_on_map = mouse_is_on_map(sample);
    if (map.press == no_press)
        map.press = is_on_map ? press_on_map : press_elsewhere;
    if (map.press != press_on_map || !is_on_map)
        return false;
    return map.is_drawn_on ? draw_with_mouse(sample) : point_with_mouse(sample);
}

} // namespace

void initialize_overhead_map() { add_post_draw_hook(1, draw_overhead_map); }

void initialize_overhead_map_for_new_map()
{
    map = {};
    const bool is_spectator = game_is_networked() && get_local_team_index() == NONE;
    if (is_spectator || (game_is_replay() && !playback_uses_single_player_rules()))
        map.colors = overhead_shows_teams;
    map.is_ready = prepare_overhead_picture();
    if (!map.is_ready)
        add_screen_message(false, "### overhead map preprocessing failed");
}

void dispose_overhead_map_for_map()
{
    map = {};
    dispose_overhead_picture();
}

void show_overhead_map(bool is_shown)
{
    const bool was_shown = map.state == map_appearing || map.state == map_shown;
    if (!map.is_ready || is_shown == was_shown)
        return;
    const bool turns_back = map.state == map_appearing || map.state == map_disappearing;
    enter_state(is_shown ? map_appearing : map_disappearing,
        turns_back ? transition_ticks - 1 - std::min(map.transition, transition_ticks - 1) : 0);
    if (!is_shown)
        set_overhead_map_drawing_mode(false);
}

bool overhead_map_shown() { return map.state == map_shown; }

void cycle_overhead_map_mode()
{
    if (!map.is_ready || find_tag("stli"_tag, mode_texts_tag) == no_tag_identifier)
        return;
    map.colors = map.colors == overhead_shows_sides ? overhead_shows_teams : overhead_shows_sides;
    map.is_current = false;
    const int16_t texts = load_string_list(mode_texts_tag);
    show_caption(get_string_from_list(texts, 0), get_string_from_list(texts, map.colors + 1), mode_caption_ticks);
}

bool handle_overhead_map_input(const input_sample &sample)
{
    map.move_request.reset();
    if (!map.is_ready)
        return false;
    if (test_action_flag(sample, action_overhead_map_key))
        set_status_bar_map_button(map_button_toggle);
    if (map.state == map_hidden)
        return false;
    const bool is_used = handle_press(sample);
    advance_transition();
    return is_used;
}

const world_point2d *get_overhead_map_move_request() { return map.move_request ? &*map.move_request : nullptr; }

void set_overhead_map_drawing_mode(bool is_on)
{
    if (!map.is_ready)
        return;
    map.is_drawn_on = is_on;
    map.pending.clear();
    map.is_current = false;
    if (is_on)
        send_drawing_notice(drawing_mode_begins);
}

void add_overhead_map_drawing(int16_t, int16_t count, const void *points)
{
    if (!map.is_ready)
        return;
    const auto *added = static_cast<const drawing_point *>(points);
    const int32_t kept = std::min<int32_t>(static_cast<uint16_t>(count), maximum_drawing_points);
    keep_drawing(added + static_cast<uint16_t>(count) - kept, kept);
    map.is_current = false;
}

void clear_overhead_map_drawing(bool tells_others)
{
    if (!map.is_ready)
        return;
    map.drawing.clear();
    map.pending.clear();
    map.is_current = false;
    if (tells_others)
        send_drawing_notice(drawing_is_cleared);
}

} // namespace vask
