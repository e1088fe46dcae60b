// Zip archives from strangers: only plain files and folders come out of them, and only below the folder that is given.
#pragma once

#include <string>
#include <vector>

namespace strivel {

bool load_unzip_library();

// The paths that the members will have.
bool list_zip_archive(const std::string &archive, const std::string &folder, std::vector<std::string> &members);

// Tells each file on the console. A file of the same name is replaced, but only by a whole and sound one.
bool extract_zip_archive(const std::string &archive, const std::string &folder);

} // namespace strivel
