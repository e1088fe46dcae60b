#include "render/observer.h"

#include "cseries/errors.h"
#include "input/action_queue.h"
#include "input/application.h"
#include "render/auto_camera.h"
#include "render/view.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/world/markers.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vask {

namespace {

constexpr int16_t observer_constants_codes[] = {
    _begin_bs_array, 1, _begin_bs_array, 42, _4byte, _end_bs_array, 88, _end_bs_array};

constexpr angle usual_elevation = 60620, lowest_elevation = 60108, highest_elevation = 60876;
constexpr int32_t least_height_above_ground = 1024;
constexpr int32_t listener_distance = 3072;
constexpr int32_t strongest_shake = 32767; // as far as a view reaches
constexpr int32_t zoom_pitch = 1638;       // the farthest view looks further down

struct observer_controls {
    float turning, forward, sideways, orbit, zoom;
};

struct observer_shake {
    bool is_running;
    int16_t kind;
    int32_t magnitude, duration;
    uint32_t start;
};

struct smoothed_cell {
    int32_t x, y;
    float corners[4]; // row by row
};

struct {
    observer_camera camera;
    bool is_confined;
    std::optional<smoothed_cell> ground; // the last one that was asked for
    observer_controls controls;
    observer_shake shake;
    angle last_pitch;
    const observer_constants *constants; // null: no map
    sound_listener listener;
} observer;

// Larger speeds would pass the range of the arithmetic below.
bool limit_observer_constants(int16_t, observer_constants &constants)
{
    for (observer_axis *axis : {&constants.forward, &constants.sideways, &constants.turning, &constants.orbit, &constants.zoom})
        for (int32_t *value : {&axis->maximum_negative, &axis->negative_acceleration, &axis->negative_return,
                 &axis->maximum_positive, &axis->positive_acceleration, &axis->positive_return})
            *value = std::clamp(*value, 0, 65535);
    return true;
}

// Heights as a blanket laid over the hills, so that the camera glides over them.
constexpr int32_t smoothing_reach = 6, smoothing_width = 2 * smoothing_reach + 1;

float get_smoothed_height(int32_t cell_x, int32_t cell_y)
{
    static const auto falloff = [] {
        struct {
            float at[smoothing_width][smoothing_width];
        } table;
        for (int32_t j = -smoothing_reach; j <= smoothing_reach; ++j)
            for (int32_t i = -smoothing_reach; i <= smoothing_reach; ++i)
                table.at[j + smoothing_reach][i + smoothing_reach] = std::exp(static_cast<float>(i * i + j * j) / -32.0f);
        return table;
    }();
    const int32_t x = std::clamp(cell_x - smoothing_reach, 0, loaded_mesh.columns - smoothing_width);
    const int32_t y = std::clamp(cell_y - smoothing_reach, 0, loaded_mesh.rows - smoothing_width);
    float highest = get_mesh_cell(x + smoothing_reach, y + smoothing_reach)->height;
    for (int32_t j = 0; j < smoothing_width; ++j)
        for (int32_t i = 0; i < smoothing_width; ++i)
            highest = std::max(highest, get_mesh_cell(x + i, y + j)->height * falloff.at[j][i]);
    return highest;
}

int32_t get_smoothed_height_at(int32_t x, int32_t y)
{
    const int32_t cell_x = x >> world_one_bits, cell_y = y >> world_one_bits;
    const float part_x = static_cast<float>(x & 511) / world_one, part_y = static_cast<float>(y & 511) / world_one;
    if (!observer.ground || observer.ground->x != cell_x || observer.ground->y != cell_y)
        observer.ground = {cell_x, cell_y,
            {get_smoothed_height(cell_x, cell_y), get_smoothed_height(cell_x + 1, cell_y),
                get_smoothed_height(cell_x, cell_y + 1), get_smoothed_height(cell_x + 1, cell_y + 1)}};
    const float *corners = observer.ground->corners;
    const float low = std::lerp(corners[0], corners[1], part_x), high = std::lerp(corners[2], corners[3], part_x);
    return static_cast<int32_t>(std::lerp(low, high, part_y));
}

// What the controls do to a speed.

void update_axis(int32_t &speed, const observer_axis &axis, bool is_positive, bool is_negative, float strength)
{
    strength = std::abs(strength);
    if (is_positive && !is_negative)
        speed = std::min(speed + axis.positive_acceleration, static_cast<int32_t>(axis.maximum_positive * strength));
    else if (is_negative && !is_positive)
        speed = std::max(speed - axis.negative_acceleration, -static_cast<int32_t>(axis.maximum_negative * strength));
    else if (speed > 0)
        speed = std::max(speed - axis.positive_return, 0);
    else
        speed = std::min(speed + axis.negative_return, 0);
}

// Where the camera may go. A wide margin shrinks where it faces away from the edge, since then its
// view lies nearer to the middle of the map.

int32_t get_edge_margin(int32_t difference, int32_t margin)
{
    if (margin < 2049)
        return margin;
    return std::max(2048, margin - ((trig_one - cosine_of(difference)) * observer_focus_distance >> 14));
}

world_rectangle2d get_camera_bounds(angle facing)
{
    const mesh_header &header = *get_mesh_header();
    const auto get_margin = [&](angle away, int16_t cells) {
        return get_edge_margin(angle_difference(facing, away), cells * world_one);
    };
    return {get_margin(half_circle, header.left_inset), get_margin(half_circle + quarter_circle, header.top_inset),
        loaded_mesh.width() - world_one - get_margin(0, header.right_inset),
        loaded_mesh.height() - world_one - get_margin(quarter_circle, header.bottom_inset)};
}

struct camera_move {
    int32_t x, y, z, turn;
};

constexpr int32_t fastest_return = world_one / 2; // from where a script has left the camera

// Holds one coordinate inside its bounds and brakes the move toward them; the part of 512 that is left.
int32_t confine(int32_t &position, int32_t &move, int32_t low, int32_t high)
{
    position += std::clamp(std::max(low, std::min(position, high)) - position, -fastest_return, fastest_return);
    int32_t distance = world_one;
    if (move <= 0)
        distance = std::min(distance, position - low);
    if (move >= 0)
        distance = std::min(distance, high - position);
    distance = std::max(distance, 0);
    move = move * distance / world_one;
    return distance;
}

void confine_to_bounds(camera_move &move, const world_rectangle2d &bounds, bool is_orbit)
{
    world_point3d &position = observer.camera.position;
    const int32_t part_x = confine(position.x, move.x, bounds.x0, bounds.x1);
    const int32_t part_y = confine(position.y, move.y, bounds.y0, bounds.y1);
    if (is_orbit) {
        const int32_t part = std::min(part_x, part_y);
        move.x = move.x * part / world_one;
        move.turn = move.turn * part / world_one;
    }
}

bool view_shows_explored_ground(const world_point2d &position, angle facing)
{
    world_point2d corners[4];
    get_view_footprint(position, facing, corners);
    return std::any_of(corners, corners + 4, [](const world_point2d &corner) {
        return point_is_on_mesh(corner.x, corner.y) &&
            get_permanent_cell_visibility(corner.x >> world_one_bits, corner.y >> world_one_bits) & 2;
    });
}

// With nothing explored in view, as after a turn at its edge or a script's flight, it can only come nearer to one of his men.
bool move_keeps_to_explored_ground(const camera_move &move)
{
    const observer_camera &camera = observer.camera;
    const world_point2d here = without_height(camera.position), there = {here.x + move.x, here.y + move.y};
    if (view_shows_explored_ground(there, static_cast<angle>(camera.facing + move.turn)))
        return true;
    return !view_shows_explored_ground(here, camera.facing) &&
        get_squared_distance_to_lookout(there) < get_squared_distance_to_lookout(here);
}

camera_move get_walk()
{
    const observer_camera &camera = observer.camera;
    const int32_t cosine = cosine_of(camera.facing), sine = sine_of(camera.facing);
    return {(cosine * camera.forward_speed - sine * camera.sideways_speed) >> 14,
        (cosine * camera.sideways_speed + sine * camera.forward_speed) >> 14, camera.vertical_speed, 0};
}

camera_move get_orbit() // about the middle of the view
{
    const observer_camera &camera = observer.camera;
    if (!camera.orbit_speed)
        return {};
    const int32_t from = camera.facing, to = camera.facing + camera.orbit_speed;
    return {observer_focus_distance * cosine_of(from) / trig_one - observer_focus_distance * cosine_of(to) / trig_one,
        observer_focus_distance * sine_of(from) / trig_one - observer_focus_distance * sine_of(to) / trig_one, 0,
        camera.orbit_speed};
}

void apply_move(camera_move move, const world_rectangle2d &bounds, bool is_orbit)
{
    observer_camera &camera = observer.camera;
    if (observer.is_confined && get_camera_mode() == 0)
        confine_to_bounds(move, bounds, is_orbit);
    if (get_mesh_header()->flags & map_has_limited_visibility && !move_keeps_to_explored_ground(move))
        return;
    camera.position.x += move.x;
    camera.position.y += move.y;
    camera.position.z += move.z;
    camera.facing = static_cast<angle>(camera.facing + move.turn);
}

void move_elevation_and_zoom()
{
    observer_camera &camera = observer.camera;
    camera.elevation =
        std::clamp(static_cast<angle>(camera.elevation + camera.elevation_speed), lowest_elevation, highest_elevation);
    camera.zoom += camera.zoom_speed;
    if (std::abs(camera.zoom) > maximum_observer_zoom) {
        camera.zoom = std::clamp(camera.zoom, -maximum_observer_zoom, maximum_observer_zoom);
        camera.zoom_speed = 0;
    }
}

// Who only watches begins with the first that have players.
int16_t get_team_at_start()
{
    int16_t team = get_local_team_index();
    for (int16_t index = 0; team == NONE && index < teams.high_water_count; ++index)
        if (teams[index].player_count)
            team = index;
    return team == NONE ? int16_t{0} : team;
}

observer_location find_start_location()
{
    const int16_t team = get_team_at_start();
    marker_iterator iterator;
    initialize_marker_iterator(&iterator, marker_observer, NONE, NONE);
    while (const marker_data *marker = marker_iterator_next(&iterator)) {
        const marker_palette_entry *entry = get_marker_palette_entry(marker->type, marker->palette_index);
        if (entry && entry->team == team)
            return {marker->location.x, marker->location.y, marker->facing};
    }
    return {loaded_mesh.width() / 2, loaded_mesh.height() / 2, 0};
}

bool point_is_inside_margins(const world_point2d &point)
{
    const mesh_header &header = *get_mesh_header();
    const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
    return x >= header.left_inset && x < loaded_mesh.columns - header.right_inset && y >= header.top_inset &&
        y < loaded_mesh.rows - header.bottom_inset;
}

// Kind 0 swells until the middle of its time.
float get_shake_strength(const observer_shake &shake, int32_t elapsed)
{
    if (shake.kind == shake_fades)
        return static_cast<float>(shake.duration - elapsed) / static_cast<float>(shake.duration);
    const int32_t half = std::max(shake.duration / 2, 1);
    return static_cast<float>(elapsed <= half ? elapsed : shake.duration - elapsed) / static_cast<float>(half);
}

void shake_view(world_point3d &position)
{
    observer_shake &shake = observer.shake;
    if (!shake.is_running)
        return;
    const auto elapsed = static_cast<int32_t>(game_data->real_time_ticks - shake.start);
    if (elapsed < 0 || elapsed >= shake.duration) { // a restored game sets the clock anew
        shake.is_running = false;
        return;
    }
    const auto reach = static_cast<int32_t>(static_cast<float>(shake.magnitude) * get_shake_strength(shake, elapsed));
    for (int32_t *coordinate : {&position.x, &position.y, &position.z})
        *coordinate += reach < 1 ? -reach : static_cast<int32_t>(int64_t{local_random()} * reach >> 16) - reach;
}

void hold_on_map(world_point3d &position)
{
    position.x = std::clamp(position.x, 0, loaded_mesh.width() - world_one - 1);
    position.y = std::clamp(position.y, 0, loaded_mesh.height() - world_one - 1);
}

} // namespace

