// The sprite collections of the running map.
//
// A collection is loaded whole, once, and drawn from by index: a bitmap, an instance, a frame, a row
// of a shading table are all plain look-ups. It is named by its index (NONE: no collection), which is
// valid for one map. Shading tables turn its palette into screen pixels: lit ones with a row a light
// level, tinted ones with a row a tint; each player's colours have tables of their own.
//
// Today's programs don't call check_collection_bitmap, find_collection_bitmap,
// find_collection_sequence, write_collection_bitmap, get_collection_brightest_shading and
// dispose_collection_color_lookup.
#pragma once

#include "cseries/memory.h"
#include "images/bitmaps.h"
#include "images/collection_format.h"
#include "images/shading_tables.h"
#include "tag_files/tag_files.h"

#include <span>
#include <vector>

namespace vask {

constexpr int32_t maximum_map_collections = 64;
constexpr int32_t maximum_collections = maximum_map_collections + 8; // with those of the dialogs over it
constexpr int32_t maximum_shading_tables = 64;                       // a collection

void initialize_shapes(); // at start-up
void initialize_shapes_for_new_map();
bool map_leaves_room_for_dialogs(); // once it is loaded
void dispose_shapes();              // at a map's end

int16_t load_collection(tag collection_tag); // NONE when there is none or it is damaged
void unload_collection(int16_t collection);  // one use less
int16_t find_collection(tag collection_tag); // among the loaded ones; no use is counted
const char *get_collection_name(int16_t collection);

struct shading_table {
    int16_t kind = 0; // shading_table_kind
    int32_t row_bytes = 0;
    int32_t row_count = 0;
    std::vector<uint8_t> pixels;
    color_table colors = {}; // of a tinted one, which is made anew when a tint changes
    uint16_t map_tint_amount = 0;
    rgb_color map_tint = {};
};

struct color_lookup { // 256 screen pixels for interface art
    std::vector<rgb_color> hue_values;
    bool is_16_bit = false;
    owned_pointer<void> pixels;
};

struct loaded_collection : collection_contents {
    bool ready = false;
    int32_t use_count = 0;
    std::vector<shading_table> shading_tables;
    std::vector<color_lookup> color_lookups; // those used lately
};

// Null when the index names nothing that can be drawn from.
loaded_collection *get_loaded_collection(int32_t collection);

// Bitmaps and what places them: null outside the range.
bitmap *get_collection_bitmap(int32_t collection, int32_t index);
collection_bitmap *get_bitmap_reference(int32_t collection, int32_t index);
bitmap_instance *get_bitmap_instance(int32_t collection, int32_t index);
shadow_map *get_shadow_map(int32_t collection, int32_t index);
int32_t get_collection_bitmap_count(int32_t collection);
bool check_collection_bitmap(int32_t collection, int32_t index); // reports an index out of range

// Sequences.
enum sequence_count_mode : int16_t {
    count_frames_of_all_views,
    count_frames,
    count_views,
};
int32_t get_collection_sequence_count(int32_t collection);
bool check_collection_sequence(int32_t collection, int32_t sequence);              // reports an index out of range
collection_sequence *get_sequence_reference(int32_t collection, int32_t sequence); // out of range: the first one
const char *get_sequence_name(int32_t collection, int32_t sequence);
sequence_header *get_sequence_data(int32_t collection, int32_t sequence);                // null outside the range
sequence_frame *get_sequence_frame(int32_t collection, int32_t sequence, int32_t frame); // null outside the range
int32_t get_sequence_frame_count(int32_t collection, int32_t sequence, int16_t mode);
bitmap_instance *get_sequence_instance(int32_t collection, int32_t sequence, int32_t view, int32_t frame);
void copy_sequence_dimensions(int32_t collection, int32_t from, int32_t to);

// The bitmap shown for a view and a frame, both taken modulo their counts; with view -1 the frame
// counts through all views. NONE when there is none.
int16_t get_sequence_bitmap_index(
    int32_t collection, int32_t sequence, int32_t view, int32_t frame, point2d *origin = nullptr, point2d *key_point = nullptr);
bitmap *get_sequence_bitmap(
    int32_t collection, int32_t sequence, int32_t view, int32_t frame, point2d *origin = nullptr, point2d *key_point = nullptr);

// The colour of a pixel in the first row of the sequence's first bitmap: palettes for dialogs.
rgb_color *get_sequence_swatch_color(int32_t collection, int32_t sequence, int16_t index, rgb_color *color);

int32_t find_collection_bitmap(int32_t collection, const char *name); // NONE when there is none
int32_t find_collection_sequence(int32_t collection, const char *name);
bool write_collection_bitmap(int32_t collection, int32_t index, tag_identifier &collection_tag); // into its tag

// Terrain: 2n is the colour texture of submesh n and 2n + 1 its shadow map, 256 x 256 bytes each. The
// map checks once that all are there; then they are had without a look.
bool verify_mesh_texture_collection(int32_t collection, int32_t submesh_count);
uint8_t *get_submesh_texture(int32_t collection, int32_t texture);

// All bitmaps of a collection are read and looked at when it is loaded, so these have nothing left to
// fetch. The result: the bitmaps are there.
bool preload_collection_bitmap(int32_t collection, int32_t index);
bool preload_sequence_bitmaps(int32_t collection, int32_t sequence);
void preload_submesh_textures();

// Shading tables.
enum shading_table_kind : int16_t {
    shading_table_full,   // a row a light level, lit as the landscape is
    shading_table_tinted, // a row an entry of the tint table
    shading_table_lit,    // 64 rows of 16-bit pixels, lit as asked
};
constexpr int32_t number_of_shading_tints = 5; // 0 none, 1 stone, 2 paralysed, 3 under water

void set_shapes_pixel_format();
int16_t get_shapes_pixel_format(); // of the tables: for a hardware device it may differ from the screen's

// One hue value a hue change (see rgb_color_flags); missing ones leave their colours alone, none at all
// asks for the plain palette. The result is the table's index, or NONE.
int16_t add_collection_shading_table(int32_t collection, std::span<const rgb_color> hue_values, int16_t kind,
    uint16_t map_tint_amount = 0, const rgb_color &map_tint = black_color);
std::vector<rgb_color> get_player_hue_values(int32_t collection, std::span<const rgb_color> default_hue_values,
    const rgb_color &primary, const rgb_color &secondary); // his colours where the collection takes them
int16_t add_player_color_shading_table(int32_t collection, std::span<const rgb_color> default_hue_values,
    const rgb_color &primary, const rgb_color &secondary, int16_t kind, uint16_t map_tint_amount = 0,
    const rgb_color &map_tint = black_color);
int16_t add_lit_shading_table(int32_t collection, const shading_light &light);
void set_shading_tint(int16_t entry, const shading_tint &tint);

const void *get_collection_shading_table(int32_t collection, int32_t table, int32_t level); // -1: its first row
const void *get_collection_brightest_shading(int32_t collection, int32_t table);            // plain colours

// 256 screen pixels for interface art.
void *new_collection_color_lookup(int32_t collection, std::span<const rgb_color> hue_values, bool is_16_bit);
void dispose_collection_color_lookup(void *lookup);

// The same, made once and kept with the collection. Good until the next few calls.
const void *get_collection_color_lookup(int32_t collection, std::span<const rgb_color> hue_values, bool is_16_bit);

color_table *get_collection_color_table(int32_t collection);
const uint8_t *get_collection_blend_table(int32_t collection); // null when it has none
const uint8_t *get_collection_blood_table(int32_t collection);

void build_hue_change_mask(const color_table &colors, hue_change &change);
void apply_hue_changes(
    const color_table &colors, color_table &result, std::span<const hue_change> changes, std::span<const rgb_color> hue_values);

} // namespace vask
