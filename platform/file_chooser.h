// The desktop's own dialogs for choosing a file.
#pragma once

#include <string>

namespace platform {

struct file_choice {
    std::string title;
    std::string start;       // where to begin: a folder with a slash at its end, or a file
    std::string file_kind;   // "Text Files"; "" shows all files
    std::string patterns;    // "*.txt *.TXT"
    bool for_saving = false; // the file may be new; the player is asked before one is replaced
};

// The path, one of the system's own; "" when the player chose none or there is no such dialog.
std::string choose_file(const file_choice &choice);

} // namespace platform
