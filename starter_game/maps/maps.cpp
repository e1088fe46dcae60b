#include "starter_game/maps/maps.h"

#include "simulation/map_actions/script_writer.h"
#include "simulation/units/unit_markers.h"
#include "starter_game/art/solids.h"
#include "starter_game/dice.h"
#include "starter_game/maps/contests.h"
#include "starter_game/maps/land.h"
#include "starter_game/maps/landmarks.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/army.h"
#include "starter_game/units/effect_tags.h"
#include "tag_files/local_tags.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

constexpr angle facing_east = 0, facing_west = 32768;
constexpr int32_t forest_reverb = 15;

// River: two armies face each other over the water. A bridge and a ford lead across.

constexpr double river_level = 120, river_bed = -170, bank_height = 190;
constexpr double bridge_x = 64, bridge_y = 46, ford_y = 88;

double get_river_x(double y)
{
    const double bend = 7 * sine(y * 3.1 + 60) + 3 * sine(y * 7.3);
    return bridge_x + bend * smooth_step(3, 12, std::abs(y - bridge_y));
}

double get_river_width(double y) // to each side; narrow under the bridge, wide at the ford
{
    return 3 + 0.9 * noise(y * 0.2, 0, 13) - 1.5 * smooth_step(6, 2, std::abs(y - bridge_y)) +
        smooth_step(8, 2, std::abs(y - ford_y));
}

// The road from camp to camp over the bridge, and the path through the ford.
double get_road_y(double x) { return bridge_y + 2.6 * sine((x - bridge_x) * 4.5) * smooth_step(5, 16, std::abs(x - bridge_x)); }
double get_path_y(double x) { return ford_y + 3 * sine((x - 60) * 4) * smooth_step(5, 16, std::abs(x - 60)); }
double get_way_distance(double x, double y) { return std::min(std::abs(y - get_road_y(x)), std::abs(y - get_path_y(x))); }

double get_way(double x, double y)
{
    const double edge = 0.35 * noise(x * 2.5, y * 2.5, 41);
    return std::max(smooth_step(1.2, 0.8, std::abs(y - get_road_y(x)) + edge),
        0.75 * smooth_step(0.95, 0.5, std::abs(y - get_path_y(x)) + edge));
}

double get_ruts(double x, double y) // of the carts, to both sides of the road's middle
{
    const double aside = std::abs(std::abs(y - get_road_y(x) + 0.2 * (noise(x * 0.8, 0, 46) - 0.5)) - 0.4);
    return smooth_step(0.17, 0.05, aside) * (0.4 + 0.6 * noise(x * 1.4, y, 47));
}

// The village on the near bank, around a green.
struct site {
    building_kind kind;
    double x, y;
};
// clang-format off
constexpr site sites[] = {
    {cottage, 47, 41}, {cottage, 52, 40}, {long_house, 50, 51}, {cottage, 44, 50}, {tower, 73, 41}, {cottage, 80, 51},
};
// clang-format on
double get_village(double x, double y)
{
    double near = 0;
    for (const site &it : sites)
        near = std::max(near, smooth_step(5.5, 3, std::sqrt((x - it.x) * (x - it.x) + (y - it.y) * (y - it.y))));
    return near;
}

// How much of the sun the houses take.
double get_house_shade(double x, double y)
{
    constexpr struct {
        double width, depth, height;
    } sizes[] = {{2, 2, 1.5}, {4, 2, 1.5}, {1.9, 1.9, 3.4}, {}};
    double shade = 0;
    for (const site &it : sites) {
        const auto &size = sizes[it.kind];
        if (std::abs(x - it.x) > 7 || std::abs(y - it.y) > 7)
            continue;
        for (const double ray : {0.1, 0.3, 0.5, 0.7, 0.9}) { // from the foot to where the ray passes over the roof
            const double up = ray * size.height, toward_x = x + sun.x / sun.z * up - it.x,
                         toward_y = y + sun.y / sun.z * up - it.y;
            const double inside = std::min(size.width / 2 - std::abs(toward_x), size.depth / 2 - std::abs(toward_y));
            shade = std::max(shade, smooth_step(-0.25, 0.15, inside));
        }
    }
    return shade;
}

