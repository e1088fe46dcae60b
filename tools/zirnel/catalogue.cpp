#include "tools/zirnel/catalogue.h"

#include "platform/system_files.h"
#include "tools/shared/collection_assembler.h"

#include <algorithm>
#include <cstring>
#include <new>

using namespace vask;

namespace zirnel {

namespace {

constexpr const char *invalid_format = "Invalid file format!";

constexpr std::pair<tag, const char *> group_names[] = {{".256"_tag, "collections"}, {"amso"_tag, "ambient sounds"},
    {"anim"_tag, "model animations"}, {"arti"_tag, "artifacts"}, {"bina"_tag, "dialogs"}, {"conn"_tag, "connectors"},
    {"core"_tag, "collection references"}, {"dint"_tag, "fonts"}, {"ditl"_tag, "dialog text lists"}, {"form"_tag, "formations"},
    {"geom"_tag, "geometries"}, {"inte"_tag, "interface"}, {"lpgr"_tag, "local projectile groups"}, {"medi"_tag, "media types"},
    {"meef"_tag, "mesh effect"}, {"meli"_tag, "mesh lighting"}, {"mesh"_tag, "meshes"}, {"mode"_tag, "models"},
    {"mons"_tag, "monsters"}, {"obje"_tag, "objects"}, {"obpc"_tag, "observer constants"}, {"part"_tag, "particle systems"},
    {"phys"_tag, "local physics"}, {"pref"_tag, "preferences"}, {"prgr"_tag, "projectile groups"}, {"proj"_tag, "projectiles"},
    {"reco"_tag, "reconstructions"}, {"scen"_tag, "scenery"}, {"soli"_tag, "sound lists"}, {"soun"_tag, "sounds"},
    {"stli"_tag, "string lists"}, {"temp"_tag, "templates"}, {"text"_tag, "text"}, {"unit"_tag, "units"}, {"wind"_tag, "wind"}};

template <class record>
bool read_records(const std::string &path, int64_t position, std::span<record> records, const byte_swap_definition &order)
{
    std::string bytes;
    if (!platform::read_system_file(path, position, records.size_bytes(), bytes))
        return false;
    std::ranges::copy(bytes, reinterpret_cast<char *>(records.data()));
    byte_swap_data(order, records.data(), static_cast<int32_t>(records.size()));
    return true;
}

void add_tag_entry(CZirnelDoc &document, const tag_header &entry)
{
    const auto found = std::ranges::find(document.groups, entry.group, &CTagGroup::group);
    if (found == document.groups.end())
        document.groups.push_back({entry.group, {entry}});
    else
        found->entries.push_back(entry);
}

bool have_same_entries(const CTagGroup &a, const CTagGroup &b)
{
    return a.entries.size() == b.entries.size() &&
        std::memcmp(a.entries.data(), b.entries.data(), a.entries.size() * sizeof(tag_header)) == 0;
}

// One that was written anew has its tags elsewhere.
bool file_is_as_opened(const CZirnelDoc &document)
{
    CZirnelDoc present;
    return open_tag_archive(present, document.path).empty() &&
        std::ranges::equal(present.groups, document.groups, have_same_entries);
}

} // namespace

std::string open_tag_archive(CZirnelDoc &document, const std::string &path)
{
    if (!platform::get_system_file_info(path))
        return path + " could not be opened.";
    CZirnelDoc opened{path};
    const tag_file_header &header = opened.header;
    if (!read_records<tag_file_header>(path, 0, {&opened.header, 1}, tag_file_header_byte_swapping) ||
        header.signature != tag_file_header::expected_signature)
        return invalid_format;
    std::vector<tag_header> entries(static_cast<uint16_t>(header.tag_count));
    const int64_t first_entry = sizeof(header) + sizeof(tag_file_entry_point) * static_cast<uint16_t>(header.entry_point_count);
    if (!read_records<tag_header>(path, first_entry, entries, tag_header_byte_swapping))
        return invalid_format;
    for (const tag_header &entry : entries)
        add_tag_entry(opened, entry);
    document = std::move(opened);
    return "";
}

std::string extract_tag_to_file(const CZirnelDoc &document, const tag_header &entry, const std::string &path)
try {
    if (platform::is_same_system_file(path, document.path))
        return "A tag can't be extracted over the data file that it comes from.";
    if (!file_is_as_opened(document))
        return document.path + " has changed since it was opened. Open it again.";
    std::string data;
    if (entry.data_size < 0 || !platform::read_system_file(document.path, entry.data_offset, entry.data_size, data))
        return "The tag's data could not be read from " + document.path + ".";
    tag_header header = entry;
    header.identifier = header.flags = 0;
    header.file_type = local_tag_file;
    header.data_offset = sizeof(header);
    header.file_index = NONE;
    byte_swap_data(tag_header_byte_swapping, &header);
    const bool is_written = tools::write_tag_file(path, &header, {reinterpret_cast<const uint8_t *>(data.data()), data.size()});
    return is_written ? "" : path + " could not be written.";
} catch (const std::bad_alloc &) {
    return "Unable to allocate data buffer!";
}

const char *group_tag_display_name(tag group)
{
    const auto *found = std::ranges::find(group_names, group, &std::pair<tag, const char *>::first);
    return found == std::end(group_names) ? "undefined group" : found->second;
}

} // namespace zirnel
