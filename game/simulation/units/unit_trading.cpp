#include "simulation/units/unit_trading.h"

#include "cseries/sorting.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/match/statistics.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/markers.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t maximum_kinds = 16;                   // further ones are left out before the table is sorted
constexpr int32_t trading_time = 15 * ticks_per_second; // into a timed battle

bool belongs_to_trade(const marker_palette_entry &entry, int16_t team)
{
    return entry.team == team && !(entry.flags & unit_palette_needs_veteran) && unit_definitions.is_usable(entry.definition);
}

// Calls visit(entry, its index among the unit entries).
template <class visitor> void for_each_traded_entry(int16_t team, visitor &&visit)
{
    marker_palette_iterator iterator;
    initialize_marker_palette_iterator(&iterator, marker_unit, no_tag);
    while (const marker_palette_entry *entry = marker_palette_iterator_next(&iterator))
        if (belongs_to_trade(*entry, team))
            visit(*entry, iterator.index_in_type);
}

template <class visitor> void for_each_marker(int16_t palette_index, visitor &&visit)
{
    marker_iterator iterator;
    initialize_marker_iterator(&iterator, marker_unit, palette_index, NONE);
    while (marker_data *marker = marker_iterator_next(&iterator))
        visit(*marker);
}

trading_row *find_row(trading_row *rows, int32_t count, int16_t unit_definition)
{
    trading_row *end = rows + count;
    trading_row *found =
        std::find_if(rows, end, [=](const trading_row &row) { return row.unit_definition == unit_definition; });
    return found == end ? nullptr : found;
}

int32_t get_cost(int16_t unit_definition)
{
    const monster_definition *definition = get_monster_definition(unit_definitions.get(unit_definition)->monster);
    return definition ? std::max<int32_t>(definition->cost, 0) : 0;
}

void count_markers(trading_row &row, const marker_palette_entry &entry, int16_t palette_index)
{
    const bool can_be_traded = entry.flags & unit_palette_can_be_traded;
    for_each_marker(palette_index, [&](const marker_data &marker) {
        row.can_be_traded |= can_be_traded;
        if (!palette_entry_takes_part(entry))
            return;
        ++row.maximum;
        if (marker.flags & unit_marker_waits)
            return;
        ++row.count;
        row.minimum += !can_be_traded || entry.flags & unit_palette_is_neutral;
    });
}

int32_t compare_rows(const trading_row &a, const trading_row &b)
{
    if (a.can_be_traded != b.can_be_traded)
        return a.can_be_traded ? -1 : 1;
    return a.cost != b.cost ? b.cost - a.cost : b.maximum - a.maximum;
}

bool trading_is_open()
{
    const bool has_just_begun =
        game_data->phase == phase_time_limit && game_data->time_limit - game_data->phase_countdown < trading_time;
    return game_has_option(option_unit_trading) && (game_data->phase == phase_planning || has_just_begun);
}

// False when the wish breaks a rule; else the rows' counts are what the team gets.
bool accept_counts(trading_table &table, const uint16_t *unit_counts, int16_t count)
{
    if (count != table.count)
        return false;
    int64_t points = get_trading_budget(table);
    for (int16_t i = 0; i < count; ++i) {
        trading_row &row = table.rows[i];
        row.count = unit_counts[i];
        if (row.count < row.minimum || row.count > row.maximum)
            return false;
        points -= int64_t{row.count} * row.cost;
    }
    if (points < 0)
        return false;
    for (int16_t i = 0; i < count; ++i) // what is left buys more
        for (trading_row &row = table.rows[i]; row.count < row.maximum && row.cost <= points; ++row.count)
            points -= row.cost;
    return true;
}

void take_unit_from_map(marker_data &marker)
{
    const monster *it = monsters.get(marker.instance, marker.instance_identifier);
    if (it) {
        record_unit_statistics(it->unit_definition, -1, -get_body(*it).vitality);
        release_monster_initializer(it->veteran);
        delete_monster(marker.instance, false);
    }
    marker.instance = NONE;
}

bool belongs_to_mate(const marker_data &marker)
{
    const monster *it = monsters.get(marker.instance, marker.instance_identifier);
    const team *own_team = it ? teams.get(it->team) : nullptr;
    return own_team && it->player != own_team->captain;
}

// Only who comes or goes is touched. Whom the captain has given to a mate goes last.
void keep_units(int16_t palette_index, int32_t &count)
{
    for (const bool is_given : {true, false})
        for_each_marker(palette_index, [&](marker_data &marker) {
            if (marker.flags & unit_marker_waits || belongs_to_mate(marker) != is_given)
                return;
            if (count > 0) {
                --count;
                return;
            }
            take_unit_from_map(marker);
            marker.flags |= unit_marker_waits;
        });
}

void bring_in_units(int16_t palette_index, int32_t &count)
{
    for_each_marker(palette_index, [&](marker_data &marker) {
        if (marker.flags & unit_marker_waits && count > 0) {
            marker.flags &= ~unit_marker_waits;
            --count;
        }
        if (!monsters.get(marker.instance, marker.instance_identifier))
            new_monster(&marker);
    });
}

} // namespace

trading_table build_unit_trading_table(int16_t team)
{
    trading_row rows[maximum_kinds];
    int32_t count = 0;
    for_each_traded_entry(team, [&](const marker_palette_entry &entry, int16_t palette_index) {
        trading_row *row = find_row(rows, count, entry.definition);
        if (!row) {
            if (count == maximum_kinds)
                return;
            row = &rows[count++];
            *row = {false, palette_index, entry.definition, 0, 0, 0, get_cost(entry.definition)};
        }
        count_markers(*row, entry, palette_index);
    });
    for (int32_t i = 0; i < count; ++i) {
        trading_row &row = rows[i];
        row.can_be_traded &= row.maximum != row.minimum;
        if (!row.can_be_traded)
            row.minimum = row.maximum = row.count;
    }
    heapsort(rows, static_cast<uint32_t>(count), compare_rows);

    trading_table table;
    table.count = static_cast<int16_t>(std::min(count, maximum_trading_rows));
    std::copy_n(rows, table.count, table.rows);
    return table;
}

int32_t get_trading_budget(const trading_table &table)
{
    int32_t budget = 0;
    for (int16_t i = 0; i < table.count; ++i)
        budget += table.rows[i].count * table.rows[i].cost;
    return budget;
}

void apply_unit_trading(int16_t team, const uint16_t *unit_counts, int16_t count)
{
    trading_table table = build_unit_trading_table(team);
    if (!trading_is_open() || !accept_counts(table, unit_counts, count))
        return;
    for (const auto place : {keep_units, bring_in_units}) // who waits in one entry takes no place of those there in another
        for_each_traded_entry(team, [&](const marker_palette_entry &entry, int16_t palette_index) {
            trading_row *row = find_row(table.rows, table.count, entry.definition);
            if (row && palette_entry_takes_part(entry))
                place(palette_index, row->count);
        });
}

} // namespace vask
