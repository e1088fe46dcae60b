#include "images/collections.h"

#include "cseries/errors.h"
#include "cseries/memory.h"
#include "images/hardware_drawing.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t lit_row_count = 64;

struct {
    int16_t bits_per_pixel = 16;
    int16_t pixel_format = pixel_format_565;
    shading_light landscape_light = {230, {0, 0, 3932, 0}, 0xF333, 25, {65535, 41287, 0, 0}};

    // A unit is drawn through the row of its state: normal, turned to stone, paralysed, under water.
    shading_tint tints[number_of_shading_tints] = {
        {no_tint, 0, {0, 0, 0, 0}},
        {tint_by_luminance, 224, {47840, 51772, 48495, 0}},
        {tint_by_luminance, 192, {41942, 19005, 48495, 0}},
        {tint_flat, 128, {0, 0, 32768, 0}},
        {tint_by_luminance, 192, {16962, 14906, 13107, 0}},
    };
} shapes;

constexpr int32_t get_row_bytes(int32_t bits_per_pixel) { return maximum_colors * bits_per_pixel / 8; }
int32_t get_light_level_count() { return shapes.bits_per_pixel == 32 ? 256 : 64; }

// The new table with room for its pixels; null, and reported, when the collection has too many.
shading_table *add_shading_table(int32_t collection, int16_t kind, int32_t row_count, int32_t bits_per_pixel)
{
    loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded)
        return nullptr;
    if (loaded->shading_tables.size() >= maximum_shading_tables) {
        report_error(error_array_full, __FILE__, __LINE__, "can't add more than #%d color tables (%s collection).",
            maximum_shading_tables, get_collection_name(static_cast<int16_t>(collection)));
        return nullptr;
    }
    shading_table &table = loaded->shading_tables.emplace_back();
    table.kind = kind;
    table.row_count = row_count;
    table.row_bytes = get_row_bytes(bits_per_pixel);
    table.pixels.resize(static_cast<size_t>(row_count) * static_cast<size_t>(table.row_bytes));
    return &table;
}

int16_t get_last_table_index(int32_t collection)
{
    return static_cast<int16_t>(get_loaded_collection(collection)->shading_tables.size() - 1);
}

void fill_tinted_row(shading_table &table, int32_t tint)
{
    build_brightness_shading_table(shapes.bits_per_pixel, shapes.pixel_format, 1, table.colors,
        table.pixels.data() + tint * table.row_bytes, shapes.tints[tint], table.map_tint_amount, table.map_tint);
}

int16_t find_tinted_table(int32_t collection, const color_table &colors, uint16_t map_tint_amount, const rgb_color &map_tint)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded)
        return NONE;
    const auto found = std::ranges::find_if(loaded->shading_tables, [&](const shading_table &it) {
        return it.kind == shading_table_tinted && it.map_tint_amount == map_tint_amount &&
            (map_tint_amount == 0 || it.map_tint == map_tint) && std::ranges::equal(it.colors.colors, colors.colors);
    });
    return found == loaded->shading_tables.end() ? int16_t{NONE} : static_cast<int16_t>(found - loaded->shading_tables.begin());
}

// Kinds of unit that share a figure share its tables too.
int16_t add_table_of_colors(
    int32_t collection, const color_table &colors, int16_t kind, uint16_t map_tint_amount, const rgb_color &map_tint)
{
    const bool is_tinted = kind == shading_table_tinted;
    if (const int16_t existing = is_tinted ? find_tinted_table(collection, colors, map_tint_amount, map_tint) : NONE;
        existing != NONE)
        return existing;
    shading_table *table = add_shading_table(
        collection, kind, is_tinted ? number_of_shading_tints : get_light_level_count(), shapes.bits_per_pixel);
    if (!table)
        return NONE;
    if (is_tinted) {
        table->colors = colors;
        table->map_tint_amount = map_tint_amount;
        table->map_tint = map_tint;
        for (int32_t tint = 0; tint < number_of_shading_tints; ++tint)
            fill_tinted_row(*table, tint);
    } else {
        build_shading_table(shapes.bits_per_pixel, shapes.pixel_format, static_cast<int16_t>(table->row_count), colors,
            table->pixels.data(), shapes.landscape_light);
    }
    return get_last_table_index(collection);
}

