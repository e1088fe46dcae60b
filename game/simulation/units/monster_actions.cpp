// What each unit does each tick: it is always in exactly one action.

#include "images/collections.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/units/path.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/markers.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

constexpr int16_t stagger = 64; // ticks until the expensive work comes round to the same unit

// How long a unit is in each state, in ticks; its look changes over the last three.
constexpr int16_t held_ticks = 1590, healing_ticks = 75, stoning_ticks = 45, paralysing_ticks = 30;

std::vector<uint16_t> outside_watchers; // the identifiers of the map's unit markers that start out of play

// Speeds are 8.8 factors of a frame's duration.
int16_t draw_idle_speed() { return static_cast<int16_t>(768 + (game_random() >> 9)); }
int16_t draw_gesture_speed() { return static_cast<int16_t>(256 + (game_random() >> 8)); }

bool has_advanced_frame(const monster &it) { return get_body(it).flags & object_advanced_frame; }
bool has_finished_sequence(const monster &it) { return get_body(it).flags & object_finished_sequence; }

void stop_movement(monster &it)
{
    it.flags &= ~(monster_plans_movement | monster_keeps_going | monster_sidesteps);
    delete_path(&it.path);
}

int8_t get_ticks_per_frame(const object &body, int16_t speed)
{
    const sequence_header *data = get_sequence_data(body.collection, body.sequence);
    return data ? std::max<int8_t>(static_cast<int8_t>(speed * data->ticks_per_frame >> 8), 1) : int8_t{1};
}

struct action_entry {
    int16_t sequence = NONE; // NONE: primary idle
    int16_t speed = 256;
    uint16_t sequence_flags = 0;
    int16_t timer = 0; // 0: as it is
};

int16_t get_moving_sequence(const monster_definition &definition, int16_t sub_action)
{
    const int16_t special = sub_action == sub_action_running ? definition.sequences[sequence_running]
        : sub_action == sub_action_gliding                   ? definition.sequences[sequence_gliding]
                                                             : NONE;
    return special != NONE ? special : definition.sequences[sequence_moving];
}

action_entry enter_action(int16_t index, int16_t action, int16_t parameter)
{
    constexpr uint16_t random_start = sequence_random_frame | sequence_random_frame_tick;
    monster &it = monsters[index];
    const monster_definition &definition = *get_definition_of(it);
    const int16_t *sequences = definition.sequences;
    const int16_t current = get_body(it).sequence;
    switch (action) {
    case action_idle: return {sequences[sequence_primary_idle], draw_idle_speed(), random_start};
    case action_celebrating: it.flags |= monster_has_celebrated; return {sequences[sequence_celebration], draw_gesture_speed()};
    case action_taunting: return {sequences[sequence_taunting], draw_gesture_speed()};
    case action_moving: return {get_moving_sequence(definition, parameter), 256, random_start};
    case action_turning: return {sequences[sequence_turning], 256, random_start};
    case action_holding: return {sequences[sequence_holding_for_attack], 256, random_start};
    case action_turning_to_attack: return {get_moving_sequence(definition, parameter)};
    case action_attacking: {
        const monster_attack *attack = get_monster_attack(index, static_cast<int8_t>(parameter));
        if (!attack)
            return {};
        it.counter = attack->repetitions;
        return {choose_attack_sequence(*attack, it.aim_elevation)};
    }
    case action_blocking: return {sequences[sequence_blocking]};
    case action_picking_up: return {sequences[sequence_picking_up]};
    case action_being_healed:
        it.flags &= ~monster_healing_does_not_restore;
        if (!(definition.healing_fraction & 0xFF))
            it.flags |= monster_healing_does_not_restore;
        start_built_in_effect(index, effect_healing_begins);
        return {it.action == action_stoned ? current : sequences[sequence_flinching], 256, 0, healing_ticks};
    case action_held: return {sequences[sequence_flinching], 256, 0, held_ticks};
    case action_stoned: start_built_in_effect(index, effect_stoning_begins); return {current, 256, 0, stoning_ticks};
    case action_paralysed:
        start_built_in_effect(index, effect_paralysis_changes);
        return {sequences[sequence_flinching], 256, 0, paralysing_ticks};
    default: return {sequences[sequence_flinching]};
    }
}

