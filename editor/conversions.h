// Stored numbers in the units that a designer thinks in: seconds, world units, degrees.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace vask::editor {

enum class rounding { nearest, truncated };
enum class overflow { refused, clamped, wrapped }; // of a number that the field can't hold

struct conversion {
    int32_t steps; // stored, for...
    int32_t per;   // ...this many shown
    int32_t decimals;
    rounding rounded;
    int32_t bits;
    bool is_signed;
    overflow beyond = overflow::refused;
    const char *unit = "";
    int32_t ticks = 1; // what was converted is spread over this many

    int64_t lowest() const { return is_signed ? -(int64_t{1} << (bits - 1)) : 0; }
    int64_t highest() const { return (int64_t{1} << (bits - is_signed)) - 1; }
    int64_t wrap(int64_t raw) const { return ((raw - lowest()) & (highest() - lowest())) + lowest(); }
};

constexpr conversion as_seconds = {30, 1, 3, rounding::nearest, 32, true, overflow::refused, "s"};
constexpr conversion as_short_seconds = {30, 1, 3, rounding::nearest, 16, true, overflow::refused, "s"};
constexpr conversion as_short_fixed = {256, 1, 3, rounding::truncated, 16, true};
constexpr conversion as_world_distance = {512, 1, 3, rounding::nearest, 16, true, overflow::refused, "WU"};
constexpr conversion as_long_world_distance = {512, 1, 3, rounding::nearest, 32, true, overflow::refused, "WU"};
constexpr conversion as_fraction = {65535, 1, 3, rounding::nearest, 16, false, overflow::clamped};
constexpr conversion as_byte_fraction = {255, 1, 3, rounding::nearest, 8, false, overflow::clamped};
constexpr conversion as_short = {1, 1, 0, rounding::nearest, 16, true};
constexpr conversion as_char = {1, 1, 0, rounding::nearest, 8, true};
constexpr conversion as_angle = {65536, 360, 0, rounding::truncated, 16, false, overflow::wrapped, "°"};
constexpr conversion as_arc = {65536, 360, 0, rounding::truncated, 16, false, overflow::refused, "°"}; // 360 is not 0
constexpr conversion as_angular_rate = {65536, 360, 0, rounding::truncated, 16, false, overflow::refused, "°/s", 30};
constexpr conversion as_fixed(int32_t decimals) { return {65536, 1, decimals, rounding::truncated, 32, true}; }

double round_to_step(double value, double step); // halves go away from zero

// With a point, whatever the user's locale.
std::string show_decimal(double value, int32_t decimals);
std::string show_percentage(int32_t part, int32_t whole);
std::optional<double> read_decimal(const std::string &text);

std::string show_number(const conversion &kind, int64_t raw);
std::optional<int64_t> read_number(const conversion &kind, const std::string &text);
std::string describe_wanted_number(const conversion &kind); // for whoever typed another

// A range is stored as its lower end and a delta, and shown as its two ends.
int64_t get_range_end(const conversion &kind, int64_t lower, int64_t delta);
std::optional<int64_t> get_range_delta(const conversion &kind, int64_t lower, int64_t end); // none: reversed or too wide

} // namespace vask::editor
