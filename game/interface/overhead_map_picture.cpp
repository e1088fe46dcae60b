#include "interface/overhead_map_picture.h"

#include "images/collections.h"
#include "images/drawing.h"
#include "simulation/match/alliances.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace vask {

namespace {

constexpr int32_t largest_picture = 384, usual_window = 128;

enum symbol_color : uint8_t {
    symbol_allied = 1,
    symbol_neutral = 2,
    symbol_drawing = 3,
    symbol_own = 4,
    symbol_enemy = 5,
    first_team_symbol = 4, // when teams have their own
    number_of_symbol_colors = first_team_symbol + maximum_teams,
    no_symbol = 255,
};
constexpr rgb_color grey = {32768, 32768, 32768, 0};
// clang-format off
constexpr rgb_color side_colors[] = {
    {65535, 65535, 0, 0}, {0, 0, 65535, 0}, {65535, 65535, 0, 0}, {65535, 0, 0, 0}, {0, 65535, 0, 0}, {65535, 0, 0, 0},
};
// clang-format on

constexpr int32_t symbol_size = 6;
constexpr uint8_t fixed_flag_symbol[symbol_size] = {0x3F, 0x3F, 0x33, 0x33, 0x3F, 0x3F};
constexpr uint8_t movable_flag_symbol[symbol_size] = {0x33, 0x33, 0x0C, 0x0C, 0x33, 0x33};

struct {
    owned_bitmap base;     // the map's picture, without the reserved colours
    owned_bitmap composed; // as large, or a window on it where only explored ground is shown
    color_table colors;
    uint8_t reserved[number_of_symbol_colors]; // palette indexes
    int32_t reserved_count;                    // for the teams that play
    bool shows_explored_only;
    int16_t window_x, window_y; // of the composed one on the base
    point2d centering;
    alignas(4) uint8_t shading[maximum_colors * sizeof(uint32_t)];
    int16_t shading_format; // NONE: to be made anew
} picture;

// Gives each symbol the colour that the picture uses least; its pixels take the nearest one left.
void reserve_colors()
{
    const std::span pixels(picture.base.pixels, static_cast<size_t>(picture.base.width * picture.base.height));
    std::array<uint32_t, maximum_colors> uses{};
    for (uint8_t pixel : pixels)
        ++uses[pixel];
    std::array<uint8_t, maximum_colors - 1> by_use; // all but the transparent one, the rarest first
    std::iota(by_use.begin(), by_use.end(), 1);
    std::ranges::stable_sort(by_use, {}, [&](uint8_t index) { return uses[index]; });

    const int32_t team_count = std::max<int32_t>(teams.high_water_count, get_mesh_header()->team_count);
    picture.reserved_count = std::clamp<int32_t>(
        first_team_symbol + std::min<int32_t>(team_count, maximum_teams), std::size(side_colors), number_of_symbol_colors);
    std::ranges::fill(picture.reserved, by_use[symbol_neutral]);
    std::copy_n(by_use.begin(), picture.reserved_count, picture.reserved);

    const std::span left = std::span(by_use).subspan(static_cast<size_t>(picture.reserved_count));
    color_table left_colors{};
    for (uint8_t index : left)
        left_colors.colors[left_colors.color_count++] = picture.colors.colors[index];
    uint8_t replacement[maximum_colors];
    std::iota(replacement, std::end(replacement), 0);
    for (uint8_t reserved : std::span(picture.reserved, static_cast<size_t>(picture.reserved_count)))
        replacement[reserved] = left[static_cast<size_t>(find_nearest_color(left_colors, picture.colors.colors[reserved]))];
    translate_bytes(pixels, replacement);
}

const bitmap *find_map_picture()
{
    const int16_t collection = get_mesh_header()->overhead_map_collection;
    const bitmap *found = get_loaded_collection(collection) ? get_sequence_bitmap(collection, 0, 0, 0) : nullptr;
    if (!found || !found->pixels || found->bits_per_pixel != 8 || found->flags & bitmap_undrawable_flags || found->width < 2 ||
        found->height < 2 || found->width > largest_picture || found->height > largest_picture)
        return nullptr;
    return found;
}

owned_bitmap copy_picture(const bitmap &source)
{
    owned_bitmap copy = new_bitmap(source.width, source.height, source.width, pixel_format_8_bit);
    for (int32_t y = 0; copy && y < source.height; ++y)
        std::copy_n(get_bitmap_row(source, y), source.width, get_bitmap_row(copy, y));
    return copy;
}

uint8_t *get_composed_pixel(int32_t x, int32_t y)
{
    const bitmap &composed = picture.composed;
    return x < 0 || y < 0 || x >= composed.width || y >= composed.height ? nullptr : get_bitmap_row(composed, y) + x;
}

// The ground.

bool ground_is_explored(int32_t column, int32_t row) // of the base picture
{
    const int32_t step_x = loaded_mesh.columns * 65536 / picture.base.width,
                  step_y = loaded_mesh.rows * 65536 / picture.base.height;
    const int32_t cell_x = (loaded_mesh.columns * 65536 - step_x * column - 1) >> 16, cell_y = row * step_y >> 16;
    return get_permanent_cell_visibility(cell_x, cell_y) & 1;
}

void round_corners()
{
    constexpr int32_t cuts[] = {4, 2, 1, 1};
    const bitmap &composed = picture.composed;
    for (int32_t row = 0; row < 4; ++row)
        for (int32_t x = 0; x < cuts[row]; ++x)
            for (int32_t y : {row, composed.height - 1 - row})
                for (int32_t column : {x, composed.width - 1 - x})
                    if (uint8_t *pixel = get_composed_pixel(column, y))
                        *pixel = 0;
}

void show_explored_ground()
{
    uint32_t centre;
    get_visibility_centre(&centre);
    const bitmap &base = picture.base, &composed = picture.composed;
    const int32_t centre_x = base.width - 1 - static_cast<int32_t>(centre & 0xFFFF) * base.width / loaded_mesh.columns;
    const int32_t centre_y = static_cast<int32_t>(centre >> 16) * base.height / loaded_mesh.rows;
    picture.window_x = static_cast<int16_t>(std::clamp(centre_x - composed.width / 2, 0, base.width - composed.width));
    picture.window_y = static_cast<int16_t>(std::clamp(centre_y - composed.height / 2, 0, base.height - composed.height));

    int32_t left = composed.width, right = 0, top = composed.height, bottom = 0;
    for (int32_t y = 0; y < composed.height; ++y) {
        const uint8_t *in = get_bitmap_row(base, picture.window_y + y) + picture.window_x;
        uint8_t *out = get_bitmap_row(composed, y);
        for (int32_t x = 0; x < composed.width; ++x) {
            const bool is_explored = ground_is_explored(picture.window_x + x, picture.window_y + y);
            out[x] = is_explored ? in[x] : 0;
            if (is_explored) {
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), bottom = std::max(bottom, y);
            }
        }
    }
    const auto get_centering = [](int32_t smallest, int32_t largest, int32_t size) {
        return static_cast<int16_t>(smallest > largest ? 0 : (smallest - largest + size) / 2 - smallest);
    };
    picture.centering = {get_centering(left, right, composed.width), get_centering(top, bottom, composed.height)};
    round_corners();
}

