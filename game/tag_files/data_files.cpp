#include "tag_files/data_files.h"

#include "cseries/errors.h"
#include "cseries/files.h"
#include "cseries/text.h"

#include <cstring>

namespace vask {

namespace {

std::string disc_label;

int64_t tag_headers_offset(const tag_file_header &header)
{
    return sizeof(tag_file_header) + int64_t{header.entry_point_count} * sizeof(tag_file_entry_point);
}

int64_t tag_data_offset(const tag_file_header &header)
{
    return tag_headers_offset(header) + int64_t{header.tag_count} * sizeof(tag_header);
}

bool is_valid(const tag_file_header &header, int64_t file_length)
{
    return header.signature == tag_file_header::expected_signature && header.tag_count >= 0 &&
        header.tag_count <= maximum_tags_in_file && header.entry_point_count >= 0 && header.file_size == file_length &&
        tag_data_offset(header) <= file_length;
}

bool is_valid(const tag_header &header, const data_file &file)
{
    char name[sizeof(header.name)];
    copy_text(name, header.name);
    return !clean_tag_name(name) && header.signature == tag_header::expected_signature && header.data_size >= 0 &&
        header.data_size <= maximum_tag_size && header.data_offset >= tag_data_offset(file.header) &&
        int64_t{header.data_offset} + header.data_size <= file.header.file_size;
}

} // namespace

bool open_file::open(const std::string &path, platform::file_access access)
{
    close();
    return platform::open_file(path.c_str(), access, handle) == platform::file_ok;
}

bool open_file::open_for_reading(const std::string &path, platform::file_root root)
{
    close();
    return platform::open_file_for_reading(path.c_str(), root, handle) == platform::file_ok;
}

void open_file::close()
{
    if (is_open())
        platform::close_file(std::exchange(handle, platform::no_file));
}

bool open_file::read(int64_t position, uint32_t size, void *buffer) const
{
    uint32_t read_size = 0;
    return platform::read_at(handle, position, size, buffer, &read_size) == platform::file_ok && read_size == size;
}

bool open_file::write(int64_t position, uint32_t size, const void *data) const
{
    return platform::write_at(handle, position, size, data) == platform::file_ok;
}

void set_root_volume_label(const char *label) { disc_label = label; }

bool is_root_available(platform::file_root root)
{
    char drive[maximum_path_length];
    return root == platform::file_root::game_folder || find_cd_drive_by_volume_name(disc_label.c_str(), drive);
}

const char *get_data_file_name(const std::string &path) { return path.c_str() + path.find('\\') + 1; }

bool open_data_file(const std::string &path, data_file &file, platform::file_root root)
{
    file.path = path;
    file.root = root;
    if (!file.file.open_for_reading(path, root))
        return false;

    tag_file_header &header = file.header;
    if (!file.file.read(0, sizeof(header), &header))
        return report_error(error_data_corrupted, __FILE__, __LINE__, "the monolithic file '%s' has no header", path.c_str());
    byte_swap_data(tag_file_header_byte_swapping, &header);
    header.url[sizeof(header.url) - 1] = 0;
    header.header_checksum = 0;

    header.name[sizeof(header.name) - 1] = 0;
    clean_tag_name(header.name);
    file.written_name = header.name;
    std::memset(header.name, 0, sizeof(header.name));
    copy_text(header.name, get_data_file_name(path));
    if (clean_tag_name(header.name))
        return report_error(error_data_corrupted, __FILE__, __LINE__, "the monolithic file '%s' has a bad name", path.c_str());
    if (!is_valid(header, file.file.length()))
        return report_error(
            error_data_corrupted, __FILE__, __LINE__, "the monolithic file '%s' had a bad header", path.c_str());
    return true;
}

bool read_tag_headers(const data_file &file, std::vector<tag_header> &headers)
{
    headers.resize(static_cast<size_t>(file.header.tag_count));
    if (!file.file.read(
            tag_headers_offset(file.header), static_cast<uint32_t>(headers.size() * sizeof(tag_header)), headers.data()))
        return report_error(
            error_data_corrupted, __FILE__, __LINE__, "couldn't read tags from the monolithic file '%s'", file.path.c_str());
    byte_swap_data(tag_header_byte_swapping, headers.data(), file.header.tag_count);

    bool all_are_valid = true;
    int64_t unclaimed = file.header.file_size; // tags that share their bytes would fill more memory than the file
    for (tag_header &header : headers) {
        header.name[sizeof(header.name) - 1] = 0;
        header.file_type = static_cast<int8_t>(file.header.type);
        unclaimed -= header.data_size;
        if (!is_valid(header, file) || (all_are_valid && unclaimed < 0))
            all_are_valid = report_error(error_data_corrupted, __FILE__, __LINE__,
                "found an invalid tag in the monolithic file '%s'", file.path.c_str());
    }
    return all_are_valid;
}

bool read_entry_points(const data_file &file, std::vector<tag_file_entry_point> &entry_points)
{
    entry_points.resize(static_cast<size_t>(file.header.entry_point_count));
    if (!file.file.read(sizeof(tag_file_header), static_cast<uint32_t>(entry_points.size() * sizeof(tag_file_entry_point)),
            entry_points.data()))
        return report_error(error_data_corrupted, __FILE__, __LINE__,
            "couldn't read entry points from the monolithic file '%s'", file.path.c_str());
    byte_swap_data(tag_file_entry_point_byte_swapping, entry_points.data(), file.header.entry_point_count);
    for (tag_file_entry_point &entry_point : entry_points) {
        entry_point.name[sizeof(entry_point.name) - 1] = 0;
        entry_point.printed_name[sizeof(entry_point.printed_name) - 1] = 0;
    }
    return true;
}

} // namespace vask
