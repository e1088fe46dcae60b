// A folder of its own for a test, deleted with everything in it.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

struct temporary_folder {
    std::string path;

    temporary_folder(const std::filesystem::path &place = std::filesystem::temp_directory_path())
        : path((place / "vask-test-XXXXXX").string())
    {
        if (!mkdtemp(path.data()))
            abort();
    }
    ~temporary_folder() { std::filesystem::remove_all(path); }
    temporary_folder(const temporary_folder &) = delete;
    temporary_folder &operator=(const temporary_folder &) = delete;
};
