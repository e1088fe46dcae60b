// What the machine tells about itself and its user, and what other programs do for us.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

std::string get_user_name();   // login name, "" when the system gives none
std::string get_system_name(); // "Linux 6.1.0 x86_64"
std::string get_program_path();
int64_t get_memory_size(); // bytes

// Opens a web address in the user's browser: http and https only.
bool open_web_address(const char *address);

// Opens a file, named by its absolute path, with the desktop's program for it, which runs in the file's folder.
bool open_document(const std::string &system_path);

// Programs, named by their absolute paths.
bool is_program(const std::string &system_path);   // a file that somebody may run
bool make_program(const std::string &system_path); // for its owner

// On its own, without shell or arguments, and with none of our open files but the three standard ones.
bool start_other_program(const std::string &system_path, const std::string &working_folder);

} // namespace platform
