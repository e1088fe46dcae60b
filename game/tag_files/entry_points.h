// The maps on offer: those of the installed data, of all plug-ins and of the local tags.
#pragma once

#include "tag_files/tag_files.h"

#include <functional>
#include <string>
#include <vector>

namespace vask {

struct entry_point_info {
    int16_t plugin; // to be opened for the map; -1 when it is there anyway
    char printed_name[64];
    tag subgroup; // of the mesh
    uint32_t user_data;
    char name[32];
};

// A local map takes the place of others with its name or printed name, as does one of a higher load order. The maps of
// plain plug-ins stand beside them, because they are there only while a game names their plug-in. What the caller
// doesn't offer takes nobody's place.
std::vector<entry_point_info> get_entry_point_list(const std::function<bool(const entry_point_info &)> &is_offered = {});

// The printed name of a game's map, which its plug-ins may hold; empty when it is not here.
std::string get_entry_point_name(tag mesh_subgroup, std::span<const uint8_t> encoded_plugins);

constexpr uint32_t mesh_description_offset = 140; // where a mesh names the string list with its texts

// The first line of the map's own texts, else the tag's name. False when the tag is no mesh.
bool get_entry_point_printed_name(tag_identifier mesh, char (&printed_name)[64]);

std::vector<tag_file_entry_point> build_entry_points(std::span<const tag_identifier> tags);

} // namespace vask
