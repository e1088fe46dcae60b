#include "simulation/units/unit_commands.h"

#include "cseries/sorting.h"
#include "cseries/text.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/match/alliances.h"
#include "simulation/match/commands.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/match/scoring.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/units/unit_trading.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstring>

namespace vask {

// Layouts of the payloads, as both builders and executors use them.
const int16_t command_codes_2[] = {_begin_bs_array, 1, _2byte, _end_bs_array};
const int16_t command_codes_2_2[] = {_begin_bs_array, 1, _2byte, _2byte, _end_bs_array};
const int16_t command_codes_synchronization[] = {_begin_bs_array, 1, _2byte, 2, _4byte, _4byte, _end_bs_array};
const int16_t command_codes_movement[] = {_begin_bs_array, 1, _2byte, _2byte, _2byte, 2, _end_bs_array};
const int16_t command_codes_attack_location[] = {_begin_bs_array, 1, _2byte, 2, _4byte, _4byte, _4byte, _end_bs_array};
const int16_t command_codes_pick_up[] = {_begin_bs_array, 1, _2byte, 2, _2byte, _2byte, _end_bs_array};
const int16_t command_codes_rotation[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _4byte, _end_bs_array};
const int16_t command_codes_alliance[] = {_begin_bs_array, 1, _2byte, 2, _2byte, _2byte, _end_bs_array};
const int16_t command_codes_point[] = {_begin_bs_array, 1, _4byte, _4byte, _end_bs_array};
const int16_t command_codes_raw_2[] = {_begin_bs_array, 1, 2, _end_bs_array};

namespace {

constexpr int32_t farthest_common_target = 60 * world_one; // towards larger x and y
constexpr uint16_t number_of_selection_groups = 16;

bool command_log_is_on = false;

template <class record, int32_t capacity> struct short_list {
    record values[capacity];
    int16_t count = 0;
};
using unit_list = short_list<int16_t, maximum_commanded_monsters>;

// False when it is longer than the list holds, or than the command.
template <class record, int32_t capacity>
bool read_list(command_reader &reader, short_list<record, capacity> &list, const int16_t *codes)
{
    uint16_t count;
    const void *elements = read_command_array(reader, count, sizeof(record), codes);
    if (!elements || count > capacity)
        return false;
    std::memcpy(list.values, elements, count * sizeof(record));
    list.count = static_cast<int16_t>(count);
    return true;
}

// Units travel as identifiers; those that are gone drop out.
bool read_units(command_reader &reader, unit_list &units)
{
    if (!read_list(reader, units, command_codes_2))
        return false;
    uint16_t identifiers[maximum_commanded_monsters];
    std::memcpy(identifiers, units.values, sizeof(identifiers));
    units.count = find_monsters_by_identifier(identifiers, units.values, units.count);
    return true;
}

int16_t get_sender(const command_header &command)
{
    return command.player == command_without_player ? NONE : static_cast<int16_t>(command.player);
}

bool is_itself(const monster &it) { return !(it.status_flags & (monster_is_confused | monster_is_berserk)); }
bool hears_players(const monster &it) { return !(it.flags & monster_cannot_be_commanded) && it.action != action_paralysed; }

void filter_commanded_monsters(const command_header &command, unit_list &units, int16_t issuer)
{
    const int16_t sender = get_sender(command);
    const player *commander = players.get(sender);
    const team *commander_team = commander ? teams.get(commander->team) : nullptr;
    const int16_t led_team = commander_team && commander_team->captain == sender ? commander->team : NONE;

    int16_t kept = 0;
    for (int16_t i = 0; i < units.count; ++i) {
        monster &it = monsters[units.values[i]];
        bool obeys = is_itself(it);
        if (issuer == issued_by_player) {
            const bool is_led = sender != NONE && (it.player == sender || (led_team != NONE && it.team == led_team));
            if (is_led && hears_players(it))
                it.flags |= monster_is_ordered_by_player;
            else
                obeys = false;
        }
        it.commanding_action = issuer;
        if (obeys)
            units.values[kept++] = units.values[i];
    }
    units.count = kept;
}

void log_monster_command(const command_header &command, const unit_list &units, const char *name)
{
    if (!command_log_is_on || !game_is_replay())
        return;
    const bool is_watched = std::any_of(units.values, units.values + units.count, unit_is_selected);
    if (is_watched)
        add_screen_message(false, "%04x #%d #%d #%02d %s", command.time, command.player, command.type, command.size, name);
}

// Reads what every unit order begins with, and keeps the units that obey.
template <class payload_record>
bool read_order(
    command_reader &reader, command_header &command, payload_record &payload, const int16_t *codes, unit_list &units)
{
    start_reading_command(reader, &command);
    return read_command_data(reader, payload, codes) && read_units(reader, units);
}

void take_order(const command_header &command, unit_list &units, int16_t issuer, const char *name)
{
    filter_commanded_monsters(command, units, issuer);
    log_monster_command(command, units, name);
}

// The nearest that is still to be had; of equally near ones the first. NONE: none is left.
template <class test> int16_t find_nearest_unit(const unit_list &units, const world_point2d &point, test is_free)
{
    int16_t nearest = NONE;
    int64_t shortest = 0;
    for (int16_t i = 0; i < units.count; ++i) {
        if (!is_free(i))
            continue;
        const int64_t distance = squared_distance2d(get_position(monsters[units.values[i]]), point);
        if (nearest == NONE || distance < shortest) {
            nearest = i;
            shortest = distance;
        }
    }
    return nearest;
}

void check_synchronization_command(command_header &command, int16_t)
{
    synchronization_payload sample;
    command_reader reader;
    start_reading_command(reader, &command);
    if (read_command_data(reader, sample, command_codes_synchronization) && sample.game_time == game_data->sync_game_time &&
        sample.random_seed != game_data->sync_random_seed)
        mark_game_out_of_sync("the random seed of tick %d was 0x%08X here, and 0x%08X there", sample.game_time,
            game_data->sync_random_seed, sample.random_seed);
}

void execute_monster_order(command_header &command, int16_t issuer)
{
    constexpr const char *names[] = {"stop", "scatter", "retreat", "special ability", "stand ground", "taunt", "celebrate"};
    command_reader reader;
    monster_order_payload payload;
    unit_list units;
    if (!read_order(reader, command, payload, command_codes_2_2, units) || payload.order > order_celebrate)
        return;
    take_order(command, units, issuer, names[payload.order]);
    switch (payload.order) {
    case order_stop:
    case order_special_ability:
    case order_stand_ground:
        set_monster_order_flags(units.count, units.values, payload.order == order_stop, payload.order == order_stand_ground,
            payload.order == order_special_ability);
        break;
    case order_scatter: scatter_monsters(units.count, units.values); break;
    case order_retreat: retreat_monsters(units.count, units.values); break;
    default:
        for (int16_t i = 0; i < units.count; ++i)
            payload.order == order_taunt ? start_monster_taunt(units.values[i]) : start_monster_celebration(units.values[i]);
    }
}

bool monsters_keep_formation_slots(const unit_list &units, const angle *facings)
{
    int32_t turn = 0;
    for (int16_t i = 0; i < units.count; ++i) {
        const monster &it = monsters[units.values[i]];
        if (it.formation_identifier != monsters[units.values[0]].formation_identifier || it.formation_slot < 0 ||
            it.formation_slot >= units.count)
            return false;
        turn += angle_difference(it.formation_facing, facings[i]) / units.count;
        if (turn > quarter_circle)
            return false;
    }
    return true;
}

// Each place of a formation takes the unit nearest to it: the outermost places first, or in a single
// row the innermost.
void assign_formation_slots(
    const unit_list &units, int16_t sender, int16_t formation_type, const world_point2d *points, const angle *facings)
{
    world_point2d center;
    get_monsters_center(units.count, units.values, &center);
    const bool fits = formation_fits_in_one_row(sender, formation_type, units.count);
    struct slot {
        int16_t index;
        int64_t key;
    } slots[maximum_commanded_monsters];
    for (int16_t i = 0; i < units.count; ++i) {
        const int64_t distance = squared_distance2d(points[i], center);
        slots[i] = {i, fits ? -distance : distance};
    }
    heapsort(slots, units.count, [](const slot &a, const slot &b) { return a.key > b.key ? -1 : a.key < b.key; });

    bool is_taken[maximum_commanded_monsters] = {};
    for (int16_t i = 0; i < units.count; ++i) {
        const int16_t nearest = find_nearest_unit(units, points[slots[i].index], [&](int16_t unit) { return !is_taken[unit]; });
        is_taken[nearest] = true;
        monsters[units.values[nearest]].formation_slot = slots[i].index;
    }
    const uint16_t identifier = new_formation_identifier();
    for (int16_t i = 0; i < units.count; ++i) {
        monsters[units.values[i]].formation_identifier = identifier;
        monsters[units.values[i]].formation_facing = facings[i];
    }
}

// A turn on the spot would end nothing: no march, no fight.
bool is_at_rest(const monster &it)
{
    const bool is_walking = it.action == action_moving && static_cast<int16_t>(it.distance_to_goal) > 0;
    return !is_walking && it.action != action_picking_up && !it.waypoint_count &&
        !(it.flags & (monster_has_attack_order | monster_attacks_target | monster_fetches_object));
}

void execute_movement_command(command_header &command, int16_t issuer)
{
    command_reader reader;
    movement_payload payload;
    unit_list units;
    short_list<world_point2d, maximum_waypoints> waypoints;
    if (!read_order(reader, command, payload, command_codes_movement, units) ||
        !read_list(reader, waypoints, command_codes_point))
        return;
    const bool comes_back = payload.options & movement_comes_back;
    const bool turns = payload.options & movement_has_facing;
    if (waypoints.count < 1 && !comes_back && !turns && issuer == issued_by_player)
        return;
    take_order(command, units, issuer, "movement");
    if (!units.count)
        return;
    if (game_is_replay() && issuer == issued_by_player && payload.options & movement_takes_formation)
        for (int16_t i = 0; i < units.count; ++i) // the player's choice, which a restored game has from here alone
            set_unit_formation(units.values[i], static_cast<int16_t>(payload.formation_type));

    if (comes_back) {
        waypoints.count = std::min<int16_t>(waypoints.count + 1, maximum_waypoints);
        get_monsters_center(units.count, units.values, &waypoints.values[waypoints.count - 1]);
    }
    world_point2d points[maximum_waypoints][maximum_commanded_monsters];
    angle facings[maximum_commanded_monsters];
    const int16_t sender = get_sender(command);
    layout_movement_targets(payload, sender, units.values, units.count, waypoints.values, waypoints.count, points, facings);

    int16_t unit_in_slot[maximum_commanded_monsters];
    std::copy(units.values, units.values + units.count, unit_in_slot);
    if (payload.options & movement_takes_formation && waypoints.count) {
        if (!monsters_keep_formation_slots(units, facings))
            assign_formation_slots(units, sender, static_cast<int16_t>(payload.formation_type), points[0], facings);
        for (int16_t i = 0; i < units.count; ++i)
            unit_in_slot[monsters[units.values[i]].formation_slot] = units.values[i];
    }
    const bool only_turns = !waypoints.count && issuer == issued_by_player;
    for (int16_t slot = 0; slot < units.count; ++slot) {
        monster &it = monsters[unit_in_slot[slot]];
        if (only_turns && !is_at_rest(it))
            continue;
        const uint32_t guard = only_turns ? it.flags & (monster_never_moves | monster_stands_ground) : 0;
        world_point2d way[maximum_waypoints];
        for (int16_t i = 0; i < waypoints.count; ++i)
            way[i] = points[i][slot];
        set_monster_movement(unit_in_slot[slot], waypoints.count, way, payload.options, facings[slot]);
        it.flags |= guard;
    }
}

bool has_target_order(int16_t monster) { return monsters[monster].flags & (monster_attacks_target | monster_attacks_location); }

void concentrate_attack(const unit_list &attackers, const unit_list &targets, uint16_t options)
{
    world_point2d center;
    get_monsters_center(attackers.count, attackers.values, &center);
    const int16_t nearest = find_nearest_unit(targets, center, [&](int16_t i) {
        const world_point2d position = get_position(monsters[targets.values[i]]);
        return position.x - center.x < farthest_common_target && position.y - center.y < farthest_common_target;
    });
    for (int16_t i = 0; i < attackers.count; ++i)
        if (!(options & attack_keeps_orders) || !has_target_order(attackers.values[i]))
            set_monster_attack_target(
                attackers.values[i], static_cast<uint8_t>(options), nearest == NONE ? NONE : targets.values[nearest]);
}

void spread_attack(const unit_list &attackers, unit_list &targets, uint16_t options)
{
    world_point2d center;
    get_monsters_center(attackers.count, attackers.values, &center);
    heapsort(targets.values, targets.count, [&center](int16_t a, int16_t b) {
        const int64_t distance_a = squared_distance2d(get_position(monsters[a]), center),
                      distance_b = squared_distance2d(get_position(monsters[b]), center);
        return distance_a > distance_b ? -1 : distance_a < distance_b;
    });

    bool is_taken[maximum_commanded_monsters] = {};
    int16_t free_count = attackers.count;
    for (int16_t i = 0; i < attackers.count; ++i)
        if (options & attack_keeps_orders && has_target_order(attackers.values[i])) {
            is_taken[i] = true;
            --free_count;
        }
    while (free_count > 0)
        for (int16_t target = std::max<int16_t>(0, targets.count - free_count); target < targets.count && free_count > 0;
             ++target) {
            const int16_t nearest = find_nearest_unit(
                attackers, get_position(monsters[targets.values[target]]), [&](int16_t unit) { return !is_taken[unit]; });
            is_taken[nearest] = true;
            --free_count;
            set_monster_attack_target(attackers.values[nearest], static_cast<uint8_t>(options), targets.values[target]);
        }
}

void execute_attack_command(command_header &command, int16_t issuer)
{
    command_reader reader;
    attack_payload payload;
    unit_list attackers, targets;
    if (!read_order(reader, command, payload, command_codes_2, attackers) || !read_units(reader, targets))
        return;
    take_order(command, attackers, issuer, "attack");
    if (!attackers.count || !targets.count)
        return;
    if (payload.options & attack_concentrates)
        concentrate_attack(attackers, targets, payload.options);
    else
        spread_attack(attackers, targets, payload.options);
}

template <class payload_record> bool any_payload(const payload_record &) { return true; }

// An order whose payload is the same for each unit.
template <class payload_record, const int16_t *codes, class test, class action>
void execute_for_each(command_header &command, int16_t issuer, const char *name, test is_sound, action act)
{
    command_reader reader;
    payload_record payload;
    unit_list units;
    if (!read_order(reader, command, payload, codes, units) || !is_sound(payload))
        return;
    take_order(command, units, issuer, name);
    for (int16_t i = 0; i < units.count; ++i)
        act(units.values[i], payload);
}

void execute_attack_location_command(command_header &command, int16_t issuer)
{
    execute_for_each<attack_location_payload, command_codes_attack_location>(
        command, issuer, "attack location",
        [](const attack_location_payload &payload) { return point_is_on_mesh(payload.location.x, payload.location.y); },
        [](int16_t unit, const attack_location_payload &payload) {
            set_monster_attack_location(unit, payload.location, payload.options);
        });
}

void execute_pick_up_command(command_header &command, int16_t issuer)
{
    execute_for_each<pick_up_payload, command_codes_pick_up>(
        command, issuer, "pick up", any_payload<pick_up_payload>, [](int16_t unit, const pick_up_payload &payload) {
            if (monster_may_take_object(unit, payload.object, payload.object_identifier))
                set_monster_fetch_object(unit, payload.object, payload.object_identifier);
        });
}

void execute_rename_command(command_header &command, int16_t issuer)
{
    command_reader reader;
    rename_payload payload;
    unit_list units;
    if (!read_order(reader, command, payload, command_codes_2, units))
        return;
    char name[sizeof(monster::own_name)];
    copy_text(name, read_command_string(reader, sizeof(name) - 1));
    if (reader.is_damaged)
        return;
    take_order(command, units, issuer, "rename");
    for (int16_t i = 0; i < units.count; ++i)
        set_monster_own_name(units.values[i], name);
}

void execute_rotation_command(command_header &command, int16_t issuer)
{
    execute_for_each<rotation_payload, command_codes_rotation>(
        command, issuer, "rotation", any_payload<rotation_payload>, [](int16_t unit, const rotation_payload &payload) {
            monster &it = monsters[unit];
            const bool is_on_its_way = it.waypoint_count > 0;
            const world_point2d reference = is_on_its_way ? get_current_waypoint(it) : get_position(it);
            const angle facing = static_cast<angle>((is_on_its_way ? it.final_facing : get_body(it).facing) + payload.rotation);
            it.formation_facing = facing;
            const int32_t distance = distance2d(payload.pivot, reference);
            const angle direction = static_cast<angle>(get_direction(payload.pivot, reference) + payload.rotation);
            const world_point2d goal{wrap_add(payload.pivot.x, cosine_of(direction) * distance / trig_one),
                wrap_add(payload.pivot.y, sine_of(direction) * distance / trig_one)};
            set_monster_movement(unit, 1, &goal, payload.options | movement_has_facing, facing);
        });
}

void execute_player_quit_command(command_header &command, int16_t)
{
    const int16_t leaver = get_sender(command);
    player *it = players.get(leaver);
    team *own_team = it ? teams.get(it->team) : nullptr;
    if (!own_team)
        return;
    int16_t heir = own_team->captain != leaver ? own_team->captain : NONE;
    for (int16_t index = 0; index < players.high_water_count && heir == NONE; ++index) {
        const player *other = players.get(index);
        if (other && index != leaver && other->team == it->team && !(other->flags & player_is_spectator))
            heir = index;
    }
    if (heir != NONE) {
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (monsters.get(index) && monsters[index].player == leaver)
                change_monster_owner(index, heir);
        if (own_team->captain == leaver) {
            own_team->captain = heir;
            prepare_unit_marker_palette_entries(it->team);
            if (heir == get_local_player_index())
                open_unit_trading_dialog();
        }
        --own_team->player_count;
    } else {
        eliminate_team(it->team);
    }
    it->flags |= player_is_spectator;
    it->team = NONE;
}

void execute_chat_command(command_header &command, int16_t)
{
    constexpr uint16_t chat_to_team = 1;
    command_reader reader;
    chat_payload payload;
    start_reading_command(reader, &command);
    if (!read_command_data(reader, payload, command_codes_2))
        return;
    const char *text = read_command_string(reader, longest_chat_text);
    const int16_t sender = get_sender(command), local_team = get_local_team_index();
    const player *speaker = players.get(sender);
    const bool is_for_team = payload.options & chat_to_team;
    if (reader.is_damaged || (is_for_team && local_team != NONE && (!speaker || speaker->team != local_team)))
        return;
    add_screen_message_text(false, sender, text);
    if (!game_is_replay())
        queue_announcement(is_for_team ? announcement_message_to_team : announcement_message);
}

void execute_detach_command(command_header &command, int16_t issuer)
{
    execute_for_each<detach_payload, command_codes_2_2>(
        command, issuer, "detach", [](const detach_payload &payload) { return players.get(payload.player) != nullptr; },
        [](int16_t unit, const detach_payload &payload) { change_monster_owner(unit, static_cast<int16_t>(payload.player)); });
}

void execute_unit_trading_command(command_header &command, int16_t)
{
    command_reader reader;
    unit_trading_payload payload;
    short_list<uint16_t, maximum_trading_rows> counts;
    start_reading_command(reader, &command);
    const int16_t sender = get_sender(command);
    const player *trader = players.get(sender);
    const team *own_team = trader ? teams.get(trader->team) : nullptr;
    if (own_team && own_team->captain == sender && read_command_data(reader, payload, command_codes_2) &&
        read_list(reader, counts, command_codes_2))
        apply_unit_trading(trader->team, counts.values, counts.count);
}

void execute_overhead_map_drawing_command(command_header &command, int16_t)
{
    constexpr uint16_t shows_map = 1, clears_drawing = 2;
    struct map_point {
        uint8_t x, y;
    };
    command_reader reader;
    map_drawing_payload payload;
    start_reading_command(reader, &command);
    const int16_t sender = get_sender(command), local_team = get_local_team_index();
    const player *painter = players.get(sender);
    if (!painter || sender == get_local_player_index() || (local_team != NONE && painter->team != local_team) ||
        !read_command_data(reader, payload, command_codes_2))
        return;
    uint16_t count;
    const void *points = read_command_array(reader, count, sizeof(map_point), command_codes_raw_2);
    if (!points)
        return;
    add_overhead_map_drawing(sender, static_cast<int16_t>(count), points);
    if (payload.options & shows_map)
        set_status_bar_map_button(map_button_on);
    if (payload.options & clears_drawing)
        clear_overhead_map_drawing(false);
}

// A player chooses the friends of the own team only.
void execute_alliance_command(command_header &command, int16_t issuer)
{
    command_reader reader;
    alliance_payload payload;
    start_reading_command(reader, &command);
    if (!read_command_data(reader, payload, command_codes_alliance) || payload.team_a >= maximum_teams ||
        payload.team_b >= maximum_teams)
        return;
    const int16_t team = static_cast<int16_t>(payload.team_a), other = static_cast<int16_t>(payload.team_b);
    const player *sender = players.get(get_sender(command));
    if (issuer != issued_by_player || (sender && sender->team == team))
        set_team_alliance(team, other, !teams_are_allied(team, other));
}

void execute_selection_command(command_header &command, int16_t)
{
    command_reader reader;
    selection_payload payload;
    short_list<uint16_t, maximum_commanded_monsters> identifiers;
    start_reading_command(reader, &command);
    if (game_is_replay() && get_sender(command) == get_local_player_index() &&
        read_command_data(reader, payload, command_codes_2_2) && read_list(reader, identifiers, command_codes_2) &&
        payload.group < number_of_selection_groups)
        set_selection_group(static_cast<int16_t>(payload.group), identifiers.count, identifiers.values);
}

void execute_formation_command(command_header &command, int16_t)
{
    command_reader reader;
    formation_definition definition;
    start_reading_command(reader, &command);
    if (read_command_data(reader, definition, formation_definition_codes))
        set_player_formation_definition(get_sender(command), definition);
}

struct command_kind {
    void (*execute)(command_header &command, int16_t issuer);
    bool waits_for_battle; // lost when given in the planning time
};
constexpr command_kind command_kinds[number_of_command_types] = {
    {nullptr, false},
    {check_synchronization_command, false},
    {execute_monster_order, true},
    {execute_movement_command, true},
    {execute_attack_command, true},
    {execute_attack_location_command, true},
    {execute_pick_up_command, true},
    {execute_rename_command, false},
    {execute_rotation_command, true},
    {execute_player_quit_command, false},
    {execute_chat_command, false},
    {execute_detach_command, false},
    {execute_unit_trading_command, false},
    {execute_overhead_map_drawing_command, false},
    {execute_alliance_command, false},
    {execute_selection_command, false},
    {execute_formation_command, false},
};

} // namespace

void execute_command(command_header &command, int16_t issuer)
{
    if (command.type < number_of_command_types && command_kinds[command.type].execute)
        command_kinds[command.type].execute(command, issuer);
}

void execute_incoming_commands(int32_t game_time)
{
    while (command_header *command = dequeue_incoming_command(game_time)) {
        if (command->time != game_time)
            mark_game_out_of_sync("a command for tick %d came too late", command->time);
        const bool has_sender = command->player == command_without_player || players.get(command->player);
        const bool is_too_early = game_data->phase == phase_planning && command->type < number_of_command_types &&
            command_kinds[command->type].waits_for_battle;
        if (has_sender && !is_too_early)
            execute_command(*command, issued_by_player);
    }
}

bool player_orders_reach(int16_t monster)
{
    return game_data->phase != phase_planning && is_itself(monsters[monster]) && hears_players(monsters[monster]);
}

void toggle_monster_command_debug()
{
    command_log_is_on = !command_log_is_on;
    add_screen_message(false, "monster command debug %s", command_log_is_on ? "ON" : "OFF");
}

} // namespace vask