void show_ground()
{
    if (picture.shows_explored_only)
        return show_explored_ground();
    for (int32_t y = 0; y < picture.base.height; ++y)
        std::copy_n(get_bitmap_row(picture.base, y), picture.base.width, get_bitmap_row(picture.composed, y));
}

// Dots.

struct unit_dot {
    int16_t unit;
    uint8_t color;
};

bool cell_is_in_sight(const object &it)
{
    return get_cell_visibility(it.location.x >> world_one_bits, it.location.y >> world_one_bits) & 1;
}

uint8_t choose_dot_color(int16_t index, const monster &unit, uint16_t colors)
{
    const int16_t local_team = get_local_team_index();
    const auto team_symbol = static_cast<uint8_t>(unit.team == NONE ? symbol_neutral : first_team_symbol + unit.team);
    if (game_data->net_game_type == scoring_hunting && unit.status_flags & monster_is_target)
        return symbol_neutral;
    if (game_is_or_shows_network_game() && local_team == NONE) // who only watches sees all
        return team_symbol;
    const monster_definition *definition = get_definition_of(unit);
    if (!definition || definition->monster_class == class_ambient_life)
        return no_symbol;

    const uint16_t control = get_monster_control_flags(index);
    const bool is_enemy = !teams_are_allied(unit.team, local_team); // whoever spares a team doesn't see its men for that
    const object &body = get_body(unit);
    if (is_enemy &&
        (!game_has_option(option_enemies_on_overhead_map) ||
            body.flags & (object_is_not_on_overhead_map | object_is_under_media) || body.action == object_action_holds))
        return no_symbol;
    if (game_has_option(option_units_need_visible_cells) && (is_enemy || unit.team == local_team) && !cell_is_in_sight(body))
        return no_symbol;
    if (colors == overhead_shows_teams)
        return team_symbol;
    if (is_enemy && !(control & monster_is_allied))
        return symbol_enemy;
    return control & monster_is_owned && !(unit.flags & monster_cannot_be_commanded) ? symbol_own : symbol_allied;
}

