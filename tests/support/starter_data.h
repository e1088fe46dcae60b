// The starter game's data as the build made them. A program that includes this depends on the target
// game_data.
#pragma once

#include <filesystem>

// Where the programs are.
inline const std::filesystem::path build_folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();

inline void copy_starter_game(const std::filesystem::path &game_folder)
{
    using std::filesystem::copy_options;
    std::filesystem::copy(build_folder / "game_data", game_folder, copy_options::recursive | copy_options::update_existing);
}

// Only its tags, and file by file: the game writes into that folder too, and other tests run meanwhile.
inline void link_starter_game(const std::filesystem::path &game_folder)
{
    std::filesystem::create_directory(game_folder / "tags");
    for (const std::filesystem::directory_entry &file : std::filesystem::directory_iterator(build_folder / "game_data/tags"))
        std::filesystem::create_symlink(file, game_folder / "tags" / file.path().filename());
}
