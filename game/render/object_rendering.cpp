#include "render/object_rendering.h"

#include "cseries/bit_vectors.h"
#include "images/collections.h"
#include "images/interface_definition.h"
#include "render/landscape.h"
#include "render/model_rendering.h"
#include "render/sprites.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/monsters.h"
#include "simulation/world/media_coverage.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

constexpr uint16_t half_transparent = 32768; // what the player hardly sees
constexpr uint8_t no_geometry = 255;
constexpr int32_t deepest_shadow = 512;         // world units below the ground
constexpr int32_t maximum_attached_objects = 8; // each carried by the one before

struct drawing_mode {
    bool is_reflected, is_opaque, is_in_media;
};

struct sprite_bounds { // world units from the object's place
    int32_t top, left, right, bottom;
};

struct shown_frame {
    const bitmap_instance *instance;
    int16_t shadow_map;
};

// Everything that the steps of drawing one object share.
struct drawn_object {
    const view_data &view;
    const object &it;
    int16_t index;
    const mesh_cell &cell;
    drawing_mode mode;
    world_point3d location; // with its bobbing
    view_point place;       // mirrored for reflections
    item_rectangle rectangle{0, 0, 0, 0, INT16_MIN, INT16_MAX, {}};
};

bool ignores_media(const object &it) { return it.flags & object_ignores_media_surface; }

uint16_t get_fade_value(const object &it)
{
    if (it.action_ticks <= 0)
        return 65535;
    return static_cast<uint16_t>(std::clamp((it.action_tick << 16) / it.action_ticks, 0, 65535));
}

world_point3d get_bobbing_location(const view_data &view, const object &it, int16_t index)
{
    world_point3d location = it.location;
    if (it.flags & object_leaves_no_tracks || (it.flags & object_floats && it.flags & object_rests_on_media))
        location.z += cosine_of(static_cast<int32_t>((static_cast<uint32_t>(index) * 57 + view.time) << 10 & 0xFFFF)) >> 9;
    return location;
}

// The mirror image hangs under the surface. What is below it keeps its own depth.
view_point get_reflected_place(const view_data &view, const world_point3d &point, int32_t surface)
{
    const view_point mirrored = transform_world_point_to_view(view, {point.x, point.y, 2 * surface - point.z});
    if (point.z > surface)
        return mirrored;
    const view_point straight = transform_world_point_to_view(view, point);
    return {straight.x, mirrored.y, straight.z};
}

bool find_shown_frame(const view_data &view, const object &it, shown_frame &result)
{
    const loaded_collection *collection = get_loaded_collection(it.collection);
    int16_t sequence_index = it.sequence, frame = it.frame;
    if (it.animated_scenery != no_animation)
        get_animated_scenery_frame(it.animated_scenery, &sequence_index, &frame);
    if (!collection || sequence_index < 0 || static_cast<size_t>(sequence_index) >= collection->sequences.size())
        return false;
    const collection_sequence &sequence = collection->sequences[static_cast<size_t>(sequence_index)];
    const int32_t view_count = sequence.header.view_count;
    if (frame < 0 || frame >= sequence.header.frame_count || view_count < 1)
        return false;

    int32_t shown_view = it.view < view_count ? it.view : 0;
    if (!(sequence.header.flags & sequence_has_no_rotation)) {
        const int32_t turned = get_direction(it.location, view.camera) - it.facing;
        shown_view = get_nearest_view(it.flags & object_is_mirrored ? -turned : turned, view_count);
    }
    result.instance = get_bitmap_instance(it.collection, sequence.get_instance(frame, shown_view));
    result.shadow_map = sequence.frames[static_cast<size_t>(frame)].shadow_map;
    return result.instance;
}

// The rows on the object's side of the water.
void cut_at_media_surface(drawn_object &drawn)
{
    const world_point3d surface = {drawn.location.x, drawn.location.y, drawn.cell.media_height};
    view_vertex vertex = {0, 0, 0, transform_world_point_to_view(drawn.view, surface), 0, 0};
    project_view_vertex(drawn.view, vertex);
    if (vertex.flags & vertex_cannot_be_projected)
        return;
    (drawn.mode.is_reflected ? drawn.rectangle.first_row : drawn.rectangle.end_row) = vertex.screen_y;
}