double get_rim(double x, double y, double size) // 0 inside, 1 at the map's edge
{
    const double to_edge = std::min({x, y, size - x, size - y}) + 4 * (noise(x * 0.25, y * 0.25, 40) - 0.5);
    return smooth_step(12, 4, to_edge);
}

double get_mound(double x, double y, double center_x, double center_y, double radius)
{
    const double dx = x - center_x, dy = y - center_y;
    return smooth_step(radius, radius * 0.15, std::sqrt(dx * dx + dy * dy) + 1.6 * noise(x * 0.35, y * 0.35, 15));
}

double get_river_height(double x, double y)
{
    const double from_river = std::abs(x - get_river_x(y));
    const double hills = 1250 * smooth_step(0.47, 0.8, rough_noise(x * 0.05, y * 0.05, 11, 2));
    const double swells = 150 * rough_noise(x * 0.12, y * 0.12, 12, 3) - 50;
    const double open =
        std::max({smooth_step(9, 3, get_way_distance(x, y)), get_village(x, y), smooth_step(26, 16, std::abs(y - 64)) * 0.6});
    double height =
        bank_height + (swells + hills * (1 - open)) * smooth_step(5, 18, from_river) * (1 - 0.8 * get_village(x, y));
    height += 620 * get_mound(x, y, 43, 76, 9) + 760 * get_mound(x, y, 83, 75, 10) + 560 * get_mound(x, y, 30, 56, 8);
    height += get_rim(x, y, 128) * (1150 + 700 * noise(x * 0.5, y * 0.5, 14)) * smooth_step(4, 8, from_river);

    const double ford = smooth_step(6, 2.5, std::abs(y - ford_y));
    const double bed = river_bed + (river_level - 55 - river_bed) * ford, width = get_river_width(y);
    return bed + (height - bed) * smooth_step(width - 1.2, width + 1.3 + 2.5 * ford, from_river);
}

double get_camp(double x, double y) // where the armies gather, no tree stands
{
    const auto gather = [&](double camp_x, double camp_y) {
        return smooth_step(15, 11, std::abs(y - camp_y)) * smooth_step(10, 6, std::abs(x - camp_x));
    };
    return std::max(gather(42, 63), gather(87, 64));
}

double get_forest(double x, double y)
{
    return smooth_step(0.5, 0.6, rough_noise(x * 0.09, y * 0.09, 21, 3)) * smooth_step(2.5, 6, get_way_distance(x, y)) *
        smooth_step(6, 10, std::abs(x - get_river_x(y))) * (1 - get_village(x, y)) * (1 - get_camp(x, y));
}

ground_cover get_river_cover(double x, double y)
{
    ground_cover cover;
    cover.road =
        std::max(get_way(x, y), 0.5 * smooth_step(0.75, 1, get_village(x, y) + 0.25 * (noise(x * 1.3, y * 1.3, 42) - 0.5)));
    cover.ruts = get_ruts(x, y) * get_way(x, y);
    cover.forest = get_forest(x, y);
    cover.shade = get_house_shade(x, y);
    cover.field = 0.85 * smooth_step(0, 0.4, std::min({x - 34, 42 - x, y - 36, 43 - y}) + 0.3 * noise(x * 2, y * 2, 43));
    cover.rock = get_rim(x, y, 128) * smooth_step(0.3, 0.6, rough_noise(x * 0.3, y * 0.3, 44, 3));
    cover.stones = 0.8 * smooth_step(5, 2, std::abs(y - ford_y)) * smooth_step(8, 4, std::abs(x - get_river_x(y)));
    return cover;
}

