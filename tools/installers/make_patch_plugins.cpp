// make_patch_plugins FOLDER writes the ordered plug-ins that the installers bring into FOLDER/plugins.

#include "cseries/errors.h"
#include "platform/files.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/local_tags.h"

#include <cstring>

using namespace vask;

namespace {

// Each holds its name as the text 'ptch', so the store tells which patch is the last.
bool build_patch(const char *name, int16_t load_order)
{
    tag_identifier text = create_local_tag_with_subgroup("text"_tag, "ptch"_tag, "patch level", 1);
    return tag_file_write(text, 0, static_cast<uint32_t>(std::strlen(name)), name) && build_plugin(name, "", true, load_order);
}

} // namespace

int main(int argument_count, char **arguments)
{
    if (argument_count != 2 || !platform::set_game_folder(arguments[1]))
        return 2;
    initialize_error_manager("patch plug-ins");
    initialize_tag_files();
    open_tag_files();
    const bool is_built = build_patch("Patch 1.2", 2) && build_patch("Patch 1.3", 3);
    close_tag_files();
    return is_built ? 0 : 1;
}
