// What happens on a map by itself: its map actions, as the map's tag holds them.
#pragma once

#include "cseries/codes.h"

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <vector>

namespace starter_game {

class map_script {
public:
    enum value_type : uint16_t { flag = 0, action = 3, integer = 5, name = 7 };
    struct parameter {
        vask::tag code;
        value_type type;
        std::initializer_list<int32_t> values;
    };

    enum start : uint32_t { starts_when_called = 0x6, starts_with_map = 0x5 }; // once, without delay
    enum stop : uint16_t { stops_at_once = 0, stops_after_failure = 4 };

    // Numbers count from 1, in the order in which actions are added.
    static constexpr int32_t get_identifier(int32_t number) { return 0x8000 + number; }
    void add(vask::tag type, start begins, stop ends, std::initializer_list<parameter> parameters);

    int32_t count() const { return static_cast<int32_t>(records.size() / record_size); }
    std::vector<uint8_t> encode() const;

private:
    static constexpr size_t record_size = 64;
    std::vector<uint8_t> records, values;
};

} // namespace starter_game
