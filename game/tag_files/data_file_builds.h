// Packing tags into new data files: the installed data and plug-ins.
//
// A file is complete or not there at all. What the store has open stays open: open it again to see
// the new file.
//
// Today's programs don't call tag_is_in_list.
#pragma once

#include "tag_files/tag_files.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

namespace vask {

using tag_predicate = std::function<bool(const tag_header &header)>;

std::vector<tag_identifier> list_tags_by_predicate(const tag_predicate &accepts, int32_t maximum = 0x7FFFFFFF);
bool tag_is_in_list(const tag_header &header, std::span<const tag_identifier> list); // by its codes

// In the order of the list. Preferences, recordings and saved games are left out.
bool write_tag_file(
    const std::string &path, const char *url, tag_file_type type, int16_t version, std::span<const tag_identifier> tags);

bool write_tag_file_by_predicate(
    const std::string &path, const char *url, const tag_predicate &accepts, tag_file_type type, int16_t version);

// Every local tag goes into the install file of its destination. All five are written, empty ones too.
bool build_install_files();

// Without a predicate: all local tags.
bool build_plugin(
    const char *name, const char *url, bool is_ordered, int16_t load_order, const tag_predicate &accepts = nullptr);

// The map cache: copies of those of a map's tags that lie on the disc, so that play does not read from it.
// While it is written, step is called 40 times at most. A failure leaves no cache.
struct tag_codes {
    tag group_tag, subgroup_tag;
};
bool write_tag_cache_file(std::span<const tag_codes> tags, void (*step)());
bool read_tag_cache_file(); // adds it to the open store

} // namespace vask
