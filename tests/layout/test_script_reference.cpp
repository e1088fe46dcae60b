// Who writes a script looks its parameters up in the table of map actions.

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <regex>

namespace {

std::string read_text(const std::filesystem::path &file)
{
    std::ifstream source(file);
    return {std::istreambuf_iterator<char>(source), {}};
}

TEST(layout, every_parameter_that_a_map_action_reads_is_described)
{
    const std::filesystem::path folder = SOURCE_FOLDER "/game/simulation/map_actions";
    const std::string descriptions = read_text(folder / "action_types.cpp");
    const std::regex name("\"[^#!].{3}\"(?=_tag)"); // those others are a procedure's own
    for (const auto &entry : std::filesystem::directory_iterator(folder)) {
        const std::string source = read_text(entry.path());
        if (source.find("#include \"simulation/map_actions/procedure_") == std::string::npos)
            continue;
        for (std::sregex_iterator it(source.begin(), source.end(), name), end; it != end; ++it)
            EXPECT_NE(descriptions.find(it->str()), std::string::npos) << entry.path().filename() << " reads " << it->str();
    }
}

} // namespace
