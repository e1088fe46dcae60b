#include "starter_game/maps/map_maker.h"

#include "cseries/errors.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/sound_sources.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/army.h"
#include "tag_files/local_tags.h"

#include <algorithm>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

constexpr uint16_t first_identifier = 1001;
constexpr int32_t forest_reverb = 15;
constexpr int16_t hard_levels[] = {4, 3, 4, 2};                    // of the markers for them, in turn
constexpr angle upright_facing = 16384, upright_elevation = 49152; // a building as it was drawn

constexpr tag get_overview(tag landscape) { return change_last_letter(landscape, 'o'); }

} // namespace

place place::moved(angle facing, double ahead, double aside) const
{
    const double degrees = facing * 360.0 / 65536, forward_x = cosine(degrees), forward_y = sine(degrees);
    return {x + forward_x * ahead - forward_y * aside, y + forward_y * ahead + forward_x * aside};
}

marker_list operator+(marker_list a, const marker_list &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

marker_list join(std::initializer_list<marker_list> lists)
{
    marker_list all;
    for (const marker_list &it : lists)
        all = all + it;
    return all;
}

map_maker::map_maker(tag map_code, const char *map_name, const land &map_ground, tag landscape)
    : code(map_code), name(map_name), ground(map_ground)
{
    build_new_mesh(mesh, landscape, "wate"_tag, static_cast<int16_t>(ground.columns() / submesh_cells),
        static_cast<int16_t>(ground.rows() / submesh_cells));
    mesh.header.lighting_tag = no_tag; // the light is painted in: the editor would miss the tag
    mesh.header.overhead_map_collection_tag = get_overview(landscape);
    ground.shape_mesh(mesh);
    close_rim();
    mesh.header.flags = map_is_single_player | map_is_complete | map_supports_veterans;
    mesh.header.post_game_collection_tag = after_battle_art;
    mesh.header.top_inset = mesh.header.left_inset = mesh.header.bottom_inset = mesh.header.right_inset = 34;
    mesh.header.narration_tag = mesh.header.picture_captions_tag = no_tag;
    mesh.header.team_count = 2;
    mesh.header.ambient_sound_tag = wind_ambience;
    mesh.header.reverb_environment = forest_reverb;
    mesh.header.reverb_volume = 0.11f;
}

// Whoever walked off the map would be lost.
void map_maker::close_rim()
{
    constexpr int32_t rim = 3; // cells
    for (int32_t y = 0; y < mesh.rows(); ++y)
        for (int32_t x = 0; x < mesh.columns(); ++x)
            if (std::min({x, y, mesh.columns() - 1 - x, mesh.rows() - 1 - y}) < rim)
                set_cell_terrain_type(mesh.cells[static_cast<size_t>(y * mesh.columns() + x)], terrain_walking_impassable);
}

// Where two closed cells touch only at a corner, path finding leads between them. One man slips through, but a squad
// locks itself in that corner until it is called back. So the two cells beside such a corner are closed too.
void map_maker::close_corner_gaps()
{
    constexpr uint16_t closed_ground = 1 << terrain_giant_depth_media | 1 << terrain_really_deep_media |
        1 << terrain_walking_impassable | 1 << terrain_flying_impassable;
    const auto is_closed = [&](int32_t cell) {
        return cells_under_scenery.contains(cell) || cell_has_terrain_of(mesh.cells[static_cast<size_t>(cell)], closed_ground);
    };
    std::vector<int32_t> gaps;
    do { // all at once, so that a mirrored map stays mirrored
        gaps.clear();
        for (int32_t y = 1; y < mesh.rows(); ++y)
            for (int32_t x = 1; x < mesh.columns(); ++x) {
                const int32_t cell = y * mesh.columns() + x, above = cell - mesh.columns();
                if (is_closed(cell) == is_closed(above - 1) && is_closed(above) == is_closed(cell - 1) &&
                    is_closed(cell) != is_closed(above))
                    for (const int32_t it : {cell, cell - 1, above, above - 1})
                        if (!is_closed(it))
                            gaps.push_back(it);
            }
        for (const int32_t cell : gaps)
            set_cell_terrain_type(mesh.cells[static_cast<size_t>(cell)], terrain_walking_impassable);
    } while (!gaps.empty());
}

// Its number among the entries of its type; it is added if it is new.
int16_t map_maker::find_palette_entry(const marker_palette_entry &wanted)
{
    int16_t index = 0;
    for (const marker_palette_entry &it : mesh.palette) {
        if (it.type != wanted.type)
            continue;
        if (it.team == wanted.team && it.definition_tag == wanted.definition_tag && it.flags == wanted.flags &&
            it.scoring_types == wanted.scoring_types)
            return index;
        ++index;
    }
    mesh.palette.push_back(wanted);
    return index;
}

uint16_t map_maker::add(
    marker_type type, int16_t team, tag definition, const place &at, angle facing, const marker_options &options)
{
    const world_point2d point = at;
    int16_t minimum_difficulty = 0;
    if (options.is_for_hard_levels)
        minimum_difficulty = hard_levels[markers_for_hard_levels++ % std::size(hard_levels)];
    mesh.markers.push_back({.flags = options.flags,
        .type = type,
        .palette_index = find_palette_entry({.type = type,
            .team = team,
            .definition_tag = definition,
            .flags = options.palette_flags,
            .scoring_types = options.scoring_types}),
        .identifier = static_cast<uint16_t>(first_identifier + mesh.markers.size()),
        .minimum_difficulty = minimum_difficulty,
        .location = {point.x, point.y, static_cast<int32_t>(ground.get_height(at.x, at.y))},
        .facing = facing});
    return mesh.markers.back().identifier;
}

marker_data &map_maker::get_marker(uint16_t identifier) { return mesh.markers.at(identifier - first_identifier); }

void map_maker::add_camera(int16_t team, const place &seen, angle facing)
{
    add(marker_observer, team, no_tag, seen.moved(facing, -12), facing);
}

marker_list map_maker::add_row(
    int16_t team, tag unit, int32_t count, const place &middle, angle facing, const marker_options &options)
{
    marker_list row;
    for (int32_t i = 0; i < count; ++i)
        row.push_back(
            add(marker_unit, team, unit, middle.moved(facing, 0, (i - (count - 1) / 2.0) * space_in_a_row), facing, options));
    return row;
}

marker_list map_maker::add_rows(
    int16_t team, std::span<const army_row> rows, const place &front, angle facing, const marker_options &options)
{
    marker_list units;
    for (const army_row &it : rows)
        units =
            units + add_row(team, unit_tags[it.kind][team % 2], it.count, front.moved(facing, -it.distance), facing, options);
    return units;
}

marker_list map_maker::add_army(int16_t team, std::span<const army_row> rows, const place &front, angle facing)
{
    add_camera(team, front.moved(facing, -2), facing);
    return add_rows(team, rows, front, facing, {.palette_flags = unit_palette_prefers_veteran | unit_palette_can_be_traded});
}

void map_maker::add_scenery(landmark kind, const place &at, angle facing)
{
    add(marker_scenery, 0, landmark_tags[kind], at, facing);
    const world_point2d point = at;
    if (const int32_t radius = get_blocked_radius(kind))
        for (int32_t y = (point.y - radius) >> world_one_bits; y <= (point.y + radius) >> world_one_bits; ++y)
            for (int32_t x = (point.x - radius) >> world_one_bits; x <= (point.x + radius) >> world_one_bits; ++x)
                cells_under_scenery.insert(y * mesh.columns() + x);
}

uint16_t map_maker::add_model(tag model, const place &at, angle turn)
{
    const uint16_t identifier = add(marker_model, 0, model, at, static_cast<angle>(upright_facing + turn));
    get_marker(identifier).elevation = upright_elevation;
    return identifier;
}

uint16_t map_maker::add_model_animation(tag animation, const place &at)
{
    const uint16_t identifier = add(marker_model_animation, 0, animation, at, upright_facing);
    get_marker(identifier).elevation = upright_elevation;
    return identifier;
}

uint16_t map_maker::add_fire(tag group, const place &at, bool burns_from_start)
{
    return add(marker_local_projectile_group, 0, group, at, 0, {.flags = burns_from_start ? 0 : marker_starts_no_group});
}

uint16_t map_maker::add_sound_source(tag ambience, const place &at, bool is_heard_from_start)
{
    return add(marker_sound_source, 0, ambience, at, 0, {.flags = is_heard_from_start ? 0 : sound_marker_starts_silent});
}

void map_maker::set_terrain(terrain_type type, const place &from, const place &to)
{
    for (auto y = static_cast<int32_t>(from.y); y < to.y; ++y)
        for (auto x = static_cast<int32_t>(from.x); x < to.x; ++x)
            set_cell_terrain_type(mesh.cells[static_cast<size_t>(y * mesh.columns() + x)], type);
}

void map_maker::add_weather(tag particle_system, tag wind)
{
    mesh.header.flags |= map_can_catch_fire;
    mesh.header.particle_system_tag = particle_system;
    mesh.header.wind_tag = wind;
    mesh.header.fog_color = {44000, 47500, 50000, 0}; // a haze, where the device has fog
    mesh.header.fog_density = 0.00003f;
}

void map_maker::set_story(tag story, tag art_before, tag art_after)
{
    mesh.header.storyline_tags[0] = story;
    mesh.header.narration_tag = story_sound;
    mesh.header.pre_game_collection_tag = art_before;
    mesh.header.post_game_collection_tag = art_after;
}

bool map_maker::set_hints(const char *lines)
{
    mesh.header.hints_tag = change_last_letter(code, 'h');
    return write_string_list(mesh.header.hints_tag, (std::string(name) + " hints").c_str(), lines);
}

bool map_maker::write(const char *texts)
{
    if (!script.write_to(mesh))
        return report_error(error_data_mismatch, __FILE__, __LINE__, "the script of the map '%s' can't be written.", name);
    close_corner_gaps();
    mesh.header.description_tag = code;
    build_normal_table();
    set_loaded_mesh(std::move(mesh));
    recalculate_mesh_normals(0, 0, loaded_mesh.columns, loaded_mesh.rows);
    tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, code, name, mesh_version);
    return mesh_tag != no_tag_identifier && write_mesh_file(mesh_tag, *get_loaded_mesh_file()) &&
        write_string_list(code, name, texts);
}

bool write_landscape(tag code, const char *name, const land &ground, const collection_contents &painted)
{
    constexpr int32_t overview_size = 160;
    return write_collection(code, name, painted) &&
        write_collection(get_overview(code), (std::string(name) + " overview").c_str(), ground.draw_overview(overview_size));
}

} // namespace starter_game
