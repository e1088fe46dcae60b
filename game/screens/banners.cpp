#include "screens/banners.h"

#include "images/collections.h"
#include "images/drawing.h"
#include "simulation/match/game_data.h"
#include "simulation/world/mesh_file.h"

#include <utility>

namespace vask {

namespace {

struct banner_data : control_data {
    int16_t collection = NONE, sequence = 0, frame = 0;
    int16_t own_collection = NONE; // that the control loaded itself
    uint32_t last_idle_time = 0;   // real-time ticks
    int32_t ticks_left = 0;        // of this frame
};

int32_t get_ticks_per_frame(const banner_data &data)
{
    const sequence_header *sequence = get_sequence_data(data.collection, data.sequence);
    return sequence ? sequence->ticks_per_frame : 0;
}

bool advance_banner(banner_data &data) // true: it shows another picture
{
    data.ticks_left -=
        static_cast<int32_t>(game_data->real_time_ticks - std::exchange(data.last_idle_time, game_data->real_time_ticks));
    if (data.ticks_left >= 0)
        return false;
    data.ticks_left = get_ticks_per_frame(data);
    const std::pair before = {data.sequence, data.frame};
    if (++data.frame >= get_sequence_frame_count(data.collection, data.sequence, count_frames)) {
        data.frame = 0;
        if (++data.sequence >= get_collection_sequence_count(data.collection))
            data.sequence = 0;
    }
    return before != std::pair{data.sequence, data.frame};
}

void show_own_collection(dialog *owner, uint16_t item, tag collection, int16_t sequence)
{
    auto *data = get_control_data<banner_data>(owner, item);
    if (!data)
        return;
    unload_collection(data->own_collection);
    data->own_collection = load_optional_collection(collection);
    banner_set_sequence(owner, item, data->own_collection, sequence);
}

} // namespace

int16_t load_optional_collection(tag collection)
{
    return find_tag(".256"_tag, collection) == no_tag_identifier ? int16_t{NONE} : load_collection(collection);
}

int32_t banner_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<banner_data>();
        return 0;
    }
    auto &data = static_cast<banner_data &>(*event.item->data);
    rectangle area = event.item->bounds;
    switch (event.message) {
    case control_initialize: show_own_collection(event.owner, event.item->id, "inmb"_tag, 0); return 0;
    case control_dispose: unload_collection(data.own_collection); return 0;
    case control_wants_idle: return 1;
    case control_idle: return data.collection != NONE && advance_banner(data);
    case control_draw:
        draw_shape(*event.destination, data.collection, data.sequence, 0, data.frame, area, &event.item->bounds, {}, 0,
            plain_transparency, shape_by_origin);
        return 0;
    default: return default_control_handler(event);
    }
}

int32_t map_control_handler(const control_event &event)
{
    return event.message == control_initialize ? 0 : banner_handler(event); // empty until it has a map
}

void banner_set_sequence(dialog *owner, uint16_t item, int16_t collection, int16_t sequence)
{
    auto *data = get_control_data<banner_data>(owner, item);
    if (!data)
        return;
    data->collection = collection;
    data->sequence = sequence;
    data->frame = 0;
    data->ticks_left = get_ticks_per_frame(*data);
    data->last_idle_time = game_data->real_time_ticks;
    redraw_control(owner, item);
}

const char *banner_get_sequence_name(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<banner_data>(owner, item);
    return data && get_sequence_data(data->collection, data->sequence) ? get_sequence_name(data->collection, data->sequence)
                                                                       : "";
}

void map_control_set_map(dialog *owner, uint16_t item, tag map)
{
    mesh_header header;
    show_own_collection(
        owner, item, read_mesh_header(map, &header) ? header.pre_game_collection_tag : no_tag, map_picture_sequence);
}

} // namespace vask