constexpr land_plan river_plan = {4, 4, river_level, get_river_height, get_river_cover};

// Plain: flat ground for large battles.

double get_plain_height(double x, double y)
{
    return 150 + 70 * rough_noise(x * 0.05, y * 0.05, 31, 3) + get_rim(x, y, 256) * 800;
}

ground_cover get_plain_cover(double x, double y)
{
    return {.forest = 0.6 * smooth_step(0.55, 0.7, rough_noise(x * 0.08, y * 0.08, 32, 3)), .rock = 0.8 * get_rim(x, y, 256)};
}

constexpr land_plan plain_plan = {8, 8, 0, get_plain_height, get_plain_cover};

constexpr tag get_overview(tag landscape) { return change_last_letter(landscape, 'o'); }

// A map under construction.
class map_maker {
public:
    map_maker(tag map_code, const char *map_name, const land &map_ground, tag landscape)
        : code(map_code), name(map_name), ground(map_ground)
    {
        build_new_mesh(mesh, landscape, "wate"_tag, static_cast<int16_t>(ground.columns() / submesh_cells),
            static_cast<int16_t>(ground.rows() / submesh_cells));
        mesh.header.lighting_tag = no_tag; // the light is painted in: the editor would miss the tag
        mesh.header.overhead_map_collection_tag = get_overview(landscape);
        ground.shape_mesh(mesh);
        close_rim();
        mesh.header.flags = map_is_single_player | map_is_complete | map_supports_veterans | 1u << scoring_body_count;
        mesh.header.post_game_collection_tag = after_battle_art;
        mesh.header.top_inset = mesh.header.left_inset = mesh.header.bottom_inset = mesh.header.right_inset = 34;
        mesh.header.narration_tag = mesh.header.picture_captions_tag = no_tag;
        mesh.header.team_count = 2;
        mesh.header.ambient_sound_tag = wind_ambience;
        mesh.header.reverb_environment = forest_reverb;
        mesh.header.reverb_volume = 0.11f;
    }

    // In cells. Markers that differ only in their place share a palette entry.
    marker_data &add(marker_type type, int16_t team, tag definition, double x, double y, angle facing,
        uint16_t palette_flags = 0, uint32_t scoring_types = map_scoring_types_mask)
    {
        int16_t index = 0;
        auto entry = mesh.palette.begin();
        for (; entry != mesh.palette.end(); ++entry)
            if (entry->type == type) {
                if (entry->team == team && entry->definition_tag == definition && entry->scoring_types == scoring_types)
                    break;
                ++index;
            }
        if (entry == mesh.palette.end())
            mesh.palette.push_back({.type = type,
                .team = team,
                .definition_tag = definition,
                .flags = palette_flags,
                .scoring_types = scoring_types});
        marker_data &marker = mesh.markers.emplace_back();
        marker.type = type;
        marker.palette_index = index;
        marker.location = {
            static_cast<int32_t>(x * 512), static_cast<int32_t>(y * 512), static_cast<int32_t>(ground.get_height(x, y))};
        marker.facing = facing;
        marker.identifier = static_cast<uint16_t>(1000 + mesh.markers.size());
        return marker;
    }

    // Rows one behind the other, the first one in front.
    struct row {
        figure_kind kind;
        int32_t count;
        double distance;
    };
    void add_army(int16_t team, double x, double y, angle facing, std::span<const row> rows)
    {
        const double forward = facing == facing_east ? 1 : -1;
        for (const row &it : rows)
            for (int32_t i = 0; i < it.count; ++i)
                add(marker_unit, team, unit_tags[it.kind][team % 2], x - forward * it.distance,
                    y + (i - (it.count - 1) / 2.0) * 1.5, facing, unit_palette_prefers_veteran | unit_palette_can_be_traded);
        add(marker_observer, team, no_tag, x - forward * 14, y, facing); // sees them all
    }

