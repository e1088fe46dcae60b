#include "images/collections.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "definitions/definition_groups.h"
#include "images/hardware_drawing.h"
#include "images/sequence_sounds.h"
#include "tag_files/local_tags.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t terrain_texture_size = 256;

bool postprocess_collection(int16_t index, collection_definition &definition);

bool bootstrap_collection(tag_identifier source, const collection_definition &, bool reads_ahead, std::vector<uint8_t> &data)
{
    return read_tag_data(source, 0, get_tag_size(source), data, reads_ahead) ||
        report_error(error_file_read, __FILE__, __LINE__, "failed to bootstrap %s collection.", get_tag_name(source));
}

// Version 3 terrain has the current layout, version 1 had nothing that has changed since.
bool convert_collection_definition(int16_t stored_version, collection_definition &definition)
{
    return stored_version == 1 || (stored_version == 3 && definition.flags & collection_holds_terrain);
}

definition_group_of<collection_definition, loaded_collection> collection_definitions{{
    .name = "collection",
    .group_tag = collection_group,
    .version = collection_version,
    .maximum = maximum_collections,
    .codes = collection_definition_codes,
    .read_data = bootstrap_collection,
    .postprocess = postprocess_collection,
    .convert = convert_collection_definition,
}};

int16_t load_sequence_sound(int16_t collection, const collection_sequence &sequence, tag sound)
{
    if (sound == no_tag)
        return NONE;
    const int16_t index = load_sound_definition(sound);
    if (index == NONE)
        report_error(error_data_missing, __FILE__, __LINE__, "failed to load sequence sound %s:%s:'%s'",
            get_collection_name(collection), sequence.name, tag_to_string(sound));
    return index;
}

// Positions in pixels become world units. What follows is part of the simulation: arrows start at
// these points.
struct pixel_scale {
    int32_t factor;
    int32_t operator()(int32_t pixels) const { return wrap_multiply(pixels, factor) >> 16; }
};

void place_instance(bitmap_instance &instance, const collection_bitmap &image, pixel_scale to_world, bool is_mirrored)
{
    const int32_t width = image.placed_width, height = image.placed_height;
    const int32_t x = instance.origin_x, y = instance.origin_y;
    int32_t left = x, right = width - x;
    if (is_mirrored) {
        std::swap(left, right);
        instance.key_point_x = static_cast<int16_t>(width - instance.key_point_x);
    }
    instance.top = static_cast<int16_t>(to_world(y));
    instance.left = static_cast<int16_t>(-to_world(left));
    instance.right = static_cast<int16_t>(to_world(right));
    instance.bottom = static_cast<int16_t>(-to_world(height - y));
}

// Views count clockwise: of 8, numbers 5 to 7 show the mirrored pictures of 3 to 1.
int32_t get_first_mirrored_view(const sequence_header &header)
{
    const int32_t views = header.view_count;
    return header.flags & sequence_is_mirrored && views >= 3 ? views / 2 + 1 : views;
}

void place_sequence_frame(
    loaded_collection &collection, collection_sequence &sequence, int32_t frame_index, pixel_scale to_world)
{
    const int32_t views = sequence.header.view_count;
    const int32_t first_mirrored_view = get_first_mirrored_view(sequence.header);
    int32_t lowest = 0, highest = 0, first = 0, sum = 0;
    for (int32_t view = 0; view < views; ++view) {
        bitmap_instance &instance = collection.instances[static_cast<size_t>(sequence.get_instance(frame_index, view))];
        const bool is_mirrored = view >= first_mirrored_view;
        if (is_mirrored) {
            instance = collection.instances[static_cast<size_t>(sequence.get_instance(frame_index, views - view))];
            instance.flags ^= instance_is_mirrored;
        }
        if (instance.bitmap != NONE)
            place_instance(instance, collection.bitmaps[static_cast<size_t>(instance.bitmap)], to_world, is_mirrored);

        const int32_t lateral = instance.key_point_x - instance.origin_x;
        lowest = view ? std::min(lowest, lateral) : lateral;
        highest = view ? std::max(highest, lateral) : lateral;
        first = view ? first : lateral;
        sum += instance.key_point_y - instance.origin_y;
    }

    // Seen from all sides the key point swings between two ends: half their distance is its distance
    // from the axis, and what view 0 does not show of it is its depth.
    const int32_t lateral = to_world(first);
    const int32_t radius = (to_world(highest) - to_world(lowest)) / 2;
    const int32_t depth_squared = wrap_subtract(wrap_multiply(radius, radius), wrap_multiply(lateral, lateral));
    sequence_frame &frame = sequence.frames[static_cast<size_t>(frame_index)];
    frame.key_lateral = static_cast<int16_t>(lateral);
    frame.key_depth = static_cast<int16_t>(integer_square_root(static_cast<uint32_t>(depth_squared)));
    frame.key_height = static_cast<int16_t>(-((wrap_multiply(sum, to_world.factor) / views) >> 16));
}

