#include "render/camera_flights.h"

#include "render/auto_camera.h"
#include "render/observer.h"
#include "simulation/map_actions/trace.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh.h"

#include <algorithm>

namespace vask {

namespace {

constexpr world_distance viewing_distance = 5120; // from a unit that is shown

struct {
    observer_location start, destination;
    int32_t start_zoom;
    int32_t step, step_count; // the first step stays at the start
    bool keeps_control;
} glide;

observer_location choose_destination(const camera_flight &flight, const world_point3d &camera)
{
    const world_point3d point{flight.point.x, flight.point.y, 0};
    const world_point2d place = clamp_to_mesh(
        flight.looks_at_point ? without_height(move_point_toward(point, viewing_distance, camera)) : flight.point);
    return {place.x, place.y, flight.looks_at_point ? get_direction(camera, point) : flight.facing};
}

// Long ways are measured in eighths, because distances stop at 64 cells.
int32_t count_linear_steps(const observer_location &from, const observer_location &to, world_distance step)
{
    constexpr world_distance longest_exact_way = 1920;
    const world_distance eighth = distance2d(world_point2d{from.x / 8, from.y / 8}, {to.x / 8, to.y / 8});
    return eighth > longest_exact_way ? eighth / std::max(step / 8, 1)
                                      : distance2d(world_point2d{from.x, from.y}, {to.x, to.y}) / std::max(step, 1);
}

} // namespace

void initialize_scripted_camera_for_new_map() { glide = {.step = 1}; }

void start_scripted_camera_motion(const camera_flight &flight)
{
    set_camera_mode(camera_is_scripted);
    const observer_camera &camera = *get_observer_state();
    glide = {.start = {camera.position.x, camera.position.y, camera.facing},
        .destination = choose_destination(flight, camera.position),
        .start_zoom = camera.zoom,
        .keeps_control = flight.keeps_control};
    const int32_t angular_steps =
        angle_difference(glide.start.facing, glide.destination.facing) / std::max<int32_t>(flight.angular_step, 1);
    const int32_t linear_steps = count_linear_steps(glide.start, glide.destination, flight.linear_step);
    glide.step_count = std::max({linear_steps, angular_steps, 1});
    if (glide.step_count > flight.longest_ticks) {
        trace_map_action(
            NONE, "linear interp.= %d, angular interp.= %d, max. time= %d", linear_steps, angular_steps, flight.longest_ticks);
        glide.step_count = 1;
    }
}

void update_action_camera()
{
    if (get_camera_mode() & camera_is_scripted)
        update_scripted_camera_motion();
}

void update_scripted_camera_motion()
{
    if (glide.step > glide.step_count)
        return;
    const double part = static_cast<double>(glide.step) / glide.step_count;
    const auto blend = [=](int32_t from, int32_t to) { return static_cast<int32_t>(from + (to - from) * part); };
    observer_camera &camera = *get_observer_state();
    camera.position.x = blend(glide.start.x, glide.destination.x);
    camera.position.y = blend(glide.start.y, glide.destination.y);
    camera.zoom = blend(glide.start_zoom, 0);
    if (angle_difference(glide.start.facing, glide.destination.facing) != half_circle) // then no way round is the shorter one
        camera.facing = static_cast<angle>(
            glide.start.facing + blend(0, signed_angle_difference(glide.start.facing, glide.destination.facing)));
    if (++glide.step > glide.step_count && !glide.keeps_control)
        set_camera_mode(0);
}

bool camera_is_flying() { return get_camera_mode() & camera_is_scripted && glide.step <= glide.step_count; }

} // namespace vask