    // Places beside an army for units that its captain takes in exchange for others.
    void add_reserve(int16_t team, double x, double y, angle facing)
    {
        const double forward = facing == facing_east ? 1 : -1;
        for (int32_t kind = 0; kind < number_of_soldier_kinds; ++kind)
            for (double aside : {-9.0, -7.5, 7.5, 9.0})
                add(marker_unit, team, unit_tags[kind][team], x - forward * 1.5 * kind, y + aside, facing).flags |=
                    unit_marker_waits;
        for (marker_palette_entry &entry : mesh.palette)
            if (entry.type == marker_unit)
                entry.flags |= unit_palette_can_be_traded | unit_palette_prefers_veteran;
    }

    void add_scenery(landmark kind, double x, double y, angle facing = 0)
    {
        add(marker_scenery, 0, landmark_tags[kind], x, y, facing);
    }
    void set_story(tag story)
    {
        mesh.header.storyline_tags[0] = story;
        mesh.header.narration_tag = story_sound;
        mesh.header.pre_game_collection_tag = before_battle_art;
    }
    void set_next_map(tag next) { mesh.header.next_mesh_on_success_tag = next; }
    void set_team_count(int32_t count) { mesh.header.team_count = count; }
    void set_flags(uint32_t flags) { mesh.header.flags = flags; }
    const land &get_land() const { return ground; }

    void set_terrain(terrain_type type, double x0, double y0, double x1, double y1)
    {
        for (auto y = static_cast<int32_t>(y0); y < y1; ++y)
            for (auto x = static_cast<int32_t>(x0); x < x1; ++x)
                set_cell_terrain_type(mesh.cells[static_cast<size_t>(y * mesh.columns() + x)], type);
    }

    // The battle ends as soon as one side is gone.
    bool end_with_last_unit()
    {
        map_script script;
        for (int32_t team : {1, 0}) {
            const action_label ending = script.new_label();
            script_action &watch = script.add("geom"_tag, "somebody is left").starts_active().stops(deactivates_on_failure);
            watch.integer("team"_tag, team).field_name("insi"_tag, "live"_tag).actions("acof"_tag, {ending});
            script_action &end = script.add(ending, "endg"_tag, team ? "victory" : "defeat").only_once();
            if (team)
                end.flag("ligh"_tag);
        }
        if (mesh.header.storyline_tags[0] != no_tag) // a battle with a story has music
            script.add("cdau"_tag, "march").starts_active().integer("trak"_tag, march_track).flag("fain"_tag);
        return script.write_to(mesh);
    }

    // Where there is weather, grass grows that burns.
    void add_weather(tag particle_system, tag wind)
    {
        mesh.header.flags |= map_can_catch_fire;
        mesh.header.particle_system_tag = particle_system;
        mesh.header.wind_tag = wind;
    }

    bool write(const char *texts)
    {
        if (mesh.header.flags & map_is_single_player && !end_with_last_unit())
            return false;
        mesh.header.description_tag = code;
        build_normal_table();
        set_loaded_mesh(std::move(mesh));
        recalculate_mesh_normals(0, 0, loaded_mesh.columns, loaded_mesh.rows);
        tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, code, name, mesh_version);
        return mesh_tag != no_tag_identifier && write_mesh_file(mesh_tag, *get_loaded_mesh_file()) &&
            write_string_list(code, name, texts);
    }

private:
    // Whoever walked off the map would be lost.
    void close_rim()
    {
        constexpr int32_t rim = 3; // cells
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                if (std::min({x, y, mesh.columns() - 1 - x, mesh.rows() - 1 - y}) < rim)
                    set_cell_terrain_type(mesh.cells[static_cast<size_t>(y * mesh.columns() + x)], terrain_walking_impassable);
    }

    tag code;
    const char *name;
    const land &ground;
    mesh_file mesh;
};

constexpr angle upright_facing = 16384, upright_elevation = 49152; // a building as it was drawn

