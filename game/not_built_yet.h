// Operations that have no module and no header yet. A module that arrives declares its own and
// deletes them here and in not_built_yet.cpp.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "images/rectangles.h"

#include <cstdint>
#include <vector>

namespace vask {

struct marker_data;
struct marker_palette_entry;

// sound/
int16_t load_sound_definition(tag subgroup);
int16_t load_ambient_sound_definition(tag subgroup);
void play_sound(int16_t sound, int16_t object, const world_point3d *location, int32_t pitch); // 256 is normal
void detach_object_sounds(int16_t object);
void prepare_sound_source_palette_entry(marker_palette_entry *entry);
int16_t new_sound_source_from_marker(marker_data *marker);

// render/
struct mesh_stain_request {
    int16_t collection, sequence;
    uint16_t random;
    int16_t x, y; // texels of the whole map
};
void draw_mesh_stain(const mesh_stain_request &request);
void invalidate_volatile_maps();
void auto_camera_consider_object(int16_t object);
void show_map_description(bool show);
void set_observer_analog_controls(float turn, float move, float slide, float orbit, float zoom);
void add_screen_message(bool replace, const char *format, ...) __attribute__((format(printf, 2, 3)));

// map_actions/
int32_t load_map_actions(int32_t count, int32_t size, void *data, bool swap);
void postprocess_map_action_parameters();
int16_t find_map_action(int16_t identifier); // index; NONE
void map_action_succeeded(int16_t index);    // NONE does nothing
void map_action_failed(int16_t index);
std::vector<uint8_t> pack_map_actions(int32_t *count);
void dispose_map_actions();

// effects/
void prepare_local_projectile_group_marker_palette_entry(marker_palette_entry *entry);
int16_t new_local_projectile_group_at_marker(marker_data *marker);
void delete_local_projectile_group(int16_t group);

struct new_local_projectile_group_request {
    int16_t definition;
    uint16_t flags;
    world_point3d center;
    uint8_t unused_16[8];
    int16_t central_object;
    uint16_t central_object_identifier;
    int16_t target_object;
    uint16_t target_object_identifier;
    uint16_t opacity; // 65535 is full
    angle facing;
    int16_t owner_color_table;
    int16_t unused_38;
};
int16_t load_local_projectile_group_definition(tag subgroup);
int16_t new_local_projectile_group(const new_local_projectile_group_request &request);
void stop_local_projectile_group(int16_t group);
void set_local_projectile_group_target_number(int16_t group, int16_t number);
void add_local_projectile_to_group(int16_t group, const world_point3d &point);

struct model_effect_parameters {
    uint8_t flags = 0;
    int16_t duration = 0;
    int16_t yaw_step = 0, pitch_step = 0;
    int32_t final_permutation = NONE;
    int32_t starting_permutation = NONE;
    uint16_t geometry_value = 0xFFFF;
    uint16_t final_value = 0;
    int16_t starting_scale = 512, final_scale = 512;
    world_point3d projectile_origin{};
    tag projectile_tag = no_tag;
};
constexpr uint8_t model_effect_retargets = 0x20;
bool new_model_effect(int16_t model, int32_t map_action, const model_effect_parameters &parameters);

// units/
void initialize_ambient_life();
void initialize_ambient_life_for_new_map();
void attach_ambient_life(int16_t monster, tag kind);

// interface/
void remove_monster_from_selection_and_groups(int16_t monster, bool is_death);

// shell/
void queue_announcement(int16_t number);
void record_unit_statistics(int16_t unit_definition, int32_t unit_delta, int32_t vitality_delta);
void record_damage_statistics(int16_t attacker_unit_definition, int16_t victim_unit_definition, int16_t damage, bool is_killed,
    bool victim_is_key_unit, bool victim_is_unscored, int16_t victim_player);
void eliminate_team(int16_t team);
bool push_movable_flag(int16_t monster, int16_t object, int16_t distance); // false: it is fixed
bool new_flag(marker_data *marker, int16_t owner_team);
bool playback_uses_single_player_rules();

// interface/
void initialize_selection();
bool status_bar_is_visible(rectangle *area);
bool get_control_panel_rectangle(rectangle *area);
bool get_unit_trading_dialog_rectangle(rectangle *area);

// bitmap_dialogs/
void invalidate_dialogs_area(const rectangle &area);

// hardware/
void get_hardware_shading_pixel_format(int16_t *bits_per_pixel, int16_t *pixel_format);

} // namespace vask