definition_group_of<observer_constants> observer_constants_definitions{{.name = "observer physics constants",
    .group_tag = observer_constants_tag,
    .version = 1,
    .maximum = 1,
    .codes = observer_constants_codes,
    .get_default = get_default_observer_constants,
    .postprocess = limit_observer_constants}};

const observer_constants &get_default_observer_constants()
{
    static constexpr observer_constants definition = {
        .forward = {42, 4, 4, 42, 4, 4},
        .sideways = {42, 4, 4, 42, 4, 4},
        .turning = {68, 4, 4, 68, 4, 4},
        .orbit = {546, 78, 91, 546, 78, 91},
        .vertical = {8, 2, 2, 8, 2, 2},
        .pitch = {34, 34, 34, 34, 34, 34},
        .zoom = {10922, 1560, 1560, 10922, 1560, 1560},
        .unused_168 = {},
    };
    return definition;
}

void initialize_observer() { allocate_definition_group(observer_constants_definitions); }

bool initialize_observer_for_new_map()
{
    observer = {};
    observer.is_confined = true;
    initialize_definition_group(observer_constants_definitions);
    const int16_t index = load_definition(observer_constants_definitions, observer_constants_tag);
    observer.constants = observer_constants_definitions.get_usable(index);
    if (!observer.constants)
        return report_error(error_data_missing, __FILE__, __LINE__, "observer physics constants missing.");
    set_observer_location(find_start_location());
    observer.last_pitch = observer.camera.elevation;
    return true;
}