void add_village(map_maker &map)
{
    for (const site &it : sites)
        map.add(marker_model, 0, building_arts[it.kind].code, it.x, it.y, upright_facing).elevation = upright_elevation;
    marker_data &span = map.add(marker_model, 0, building_arts[bridge].code, bridge_x, bridge_y, upright_facing);
    span.elevation = upright_elevation;
    span.location.z = static_cast<int32_t>(bank_height);
    map.set_terrain(terrain_grass, bridge_x - 3, bridge_y - 1, bridge_x + 3, bridge_y + 1);
}

// Conifers stand on the heights and in groves, birches like company and water.
landmark choose_tree(double x, double y, double height, double from_river, double chance)
{
    const double grove = noise(x * 0.13, y * 0.13, 51);
    if (height > 560 || grove > 0.66)
        return chance < 0.5 ? spruce : chance < 0.85 ? pine : young_spruce;
    if (grove < 0.32 || from_river < 7)
        return chance < 0.7 ? birch : chance < 0.85 ? young_tree : oak;
    return chance < 0.55 ? oak : chance < 0.75 ? old_oak : chance < 0.9 ? birch : young_tree;
}

// What grows between the trees blocks nobody.
void add_plants(map_maker &map)
{
    dice roll{78};
    for (int32_t y = 9; y < 119; ++y)
        for (int32_t x = 9; x < 119; ++x) {
            const double here_x = x + roll(0.1, 0.9), here_y = y + roll(0.1, 0.9), chance = roll(0, 1), kind = roll(0, 1);
            const auto facing = static_cast<angle>(roll(0, 65535));
            const double slope = map.get_land().get_slope(here_x, here_y),
                         from_river = std::abs(here_x - get_river_x(here_y)) - get_river_width(here_y);
            const double way = get_way(here_x, here_y), wood = get_forest(here_x, here_y),
                         meadow = noise(here_x * 0.16, here_y * 0.16, 52);
            if (from_river < 1.6 || way > 0.5 || slope > 0.6 || get_river_cover(here_x, here_y).field > 0.2)
                continue;
            if (way > 0 || from_river < 2.4) {
                if (chance < 0.25)
                    map.add_scenery(kind < 0.5 ? pebbles : tall_grass, here_x, here_y, facing);
            } else if (wood > 0.3) {
                if (chance < 0.11)
                    map.add_scenery(kind < 0.6 ? fern
                            : kind < 0.8       ? low_bush
                            : kind < 0.87      ? fallen_log
                            : kind < 0.93      ? stump
                                               : tall_grass,
                        here_x, here_y, facing);
            } else if (slope > 0.22 && meadow > 0.5) {
                if (chance < 0.17)
                    map.add_scenery(kind < 0.6 ? heather : kind < 0.8 ? pebbles : grass, here_x, here_y, facing);
            } else if (chance < 0.1 + 0.18 * smooth_step(0.4, 0.75, meadow)) {
                const landmark flower = noise(here_x * 0.3, here_y * 0.3, 53) > 0.5 ? daisies : buttercups;
                map.add_scenery(kind < 0.5 ? grass
                        : kind < 0.8       ? tall_grass
                        : kind < 0.97      ? flower
                                           : low_bush,
                    here_x, here_y, facing);
            }
        }
}

