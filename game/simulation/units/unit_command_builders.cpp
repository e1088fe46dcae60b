// Orders become commands here.

#include "simulation/match/commands.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/units/unit_commands.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t command_buffer_size = 4096;

struct command_builder {
    alignas(4) uint8_t buffer[command_buffer_size];
    command_writer writer;

    explicit command_builder(command_type type) { start_command(writer, buffer, sizeof(buffer), type); }

    template <class record> command_builder &add(const record &payload, const int16_t *codes)
    {
        append_command_data(writer, sizeof(record), &payload, codes);
        return *this;
    }
    command_builder &add_units(int16_t count, const int16_t *units)
    {
        uint16_t identifiers[maximum_commanded_monsters];
        count = std::clamp<int16_t>(count, 0, maximum_commanded_monsters);
        get_monster_identifiers(units, identifiers, count);
        append_command_array(writer, static_cast<uint16_t>(count), 2, identifiers, command_codes_2);
        return *this;
    }
    void issue(int16_t issuer)
    {
        if (writer.is_too_long)
            return;
        if (issuer != issued_by_player)
            execute_command(*writer.command, issuer);
        else if (!enqueue_outgoing_command(writer.command))
            add_screen_message(false, "Too many orders are waiting: this one is not taken.");
    }
};

// Calls order(count, units) for as many of them at a time as a command holds.
template <class procedure> void in_batches(int16_t count, const int16_t *units, procedure order)
{
    for (int32_t first = 0; first == 0 || first < count; first += maximum_commanded_monsters)
        order(static_cast<int16_t>(std::min(count - first, maximum_commanded_monsters)), units + first);
}

template <class record>
void issue_to_units(
    int16_t issuer, command_type type, const record &payload, const int16_t *codes, int16_t count, const int16_t *units)
{
    in_batches(count, units, [&](int16_t batch_count, const int16_t *batch) {
        command_builder(type).add(payload, codes).add_units(batch_count, batch).issue(issuer);
    });
}

command_header *finish(const command_writer &writer)
{
    writer.command->time = static_cast<int32_t>(game_data->real_time_ticks);
    return writer.command;
}

} // namespace

void issue_monster_order(int16_t issuer, const monster_order_payload &payload, int16_t count, const int16_t *units)
{
    issue_to_units(issuer, command_monster_order, payload, command_codes_2_2, count, units);
}

void issue_movement_command(int16_t issuer, const movement_payload &payload, int16_t count, const int16_t *units,
    int16_t waypoint_count, const world_point2d *waypoints)
{
    in_batches(count, units, [&](int16_t batch_count, const int16_t *batch) {
        command_builder builder(command_movement);
        builder.add(payload, command_codes_movement).add_units(batch_count, batch);
        append_command_array(builder.writer, static_cast<uint16_t>(std::clamp<int32_t>(waypoint_count, 0, maximum_waypoints)),
            sizeof(*waypoints), waypoints, command_codes_point);
        builder.issue(issuer);
    });
}

void issue_attack_command(int16_t issuer, const attack_payload &payload, int16_t count, const int16_t *units,
    int16_t target_count, const int16_t *targets)
{
    in_batches(count, units, [&](int16_t batch_count, const int16_t *batch) {
        // Of more targets than a command holds, each batch gets those at its own place in the list.
        const int32_t skipped =
            std::clamp<int32_t>(static_cast<int32_t>(batch - units), 0, std::max(target_count - maximum_commanded_monsters, 0));
        command_builder(command_attack)
            .add(payload, command_codes_2)
            .add_units(batch_count, batch)
            .add_units(static_cast<int16_t>(target_count - skipped), targets + skipped)
            .issue(issuer);
    });
}

void issue_attack_location_command(int16_t issuer, const attack_location_payload &payload, int16_t count, const int16_t *units)
{
    issue_to_units(issuer, command_attack_location, payload, command_codes_attack_location, count, units);
}

void issue_pick_up_command(int16_t issuer, const pick_up_payload &payload, int16_t count, const int16_t *units)
{
    issue_to_units(issuer, command_pick_up, payload, command_codes_pick_up, count, units);
}

void issue_rename_command(int16_t issuer, const rename_payload &payload, int16_t count, const int16_t *units, const char *name)
{
    in_batches(count, units, [&](int16_t batch_count, const int16_t *batch) {
        command_builder builder(command_rename);
        builder.add(payload, command_codes_2).add_units(batch_count, batch);
        append_command_string(builder.writer, name, sizeof(monster::own_name) - 1);
        builder.issue(issuer);
    });
}

void issue_rotation_command(int16_t issuer, const rotation_payload &payload, int16_t count, const int16_t *units)
{
    issue_to_units(issuer, command_rotation, payload, command_codes_rotation, count, units);
}

void issue_detach_command(int16_t issuer, const detach_payload &payload, int16_t count, const int16_t *units)
{
    issue_to_units(issuer, command_detach, payload, command_codes_2_2, count, units);
}

void issue_alliance_command(int16_t issuer, const alliance_payload &payload)
{
    command_builder(command_alliance).add(payload, command_codes_alliance).issue(issuer);
}

void issue_formation_command(int16_t issuer, const formation_definition &definition)
{
    command_builder(command_formation).add(definition, formation_definition_codes).issue(issuer);
}

void send_synchronization_command()
{
    alignas(4) uint8_t buffer[command_buffer_size];
    enqueue_outgoing_command(build_synchronization_command(buffer));
}

void send_chat_command(uint16_t options, const char *text)
{
    command_builder builder(command_chat);
    builder.add(chat_payload{options}, command_codes_2);
    append_command_string(builder.writer, text, longest_chat_text);
    builder.issue(issued_by_player);
}

void send_unit_trading_command(const unit_trading_payload &payload, int16_t count, const uint16_t *unit_counts)
{
    command_builder builder(command_unit_trading);
    builder.add(payload, command_codes_2);
    append_command_array(builder.writer, static_cast<uint16_t>(count), 2, unit_counts, command_codes_2);
    builder.issue(issued_by_player);
}

void send_overhead_map_drawing_command(uint16_t options, int16_t count, const void *points)
{
    command_builder builder(command_overhead_map_drawing);
    builder.add(map_drawing_payload{options}, command_codes_2);
    append_command_array(builder.writer, static_cast<uint16_t>(count), 2, points, command_codes_raw_2);
    builder.issue(issued_by_player);
}

void send_selection_command(const selection_payload &payload, int16_t count, const uint16_t *identifiers)
{
    command_builder builder(command_selection);
    builder.add(payload, command_codes_2_2);
    append_command_array(builder.writer, static_cast<uint16_t>(count), 2, identifiers, command_codes_2);
    builder.issue(issued_by_player);
}

command_header *build_synchronization_command(void *buffer)
{
    const synchronization_payload sample{0, 0, game_data->sync_random_seed, game_data->sync_game_time};
    command_writer writer;
    start_command(writer, buffer, command_buffer_size, command_synchronization);
    append_command_data(writer, sizeof(sample), &sample, command_codes_synchronization);
    return writer.command;
}

command_header *build_player_quit_command(void *buffer, int16_t player)
{
    command_writer writer;
    start_command(writer, buffer, command_buffer_size, command_player_quit);
    writer.command->player = static_cast<uint8_t>(player);
    return finish(writer);
}

command_header *build_empty_command(void *buffer)
{
    command_writer writer;
    start_command(writer, buffer, command_buffer_size, command_empty);
    return finish(writer);
}

} // namespace vask
