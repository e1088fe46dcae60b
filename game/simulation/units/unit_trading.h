// Unit trading: before the battle a team's captain exchanges the units that the map gives for others
// of the same total cost.
//
// Every machine builds the same table from the map and checks the wish against it.
#pragma once

#include <cstdint>

namespace vask {

constexpr int32_t maximum_trading_rows = 8;

struct trading_row { // one kind of unit
    bool can_be_traded;
    int16_t palette_index; // the first unit entry of the kind
    int16_t unit_definition;
    int32_t count;   // placed at the start
    int32_t minimum; // of them those that stay
    int32_t maximum;
    int32_t cost;
};

struct trading_table {
    trading_row rows[maximum_trading_rows]; // what can be traded first, then the dearer
    int16_t count = 0;
};

trading_table build_unit_trading_table(int16_t team);
int32_t get_trading_budget(const trading_table &table); // of all rows

// The work of the command: the team's units are made anew. A wish that breaks a rule changes nothing.
void apply_unit_trading(int16_t team, const uint16_t *unit_counts, int16_t count);

} // namespace vask
