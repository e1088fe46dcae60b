#include "render/auto_camera.h"

#include "definitions/string_definitions.h"
#include "input/action_queue.h"
#include "render/observer.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vask {

namespace {

constexpr int32_t least_interesting_speed = 5;
constexpr int32_t near_distance = 1024, near_angle = 1024;
constexpr int32_t glide_range = 5120; // farther subjects are jumped to
constexpr int16_t glide_frames = 30;
constexpr int32_t fastest_orbit = 256, orbit_acceleration = 16; // angles a frame
constexpr int32_t projectile_ticks = 30, subject_ticks = 120;

struct camera_subject {
    int16_t object = NONE;
    uint16_t identifier = 0;
    bool is_projectile = false;
    uint8_t interest = 0;
    int32_t ticks = 0; // left for it

    bool is(const camera_subject &other) const { return object == other.object && identifier == other.identifier; }
    const vask::object *find() const { return objects.get(object, identifier); }
};

struct camera_orbit {
    int32_t direction = 0; // 0: still
    int32_t last_change = 0, end = 0;
    int32_t speed = 0;
};

struct camera_glide {
    world_point3d from{};
    angle from_angle = 0;
    int16_t step = NONE; // none is under way
};

struct automatic_camera {
    bool is_active = false; // a first subject was found
    camera_subject subjects[5];
    camera_subject current;
    world_point3d target{};
    angle orbit_angle = 0; // where the camera stands, seen from the target
    camera_orbit orbit;
    camera_glide glide;
};

uint16_t mode;
automatic_camera camera;

uint8_t get_interest_in_action(int16_t action)
{
    switch (action) {
    case action_idle: return 0;
    case action_turning_to_attack: return 75;
    case action_attacking:
    case action_being_healed:
    case action_held:
    case action_paralysed:
    case action_flinching: return 100;
    default: return 25;
    }
}

uint8_t get_interest(const object &it)
{
    if (const monster *unit = it.owner_kind == owner_monster ? monsters.get(it.owner) : nullptr)
        return get_interest_in_action(unit->action);
    const projectile *flying = it.owner_kind == owner_projectile ? projectiles.get(it.owner) : nullptr;
    return flying ? static_cast<uint8_t>(get_projectile_definition(flying->definition)->tracking_priority) : uint8_t{0};
}

bool object_is_interesting(const object &it)
{
    if (it.flags & object_is_hidden ||
        !(get_cell_visibility(it.location.x >> world_one_bits, it.location.y >> world_one_bits) & 2))
        return false;
    if (it.owner_kind == owner_monster) {
        const monster *unit = monsters.get(it.owner);
        const monster_definition *definition = unit ? get_definition_of(*unit) : nullptr;
        return definition && definition->monster_class != class_ambient_life;
    }
    return std::max({std::abs(it.velocity.i), std::abs(it.velocity.j), std::abs(it.velocity.k)}) >= least_interesting_speed;
}

world_point3d get_target_point(const object &it) { return {it.location.x, it.location.y, it.location.z + it.highest}; }

// The place where the camera looks, and from where.
void get_glide_position(world_point3d &point, angle &seen_from)
{
    point = camera.target;
    seen_from = camera.orbit_angle;
    if (camera.glide.step == NONE)
        return;
    const int32_t part = camera.glide.step * 256 / glide_frames;
    const auto blend = [&](int32_t from, int32_t to) { return from + ((to - from) * part >> 8); };
    const world_point3d &from = camera.glide.from;
    point = {blend(from.x, point.x), blend(from.y, point.y), blend(from.z, point.z)};
    const int32_t turn = signed_angle_difference(camera.glide.from_angle, camera.orbit_angle);
    seen_from = static_cast<angle>(camera.glide.from_angle + turn * part / 256);
}

void forget_lost_subjects()
{
    auto count_subjects = [] {
        return std::count_if(
            std::begin(camera.subjects), std::end(camera.subjects), [](const camera_subject &it) { return it.object != NONE; });
    };
    for (camera_subject &subject : camera.subjects) {
        if (subject.object == NONE)
            continue;
        const object *it = subject.find();
        const bool is_current = subject.is(camera.current);
        bool stays = it && object_is_interesting(*it);
        if (it && subject.is_projectile) {
            if (!stays)
                stays = --subject.ticks > 0 && is_current;
        } else if (stays && is_current && --subject.ticks <= 0) {
            stays = count_subjects() < 2;
            if (stays)
                subject.ticks = subject_ticks + (local_random() * 120 >> 16);
        }
        if (stays)
            continue;
        if (is_current)
            camera.current = {};
        subject = {};
    }
}

void follow_new_subject(const camera_subject &subject)
{
    const world_point3d point = get_target_point(*subject.find());
    if (camera.is_active && distance2d(point, camera.target) < glide_range) {
        camera_glide glide;
        get_glide_position(glide.from, glide.from_angle);
        glide.step = 0;
        camera.glide = glide;
    } else {
        camera.glide = {};
    }
    camera.is_active = true;
    camera.current = subject;
    camera.target = point;
    camera.orbit_angle = static_cast<angle>(camera.orbit_angle + (local_random() >> 1) - quarter_circle);
    camera.orbit.direction = 0;
    camera.orbit.last_change = game_data->game_time;
}

void choose_subject()
{
    forget_lost_subjects();
    const camera_subject *best = nullptr;
    int32_t greatest = camera.current.interest;
    for (camera_subject &subject : camera.subjects) {
        if (subject.object == NONE)
            continue;
        if (!subject.is_projectile)
            subject.interest = get_interest(*subject.find());
        if (subject.interest > greatest) {
            greatest = subject.interest;
            best = &subject;
        }
    }
    if (!best)
        return;
    if (best->is(camera.current))
        camera.current = *best;
    else
        follow_new_subject(*best);
}

void schedule_orbit()
{
    camera_orbit &orbit = camera.orbit;
    const int32_t now = game_data->game_time;
    if (orbit.direction) {
        if (now > orbit.end) {
            orbit.direction = 0;
            orbit.last_change = now;
        }
    } else if (now > orbit.last_change + 300 + (local_random() * 300 >> 16)) {
        orbit.direction = 1 + (local_random() & 1);
        orbit.end = now + 60 + (local_random() * 15 >> 15);
    }
}

// How far from a point the observer stands when that is in the middle of the view. None: it looks level.
std::optional<int32_t> get_viewing_distance(const world_point3d &point)
{
    const int32_t down = -get_last_view_pitch();
    if (!sine_of(down))
        return {};
    return static_cast<int32_t>(int64_t{cosine_of(down)} * (get_viewing_height(point) - point.z) / sine_of(down));
}

void turn_orbit()
{
    camera_orbit &orbit = camera.orbit;
    orbit.speed = std::clamp(orbit.speed + (orbit.direction ? orbit_acceleration : -orbit_acceleration), 0, fastest_orbit);
    if (orbit.direction)
        camera.orbit_angle = static_cast<angle>(camera.orbit_angle + (orbit.direction == 1 ? -orbit.speed : orbit.speed));
}

} // namespace

