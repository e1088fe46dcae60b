// Files anywhere, named by the system's own paths: for the tools. The game keeps to its folder, see files.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

struct system_file_info {
    int64_t size;
    int64_t time; // of the last change, in whole seconds since 1970
};
std::optional<system_file_info> get_system_file_info(const std::string &path); // of a plain file that can be read

bool read_system_file(const std::string &path, int64_t position, size_t size, std::string &content); // all of it, or false
bool read_whole_system_file(const std::string &path, std::string &content);

// A file that is being written. It is deleted again unless it is moved to its place.
class unfinished_file {
public:
    static unfinished_file create(const std::string &path); // fails when anything has that name
    static unfinished_file create_beside(const std::string &target);
    unfinished_file(const unfinished_file &) = delete;
    ~unfinished_file();

    bool is_open() const { return descriptor >= 0; }
    bool write(std::string_view bytes);
    bool close();
    bool move_to(const std::string &target); // closes it; replaces what is there
    const std::string &get_path() const { return path; }

private:
    unfinished_file(std::string path, int descriptor);

    std::string path; // "": nothing to delete
    int descriptor;
};

// Nothing is there, or a plain file that its owner hasn't protected: renaming would replace even a device.
bool may_replace_system_file(const std::string &path);

std::string follow_links(const std::string &path); // where to write, so that a link stays a link

// These leave the target complete or unchanged, and can replace a program while it runs. A copy has its source's time.
bool write_system_file(const std::string &path, std::string_view content);
bool copy_system_file(const std::string &source, const std::string &target, bool is_program = false);

bool overwrite_start_of_system_file(const std::string &path, std::string_view bytes); // makes a missing one
bool is_same_system_file(const std::string &path, const std::string &other_path);
bool rename_system_file(const std::string &path, const std::string &new_path); // fails when anything has the new name

std::string get_user_data_folder(); // where programs keep what is their user's

} // namespace platform