uint32_t get_object_item_flags(const object &it, const bitmap_instance &instance, sprite_bounds &bounds)
{
    uint32_t flags = get_mirror_flags(instance);
    if (it.flags & object_is_mirrored) {
        bounds = {bounds.top, -bounds.right, -bounds.left, bounds.bottom};
        flags ^= render_item_is_mirrored;
    }
    if (it.flags & object_is_upside_down) {
        bounds = {-bounds.bottom, bounds.left, bounds.right, -bounds.top};
        flags ^= render_item_is_upside_down;
    }
    return flags;
}

void add_streak(const drawn_object &drawn, const bitmap_instance &instance)
{
    const object &it = drawn.it;
    oriented_bitmap parameters;
    parameters.is_reflected = drawn.mode.is_reflected;
    parameters.has_fixed_length = true;
    parameters.collection = it.collection;
    parameters.shading_table = it.shading_table;
    parameters.transparency = drawn.mode.is_opaque ? 0 : half_transparent;
    parameters.length_scale = parameters.width_scale = it.scale;
    render_oriented_bitmap(drawn.view, instance, drawn.place, it.velocity, parameters);
}

// False when the water hides all of it.
bool add_sprite(drawn_object &drawn, const bitmap_instance &instance, bool &is_seen)
{
    const view_data &view = drawn.view;
    const object &it = drawn.it;
    const bool is_mirrored_in_media = drawn.mode.is_reflected && !ignores_media(it);

    sprite_bounds bounds = {instance.top, instance.left, instance.right, instance.bottom};
    if (drawn.mode.is_reflected && it.velocity.i == 0 && it.velocity.j == 0 && it.velocity.k == 0)
        bounds.bottom += get_media_wave(view, it.location.x >> world_one_bits, it.location.y >> world_one_bits).k;
    uint32_t flags = get_object_item_flags(it, instance, bounds);
    if (is_mirrored_in_media) {
        bounds = {-bounds.bottom, bounds.left, bounds.right, -bounds.top};
        flags ^= render_item_is_upside_down;
    }
    if (drawn.mode.is_reflected)
        flags |= render_item_is_in_second_pass;

    const screen_scale scale(view, drawn.place);
    item_rectangle &r = drawn.rectangle;
    r.left = scale.get_x(bounds.left * it.scale >> 8);
    r.right = scale.get_x(bounds.right * it.scale >> 8);
    r.top = scale.get_y(bounds.top * it.scale >> 8);
    r.bottom = scale.get_y(bounds.bottom * it.scale >> 8);
    is_seen = is_on_screen(view, r);
    if (!is_seen)
        return true;
    if (drawn.mode.is_in_media && !ignores_media(it)) {
        cut_at_media_surface(drawn);
        if (it.owner_kind != owner_monster && std::max(r.top, r.first_row) >= std::min(r.bottom, r.end_row))
            return false;
    }

    render_item *item = new_render_item(bitmap_item);
    if (!item)
        return true;
    item->flags = flags | static_cast<uint32_t>(drawn.index) << render_item_identifier_shift;
    item->depth = drawn.place.z;
    item->collection = it.collection;
    item->bitmap = instance.bitmap;
    item->shading_table = it.shading_table;
    item->shade_level = is_mirrored_in_media ? reflected_shade_level : it.tint;
    item->transparency = drawn.mode.is_opaque ? 0 : half_transparent;
    item->rectangle = r;
    if (it.action != object_action_none)
        set_render_item_fade(*item, it.action, get_fade_value(it));
    if (is_mirrored_in_media)
        item->transparency = get_reflected_transparency(item->transparency);
    insert_render_item_by_depth(*view.buckets, item);
    return true;
}

// Selection boxes and bars.

kept_beside<uint8_t> object_highlights{objects};

class overlay_maker {
public:
    overlay_maker(const drawn_object &drawn, const item_rectangle &box, uint16_t transparency)
        : drawn(drawn), box(box), transparency(transparency), is_small(drawn.view.flags & view_has_low_resolution)
    {
    }

    void add_selection_box() const
    {
        rgb_color color;
        get_interface_color(get_box_color(), color);
        add_frame(box, color, transparency);
        if (is_marked_by_game_type()) {
            const item_rectangle outer = {static_cast<int16_t>(box.left - 1), static_cast<int16_t>(box.top - 1),
                static_cast<int16_t>(box.right + 1), static_cast<int16_t>(box.bottom + 1), box.first_row, box.end_row, {}};
            add_frame(outer, {65535, 32767, 0, 0}, 0);
        }
    }

