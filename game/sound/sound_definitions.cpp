#include "sound/sound_definitions.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "platform/sound_output.h"
#include "sound/ima4.h"

#include <algorithm>

namespace vask {

namespace {

// clang-format off
constexpr int16_t sound_codes[] = {
    _begin_bs_array, 1, _4byte, _begin_bs_array, 8, _2byte, _end_bs_array, _4byte, _4byte, _4byte, 4,
    _4byte, _4byte, _4byte, 16, _end_bs_array};
constexpr int16_t permutation_codes[] = {_begin_bs_array, 1, _2byte, _2byte, 28, _end_bs_array};
constexpr int16_t sampled_sound_header_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, 2, _4byte, _4byte, _4byte, _4byte, 4, _end_bs_array};
constexpr int16_t ambient_sound_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, _2byte, _begin_bs_array, 6, _4byte, _end_bs_array,
    _2byte, 26, _end_bs_array};
constexpr int16_t sound_list_codes[] = {
    _begin_bs_array, 1, _2byte, 14, _begin_bs_array, maximum_sound_list_entries, _4byte, 4, _end_bs_array, _end_bs_array};
// clang-format on

constexpr tag highest_empty_subtitle_tag = 0x00FF0000;

// Not a report: that would keep a whole map from starting for the sake of one sound.
bool log_damage(const char *format, tag_identifier source)
{
    log_message(__FILE__, __LINE__, "%s", fill_text(format, {get_tag_name(source)}).c_str());
    return false;
}

bool sound_fits_its_tag(const sound_definition &it, uint64_t tag_size)
{
    return it.permutations_size >= it.permutation_count * sizeof(sound_permutation) &&
        it.samples_size >= it.permutation_count * sizeof(sampled_sound_header) &&
        uint64_t{it.permutations_offset} + it.permutations_size <= tag_size &&
        uint64_t{it.samples_offset} + it.samples_size <= tag_size;
}

bool sound_can_be_played(const sound_definition &it)
{
    return it.loudness >= 0 && it.loudness < number_of_loudnesses && it.permutation_count <= maximum_sound_permutations;
}

// Saturates: no tag is as large as that.
uint64_t get_stored_size(const sampled_sound_header &header)
{
    if (header.flags & sampled_sound_is_compressed)
        return uint64_t{header.packet_count} * ima4_packet_size;
    return uint64_t{header.packet_count} << std::min<int32_t>(header.bytes_per_sample_less_one, 32);
}

template <class record> std::vector<record> take_records(std::span<const uint8_t> data, const byte_swap_definition &order)
{
    std::vector<record> records(data.size() / sizeof(record));
    std::copy_n(data.begin(), records.size() * sizeof(record), reinterpret_cast<uint8_t *>(records.data()));
    byte_swap_data(order, records.data(), static_cast<int32_t>(records.size()));
    return records;
}

// A damaged sound has none.
bool load_sound_permutations(tag_identifier source, const sound_definition &it, bool reads_ahead, std::vector<uint8_t> &data)
{
    if (!sound_can_be_played(it) || !sound_fits_its_tag(it, static_cast<uint64_t>(std::max(get_tag_size(source), 0)))) {
        log_damage("sound '%s' is damaged.", source);
    } else if (it.permutation_count &&
        !read_tag_data(source, it.permutations_offset, it.permutation_count * sizeof(sound_permutation), data, reads_ahead)) {
        log_damage("couldn't read permutation list from sound '%s'.", source);
        data.clear();
    }
    return true;
}

bool read_sound_samples(int16_t sound, std::vector<sampled_sound> &sampled)
{
    const sound_definition &it = *sound_definitions.get(sound);
    const tag_identifier source = get_definition_tag(sound_definitions, sound);
    uint64_t used = it.permutation_count * sizeof(sampled_sound_header);
    std::vector<uint8_t> data;
    if (!read_tag_data(source, it.samples_offset, used, data))
        return log_damage("couldn't read headers for sound. ('%s')", source);
    for (const sampled_sound_header &header : take_records<sampled_sound_header>(data, sampled_sound_header_byte_order)) {
        const uint64_t size = uint64_t{header.packet_count} * ima4_packet_size;
        if (used + size > it.samples_size || header.channels < 1 || header.channels > 2 ||
            header.packet_count % header.channels)
            return log_damage("sound '%s' is damaged.", source);
        data.clear();
        if (size && header.flags & sampled_sound_is_compressed && !read_tag_data(source, it.samples_offset + used, size, data))
            return log_damage("couldn't read samples from sound. ('%s')", source);
        sampled.push_back({expand_packets(data, header.channels), header.channels == 2});
        used += size;
    }
    return true;
}

