// Files in the game folder.
//
// Every name is relative to one folder, fixed at start. Its components are separated by backslashes
// and found whatever their letter case: the exact name first, else the first in byte order that
// differs only in A to Z. They may come from tags, maps and other players: an empty component, ".",
// "..", a "/" or a name without end is refused, so no name leads out of the folder. Links do that the
// player put there himself: they are followed, and stay.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

enum file_error : int16_t {
    file_ok = 0,
    file_missing = 2, // the file or one of its folders
    too_many_open_files = 4,
    file_access_denied = 5,
    file_in_use = 32,
    file_already_exists = 80,
    disk_is_full = 112,
    file_name_invalid = 123,
    file_failure = 31, // anything else
};

// The folder must be writable; it is made when missing. Not called: the folder that the program was
// started in. The path is one of the system's own, with slashes.
bool set_game_folder(const char *system_path);
const std::string &get_game_folder(); // absolute, without a slash at the end

// A folder may stand for the game's disc. It is only read, by the operations that take a root.
enum class file_root { game_folder, disc };
void set_disc_folder(const char *system_path); // "": there is no disc
std::string get_disc_folder();                 // absolute; "" while it isn't there

// In some character sets a backslash can be the second half of a character. The test tells whether
// two bytes form one character; without it each byte is one.
void set_double_byte_test(bool (*is_double_byte)(uint8_t first, uint8_t second));

// Names are in the game's own character set, and other programs expect UTF-8: files get their names in
// that. Those that have no such name are known by its bytes, as all files were in older versions. Without
// the conversion names are bytes.
struct name_conversion {
    std::string (*to_utf8)(std::string_view name) = nullptr; // byte by byte, and no two alike
    std::optional<std::string> (*from_utf8)(std::string_view system_name) = nullptr;
};
void set_name_conversion(const name_conversion &conversion);

// Open files.
using file_handle = int32_t;
constexpr file_handle no_file = -1;

enum file_access { read_access = 1, write_access = 2, read_write_access = 3 };

file_error open_file(const char *name, file_access access, file_handle &file); // no_file on failure
file_error open_file_for_reading(const char *name, file_root root, file_handle &file);
file_error close_file(file_handle file);
int64_t get_file_length(file_handle file); // -1 on failure
file_error set_file_length(file_handle file, int64_t length);

// Fewer bytes at the end of the file are no error: read_count tells how many came.
file_error read_at(file_handle file, int64_t position, uint32_t count, void *buffer, uint32_t *read_count = nullptr);
file_error write_at(file_handle file, int64_t position, uint32_t count, const void *buffer);

// Whole files.
bool read_whole_file(const char *name, std::string &content);
file_error write_whole_file(const char *name, const void *content, size_t size); // complete or unchanged

// Names.
enum class entry_kind { missing, file, folder };
entry_kind find_entry(const char *name, file_root root = file_root::game_folder);

file_error create_new_file(const char *name); // fails when any letter-case variant exists
file_error create_or_empty_file(const char *name);
file_error create_folder(const char *name);                        // fails when any letter-case variant exists
file_error delete_file(const char *name);                          // read-only files too
file_error rename_file(const char *name, const char *new_name);    // fails when another has the new name
file_error replace_file(const char *name, const char *new_name);   // takes the place of the file with the new name
file_error copy_file(const char *source, const char *destination); // replaces the destination

struct folder_entry {
    std::string name;
    bool is_folder;
};

// Sorted by lower-case name, then by bytes: the order is the same on every machine. The name "" is
// the game folder itself.
std::vector<folder_entry> list_folder(const char *name);

int64_t get_file_time(const char *name); // seconds since 1970 of the last change, -1 when missing
int64_t get_free_disk_space();           // bytes, for the game folder; -1 on failure

// The path that other programs and libraries know the file by; "" for a refused name. A missing last
// component is taken as it stands.
std::string get_system_path(const char *name, file_root root = file_root::game_folder);
std::string get_name_of_path(const std::string &system_path); // "" outside the game folder

} // namespace platform