void show_action(int16_t index, int16_t action, bool was_tinted)
{
    monster &it = monsters[index];
    switch (action) {
    case action_stoned:
        get_body(it).ticks_per_frame = 0;
        set_monster_tint(index, object_tint_stone, stoning_ticks);
        break;
    case action_paralysed: set_monster_tint(index, object_tint_paralysed, paralysing_ticks); break;
    case action_being_healed:
        if (was_tinted) {
            it.flags |= monster_healing_does_not_restore;
            set_monster_tint(index, 0, healing_ticks);
        }
        break;
    default: break;
    }
}

bool team_has_won(const monster &it)
{
    return it.team == game_data->winning_team && it.team != NONE &&
        get_definition_of(it)->monster_class != class_ambient_life && !(it.flags & monster_has_celebrated);
}

void add_monster_visibility(int16_t index)
{
    const monster &it = monsters[index];
    const monster_definition *definition = get_definition_of(it);
    if (it.status_flags & monster_gives_no_visibility || !definition || definition->visibility == NONE)
        return;
    const bool sees_for_local_team = is_in_play(it) && it.team == get_seeing_team_index();
    if (!sees_for_local_team && !std::ranges::binary_search(outside_watchers, it.identifier))
        return;
    const object &body = get_body(it);
    stamp_visibility(body.flags & object_is_under_media ? static_cast<int16_t>(visibility_submerged) : definition->visibility,
        static_cast<int16_t>(body.location.x >> world_one_bits), static_cast<int16_t>(body.location.y >> world_one_bits));
}

void refresh_goal(int16_t index)
{
    monster &it = monsters[index];
    update_path_goal(index);
    const world_point2d position = get_position(it);
    it.distance_to_goal = static_cast<uint16_t>(distance2d(position, it.goal));
    const bool takes_final_facing = it.path == NONE && it.facing_goal == it.final_facing; // where it stands
    if (!takes_final_facing)
        it.facing_goal = get_direction(position, it.goal);
}

void look_around(int16_t index)
{
    monster &it = monsters[index];
    get_body(it).flags &= ~object_was_chosen;
    if (team_has_won(it) && (it.action == action_idle || (it.action >= action_moving && it.action <= action_holding)))
        start_monster_celebration(index);

    if ((it.action == action_moving && !(it.flags & monster_sidesteps)) || it.action == action_holding) {
        if (it.flags & monster_has_attack_order) {
            if (get_monster_attack_distance(index))
                it.flags |= monster_plans_movement;
        } else if (it.flags & monster_fetches_object) {
            it.flags |= monster_plans_movement;
        } else {
            refresh_goal(index);
        }
    }

    constexpr uint32_t busy = monster_has_order | monster_attack_is_forced | monster_backs_away | monster_stands_ground |
        monster_special_ability_requested | monster_idles_after_attack;
    const bool is_gesturing =
        it.action == action_celebrating || it.action == action_taunting || it.action == action_turning_to_attack;
    if (!is_gesturing && !(it.flags & busy) && !(it.status_flags & monster_is_passive)) {
        const int16_t target = find_monster_target(index, search_ahead);
        if (target != NONE)
            set_monster_target(index, target, target_found_by_search | target_calls_for_help);
    }
}

void follow_orders(int16_t index)
{
    monster &it = monsters[index];
    if (it.flags & monster_plans_movement)
        plan_monster_movement(index);
    if (!(it.flags & monster_stops))
        return;
    const bool has_special_ability = it.flags & monster_special_ability_requested;
    set_monster_action(index, action_idle, 0);
    if (has_special_ability) {
        it.flags |= monster_special_ability_requested;
        fire_monster_special_ability(index);
    }
    it.flags &= ~(monster_stops | monster_takes_final_facing | monster_fetches_object);
    it.waypoint_count = 0;
}

