#include "editor/tag_data.h"

#include "cseries/text.h"
#include "cseries/unicode.h"
#include "editor/tag_group_editors.h"
#include "images/collection_format.h"
#include "platform/files.h"
#include "simulation/world/collection_references.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <algorithm>

namespace vask::editor {

std::vector<tag_identifier> list_all_tags_of_group(tag group) { return search_tags({.group = group}); }

std::vector<tag_identifier> list_tags_by_name(tag group)
{
    std::vector<tag_identifier> tags = list_all_tags_of_group(group);
    std::ranges::stable_sort(
        tags, [](const char *a, const char *b) { return compare_strings_ignoring_case(a, b) < 0; }, get_tag_name);
    return tags;
}

std::string get_shown_tag_name(tag_identifier identifier) { return get_shown_text(get_tag_name(identifier)); }

std::string get_shown_code(tag code) { return get_shown_text(tag_to_string(code)); }

bool read_whole_tag(tag_identifier identifier, std::vector<uint8_t> &data)
{
    remeasure_local_tag(identifier);
    const int32_t size = get_tag_size(identifier);
    data.resize(static_cast<size_t>(std::max(size, 0)));
    return size == 0 || (size > 0 && tag_file_read(identifier, 0, static_cast<uint32_t>(size), data.data()));
}

bool read_definition(tag group, tag subgroup, void *record, uint32_t size)
{
    if (subgroup == no_tag || !tag_file_read(find_tag(group, subgroup), 0, size, record))
        return false;
    swap_to_memory_order(group, record);
    return true;
}

std::vector<std::string> read_collection_sequence_names(tag collection)
{
    constexpr int32_t reference_size = 128; // it starts with the name
    collection_definition header;
    if (!read_definition(collection_group, collection, header))
        return {};
    const tag_identifier identifier = find_tag(collection_group, collection);
    const int64_t start = int64_t{header.data_offset} + header.sequences.offset;
    const int64_t size = int64_t{std::min(header.sequences.count, header.sequences.size / reference_size)} * reference_size;
    if (start < 0 || size <= 0 || start + size > get_tag_size(identifier))
        return {};
    std::vector<char> references(static_cast<size_t>(size));
    if (!tag_file_read(identifier, static_cast<uint32_t>(start), static_cast<uint32_t>(size), references.data()))
        return {};
    std::vector<std::string> names;
    for (const char *name = references.data(); name < references.data() + size; name += reference_size)
        names.push_back(get_shown_text({name, static_cast<size_t>(bounded_strlen(name, collection_name_size))}));
    return names;
}

std::vector<std::string> read_core_sequence_names(tag collection_reference)
{
    return read_collection_sequence_names(get_core_collection(collection_reference));
}

tag get_core_collection(tag collection_reference)
{
    collection_reference_definition reference;
    return read_definition("core"_tag, collection_reference, reference) ? reference.collection_tag : no_tag;
}

std::string get_stored_name(const std::string &name)
{
    char stored[sizeof(tag_header::name)];
    copy_text(stored, name.c_str());
    clean_tag_name(stored);
    return stored;
}

bool tag_name_is_taken(tag group, const std::string &name)
{
    // A local tag that another one hides is found only by its file.
    const std::string stored = get_stored_name(name), path = get_group_folder_specification(group) + '\\' + stored;
    return find_tag_by_name(group, stored.c_str()) != no_tag_identifier ||
        platform::find_entry(path.c_str()) == platform::entry_kind::file;
}

tag_identifier save_tag(tag group, const std::string &name, int16_t version, uint32_t user_data, std::span<const uint8_t> data)
{
    tag_info info = {.group = group};
    if (copy_text(info.name, get_stored_name(name).c_str()) == 0)
        return no_tag_identifier;
    const std::vector<tag_identifier> namesakes = search_tags(info);
    const auto local = std::ranges::find(namesakes, int16_t{local_tag_file}, get_tag_file_type);
    const bool is_new = local == namesakes.end();
    tag_identifier saved = is_new ? create_local_tag(group, info.name, version) : *local;
    if (saved == no_tag_identifier)
        return saved;

    const bool is_written =
        replace_tag_data(saved, data) && set_tag_version(saved, version) && set_tag_user_data(saved, user_data);
    if (is_written)
        set_tag_name(saved, info.name); // its letter case
    else if (is_new)
        delete_local_tag(saved);
    flush_tag_files();
    return is_written ? saved : no_tag_identifier;
}

} // namespace vask::editor
