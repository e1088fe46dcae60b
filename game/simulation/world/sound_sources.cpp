#include "simulation/world/sound_sources.h"

#include "definitions/definition_groups.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/world/marker_instances.h"
#include "simulation/world/markers.h"

#include <algorithm>

namespace vask {

data_array_of<sound_source> sound_sources{"sound source", 64};

namespace {

constexpr int16_t full_volume = 256;

sound_source *find_sound_source(uint16_t identifier)
{
    return sound_sources.get(find_marker_instance(sound_sources, identifier));
}

} // namespace

void initialize_sound_sources() { allocate_data_array(sound_sources); }
void initialize_sound_sources_for_new_map() { initialize_data_array(sound_sources); }
void dispose_sound_sources() { dispose_data_array(sound_sources); }

void prepare_sound_source_palette_entry(marker_palette_entry *entry)
{
    resolve_reference(entry->definition_tag, load_ambient_sound_definition, entry->definition);
}

int16_t create_sound_source(marker_data *marker)
{
    const marker_palette_entry *entry = get_marker_palette_entry(marker_sound_source, marker->palette_index);
    const bool has_room = sound_sources.active_count < sound_sources.maximum_count;
    const int16_t index = entry && entry->definition != NONE && has_room ? new_datum(sound_sources) : NONE;
    if (index == NONE)
        return NONE;
    set_datum_identifier(sound_sources, index, marker->identifier);
    sound_source &it = sound_sources[index];
    it.ambient_sound = entry->definition;
    it.volume = marker->flags & sound_marker_starts_silent ? 0 : full_volume;
    it.marker = static_cast<int32_t>(marker - get_marker_list().data());
    marker->instance = index;
    marker->instance_identifier = it.identifier;
    return index;
}

void fade_sound_source_volume(uint16_t identifier, int16_t target_volume, int16_t ticks)
{
    sound_source *it = find_sound_source(identifier);
    target_volume = std::clamp<int16_t>(target_volume, 0, full_volume);
    if (!it)
        return;
    update_sound_source_volume(*it); // nobody may have listened since the last fade ended
    if (target_volume == (it->is_fading ? it->target_volume : it->volume))
        return;
    it->is_fading = true;
    it->target_volume = target_volume;
    it->fade_start = game_data->real_time_ticks;
    it->fade_ticks = ticks;
}

int32_t update_sound_source_volume(sound_source &it)
{
    if (!it.is_fading)
        return it.volume;
    const auto elapsed = static_cast<int32_t>(game_data->real_time_ticks - it.fade_start);
    if (elapsed >= 0 && elapsed < it.fade_ticks)
        return it.volume + (it.target_volume - it.volume) * elapsed / it.fade_ticks;
    it.is_fading = false;
    return it.volume = it.target_volume;
}

void get_sound_source_location(uint16_t identifier, world_point3d &location)
{
    const sound_source *it = find_sound_source(identifier);
    location = it ? get_sound_source_location(*it) : world_point3d{};
}

const world_point3d &get_sound_source_location(const sound_source &source) { return get_marker_list()[source.marker].location; }

} // namespace vask