    void add_health_bar() const
    {
        const object &it = drawn.it;
        const int32_t margin = is_small ? 1 : 2, width = is_small ? 3 : 6, left = box.right + margin;
        int32_t full = fixed_one, health = get_fraction(it.vitality, it.maximum_vitality);
        const int32_t step = health * 21 >> 16;
        const int32_t longest = 2 * (it.highest - it.lowest);
        if (it.maximum_vitality <= longest && longest > 0) {
            full = static_cast<int32_t>(int64_t{full} * it.maximum_vitality / longest);
            health = static_cast<int32_t>(int64_t{health} * it.maximum_vitality / longest);
        }
        const int32_t length = std::max(0, box.bottom - box.top - (is_small ? 3 : 6));
        const int32_t filled = static_cast<int32_t>(int64_t{health} * length >> 16),
                      whole = static_cast<int32_t>(int64_t{full} * length >> 16);
        rgb_color present, missing;
        get_interface_color(static_cast<int16_t>(first_health_color + step), present);
        get_interface_color(static_cast<int16_t>(first_missing_health_color + step), missing);
        int32_t bottom = box.bottom;
        for (const auto &[height, color] :
            {std::pair{margin + filled, present}, {whole - filled, missing}, {margin, present}}) {
            add_rectangle(left, bottom - height, left + width, bottom, color, transparency);
            bottom -= height;
        }
    }

    void add_mana_bar(int32_t mana, int32_t maximum) const
    {
        const int32_t height = is_small ? 3 : 6, bottom = box.top - (is_small ? 1 : 2);
        const int32_t length = static_cast<int32_t>(int64_t{box.right - box.left} * get_fraction(mana, maximum) >> 16);
        add_rectangle(box.left, bottom - height, box.left + length, bottom, {0, 0, 65535, 0}, transparency);
    }

private:
    static int32_t get_fraction(int32_t value, int32_t maximum)
    {
        return maximum > 0 ? static_cast<int32_t>(std::clamp<int64_t>((int64_t{value} << 16) / maximum, 1, fixed_one)) : 1;
    }

    int16_t get_box_color() const
    {
        const monster *unit = get_unit();
        if (!unit)
            return other_object_color;
        if (game_data->net_game_type == scoring_hunting && unit->status_flags & monster_is_target)
            return enemy_color;
        if (unit->status_flags & monster_is_unscored)
            return ally_color;
        const uint16_t control = get_monster_control_flags(drawn.it.owner);
        if (!(control & monster_is_allied))
            return enemy_color;
        const bool cannot_be_commanded =
            unit->flags & monster_cannot_be_commanded || unit->status_flags & (monster_is_confused | monster_is_berserk);
        return control & monster_is_owned && !cannot_be_commanded ? own_unit_color : ally_color;
    }

    bool is_marked_by_game_type() const
    {
        const monster *unit = get_unit();
        const bool marks_units =
            game_data->net_game_type == scoring_stampede || game_data->net_game_type == scoring_assassination;
        return unit && marks_units && unit->status_flags & monster_is_key_unit && unit->team == get_local_team_index();
    }

    const monster *get_unit() const { return get_monster_of(drawn.it); }

    void add_frame(const item_rectangle &r, const rgb_color &color, uint16_t frame_transparency) const
    {
        add_rectangle(r.left, r.top, r.right, r.top + 1, color, frame_transparency);
        add_rectangle(r.left, r.bottom - 1, r.right, r.bottom, color, frame_transparency);
        add_rectangle(r.left, r.top + 1, r.left + 1, r.bottom - 1, color, frame_transparency);
        add_rectangle(r.right - 1, r.top + 1, r.right, r.bottom - 1, color, frame_transparency);
    }

    void add_rectangle(
        int32_t left, int32_t top, int32_t right, int32_t bottom, const rgb_color &color, uint16_t item_transparency) const
    {
        render_item *item = new_render_item(filled_rectangle_item);
        if (!item)
            return;
        auto hold = [](int32_t value) { return static_cast<int16_t>(std::clamp(value, INT16_MIN, INT16_MAX)); };
        item->flags = render_item_shows_nothing;
        item->depth = drawn.place.z;
        item->transparency = item_transparency;
        item->rectangle = {hold(left), hold(top), hold(right), hold(bottom), box.first_row, box.end_row, color};
        insert_render_item_by_depth(*drawn.view.buckets, item);
    }

