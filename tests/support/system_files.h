// Files and programs by the system's own paths, for tests of the tools.
#pragma once

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

inline std::string get_content(const std::filesystem::path &path)
{
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

inline void put_content(const std::filesystem::path &path, const std::string &content)
{
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
}

// As one word of the shell's.
inline std::string quote(std::string path)
{
    for (size_t at = 0; (at = path.find('\'', at)) != std::string::npos; at += 4)
        path.replace(at, 1, "'\\''");
    return "'" + path + "'";
}

// What a command of the shell prints there, and "failed" when it does.
inline std::string run_in(const std::string &folder, const std::string &command)
{
    FILE *pipe = popen(("cd " + quote(folder) + " && " + command).c_str(), "r");
    std::string printed;
    for (int character; (character = std::fgetc(pipe)) != EOF;)
        printed += static_cast<char>(character);
    return pclose(pipe) == 0 ? printed : printed + "failed";
}
