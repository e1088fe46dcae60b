// What the modules of the tag store offer each other.
#pragma once

#include "tag_files/data_files.h"
#include "tag_files/tag_files.h"

#include <string>
#include <vector>

namespace vask {

// tag_files.cpp: the open data files. A file's slot decides which of equal tags is visible: the later
// one's. Adding a file that is damaged or doesn't fit gives NONE.
int16_t add_data_file(const std::string &path);
int16_t add_data_file(data_file &file);
void remove_data_file(int16_t slot);
int16_t find_open_tag_file(const char *name, uint32_t data_checksum);
bool tag_lies_on_disc(tag_identifier identifier);

// local_tags.cpp: one local file at a time stays open, as recordings are written in small pieces.
void scan_local_tags(bool &changes_game); // adds all of them
bool read_local_tag(tag_identifier identifier, uint32_t offset, uint32_t size, void *buffer);
void close_local_tag_file();

// plugins.cpp: each opens what it can; false when one is missing.
bool open_ordered_plugins(int32_t highest_load_order, uint32_t &data_checksum);
bool open_plugin_files(std::span<const int16_t> plugins);
void forget_extra_plugin();

// entry_points.cpp: the maps are kept by where they come from.
constexpr int16_t no_plugin = -1;
constexpr int16_t installed_load_order = 0;
constexpr int16_t plain_plugin_load_order = -1;
constexpr int16_t local_load_order = 32767;
void add_entry_points(const std::vector<tag_file_entry_point> &entry_points, int16_t plugin, int16_t load_order);
void remove_entry_points(bool of_plugins);
void add_local_entry_points();

} // namespace vask
