// A map under construction: its settings, its markers and its script.
#pragma once

#include "simulation/world/mesh_file.h"
#include "starter_game/art/art.h"
#include "starter_game/maps/land.h"
#include "starter_game/maps/landmarks.h"
#include "starter_game/writers/script_writer.h"

#include <cstdint>
#include <initializer_list>
#include <set>
#include <span>
#include <vector>

namespace starter_game {

struct place { // in cells
    double x, y;
    constexpr operator vask::world_point2d() const
    {
        return {static_cast<int32_t>(x * 512 + 0.5), static_cast<int32_t>(y * 512 + 0.5)};
    }
    place moved(vask::angle facing, double ahead, double aside = 0) const;
};

// As on a compass, though the overhead map shows the east on its left.
constexpr vask::angle facing_east = 0, facing_south = 16384, facing_west = 32768, facing_north = 49152;

// Scripts name what stands on a map by the identifiers of its markers.
using marker_list = std::vector<uint16_t>;
marker_list operator+(marker_list a, const marker_list &b);
// For lists that are being added to the map: around an operator, compilers differ in which comes first.
marker_list join(std::initializer_list<marker_list> lists);

// Parameters of scripts whose own names say too little. simulation/map_actions/action_types.cpp describes them all.
using vask::operator""_tag;
constexpr vask::tag fewer_than = "___<"_tag, more_than = "___>"_tag, exactly = "___="_tag;
constexpr vask::tag cannot_be_commanded = "igno"_tag, is_no_target = "cnba"_tag, is_invisible = "majk"_tag;
constexpr vask::tag on_success = "acos"_tag, on_failure = "acof"_tag, on_error = "acer"_tag;
constexpr vask::tag only_after = "prer"_tag, unless = "inhi"_tag, triggers_first = "trsi"_tag;

struct marker_options {
    uint32_t flags = 0;
    bool is_for_hard_levels = false; // the harder the level, the more of such markers count
    uint16_t palette_flags = 0;
    uint32_t scoring_types = vask::map_scoring_types_mask;
};

constexpr double space_in_a_row = 1.5;
struct army_row {
    figure_kind kind;
    int32_t count;
    double distance; // behind the front
};

class map_maker {
public:
    map_maker(vask::tag map_code, const char *map_name, const land &map_ground, vask::tag landscape);

    vask::map_script script;
    vask::mesh_header &header() { return mesh.header; }
    const land &get_land() const { return ground; }

    // Markers of one team, definition and palette options share a palette entry.
    uint16_t add(vask::marker_type type, int16_t team, vask::tag definition, const place &at, vask::angle facing = 0,
        const marker_options &options = {});
    vask::marker_data &get_marker(uint16_t identifier); // until the next one is added

    void add_camera(int16_t team, const place &seen, vask::angle facing);
    marker_list add_row(int16_t team, vask::tag unit, int32_t count, const place &middle, vask::angle facing,
        const marker_options &options = {});
    marker_list add_rows(int16_t team, std::span<const army_row> rows, const place &front, vask::angle facing,
        const marker_options &options = {});
    // With its camera. Veterans take its places, and its units can be traded.
    marker_list add_army(int16_t team, std::span<const army_row> rows, const place &front, vask::angle facing);

    void add_scenery(landmark kind, const place &at, vask::angle facing = 0);
    uint16_t add_model(vask::tag model, const place &at, vask::angle turn = 0); // at a cell's corner
    uint16_t add_model_animation(vask::tag animation, const place &at);
    uint16_t add_fire(vask::tag group, const place &at, bool burns_from_start);
    uint16_t add_sound_source(vask::tag ambience, const place &at, bool is_heard_from_start = true);

    void set_terrain(vask::terrain_type type, const place &from, const place &to);
    void add_weather(vask::tag particle_system, vask::tag wind); // and grass that burns
    void set_story(vask::tag story, vask::tag art_before, vask::tag art_after);
    bool set_hints(const char *lines);

    bool write(const char *texts); // its name, then a page a line

private:
    vask::tag code;
    const char *name;
    const land &ground;
    vask::mesh_file mesh;
    int32_t markers_for_hard_levels = 0;
    std::set<int32_t> cells_under_scenery; // which the game closes when the map starts

    void close_rim();
    void close_corner_gaps();
    int16_t find_palette_entry(const vask::marker_palette_entry &wanted);
};

// What the maps of one land share: the ground's pictures and the overhead map.
bool write_landscape(vask::tag code, const char *name, const land &ground, const vask::collection_contents &painted);

} // namespace starter_game
