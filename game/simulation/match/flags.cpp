#include "simulation/match/flags.h"

#include "cseries/errors.h"
#include "images/collections.h"
#include "simulation/combat/projectiles.h"
#include "simulation/match/game_data.h"
#include "simulation/match/scoring.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/scenery.h"

#include <algorithm>
#include <bit>

namespace vask {

data_array_of<flag> flags{"flag", 32};

namespace {

constexpr uint32_t marker_marks_flag = 0x1, marker_returns_flag = 0x2;
constexpr int32_t flag_radius = 5 * world_one, stampede_radius = 4 * world_one;
constexpr uint32_t long_held_time = 180;
constexpr int16_t vanishing_ticks = 30;

struct goal {
    bool is_set;
    world_point2d from, to;
};

struct {
    int16_t neutral_flag_count;
    uint32_t flag_teams; // one bit a team
    int16_t neutral_shading_table = NONE;
    int16_t team_shading_tables[maximum_teams];
    goal goals[maximum_teams];
} state;

int32_t get_flag_radius() { return game_data->net_game_type == scoring_stampede ? stampede_radius : flag_radius; }
uint32_t get_team_bit(int32_t team_index) { return 1u << team_index; }
int16_t get_index(const flag &it) { return static_cast<int16_t>(&it - &flags[0]); }

// The first flag's collection serves them all.
void make_team_colors(const scenery_definition &definition)
{
    const collection_reference_definition &reference = *collection_reference_definitions.get(definition.collection_reference);
    state.neutral_shading_table = reference.shading_tables[0];
    for (int16_t index = 0; index < teams.high_water_count; ++index) {
        int16_t table = NONE;
        if (const player *captain = players.get(teams[index].captain))
            table = add_player_color_shading_table(reference.collection, reference.hue_values[0],
                captain->appearance.primary_color, captain->appearance.secondary_color, shading_table_tinted);
        state.team_shading_tables[index] = table == NONE ? state.neutral_shading_table : table;
    }
}

void set_flag_holder(flag &it, int16_t team_index)
{
    it.held_time = 0;
    it.holder = team_index;
    if (team_index != NONE)
        it.last_holder = team_index;
    const int16_t table = team_index == NONE ? state.neutral_shading_table : state.team_shading_tables[team_index];
    objects[it.object].shading_table = static_cast<uint8_t>(table);
}

void note_flag_taken(int16_t team_index)
{
    if (team_index != NONE)
        teams[team_index].time_of_last_flag = static_cast<uint32_t>(game_data->game_time);
}

void take_object(const flag &it)
{
    objects[it.object].owner_kind = owner_flag;
    objects[it.object].owner = get_index(it);
}

// A ball can burst or fly off the map, and its object's slot go to a stranger.
bool has_its_object(const flag &it)
{
    const object *body = objects.get(it.object);
    if (!body)
        return false;
    if (body->owner_kind == owner_flag)
        return body->owner == get_index(it);
    return body->flags & object_is_movable_flag &&
        (body->owner_kind == owner_projectile || body->owner_kind == owner_resting_projectile);
}

// The new one is often in the same slot. It counts once, or no team could ever hold them all.
void place_flag_again(flag &it)
{
    marker_data *marker = it.marker;
    state.neutral_flag_count -= it.owner_team == NONE;
    delete_datum(flags, get_index(it));
    new_scenery_from_marker(marker);
}

void remove_flag(flag &it)
{
    if (objects[it.object].owner_kind == owner_projectile)
        delete_datum(projectiles, objects[it.object].owner);
    if (new_expiring_object(object_fades, it.object, 0, vanishing_ticks) == NONE)
        delete_object(it.object);
    place_flag_again(it);
}

void bring_home_key_unit(const flag &it, const monster &unit)
{
    if (!(unit.status_flags & monster_is_key_unit) || !is_in_play(unit) || (it.holder != NONE && it.holder != unit.team))
        return;
    if (!find_marker(marker_unit, unit.identifier)) // who was charmed or went berserk has none, and would score again and again
        return;
    teleport_out_monster(unit.identifier, transition_with_light);
    record_unit_statistics(unit.unit_definition, -1, 0);
    add_team_points(unit.team, 1);
}

const monster *get_flag_taker(const object &body)
{
    if (body.owner_kind != owner_monster || body.flags & (object_is_hidden | object_is_under_media))
        return nullptr;
    const monster &unit = monsters[body.owner];
    return takes_part_in_battle(*get_definition_of(unit)) && teams.get(unit.team) ? &unit : nullptr;
}

// The one team that is near, the holder when none is, NONE when several are.
int16_t find_team_near_flag(const flag &it, uint32_t mode, uint32_t &teams_near)
{
    const int32_t radius = get_flag_radius();
    const world_point3d center = objects[it.object].location;
    const int32_t left = std::max((center.x - radius) >> world_one_bits, 0),
                  right = std::min((center.x + radius) >> world_one_bits, loaded_mesh.columns - 1),
                  top = std::max((center.y - radius) >> world_one_bits, 0),
                  bottom = std::min((center.y + radius) >> world_one_bits, loaded_mesh.rows - 1);
    teams_near = 0;
    for (int32_t y = top; y <= bottom; ++y)
        for (int32_t x = left; x <= right; ++x)
            for (int16_t index = get_mesh_cell(x, y)->first_object; index != NONE; index = objects[index].next_object) {
                const monster *unit = get_flag_taker(objects[index]);
                if (!unit)
                    continue;
                if (distance2d(center, objects[index].location) < radius)
                    teams_near |= get_team_bit(unit->team);
                if (mode & flags_score_goals)
                    bring_home_key_unit(it, *unit);
            }
    if (!teams_near)
        return it.holder;
    return std::has_single_bit(teams_near) ? static_cast<int16_t>(std::countr_zero(teams_near)) : NONE;
}

// One flag's part of an evaluation.
struct flag_turn {
    flag &it;
    uint32_t mode;
    uint32_t teams_near = 0;
    int16_t near = NONE;
    int16_t announcement = NONE;
    bool is_complete = true;

