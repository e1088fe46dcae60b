// The flags of unit markers and of their palette entries.
#pragma once

#include <cstdint>

namespace vask {

enum unit_marker_flags : uint32_t {
    unit_marker_waits = 0x1, // for a map action to bring the unit in
    unit_marker_is_corpse = 0x4,
    unit_marker_is_taken_out = 0x8, // it starts out of play, and sees from there
    unit_marker_is_key_unit = 0x10,
};

enum unit_palette_flags : uint16_t {
    unit_palette_cannot_be_commanded = 0x1,
    unit_palette_can_be_traded = 0x2,
    unit_palette_prefers_veteran = 0x4,
    unit_palette_needs_veteran = 0x8,
    unit_palette_is_neutral = 0x10, // wears no player's colours, survives its team
    unit_palette_is_target = 0x20,
};

} // namespace vask