color_table get_changed_colors(const loaded_collection &collection, std::span<const rgb_color> hue_values)
{
    color_table colors;
    apply_hue_changes(collection.color_tables[0], colors, collection.hue_changes, hue_values);
    return colors;
}

bool takes_hue(uint16_t change_flags, uint16_t wanted, const rgb_color &player_color)
{
    return change_flags & wanted && !(player_color.flags & color_leaves_hue_unchanged);
}

bool hue_is_in_range(uint16_t hue, uint16_t first, uint16_t end)
{
    return first <= end ? hue >= first && hue < end : hue >= first || hue < end;
}

} // namespace

void set_shapes_pixel_format()
{
    shapes.pixel_format = get_hardware_shading_pixel_format();
    shapes.bits_per_pixel = static_cast<int16_t>(8 * get_pixel_format_bytes(shapes.pixel_format));
}

int16_t get_shapes_pixel_format() { return shapes.pixel_format; }

void set_shading_tint(int16_t entry, const shading_tint &tint)
{
    if (entry < 0 || entry >= number_of_shading_tints)
        return;
    shapes.tints[entry] = tint;
    for (int32_t index = 0; index < maximum_collections; ++index) // some are loaded before the map's media
        if (loaded_collection *loaded = get_loaded_collection(index))
            for (shading_table &table : loaded->shading_tables)
                if (table.kind == shading_table_tinted)
                    fill_tinted_row(table, entry);
}

int16_t add_collection_shading_table(int32_t collection, std::span<const rgb_color> hue_values, int16_t kind,
    uint16_t map_tint_amount, const rgb_color &map_tint)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded)
        return NONE;
    if (hue_values.empty() && !loaded->shading_tables.empty())
        return 0;
    return add_table_of_colors(collection, get_changed_colors(*loaded, hue_values), kind, map_tint_amount, map_tint);
}

std::vector<rgb_color> get_player_hue_values(
    int32_t collection, std::span<const rgb_color> default_hue_values, const rgb_color &primary, const rgb_color &secondary)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded)
        return {};
    std::vector<rgb_color> hue_values(loaded->hue_changes.size(), rgb_color{0, 0, 0, color_leaves_hue_unchanged});
    for (size_t i = 0; i < hue_values.size(); ++i) {
        const uint16_t flags = loaded->hue_changes[i].flags;
        if (takes_hue(flags, hue_change_takes_primary_color, primary))
            hue_values[i] = primary;
        else if (takes_hue(flags, hue_change_takes_secondary_color, secondary))
            hue_values[i] = secondary;
        else if (i < default_hue_values.size())
            hue_values[i] = default_hue_values[i];
    }
    return hue_values;
}

int16_t add_player_color_shading_table(int32_t collection, std::span<const rgb_color> default_hue_values,
    const rgb_color &primary, const rgb_color &secondary, int16_t kind, uint16_t map_tint_amount, const rgb_color &map_tint)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded)
        return NONE;
    const auto hue_values = get_player_hue_values(collection, default_hue_values, primary, secondary);
    return add_table_of_colors(collection, get_changed_colors(*loaded, hue_values), kind, map_tint_amount, map_tint);
}

int16_t add_lit_shading_table(int32_t collection, const shading_light &light)
{
    shading_table *table = add_shading_table(collection, shading_table_lit, lit_row_count, 16);
    if (!table)
        return NONE;
    const int16_t format = shapes.bits_per_pixel == 16 ? shapes.pixel_format : int16_t{pixel_format_565};
    build_shading_table(16, format, lit_row_count, *get_collection_color_table(collection), table->pixels.data(), light);
    shapes.landscape_light = light;
    return get_last_table_index(collection);
}

const void *get_collection_shading_table(int32_t collection, int32_t table, int32_t level)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded || table < 0)
        return nullptr;
    if (table == 0 && loaded->shading_tables.empty())
        add_collection_shading_table(collection, {}, shading_table_tinted);
    if (table >= static_cast<int32_t>(loaded->shading_tables.size()))
        return nullptr;
    const shading_table &found = loaded->shading_tables[static_cast<size_t>(table)];
    return found.pixels.data() + std::clamp(level, 0, found.row_count - 1) * found.row_bytes;
}

