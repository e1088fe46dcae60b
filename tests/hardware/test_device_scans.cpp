#include "hardware/direct3d/direct3d.h"
#include "hardware/glide/glide.h"
#include "hardware/rendition/rendition.h"

#include "definitions/memory_budget.h"
#include "tests/support/tag_store.h"

#include <fstream>
#include <sstream>

using namespace vask;

namespace {

struct device_scans : tag_store_test {
    // As "name:width,width;" for each hardware device.
    static std::string list_devices()
    {
        std::string list;
        for (int16_t index = 1; const screen_device *device = get_screen_device(index); ++index) {
            list += device->name;
            for (int16_t mode = 0; mode < device->mode_count; ++mode)
                list += (mode ? "," : ":") + std::to_string(device->modes[mode].width);
            list += hardware_device_supports_fog(*device) ? "" : " no fog";
            list += hardware_device_supports_gamma(*device) ? ";" : " no gamma;";
        }
        return list;
    }

    bool log_has(const char *line) const
    {
        std::stringstream log;
        log << std::ifstream(folder.path + "/vask_log.txt").rdbuf();
        return log.str().find(line) != std::string::npos;
    }
};

// This program has no OpenGL.
TEST_F(device_scans, find_only_software_without_a_graphics_card)
{
    ASSERT_EQ(allocate_memory_budget(), large_memory_tier);
    scan_screen_devices();
    EXPECT_EQ(get_screen_device_count(), 1);
    EXPECT_FALSE(probe_rendition_device());
    EXPECT_TRUE(
        log_has("Scanning for 3Dfx devices...") && log_has("Scanning for Direct3D devices...") && log_has("\tFound 0 to use"));
}

TEST_F(device_scans, offer_what_a_3dfx_board_has_memory_for)
{
    const struct {
        std::vector<voodoo_board> boards;
        const char *devices, *logged;
    } cases[] = {
        {{{}}, "3Dfx:800,640;", "\t3Dfx card has 2 TMUs"},
        {{{.frame_buffer_megabytes = 1}}, "", ""},
        {{{.is_sli = true, .frame_buffer_megabytes = 1}}, "3Dfx:800,640;", "\t3Dfx card is SLI configured"},
        {{{.type = 2}, {.type = voodoo_rush}, {}}, "3Dfx #1:800,640 no gamma;3Dfx #2:800,640;", "\tUnknown Voodoo card type 2"},
    };
    for (const auto &it : cases) {
        scan_screen_devices();
        enumerate_3dfx_boards(it.boards);
        EXPECT_EQ(list_devices(), it.devices);
        EXPECT_TRUE(log_has(it.logged)) << it.logged;
    }
}

TEST_F(device_scans, offer_the_direct3d_drivers_that_can_draw_the_game)
{
    const std::vector<screen_mode> modes = {{0, 1280, 1024, 16}, {0, 1024, 768, 16}, {0, 800, 600, 32}, {0, 640, 480, 16}};
    const struct {
        d3d_driver driver;
        const char *devices, *logged;
    } cases[] = {
        {{.name = "a", .modes = modes, .has_565 = false}, "Direct3D (a):1024,640;", ""},
        {{.name = "b", .modes = modes, .has_fog_tables = false}, "Direct3D (b):1024,640 no fog;",
            "(b) doesn't support fog tables"},
        {{.name = "c", .modes = modes, .has_4444 = false}, "", "(c) does not support 4444 textures!"},
        {{.name = "d", .modes = {modes[0]}}, "", "\tCouldn't find any valid display modes for Direct3D (d)"},
    };
    for (const auto &it : cases) {
        scan_screen_devices();
        enumerate_d3d_devices({&it.driver, 1});
        EXPECT_EQ(list_devices(), it.devices);
        EXPECT_TRUE(log_has(it.logged)) << it.logged;
    }
}

} // namespace