void dispose_observer_for_map()
{
    observer.constants = nullptr;
    dispose_definition_group(observer_constants_definitions);
}

observer_camera *get_observer_state() { return &observer.camera; }

observer_location get_observer_location()
{
    return {observer.camera.position.x, observer.camera.position.y, observer.camera.facing};
}

void set_observer_location(const observer_location &location, int32_t zoom)
{
    observer.camera = {};
    observer.camera.position = {location.x, location.y, observer_height};
    keep_on_mesh(observer.camera.position);
    observer.camera.facing = location.facing;
    observer.camera.elevation = usual_elevation;
    observer.camera.zoom = std::clamp(zoom, -maximum_observer_zoom, maximum_observer_zoom);
}

int32_t get_observer_zoom() { return observer.camera.zoom; }

int32_t change_observer_zoom(bool increases, uint32_t amount)
{
    const int64_t zoom = observer.camera.zoom + (increases ? int64_t{amount} : -int64_t{amount});
    return observer.camera.zoom =
               static_cast<int32_t>(std::clamp<int64_t>(zoom, -maximum_observer_zoom, maximum_observer_zoom));
}

bool observer_confined() { return observer.is_confined; }

void set_observer_confined(bool is_confined) { observer.is_confined = is_confined; }

void place_observer_within_bounds(const observer_location &location)
{
    constexpr int32_t step = 2048;
    const int32_t zoom = std::min(observer.camera.zoom, 0);
    for (int32_t turn = 0; turn <= half_circle; turn += step) {
        for (int32_t offset : {turn, -turn}) {
            const auto facing = static_cast<angle>(location.facing + offset);
            world_point2d behind = {location.x, location.y};
            translate_point2d(behind, observer_focus_distance, static_cast<angle>(facing + half_circle));
            if (point_is_inside_margins(behind))
                return set_observer_location({behind.x, behind.y, facing}, zoom);
        }
    }
    const mesh_header &header = *get_mesh_header();
    auto hold = [](int32_t value, int32_t low, int32_t high) {
        return std::max(low * world_one, std::min(value, high * world_one - 1));
    };
    const int32_t x = hold(location.x, header.left_inset, loaded_mesh.columns - header.right_inset);
    const int32_t y = hold(location.y, header.top_inset, loaded_mesh.rows - header.bottom_inset);
    set_observer_location({x, y, arctangent(location.x - x, location.y - y)}, zoom);
}

