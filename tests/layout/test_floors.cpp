// The design as the includes show it: see ARCHITECTURE.md.

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <string>

namespace {

const std::map<std::string, int> floors = {{"platform", 0}, {"cseries", 1}, {"tag_files", 2}, {"definitions", 3}, {"images", 4},
    {"simulation", 5}, {"render", 6}, {"hardware", 6}, {"input", 6}, {"sound", 6}, {"bitmap_dialogs", 7}, {"interface", 8},
    {"screens", 8}, {"networking", 8}, {"metaserver", 8}, {"shell", 8}};

int get_floor(const std::filesystem::path &file)
{
    const auto found = floors.find(*file.begin());
    EXPECT_NE(found, floors.end()) << file << " lies on no floor";
    return found == floors.end() ? 0 : found->second;
}

void check_includes(const std::filesystem::path &root, const std::filesystem::path &file)
{
    const std::string start = "#include \"";
    std::ifstream source(root / file);
    for (std::string line; std::getline(source, line);) {
        if (!line.starts_with(start))
            continue;
        const std::filesystem::path header = line.substr(start.size(), line.find('"', start.size()) - start.size());
        EXPECT_LE(get_floor(header), get_floor(file)) << file << " includes " << header;
    }
}

TEST(layout, no_include_runs_upward)
{
    const std::filesystem::path project = SOURCE_FOLDER;
    for (const auto &[folder, floor] : floors) {
        const std::filesystem::path root = floor == 0 ? project : project / "game";
        for (const auto &entry : std::filesystem::recursive_directory_iterator(root / folder))
            if (entry.is_regular_file())
                check_includes(root, entry.path().lexically_relative(root));
    }
}

} // namespace
