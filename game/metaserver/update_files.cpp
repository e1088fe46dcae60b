#include "metaserver/update_files.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/text.h"
#include "definitions/progress_dialog.h"
#include "metaserver/lobby_texts.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/signatures.h"
#include "platform/system.h"
#include "tag_files/data_files.h"
#include "tag_files/tag_formats.h"
#include "tag_files/tag_groups.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>
#include <zlib.h>

namespace vask {

namespace {

constexpr const char *key_setting = "update_public_key";
constexpr std::string_view program_extension = ".exe";
constexpr size_t longest_file_name = 255;
constexpr int64_t unpacked_between_polls = 4 << 20; // some hundredths of a second

// Names.

bool begins_alike(std::string_view text, std::string_view start)
{
    return std::ranges::equal(text.substr(0, start.size()), start, {}, lowercase_character, lowercase_character);
}

bool is_same_name(std::string_view one, std::string_view other)
{
    return one.size() == other.size() && begins_alike(one, other);
}

std::optional<uint32_t> read_program_number(std::string_view name) // of "base.12.exe"
{
    const std::string start = get_update_text(lobby_text_update_program_name) + '.';
    if (!begins_alike(name, start))
        return std::nullopt;
    uint32_t number;
    const char *end = name.data() + name.size();
    const auto [rest, error] = std::from_chars(name.data() + start.size(), end, number);
    return error == std::errc() && is_same_name({rest, end}, program_extension) ? std::optional(number) : std::nullopt;
}

std::vector<std::string> list_update_programs()
{
    std::vector<std::string> names;
    for (const platform::folder_entry &entry : platform::list_folder(""))
        if (!entry.is_folder && read_program_number(entry.name))
            names.push_back(entry.name);
    return names;
}

std::string get_plugin_name(int32_t load_order) { return get_update_text(lobby_text_update_plugin_name, {load_order}); }

std::string get_temporary_name(size_t number) { return update_download_file + ('.' + std::to_string(number)); }

bool is_temporary_name(std::string_view name) // "xo94", "xo94.12"
{
    const std::string start = update_download_file + std::string(".");
    return is_same_name(name, update_download_file) ||
        (begins_alike(name, start) && name.find_first_not_of("0123456789", start.size()) == name.npos);
}

bool may_hold_data(const std::string &name)
{
    return is_plain_file_name(name) && !begins_alike(name, update_download_file) && !read_program_number(name) &&
        !platform::is_program(platform::get_system_path(name.c_str()));
}

// A plug-in is checked under its temporary name, but the store refuses a file whose name no tag could have.
bool may_name_plugin(std::string name) { return is_plain_file_name(name) && !clean_tag_name(name.data()); }

// Also those of an update during which the game died.
void delete_temporary_files()
{
    for (const platform::folder_entry &entry : platform::list_folder(""))
        if (is_temporary_name(entry.name))
            platform::delete_file(entry.name.c_str());
}

// Not among the temporary files: it may be the only copy.
std::string find_name_for_old_file()
{
    for (int32_t number = 1;; ++number)
        if (const std::string name = update_download_file + (" old " + std::to_string(number));
            platform::find_entry(name.c_str()) == platform::entry_kind::missing)
            return name;
}

// Contents.

// Leaves the stream alone in the file: a signature might look like the start of another.
update_fault take_signature(const char *role, uint32_t number)
{
    const std::string heading = role + (' ' + std::to_string(number)) + '\n';
    if (!platform::file_is_signed(platform::get_setting(key_setting), heading, platform::get_system_path(update_download_file)))
        return update_fault::is_not_signed;
    platform::file_handle file;
    if (platform::open_file(update_download_file, platform::write_access, file))
        return update_fault::cannot_write;
    const bool is_cut = !platform::set_file_length(file, platform::get_file_length(file) - int64_t{platform::signature_size});
    platform::close_file(file);
    return is_cut ? update_fault::none : update_fault::cannot_write;
}

update_fault copy_stream(gzFile packed, const open_file &output, int64_t &room)
{
    char chunk[8192];
    for (int64_t position = 0;;) {
        const int size = gzread(packed, chunk, sizeof(chunk));
        int error;
        gzerror(packed, &error); // only this tells of a stream that is cut, and only until the next reading
        if (size < 0 || error != Z_OK || gzdirect(packed))
            return update_fault::is_damaged;
        if (size == 0)
            return update_fault::none;
        if (size > room)
            return update_fault::is_too_large;
        if (!output.write(position, static_cast<uint32_t>(size), chunk))
            return update_fault::cannot_write;
        position += size;
        room -= size;
        if (position % unpacked_between_polls < size && handle_progress_dialog(progress_poll, nullptr, 0))
            return update_fault::was_cancelled;
    }
}

update_fault decompress_update_file(const std::string &name, int64_t &room)
{
    open_file output;
    if (platform::create_new_file(name.c_str()) || !output.open(name, platform::write_access)) {
        log_message(nullptr, NONE, "the update's file '%s' can't be written", name.c_str());
        return update_fault::cannot_write;
    }
    const gzFile packed = gzopen(platform::get_system_path(update_download_file).c_str(), "rbe");
    if (!packed) {
        log_message(nullptr, NONE, "the download of the update's file '%s' can't be read", name.c_str());
        return update_fault::is_damaged;
    }
    const update_fault fault = copy_stream(packed, output, room);
    gzclose(packed);
    return fault;
}

bool is_ordered_plugin(const std::string &path, int32_t load_order)
{
    data_file file;
    std::vector<tag_header> tags;
    std::vector<tag_file_entry_point> entry_points;
    const bool is_sound = open_data_file(path, file) && read_tag_headers(file, tags) && read_entry_points(file, entry_points);
    clear_pending_error(); // it is no fault of the game's data
    return is_sound && file.header.type == ordered_plugin_file && file.header.version == load_order;
}

} // namespace

uint32_t get_local_update_number()
{
    const std::vector<std::string> names = list_update_programs();
    return names.empty() ? 0 : *read_program_number(names.front());
}

std::string get_update_program_name(uint32_t number)
{
    return get_update_text(lobby_text_update_program_name) + '.' + std::to_string(number) + std::string(program_extension);
}

bool update_program_is_empty(uint32_t number)
{
    open_file file;
    return file.open(get_update_program_name(number), platform::read_access) && file.length() == 0;
}

bool is_plain_file_name(std::string_view name)
{
    const auto is_refused = [](uint8_t c) { return c < ' ' || c == 0x7F || c == '/' || c == '\\' || c == ':'; };
    return !name.empty() && name.size() <= longest_file_name && name != "." && name != ".." &&
        std::ranges::none_of(name, is_refused);
}

bool updates_can_be_checked() { return !platform::get_setting(key_setting).empty(); }

bool update_names_are_safe()
{
    const std::string list = get_update_text(lobby_text_update_list_name),
                      installer = get_update_text(lobby_text_update_installer_name),
                      base = get_update_text(lobby_text_update_program_name);
    return may_hold_data(list) && may_hold_data(installer) && !is_same_name(list, installer) && !base.empty() &&
        base.find('.') == base.npos && is_plain_file_name(get_update_program_name(UINT32_MAX)) &&
        may_name_plugin(get_plugin_name(2)) && get_plugin_name(2) != get_plugin_name(3) &&
        is_same_name(get_update_text(lobby_text_update_plugin_folder), plugins_folder);
}

pending_update::pending_update(int64_t room) : room(room)
{
    static bool is_registered = false;
    if (!std::exchange(is_registered, true)) // closing the window ends the program without destructors
        register_atexit_function(__FILE__, __LINE__, delete_temporary_files);
    delete_temporary_files();
}

pending_update::~pending_update() { delete_temporary_files(); }

std::string pending_update::add_file(const std::string &name)
{
    files.push_back({get_temporary_name(files.size()), name});
    return files.back().temporary_name;
}

update_fault pending_update::add_signed_file(const char *role, uint32_t number, const std::string &name)
{
    const update_fault fault = take_signature(role, number);
    return fault == update_fault::none ? decompress_update_file(add_file(name), room) : fault;
}

// This is the one place where a file is made a program.
update_fault pending_update::install_update_program(uint32_t number)
{
    program_name = get_update_program_name(number);
    if (const update_fault fault = add_signed_file("program", number, program_name); fault != update_fault::none)
        return fault;
    return platform::make_program(platform::get_system_path(files.back().temporary_name.c_str())) ? update_fault::none
                                                                                                  : update_fault::cannot_write;
}

update_fault pending_update::install_update_number(uint32_t number)
{
    program_name = get_update_program_name(number);
    return platform::create_new_file(add_file(program_name).c_str()) ? update_fault::cannot_write : update_fault::none;
}

update_fault pending_update::install_update_file(uint32_t number, const std::string &listed_name)
{
    list += listed_name + '\n';
    return add_signed_file("installer", number, get_update_text(lobby_text_update_installer_name));
}

update_fault pending_update::install_update_plugin(int32_t load_order, const std::string &listed_name)
{
    list += listed_name + '\n';
    const std::string temporary_name = add_file(plugins_folder + ('\\' + get_plugin_name(load_order)));
    const update_fault fault = decompress_update_file(temporary_name, room);
    return fault == update_fault::none && !is_ordered_plugin(temporary_name, load_order) ? update_fault::is_no_plugin : fault;
}

// Until the lowest plug-in is there the others are not loaded, and until the program is there the lobby offers the
// update again: so the files move last to first, should the game die meanwhile. What they replace is only put aside.
update_fault pending_update::commit()
{
    const std::string temporary_list = add_file(get_update_text(lobby_text_update_list_name));
    const auto is_blocked = [](const file &it) {
        return platform::find_entry(it.name.c_str()) == platform::entry_kind::folder;
    };
    if (platform::write_whole_file(temporary_list.c_str(), list.data(), list.size()) || std::ranges::any_of(files, is_blocked))
        return update_fault::cannot_write;
    std::rotate(files.begin() + !program_name.empty(), files.end() - 1, files.end());
    for (size_t i = files.size(); i-- > 0;) {
        const file &it = files[i];
        const bool has_old_one = platform::find_entry(it.name.c_str()) == platform::entry_kind::file;
        if (has_old_one)
            old_files.push_back(find_name_for_old_file());
        if ((has_old_one && !rename(it.name, old_files.back())) || !rename(it.temporary_name, it.name))
            return take_back() ? update_fault::cannot_write : update_fault::is_half_installed;
    }
    return update_fault::none;
}

bool pending_update::rename(const std::string &name, const std::string &new_name)
{
    if (platform::rename_file(name.c_str(), new_name.c_str()))
        return false;
    renamings.push_back({name, new_name});
    return true;
}

bool pending_update::take_back()
{
    bool is_undone = true;
    for (; !renamings.empty(); renamings.pop_back())
        is_undone &= !platform::rename_file(renamings.back().new_name.c_str(), renamings.back().name.c_str());
    return is_undone;
}

void pending_update::delete_old_files()
{
    for (const std::string &name : old_files)
        platform::delete_file(name.c_str());
    for (const std::string &name : list_update_programs())
        if (!program_name.empty() && !is_same_name(name, program_name))
            platform::delete_file(name.c_str());
}

} // namespace vask
