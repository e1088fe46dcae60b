#include "screens/cutscenes.h"

#include "platform/files.h"
#include "shell/vask.h"
#include "simulation/world/mesh_file.h"

#include <cstring>
#include <string>

namespace vask {

namespace {

const movie_player *decoder = nullptr;

// The name may come from a map: one file name, nothing that leads elsewhere.
std::string get_cutscene_path(const char *file_name)
{
    std::string name = file_name;
    return name.empty() || name.find_first_of("\\/:") != std::string::npos ? "" : "cutscenes\\" + name;
}

} // namespace

void set_movie_player(const movie_player *player) { decoder = player; }

bool cutscene_exists(const char *file_name)
{
    std::string path = get_cutscene_path(file_name);
    return decoder && !path.empty() && platform::find_entry(path.c_str()) == platform::entry_kind::file;
}

bool play_cutscene(const char *file_name, int32_t volume)
{
    if (!cutscene_exists(file_name))
        return false;
    dispose_vask_map();
    if (!decoder->open(get_cutscene_path(file_name).c_str()))
        return false;
    decoder->set_volume(volume);
    while (decoder->show_next_frame()) {
    }
    decoder->close();
    return true;
}

bool play_map_cutscene(tag map_tag, int16_t slot, int32_t volume)
{
    mesh_header header;
    if (!decoder || !read_mesh_header(map_tag, &header))
        return false;
    const char(*names[])[64] = {&header.pre_game_movie, &header.success_movie, &header.failure_movie};
    if (slot < 0 || slot >= 3)
        return false;
    const char(&name)[64] = *names[slot];
    return play_cutscene(std::string(name, strnlen(name, sizeof(name))).c_str(), volume);
}

} // namespace vask
