#include "tools/strivel/film_list.h"

#include "platform/system_files.h"
#include "tools/strivel/macbinary.h"
#include "tools/strivel/zip_archives.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

namespace strivel {

namespace {

// An archive can hold itself, and it can lie in thousands of wrappers, each a copy to be written.
constexpr int deepest_nesting = 16;

struct film {
    std::string path;
    size_t download; // which of the files named it came out of
    int depth;
};

struct film_list {
    std::vector<film> films;
    std::vector<member_budget> budgets; // by download
};

void print_path(const std::string &path) { std::printf("  %s", get_printable_name(path).c_str()); }
void skip_file(const std::string &reason) { std::printf(" (%s; skipping file)\n", reason.c_str()); }

std::string get_folder_part(const std::string &path)
{
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "." : path.substr(0, std::max<size_t>(slash, 1));
}

// Answers why it can't; null: it is read.
const char *read_header(const std::string &path, std::string &header)
{
    std::error_code error;
    const std::filesystem::file_status status = std::filesystem::status(path, error);
    if (error)
        return "error reading file size";
    if (!is_regular_file(status) || std::filesystem::file_size(path, error) < macbinary_header_size)
        return "file is too small";
    if (!platform::get_system_file_info(path))
        return "error opening file";
    return platform::read_system_file(path, 0, macbinary_header_size, header) ? nullptr : "error checking for header";
}

void expand_archive(film_list &list, const film &archive)
{
    std::printf(" looks like a Zip archive");
    const std::string folder = get_folder_part(archive.path);
    std::vector<std::string> members;
    if (!list_zip_archive(archive.path, folder, members, list.budgets[archive.download])) {
        std::printf(" but I can't seem to read it; skipping file\n");
        return;
    }
    std::printf("; adding contents to end of film list:\n");
    if (archive.depth >= deepest_nesting || !extract_zip_archive(archive.path, folder, members)) {
        std::printf("  (error unzipping archive; skipping file)\n");
        return;
    }
    for (std::string &member : members)
        list.films.push_back({std::move(member), archive.download, archive.depth + 1});
}

// True: it was a wrapped archive, and wants another visit.
bool visit_film(film_list &list, const film &it)
{
    print_path(it.path);
    std::string header;
    uint32_t data_fork_length;
    if (const char *failure = read_header(it.path, header))
        skip_file(failure);
    else if (!is_macbinary_header(header, data_fork_length))
        has_zip_suffix(it.path) ? expand_archive(list, it) : skip_file("not a MacBinary file");
    else if (const std::string failure = strip_macbinary_file(it.path, data_fork_length); !failure.empty())
        skip_file(failure);
    else {
        std::puts(has_zip_suffix(it.path) ? " (removed MacBinary header from Zip archive)" : "");
        return has_zip_suffix(it.path);
    }
    return false;
}

} // namespace

bool has_zip_suffix(std::string_view path)
{
    constexpr std::string_view suffix = ".zip";
    return path.size() >= suffix.size() &&
        std::ranges::equal(path.substr(path.size() - suffix.size()), suffix,
            [](char given, char lower) { return (given >= 'A' && given <= 'Z' ? given - 'A' + 'a' : given) == lower; });
}

void process_film_list(std::span<char *const> paths)
{
    film_list list{.budgets = std::vector<member_budget>(paths.size())};
    for (const char *path : paths)
        list.films.push_back({path, list.films.size(), 0});
    for (size_t index = 0; index < list.films.size(); ++index) {
        const film it = list.films[index]; // a copy: the list grows meanwhile
        int wrappers = 0;
        while (wrappers < deepest_nesting && visit_film(list, it))
            ++wrappers;
        if (wrappers == deepest_nesting) {
            print_path(it.path);
            skip_file("error unzipping archive");
        }
    }
}

} // namespace strivel
