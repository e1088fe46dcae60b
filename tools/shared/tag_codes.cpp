#include "tools/shared/tag_codes.h"

#include "cseries/unicode.h"
#include "platform/files.h"
#include "platform/system_files.h"
#include "tag_files/tag_formats.h"
#include "tag_files/tag_groups.h"

using namespace vask;

namespace tools {

namespace {

constexpr size_t old_code_offset = 36; // in the header that Cyrel writes

std::string_view get_code(std::string_view header)
{
    const bool is_current = header.substr(offsetof(tag_header, signature)) == tag_to_string(tag_header::expected_signature);
    return header.substr(is_current ? offsetof(tag_header, subgroup) : old_code_offset, sizeof(tag));
}

} // namespace

bool is_tag_character(char character)
{
    constexpr std::string_view plain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_ ";
    return static_cast<unsigned char>(character) >= 128 || plain.find(character) != plain.npos;
}

std::string find_tag_conflict(const std::string &path, std::string_view code)
{
    const std::string folder = get_group_folder_specification(".256"_tag);
    if (!platform::is_same_system_file(path.substr(0, path.rfind('/')), platform::get_system_path(folder.c_str())))
        return "";
    for (const platform::folder_entry &entry : platform::list_folder(folder.c_str())) {
        const std::string other = platform::get_system_path((folder + '\\' + entry.name).c_str());
        std::string header;
        if (!entry.is_folder && platform::read_system_file(other, 0, sizeof(tag_header), header) && get_code(header) == code &&
            !platform::is_same_system_file(path, other))
            return "The picture \"" + get_shown_text(entry.name) + "\" has this tag already. Choose another one!";
    }
    return "";
}

} // namespace tools