    const drawn_object &drawn;
    const item_rectangle &box;
    uint16_t transparency;
    bool is_small;
};

void add_unit_overlay_items(const drawn_object &drawn)
{
    const object &it = drawn.it;
    const uint8_t highlights = drawn.index == NONE ? uint8_t{0} : object_highlights[drawn.index];
    if (!highlights || drawn.mode.is_reflected || drawn.view.flags & view_is_preview)
        return;
    const screen_scale scale(drawn.view, drawn.place);
    const item_rectangle box = {scale.get_x(-it.radius), scale.get_y(it.highest), scale.get_x(it.radius),
        scale.get_y(it.lowest), drawn.rectangle.first_row, drawn.rectangle.end_row, {}};
    if (!is_on_screen(drawn.view, box))
        return;
    const bool is_only_pointed_at = highlights & highlight_under_cursor && !(highlights & highlight_targeted);
    const overlay_maker overlays(drawn, box, is_only_pointed_at ? 43690 : 21845);
    const object_definition *definition = object_definitions.get_usable(it.definition);
    overlays.add_selection_box();
    if (definition && definition->flags & object_draws_vitality_box)
        overlays.add_health_bar();
    if (const monster *unit = get_monster_of(it))
        if (const monster_definition *kind = get_definition_of(*unit); kind && kind->maximum_mana > 0)
            overlays.add_mana_bar(unit->mana, kind->maximum_mana);
}

// With its overlays. False when the water hides all of it.
bool add_picture(drawn_object &drawn, const bitmap_instance &instance)
{
    bool is_seen = true;
    if (instance.flags & instance_is_streak)
        add_streak(drawn, instance);
    else if (!add_sprite(drawn, instance, is_seen))
        return false;
    if (is_seen)
        add_unit_overlay_items(drawn);
    return true;
}

// Shadows.

void add_shadow(const drawn_object &drawn, int16_t shadow_index)
{
    const object &it = drawn.it;
    const shadow_map *map = shadow_index == NONE ? nullptr : get_shadow_map(it.collection, shadow_index);
    if (!map || drawn.mode.is_reflected || it.flags & object_is_carried)
        return;
    if (drawn.mode.is_in_media && drawn.location.z + it.highest <= drawn.cell.media_height)
        return;

    const bool is_light = map->flags & shadow_map_is_light;
    const int32_t height =
        std::clamp(drawn.location.z - get_mesh_height(drawn.location, surface_top), -deepest_shadow, shadow_reach);
    int32_t intensity = 65535, shift = 0;
    if (height < 0) {
        intensity = fixed_one + height * fixed_one / deepest_shadow;
    } else if (height > 0) {
        intensity = fixed_one - height * fixed_one / (is_light ? light_reach : shadow_reach);
        shift = is_light ? 0 : (height * fixed_one / shadow_reach * 3) >> 7;
    }
    if (intensity < 1)
        return;
    shadow_splat &splat = add_shadow_splat(drawn.view, it.collection, *map,
        {drawn.location.x + shift, drawn.location.y + shift}, static_cast<uint16_t>(std::min(intensity, 65535)));
    if (it.action != object_action_none)
        set_shadow_splat_fade(splat, it.action, get_fade_value(it));
}

void render_object(const view_data &view, const visible_cell_rows &rows, const object &it, int16_t index,
    const drawing_mode &mode, int32_t attached_limit = maximum_attached_objects)
{
    if (it.geometry != no_geometry) {
        render_object_geometry(view, rows, it.geometry, it.location, it.facing, it.spin, mode.is_reflected);
        return;
    }
    if (!point_is_on_mesh(it.location.x, it.location.y))
        return;
    drawn_object drawn = {
        view, it, index, *get_cell_at_point(it.location.x, it.location.y), mode, get_bobbing_location(view, it, index), {}};
    drawn.place = mode.is_reflected ? get_reflected_place(view, drawn.location, drawn.cell.media_height)
                                    : transform_world_point_to_view(view, drawn.location);
    shown_frame frame;
    if (drawn.place.z >= nearest_depth || !find_shown_frame(view, it, frame))
        return;

    if (frame.instance->bitmap != NONE && !add_picture(drawn, *frame.instance))
        return;
    add_shadow(drawn, frame.shadow_map);
    if (const object *attached =
            it.attached_object == NONE || mode.is_reflected || attached_limit == 0 ? nullptr : objects.get(it.attached_object))
        render_object(view, rows, *attached, it.attached_object, mode, attached_limit - 1);
}

