// Tags and the files that hold them.
//
// A tag is a piece of game data, named by two codes: its group (what kind of data) and its subgroup
// (which one of that kind). It lies alone in a local tag file, which the program can change, or with
// hundreds of others in a data file. These are the records of both, as they are stored (big-endian).
//
//     local tag file:  tag_header, data
//     data file:       tag_file_header, tag_file_entry_point..., tag_header..., data of all tags
#pragma once

#include "cseries/byte_swapping.h"
#include "cseries/codes.h"

#include <cstddef>
#include <cstdint>

namespace vask {

constexpr int32_t maximum_tag_name_length = 31;
constexpr int32_t maximum_tag_size = 0xC00000; // in a data file
constexpr int32_t maximum_tags_in_file = 9999;

enum tag_file_type : int8_t {
    local_tag_file,
    plugin_file,
    ordered_plugin_file, // opened in every game, in load order
    install_file,
    cache_file,
};

// The install file that a tag belongs in.
enum tag_destination : int8_t {
    no_destination = -1,
    small_install,
    medium_install,
    large_install,
    international_small_install,
    international_large_install,
    number_of_destinations,
};

enum tag_header_flags : uint8_t {
    tag_is_hidden = 0x01, // another tag with the same codes takes precedence; only known in memory
};

struct tag_header {
    static constexpr tag expected_signature = "vsk2"_tag;

    uint16_t identifier; // of the slot in memory
    uint8_t flags;
    int8_t file_type;
    char name[32];
    tag group;
    tag subgroup;
    int32_t data_offset; // from the start of the file
    int32_t data_size;
    uint32_t user_data;
    int16_t version; // of the data's layout
    int8_t destination;
    int8_t file_index; // slot of the data file in memory; -1 for a local tag
    tag signature;
};
static_assert(sizeof(tag_header) == 64 && offsetof(tag_header, group) == 36 && offsetof(tag_header, version) == 56);

enum tag_file_flags : uint32_t {
    holds_game_data = 0x01, // at least one tag changes how the game plays
};

struct tag_file_header {
    static constexpr tag expected_signature = "dng2"_tag;

    int16_t type;
    int16_t version; // load order of an ordered plug-in, 2 and up
    char name[32];
    char url[64]; // where players who lack the file can get it, without "http://"
    int16_t entry_point_count;
    int16_t tag_count;
    uint32_t data_checksum; // of the data of all tags
    uint32_t flags;
    int32_t file_size;
    uint32_t header_checksum; // computed while this field is 0; readers ignore it
    uint32_t reserved;
    tag signature;
};
static_assert(sizeof(tag_file_header) == 128 && offsetof(tag_file_header, entry_point_count) == 100 &&
    offsetof(tag_file_header, file_size) == 112);

// A map of the file.
struct tag_file_entry_point {
    tag subgroup; // of its mesh
    uint32_t reserved[2];
    uint32_t user_data; // of its mesh
    char name[32];
    char printed_name[64];
};
static_assert(sizeof(tag_file_entry_point) == 112 && offsetof(tag_file_entry_point, name) == 16);

extern const registered_byte_swap_definition tag_header_byte_swapping;
extern const registered_byte_swap_definition tag_file_header_byte_swapping;
extern const registered_byte_swap_definition tag_file_entry_point_byte_swapping;

// Tag names are file names: at most 31 bytes, none of \ / | " < > * ? : and no dot or space at the
// end. Mends the name in place. The result tells whether a character was replaced or the text cut;
// dots and spaces that fell off the end are no change.
bool clean_tag_name(char *name);

// The code of a new tag: "Great Forest" is 'grfo', "the great forest" 'thgf'. Short names end in spaces.
tag derive_subgroup_from_name(const char *name);

} // namespace vask
