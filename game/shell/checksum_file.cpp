#include "shell/checksum_file.h"

#include "platform/settings.h"
#include "simulation/match/game_data.h"
#include "simulation/match/world_checksum.h"
#include "tag_files/data_files.h"

namespace vask {

namespace {

constexpr const char *file_name = "checksums.txt";

struct {
    open_file file;
    int64_t length;
} checksums;

void begin_file()
{
    checksums = {};
    if (platform::setting_is_on("checksums") && platform::create_or_empty_file(file_name) == platform::file_ok)
        checksums.file.open(file_name, platform::write_access);
}

} // namespace

void write_checksums()
{
    if (game_data->game_time == 0)
        begin_file();
    if (!checksums.file.is_open())
        return;
    const std::string list = list_checksums_of_world();
    if (checksums.file.write(checksums.length, static_cast<uint32_t>(list.size()), list.data()))
        checksums.length += static_cast<int64_t>(list.size());
}

} // namespace vask
