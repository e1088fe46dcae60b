#include "starter_game/maps.h"

#include "starter_game/army.h"
#include "starter_game/dice.h"
#include "starter_game/land.h"
#include "starter_game/landmarks.h"
#include "starter_game/solids.h"
#include "starter_game/texts.h"
#include "tag_files/local_tags.h"
#include "world/media.h"

#include <algorithm>
#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

constexpr angle facing_east = 0, facing_west = 32768;

// River: two armies face each other over the water. A bridge and a ford lead across.

constexpr double river_level = 120, river_bed = -150;
constexpr double bridge_y = 46, ford_y = 88;

double get_river_x(double y) { return 64 + 7 * sine(y * 3.1 + 60) + 3 * sine(y * 7.3); }

double get_rim(double x, double y, double size) // 0 inside, 1 at the map's edge
{
    const double to_edge = std::min({x, y, size - x, size - y}) + 2.5 * noise(x * 0.3, y * 0.3, 40);
    return smooth_step(11, 3, to_edge);
}

double get_road(double x, double y) // the road from camp to camp over the bridge, and the path through the ford
{
    const double road_y = bridge_y + 1.6 * sine((x - 64) * 5) * smooth_step(5, 14, std::abs(x - 64));
    const double path_y = ford_y + 2.5 * sine((x - 64) * 4) * smooth_step(3, 14, std::abs(x - 64));
    const double edge = 0.3 * noise(x * 3, y * 3, 41);
    return std::max(smooth_step(1.25, 0.75, std::abs(y - road_y) + edge), 0.7 * smooth_step(0.95, 0.45, std::abs(y - path_y) + edge));
}

double get_river_height(double x, double y)
{
    const double from_river = std::abs(x - get_river_x(y));
    const double hills = 620 * smooth_step(0.42, 0.85, rough_noise(x * 0.045, y * 0.045, 11, 3));
    const double swells = 90 * rough_noise(x * 0.13, y * 0.13, 12, 3);
    const double open = std::max(smooth_step(10, 4, std::abs(y - bridge_y)), smooth_step(9, 3, std::abs(y - ford_y)));
    double height = 165 + swells + hills * (1 - 0.85 * open) * smooth_step(5, 20, from_river);

    const double width = 3.1 + 0.8 * noise(y * 0.2, 0, 13);
    const double ford = smooth_step(6, 2.5, std::abs(y - ford_y));
    const double bed = river_bed + (river_level - 55 - river_bed) * ford;
    height = bed + (height - bed) * smooth_step(width - 1.2, width + 2.6 + 2 * ford, from_river);
    return height + get_rim(x, y, 128) * (780 + 260 * noise(x * 0.4, y * 0.4, 14));
}

double get_forest(double x, double y)
{
    const double from_road = std::min(std::abs(y - bridge_y), std::abs(y - ford_y));
    return smooth_step(0.52, 0.62, rough_noise(x * 0.09, y * 0.09, 21, 3)) * smooth_step(3, 7, from_road) *
        smooth_step(7, 11, std::abs(x - get_river_x(y)));
}

ground_cover get_river_cover(double x, double y)
{
    ground_cover cover;
    cover.road = get_road(x, y);
    cover.forest = get_forest(x, y);
    const bool is_field = x > 40 && x < 50 && y > 33 && y < 41;
    cover.field = is_field ? 0.8 : 0;
    cover.stones = 0.8 * smooth_step(5, 2, std::abs(y - ford_y)) * smooth_step(8, 4, std::abs(x - get_river_x(y)));
    return cover;
}

constexpr land_plan river_plan = {4, 4, river_level, get_river_height, get_river_cover};

// Plain: flat ground for large battles.

double get_plain_height(double x, double y)
{
    return 150 + 70 * rough_noise(x * 0.05, y * 0.05, 31, 3) + get_rim(x, y, 256) * 800;
}

ground_cover get_plain_cover(double x, double y) { return {.forest = 0.6 * smooth_step(0.55, 0.7, rough_noise(x * 0.08, y * 0.08, 32, 3))}; }

constexpr land_plan plain_plan = {8, 8, 0, get_plain_height, get_plain_cover};

// A map under construction.
class map_maker {
public:
    map_maker(tag map_code, const char *map_name, const land_plan &plan) : code(map_code), name(map_name), ground(plan)
    {
        build_new_mesh(mesh, code, "wate"_tag, plan.submesh_width, plan.submesh_height);
        ground.shape_mesh(mesh);
        mesh.header.flags = map_is_single_player | map_is_complete | 1u << scoring_body_count | 1u << scoring_last_man_on_the_hill;
        mesh.header.top_inset = mesh.header.left_inset = mesh.header.bottom_inset = mesh.header.right_inset = 9;
        mesh.header.narration_tag = mesh.header.picture_captions_tag = no_tag;
        mesh.header.team_count = 2;
    }