void add_woods(map_maker &map)
{
    dice roll{77};
    for (int32_t y = 9; y < 119; ++y)
        for (int32_t x = 9; x < 119; ++x) {
            const double here_x = x + roll(0.2, 0.8), here_y = y + roll(0.2, 0.8), chance = roll(0, 1);
            const auto facing = static_cast<angle>(roll(0, 65535));
            const double slope = map.get_land().get_slope(here_x, here_y),
                         from_river = std::abs(here_x - get_river_x(here_y)) - get_river_width(here_y);
            if (slope > 0.6 || get_way(here_x, here_y) > 0 ||
                std::max(get_village(here_x, here_y), get_camp(here_x, here_y)) > 0.3)
                continue;
            const double wood = get_forest(here_x, here_y);
            if (from_river > 0.3 && from_river < 1.3 && chance < 0.3 && std::abs(here_y - ford_y) > 6)
                map.add_scenery(reeds, here_x, here_y, facing);
            else if (from_river > 3 && chance < 0.003 + 0.2 * wood)
                map.add_scenery(
                    choose_tree(here_x, here_y, map.get_land().get_height(here_x, here_y), from_river, facing / 65536.0),
                    here_x, here_y, facing);
            else if (from_river > 2 && chance > 0.992 - 0.03 * wood)
                map.add_scenery(chance > 0.996 ? bush : slope > 0.3 ? boulders : rock, here_x, here_y, facing);
        }
}

void add_household(map_maker &map)
{
    constexpr struct {
        landmark kind;
        double x, y;
        angle facing;
    } things[] = {
        {barrel, 45.6, 42.6, 0},
        {barrel, 46, 43.1, 9000},
        {haystack, 41.5, 45, 0},
        {haystack, 39.4, 44.6, 20000},
        {barrel, 53.4, 48.9, 0},
        {signpost, 57.5, 44.2, 49152},
        {grave, 54.5, 36.5, 0},
        {grave, 55.5, 36.6, 2000},
        {grave, 56.5, 36.4, 64000},
        {barrel, 74.8, 42.6, 0},
    };
    for (const auto &it : things)
        map.add_scenery(it.kind, it.x, it.y, it.facing);
    for (int32_t x = 34; x < 42; ++x) {
        map.add_scenery(fence, x + 0.5, 36, 16384);
        map.add_scenery(fence, x + 0.5, 43, 16384);
    }
}

// Far enough apart that the seven which can be heard at once are never all of one kind.
void add_sound_sources(map_maker &map)
{
    for (double y = 10; y < 128; y += 12)
        map.add(marker_sound_source, 0, river_ambience, get_river_x(y), y, 0);
    for (double y = 14; y < 120; y += 20)
        for (double x = 14; x < 120; x += 20)
            if (std::max({get_forest(x, y), get_forest(x + 5, y), get_forest(x, y + 5), get_forest(x - 5, y - 5)}) > 0.3)
                map.add(marker_sound_source, 0, woods_ambience, x, y, 0);
}

bool write_landscape(tag code, const char *name, const land &ground, const collection_contents &painted)
{
    constexpr int32_t overview_size = 160;
    return write_collection(code, name, painted) &&
        write_collection(get_overview(code), (std::string(name) + " overview").c_str(), ground.draw_overview(overview_size));
}

constexpr tag river_landscape = "rive"_tag, plain_landscape = "plai"_tag;

constexpr map_maker::row full_army[] = {
    {swordsman, 7, 0}, {swordsman, 7, 1.3}, {bowman, 9, 2.8}, {bomb_thrower, 4, 4.3}, {healer, 3, 5.6}};
constexpr map_maker::row small_army[] = {
    {swordsman, 6, 0}, {swordsman, 5, 1.3}, {bowman, 5, 2.8}, {bomb_thrower, 2, 4.3}, {healer, 1, 5.6}};

// The first battle of the campaign, and of the command line.
bool write_river(tag code, const char *name, const land &ground, std::span<const map_maker::row> enemies, tag story, tag next,
    const char *texts)
{
    map_maker map(code, name, ground, river_landscape);
    map.add_weather(showers, breeze);
    map.add_army(0, 45, 63, facing_east, full_army);
    map.add_army(1, 84, 64, facing_west, enemies);
    add_village(map);
    add_household(map);
    add_woods(map);
    add_plants(map);
    add_sound_sources(map);
    map.set_story(story);
    map.set_next_map(next);
    return map.write(texts);
}

