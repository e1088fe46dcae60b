// The design as the includes show it: see ARCHITECTURE.md.

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace {

// From the lowest floor up. What lies within a folder, as in simulation/, may include each other.
const std::vector<std::string> floors = {"platform", "cseries", "tag_files", "definitions", "images", "simulation", "input",
    "render", "hardware", "sound", "bitmap_dialogs", "networking", "metaserver", "interface", "screens", "multiplayer",
    "shell"};

ptrdiff_t get_floor(const std::filesystem::path &file)
{
    const ptrdiff_t floor = std::ranges::find(floors, file.begin()->string()) - floors.begin();
    EXPECT_LT(floor, std::ssize(floors)) << file << " lies on no floor";
    return floor;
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
    for (const std::string &folder : floors) {
        const std::filesystem::path root = folder == "platform" ? project : project / "game";
        for (const auto &entry : std::filesystem::recursive_directory_iterator(root / folder))
            if (entry.is_regular_file())
                check_includes(root, entry.path().lexically_relative(root));
    }
}

} // namespace
