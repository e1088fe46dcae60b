// What a data file holds, by group. It is only ever read, and opened also when the game would refuse it.
#pragma once

#include "tag_files/tag_formats.h"

#include <string>
#include <vector>

namespace zirnel {

struct CTagGroup {
    vask::tag group;
    std::vector<vask::tag_header> entries; // in the file's order
};

struct CZirnelDoc {
    std::string path; // "": none is open
    vask::tag_file_header header{};
    std::vector<CTagGroup> groups; // in the order of their first tags
};

// These answer what went wrong; "": nothing. A failure leaves the document, or the file, as it was.
std::string open_tag_archive(CZirnelDoc &document, const std::string &path);
std::string extract_tag_to_file(const CZirnelDoc &document, const vask::tag_header &entry, const std::string &path);

const char *group_tag_display_name(vask::tag group);

} // namespace zirnel