bool write_training(const land &ground)
{
    map_maker map("mt00"_tag, "training", ground, river_landscape);
    map.set_flags(map_is_single_player | map_is_complete);
    constexpr map_maker::row own[] = {{swordsman, 5, 0}, {bowman, 3, 2}, {healer, 1, 4}}, enemies[] = {{swordsman, 3, 0}};
    map.add_army(0, 57, 46, facing_east, own);
    map.add_army(1, 76, 46, facing_west, enemies);
    add_village(map);
    add_household(map);
    add_woods(map);
    add_plants(map);
    add_sound_sources(map);
    return map.write("Training\nSelect your men: click on one, or drag a box around them.\nLead them over the bridge: click on "
                     "the far bank.\n"
                     "Drive off the three who guard it: click on one of them.");
}

bool write_plain(const land &ground)
{
    map_maker map(plain_landscape, "plain400", ground, plain_landscape);
    constexpr map_maker::row rows[] = {
        {swordsman, 50, 0}, {swordsman, 50, 2}, {bowman, 50, 4}, {bomb_thrower, 25, 6}, {healer, 25, 8}};
    map.add_army(0, 112, 128, facing_east, rows);
    map.add_army(1, 144, 128, facing_west, rows);
    return map.write("The Plain\nDefeat the other army.");
}

// The Common: four camps round the middle of the plain, for every type of game between players.

constexpr double common_middle = 128;
struct quarter { // where a team's things lie: from the middle toward its camp
    double east, north;
    double x(double part) const { return common_middle + east * 30 * part; }
    double y(double part) const { return common_middle + north * 24 * part; }
};
constexpr quarter quarters[] = {{-1, -1}, {1, 1}, {1, -1}, {-1, 1}};

marker_data &add_flag(map_maker &map, scoring_type type, int16_t holder, double x, double y, int16_t number = NONE)
{
    return map.add(marker_scenery, holder, get_flag_tag(type, number), x, y, 8192, 0, 1u << type);
}

void add_contests(map_maker &map, int16_t team)
{
    constexpr uint32_t never_changes_hands = 0x2;
    const quarter &it = quarters[team];
    const angle facing = it.east < 0 ? facing_east : facing_west;
    for (scoring_type type : {scoring_capture_the_flag, scoring_balls_on_parade})
        add_flag(map, type, team, it.x(0.88), it.y(0.88));
    for (scoring_type type : {scoring_territories, scoring_captures})
        add_flag(map, type, NONE, it.x(0.5), it.y(0.5));
    for (scoring_type type : {scoring_scavenger_hunt, scoring_flag_rally}) // between the camps
        add_flag(map, type, NONE, it.x(team < 2), it.y(team >= 2), team);
    add_flag(map, scoring_stampede, team, it.x(-0.65), it.y(-0.65)).flags = never_changes_hands;

    map.add(marker_unit, team, unit_tags[healer][team % 2], it.x(1.25), it.y(1), facing, 0, 1u << scoring_assassination).flags =
        unit_marker_is_key_unit;
    constexpr uint16_t wild = unit_palette_is_neutral | unit_palette_is_target | unit_palette_cannot_be_commanded;
    dice roll{static_cast<uint32_t>(80 + team)};
    for (int32_t i = 0; i < 6; ++i) {
        map.add(marker_unit, team, herd_unit, it.x(1.3), it.y(1) + 1.2 * (i - 2.5), facing, 0, 1u << scoring_stampede).flags =
            unit_marker_is_key_unit;
        const double x = it.x(0.1 + 0.08 * i), y = it.y(roll(0.05, 0.6));
        map.add(marker_unit, 0, game_unit, x, y, static_cast<angle>(roll(0, 65535)), wild, 1u << scoring_hunting);
    }
}

