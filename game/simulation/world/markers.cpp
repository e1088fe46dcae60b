#include "simulation/world/markers.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "cseries/sorting.h"
#include "definitions/loading_progress.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/match/game_data.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"
#include "simulation/world/sound_sources.h"

#include <algorithm>

namespace vask {

namespace {

constexpr uint16_t first_assigned_identifier = 1000;
constexpr int loading_steps = 32;
constexpr int16_t usual_objects = 4096;

// clang-format off
const int16_t marker_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, _2byte, _4byte, _4byte, _4byte,
    _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, 26, 2, _end_bs_array,
};
// clang-format on
const registered_byte_swap_definition marker_byte_swapping{"marker data", sizeof(marker_data), marker_codes};

const int16_t palette_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _2byte, 2, _4byte, 12, 4, _end_bs_array};
const registered_byte_swap_definition palette_byte_swapping{
    "marker palette entry", sizeof(marker_palette_entry), palette_codes};

struct marker_type_definition {
    tag group = no_tag;
    const char *name = "Unused";
    const data_array *records = nullptr;                     // of its instances
    void (*prepare_entry)(marker_palette_entry *) = nullptr; // resolves its definition
    int16_t (*create)(marker_data *) = nullptr;
    void (*remove)(int16_t instance) = nullptr;
    bool has_user_word = false; // the first of its user data
};

const marker_type_definition marker_types[number_of_marker_types] = {
    {no_tag, "Observer"}, // the observer looks for its marker itself
    {"scen"_tag, "Scenery", &objects, prepare_scenery_palette_entry, new_scenery_from_marker, delete_object},
    {},
    {"unit"_tag, "Unit", &monsters, prepare_unit_marker_palette_entry, new_monster},
    {},
    {"amso"_tag, "Sound Source", &sound_sources, prepare_sound_source_palette_entry, create_sound_source, nullptr, true},
    {"mode"_tag, "Model", &models, prepare_model_palette_entry, new_model_from_marker, delete_model, true},
    {},
    {},
    {"proj"_tag, "projectile", &projectiles, prepare_projectile_marker_palette_entry, new_projectile_from_marker,
        delete_object},
    {"lpgr"_tag, "local projectile group", &local_projectile_groups, prepare_local_projectile_group_marker_palette_entry,
        new_local_projectile_group_at_marker, delete_local_projectile_group},
    {"anim"_tag, "model animation", &model_animations, prepare_model_animation_palette_entry, new_model_animation_from_marker,
        delete_model_animation},
};

const marker_type_definition &get_type(int16_t type)
{
    static const marker_type_definition unknown;
    return type >= 0 && type < number_of_marker_types ? marker_types[type] : unknown;
}

std::span<marker_palette_entry> get_palette()
{
    mesh_file *mesh = get_loaded_mesh_file();
    return mesh ? std::span(mesh->palette) : std::span<marker_palette_entry>();
}

void swap_user_data(marker_data &marker)
{
    if (get_type(marker.type).has_user_word)
        marker.user_data[0] = static_cast<int16_t>(swap_bytes(static_cast<uint16_t>(marker.user_data[0])));
}

constexpr bool matches(int32_t wanted, int32_t value) { return wanted == NONE || wanted == value; }

} // namespace

void initialize_markers() {}

std::span<marker_data> get_marker_list()
{
    mesh_file *mesh = get_loaded_mesh_file();
    return mesh ? std::span(mesh->markers) : std::span<marker_data>();
}

void reset_map_markers()
{
    for (marker_palette_entry &entry : get_palette()) {
        entry.instance_count = 0;
        entry.definition = NONE;
    }
    assign_marker_identifiers();
}

void assign_marker_identifiers()
{
    uint16_t next[number_of_marker_types];
    std::fill(std::begin(next), std::end(next), first_assigned_identifier);
    for (marker_data &marker : get_marker_list())
        if (marker.identifier == 0 && marker.type >= 0 && marker.type < number_of_marker_types)
            marker.identifier = next[marker.type]++;
}

void place_map_markers()
{
    for (int16_t type = 0; type < number_of_marker_types; ++type) {
        step_loading_progress();
        const marker_type_definition &definition = marker_types[type];
        if (definition.prepare_entry)
            for (marker_palette_entry &entry : get_palette())
                if (entry.type == type)
                    definition.prepare_entry(&entry);
        int32_t left_out = 0;
        for (marker_data &marker : get_marker_list())
            if (marker.type == type) {
                marker.instance = NONE;
                const bool is_full = definition.records &&
                    (definition.records->active_count == definition.records->maximum_count ||
                        objects.active_count == objects.maximum_count);
                left_out += create_marker_instance(&marker) == NONE && is_full;
            }
        if (left_out)
            log_message(__FILE__, __LINE__,
                "the map has room for %d of the kind '%s' and %d things in all: up to %d are missing",
                definition.records->maximum_count, definition.name, objects.maximum_count, left_out);
    }
    // A map that has room for its own things with fewer keeps to them: a shot that finds no room can decide a battle, and films
    // and saved games of today have to stay theirs.
    if (objects.high_water_count < usual_objects)
        objects.maximum_count = usual_objects;
    complete_mesh_lod_data();
    for (int step = number_of_marker_types; step < loading_steps; ++step)
        step_loading_progress();
}

