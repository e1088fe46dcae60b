// A map as its 'mesh' tag holds it: a header with the map's settings, and seven blocks.
//
// In memory each block is an array of its own. One encode and one decode stand between that and the
// tag, for the game, the tools and whoever builds a map.
//
// Today's programs don't call new_mesh_tag and write_mesh_tag.
#pragma once

#include "cseries/codes.h"
#include "definitions/definition_groups.h"
#include "images/colors.h"
#include "simulation/world/connectors.h"
#include "simulation/world/data_blocks.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"

#include <span>
#include <string>
#include <vector>

namespace vask {

enum map_flags : uint32_t {
    map_scoring_types_mask = 0x00003FFF, // bit n: supports scoring type n
    map_is_single_player = 1u << 16,
    map_supports_unit_trading = 1u << 17,
    map_supports_veterans = 1u << 18,
    map_has_limited_visibility = 1u << 19,
    map_is_complete = 1u << 20,
    map_can_be_used_by_demo = 1u << 21,
    map_leaves_overhead_map_closed = 1u << 22,
    map_is_training_map = 1u << 23,
    map_can_catch_fire = 1u << 24,
    map_has_ceiling = 1u << 25,
    map_has_terrain_following_camera = 1u << 26,
    map_has_large_overhead_map = 1u << 27, // with limited visibility: as large as its picture
    map_models_do_not_limit_rendering = 1u << 28,
};

enum scoring_type : int16_t { // also a network game's type
    scoring_body_count,
    scoring_steal_the_bacon,
    scoring_last_man_on_the_hill,
    scoring_scavenger_hunt,
    scoring_flag_rally,
    scoring_capture_the_flag,
    scoring_balls_on_parade,
    scoring_territories,
    scoring_captures,
    scoring_king_of_the_hill,
    scoring_stampede,
    scoring_assassination,
    scoring_hunting,
    scoring_custom,
    number_of_scoring_types,
};

struct mesh_header {
    tag landscape_collection_tag;
    tag media_tag;
    int16_t submesh_width, submesh_height; // 32 x 32 cells each
    data_block cells;
    int32_t data_offset; // in the tag
    int32_t data_size;
    uint32_t unused_32;
    int32_t palette_count;
    data_block palette;
    int32_t marker_count;
    data_block markers;
    tag lighting_tag;
    tag connector_tag;
    uint32_t flags;
    tag particle_system_tag;
    int32_t team_count;
    uint16_t dark_fraction, light_fraction; // of 256
    rgb_color dark_color, light_color;
    fixed transition_point;
    int16_t ceiling_height;
    int16_t unused_114;
    int16_t top_inset, left_inset, bottom_inset, right_inset; // cells outside the playable area
    tag ambient_sound_tag;
    int32_t map_action_count;
    int32_t map_actions_offset, map_actions_size;
    tag description_tag;
    tag post_game_collection_tag, pre_game_collection_tag;
    tag overhead_map_collection_tag;
    tag next_mesh_on_success_tag, next_mesh_on_failure_tag;
    tag reserved_tags[3];
    tag storyline_tags[4]; // the first: before the game
    data_block media_coverage;
    data_block lod_data;
    rgb_color tint_color;
    uint16_t tint_fraction;
    int16_t unused_226;
    tag wind_tag;
    uint32_t unused_232[3];
    rgb_color blood_color;
    tag picture_captions_tag; // 0 too means none
    tag narration_tag;        // 0 too means none
    uint32_t unused_260[2];
    int32_t reverb_environment; // NONE, or 0 "Generic" to 25 "Psychotic"
    float reverb_volume, reverb_decay_time, reverb_damping;
    int32_t connector_count;
    data_block connectors;
    char pre_game_movie[64], success_movie[64], failure_movie[64];
    tag hints_tag;
    rgb_color fog_color;
    float fog_density;
    uint32_t unused_508;
    uint8_t unused_512[482];

    // Run time: what the tags above were loaded as.
    int16_t connector_definition;
    int16_t description_list;
    int16_t overhead_map_collection;
    int16_t landscape_collection;
    int16_t ambient_sound;
    int16_t media;
    int16_t hints_list;
    uint8_t unused_1008[16];
};
static_assert(sizeof(mesh_header) == 1024 && offsetof(mesh_header, flags) == 76 && offsetof(mesh_header, tint_color) == 216 &&
    offsetof(mesh_header, pre_game_movie) == 300 && offsetof(mesh_header, connector_definition) == 994);

constexpr int16_t mesh_version = 11;
extern const int16_t mesh_header_codes[];
extern definition_group_of<mesh_header> mesh_definitions;

struct mesh_file {
    mesh_header header{};
    std::vector<mesh_cell> cells; // rows x columns; the loaded map has spare ones behind them
    std::vector<marker_palette_entry> palette;
    std::vector<marker_data> markers;
    std::vector<uint8_t> map_actions;     // as stored: records, then their parameters
    std::vector<uint16_t> media_coverage; // ascending x boundaries in 1/8 cells, a list for each 1/8 row
    std::vector<uint16_t> lod_data;
    std::vector<connector_record> connectors;

    int32_t columns() const { return header.submesh_width * submesh_cells; }
    int32_t rows() const { return header.submesh_height * submesh_cells; }
};

// The tag's data. Counts, sizes and offsets are taken from the arrays, the number of map actions from
// the header; what only a running map needs is left out.
std::vector<uint8_t> encode_mesh(const mesh_file &mesh);

// False when something in the data can't be; the fault says what.
bool decode_data_blocks(std::span<const uint8_t> tag_data, mesh_file &mesh, std::string &fault); // the header is there

// Maps for tools. A new one is flat and empty; its landscape is the collection of the same code.
void build_new_mesh(mesh_file &mesh, tag mesh_subgroup, tag media_tag, int16_t submesh_width, int16_t submesh_height);
bool write_mesh_file(tag_identifier &mesh_tag, const mesh_file &mesh);
bool new_mesh_tag(tag_identifier &mesh_tag, tag media_tag, int16_t submesh_width, int16_t submesh_height);
bool write_mesh_tag(); // the loaded map, into the tag that it came from

// The map of the running game.
void initialize_mesh();
bool initialize_mesh_for_new_map(tag mesh_subgroup);
void dispose_mesh();
void complete_mesh_lod_data();                                 // once the models stand: on a map that came without
void set_loaded_mesh(mesh_file &&mesh);                        // one that came from elsewhere
const mesh_header *get_mesh_header();                          // null: no map
mesh_file *get_loaded_mesh_file();                             // null: no map
bool read_mesh_header(tag mesh_subgroup, mesh_header *header); // of any map, loaded or not

} // namespace vask