void render_object_on_cell(
    const view_data &view, const visible_cell_rows &rows, const mesh_cell &cell, int32_t visibility, int16_t index)
{
    constexpr int32_t is_drawn = 1, is_opaque = 2;
    const object &it = objects[index];
    if (it.flags & (object_is_hidden | object_is_not_drawn))
        return;
    if (!(it.flags & object_respects_visibility) || it.owner_kind == owner_flag)
        visibility = is_drawn | is_opaque;
    if (it.flags & object_is_translucent && it.owner_kind != owner_flag)
        visibility &= ~is_opaque;
    if (!(visibility & is_drawn))
        return;

    drawing_mode mode = {false, (visibility & is_opaque) != 0, false};
    mode.is_in_media = cell_has_media(cell) && point_in_media_coverage(it.location.x >> 6, it.location.y >> 6);
    if (!ignores_media(it))
        render_object(view, rows, it, index, mode);
    if (cell.flags & cell_is_reflective && !(view.flags & view_has_no_reflections)) {
        mode.is_reflected = true;
        render_object(view, rows, it, index, mode);
    }
}

// Command markers.

constexpr size_t maximum_command_markers = maximum_waypoints * maximum_commanded_monsters;
constexpr int32_t command_marker_ticks = 7;
constexpr int32_t not_yet_shown = -1;

struct command_marker {
    int16_t collection, sequence;
    object_location location;
};

struct {
    std::vector<command_marker> markers;
    int32_t stamp = not_yet_shown; // game time
} command_markers;

void render_command_markers(const view_data &view, const visible_cell_rows &rows)
{
    if (command_markers.stamp != not_yet_shown && game_data->game_time - command_markers.stamp > command_marker_ticks)
        return;
    for (const command_marker &marker : command_markers.markers) {
        if (!point_in_visible_region({marker.location.location.x, marker.location.location.y}, rows))
            continue; // far away its view coordinates would wrap around
        object mark{};
        get_object_location(mark) = marker.location;
        mark.collection = static_cast<int8_t>(marker.collection);
        mark.sequence = static_cast<int8_t>(marker.sequence);
        mark.scale = 256;
        mark.action = fade_out;
        mark.action_ticks = 1; // at its start: opaque
        mark.geometry = no_geometry;
        mark.animated_scenery = no_animation;
        mark.attached_object = NONE;
        render_object(view, rows, mark, NONE, {false, true, false});
    }
}

} // namespace

void render_visible_objects(const view_data &view, const visible_cell_rows &rows)
{
    for (int32_t y = rows.first_row; y < rows.end_row; ++y) {
        const cell_span &span = rows.spans[y - rows.first_row];
        for (int32_t x = span.first; x < span.end; ++x) {
            const mesh_cell &cell = *get_mesh_cell(x, y);
            if (cell.first_object == NONE)
                continue;
            const int32_t visibility = get_cell_visibility(x, y);
            for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object)
                render_object_on_cell(view, rows, cell, visibility, index);
        }
    }
    render_command_markers(view, rows);
}

void set_object_highlight(int16_t object, uint8_t highlights, bool is_on)
{
    if (objects.get(object))
        set_flags(object_highlights[object], highlights, is_on);
}

bool object_is_highlighted(int16_t object, object_highlight highlight)
{
    return objects.get(object) && object_highlights[object] & highlight;
}

void reset_object_highlights() { object_highlights.clear(); }

void reset_command_markers()
{
    command_markers.markers.clear();
    command_markers.stamp = not_yet_shown;
}

void add_command_marker(const object_location &location, int16_t collection, int16_t sequence)
{
    if (command_markers.stamp != not_yet_shown)
        reset_command_markers();
    if (command_markers.markers.size() < maximum_command_markers)
        command_markers.markers.push_back({collection, sequence, location});
}

void show_command_markers() { command_markers.stamp = game_data->game_time; }

void drop_unstamped_command_markers()
{
    if (command_markers.stamp == not_yet_shown)
        command_markers.markers.clear();
}

} // namespace vask
