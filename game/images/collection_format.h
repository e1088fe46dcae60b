// Sprite collections outside a map: their records, and the tag data that holds them.
//
// A collection is one palette, bitmaps drawn in it, and sequences (animations) that show them. Each
// frame of a sequence names one bitmap instance per view; the instance places its bitmap: which
// pixel stands on the spot where the object is. Builders and editors fill a collection_contents and
// encode it; the game decodes one and draws from its arrays.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "images/bitmaps.h"
#include "images/colors.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vask {

constexpr tag collection_group = ".256"_tag;
constexpr int16_t collection_version = 4;
constexpr int32_t collection_name_size = 64; // names inside a collection, with the final 0

// 65536 is 10 world units a pixel.
constexpr uint32_t collection_scale_one = 65536;

enum collection_flags : uint32_t {
    // Where the editor offers it. It looks at the tag's user data, which repeats these flags.
    collection_holds_monsters = 0x2, // and artifacts
    collection_holds_projectiles = 0x4,
    collection_holds_scenery = 0x8,

    collection_holds_terrain = 0x100, // two 256 x 256 bitmaps a tile: colours, shadows
};

enum bitmap_instance_flags : uint32_t {
    instance_is_mirrored = 0x1, // left to right
    instance_is_flipped = 0x2,  // top to bottom
    instance_glows = 0x4,
    instance_is_streak = 0x10, // drawn along its object's direction
};

struct bitmap_instance {
    uint32_t flags = 0;
    int16_t unused[4] = {};
    int16_t origin_x = 0, origin_y = 0;               // the pixel that stands where the object is
    int16_t top = 0, left = 0, right = 0, bottom = 0; // world units from the origin; computed when a map loads
    int16_t key_point_x = 0, key_point_y = 0;         // the pixel where arrows start, wounds bleed
    int16_t bitmap = NONE;
    uint8_t more_unused[34] = {};
};
static_assert(sizeof(bitmap_instance) == 64 && offsetof(bitmap_instance, bitmap) == 28);

enum sequence_flags : uint32_t {
    sequence_is_mirrored = 0x1,     // the later views are the earlier ones mirrored, made when a map loads
    sequence_has_no_rotation = 0x4, // the view shown does not follow the facing
};

struct sequence_header {
    uint32_t flags = 0;
    uint32_t scale = collection_scale_one;
    int16_t view_count = 0;
    int16_t frame_count = 0;
    int16_t ticks_per_frame = 1;
    int16_t key_frame = 0;  // the one on which a blow lands or an arrow leaves
    int16_t loop_frame = 0; // follows the last one
    int16_t first_frame_sound = NONE, key_frame_sound = NONE, last_frame_sound = NONE; // loaded
    tag first_frame_sound_tag = no_tag, key_frame_sound_tag = no_tag, last_frame_sound_tag = no_tag;
    int16_t action = 0; // what an object does on its own while it shows this
    int16_t action_ticks = 0;
    fixed pixel_radius = 0, pixel_lowest_point = 0, pixel_highest_point = 0;
    int16_t radius = 0, lowest_point = 0, highest_point = 0; // world units; computed when a map loads
    uint8_t unused[6] = {};
};
static_assert(sizeof(sequence_header) == 64 && offsetof(sequence_header, action) == 36);
static_assert(offsetof(sequence_header, pixel_radius) == 40 && offsetof(sequence_header, radius) == 52);

struct sequence_frame {
    int16_t shadow_map = NONE;
    int16_t key_depth = 0, key_lateral = 0, key_height = 0; // world units; computed when a map loads
};

enum shadow_map_flags : uint32_t {
    shadow_map_is_light = 0x1,
};

struct shadow_map {
    uint32_t flags = 0;
    int32_t x = 0, y = 0; // from the bitmap's corner to the object, in 1/1024 world units
    int16_t bitmap = NONE;
    uint8_t unused[18] = {};
};
static_assert(sizeof(shadow_map) == 32);

// A range of the palette that can take another colour: a player's, or a variant's.
enum hue_change_flags : uint16_t {
    hue_change_takes_primary_color = 0x1,
    hue_change_takes_secondary_color = 0x2,
};

struct hue_change {
    char name[collection_name_size] = {};
    uint16_t first_hue = 0, end_hue = 0; // may wrap around
    uint8_t colors[32] = {};             // bit i % 8 of byte i / 8: colour i is in it
    uint16_t minimum_saturation = 0;
    uint16_t reference_hue = 0; // this one becomes exactly the new colour's hue
    uint16_t flags = 0;
    uint8_t unused[22] = {};
};
static_assert(sizeof(hue_change) == 128 && offsetof(hue_change, minimum_saturation) == 100);

struct collection_bitmap : owned_bitmap {
    char name[collection_name_size] = {};
    int16_t placed_width = 0, placed_height = 0; // as instances measure it; 0 in terrain
    uint32_t stored_offset = 0;                  // in the tag data it was decoded from
};

struct collection_sequence {
    char name[collection_name_size] = {};
    sequence_header header;
    std::vector<sequence_frame> frames;
    std::vector<int16_t> instances; // frame 0's views, frame 1's views...

    int16_t get_instance(int32_t frame, int32_t view) const
    {
        return instances[static_cast<size_t>(frame * header.view_count + view)];
    }
};

struct collection_contents {
    uint32_t flags = 0;                    // collection_flags
    std::vector<color_table> color_tables; // the first one counts
    std::vector<hue_change> hue_changes;
    std::vector<bitmap_instance> instances;
    std::vector<collection_sequence> sequences;
    std::vector<shadow_map> shadow_maps;
    std::vector<collection_bitmap> bitmaps;
    std::vector<uint8_t> blend_table; // 256 x 256: the colour between two; or none
    std::vector<uint8_t> blood_table; // 256: each colour with blood on it; or none
    std::vector<uint8_t> tag_data;    // of a decoded collection: its plain bitmaps lie in here
};

// For builders; each gives the new index. A name that is too long is cut.
int16_t add_collection_bitmap(collection_contents &contents, const char *name, owned_bitmap &&image);
// A mirrored sequence overwrites the instances of its mirrored views: give every frame and view its own.
int16_t add_bitmap_instance(collection_contents &contents, int16_t bitmap, int16_t origin_x, int16_t origin_y);
int16_t add_collection_sequence(collection_contents &contents, const char *name, const sequence_header &header,
    std::span<const int16_t> instances); // of frame 0's views, then frame 1's...

// Tag data of group ".256", version 4: the definition, then a data block that its sections point into.
struct collection_section {
    int32_t count = 0;
    int32_t offset = 0; // of the first record in the data block
    int32_t size = 0;
    uint32_t unused = 0;
};

struct collection_definition {
    uint32_t unused_flags = 0;
    uint32_t flags = 0; // collection_flags
    uint8_t unused_8[56] = {};
    collection_section color_tables, hue_changes, bitmaps, instances, sequences, shadow_maps, blend_table, blood_table;
    uint8_t unused_192[56] = {};
    int32_t data_offset = 0, data_size = 0; // of the block in the tag's data
    uint8_t unused_256[64] = {};
};
static_assert(sizeof(collection_definition) == 320 && offsetof(collection_definition, data_offset) == 248);
extern const int16_t collection_definition_codes[];

std::vector<uint8_t> encode_collection(const collection_contents &contents);

// All that the data names is checked: what is decoded can be indexed without a further look. On
// failure the result is false and fault says what is damaged.
bool decode_collection(std::vector<uint8_t> &&tag_data, collection_contents &contents, std::string &fault);

} // namespace vask
