#include "editor/conversions.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace vask::editor {

namespace {

// Whole numbers are typed as 16-bit integers, whatever they become.
bool is_whole(const conversion &kind) { return kind.decimals == 0; }

} // namespace

double round_to_step(double value, double step) { return std::round(value / step) * step; }

std::string show_decimal(double value, int32_t decimals)
{
    const double rounded = round_to_step(value, std::pow(10.0, -decimals));
    char text[400];
    return {text, std::to_chars(text, std::end(text), rounded == 0 ? 0 : rounded, std::chars_format::fixed, decimals).ptr};
}

std::string show_percentage(int32_t part, int32_t whole) { return show_decimal(100.0 * part / whole, 1) + "%"; }

std::optional<double> read_decimal(const std::string &text)
{
    const size_t first = text.find_first_not_of(" \t");
    if (first == text.npos)
        return {};
    const char *start = &text[first + (text[first] == '+')], *end = &text[text.find_last_not_of(" \t") + 1];
    double value = 0;
    const std::from_chars_result result = std::from_chars(start, end, value);
    if (result.ec != std::errc() || result.ptr != end || !std::isfinite(value))
        return {};
    return value;
}

std::string show_number(const conversion &kind, int64_t raw)
{
    return show_decimal(static_cast<double>(raw * kind.per * kind.ticks) / kind.steps, kind.decimals);
}

std::optional<int64_t> read_number(const conversion &kind, const std::string &text)
{
    const std::optional<double> typed = read_decimal(text);
    if (!typed || (is_whole(kind) && (*typed != std::trunc(*typed) || *typed < INT16_MIN || *typed > INT16_MAX)))
        return {};
    const double exact = *typed / kind.per * kind.steps;
    const double raw =
        std::trunc((kind.rounded == rounding::nearest ? round_to_step(exact, 1) : std::trunc(exact)) / kind.ticks);
    if (kind.beyond == overflow::wrapped)
        return kind.wrap(static_cast<int64_t>(raw));
    const auto held =
        static_cast<int64_t>(std::clamp(raw, static_cast<double>(kind.lowest()), static_cast<double>(kind.highest())));
    // A limit can be typed as it is shown, though that is rounded.
    if (static_cast<double>(held) != raw && kind.beyond == overflow::refused &&
        show_decimal(*typed, kind.decimals) != show_number(kind, held))
        return {};
    return held;
}

std::string describe_wanted_number(const conversion &kind)
{
    const std::string wanted = is_whole(kind) ? "Please enter an integer between " : "Please enter a number between ";
    if (kind.beyond == overflow::wrapped)
        return wanted + "-32768 and 32767.";
    return wanted + show_number(kind, kind.lowest()) + " and " + show_number(kind, kind.highest()) + ".";
}

int64_t get_range_end(const conversion &kind, int64_t lower, int64_t delta)
{
    return delta == 0 ? lower : kind.wrap(lower + delta - 1);
}

std::optional<int64_t> get_range_delta(const conversion &kind, int64_t lower, int64_t end)
{
    if (end < lower)
        return {};
    const int64_t delta = end - lower + (end != lower);
    if (kind.beyond == overflow::clamped)
        return kind.wrap(std::min(delta, kind.highest()));
    if (delta != kind.wrap(delta))
        return {};
    return delta;
}

} // namespace vask::editor