const void *get_collection_brightest_shading(int32_t collection, int32_t table)
{
    const auto *first_row = static_cast<const uint8_t *>(get_collection_shading_table(collection, table, 0));
    if (!first_row)
        return nullptr;
    const shading_table &found = get_loaded_collection(collection)->shading_tables[static_cast<size_t>(table)];
    return found.kind == shading_table_tinted ? first_row : first_row + (found.row_count - 1) * found.row_bytes;
}

void *new_collection_color_lookup(int32_t collection, std::span<const rgb_color> hue_values, bool is_16_bit)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    void *lookup = loaded ? new_pointer(maximum_colors * sizeof(uint32_t)) : nullptr;
    if (!lookup)
        return nullptr;
    const int16_t bits = is_16_bit ? int16_t{16} : shapes.bits_per_pixel;
    const int16_t format = is_16_bit ? int16_t{pixel_format_565} : shapes.pixel_format;
    build_brightness_shading_table(
        bits, format, 1, get_changed_colors(*loaded, hue_values), lookup, {no_tint, 0, black_color}, 0, black_color);
    return lookup;
}

void dispose_collection_color_lookup(void *lookup) { dispose_pointer(lookup); }

const void *get_collection_color_lookup(int32_t collection, std::span<const rgb_color> hue_values, bool is_16_bit)
{
    constexpr size_t maximum_color_lookups = 32;
    loaded_collection *loaded = get_loaded_collection(collection);
    if (!loaded)
        return nullptr;
    std::vector<color_lookup> &lookups = loaded->color_lookups;
    for (const color_lookup &lookup : lookups)
        if (lookup.is_16_bit == is_16_bit && std::ranges::equal(lookup.hue_values, hue_values))
            return lookup.pixels.get();
    if (lookups.size() == maximum_color_lookups)
        lookups.erase(lookups.begin());
    owned_pointer<void> pixels(new_collection_color_lookup(collection, hue_values, is_16_bit));
    lookups.push_back({{hue_values.begin(), hue_values.end()}, is_16_bit, std::move(pixels)});
    return lookups.back().pixels.get();
}

color_table *get_collection_color_table(int32_t collection)
{
    loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? &loaded->color_tables[0] : nullptr;
}

const uint8_t *get_collection_blend_table(int32_t collection)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    return loaded && !loaded->blend_table.empty() ? loaded->blend_table.data() : nullptr;
}

const uint8_t *get_collection_blood_table(int32_t collection)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    return loaded && !loaded->blood_table.empty() ? loaded->blood_table.data() : nullptr;
}

void build_hue_change_mask(const color_table &colors, hue_change &change)
{
    std::fill(std::begin(change.colors), std::end(change.colors), uint8_t{0});
    for (int32_t i = 0; i < colors.color_count; ++i) {
        hsv_color color;
        rgb_to_hsv(colors.colors[i], color);
        if (color.saturation > change.minimum_saturation && hue_is_in_range(color.hue, change.first_hue, change.end_hue))
            change.colors[i / 8] |= static_cast<uint8_t>(1 << i % 8);
    }
}

void apply_hue_changes(
    const color_table &colors, color_table &result, std::span<const hue_change> changes, std::span<const rgb_color> hue_values)
{
    result = colors;
    for (size_t k = 0; k < std::min(changes.size(), hue_values.size()); ++k) {
        const hue_change &change = changes[k];
        if (hue_values[k].flags & color_leaves_hue_unchanged)
            continue;
        hsv_color target;
        rgb_to_hsv(hue_values[k], target);
        for (int32_t i = 0; i < maximum_colors; ++i) {
            if (!(change.colors[i / 8] & 1 << i % 8))
                continue;
            hsv_color color;
            rgb_to_hsv(result.colors[i], color);
            const int32_t offset =
                target.flags & color_reverses_hue ? change.reference_hue - color.hue : color.hue - change.reference_hue;
            color.hue = static_cast<uint16_t>(target.hue + offset);
            color.saturation = static_cast<uint16_t>(uint32_t{target.saturation} * color.saturation >> 16);
            color.value = static_cast<uint16_t>(uint32_t{target.value} * color.value >> 16);
            hsv_to_rgb(color, result.colors[i]);
        }
    }
}

} // namespace vask
