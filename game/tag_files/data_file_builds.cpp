#include "tag_files/data_file_builds.h"

#include "cseries/checksums.h"
#include "cseries/errors.h"
#include "cseries/text.h"
#include "tag_files/data_files.h"
#include "tag_files/entry_points.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_store.h"
#include "tag_files/tag_table.h"

#include <algorithm>

namespace vask {

namespace {

constexpr uint32_t copy_size = 0x80000;

// Not in the folder of the new file: an unfinished plug-in must not be found when the program died.
const std::string unfinished_path = std::string(installed_tags_folder) + "\\unfinished data file";

const std::string cache_path = std::string(installed_tags_folder) + "\\cache";
constexpr size_t progress_steps = 40;

struct new_data_file {
    open_file file;
    tag_file_header header{};
    std::vector<tag_file_entry_point> entry_points;
    std::vector<tag_header> tags;
    int64_t length = 0;
    void (*step_progress)() = nullptr;

    bool append(const void *data, uint32_t size)
    {
        const bool is_written = file.write(length, size, data);
        length += size;
        return is_written;
    }
};

std::vector<tag_identifier> leave_out_personal_tags(std::span<const tag_identifier> tags)
{
    std::vector<tag_identifier> kept;
    for (tag_identifier identifier : tags) {
        const tag_group_entry *group = find_tag_group(get_tag_group(identifier));
        if (!group || !(group->flags & group_is_personal))
            kept.push_back(identifier);
    }
    return kept;
}

// A reader refuses the whole file for one tag too many or too large.
bool fits_into_data_file(std::span<const tag_identifier> tags)
{
    if (tags.size() > maximum_tags_in_file)
        return report_error(error_file_write, __FILE__, __LINE__, "a monolithic file holds %d tags; '%s' is one too many",
            maximum_tags_in_file, get_tag_name(tags[maximum_tags_in_file]));
    int64_t size = 0;
    for (tag_identifier identifier : tags) {
        const int32_t tag_size = get_tag_size(identifier);
        if (tag_size > maximum_tag_size)
            return report_error(error_file_write, __FILE__, __LINE__, "the tag '%s' is too large for a monolithic file",
                get_tag_name(identifier));
        size += std::max(tag_size, 0) + static_cast<int32_t>(sizeof(tag_header) + sizeof(tag_file_entry_point));
        if (size > INT32_MAX - static_cast<int32_t>(sizeof(tag_file_header)))
            return report_error(error_file_write, __FILE__, __LINE__,
                "no monolithic file is so large that the tag '%s' still fits", get_tag_name(identifier));
    }
    return true;
}

bool copy_tag_data(new_data_file &output, tag_identifier identifier, std::vector<uint8_t> &buffer)
{
    const uint32_t size = static_cast<uint32_t>(get_tag_size(identifier));
    for (uint32_t offset = 0; offset < size;) {
        const uint32_t chunk = std::min(size - offset, copy_size);
        if (!tag_file_read(identifier, offset, chunk, buffer.data()))
            return false;
        update_tag_crc(&output.header.data_checksum, buffer.data(), chunk);
        if (!output.append(buffer.data(), chunk))
            return report_error(error_file_write, __FILE__, __LINE__, "failed to write to new monolithic file");
        offset += chunk;
    }
    return true;
}

bool write_tags(new_data_file &output, std::span<const tag_identifier> tags)
{
    std::vector<uint8_t> buffer(copy_size);
    start_tag_crc(&output.header.data_checksum);
    for (tag_identifier identifier : tags) {
        const tag_header *source = get_visible_tag_header(identifier);
        if (!source)
            return report_error(error_warning, __FILE__, __LINE__, "a tag of the new monolithic file is not there");
        const size_t done = output.tags.size();
        if (output.step_progress && (done + 1) * progress_steps / tags.size() != done * progress_steps / tags.size())
            output.step_progress();
        tag_header &header = output.tags.emplace_back(*source);
        header.file_type = static_cast<int8_t>(output.header.type);
        header.data_offset = static_cast<int32_t>(output.length);
        const tag_group_entry *group = find_tag_group(header.group);
        if (group && group->flags & group_is_game_data)
            output.header.flags |= holds_game_data;
        if (!copy_tag_data(output, identifier, buffer))
            return false;
    }
    return true;
}

// The first part of the file, in file order. Its size doesn't depend on what the headers hold.
std::vector<uint8_t> build_headers(new_data_file &output)
{
    tag_file_header header = output.header;
    byte_swap_data(tag_file_header_byte_swapping, &header);
    uint32_t checksum;
    start_tag_crc(&checksum);
    update_tag_crc(&checksum, &header, sizeof(header));
    write_big_endian_32(&header.header_checksum, checksum);

    std::vector<uint8_t> headers;
    auto append = [&](const auto *records, size_t count) {
        const uint8_t *bytes = reinterpret_cast<const uint8_t *>(records);
        headers.insert(headers.end(), bytes, bytes + count * sizeof(*records));
    };
    byte_swap_data(
        tag_file_entry_point_byte_swapping, output.entry_points.data(), static_cast<int32_t>(output.entry_points.size()));
    byte_swap_data(tag_header_byte_swapping, output.tags.data(), static_cast<int32_t>(output.tags.size()));
    append(&header, 1);
    append(output.entry_points.data(), output.entry_points.size());
    append(output.tags.data(), output.tags.size());
    return headers;
}

bool write_unfinished_file(new_data_file &output, std::span<const tag_identifier> tags)
{
    const char *name = output.header.name;
    if (platform::create_or_empty_file(unfinished_path.c_str()) != platform::file_ok ||
        !output.file.open(unfinished_path, platform::read_write_access))
        return report_error(error_file_write, __FILE__, __LINE__, "couldn't create and open new monolithic file '%s'", name);

    output.entry_points = build_entry_points(tags);
    output.length = static_cast<int64_t>(
        sizeof(tag_file_header) + output.entry_points.size() * sizeof(tag_file_entry_point) + tags.size() * sizeof(tag_header));
    if (!write_tags(output, tags))
        return false;

    output.header.entry_point_count = static_cast<int16_t>(output.entry_points.size());
    output.header.tag_count = static_cast<int16_t>(output.tags.size());
    output.header.file_size = static_cast<int32_t>(output.length);
    const std::vector<uint8_t> headers = build_headers(output);
    if (!output.file.write(0, static_cast<uint32_t>(headers.size()), headers.data()))
        return report_error(
            error_file_write, __FILE__, __LINE__, "couldn't rewrite headers for new monolithic file '%s'", name);
    return true;
}

bool write_data_file(const std::string &path, const char *url, tag_file_type type, int16_t version,
    std::span<const tag_identifier> tags, void (*step_progress)())
{
    const std::vector<tag_identifier> packed = leave_out_personal_tags(tags);
    std::ranges::for_each(packed, remeasure_local_tag);
    if (!fits_into_data_file(packed))
        return false;

    new_data_file output;
    output.step_progress = step_progress;
    output.header.type = type;
    output.header.version = version;
    copy_text(output.header.name, get_data_file_name(path));
    clean_tag_name(output.header.name);
    copy_text(output.header.url, url);
    output.header.signature = tag_file_header::expected_signature;

    bool is_written = write_unfinished_file(output, packed);
    output.file.close();
    if (is_written && platform::replace_file(unfinished_path.c_str(), path.c_str()) != platform::file_ok)
        is_written = report_error(
            error_file_write, __FILE__, __LINE__, "couldn't create and open new monolithic file '%s'", output.header.name);
    if (is_written)
        platform::rename_file(path.c_str(), path.c_str()); // one that it replaces may be spelt otherwise
    else
        platform::delete_file(unfinished_path.c_str());
    return is_written;
}

bool is_local(const tag_header &header) { return header.file_type == local_tag_file; }

} // namespace

std::vector<tag_identifier> list_tags_by_predicate(const tag_predicate &accepts, int32_t maximum)
{
    std::vector<tag_identifier> found;
    for (int16_t slot : get_tag_slots(no_tag)) {
        if (static_cast<int32_t>(found.size()) >= maximum)
            break;
        const tag_header *header = get_visible_tag_header(slot);
        if (header && accepts(*header))
            found.push_back(get_tag_identifier(slot));
    }
    return found;
}

bool tag_is_in_list(const tag_header &header, std::span<const tag_identifier> list)
{
    return std::any_of(list.begin(), list.end(), [&](tag_identifier identifier) {
        return get_tag_group(identifier) == header.group && get_tag_subgroup(identifier) == header.subgroup;
    });
}

bool write_tag_file(
    const std::string &path, const char *url, tag_file_type type, int16_t version, std::span<const tag_identifier> tags)
{
    return write_data_file(path, url, type, version, tags, nullptr);
}

bool write_tag_file_by_predicate(
    const std::string &path, const char *url, const tag_predicate &accepts, tag_file_type type, int16_t version)
{
    return write_tag_file(path, url, type, version, list_tags_by_predicate(accepts));
}

bool build_install_files()
{
    bool all_are_written = true;
    for (int destination = small_install; destination < number_of_destinations; ++destination) {
        const std::vector<tag_identifier> tags = list_tags_by_predicate(
            [&](const tag_header &header) { return is_local(header) && header.destination == destination; });
        all_are_written &=
            write_tag_file(get_install_file_path(static_cast<tag_destination>(destination)), "", install_file, 0, tags);
    }
    return all_are_written;
}

bool build_plugin(const char *name, const char *url, bool is_ordered, int16_t load_order, const tag_predicate &accepts)
{
    char file_name[sizeof(tag_file_header::name)];
    copy_text(file_name, name);
    clean_tag_name(file_name);
    return write_tag_file_by_predicate(std::string(plugins_folder) + '\\' + file_name, url, accepts ? accepts : is_local,
        is_ordered ? ordered_plugin_file : plugin_file, load_order);
}

bool write_tag_cache_file(std::span<const tag_codes> tags, void (*step)())
{
    std::vector<tag_identifier> on_disc;
    for (const tag_codes &codes : tags)
        if (const tag_identifier found = find_tag(codes.group_tag, codes.subgroup_tag);
            tag_lies_on_disc(found) && !std::ranges::count(on_disc, found))
            on_disc.push_back(found);
    std::ranges::sort(
        on_disc, {}, [](tag_identifier it) { return std::pair(get_tag_header(it)->file_index, get_tag_offset(it)); });
    platform::delete_file(cache_path.c_str());
    return write_data_file(cache_path, "", cache_file, NONE, on_disc, step);
}

bool read_tag_cache_file()
{
    data_file file;
    return open_data_file(cache_path, file) && file.header.type == cache_file && add_data_file(file) != NONE;
}

} // namespace vask