bool has_subtitles(const sound_definition &it)
{
    return it.subtitle_list_tag != no_tag && it.subtitle_list_tag > highest_empty_subtitle_tag;
}

bool postprocess_sound_definition(int16_t index, sound_definition &it)
{
    std::vector<uint8_t> data;
    take_definition_data(sound_definitions, index, data);
    sound_definitions.get_run_time(index)->permutations = take_records<sound_permutation>(data, sound_permutation_byte_order);
    if (data.empty())
        it = default_sound_definition;
    it.play_count = it.used_permutations = 0;
    it.last_choice_time = 0;
    it.subtitle_list = has_subtitles(it) ? load_string_list(it.subtitle_list_tag) : NONE;
    return !has_subtitles(it) || it.subtitle_list != NONE;
}

bool postprocess_ambient_sound_definition(int16_t, ambient_sound_definition &it)
{
    it.random_timer = it.random_period = 0;
    const bool has_background = resolve_reference(it.background_sound_tag, load_sound_definition, it.background_sound);
    return resolve_reference(it.random_sound_tag, load_sound_definition, it.random_sound) && has_background;
}

size_t count_entries(const sound_list_definition &list) { return std::min<size_t>(list.count, maximum_sound_list_entries); }

void sound_list_dependencies(const sound_list_definition &list, dependency_report report)
{
    for (const sound_list_definition::entry &entry : std::span(list.entries, count_entries(list)))
        if (entry.sound_tag != no_tag)
            report(sound_definitions.group_tag, entry.sound_tag, &entry.sound);
}

bool postprocess_sound_list(int16_t, sound_list_definition &list)
{
    list.count = static_cast<uint16_t>(count_entries(list));
    for (sound_list_definition::entry &entry : std::span(list.entries, list.count))
        resolve_reference(entry.sound_tag, load_sound_definition, entry.sound);
    return true;
}

// A tag too short for its record is damaged like any other: the silent default takes its place.
int16_t load_definition_or_silence(definition_group &group, tag subgroup)
{
    if (find_definition(group, subgroup) == NONE) {
        const tag_identifier source = find_tag(group.group_tag, subgroup);
        if (source != no_tag_identifier && get_tag_size(source) < group.size) {
            log_damage("sound '%s' is damaged.", source);
            add_definition(group, subgroup, get_default_definition(group));
        }
    }
    return load_usable_definition(group, subgroup);
}

template <class record> void append_record(std::vector<uint8_t> &data, record value, const byte_swap_definition &order)
{
    byte_swap_data(order, &value);
    const auto *bytes = reinterpret_cast<const uint8_t *>(&value);
    data.insert(data.end(), bytes, bytes + sizeof(value));
}

const sound_definition &get_default_sound() { return default_sound_definition; }
const ambient_sound_definition &get_default_ambient_sound() { return default_ambient_sound_definition; }
const sound_list_definition &get_default_sound_list() { return default_sound_list_definition; }

definition_group *const sound_groups[] = {&sound_definitions, &ambient_sound_definitions, &sound_list_definitions};

} // namespace

const registered_byte_swap_definition sound_permutation_byte_order{
    "sound permutation", sizeof(sound_permutation), permutation_codes};
const registered_byte_swap_definition sampled_sound_header_byte_order{
    "sampled sound header", sizeof(sampled_sound_header), sampled_sound_header_codes};

const sound_definition default_sound_definition = {.loudness = loudness_normal,
    .play_fraction = 65535,
    .external_frequency_modifier = normal_pitch,
    .pitch_lower_bound = normal_pitch,
    .volume_lower_bound = full_sound_volume};

const ambient_sound_definition default_ambient_sound_definition = {.inner_radius = 6144,
    .outer_radius = 10240,
    .random_period_lower_bound = 150,
    .random_period_range = 150,
    .background_sound_tag = no_tag,
    .random_sound_tag = no_tag,
    .unused_20 = {no_tag, no_tag, no_tag, no_tag},
    .random_sound_radius = 3072};

const sound_list_definition default_sound_list_definition = {};

definition_group_of<sound_definition, loaded_sound> sound_definitions{{
    .name = "sound",
    .group_tag = "soun"_tag,
    .version = 1,
    .maximum = 270,
    .codes = sound_codes,
    .get_default = get_default_sound,
    .read_data = load_sound_permutations,
    .postprocess = postprocess_sound_definition,
}};

definition_group_of<ambient_sound_definition> ambient_sound_definitions{{
    .name = "ambient sound",
    .group_tag = "amso"_tag,
    .version = 1,
    .maximum = 32,
    .codes = ambient_sound_codes,
    .get_default = get_default_ambient_sound,
    .postprocess = postprocess_ambient_sound_definition,
}};