uint16_t get_camera_mode() { return mode; }
void set_camera_mode(uint16_t new_mode) { mode = new_mode; }

void initialize_camera_for_new_map()
{
    mode = game_has_option(option_automatic_camera) ? camera_is_automatic : 0;
    reset_auto_camera();
}

void reset_auto_camera() { camera = {}; }

void dispose_camera_for_map() { mode = 0; }

void auto_camera_consider_object(int16_t index)
{
    const object *it = objects.get(index);
    const uint8_t interest = mode & camera_is_automatic && it ? get_interest(*it) : 0;
    if (!interest || !object_is_interesting(*it))
        return;
    const camera_subject offered = {index, it->identifier, it->owner_kind == owner_projectile, interest, 0};
    camera_subject *place = nullptr;
    for (camera_subject &subject : camera.subjects) {
        if (subject.is(offered))
            return;
        if (subject.object != NONE && subject.is(camera.current))
            continue; // its time isn't over
        if (!place || subject.object == NONE || (place->object != NONE && subject.interest < place->interest))
            place = &subject;
    }
    if (place->object != NONE && offered.interest <= place->interest)
        return;
    *place = offered;
    place->ticks = offered.is_projectile ? projectile_ticks : subject_ticks + (local_random() * 15 >> 13);
}

void update_auto_camera()
{
    if (!(mode & camera_is_automatic))
        return;
    choose_subject();
    if (const object *it = camera.current.find())
        camera.target = get_target_point(*it);
    schedule_orbit();
}

