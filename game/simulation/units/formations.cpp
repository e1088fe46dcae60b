#include "simulation/units/formations.h"

#include "cseries/byte_swapping.h"
#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "simulation/match/players.h"
#include "simulation/units/unit_commands.h"

#include <algorithm>

namespace vask {

// clang-format off
const int16_t formation_definition_codes[] = {
    _begin_bs_array, 1, _begin_bs_array, 19, _2byte, _end_bs_array, 2, _end_bs_array,
};
// clang-format on

namespace {

constexpr int64_t two_pi_21 = 13176795; // 2 pi in units of 1 / 2^21
constexpr int32_t attempts_in_mob = 12; // to find a free place

// clang-format off
constexpr formation_definition default_definition = {
    .short_line_units = 4, .short_line_separation = 640,
    .long_line_units = 8, .long_line_separation = 640,
    .loose_line_units = 4, .loose_line_separation = 1024,
    .staggered_line_units = 4, .staggered_line_separation = 1024,
    .box_separation = 640,
    .mob_separation = 768, .mob_x_bias = 384,
    .minimum_encirclement_radius = 1536, .encirclement_separation = 768,
    .shallow_encirclement_arc = quarter_circle, .deep_encirclement_arc = 21845,
    .vanguard_front_separation = 256, .vanguard_separation = 512, .vanguard_row_separation = 512,
    .circle_separation = 768,
    .unused = 0,
};
// clang-format on

template <class number> void raise_to_one(number &value)
{
    if (value < 1)
        value = 1;
}

// Rows of no units would never end, and these distances and arcs divide.
void make_definition_sound(formation_definition &definition)
{
    raise_to_one(definition.short_line_units);
    raise_to_one(definition.long_line_units);
    raise_to_one(definition.loose_line_units);
    raise_to_one(definition.staggered_line_units);
    raise_to_one(definition.mob_separation);
    raise_to_one(definition.minimum_encirclement_radius);
    raise_to_one(definition.shallow_encirclement_arc);
    raise_to_one(definition.deep_encirclement_arc);
}

bool postprocess_formation_definition(int16_t, formation_definition &definition)
{
    make_definition_sound(definition);
    return true;
}

struct {
    definition_group_of<formation_definition> definitions{{.name = "formations",
        .group_tag = "form"_tag,
        .version = 1,
        .maximum = 1,
        .codes = formation_definition_codes,
        .get_default = get_default_formation_definition,
        .postprocess = postprocess_formation_definition}};
    int16_t map_definition = NONE;
    formation_definition players[maximum_players];
    int16_t names = NONE;
    uint16_t next_identifier = 0;
} formations;

struct layout {
    const formation_definition &definition;
    world_point2d center;
    angle facing;
    int16_t count;
    world_point2d *points;
    angle *facings;