// The same in each quarter, so that no camp is the better one.
void add_groves(map_maker &map, const quarter &it)
{
    constexpr struct {
        double x, y, radius;
    } groves[] = {{17, 4, 4}, {6, 16, 4}, {38, 9, 6}, {17, 34, 6}, {50, 36, 9}};
    dice roll{79};
    for (int32_t y = 0; y < 48; ++y)
        for (int32_t x = 0; x < 62; ++x) {
            const double here_x = x + roll(0.2, 0.8), here_y = y + roll(0.2, 0.8), chance = roll(0, 1), kind = roll(0, 1);
            double wood = 0;
            for (const auto &grove : groves)
                wood = std::max(wood, get_mound(here_x, here_y, grove.x, grove.y, grove.radius + 1));
            const auto plant = [&](landmark what) {
                map.add_scenery(
                    what, common_middle + it.east * here_x, common_middle + it.north * here_y, static_cast<angle>(x * 9973));
            };
            if (chance < 0.22 * wood)
                plant(kind < 0.4 ? oak : kind < 0.7 ? birch : kind < 0.9 ? spruce : boulders);
            else if (chance > 0.95)
                plant(kind < 0.45 ? grass : kind < 0.75 ? tall_grass : kind < 0.95 ? daisies : bush);
        }
}

// For players against each other: equal armies on the two banks.
bool write_network_river(const land &ground)
{
    map_maker map("85gi"_tag, "two banks", ground, river_landscape);
    map.set_flags(map_is_complete | map_supports_unit_trading | map_supports_veterans | 1u << scoring_body_count |
        1u << scoring_last_man_on_the_hill);
    map.add_army(0, 45, 63, facing_east, full_army);
    map.add_army(1, 84, 64, facing_west, full_army);
    map.add_reserve(0, 45, 63, facing_east);
    map.add_reserve(1, 84, 64, facing_west);
    add_flag(map, scoring_last_man_on_the_hill, NONE, get_river_x(ford_y), ford_y);
    add_village(map);
    add_household(map);
    add_woods(map);
    add_plants(map);
    map.set_story(crossing_story);
    return map.write("Two Banks\nTwo equal armies, and a ford between them.");
}

bool write_common(const land &ground)
{
    map_maker map("comm"_tag, "common", ground, plain_landscape);
    map.set_flags(map_is_complete | map_supports_unit_trading | map_supports_veterans | ((1u << scoring_custom) - 1));
    map.set_team_count(std::size(quarters));
    for (int16_t team = 0; team < std::ssize(quarters); ++team) {
        const quarter &it = quarters[team];
        map.add_army(team, it.x(1), it.y(1), it.east < 0 ? facing_east : facing_west, small_army);
        add_contests(map, team);
        add_groves(map, it);
    }
    for (scoring_type type : {scoring_steal_the_bacon, scoring_last_man_on_the_hill, scoring_territories, scoring_captures,
             scoring_king_of_the_hill})
        add_flag(map, type, NONE, common_middle, common_middle);
    return map.write("The Common\nFour camps, and open ground between them.");
}

} // namespace

const land_plan &get_valley() { return river_plan; }

bool write_map_tags()
{
    const land valley(river_plan), plain(plain_plan);
    const auto paint = [](const land &ground) { return std::async(std::launch::async, [&ground] { return ground.paint(); }); };
    std::future<collection_contents> painted_valley = paint(valley), painted_plain = paint(plain);
    return write_river("rive"_tag, "river", valley, full_army, river_story, plain_landscape,
               "The River\nDefeat the army on the far bank.") &&
        write_river("l1  "_tag, "l1", valley, small_army, crossing_story, "rive"_tag,
            "The Crossing\nDefeat the army on the far bank. A bridge and a ford lead there.") &&
        write_network_river(valley) && write_training(valley) && write_plain(plain) && write_common(plain) &&
        write_landscape(river_landscape, "river", valley, painted_valley.get()) &&
        write_landscape(plain_landscape, "plain400", plain, painted_plain.get());
}

} // namespace starter_game