definition_group_of<sound_list_definition> sound_list_definitions{{
    .name = "sound list",
    .group_tag = "soli"_tag,
    .version = 1,
    .maximum = 16,
    .codes = sound_list_codes,
    .get_default = get_default_sound_list,
    .list_dependencies = sound_list_dependencies,
    .postprocess = postprocess_sound_list,
}};

void initialize_sound_definitions()
{
    for (definition_group *group : sound_groups)
        allocate_definition_group(*group);
}

void initialize_sound_definitions_for_new_map()
{
    for (definition_group *group : sound_groups)
        initialize_definition_group(*group);
}

void dispose_sounds()
{
    for (definition_group *group : sound_groups)
        dispose_definition_group(*group);
}

int16_t load_sound_definition(tag subgroup) { return load_definition_or_silence(sound_definitions, subgroup); }

int16_t load_ambient_sound_definition(tag subgroup) { return load_definition_or_silence(ambient_sound_definitions, subgroup); }

int16_t load_sound_list(tag subgroup) { return load_definition_or_silence(sound_list_definitions, subgroup); }

int16_t get_sound_list_sound(int16_t list, int16_t entry)
{
    const sound_list_definition *it = sound_list_definitions.get_usable(list);
    return it && entry >= 0 && entry < it->count ? it->entries[entry].sound : NONE;
}

const sampled_sound *load_sound_samples(int16_t sound, int16_t permutation)
{
    const sound_definition *it = sound_definitions.get_usable(sound);
    if (!it || permutation < 0 || static_cast<uint32_t>(permutation) >= it->permutation_count)
        return nullptr;
    std::vector<sampled_sound> &sampled = sound_definitions.get_run_time(sound)->sampled;
    if (sampled.empty() && !read_sound_samples(sound, sampled))
        sampled.assign(it->permutation_count, {}); // tried once, logged once
    return sampled[permutation].samples.empty() ? nullptr : &sampled[permutation];
}

stored_permutation compress_permutation(const char *name, std::span<const int16_t> samples, int32_t channels)
{
    stored_permutation stored = {.packets = compress_samples(samples, channels)};
    copy_text(stored.permutation.name, name);
    stored.header = {.flags = sampled_sound_is_compressed,
        .bits_per_sample = 16,
        .bytes_per_sample_less_one = 1,
        .channels = static_cast<uint16_t>(channels),
        .sample_rate = uint32_t{platform::sound_rate} << 16,
        .packet_count = static_cast<uint32_t>(stored.packets.size() / ima4_packet_size)};
    return stored;
}

std::vector<uint8_t> encode_sound(const sound_definition &settings, std::span<const stored_permutation> permutations)
{
    sound_definition it = settings;
    it.permutation_count = static_cast<uint32_t>(permutations.size());
    it.permutations_offset = sizeof(it);
    it.permutations_size = it.permutation_count * sizeof(sound_permutation);
    it.samples_offset = it.permutations_offset + it.permutations_size;
    it.samples_size = it.permutation_count * sizeof(sampled_sound_header);
    for (const stored_permutation &stored : permutations)
        it.samples_size += static_cast<uint32_t>(stored.packets.size());

    std::vector<uint8_t> data;
    append_record(data, it, *sound_definitions.byte_order);
    for (const stored_permutation &stored : permutations)
        append_record(data, stored.permutation, sound_permutation_byte_order);
    for (const stored_permutation &stored : permutations)
        append_record(data, stored.header, sampled_sound_header_byte_order);
    for (const stored_permutation &stored : permutations)
        data.insert(data.end(), stored.packets.begin(), stored.packets.end());
    return data;
}

bool decode_sound(std::span<const uint8_t> data, sound_definition &it, std::vector<stored_permutation> &permutations)
{
    permutations.clear();
    if (data.size() < sizeof(it))
        return false;
    it = take_records<sound_definition>(data.first(sizeof(it)), *sound_definitions.byte_order).front();
    if (!sound_fits_its_tag(it, data.size()))
        return false;

    const size_t count = it.permutation_count, headers_size = count * sizeof(sampled_sound_header);
    const std::vector<sound_permutation> records = take_records<sound_permutation>(
        data.subspan(it.permutations_offset, count * sizeof(sound_permutation)), sound_permutation_byte_order);
    const std::vector<sampled_sound_header> headers =
        take_records<sampled_sound_header>(data.subspan(it.samples_offset, headers_size), sampled_sound_header_byte_order);
    std::span<const uint8_t> samples = data.subspan(it.samples_offset, it.samples_size).subspan(headers_size);
    for (size_t i = 0; i < count; ++i) {
        const uint64_t size = get_stored_size(headers[i]);
        if (size > samples.size())
            return false;
        permutations.push_back({records[i], headers[i], {samples.data(), samples.data() + size}});
        samples = samples.subspan(size);
    }
    return true;
}

} // namespace vask
