#include "tools/strivel/macbinary.h"

#include "platform/system_files.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

namespace strivel {

namespace {

namespace files = std::filesystem;

constexpr size_t name_length_at = 1, data_length_at = 83, resource_length_at = 87, signature_at = 102, writer_version_at = 122,
                 reader_version_at = 123;
constexpr size_t zero_bytes[] = {0, 74, 82, 108, 109, 110, 111, 112, 113, 114, 115, 120, 121, 126, 127};
constexpr uint32_t longest_name = 63, longest_fork = 8388607;
constexpr uint32_t second_version = 129, third_version = 130;

uint32_t read_number(std::string_view header, size_t at, size_t size)
{
    uint32_t number = 0;
    for (const char byte : header.substr(at, size))
        number = number << 8 | static_cast<uint8_t>(byte);
    return number;
}

bool has_known_versions(std::string_view header)
{
    const uint32_t writer = read_number(header, writer_version_at, 1), reader = read_number(header, reader_version_at, 1);
    if (header.substr(signature_at, 4) == "mBIN")
        return writer == third_version && reader >= second_version;
    return (writer == 0 || writer >= second_version) && (reader == 0 || reader >= second_version);
}

// At every moment the film is there under its name or its backup's.
bool take_place(platform::unfinished_file &stripped, const std::string &path)
{
    const std::string backup = path + ".temp_bak";
    if (!platform::rename_system_file(path, backup))
        return false;
    if (!stripped.move_to(path)) {
        platform::rename_system_file(backup, path);
        return false;
    }
    std::remove(backup.c_str());
    return true;
}

} // namespace

bool is_macbinary_header(std::string_view header, uint32_t &data_fork_length)
{
    data_fork_length = read_number(header, data_length_at, 4);
    return std::ranges::all_of(zero_bytes, [&](size_t at) { return header[at] == 0; }) &&
        read_number(header, name_length_at, 1) <= longest_name && data_fork_length <= longest_fork &&
        read_number(header, resource_length_at, 4) <= longest_fork && has_known_versions(header);
}

std::string strip_macbinary_file(const std::string &name, uint32_t data_fork_length)
{
    std::error_code error;
    const files::path path = files::canonical(name, error); // where a link leads
    platform::unfinished_file stripped =
        platform::unfinished_file::create(path.parent_path() / ("strivel_tempfile_" + path.filename().string()));
    if (error || !stripped.is_open())
        return "error opening temp file";
    files::permissions(stripped.get_path(), files::status(path, error).permissions(), error);
    std::string data_fork;
    if (data_fork_length == 0 || !platform::read_system_file(path, macbinary_header_size, data_fork_length, data_fork))
        return "error reading " + std::to_string(data_fork_length) + " from file";
    if (!stripped.write(data_fork))
        return "error writing to temp file";
    if (!stripped.close())
        return "error closing files";
    return take_place(stripped, path) ? "" : "error when updating file";
}

} // namespace strivel
