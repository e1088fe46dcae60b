// Makes the starter game: build_starter_game FOLDER writes its tags into the folder.

#include "cseries/errors.h"
#include "platform/files.h"
#include "starter_game/figures.h"
#include "starter_game/trees.h"
#include "tag_files/local_tags.h"

#include <cstdio>

using namespace starter_game;
using namespace vask;

namespace {

constexpr struct { tag code; const char *name; } figure_tags[number_of_figure_kinds] = {
    {"swor"_tag, "swordsman"},
    {"bowm"_tag, "bowman"},
    {"bomb"_tag, "bomb thrower"},
    {"heal"_tag, "healer"},
};

bool write_tag(tag group, tag code, const char *name, int16_t version, const std::vector<uint8_t> &data)
{
    tag_identifier written = create_local_tag_with_subgroup(group, code, name, version);
    return written != no_tag_identifier && tag_file_write(written, 0, static_cast<uint32_t>(data.size()), data.data());
}

bool write_figures()
{
    for (int32_t i = 0; i < number_of_figure_kinds; ++i)
        if (!write_tag(collection_group, figure_tags[i].code, figure_tags[i].name, collection_version,
                encode_collection(make_figure_collection(static_cast<figure_kind>(i)))))
            return false;
    return true;
}

bool write_scenery()
{
    return write_tag(collection_group, "scen"_tag, "scenery", collection_version, encode_collection(make_scenery_collection()));
}

} // namespace

int main(int argument_count, char **arguments)
{
    if (argument_count != 2 || !platform::set_game_folder(arguments[1])) {
        fprintf(stderr, "usage: %s FOLDER\n", arguments[0]);
        return 2;
    }
    initialize_error_manager("starter game");
    initialize_tag_files();
    open_tag_files();
    const bool is_written = write_figures() && write_scenery();
    close_tag_files();
    close_error_log();
    return is_written ? 0 : 1;
}
