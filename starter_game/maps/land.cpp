#include "starter_game/maps/land.h"

#include "starter_game/art/solids.h"

#include <algorithm>
#include <cmath>
#include <future>

namespace starter_game {

using namespace vask;

const vector3 sun = normalize({-0.45, 0.6, 0.62});

namespace {

constexpr int32_t texels_per_cell = 8, texture_size = 256;
constexpr double cell_size = 512;

constexpr paint lush_grass = {86, 106, 56}, dry_grass = {130, 126, 76}, leaf_litter = {84, 82, 48}, earth = {122, 96, 66},
                dark_earth = {92, 68, 46}, gravel = {140, 132, 118}, rock = {122, 114, 108}, dark_rock = {78, 72, 74},
                sand = {158, 142, 102}, shallow_water = {104, 122, 98}, deep_water = {38, 62, 74}, foam = {158, 170, 156};

uint32_t scramble(int32_t x, int32_t y, uint32_t seed)
{
    uint32_t h = static_cast<uint32_t>(x) * 0x9E3779B1u ^ static_cast<uint32_t>(y) * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return h ^ h >> 15;
}

double chance(int32_t x, int32_t y, uint32_t seed) { return (scramble(x, y, seed) >> 8) / 16777216.0; }

double blend(double a, double b, double t) { return a + (b - a) * t; }

void add_mixing_tables(collection_contents &contents)
{
    const color_table &palette = contents.color_tables[0];
    color_finder find(palette);
    const auto find_between = [&](const rgb_color &a, const rgb_color &b, int32_t parts_of_b) {
        const auto mix_channel = [parts_of_b](int32_t from, int32_t to) {
            return static_cast<uint8_t>((from * (4 - parts_of_b) + to * parts_of_b) >> 10);
        };
        return find({mix_channel(a.red, b.red), mix_channel(a.green, b.green), mix_channel(a.blue, b.blue)});
    };
    constexpr rgb_color blood = {0x7000, 0x0C00, 0x0800, 0};
    for (const rgb_color &color : palette.colors) {
        contents.blood_table.push_back(find_between(color, blood, 3));
        for (const rgb_color &other : palette.colors)
            contents.blend_table.push_back(find_between(color, other, 2));
    }
}

} // namespace

double smooth_step(double from, double to, double x)
{
    const double t = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

double noise(double x, double y, uint32_t seed)
{
    const double fx = std::floor(x), fy = std::floor(y);
    const auto ix = static_cast<int32_t>(fx), iy = static_cast<int32_t>(fy);
    const double tx = smooth_step(0, 1, x - fx), ty = smooth_step(0, 1, y - fy);
    return blend(blend(chance(ix, iy, seed), chance(ix + 1, iy, seed), tx),
        blend(chance(ix, iy + 1, seed), chance(ix + 1, iy + 1, seed), tx), ty);
}

double rough_noise(double x, double y, uint32_t seed, int32_t octaves)
{
    double sum = 0, weight = 1, total = 0;
    for (int32_t i = 0; i < octaves; ++i, x *= 2.03, y *= 2.03, weight /= 2) {
        sum += weight * noise(x, y, seed + static_cast<uint32_t>(i));
        total += weight;
    }
    return sum / total;
}

double get_rim(double x, double y, double size)
{
    const double to_edge = std::min({x, y, size - x, size - y}) + 4 * (noise(x * 0.25, y * 0.25, 40) - 0.5);
    return smooth_step(12, 4, to_edge);
}

double get_mound(double x, double y, double center_x, double center_y, double radius)
{
    const double dx = x - center_x, dy = y - center_y;
    return smooth_step(radius, radius * 0.15, std::sqrt(dx * dx + dy * dy) + 1.6 * noise(x * 0.35, y * 0.35, 15));
}

land::land(const land_plan &land_plan) : plan(land_plan)
{
    for (int32_t y = 0; y <= rows(); ++y)
        for (int32_t x = 0; x <= columns(); ++x) // the far edge's vertices are not stored: they lie at 0
            heights.push_back(x == columns() || y == rows() ? 0 : std::floor(plan.get_height(x, y)));
    shine();
}

double land::get_height(double x, double y) const
{
    const int32_t ix = std::clamp(static_cast<int32_t>(x), 0, columns() - 1),
                  iy = std::clamp(static_cast<int32_t>(y), 0, rows() - 1);
    const double fx = x - ix, fy = y - iy;
    const double h00 = get_vertex(ix, iy), h10 = get_vertex(ix + 1, iy), h01 = get_vertex(ix, iy + 1),
                 h11 = get_vertex(ix + 1, iy + 1);
    if ((ix ^ iy) & 1)
        return fx + fy < 1 ? h00 + (h10 - h00) * fx + (h01 - h00) * fy : h11 + (h01 - h11) * (1 - fx) + (h10 - h11) * (1 - fy);
    return fy > fx ? h01 + (h11 - h01) * fx + (h00 - h01) * (1 - fy) : h10 + (h00 - h10) * (1 - fx) + (h11 - h10) * fy;
}

double land::get_smooth(const std::vector<double> &values, double x, double y) const
{
    const int32_t ix = std::clamp(static_cast<int32_t>(x), 0, columns() - 1),
                  iy = std::clamp(static_cast<int32_t>(y), 0, rows() - 1);
    const auto get = [&](int32_t column, int32_t row) { return values[static_cast<size_t>(row * (columns() + 1) + column)]; };
    return blend(blend(get(ix, iy), get(ix + 1, iy), x - ix), blend(get(ix, iy + 1), get(ix + 1, iy + 1), x - ix), y - iy);
}

double land::get_slope(double x, double y) const { return get_smooth(slopes, x, y); }

void land::shine()
{
    for (int32_t y = 0; y <= rows(); ++y)
        for (int32_t x = 0; x <= columns(); ++x) {
            const int32_t west = std::max(x - 1, 0), east = std::min(x + 1, columns() - 1), north = std::max(y - 1, 0),
                          south = std::min(y + 1, rows() - 1);
            const double height = std::max(get_vertex(std::min(x, columns() - 1), std::min(y, rows() - 1)), plan.water_level);
            const auto surface = [&](int32_t column, int32_t row) {
                return std::max(get_vertex(column, row), plan.water_level);
            };
            const double east_fall = (surface(west, std::min(y, south)) - surface(east, std::min(y, south))) / (2 * cell_size);
            const double south_fall = (surface(std::min(x, east), north) - surface(std::min(x, east), south)) / (2 * cell_size);
            slopes.push_back(std::sqrt(east_fall * east_fall + south_fall * south_fall));
            const vector3 normal = normalize({east_fall, south_fall, 0.55}); // steeper than it is: gentle hills show too
            double shine = std::max(0.0, dot(normal, sun)) / sun.z;

            // Hills between here and the sun take its light, and those near the ray some of it.
            double clearance = 1;
            for (int32_t step = 1; step <= 12; ++step) {
                const int32_t column = x + static_cast<int32_t>(std::floor(sun.x * step * 1.4 + 0.5)),
                              row = y + static_cast<int32_t>(std::floor(sun.y * step * 1.4 + 0.5));
                if (column < 0 || row < 0 || column >= columns() || row >= rows())
                    break;
                const double above = height + sun.z * step * 1.4 * cell_size - surface(column, row);
                clearance = std::min(clearance, 0.5 + above / 200);
            }
            shine *= std::clamp(clearance, 0.0, 1.0);
            light.push_back(0.42 + 0.58 * shine);
        }
}

// Whatever stands in the water or close to it is mirrored in it.
void land::mark_reflective_cells(mesh_file &mesh) const
{
    constexpr int32_t reach = 3;
    const auto has_water_near = [&](int32_t x, int32_t y) {
        for (int32_t near_y = std::max(y - reach, 0); near_y <= std::min(y + reach, rows() - 1); ++near_y)
            for (int32_t near_x = std::max(x - reach, 0); near_x <= std::min(x + reach, columns() - 1); ++near_x)
                if (cell_has_media(mesh.cells[static_cast<size_t>(near_y * columns() + near_x)]))
                    return true;
        return false;
    };
    for (int32_t y = 0; y < rows(); ++y)
        for (int32_t x = 0; x < columns(); ++x)
            if (has_water_near(x, y))
                mesh.cells[static_cast<size_t>(y * columns() + x)].flags |= cell_is_reflective;
}

void land::shape_mesh(mesh_file &mesh) const
{
    const auto get_depth = [this](int32_t x, int32_t y) { return plan.water_level - get_vertex(x, y); };
    const auto get_ground_type = [this](double x, double y) -> int32_t {
        const double slope = get_slope(x, y);
        return slope > 1.1 ? terrain_walking_impassable
            : slope > 0.62 ? terrain_steep
            : slope > 0.36 ? terrain_sloped
                           : terrain_grass;
    };
    const auto get_water_type = [](double depth) -> int32_t {
        return depth < 90 ? terrain_dwarf_depth_media
            : depth < 150 ? terrain_human_depth_media
            : depth < 230 ? terrain_giant_depth_media
                          : terrain_really_deep_media;
    };
    for (int32_t y = 0; y < rows(); ++y)
        for (int32_t x = 0; x < columns(); ++x) {
            mesh_cell &cell = mesh.cells[static_cast<size_t>(y * columns() + x)];
            cell.height = static_cast<int16_t>(get_vertex(x, y));
            cell.media_height = static_cast<int16_t>(plan.water_level);
            const double d00 = get_depth(x, y), d10 = get_depth(x + 1, y), d01 = get_depth(x, y + 1),
                         d11 = get_depth(x + 1, y + 1);
            const bool is_odd = (x ^ y) & 1;
            const double triangles[2][3] = {{d00, d01, is_odd ? d10 : d11}, {d11, d10, is_odd ? d01 : d00}};
            int32_t types[2], flags = 0;
            for (int32_t i = 0; i < 2; ++i) {
                const double *depths = triangles[i];
                const bool is_water = std::min({depths[0], depths[1], depths[2]}) > 0 && x < columns() - 1 && y < rows() - 1;
                types[i] = is_water ? get_water_type((depths[0] + depths[1] + depths[2]) / 3) : get_ground_type(x, y);
                if (is_water)
                    flags |= i ? cell_second_triangle_has_media : cell_first_triangle_has_media;
            }
            cell.flags = static_cast<uint16_t>(flags | types[0] << 4 | types[1]);
        }
    mark_reflective_cells(mesh);

    for (int32_t y = 0; y < rows() * texels_per_cell; ++y) {
        bool was_wet = false;
        for (int32_t x = 0; x < columns() * texels_per_cell; ++x) {
            const bool is_wet = get_height((x + 0.5) / texels_per_cell, (y + 0.5) / texels_per_cell) < plan.water_level;
            if (is_wet != was_wet)
                mesh.media_coverage.push_back(static_cast<uint16_t>(x));
            was_wet = is_wet;
        }
        mesh.media_coverage.push_back(static_cast<uint16_t>(columns() * texels_per_cell));
    }
}

namespace {

constexpr paint grass_tips = {150, 152, 84}, fallen_leaves = {128, 88, 44}, wet_sand = {112, 98, 70};

// What single texels show: tufts with their light tips and dark feet, pebbles, fallen leaves. It stays
// close to the ground's own colour, so that it melts into it far away.
paint add_ground_detail(paint color, const ground_cover &cover, double x, double y, double growth)
{
    const auto column = static_cast<int32_t>(x * texels_per_cell), row = static_cast<int32_t>(y * texels_per_cell);
    const double here = chance(column, row, 1), behind = chance(column, row - 1, 1), before = chance(column + 1, row, 1);
    const double bare = std::max({cover.road, cover.stones, cover.rock, cover.field}), green = 1 - bare;
    const double tuft = 0.97 - 0.16 * growth;
    if (here > tuft)
        color = mix(color, grass_tips, 0.2 * green);
    else if (behind > tuft || before > tuft)
        color = color * (1 - 0.09 * green);
    if (cover.forest > 0.3 && here < 0.09)
        color = mix(color, fallen_leaves, 0.32 * green);
    if (bare > 0.3) { // pebbles, each with its shadow
        if (here > 0.94)
            color = mix(color, gravel * 1.12, 0.55 * bare);
        else if (behind > 0.94)
            color = color * (1 - 0.16 * bare);
    }
    return color * (0.93 + 0.14 * before);
}

} // namespace

lit_paint land::look_at(double x, double y) const
{
    const ground_cover cover = plan.get_cover(x, y);
    const double fine_x = x * texels_per_cell, fine_y = y * texels_per_cell;
    const double speckle = noise(fine_x * 0.45, fine_y * 0.45, 2), patch = rough_noise(x * 0.22, y * 0.22, 3, 3),
                 growth = noise(x * 0.7, y * 0.7, 8);

    starter_game::paint color = mix(lush_grass, dry_grass, std::clamp(1.9 * patch - 0.45 + 0.3 * (speckle - 0.5), 0.0, 1.0));
    color = mix(color, leaf_litter, cover.forest * std::clamp(0.5 + speckle, 0.0, 1.0));
    if (cover.field > 0)
        color = mix(color, mix(dark_earth, dry_grass, 0.5 + 0.5 * sine(y * 600)), cover.field);
    color = mix(color, mix(earth, gravel, 0.2 + 0.35 * speckle), cover.road) * (1 - 0.24 * cover.ruts);
    color = mix(color, gravel, cover.stones);
    const double slope = get_slope(x, y) + 0.25 * (speckle - 0.5);
    const double rocks = std::max(cover.rock, smooth_step(0.5, 0.85, slope));
    color = mix(color, mix(dark_rock, rock, rough_noise(x * 0.9, y * 0.9, 5, 3) * 1.6 - 0.3), rocks);

    // The bank: grass hangs over bare earth, then wet sand, and a thin seam of foam.
    const double depth = plan.water_level - get_height(x, y), ragged = depth + 26 * (speckle - 0.5) + 30 * (growth - 0.5);
    const double bank = smooth_step(-52, -26, ragged);
    color = mix(color, mix(sand, wet_sand, smooth_step(-26, -4, ragged)), bank);
    if (depth <= 0)
        color = add_ground_detail(color, cover, x, y, growth * (1 - bank) * (1 - rocks));

    double light_here = get_smooth(light, x, y) * (0.95 + 0.1 * speckle) * (1 - 0.36 * cover.shade);
    if (depth > 0) {
        const double ripple = rough_noise(x * 2.6, y * 1.1, 7, 3),
                     murky = depth + 70 * (rough_noise(x * 0.5, y * 0.5, 9, 2) - 0.5);
        color = mix(mix(wet_sand, shallow_water, 0.35), mix(shallow_water, deep_water, smooth_step(20, 190, murky)),
            smooth_step(0, 42, murky));
        color = mix(color, foam, 0.5 * smooth_step(9, 2, depth + 8 * (speckle - 0.5)) + 0.14 * smooth_step(0.55, 0.8, ripple));
        light_here = 0.86 + 0.12 * ripple;
    }
    return {color, light_here};
}

collection_contents land::paint() const
{
    const int32_t width = columns() * texels_per_cell, height = rows() * texels_per_cell;
    std::vector<color_sample> colors(static_cast<size_t>(width * height));
    std::vector<uint8_t> shadows(colors.size());

    const auto paint_rows = [&](int32_t first, int32_t end) {
        for (int32_t ty = first; ty < end; ++ty)
            for (int32_t tx = 0; tx < width; ++tx) {
                const lit_paint seen = look_at((tx + 0.5) / texels_per_cell, (ty + 0.5) / texels_per_cell);
                const auto texel = static_cast<size_t>(ty * width + tx);
                colors[texel] = to_sample(seen.color);
                shadows[texel] = static_cast<uint8_t>(std::clamp(seen.light * 238, 0.0, 255.0));
            }
    };
    std::vector<std::future<void>> strips;
    for (int32_t row = 0; row < height; row += texture_size)
        strips.push_back(std::async(std::launch::async, paint_rows, row, row + texture_size));
    for (std::future<void> &strip : strips)
        strip.get();

    collection_contents contents;
    contents.flags = collection_holds_terrain;
    std::vector<color_sample> samples;
    for (size_t i = 0; i < colors.size(); i += colors.size() / 40000)
        samples.push_back(colors[i]);
    constexpr color_sample battle_colors[] = {// blood and soot, which are left on it
        {36, 12, 10}, {48, 16, 13}, {60, 20, 16}, {72, 24, 19}, {84, 28, 22}, {18, 16, 12}, {32, 28, 21}, {46, 42, 30},
        {60, 58, 38}, {72, 72, 46}};
    constexpr size_t mixed_colors = maximum_colors - std::size(battle_colors);
    color_table &palette = contents.color_tables.emplace_back();
    fill_palette(samples, palette, 1, mixed_colors - 1);
    std::ranges::transform(battle_colors, palette.colors + mixed_colors, get_rgb);
    color_finder find(palette);

    for (int32_t submesh = 0; submesh < plan.submesh_width * plan.submesh_height; ++submesh) {
        owned_bitmap colored = new_bitmap(texture_size, texture_size, 0, pixel_format_8_bit);
        owned_bitmap shaded = new_bitmap(texture_size, texture_size, 0, pixel_format_8_bit);
        const int32_t left = submesh % plan.submesh_width * texture_size, top = submesh / plan.submesh_width * texture_size;
        for (int32_t y = 0; y < texture_size; ++y)
            for (int32_t x = 0; x < texture_size; ++x) {
                const auto texel = static_cast<size_t>((top + y) * width + left + x);
                const color_sample &color = colors[texel];
                get_bitmap_row(colored, y)[x] = find(color);
                get_bitmap_row(shaded, y)[x] = shadows[texel];
            }
        add_collection_bitmap(contents, "ground", std::move(colored));
        add_collection_bitmap(contents, "light", std::move(shaded));
    }
    add_mixing_tables(contents);
    return contents;
}

collection_contents land::draw_overview(int32_t size) const
{
    constexpr int32_t colors_used = 200; // the map's symbols take others
    constexpr starter_game::paint treetops = {48, 70, 34};
    std::vector<color_sample> colors;
    for (int32_t py = 0; py < size; ++py)
        for (int32_t px = 0; px < size; ++px) { // east lies to the left
            starter_game::paint sum = {};
            for (const double dy : {0.25, 0.75})
                for (const double dx : {0.25, 0.75}) {
                    const double x = columns() - 1 - (px + dx) * (columns() - 1) / size, y = (py + dy) * (rows() - 1) / size;
                    const lit_paint seen = look_at(x, y);
                    sum = sum + mix(seen.color, treetops, 0.65 * plan.get_cover(x, y).forest) * (seen.light * 0.29);
                }
            colors.push_back(to_sample(sum));
        }
    collection_contents contents;
    std::vector<color_sample> samples = colors;
    fill_palette(samples, contents.color_tables.emplace_back(), 1, colors_used);
    color_finder find(contents.color_tables[0]);
    owned_bitmap picture = new_bitmap(static_cast<int16_t>(size), static_cast<int16_t>(size), 0, pixel_format_8_bit);
    for (int32_t y = 0; y < size; ++y)
        for (int32_t x = 0; x < size; ++x)
            get_bitmap_row(picture, y)[x] = find(colors[static_cast<size_t>(y * size + x)]);
    const int16_t bitmap = add_collection_bitmap(contents, "overview", std::move(picture));
    sequence_header header;
    header.view_count = header.frame_count = 1;
    add_collection_sequence(contents, "overview", header, std::array{add_bitmap_instance(contents, bitmap, 0, 0)});
    return contents;
}

} // namespace starter_game