// The player's own units lie on top.
int32_t get_dot_rank(uint8_t color)
{
    constexpr uint8_t order[] = {symbol_allied, symbol_neutral, symbol_enemy, symbol_own};
    return static_cast<int32_t>(std::find(order, std::end(order), color) - order + 1) % 5;
}

void draw_units(uint16_t colors)
{
    unit_dot dots[maximum_monsters];
    int32_t count = 0;
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        const monster *unit = monsters.get(index);
        const uint8_t color = unit && is_in_play(*unit) ? choose_dot_color(index, *unit, colors) : uint8_t{no_symbol};
        if (color < number_of_symbol_colors)
            dots[count++] = {index, color};
    }
    std::stable_sort(
        dots, dots + count, [](const unit_dot &a, const unit_dot &b) { return get_dot_rank(a.color) < get_dot_rank(b.color); });
    for (const unit_dot &dot : std::span(dots, static_cast<size_t>(count))) {
        const point2d corner = get_overhead_point(get_position(monsters[dot.unit]));
        if (get_composed_pixel(corner.x - 2, corner.y) && get_composed_pixel(corner.x - 1, corner.y + 1))
            for (int32_t y : {0, 1})
                std::fill_n(get_composed_pixel(corner.x - 2, corner.y + y), 2, picture.reserved[dot.color]);
    }
}

// Flags.

uint8_t choose_flag_color(int16_t team, uint16_t colors)
{
    if (team < 0 || team >= maximum_teams)
        return symbol_neutral;
    if (colors == overhead_shows_teams)
        return static_cast<uint8_t>(first_team_symbol + team);
    return team == get_local_team_index() ? symbol_own : symbol_enemy;
}

void draw_flags(uint16_t colors, bool blinks)
{
    for (int16_t index = 0; index < flags.high_water_count; ++index) {
        const flag *it = flags.get(index);
        const object *body = it ? objects.get(it->object) : nullptr;
        if (!body || body->flags & object_is_hidden || (body->flags & object_respects_visibility && !cell_is_in_sight(*body)))
            continue;
        const point2d middle = get_overhead_point({body->location.x, body->location.y});
        const int32_t left = middle.x - 5, top = middle.y - 3;
        if (!get_composed_pixel(left, top) || !get_composed_pixel(left + symbol_size - 1, top + symbol_size - 1))
            continue;
        const uint8_t color = picture.reserved[choose_flag_color(it->holder != NONE ? it->holder : it->home_team, colors)];
        const uint8_t *symbol = it->is_movable ? movable_flag_symbol : fixed_flag_symbol;
        for (int32_t y = 0; y < symbol_size; ++y)
            for (int32_t x = 0; x < symbol_size; ++x)
                if ((symbol[y] >> x & 1) != blinks)
                    *get_composed_pixel(left + x, top + y) = color;
    }
}

// A byte has room for the pixels of a usual picture; those of a larger one lie closer.
int32_t get_drawing_size(int32_t picture_size) { return std::max(picture_size, 256); }

void draw_lines(std::span<const drawing_point> points)
{
    const auto ends_stroke = [](const drawing_point &point) { return !point.x && !point.y; };
    for (size_t i = 1; i < points.size(); ++i)
        if (!ends_stroke(points[i - 1]) && !ends_stroke(points[i]))
            draw_overhead_stroke(points[i - 1], points[i]);
}

void mark_drawing_mode()
{
    const bitmap &composed = picture.composed;
    for (int32_t y : {0, 1, composed.height - 2, composed.height - 1})
        std::fill_n(get_bitmap_row(composed, y), composed.width, picture.reserved[symbol_drawing]);
}

rgb_color get_symbol_color(int32_t number, uint16_t colors)
{
    if (number < first_team_symbol || colors == overhead_shows_sides)
        return number < static_cast<int32_t>(std::size(side_colors)) ? side_colors[number] : grey;
    const team *it = teams.get(number - first_team_symbol);
    const player *captain = it ? players.get(it->captain) : nullptr;
    return captain ? captain->appearance.primary_color : get_symbol_color(number, overhead_shows_sides);
}

} // namespace

