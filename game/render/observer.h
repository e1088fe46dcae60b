// The player's camera: a place on the map with a facing, an elevation and a zoom.
//
// Each input sample moves it, each frame is seen from it. It differs between machines; nothing of the
// simulation depends on it.
//
// Today's programs don't call change_observer_zoom, observer_confined, set_observer_confined and
// get_observer_analog_controls.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "simulation/presentation.h"

#include <cstdint>

namespace vask {

struct input_sample;
struct view_data;

struct observer_axis { // speeds and their changes a tick
    int32_t maximum_negative, negative_acceleration, negative_return;
    int32_t maximum_positive, positive_acceleration, positive_return;
};
struct observer_constants {
    observer_axis forward, sideways; // world units
    observer_axis turning, orbit;    // angles
    observer_axis vertical, pitch;   // only the editor shows these
    observer_axis zoom;
    uint8_t unused_168[88];
};
static_assert(sizeof(observer_constants) == 256);

extern definition_group_of<observer_constants> observer_constants_definitions;
const observer_constants &get_default_observer_constants();

constexpr tag observer_constants_tag = "obpc"_tag;
constexpr int32_t observer_height = 4096;
constexpr int32_t observer_focus_distance = 6272; // where the view's middle meets the ground
constexpr int32_t maximum_observer_zoom = 65535;  // the nearest; its negative is the farthest

struct observer_location {
    int32_t x, y;
    angle facing;
};

struct observer_camera {
    world_point3d position;
    angle facing, elevation;
    int32_t zoom;                                                                  // 0: as far as usual; positive is nearer
    int32_t vertical_speed, elevation_speed;                                       // these stay until someone changes them
    int32_t forward_speed, sideways_speed, turning_speed, orbit_speed, zoom_speed; // the player's
};

void initialize_observer();             // at start-up
bool initialize_observer_for_new_map(); // at its marker, else in the map's centre
void dispose_observer_for_map();

// Whoever steers the camera writes into it.
observer_camera *get_observer_state();

observer_location get_observer_location();
void set_observer_location(const observer_location &location, int32_t zoom = 0); // and stops

int32_t get_observer_zoom();
int32_t change_observer_zoom(bool increases, uint32_t amount); // the new zoom
bool observer_confined();                                      // to the map's margins, as it is when a map starts
void set_observer_confined(bool is_confined);

// Shows a place in the middle of the view, from the side asked for if the camera can stand there.
void place_observer_within_bounds(const observer_location &location);

void get_observer_analog_controls(float &turn, float &move, float &slide, float &orbit, float &zoom);
void handle_camera_keys(const input_sample &sample); // once a sample

// Everything of the view but where it is drawn.
void build_observer_view(view_data &view, int16_t ticks_advanced);
angle get_last_view_pitch();                     // the observer's elevation before the first view
int32_t get_viewing_height(world_point3d ahead); // on some maps the view climbs the hill that it shows

// The ground that is in view: two far corners, then two near ones.
void get_view_footprint(const world_point2d &position, angle facing, world_point2d corners[4]);

} // namespace vask
