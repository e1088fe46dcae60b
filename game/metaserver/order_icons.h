// The icons of the players' orders. They are numbered through all collections that hold some, so that a plug-in can
// bring more.
//
// Today's programs call none of it.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <vector>

namespace vask {

using order_icon_table = std::vector<tag>; // of the collections, by their names
order_icon_table build_order_icon_table();

struct order_icon {
    tag collection; // no_tag: the table is empty
    int16_t frame;

    bool operator==(const order_icon &) const = default;
};
order_icon get_order_icon(const order_icon_table &table, uint16_t number); // beyond the table: the first one

} // namespace vask
