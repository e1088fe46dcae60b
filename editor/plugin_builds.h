// Packing local tags for players: into a plug-in, or into the installed data.
#pragma once

#include <string>

namespace vask::editor {

std::string build_plugin(); // asks what goes in; the new file's name in the game folder, empty when there is none
void build_install_files();

} // namespace vask::editor