void update_confusion(int16_t index)
{
    monster &it = monsters[index];
    if (--it.confusion_timer > 0) {
        if (it.action == action_idle)
            wander_confused_monster(index);
        return;
    }
    it.status_flags &= ~monster_is_confused;
    resume_monster(index);
    stop_local_projectile_group_around(it.object, it.effect_group);
}

void play_idle(int16_t index, monster_sequence sequence, monster_sub_action sub_action, int16_t speed)
{
    monster &it = monsters[index];
    const int16_t *sequences = get_definition_of(it)->sequences;
    it.sub_action = sub_action;
    set_object_sequence(it.object, sequences[sequence] != NONE ? sequences[sequence] : sequences[sequence_primary_idle], speed,
        0, 0, sequence_random_frame | sequence_restarts);
}

void update_idle_monster(int16_t index)
{
    monster &it = monsters[index];
    const int16_t *sequences = get_definition_of(it)->sequences;
    const bool is_primary = it.sub_action == sub_action_primary_idle;
    switch (it.sub_action) {
    case sub_action_primary_idle:
    case sub_action_secondary_idle: {
        if (!has_advanced_frame(it))
            return;
        const bool changes = game_random() < 16384;
        if (!changes || sequences[sequence_secondary_idle] == NONE)
            set_object_sequence(
                it.object, get_body(it).sequence, draw_idle_speed(), 0, 0, sequence_random_frame | sequence_restarts);
        else if (is_primary && sequences[sequence_transition_to_secondary] != NONE)
            play_idle(index, sequence_transition_to_secondary, sub_action_transition_to_secondary, 256);
        else if (!is_primary && sequences[sequence_transition_to_primary] != NONE)
            play_idle(index, sequence_transition_to_primary, sub_action_transition_to_primary, 256);
        else
            play_idle(index, is_primary ? sequence_secondary_idle : sequence_primary_idle,
                is_primary ? sub_action_secondary_idle : sub_action_primary_idle, 256);
        return;
    }
    case sub_action_transition_to_primary:
        if (has_finished_sequence(it))
            play_idle(index, sequence_primary_idle, sub_action_primary_idle, 256);
        return;
    case sub_action_transition_to_secondary:
        if (has_finished_sequence(it))
            play_idle(index, sequence_secondary_idle, sub_action_secondary_idle, 256);
        return;
    default: return;
    }
}

void update_celebrating_monster(int16_t index)
{
    monster &it = monsters[index];
    if (!has_finished_sequence(it))
        return;
    if (it.sub_action <= 1) {
        resume_monster(index);
        return;
    }
    --it.sub_action;
    set_object_sequence(
        it.object, get_body(it).sequence, draw_gesture_speed(), 0, 0, sequence_from_loop_frame | sequence_restarts);
}

void update_taunting_monster(int16_t index)
{
    monster &it = monsters[index];
    if (!has_finished_sequence(it))
        return;
    if (it.sub_action <= 1)
        resume_monster(index);
    else
        --it.sub_action;
}

void update_blocking_monster(int16_t index)
{
    if (monsters[index].sub_action-- == 0)
        resume_monster(index);
}

void update_attacking_monster(int16_t index)
{
    const uint16_t identifier = monsters[index].identifier;
    if (get_body(monsters[index]).flags & object_reached_key_frame)
        fire_monster_attack(index, static_cast<int8_t>(monsters[index].sub_action), fire_launch);

    monster *it = monsters.get(index, identifier); // a suicide attack ends the unit too
    if (!it || it->action != action_attacking || !has_finished_sequence(*it))
        return;
    const monster_attack *attack = get_monster_attack(index, static_cast<int8_t>(it->sub_action));
    const bool goes_on = attack && (it->flags & monster_has_attack_order || attack->flags & attack_is_reflexive);
    if (goes_on && !(it->flags & monster_target_changed) && --it->counter > 0)
        it->flags &= ~monster_attack_has_fired;
    else
        resume_monster(index);
}

