// Damaged data files, local tags and plug-in lists must end in a refusal, never in a crash or a hang.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_tag_files
//     build/fuzz/fuzz_tag_files -close_fd_mask=2 -max_total_time=600 -timeout=5

#include "cseries/errors.h"
#include "platform/files.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/entry_points.h"
#include "tag_files/local_tags.h"
#include "tag_files/plugins.h"
#include "tests/support/temporary_folder.h"

#include <cstdint>
#include <cstring>

using namespace vask;

namespace {

constexpr const char *plugin_path = "plugins\\maps";
constexpr const char *monster_path = "local\\monsters\\dwarf";

struct {
    temporary_folder folder;
    std::string plugin, monster; // sound files, to be damaged
} originals;

void make_originals()
{
    platform::set_game_folder(originals.folder.path.c_str());
    initialize_tag_files();
    open_tag_files();
    for (tag group : {"stli"_tag, "mesh"_tag, "mons"_tag}) {
        tag_identifier identifier = create_local_tag(group, "dwarf", 1);
        tag_file_write(identifier, 0, 144, (std::string(140, 0) + "dwar").data());
    }
    flush_tag_files();
    build_plugin("maps", "example.org", false, 0);
    platform::read_whole_file(plugin_path, originals.plugin);
    platform::read_whole_file(monster_path, originals.monster);
}

// Each three bytes replace one, so that nearly all of the file stays sound.
std::string damage(std::string file, const uint8_t *&data, size_t &size)
{
    for (size_t count = size ? *data % 16 : 0; count > 0 && size >= 3; --count, data += 3, size -= 3)
        file[(data[0] << 8 | data[1]) % file.size()] = static_cast<char>(data[2]);
    return file;
}

void write_file(const char *path, const std::string &content)
{
    platform::write_whole_file(path, content.data(), content.size());
}

void use_every_tag()
{
    for (tag_identifier identifier : search_tags({})) {
        std::string data(static_cast<size_t>(get_tag_size(identifier)), 0);
        if (!tag_file_read(identifier, 0, static_cast<uint32_t>(data.size()), data.data()) ||
            find_tag(get_tag_group(identifier), get_tag_subgroup(identifier)) != identifier)
            abort();
    }
    get_entry_point_list();
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    make_originals();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    if (size == 0)
        return 0;
    const uint8_t kind = *data++ % 4;
    --size;
    if (kind == 0) {
        std::vector<int16_t> plugins;
        std::string missing;
        decode_plugin_list(plugins, data, static_cast<int32_t>(size), &missing);
        return 0;
    }

    std::string plugin =
        kind == 1 ? std::string(reinterpret_cast<const char *>(data), size) : damage(originals.plugin, data, size);
    if (kind == 1 && size >= sizeof(tag_file_header)) { // what no chance would get right
        write_big_endian_32(&plugin[offsetof(tag_file_header, signature)], tag_file_header::expected_signature);
        write_big_endian_32(&plugin[offsetof(tag_file_header, file_size)], static_cast<uint32_t>(size));
    }
    write_file(plugin_path, plugin);
    write_file(monster_path, kind == 3 ? damage(originals.monster, data, size) : originals.monster);
    scan_plugin_folder();
    open_tag_files(false, std::vector<int16_t>{0});
    use_every_tag();

    // Changing a damaged tag copies it first.
    for (tag_identifier identifier : search_tags({}, 4))
        tag_file_write(identifier, 0, 1, "x");
    open_tag_files();
    use_every_tag();
    for (tag_identifier identifier : search_tags({}))
        delete_local_tag(identifier);
    clear_pending_error();
    return 0;
}
