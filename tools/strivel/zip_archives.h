// Zip archives from strangers: only plain files and folders come out of them, and only below the folder that is given.
// Hidden members are passed over: in a home folder they would be settings, and from other systems they hold no films.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace strivel {

bool load_unzip_library();

// What a download may hold in all its archives: one can hold itself, or another a thousand times.
struct member_budget {
    size_t members = 10000, path_bytes = 4 << 20;
};

// The paths that the members will have. False, too, when they are too many.
bool list_zip_archive(
    const std::string &archive, const std::string &folder, std::vector<std::string> &members, member_budget &budget);

// Tells each file on the console. Where another file has a member's name, that file stays, and the member leaves the list.
bool extract_zip_archive(const std::string &archive, const std::string &folder, std::vector<std::string> &members);

std::string get_printable_name(std::string_view name); // without what a terminal would obey

} // namespace strivel