void update_picking_up_monster(int16_t index)
{
    const monster &it = monsters[index];
    if (get_body(it).flags & object_reached_key_frame && objects.get(it.fetch_object, it.fetch_object_identifier) &&
        object_within_reach(index, it.fetch_object) && monster_pick_up_object(index, it.fetch_object) &&
        it.commanding_action != NONE)
        map_action_succeeded(find_map_action(it.commanding_action));
    if (has_finished_sequence(it))
        resume_monster(index);
}

void update_flinching_monster(int16_t index)
{
    if (has_finished_sequence(monsters[index]))
        resume_monster(index);
}

constexpr void (*action_handlers[])(int16_t monster) = {
    nullptr,
    update_idle_monster,
    update_celebrating_monster,
    update_taunting_monster,
    move_monster, // moving
    move_monster, // turning
    move_monster, // holding
    move_monster, // turning to attack
    update_attacking_monster,
    update_blocking_monster,
    update_picking_up_monster,
    update_healed_monster,
    update_held_monster,
    update_stoned_monster,
    update_paralysed_monster,
    update_flinching_monster,
};

void recharge_mana(monster &it)
{
    const monster_definition &definition = *get_definition_of(it);
    if (definition.maximum_mana && it.mana < definition.maximum_mana)
        it.mana = static_cast<int16_t>(std::min<int32_t>(it.mana + definition.mana_recharge_rate, definition.maximum_mana));
}

void update_monster(int16_t index)
{
    monster &it = monsters[index];
    const uint16_t identifier = it.identifier;
    if (it.target == NONE)
        it.flags &= ~monster_attacks_target;
    animate_object(it.object);

    if (it.action < action_attacking)
        follow_orders(index);
    if (!monsters.get(index, identifier)) // an order fulfilled may have taken it from the map
        return;
    const bool has_no_timer =
        it.action == action_turning_to_attack || it.action == action_attacking || it.action == action_picking_up;
    if (!has_no_timer && it.action_timer >= 0)
        --it.action_timer;
    if (it.status_flags & monster_is_confused)
        update_confusion(index);

    action_handlers[it.action](index);
    if (!monsters.get(index, identifier)) // its own action may have ended it
        return;
    recharge_mana(it);
}

} // namespace

void update_monsters()
{
    for (int16_t index = game_data->game_time % stagger; index < monsters.high_water_count; index += stagger) {
        if (index == 0)
            swap_visibility_buffers();
        const monster *it = monsters.get(index);
        if (!it)
            continue;
        add_monster_visibility(index);
        if (is_in_play(*it))
            look_around(index);
    }
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        const monster *it = monsters.get(index);
        if (it && is_in_play(*it))
            update_monster(index);
    }
}

void update_all_monster_visibility()
{
    outside_watchers.clear();
    for (const marker_data &marker : get_marker_list())
        if (marker.type == marker_unit && marker.flags & unit_marker_is_taken_out)
            outside_watchers.push_back(marker.identifier);
    std::ranges::sort(outside_watchers);

    initialize_visibility_for_new_map();
    for (int32_t pass = 0; pass < 2; ++pass) {
        swap_visibility_buffers();
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (monsters.get(index))
                add_monster_visibility(index);
    }
}

