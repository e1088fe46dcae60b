// The first release's uninstaller was started with an option, " -c", that made it delete too much. This takes the option
// out of the setting uninstall_command and out of the desktop's shortcut, and deletes the library that it named.
#pragma once

#include "tools/installers/installation.h"

namespace installers {

bool fix_old_uninstaller(installer_report &report); // false: the patch must not go on

} // namespace installers