    void announce(int16_t of_flag)
    {
        announcement = static_cast<int16_t>(of_flag + (it.is_movable ? announcement_ball_taken - announcement_flag_taken : 0));
    }

    void change_hands()
    {
        if (it.flags & flag_returns_when_touched) {
            if (it.is_movable && near != NONE)
                remove_flag(it);
            return;
        }
        if (near == NONE)
            announce(announcement_flag_contested);
        else if (near != it.last_holder)
            announce(it.last_holder != NONE && it.last_holder == get_local_team_index() ? announcement_flag_lost
                                                                                        : announcement_flag_taken);
        set_flag_holder(it, near);
        note_flag_taken(near);
    }

    void hold(int16_t (&counts)[maximum_teams])
    {
        if (mode & flags_return_to_holder && near == NONE && !teams_near)
            near = it.last_holder;
        if (near == NONE && (mode & flags_need_holder || teams_near))
            is_complete = false;
        for (int16_t index = 0; index < maximum_teams; ++index)
            if (index == near || (mode & flags_are_shared && teams_near & get_team_bit(index)))
                ++counts[index];
        if (near != it.holder)
            change_hands();
        if (mode & flags_must_be_held_long && it.held_time < long_held_time)
            is_complete = false;
    }

    // A fight over a flag that can't change who wins must not put off the end.
    static bool could_take_the_lead(int16_t team_index)
    {
        int32_t most_of_others = 0;
        for (int16_t index = 0; index < teams.high_water_count; ++index)
            if (index != team_index && !team_has_left(index)) {
                const bool is_destroyed = teams[index].flags & team_is_out_of_the_game; // and behind whoever has as many
                most_of_others = std::max(most_of_others, teams[index].captured_count - is_destroyed);
            }
        return teams[team_index].captured_count == most_of_others;
    }

    void capture()
    {
        const uint32_t owner = get_team_bit(it.owner_team);
        if (near != NONE && teams[near].captured_flag_teams & owner) {
            near = NONE;
        } else if (near != NONE) {
            ++teams[near].captured_count;
            teams[near].captured_flag_teams |= owner;
            announce(announcement_flag_taken);
        }
        if (near != it.holder) {
            note_flag_taken(near);
            set_flag_holder(it, near);
        }
        for (int16_t index = 0; index < teams.high_water_count; ++index)
            if (teams_near & get_team_bit(index) && !(teams[index].captured_flag_teams & owner) && could_take_the_lead(index))
                is_complete = false;
    }

    static bool is_behind(const goal &line, const world_point3d &point)
    {
        const auto cells = [](int32_t to, int32_t from) -> int64_t {
            return static_cast<int32_t>(int64_t{to} - from) >> world_one_bits;
        };
        return static_cast<int32_t>(cells(point.y, line.from.y) * cells(line.to.x, line.from.x) -
                   cells(point.x, line.from.x) * cells(line.to.y, line.from.y)) < 0;
    }

    void score_goal()
    {
        if (!it.identifier || !it.is_movable)
            return;
        for (int16_t index = 0; index < maximum_teams && it.holder != NONE; ++index) {
            const goal &line = state.goals[index];
            if (index == it.holder || !line.is_set || !is_behind(line, objects[it.object].location))
                continue;
            add_team_points(it.holder, 1);
            note_flag_taken(it.holder);
            announcement = it.holder == get_local_team_index() ? announcement_own_team_scored : announcement_other_team_scored;
            return remove_flag(it);
        }
        if (lies_out_of_reach())
            remove_flag(it);
    }