int16_t create_marker_instance(marker_data *marker)
{
    const marker_type_definition &type = get_type(marker->type);
    if (!type.create || !get_marker_palette_entry(marker->type, marker->palette_index))
        return NONE;
    return type.create(marker);
}

void delete_marker_instance(marker_data *marker)
{
    const marker_type_definition &type = get_type(marker->type);
    if (type.remove && marker->instance != NONE)
        type.remove(marker->instance);
}

void initialize_marker_iterator(marker_iterator *iterator, int16_t type, int16_t palette_index, int16_t instance)
{
    *iterator = {type, palette_index, instance, 0, 0};
}

marker_data *marker_iterator_next(marker_iterator *iterator)
{
    const std::span<marker_data> markers = get_marker_list();
    while (iterator->next < std::ssize(markers)) {
        marker_data &marker = markers[static_cast<size_t>(iterator->next++)];
        if (matches(iterator->type, marker.type) && matches(iterator->palette_index, marker.palette_index) &&
            matches(iterator->instance, marker.instance)) {
            iterator->index = iterator->next - 1;
            return &marker;
        }
    }
    return nullptr;
}

void initialize_marker_palette_iterator(marker_palette_iterator *iterator, int16_t type, tag definition_tag)
{
    *iterator = {type, definition_tag, 0, NONE, 0};
}

marker_palette_entry *marker_palette_iterator_next(marker_palette_iterator *iterator)
{
    const std::span<marker_palette_entry> palette = get_palette();
    while (iterator->next < std::ssize(palette)) {
        marker_palette_entry &entry = palette[static_cast<size_t>(iterator->next++)];
        if (!matches(iterator->type, entry.type))
            continue;
        ++iterator->index_in_type;
        if (iterator->definition_tag == no_tag || iterator->definition_tag == entry.definition_tag) {
            iterator->index = iterator->next - 1;
            return &entry;
        }
    }
    return nullptr;
}

bool palette_entry_takes_part(const marker_palette_entry &entry)
{
    return !game_is_or_shows_network_game() || entry.scoring_types >> game_data->net_game_type & 1;
}

marker_palette_entry *get_marker_palette_entry(int16_t type, int16_t index)
{
    for (marker_palette_entry &entry : get_palette())
        if (entry.type == type && index-- == 0)
            return &entry;
    return nullptr;
}

marker_data *find_marker(int16_t type, uint16_t identifier)
{
    for (marker_data &marker : get_marker_list())
        if (marker.type == type && marker.identifier == identifier)
            return &marker;
    return nullptr;
}

marker_data *find_marker_by_instance(int16_t type, int16_t instance)
{
    for (marker_data &marker : get_marker_list())
        if (marker.type == type && marker.instance == instance)
            return &marker;
    return nullptr;
}

int16_t count_markers_of_type(int16_t type)
{
    const std::span<marker_data> markers = get_marker_list();
    return static_cast<int16_t>(
        std::count_if(markers.begin(), markers.end(), [&](const marker_data &marker) { return marker.type == type; }));
}

int16_t count_palette_entries_of_type(int16_t type)
{
    const std::span<marker_palette_entry> palette = get_palette();
    return static_cast<int16_t>(
        std::count_if(palette.begin(), palette.end(), [&](const marker_palette_entry &entry) { return entry.type == type; }));
}

tag get_marker_type_group(int16_t type) { return get_type(type).group; }
const char *get_marker_type_name(int16_t type) { return get_type(type).name; }

void byte_swap_markers_from_file(marker_data *markers, int32_t count)
{
    byte_swap_data(marker_byte_swapping, markers, count);
    std::for_each(markers, markers + count, swap_user_data);
}

void byte_swap_markers_to_file(marker_data *markers, int32_t count)
{
    std::for_each(markers, markers + count, swap_user_data);
    byte_swap_data(marker_byte_swapping, markers, count);
}

void byte_swap_marker_palette(marker_palette_entry *palette, int32_t count)
{
    byte_swap_data(palette_byte_swapping, palette, count);
}

void sort_markers_by_type(marker_data *markers, int32_t count)
{
    // A sorted list stays as it is: the sort would shuffle markers of one type.
    auto comes_first = [](const marker_data &a, const marker_data &b) { return a.type > b.type; };
    if (!std::is_sorted(markers, markers + count, comes_first))
        heapsort(
            markers, static_cast<uint32_t>(count), [](const marker_data &a, const marker_data &b) { return b.type - a.type; });
}

} // namespace vask