void set_monster_action(int16_t index, int16_t action, int16_t parameter)
{
    monster &it = monsters[index];
    object &body = get_body(it);
    const bool holds_its_place = it.flags & monster_never_moves && !(it.flags & monster_sidestep_is_new) &&
        get_definition_of(it)->monster_class != class_missile;
    if (holds_its_place && action == action_moving)
        action = it.flags & monster_attacks_target ? action_holding : action_idle;
    if (body.flags & object_is_pausing) {
        if (action == action_moving)
            return;
        body.flags &= ~object_is_pausing;
    }

    const bool was_tinted = body.tint != 0;
    const action_entry entry = enter_action(index, action, parameter);
    if (!monsters.get(index)) // the action's effect ended it
        return;
    const bool ends_orders = action <= action_taunting || it.flags & monster_idles_after_attack;
    if (ends_orders || action == action_attacking) {
        stop_movement(it);
        if (ends_orders || !is_on_patrol(it))
            it.waypoint_count = 0;
    }
    if (ends_orders)
        forget_monster_target(it);
    it.flags &= ~monster_sidesteps;

    it.action = static_cast<uint8_t>(action);
    it.sub_action = action == action_idle ? static_cast<uint8_t>(sub_action_primary_idle) : static_cast<uint8_t>(parameter);
    if (entry.timer)
        it.action_timer = entry.timer;
    body.velocity = {};
    const int16_t idle = get_definition_of(it)->sequences[sequence_primary_idle];
    const int16_t sequence = entry.sequence != NONE ? entry.sequence : idle;
    if (sequence != NONE) {
        set_object_sequence(it.object, sequence, entry.speed, 0, 0, entry.sequence_flags);
        if (body.ticks_per_frame == 0 && action != action_being_healed) // it was stone, and lives again
            body.ticks_per_frame = get_ticks_per_frame(body, entry.speed);
        if (!is_in_play(it)) // an order or a last victim can still reach it
            body.flags |= object_is_hidden;
    }
    auto_camera_consider_object(it.object);

    if (get_definition_of(it)->flags & monster_is_not_solid) {
        body.flags |= object_is_solid;
        if (action == action_moving || action == action_turning)
            body.flags &= ~object_is_solid;
    }
    show_action(index, action, was_tinted);
}

void resume_monster(int16_t index)
{
    monster &it = monsters[index];
    const bool is_under_way = it.action == action_moving || it.action == action_turning;
    constexpr uint32_t turn_order = monster_has_order | monster_plans_movement | monster_takes_final_facing;
    const bool has_way_left = it.waypoint_count >= 1 && it.waypoint_count > it.waypoint_index;
    auto move = [&](bool plans) {
        if (plans)
            it.flags = (it.flags | monster_plans_movement) & ~monster_keeps_going;
        const bool runs = it.action == action_turning && it.status_flags & monster_runs;
        set_monster_action(index, action_moving, it.action == action_moving ? it.sub_action : runs ? sub_action_running : 0);
    };

    if (it.flags & monster_idles_after_attack) {
        it.waypoint_count = 0;
        it.flags &= ~(monster_idles_after_attack | monster_attacks_target | monster_has_attack_order);
        set_monster_action(index, action_idle, 0);
    } else if (team_has_won(it)) {
        set_monster_action(index, action_celebrating, 0);
    } else if (it.flags & monster_fetches_object) {
        move(false);
    } else if (it.flags & monster_has_attack_order) {
        if (it.flags & monster_backs_away)
            move(!is_under_way);
        else
            set_monster_action(index, action_holding, 0);
    } else if (has_way_left || (it.flags & turn_order) == turn_order) {
        move(!is_under_way);
    } else {
        const int16_t target = find_monster_target(index, search_for_friends_fights);
        if (target != NONE && set_monster_target(index, target, target_calls_for_help))
            move(true);
        else
            set_monster_action(index, action_idle, 0);
    }
}

void set_monster_idle(int16_t index, int16_t sub_action) { set_monster_action(index, action_moving, sub_action); }

void start_monster_taunt(int16_t index)
{
    const uint8_t action = monsters[index].action;
    if (action < action_being_healed || action > action_paralysed)
        set_monster_action(index, action_taunting, static_cast<int16_t>(3 + game_random_below(3)));
}

void start_monster_celebration(int16_t index)
{
    const uint8_t action = monsters[index].action;
    if (action < action_being_healed || action > action_paralysed)
        set_monster_action(index, action_celebrating, static_cast<int16_t>(30 + game_random_below(20)));
}

} // namespace vask