    // Where nobody can walk nobody could kick it on.
    bool lies_out_of_reach() const
    {
        const object &body = objects[it.object];
        return body.owner_kind == owner_flag &&
            cell_has_terrain_of(*get_cell_at_point(body.location.x, body.location.y),
                1u << terrain_walking_impassable | 1u << terrain_flying_impassable);
    }
};

} // namespace

void initialize_flags() { allocate_data_array(flags); }

void initialize_flags_for_new_map()
{
    initialize_data_array(flags);
    state = {};
}

void dispose_flags_map() { dispose_data_array(flags); }

bool new_flag(marker_data *marker, int16_t owner_team)
{
    if (owner_team < NONE || owner_team >= maximum_teams) {
        log_message(__FILE__, __LINE__, "a flag has the number %d, and is left out", owner_team);
        return false;
    }
    const marker_palette_entry &entry = *get_marker_palette_entry(marker_scenery, marker->palette_index);
    if (const team *home = teams.get(entry.team); entry.team != NONE && (!home || !home->player_count))
        return false;
    object *body = objects.get(marker->instance);
    const int16_t index = body ? new_datum(flags) : NONE;
    if (index == NONE)
        return true;
    if (state.neutral_shading_table == NONE)
        make_team_colors(*scenery_definitions.get(entry.definition));
    if (owner_team == NONE)
        ++state.neutral_flag_count;
    else
        state.flag_teams |= get_team_bit(owner_team);

    flag &it = flags[index];
    it.is_movable = body->owner_kind == owner_resting_projectile;
    it.projectile_definition = it.is_movable ? body->owner : NONE;
    if (it.is_movable)
        body->flags |= object_is_movable_flag | object_is_blasted_first;
    if (marker->flags & marker_returns_flag)
        it.flags |= flag_returns_when_touched;
    if (marker->flags & marker_marks_flag)
        it.flags |= flag_is_marked;
    it.object = marker->instance;
    it.marker = marker;
    it.owner_team = owner_team;
    it.home_team = entry.team;
    it.last_holder = NONE;
    set_flag_holder(it, it.home_team);
    take_object(it);
    return true;
}

void set_team_goal_rectangle(int16_t team_index, int16_t point_count, const world_point2d *points)
{
    if (team_index >= 0 && team_index < maximum_teams && point_count >= 2)
        state.goals[team_index] = {true, points[0], points[1]};
}

int16_t get_flag_team_count() { return static_cast<int16_t>(std::popcount(state.flag_teams)); }
int16_t get_neutral_flag_count() { return state.neutral_flag_count; }

bool is_near_flag(const world_point3d &point)
{
    for (int16_t index = 0; index < flags.high_water_count; ++index)
        if (const flag *it = flags.get(index);
            it && has_its_object(*it) && distance2d(point, objects[it->object].location) < get_flag_radius())
            return true;
    return false;
}

bool evaluate_flags(int16_t (&counts)[maximum_teams], uint32_t mode, int32_t ticks)
{
    std::ranges::fill(counts, 0);
    bool are_complete = true;
    for (int16_t index = 0; index < flags.high_water_count; ++index) {
        if (flag *lost = flags.get(index); lost && !has_its_object(*lost))
            place_flag_again(*lost);
        flag *it = flags.get(index);
        if (!it)
            continue;
        flag_turn turn{*it, mode};
        turn.near = find_team_near_flag(*it, mode, turn.teams_near);
        it->held_time += static_cast<uint32_t>(ticks);
        if (it->owner_team == NONE)
            turn.hold(counts);
        else
            turn.capture();
        if (mode & flags_score_goals)
            turn.score_goal();
        if (turn.announcement != NONE)
            queue_announcement(turn.announcement);
        are_complete &= turn.is_complete;
    }
    return are_complete;
}

void damage_movable_flag(const damage_definition &definition, damage_context &context, int16_t flag_index)
{
    const flag *it = flags.get(flag_index);
    if (!it || !it->is_movable)
        return;
    objects[it->object].owner_kind = owner_resting_projectile;
    objects[it->object].owner = it->projectile_definition;
    damage_loose_object(definition, context, it->object);
    if (has_its_object(*it) && objects[it->object].owner_kind == owner_resting_projectile) // nothing moved it
        take_object(*it);
}

bool push_movable_flag(int16_t monster_index, int16_t object_index, int16_t push)
{
    const int16_t index = objects[object_index].owner;
    if (const flag *it = flags.get(index); !it || !it->is_movable)
        return false;
    const object &pusher = get_body(monsters[monster_index]);
    damage_context context{.centre = pusher.location, .velocity = pusher.velocity, .push = push};
    damage_movable_flag({.type = damage_kinetic}, context, index);
    return true;
}

void flag_came_to_rest(int16_t object_index)
{
    for (int16_t index = 0; index < flags.high_water_count; ++index)
        if (const flag *it = flags.get(index); it && it->object == object_index) {
            take_object(*it);
            objects[object_index].flags |= object_is_solid;
            return;
        }
}

} // namespace vask
