#include "tools/strivel/zip_archives.h"

#include "platform/system_files.h"

#include <algorithm>
#include <archive.h>
#include <archive_entry.h>
#include <clocale>
#include <cstdio>
#include <cwchar>
#include <cwctype>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>

namespace strivel {

namespace {

namespace files = std::filesystem;

using zip_reader = std::unique_ptr<archive, int (*)(archive *)>;

zip_reader make_reader()
{
    zip_reader reader(archive_read_new(), archive_read_free);
    if (reader && archive_read_support_format_zip_seekable(reader.get()) != ARCHIVE_OK)
        reader.reset();
    return reader;
}

bool is_hidden(archive_entry *member)
{
    return std::ranges::any_of(files::path(archive_entry_pathname(member)),
        [](const files::path &name) { return name.native().starts_with('.') && name != "." && name != ".."; });
}

// Stops with false at the first member that can't be read or that the visitor refuses.
bool visit_members(const std::string &path, auto visit)
{
    const zip_reader reader = make_reader();
    if (!reader || archive_read_open_filename(reader.get(), path.c_str(), 1 << 16) != ARCHIVE_OK)
        return false;
    for (;;) {
        archive_entry *member;
        const int result = archive_read_next_header(reader.get(), &member);
        if (result == ARCHIVE_EOF)
            return true;
        if (result < ARCHIVE_WARN || !archive_entry_pathname(member) || !visit(reader.get(), member))
            return false;
    }
}

std::string get_member_path(const std::string &folder, archive_entry *member)
{
    return folder + (folder.ends_with('/') ? "" : "/") + archive_entry_pathname(member);
}

bool member_is_harmless(archive *, archive_entry *member)
{
    const files::path name = archive_entry_pathname(member);
    if (is_hidden(member)) // it stays in the archive
        return true;
    return (archive_entry_filetype(member) == AE_IFREG || archive_entry_filetype(member) == AE_IFDIR) && !name.empty() &&
        name.is_relative() && std::ranges::count(name, "..") == 0;
}

// None of them may be a link: it could lead anywhere.
bool make_folders(files::path folder, const files::path &below)
{
    for (const files::path &name : below) {
        std::error_code error;
        files::create_directory(folder /= name, error);
        if (!files::is_directory(files::symlink_status(folder, error)))
            return false;
    }
    return true;
}

bool has_content_of(const std::string &path, const std::string &other_path)
{
    const auto info = platform::get_system_file_info(path), other_info = platform::get_system_file_info(other_path);
    if (!info || !other_info || info->size != other_info->size)
        return false;
    std::ifstream file(path, std::ios::binary), other(other_path, std::ios::binary);
    using bytes = std::istreambuf_iterator<char>;
    return std::equal(bytes(file), bytes(), bytes(other), bytes());
}

bool write_member(archive *reader, platform::unfinished_file &file)
{
    char buffer[1 << 16];
    for (;;) {
        const la_ssize_t count = archive_read_data(reader, buffer, sizeof(buffer));
        if (count == 0)
            return file.close();
        // A bad checksum is only a warning to the library.
        if (count < 0 || !file.write({buffer, static_cast<size_t>(count)}))
            return false;
    }
}

// A file that is there stays as it is: whoever offers an archive chooses the names in it.
bool extract_file(archive *reader, const std::string &path, std::vector<std::string> &members)
{
    const std::string printable_path = get_printable_name(path);
    std::printf("  inflating: %s\n", printable_path.c_str());
    platform::unfinished_file file = platform::unfinished_file::create_beside(path);
    if (!write_member(reader, file))
        return false;
    if (platform::rename_system_file(file.get_path(), path) || has_content_of(path, file.get_path()))
        return true;
    std::error_code error;
    if (!files::exists(files::symlink_status(path, error)))
        return false;
    std::printf("  %s (another file has this name; skipping file)\n", printable_path.c_str());
    std::erase(members, path);
    return true;
}

} // namespace

bool load_unzip_library()
{
    // Names beyond ASCII are readable only in a locale that has them.
    const char *locale = std::setlocale(LC_CTYPE, "");
    if (!locale || std::string_view(locale) == "C")
        std::setlocale(LC_CTYPE, "C.UTF-8");
    return make_reader() != nullptr;
}

bool list_zip_archive(
    const std::string &path, const std::string &folder, std::vector<std::string> &members, member_budget &budget)
{
    members.clear();
    return budget.members > 0 && visit_members(path, [&](archive *, archive_entry *member) {
        std::string member_path = get_member_path(folder, member);
        if (budget.members == 0 || member_path.size() > budget.path_bytes) {
            budget = {0, 0}; // the download's other archives aren't even opened
            return false;
        }
        --budget.members;
        budget.path_bytes -= member_path.size();
        if (!is_hidden(member))
            members.push_back(std::move(member_path));
        return true;
    });
}

bool extract_zip_archive(const std::string &path, const std::string &folder, std::vector<std::string> &members)
{
    return visit_members(path, member_is_harmless) && visit_members(path, [&](archive *reader, archive_entry *member) {
        const files::path name = archive_entry_pathname(member);
        if (is_hidden(member))
            return true;
        if (archive_entry_filetype(member) == AE_IFDIR)
            return make_folders(folder, name);
        return make_folders(folder, name.parent_path()) && extract_file(reader, get_member_path(folder, member), members);
    });
}

std::string get_printable_name(std::string_view name)
{
    std::string printable;
    while (!name.empty()) {
        wchar_t character;
        std::mbstate_t start = {};
        const size_t size = std::mbrtowc(&character, name.data(), name.size(), &start);
        const bool is_printable = size <= name.size() && std::iswprint(static_cast<wint_t>(character));
        printable += is_printable ? name.substr(0, size) : "?";
        name.remove_prefix(is_printable ? size : 1);
    }
    return printable;
}

} // namespace strivel
