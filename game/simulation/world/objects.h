// Objects: all that has a place on the map, is drawn as a sprite, moves, collides and takes damage.
//
// Units, projectiles and scenery own objects and keep their indices. Each object is on the list of
// the cell under it, unless another one carries it. The order of these lists decides collisions and
// targets, so it is part of the simulation: new and moved objects go to the head.
//
// Today's programs don't call rebuild_cell_object_lists, get_object_frame and find_object_along_line.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"

#include <cstddef>

namespace vask {

struct damage_definition;

enum object_flags : uint32_t {
    object_advanced_frame = 0x1, // what the last tick of its animation brought
    object_reached_key_frame = 0x2,
    object_finished_sequence = 0x4,
    object_finished_action = 0x8,
    object_animation_mask = 0xF,
    object_is_at_rest = 0x10,
    object_rests_on_media = 0x20,
    object_is_in_media = 0x40,
    object_is_under_media = 0x80, // entirely
    object_came_to_rest = 0x100,
    object_movement_mask = 0x1F0, // renewed by each move
    object_is_hidden = 0x200,     // not drawn, not found, not hit
    object_is_solid = 0x400,
    object_leaves_no_tracks = 0x800,
    object_floats = 0x1000,                // the media surface is its floor
    object_is_soft = 0x2000,               // nothing bounces off it
    object_ignores_media_surface = 0x4000, // drawn neither cut nor mirrored
    object_passes_through = 0x8000,
    object_is_mirrored = 0x20000,
    object_is_upside_down = 0x40000,
    object_animates_backwards = 0x80000,
    object_is_movable_flag = 0x100000,
    object_is_carried = 0x200000,           // or belongs to an invisible unit: no shadow
    object_is_blasted_first = 0x400000,     // units and explosives: an explosion has room for only so many
    object_is_pausing = 0x800000,           // for an obstacle
    object_was_chosen = 0x2000000,          // as the target of a chain
    object_respects_visibility = 0x4000000, // drawn only where the player sees
    object_is_not_on_overhead_map = 0x8000000,
    object_is_translucent = 0x10000000,
    object_is_not_drawn = 0x20000000,
};

enum object_owner_kind : uint8_t {
    owner_none,
    owner_scenery,
    owner_monster,
    owner_projectile,
    owner_resting_projectile,
    owner_expiring,
    owner_flag, // always drawn
};

enum object_tint : uint8_t { // 0: as its colours are
    object_tint_stone = 1,
    object_tint_paralysed = 2,
    object_tint_electric = 4, // or burnt
};

enum object_action : uint8_t { // how a sprite fades while its action runs
    object_action_none = 0,
    object_action_fades_out = 1,
    object_action_fades_in = 2,
    object_action_starts_to_shimmer = 5,
    object_action_holds = 6,
    object_action_shimmers = 7,
};

// Where something is and how it moves, as markers, placements and objects all hold it.
struct object_location {
    world_point3d location;
    world_vector3d velocity; // a tick
    int16_t height_above_ground;
    angle facing;
    uint16_t spin;
};
static_assert(sizeof(object_location) == 24);

constexpr uint8_t no_animation = 255;

struct object {
    uint16_t identifier;
    int16_t scale; // 8.8, of the sprite and of the sizes below
    uint32_t flags;
    world_point3d location; // from here as object_location
    world_vector3d velocity;
    int16_t height_above_ground;
    angle facing;
    uint16_t spin;
    int16_t radius, lowest, highest; // lowest and highest point relative to the location
    int16_t owner;                   // in the owner's array
    uint8_t owner_kind;
    int8_t collection; // NONE: none, hidden
    int8_t sequence;
    uint8_t tint; // an object_tint
    int8_t frame;
    int8_t frame_tick;
    int8_t ticks_per_frame; // 0: stands still
    uint8_t view;           // for sequences without rotation
    uint8_t shading_table;  // its colours
    uint8_t action;
    int8_t action_tick;
    int8_t action_ticks;
    int16_t next_object;     // on the same cell
    int16_t attached_object; // carried by this one
    int16_t ignored_object;  // never collides with it
    uint8_t geometry;        // 255: a sprite
    uint8_t charges;         // of an artifact that lies here; 255: not yet known
    uint8_t definition;
    uint8_t animated_scenery; // no_animation: none
    int16_t vitality, maximum_vitality;
    int16_t height_above_surface; // kept by definitions of constant height
    uint16_t keep_hidden;         // bit 0: a new sequence does not show it
    uint16_t unused;
};
static_assert(sizeof(object) == 72 && offsetof(object, radius) == 32 && offsetof(object, next_object) == 52);

template <class record> // an object or a marker
object_location &get_object_location(record &record_with_location)
{
    return reinterpret_cast<object_location &>(record_with_location.location);
}
template <class record> const object_location &get_object_location(const record &record_with_location)
{
    return reinterpret_cast<const object_location &>(record_with_location.location);
}

extern data_array_of<object> objects;

enum object_definition_flags : uint16_t {
    object_draws_selection_box = 0x1,
    object_draws_vitality_box = 0x2,
    object_keeps_height = 0x4,
    object_ignores_collisions = 0x8, // with models and objects
};

enum effect_modifier : int16_t {
    slashing_modifier,
    kinetic_modifier,
    explosive_modifier,
    electrical_modifier,
    fire_modifier,
    paralysis_modifier,
    stone_modifier,
    gas_modifier,
    confusion_modifier,
    number_of_effect_modifiers = 16,
};

struct object_definition {
    uint16_t flags;
    int16_t gravity;                  // world units per tick and tick
    int16_t elasticity;               // 8.8
    int16_t terminal_velocity;        // the lowest that gravity leaves; the highest if both are above 0; 0: none
    int16_t vitality, vitality_range; // 8.8
    int16_t scale, scale_range;       // 8.8
    int16_t effect_modifiers[number_of_effect_modifiers]; // 8.8
    int16_t minimum_damage;
    uint8_t unused_50[14];
};
static_assert(sizeof(object_definition) == 64 && offsetof(object_definition, minimum_damage) == 48);

extern definition_group_of<object_definition> object_definitions;
const object_definition &get_default_object_definition();

struct object_placement {
    bool at_rest = false;
    uint8_t definition = 0;
    uint8_t owner_kind = owner_none;
    int16_t owner = NONE;
    int16_t scale = 256;
    object_location location{};
    int16_t collection = NONE;
    uint8_t shading_table = 0;
};

void initialize_objects();
void initialize_objects_for_new_map();
void dispose_objects();

int16_t new_object(const object_placement &placement); // NONE: full
void refresh_media_flags(int16_t index);               // of what was put somewhere without a step
void delete_object(int16_t index);
int16_t duplicate_object(int16_t index);                  // the same identifier, on the same cell
void replace_object(int16_t destination, int16_t source); // the source is gone
void attach_object(int16_t parent, int16_t child);
void remove_object_from_mesh(int16_t index);
void add_object_to_mesh(int16_t index);
void rebuild_cell_object_lists();
int16_t find_objects(const uint16_t *identifiers, int16_t *indices, int16_t count); // the number found

enum set_sequence_flags : uint16_t {
    sequence_random_frame = 1,
    sequence_random_frame_tick = 2,
    sequence_random_action_tick = 4,
    sequence_random_view = 8,
    sequence_all_random = 15,
    sequence_from_loop_frame = 16,
    sequence_restarts = 32, // even when it is the current one
};
// Speed is 8.8. Action 0: the sequence's own.
void set_object_sequence(
    int16_t index, int16_t sequence, int16_t speed = 256, int16_t action = 0, int16_t action_ticks = 0, uint16_t flags = 0);
void animate_object(int16_t index);                  // once a tick
int32_t get_object_sequence_duration(int16_t index); // ticks

enum object_move_result : uint32_t { // the index of the object hit is in the high 16 bits
    object_hit_ground = 0x1,         // or a model
    object_hit_ceiling = 0x2,
    object_hit_object = 0x4,
    object_hit_second_object = 0x8, // and stopped
    object_hit_map_edge = 0x20,
    object_hit_softly = 0x40, // without bouncing
    object_changed_cell = 0x80,
    object_entered_media = 0x100,
    object_left_media = 0x200,
};
uint32_t move_object(int16_t index); // once a tick

enum damage_object_result : uint16_t {
    damage_result_paralyses = 0x1,
    damage_result_missed = 0x2,
    damage_result_confuses = 0x4,
    damage_result_stuns = 0x8,
    damage_result_charms = 0x10,
};
const int16_t *get_effect_modifiers(const object &it); // a unit's are those of the artifact that it carries
bool damage_object(int16_t index, const damage_definition &damage, int16_t amount, int32_t chance, uint16_t *result,
    int16_t *damage_done); // true: destroyed

void play_object_sound(int16_t index, int16_t sound);

enum object_point : int16_t { object_point_location, object_point_middle };
void get_object_point(int16_t which, int16_t index, world_point3d *point);
void get_object_key_point(
    int16_t index, int16_t sequence, int16_t frame, angle facing, world_point3d *point); // frame NONE: the key frame

struct object_frame {
    int16_t sequence, frame, view;
    int16_t action;
    uint16_t action_progress;
};
void get_object_frame(object_frame *result, const world_point3d &viewer, int16_t index);
int16_t find_object_along_line(int16_t self, const world_point3d &point, angle facing, angle elevation, int32_t extra_radius);

} // namespace vask
