// The tag store: all game data as one set.
//
// Installed data files, plug-ins and the player's local tags are opened together. Where several hold
// a tag with the same group and subgroup, one of them is visible: the local one, else that of the file
// opened last. Everything else in the program reads its data through this header.
//
//     tag_identifier mesh = find_tag("mesh"_tag, code);
//     if (mesh == no_tag_identifier || !tag_file_read(mesh, 0, sizeof(header), &header)) ...
//
// Today's programs don't call compute_tag_checksum, list_tags_of_group and count_tags_of_group.
#pragma once

#include "cseries/codes.h"
#include "tag_files/tag_formats.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vask {

// Names a tag until the store is opened again, which every new map does: across that, keep group and
// subgroup. A plain slot number is a valid identifier too.
using tag_identifier = uint32_t;
constexpr tag_identifier no_tag_identifier = 0xFFFFFFFF;

// What is known of a tag. As search criteria every field can stand for "any", which is how it starts.
struct tag_info {
    char name[32] = "";
    uint32_t user_data = 0xFFFFFFFF;
    int16_t version = -1; // as a criterion: this one or newer
    int16_t destination = -1;
    int16_t file_type = -1;
    int32_t size = -1;
    tag group = no_tag;
    tag subgroup = no_tag;
};

// At start-up: makes the folders and looks at the plug-ins.
void initialize_tag_files();

// Opens the installed data, the ordered plug-ins up to a load order, the plug-ins named by their
// indexes and the local tags. What was open before is closed. False when a plug-in is missing or
// damaged; the rest is open all the same.
constexpr uint16_t every_load_order = 0xFFFF;
bool open_tag_files(
    bool data_files_only = false, std::span<const int16_t> plugins = {}, uint16_t highest_load_order = every_load_order);
void close_tag_files();
void flush_tag_files(); // what was written is safe when the program dies

// Two players have the same game data when their checksums agree. Local tags that change the game
// make it different in every run.
uint32_t get_tag_checksum();
void compute_tag_checksum(); // anew; what a disc offers that came since the store was opened is added

// Finding tags. Only visible ones are found, in the order of the store's table.
tag_identifier find_tag(tag group, tag subgroup);
tag_identifier find_tag_by_name(tag group, const char *name);
std::vector<tag_identifier> search_tags(const tag_info &criteria, int32_t maximum = 0x7FFFFFFF);
std::vector<tag_identifier> list_tags_of_group(tag group); // these three know at most 1024
int32_t count_tags_of_group(tag group);
tag_identifier get_nth_tag_of_group(tag group, int32_t n);
bool tag_matches_criteria(const tag_header &header, const tag_info &criteria);

// About one tag. No tag, or a hidden one: false, "<unknown>", no_tag or -1.
bool get_tag_info(tag_identifier identifier, tag_info &info);
const char *get_tag_name(tag_identifier identifier);
tag get_tag_group(tag_identifier identifier);
tag get_tag_subgroup(tag_identifier identifier);
int32_t get_tag_size(tag_identifier identifier);
uint32_t get_tag_user_data(tag_identifier identifier);
int16_t get_tag_version(tag_identifier identifier);
int16_t get_tag_file_type(tag_identifier identifier);
int16_t get_tag_destination(tag_identifier identifier);
int32_t get_tag_offset(tag_identifier identifier); // of the data in its file, for reading in file order

// Reads part of a tag's data. False when it does not lie within the tag or the file can't be read.
bool tag_file_read(tag_identifier identifier, uint32_t offset, uint32_t size, void *buffer);

// The same through a window of 16 KB, for many small reads in the order of the file.
bool tag_file_read_ahead(tag_identifier identifier, uint32_t offset, uint32_t size, void *buffer);

// Either of them, for an offset and a size from outside: no room is made for more than the tag holds.
bool read_tag_data(
    tag_identifier identifier, int64_t offset, int64_t size, std::vector<uint8_t> &data, bool reads_ahead = false);

// All of a tag as it is without plug-ins: for what strangers must not decide, such as the names of files.
bool read_tag_without_plugins(tag group, tag subgroup, std::vector<uint8_t> &data);

void log_tag_file(tag_identifier identifier); // where a damaged tag came from

} // namespace vask
