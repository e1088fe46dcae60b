// All that the simulation tells the eye and the ear. The floors above define these.
//
// Nothing that comes back may change what the simulation computes, but for the tutorial's watch at the end.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "simulation/match/announcement_numbers.h"

#include <cstdint>

namespace vask {

// Messages. Between maps there are none. Replacing changes the newest line.
void add_screen_message(bool replaces, const char *format, ...) __attribute__((format(printf, 2, 3)));
int16_t add_screen_message_text(bool replaces, int16_t player, const char *text); // how many the history holds
void show_caption(const char *title, const char *subtitle, int16_t ticks);        // null: none
void queue_announcement(int16_t number);
constexpr int16_t halt_out_of_sync = 0, halt_network_start_failed = 1;
void show_halt_message(int16_t message); // the game can't go on; only the first reason counts
void turn_map_description_page(bool forward);
void open_replay_report_dialog(); // a film's game has ended
void open_unit_trading_dialog();  // if the local player has something to trade and leads the team

// The selection.
void set_selection_group(int16_t group, int16_t count, const uint16_t *identifiers); // a film's
void set_unit_formation(int16_t unit, int16_t type);                                 // likewise
void refresh_unit_description(int16_t unit);                                         // name, load or looks have changed
void remove_monster_from_selection(int16_t unit);                                    // a map action takes it
void remove_monster_from_selection_and_groups(int16_t unit, bool is_death);          // it leaves play, or the player

// The overhead map. Its button alone switches it; all others press that.
enum map_button_mode : int16_t { map_button_toggle, map_button_on, map_button_off };
bool set_status_bar_map_button(map_button_mode mode);                             // whether it is on now
void add_overhead_map_drawing(int16_t player, int16_t count, const void *points); // two bytes a point
void clear_overhead_map_drawing(bool tells_others);

// The camera. One shake grows and fades, the other only fades; NONE: the kind's own.
constexpr int16_t shake_swells = 0, shake_fades = 1;
void shake_observer(int16_t kind, int32_t magnitude = NONE, int32_t duration = NONE);
void auto_camera_consider_object(int16_t object);
void let_camera_follow_the_others(); // the local team is out; if the player likes that

enum camera_mode_flags : uint16_t { // 0: the player moves it
    camera_is_scripted = 0x2,
    camera_is_automatic = 0x4,
};
void set_camera_mode(uint16_t mode);

struct camera_flight {
    world_point2d point;
    bool looks_at_point; // from some way off; else it ends there, with the facing
    angle facing;
    world_distance linear_step; // a tick
    angle angular_step;
    int32_t longest_ticks; // a longer flight is a jump
    bool keeps_control;    // else the player gets the camera back at the end
};
void start_scripted_camera_motion(const camera_flight &flight); // also sets the mode

// Sound. Loading gives the index, or NONE after a report, and is the same with and without a sound device.
int16_t load_sound_definition(tag subgroup);
int16_t load_ambient_sound_definition(tag subgroup);
void play_sound(int16_t sound, int16_t object, const world_point3d *location, int32_t pitch); // 256 is normal
void stop_sounds_of_source(int16_t object);
void play_cd_track(int16_t track, bool loops, bool fades_in, int16_t fade_ticks);
void stop_cd_audio(int16_t fade_ticks);
struct sound_listener {
    world_point3d position;
    angle facing;
};
const sound_listener *get_sound_listener_location(); // null: no world to hear

// The ground and the weather.
struct mesh_stain_request { // a trace that stays
    int16_t collection, sequence;
    uint16_t random;
    int16_t x, y; // texels of the whole map
};
void draw_mesh_stain(const mesh_stain_request &request);
void bloody_landscape_at_point(const world_point2d &point);
void leave_footprint(const world_point2d &foot);
void save_shadows_under_model_animation(int16_t animation); // before it casts its own
void initialize_particles_for_new_map();                    // once there is weather
void dispose_particles();

// The tutorial stands apart: what this machine's player does steers its script, on a map that is never recorded.
struct tutorial_watch {
    bool stops_after_success, reminds_after_success;
    uint16_t action;                     // identifier
    uint16_t code;                       // what it waits for, see interface/tutorial_watcher.h
    int32_t first_delay, period, jitter; // of the reminders, in ticks
};
bool start_sniffing(const tutorial_watch &watch); // true: the code is a question, and the answer is yes
bool unit_is_selected(int16_t unit);

} // namespace vask
