// The files of an update: what they are called, how they are checked, and how they get to their places.
//
// Each comes as a gzip stream in one temporary file. The update program, and the installer file which that program
// installs, carry a signature behind the stream; plug-ins are data and need none. All are unpacked under temporary
// names, and get their own only when the whole update is there: one that fails leaves the game as it was.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vask {

constexpr const char *update_download_file = "xo94";
constexpr uint32_t maximum_update_size = 1 << 30; // of one file as it comes, and of all unpacked

uint32_t get_local_update_number(); // of the update program in the game folder; 0: there is none
std::string get_update_program_name(uint32_t number);
bool update_program_is_empty(uint32_t number); // only its number was kept
bool is_plain_file_name(std::string_view name);
bool updates_can_be_checked(); // the setting update_public_key is there

// The names come from the game's data. False: they would lead to other files than the update's.
bool update_names_are_safe();

enum class update_fault {
    none,
    cannot_write,
    is_damaged,
    is_too_large,
    is_not_signed,
    is_no_plugin,
    is_half_installed,
    was_cancelled, // while a file was unpacked
};

// Takes the downloaded file each time, except for a mere number. What is not committed is deleted with it.
class pending_update {
public:
    explicit pending_update(int64_t room = maximum_update_size); // for all that it unpacks
    pending_update(const pending_update &) = delete;
    ~pending_update();

    update_fault install_update_program(uint32_t number);
    update_fault install_update_number(uint32_t number); // an empty program: the lobby asks for its number
    update_fault install_update_file(uint32_t number, const std::string &listed_name); // the installer file
    update_fault install_update_plugin(int32_t load_order, const std::string &listed_name);
    update_fault commit();   // all files get their names, or none; with their list, for the update program
    bool take_back();        // they lose them again. False: not all; what they replaced is kept beside them
    void delete_old_files(); // once the update has proved to be of use

private:
    struct file {
        std::string temporary_name, name;
    };
    struct renaming {
        std::string name, new_name;
    };
    std::vector<file> files;
    std::vector<renaming> renamings;    // by commit
    std::vector<std::string> old_files; // put aside
    int64_t room;
    std::string list;
    std::string program_name; // "": none has come

    std::string add_file(const std::string &name); // its temporary name
    bool rename(const std::string &name, const std::string &new_name);
    update_fault add_signed_file(const char *role, uint32_t number, const std::string &name);
};

} // namespace vask