void update_auto_camera_frame()
{
    if (!(mode & camera_is_automatic) || !camera.is_active)
        return;
    turn_orbit();
    if (!camera.current.find() || game_data->flags & game_is_halted_by_dialog)
        return;
    world_point3d point;
    angle seen_from;
    get_glide_position(point, seen_from);
    if (camera.glide.step != NONE && ++camera.glide.step > glide_frames)
        camera.glide.step = NONE;

    observer_camera &observer = *get_observer_state();
    const std::optional<int32_t> distance = get_viewing_distance(point);
    if (!distance)
        return;
    observer.position.x = point.x + cosine_of(seen_from) * *distance / trig_one;
    observer.position.y = point.y + sine_of(seen_from) * *distance / trig_one;
    keep_on_mesh(observer.position);
    observer.facing = static_cast<angle>(seen_from + half_circle);
}

world_point3d move_point_toward(const world_point3d &from, int32_t distance, const world_point3d &to)
{
    if (from.x == to.x && from.y == to.y)
        return to;
    const angle direction = get_direction(from, to);
    return {from.x + cosine_of(direction) * distance / trig_one, from.y + sine_of(direction) * distance / trig_one, to.z};
}

void let_camera_follow_the_others()
{
    constexpr int16_t caption_ticks = 15;
    if (!game_preference_is_set(preference_automatic_camera))
        return;
    set_camera_mode(camera_is_automatic);
    const int16_t texts = load_string_list("inct"_tag);
    show_caption(get_string_from_list(texts, 0), get_string_from_list(texts, 1), caption_ticks);
}

angle place_observer_looking_at(const world_point3d &target)
{
    observer_camera &observer = *get_observer_state();
    observer.elevation_speed = observer.forward_speed = observer.sideways_speed = observer.turning_speed =
        observer.orbit_speed = 0;
    if (const std::optional<int32_t> distance = get_viewing_distance(target))
        observer.position = move_point_toward(target, *distance, observer.position);
    keep_on_mesh(observer.position);
    face_observer_toward(target);
    return observer.facing;
}

void face_observer_toward(const world_point3d &point)
{
    observer_camera &observer = *get_observer_state();
    observer.facing = get_direction(observer.position, point);
}

bool keep_point_in_view(const world_point3d &point)
{
    constexpr int32_t widest_angle = 21845, longest_distance = 12288;
    const observer_camera &observer = *get_observer_state();
    if (angle_difference(observer.facing, get_direction(observer.position, point)) <= widest_angle &&
        distance2d(observer.position, point) <= longest_distance)
        return false;
    place_observer_looking_at(point);
    return true;
}

bool observer_near_point(const world_point3d &point)
{
    return distance2d(get_observer_state()->position, point) < near_distance;
}

bool observer_facing_near(angle facing) { return angle_difference(get_observer_state()->facing, facing) < near_angle; }

void steer_observer_toward(input_sample &sample, const world_point3d &point)
{
    constexpr int32_t nearest = 4608, farthest = 5632;
    const world_point3d &position = get_observer_state()->position;
    turn_observer_toward(sample, get_direction(position, point));
    if (const int32_t distance = distance2d(position, point); distance > farthest || distance < nearest)
        set_action_flag(sample, distance > farthest ? action_move_forward : action_move_backward);
}

void turn_observer_toward(input_sample &sample, angle facing)
{
    const int32_t difference = get_observer_state()->facing - facing;
    if (std::abs(difference) <= near_angle)
        return;
    const bool is_across_zero = std::abs(difference) > half_circle;
    set_action_flag(sample, (difference > 0) != is_across_zero ? action_turn_right : action_turn_left);
}

} // namespace vask