void set_observer_analog_controls(float turn, float move, float slide, float orbit, float zoom)
{
    observer.controls = {turn, move, slide, orbit, zoom};
}

void get_observer_analog_controls(float &turn, float &move, float &slide, float &orbit, float &zoom)
{
    const observer_controls &controls = observer.controls;
    turn = controls.turning, move = controls.forward, slide = controls.sideways, orbit = controls.orbit, zoom = controls.zoom;
}

void handle_camera_keys(const input_sample &sample)
{
    if (!observer.constants)
        return;
    observer_camera &camera = observer.camera;
    const observer_constants &constants = *observer.constants;
    const observer_controls &controls = observer.controls;
    auto update = [&](int32_t &speed, const observer_axis &axis, action_flag positive, action_flag negative, float strength) {
        update_axis(speed, axis, test_action_flag(sample, positive), test_action_flag(sample, negative), strength);
    };
    update(camera.forward_speed, constants.forward, action_move_forward, action_move_backward, controls.forward);
    update(camera.sideways_speed, constants.sideways, action_slide_left, action_slide_right, controls.sideways);
    update(camera.turning_speed, constants.turning, action_turn_left, action_turn_right, controls.turning);
    update(camera.orbit_speed, constants.orbit, action_orbit_right, action_orbit_left, controls.orbit);
    update(camera.zoom_speed, constants.zoom, action_zoom_in, action_zoom_out, controls.zoom);

    camera.facing = static_cast<angle>(camera.facing + camera.turning_speed);
    const world_rectangle2d bounds = get_camera_bounds(camera.facing);
    apply_move(get_walk(), bounds, false);
    apply_move(get_orbit(), bounds, true);
    move_elevation_and_zoom();
}