void initialize_collection_sequences(int16_t index, loaded_collection &collection)
{
    for (collection_sequence &sequence : collection.sequences) {
        sequence_header &header = sequence.header;
        if (header.flags & sequence_is_mirrored && header.flags & sequence_has_no_rotation) {
            log_once(nullptr, NONE, "the sequence '%s' of the collection '%s' is mirrored, and so can't be without rotation",
                sequence.name, get_collection_name(index));
            header.flags &= ~uint32_t{sequence_has_no_rotation};
        }

        const pixel_scale to_world{wrap_multiply(static_cast<int32_t>(header.scale), 10)};
        header.radius = static_cast<int16_t>(to_world(header.pixel_radius >> 16));
        header.lowest_point = static_cast<int16_t>(to_world(header.pixel_lowest_point >> 16));
        header.highest_point = static_cast<int16_t>(to_world(header.pixel_highest_point >> 16));
        for (int32_t frame = 0; frame < header.frame_count; ++frame)
            place_sequence_frame(collection, sequence, frame, to_world);
    }
}

void initialize_collection_bitmaps(int16_t index, loaded_collection &collection)
{
    for (collection_bitmap &image : collection.bitmaps) {
        lowercase_string(image.name, collection_name_size - 1);
        // Bitmaps that were stored as handed out keep colour 0 opaque.
        constexpr uint16_t flags_of_examined = bitmap_is_handed_out | bitmap_has_transparent_index | bitmap_is_run_length |
            bitmap_is_alpha_texture | bitmap_has_alpha_index;
        if (!(image.flags & flags_of_examined))
            find_transparent_pixels(image);
        image.flags |= bitmap_is_handed_out;
        image.collection = index;
        image.index = static_cast<int16_t>(&image - collection.bitmaps.data());
    }
}

void initialize_collection(int16_t index, loaded_collection &collection)
{
    for (collection_sequence &sequence : collection.sequences) {
        lowercase_string(sequence.name, collection_name_size - 1);
        sequence_header &header = sequence.header;
        header.first_frame_sound = load_sequence_sound(index, sequence, header.first_frame_sound_tag);
        header.key_frame_sound = load_sequence_sound(index, sequence, header.key_frame_sound_tag);
        header.last_frame_sound = load_sequence_sound(index, sequence, header.last_frame_sound_tag);
    }
    initialize_collection_bitmaps(index, collection);
    if (!(collection.flags & collection_holds_terrain))
        collection.color_tables[0].colors[0] = black_color;
    initialize_collection_sequences(index, collection);
}

// What fails here is reported once, and load_collection sees that the collection is not ready.
bool postprocess_collection(int16_t index, collection_definition &)
{
    loaded_collection &collection = *collection_definitions.get_run_time(index);
    std::vector<uint8_t> data;
    if (!take_definition_data(collection_definitions, index, data))
        return true; // it is reported, and never ready
    std::string fault;
    if (!decode_collection(std::move(data), collection, fault))
        report_error(error_data_corrupted, __FILE__, __LINE__, "%s collection is damaged: %s.", get_collection_name(index),
            fault.c_str());
    else {
        initialize_collection(index, collection);
        collection.ready = true;
    }
    return true;
}

template <class records> auto *get_record(records &values, int32_t index)
{
    return index >= 0 && index < static_cast<int32_t>(values.size()) ? &values[static_cast<size_t>(index)] : nullptr;
}

collection_sequence *get_sequence(int32_t collection, int32_t sequence)
{
    loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? get_record(loaded->sequences, sequence) : nullptr;
}

bool check_index(int32_t collection, int32_t index, int32_t count, const char *what)
{
    if (index == NONE || (index >= 0 && index < count))
        return true;
    return report_error(error_out_of_bounds, __FILE__, __LINE__, "%s #%d not in [#0,#%d) for \"%s\" collection", what, index,
        count, get_collection_name(static_cast<int16_t>(collection)));
}