bool prepare_overhead_picture()
{
    dispose_overhead_picture();
    const bitmap *source = find_map_picture();
    if (!source)
        return false;
    picture.base = copy_picture(*source);
    picture.colors = *get_collection_color_table(get_mesh_header()->overhead_map_collection);
    const uint32_t map_flags = get_mesh_header()->flags;
    picture.shows_explored_only = map_flags & map_has_limited_visibility;
    const bool has_window = picture.shows_explored_only && !(map_flags & map_has_large_overhead_map);
    const auto limit = [&](int16_t size) { return has_window ? std::min<int16_t>(size, usual_window) : size; };
    picture.composed =
        new_bitmap(limit(source->width), limit(source->height), 0, pixel_format_8_bit, bitmap_has_transparent_index);
    if (!picture.base || !picture.composed)
        return false;
    reserve_colors();
    return true;
}

void dispose_overhead_picture()
{
    picture.base = {};
    picture.composed = {};
    picture.window_x = picture.window_y = 0;
    picture.centering = {};
}

void compose_overhead_picture(const overhead_picture_state &state)
{
    show_ground();
    if (state.is_drawn_on)
        mark_drawing_mode();
    draw_units(state.colors);
    draw_flags(state.colors, state.blinks);
    draw_lines(state.drawing);
    picture.shading_format = NONE; // the colours may stand for something else now, or a team have another captain
}

drawing_point get_drawing_point(const point2d &pixel)
{
    const auto x = static_cast<uint8_t>((pixel.x + picture.window_x) * 256 / get_drawing_size(picture.base.width)),
               y = static_cast<uint8_t>((pixel.y + picture.window_y) * 256 / get_drawing_size(picture.base.height));
    return {static_cast<uint8_t>(x | (!x && !y)), y};
}

void draw_overhead_stroke(const drawing_point &from, const drawing_point &to)
{
    const auto get_pixel = [](const drawing_point &point) -> point2d {
        return {static_cast<int16_t>(point.x * get_drawing_size(picture.base.width) / 256 - picture.window_x),
            static_cast<int16_t>(point.y * get_drawing_size(picture.base.height) / 256 - picture.window_y)};
    };
    const rgb_color index = {picture.reserved[symbol_drawing], 0, 0, 0}; // as 8-bit bitmaps take it
    draw_line(picture.composed, index, get_pixel(from), get_pixel(to), nullptr);
}

const bitmap &get_overhead_picture() { return picture.composed; }

const void *get_overhead_shading(uint16_t colors, const bitmap &destination)
{
    const int16_t format =
        is_hardware_pixel_format(destination.pixel_format) ? get_shapes_pixel_format() : destination.pixel_format;
    if (format == picture.shading_format)
        return picture.shading;
    color_table table = picture.colors;
    for (int32_t number = 0; number < picture.reserved_count; ++number)
        table.colors[picture.reserved[number]] = get_symbol_color(number, colors);
    table.color_count = maximum_colors;
    const bool is_16_bit = format == pixel_format_555 || format == pixel_format_565;
    build_brightness_shading_table(
        is_16_bit ? int16_t{16} : int16_t{32}, format, 1, table, picture.shading, {no_tint, 0, black_color}, 0, black_color);
    picture.shading_format = format;
    return picture.shading;
}

point2d get_overhead_point(const world_point2d &point)
{
    const bitmap &base = picture.base;
    return {static_cast<int16_t>(base.width - int64_t{point.x} * (base.width - 1) / loaded_mesh.width() - picture.window_x),
        static_cast<int16_t>(int64_t{point.y} * (base.height - 1) / loaded_mesh.height() - picture.window_y)};
}

world_point2d get_point_under_overhead_pixel(int32_t x, int32_t y)
{
    const int32_t width = loaded_mesh.width(), height = loaded_mesh.height();
    return {std::clamp(width - (x + picture.window_x) * width / picture.base.width - 1, 0, width - 1),
        std::clamp((y + picture.window_y) * height / picture.base.height, 0, height - 1)};
}

bool overhead_pixel_is_seen(int32_t x, int32_t y)
{
    const uint8_t *pixel = get_composed_pixel(x, y);
    return pixel && (*pixel || !picture.shows_explored_only);
}

point2d get_overhead_centering() { return picture.centering; }

} // namespace vask
