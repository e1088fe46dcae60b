// Reading data files, which come from anywhere.
//
// What a file says about itself is checked against its real length before it is used; each refusal is
// reported with the file's path.
#pragma once

#include "platform/files.h"
#include "tag_files/tag_formats.h"

#include <string>
#include <utility>
#include <vector>

namespace vask {

constexpr int32_t maximum_open_data_files = 64; // all installed ones, ordered plug-ins, a game's list and one extra

// A file kept open, and closed with its owner.
class open_file {
public:
    open_file() = default;
    open_file(open_file &&other) noexcept : handle(std::exchange(other.handle, platform::no_file)) {}
    open_file &operator=(open_file &&other) noexcept
    {
        std::swap(handle, other.handle);
        return *this;
    }
    ~open_file() { close(); }

    bool open(const std::string &path, platform::file_access access);
    bool open_for_reading(const std::string &path, platform::file_root root);
    void close();
    bool is_open() const { return handle != platform::no_file; }
    int64_t length() const { return platform::get_file_length(handle); }
    bool read(int64_t position, uint32_t size, void *buffer) const; // all of it
    bool write(int64_t position, uint32_t size, const void *data) const;

private:
    platform::file_handle handle = platform::no_file;
};

// Data files lie in the game folder or on the disc with this label.
void set_root_volume_label(const char *label);
bool is_root_available(platform::file_root root);

struct data_file {
    std::string path;
    platform::file_root root = platform::file_root::game_folder;
    open_file file;
    tag_file_header header;   // named as the file is named now
    std::string written_name; // the name that it was made with: browsers and people rename files
};

// Data files lie in a folder of the game folder; behind that, a backslash may be half a character.
const char *get_data_file_name(const std::string &path);

// A missing file is no error.
bool open_data_file(const std::string &path, data_file &file, platform::file_root root = platform::file_root::game_folder);
bool read_tag_headers(const data_file &file, std::vector<tag_header> &headers);
bool read_entry_points(const data_file &file, std::vector<tag_file_entry_point> &entry_points);

} // namespace vask