template <class record> int32_t find_name(const std::vector<record> &records, const char *name)
{
    for (size_t i = 0; i < records.size(); ++i)
        if (compare_strings_ignoring_case(records[i].name, name) == 0)
            return static_cast<int32_t>(i);
    return NONE;
}

} // namespace

void initialize_shapes() { allocate_definition_group(collection_definitions); }

void initialize_shapes_for_new_map()
{
    set_shapes_pixel_format();
    initialize_definition_group(collection_definitions);
}

// Without theirs, nobody could save the battle.
bool map_leaves_room_for_dialogs()
{
    constexpr int32_t of_loading_progress = 1;
    return collection_definitions.count <= maximum_map_collections + of_loading_progress ||
        report_error(error_array_full, __FILE__, __LINE__, "the map has more than #%d collections.", maximum_map_collections);
}

void dispose_shapes() { dispose_definition_group(collection_definitions); }

int16_t load_collection(tag collection_tag)
{
    const int16_t index = load_definition(collection_definitions, collection_tag);
    loaded_collection *collection = get_loaded_collection(index);
    if (!collection)
        return NONE;
    ++collection->use_count;
    return index;
}

void unload_collection(int16_t index)
{
    loaded_collection *collection = get_loaded_collection(index);
    if (!collection || --collection->use_count > 0)
        return;
    forget_hardware_textures(index);
    *collection = {};
    remove_definition(collection_definitions, index);
}

int16_t find_collection(tag collection_tag)
{
    const int16_t index = find_definition(collection_definitions, collection_tag);
    return get_loaded_collection(index) ? index : NONE;
}

const char *get_collection_name(int16_t collection) { return get_definition_tag_name(collection_definitions, collection); }

loaded_collection *get_loaded_collection(int32_t index)
{
    loaded_collection *collection = collection_definitions.get_run_time(index);
    return collection && collection->ready ? collection : nullptr;
}

collection_bitmap *get_bitmap_reference(int32_t collection, int32_t index)
{
    loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? get_record(loaded->bitmaps, index) : nullptr;
}

bitmap *get_collection_bitmap(int32_t collection, int32_t index) { return get_bitmap_reference(collection, index); }

bitmap_instance *get_bitmap_instance(int32_t collection, int32_t index)
{
    loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? get_record(loaded->instances, index) : nullptr;
}

shadow_map *get_shadow_map(int32_t collection, int32_t index)
{
    loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? get_record(loaded->shadow_maps, index) : nullptr;
}

int32_t get_collection_bitmap_count(int32_t collection)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? static_cast<int32_t>(loaded->bitmaps.size()) : 0;
}

int32_t get_collection_sequence_count(int32_t collection)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? static_cast<int32_t>(loaded->sequences.size()) : 0;
}

bool check_collection_bitmap(int32_t collection, int32_t index)
{
    return get_loaded_collection(collection) &&
        check_index(collection, index, get_collection_bitmap_count(collection), "bitmap");
}

bool check_collection_sequence(int32_t collection, int32_t sequence)
{
    return get_loaded_collection(collection) &&
        check_index(collection, sequence, get_collection_sequence_count(collection), "sequence");
}

collection_sequence *get_sequence_reference(int32_t collection, int32_t sequence)
{
    collection_sequence *found = get_sequence(collection, sequence);
    return found ? found : get_sequence(collection, 0);
}

const char *get_sequence_name(int32_t collection, int32_t sequence)
{
    const collection_sequence *reference = get_sequence_reference(collection, sequence);
    return reference ? reference->name : "";
}

sequence_header *get_sequence_data(int32_t collection, int32_t sequence)
{
    collection_sequence *found = get_sequence(collection, sequence);
    return found ? &found->header : nullptr;
}

sequence_frame *get_sequence_frame(int32_t collection, int32_t sequence, int32_t frame)
{
    collection_sequence *found = get_sequence(collection, sequence);
    return found ? get_record(found->frames, frame) : nullptr;
}

int32_t get_sequence_frame_count(int32_t collection, int32_t sequence, int16_t mode)
{
    const sequence_header *header = get_sequence_data(collection, sequence);
    if (!header)
        return 0;
    switch (mode) {
    case count_frames_of_all_views: return header->view_count * header->frame_count;
    case count_frames: return header->frame_count;
    case count_views: return header->view_count;
    default: return 0;
    }
}