    void place(int16_t index, int64_t ahead, int64_t to_the_left, angle faces)
    {
        const int64_t cosine = cosine_of(facing), sine = sine_of(facing);
        points[index] = {wrap_add(center.x, static_cast<int32_t>((ahead * cosine - to_the_left * sine) >> 14)),
            wrap_add(center.y, static_cast<int32_t>((to_the_left * cosine + ahead * sine) >> 14))};
        facings[index] = faces;
    }
};

void layout_rows(layout &it, int16_t units_per_row, int16_t separation)
{
    for (int16_t placed = 0, row = 0; placed < it.count; ++row) {
        const int16_t units = std::min<int16_t>(units_per_row, it.count - placed);
        int32_t lateral = -(separation * (units - 1) / 2);
        for (int16_t i = 0; i < units; ++i, lateral += separation)
            it.place(placed++, -row * separation, lateral, it.facing);
    }
}

void layout_staggered_line(layout &it)
{
    const int16_t units_per_row = it.definition.staggered_line_units;
    const int16_t separation = it.definition.staggered_line_separation;
    for (int16_t placed = 0, row = 0; placed < it.count; ++row) {
        const bool is_odd_row = row & 1;
        const int16_t units = std::min<int16_t>(units_per_row + is_odd_row, it.count - placed);
        int32_t lateral = -(separation / 2) * (units - 1);
        if (is_odd_row && units % 2 == 0)
            lateral -= separation / 2;
        for (int16_t i = 0; i < units; ++i, lateral += separation)
            it.place(placed++, -row * separation, lateral, it.facing);
    }
}

void layout_box(layout &it)
{
    int32_t side = integer_square_root(it.count);
    while (side * side > it.count)
        --side;
    if (side * side < it.count)
        ++side;
    layout_rows(it, static_cast<int16_t>(side), it.definition.box_separation);
}

// A mob has random numbers of its own, from where it stands: the same on every machine, and drawing
// a preview changes nothing.
void layout_scattered(layout &it)
{
    uint32_t seed = static_cast<uint32_t>(it.center.x ^ it.center.y);
    auto formation_random = [&seed] { return seed = seed * 1664525 + 1013904223; };

    const int64_t separation = it.definition.mob_separation;
    const uint32_t side = static_cast<uint32_t>((integer_square_root(it.count) + 2) * separation);
    auto is_free = [&](const world_point2d &point, int16_t placed) {
        return std::all_of(it.points, it.points + placed,
            [&](const world_point2d &taken) { return squared_distance2d(point, taken) >= separation * separation; });
    };

    it.points[0] = it.center;
    for (int16_t i = 1; i < it.count; ++i) {
        for (int32_t attempt = 0; attempt < attempts_in_mob; ++attempt) {
            const uint32_t x = formation_random() % side;
            const uint32_t y = formation_random() % side;
            it.points[i] = {wrap_add(it.center.x, static_cast<int32_t>(x) - static_cast<int32_t>(side >> 1)),
                wrap_add(it.center.y, static_cast<int32_t>(y) - static_cast<int32_t>(side >> 1))};
            if (is_free(it.points[i], i))
                break;
        }
    }
    std::fill_n(it.facings, it.count, it.facing);
}

// On an arc whose middle is the centre; everyone faces the point round which it runs.
void layout_arc(layout &it, uint16_t arc)
{
    const int64_t length = int64_t{it.definition.encirclement_separation} * (it.count - 1);
    const int64_t radius = std::max<int64_t>((length << 37) / (arc * two_pi_21), it.definition.minimum_encirclement_radius);
    const int32_t covered = static_cast<int32_t>((length << 37) / (radius * two_pi_21));

    const int32_t middle_x = wrap_add(it.center.x, static_cast<int32_t>(cosine_of(it.facing) * radius >> 14));
    const int32_t middle_y = wrap_add(it.center.y, static_cast<int32_t>(sine_of(it.facing) * radius >> 14));
    for (int16_t i = 0; i < it.count; ++i) {
        const angle a = static_cast<angle>(wrap_multiply(i, covered) / (it.count - 1) + it.facing - (covered >> 1));
        it.points[i] = {wrap_subtract(middle_x, static_cast<int32_t>(cosine_of(a) * radius >> 14)),
            wrap_subtract(middle_y, static_cast<int32_t>(sine_of(a) * radius >> 14))};
        it.facings[i] = a;
    }
}

void layout_vanguard(layout &it)
{
    const bool has_single_apex = it.count & 1;
    const int32_t rows = it.count / 2 + has_single_apex;
    const int32_t gap = has_single_apex ? 0 : it.definition.vanguard_front_separation;
    const int32_t depth = it.definition.vanguard_row_separation;

    const int64_t ahead = int64_t{rows / 2} * depth;
    it.center.x = wrap_add(it.center.x, static_cast<int32_t>(ahead * cosine_of(it.facing) >> 14));
    it.center.y = wrap_add(it.center.y, static_cast<int32_t>(ahead * sine_of(it.facing) >> 14));

    int16_t placed = 0;
    if (has_single_apex)
        it.place(placed++, 0, 0, it.facing);
    for (int32_t row = has_single_apex; row < rows; ++row) {
        const int32_t lateral = it.definition.vanguard_separation * row + gap;
        it.place(placed++, -row * depth, lateral, it.facing);
        it.place(placed++, -row * depth, -lateral, it.facing);
    }
}

void layout_circle(layout &it)
{
    const int64_t radius = (int64_t{it.definition.circle_separation} * it.count << 21) / two_pi_21;
    for (int16_t i = 0; i < it.count; ++i) {
        const angle a = static_cast<angle>(i * full_circle / it.count + it.facing);
        it.points[i] = {wrap_add(it.center.x, static_cast<int32_t>(cosine_of(a) * radius >> 14)),
            wrap_add(it.center.y, static_cast<int32_t>(sine_of(a) * radius >> 14))};
        it.facings[i] = a;
    }
}

struct formation_type_procedures {
    void (*lay_out)(layout &it);
    bool (*fits_in_one_row)(const formation_definition &definition, int16_t count);
};

// How many units stand side by side: any number, never a single row, or a field of the definition.
bool always(const formation_definition &, int16_t) { return true; }
bool never(const formation_definition &, int16_t) { return false; }
template <int16_t formation_definition::*units_per_row> bool up_to(const formation_definition &definition, int16_t count)
{
    return count <= definition.*units_per_row;
}

constexpr formation_type_procedures formation_types[number_of_formation_types] = {
    {[](layout &it) { layout_rows(it, it.definition.short_line_units, it.definition.short_line_separation); },
        up_to<&formation_definition::short_line_units>},
    {[](layout &it) { layout_rows(it, it.definition.long_line_units, it.definition.long_line_separation); },
        up_to<&formation_definition::long_line_units>},
    {[](layout &it) { layout_rows(it, it.definition.loose_line_units, it.definition.loose_line_separation); },
        up_to<&formation_definition::loose_line_units>},
    {layout_staggered_line, up_to<&formation_definition::staggered_line_units>},
    {layout_box, never},
    {layout_scattered, never},
    {[](layout &it) { layout_arc(it, it.definition.shallow_encirclement_arc); }, always},
    {[](layout &it) { layout_arc(it, it.definition.deep_encirclement_arc); }, always},
    {layout_vanguard, never},
    {layout_circle, never},
};

const formation_definition &get_player_definition(int16_t player)
{
    return player >= 0 && player < maximum_players ? formations.players[player] : default_definition;
}

} // namespace

void initialize_formations() { allocate_definition_group(formations.definitions); }

void initialize_formations_for_new_map(tag subgroup)
{
    initialize_definition_group(formations.definitions);
    formations.map_definition = load_optional_definition(formations.definitions, subgroup);
}

void dispose_formations() { dispose_definition_group(formations.definitions); }

void send_player_formation()
{
    const formation_definition *definition = formations.definitions.get_usable(formations.map_definition);
    issue_formation_command(issued_by_player, definition ? *definition : default_definition);
}

const formation_definition &get_default_formation_definition() { return default_definition; }

void initialize_player_formations() { std::fill_n(formations.players, maximum_players, default_definition); }

void initialize_player_formations_for_new_map()
{
    formations.names = load_string_list("infn"_tag);
    initialize_player_formations();
}

void dispose_player_formations() { formations.names = NONE; }

void set_player_formation_definition(int16_t player, const formation_definition &definition)
{
    if (player < 0 || player >= maximum_players)
        return;
    formations.players[player] = definition;
    make_definition_sound(formations.players[player]);
}

const char *get_formation_name(int16_t type) { return get_string_from_list(formations.names, type); }

bool formation_type_valid(int16_t type) { return type >= 0 && type < number_of_formation_types; }

bool formation_fits_in_one_row(int16_t player, int16_t type, int16_t count)
{
    return formation_type_valid(type) && formation_types[type].fits_in_one_row(get_player_definition(player), count);
}

uint16_t new_formation_identifier()
{
    const uint16_t identifier = formations.next_identifier;
    formations.next_identifier = (identifier + 1) & 0x7FFF;
    return identifier;
}

void layout_formation(int16_t player, int16_t type, const world_point2d &center, world_point2d *points, angle *facings,
    angle facing, int16_t count)
{
    if (count < 1)
        return;
    if (count == 1) {
        points[0] = center;
        facings[0] = facing;
        return;
    }
    layout it{get_player_definition(player), center, facing, count, points, facings};
    formation_types[formation_type_valid(type) ? type : 0].lay_out(it); // an unknown type: a short line
}

} // namespace vask