    // In cells. Markers of one team and definition share a palette entry.
    marker_data &add(marker_type type, int16_t team, tag definition, double x, double y, angle facing)
    {
        int16_t index = 0;
        auto entry = mesh.palette.begin();
        for (; entry != mesh.palette.end(); ++entry)
            if (entry->type == type) {
                if (entry->team == team && entry->definition_tag == definition)
                    break;
                ++index;
            }
        if (entry == mesh.palette.end())
            mesh.palette.push_back({.type = type, .team = team, .definition_tag = definition, .scoring_types = map_scoring_types_mask});
        marker_data &marker = mesh.markers.emplace_back();
        marker.type = type;
        marker.palette_index = index;
        marker.location = {static_cast<int32_t>(x * 512), static_cast<int32_t>(y * 512), static_cast<int32_t>(ground.get_height(x, y))};
        marker.facing = facing;
        marker.identifier = static_cast<uint16_t>(1000 + mesh.markers.size());
        return marker;
    }

    // Rows one behind the other, the first one in front.
    struct row { figure_kind kind; int32_t count; double distance; };
    void add_army(int16_t team, double x, double y, angle facing, std::span<const row> rows)
    {
        const double forward = facing == facing_east ? 1 : -1;
        for (const row &it : rows)
            for (int32_t i = 0; i < it.count; ++i)
                add(marker_unit, team, unit_tags[it.kind][team], x - forward * it.distance, y + (i - (it.count - 1) / 2.0) * 1.5, facing);
        add(marker_observer, team, no_tag, x - forward * 3, y, facing);
    }

    void add_scenery(landmark kind, double x, double y, angle facing = 0) { add(marker_scenery, 0, landmark_tags[kind], x, y, facing); }
    const land &get_land() const { return ground; }

    bool write(const char *texts)
    {
        mesh.header.description_tag = code;
        build_normal_table();
        mesh.lod_data.resize(mesh.cells.size() / 4);
        set_loaded_mesh(std::move(mesh));
        recalculate_mesh_normals(0, 0, loaded_mesh.columns, loaded_mesh.rows);
        rebuild_mesh_lod_data(0, 0, loaded_mesh.columns, loaded_mesh.rows);
        tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, code, name, mesh_version);
        return mesh_tag != no_tag_identifier && write_mesh_file(mesh_tag, *get_loaded_mesh_file()) &&
            write_tag(collection_group, code, name, collection_version, encode_collection(ground.paint())) && write_string_list(code, name, texts);
    }

private:
    tag code;
    const char *name;
    land ground;
    mesh_file mesh;
};

void add_woods(map_maker &map)
{
    dice roll{77};
    for (int32_t y = 9; y < 119; ++y)
        for (int32_t x = 9; x < 119; ++x) {
            const double here_x = x + roll(0.2, 0.8), here_y = y + roll(0.2, 0.8);
            const double wood = get_forest(here_x, here_y), slope = map.get_land().get_slope(here_x, here_y);
            if (slope > 0.6 || get_road(here_x, here_y) > 0.05 || roll(0, 1) > 0.004 + 0.22 * wood)
                continue;
            if (std::abs(here_x - get_river_x(here_y)) < 6)
                continue;
            const bool is_high = map.get_land().get_height(here_x, here_y) > 420;
            map.add_scenery(is_high ? standing_pine : standing_oak, here_x, here_y, static_cast<angle>(roll(0, 65535)));
        }
}

bool write_river()
{
    map_maker map("rive"_tag, "river", river_plan);
    constexpr map_maker::row rows[] = {{swordsman, 14, 0}, {bowman, 9, 2}, {bomb_thrower, 4, 3.6}, {healer, 3, 5}};
    map.add_army(0, 34, 60, facing_east, rows);
    map.add_army(1, 95, 62, facing_west, rows);
    add_woods(map);
    return map.write("The River\nDefeat the army on the far bank.\nLose no more than half of your own.");
}

bool write_plain()
{
    map_maker map("plai"_tag, "plain400", plain_plan);
    constexpr map_maker::row rows[] = {{swordsman, 50, 0}, {swordsman, 50, 2}, {bowman, 50, 4}, {bomb_thrower, 25, 6}, {healer, 25, 8}};
    map.add_army(0, 112, 128, facing_east, rows);
    map.add_army(1, 144, 128, facing_west, rows);
    return map.write("The Plain\nDefeat the other army.");
}

} // namespace

bool write_map_tags()
{
    return write_river() && write_plain();
}

} // namespace starter_game