bitmap_instance *get_sequence_instance(int32_t collection, int32_t sequence, int32_t view, int32_t frame)
{
    const collection_sequence *found = get_sequence(collection, sequence);
    if (!found || found->header.frame_count < 1)
        return nullptr;
    const int32_t views = found->header.view_count, frames = found->header.frame_count;
    if (view == -1) {
        const int32_t nth = frame % (frames * views);
        view = nth / frames;
        frame = nth % frames;
    } else {
        view %= views;
        frame %= frames;
    }
    if (view < 0 || frame < 0)
        return nullptr;
    return get_bitmap_instance(collection, found->get_instance(frame, view));
}

int16_t get_sequence_bitmap_index(
    int32_t collection, int32_t sequence, int32_t view, int32_t frame, point2d *origin, point2d *key_point)
{
    if (collection == NONE || sequence == NONE || !check_collection_sequence(collection, sequence))
        return NONE;
    const bitmap_instance *instance = get_sequence_instance(collection, sequence, view, frame);
    if (!instance)
        return NONE;
    if (origin)
        *origin = {instance->origin_x, instance->origin_y};
    if (key_point)
        *key_point = {instance->key_point_x, instance->key_point_y};
    return instance->bitmap;
}

bitmap *get_sequence_bitmap(
    int32_t collection, int32_t sequence, int32_t view, int32_t frame, point2d *origin, point2d *key_point)
{
    return get_collection_bitmap(collection, get_sequence_bitmap_index(collection, sequence, view, frame, origin, key_point));
}

void copy_sequence_dimensions(int32_t collection, int32_t from, int32_t to)
{
    const sequence_header *source = get_sequence_data(collection, from);
    sequence_header *destination = get_sequence_data(collection, to);
    if (!source || !destination)
        return;
    destination->pixel_radius = source->pixel_radius;
    destination->pixel_lowest_point = source->pixel_lowest_point;
    destination->pixel_highest_point = source->pixel_highest_point;
    destination->radius = source->radius;
    destination->lowest_point = source->lowest_point;
    destination->highest_point = source->highest_point;
}

rgb_color *get_sequence_swatch_color(int32_t collection, int32_t sequence, int16_t index, rgb_color *color)
{
    *color = white_color;
    const bitmap *image = get_sequence_bitmap(collection, sequence, 0, 0);
    if (image && index >= 0 && index < image->width && image->height > 0 && image->bits_per_pixel == 8 &&
        !image->is_run_length())
        *color = get_collection_color_table(collection)->colors[get_bitmap_row(*image, 0)[index]];
    return color;
}

int32_t find_collection_bitmap(int32_t collection, const char *name)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? find_name(loaded->bitmaps, name) : NONE;
}

int32_t find_collection_sequence(int32_t collection, const char *name)
{
    const loaded_collection *loaded = get_loaded_collection(collection);
    return loaded ? find_name(loaded->sequences, name) : NONE;
}

bool write_collection_bitmap(int32_t collection, int32_t index, tag_identifier &collection_tag)
{
    const collection_bitmap *image = get_bitmap_reference(collection, index);
    if (!image)
        return false;
    const std::vector<uint8_t> stored = encode_bitmap(*image);
    return tag_file_write(collection_tag, image->stored_offset, static_cast<uint32_t>(stored.size()), stored.data());
}

bool verify_mesh_texture_collection(int32_t collection, int32_t submesh_count)
{
    for (int32_t texture = 0; texture < 2 * submesh_count; ++texture) {
        const bitmap *image = get_collection_bitmap(collection, texture);
        if (!image || image->width != terrain_texture_size || image->height != terrain_texture_size ||
            image->bytes_per_row != terrain_texture_size || image->bits_per_pixel != 8 || image->is_run_length())
            return report_error(error_data_corrupted, __FILE__, __LINE__,
                "%s collection has no texture #%d of 256 x 256 pixels.", get_collection_name(static_cast<int16_t>(collection)),
                texture);
    }
    return true;
}

uint8_t *get_submesh_texture(int32_t collection, int32_t texture)
{
    const bitmap *image = get_collection_bitmap(collection, texture);
    return image ? image->pixels : nullptr;
}

bool preload_collection_bitmap(int32_t collection, int32_t index) { return get_collection_bitmap(collection, index); }

bool preload_sequence_bitmaps(int32_t collection, int32_t sequence)
{
    bool all_are_there = true;
    for (int32_t frame = 0; frame < get_sequence_frame_count(collection, sequence, count_frames_of_all_views); ++frame)
        if (const int16_t index = get_sequence_bitmap_index(collection, sequence, -1, frame); index != NONE)
            all_are_there &= preload_collection_bitmap(collection, index);
    return all_are_there;
}

void preload_submesh_textures() {}

} // namespace vask