void shake_observer(int16_t kind, int32_t magnitude, int32_t duration)
{
    if (kind == NONE)
        kind = shake_swells;
    const bool swells = kind == shake_swells;
    observer.shake = {true, kind,
        magnitude == NONE ? (swells ? 256 : 128) : std::clamp(magnitude, -strongest_shake, strongest_shake),
        duration == NONE ? (swells ? 240 : 120) : duration, game_data->real_time_ticks};
}

int32_t get_viewing_height(world_point3d ahead)
{
    if (!(get_mesh_header()->flags & map_has_terrain_following_camera))
        return observer.camera.position.z;
    hold_on_map(ahead);
    return observer_height + get_smoothed_height_at(ahead.x, ahead.y);
}

void build_observer_view(view_data &view, int16_t ticks_advanced)
{
    const observer_camera &camera = observer.camera;
    view = {};
    view.flags = view_filters_landscape; // in motion too: the ground would change its look with each start and stop
    if (game_data->type == game_type_demo)
        view.flags |= view_is_demo;
    const media_definition *media = media_definitions.get(get_mesh_header()->media);
    if (media && media->flags & media_does_not_reflect)
        view.flags |= view_has_no_reflections;
    view.time = game_data->real_time_ticks;
    view.ticks_advanced = static_cast<uint16_t>(ticks_advanced);
    view.world_ticks = static_cast<uint16_t>(std::min<uint32_t>(std::exchange(game_data->ticks_run, 0), UINT16_MAX));
    view.yaw = camera.facing;
    view.pitch = camera.elevation;
    if (camera.zoom < 0)
        view.pitch = static_cast<angle>(view.pitch + (camera.zoom * zoom_pitch >> 16));

    world_point3d position = camera.position, ahead = position;
    translate_point2d(ahead, observer_focus_distance, camera.facing);
    position.z = get_viewing_height(ahead);
    world_vector3d offset;
    build_vector3d(offset, camera.zoom * 5 >> 6, view.yaw, view.pitch);
    position.x += offset.i;
    position.y += offset.j;
    hold_on_map(position);
    position.z = std::max(position.z + offset.k, get_mesh_height(position, surface_top) + least_height_above_ground);
    shake_view(position);
    hold_on_map(position);

    view.camera = position;
    observer.last_pitch = view.pitch;
}

angle get_last_view_pitch() { return observer.last_pitch; }

const sound_listener *get_sound_listener_location()
{
    if (game_data->flags & game_has_no_world)
        return nullptr;
    observer.listener = {observer.camera.position, observer.camera.facing};
    translate_point2d(observer.listener.position, listener_distance, observer.camera.facing);
    return &observer.listener;
}

void get_view_footprint(const world_point2d &position, angle facing, world_point2d corners[4])
{
    const int32_t ahead_x = cosine_of(facing), ahead_y = sine_of(facing);
    const int32_t aside_x = cosine_of(facing + quarter_circle), aside_y = sine_of(facing + quarter_circle);
    auto get_corner = [&](int32_t ahead, int32_t aside) {
        return world_point2d{position.x + (ahead_x * ahead >> 14) + (aside_x * aside >> 14),
            position.y + (ahead_y * ahead >> 14) + (aside_y * aside >> 14)};
    };
    corners[0] = get_corner(15360, -7680);
    corners[1] = get_corner(15360, 7680);
    corners[2] = get_corner(3072, 3584);
    corners[3] = get_corner(3072, -3584);
}

} // namespace vask
