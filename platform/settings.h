// Settings of the machine and its user that are no part of the game folder.
//
// A setting is looked for in the environment first (data_folder: VASK_DATA_FOLDER), then in the
// user's own settings file. Names are lower_snake_case.
#pragma once

#include <string>

namespace platform {

std::string get_setting(const char *name);                    // "" when there is none
bool setting_is_on(const char *name);                         // neither missing nor 0
bool set_setting(const char *name, const std::string &value); // in the user's file; "" removes it

} // namespace platform
