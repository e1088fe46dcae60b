#include "hardware/rendition/rendition.h"

#include "cseries/errors.h"
#include "cseries/memory.h"
#include "hardware/bitmap_textures.h"
#include "hardware/interface_tiles.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vask {

namespace {

using platform::gpu_format;

constexpr int16_t ground_tile_count = 20;
constexpr int16_t surface_alignment = 2; // log2

struct {
    std::unique_ptr<hardware_texture_cache> surface_cache; // behind the fixed surfaces
    std::vector<uint16_t> locked_memory;
    bool has_refused;
} board;

device_abilities get_rendition_abilities(const screen_device &)
{
    return {.shows_system_cursor = true, .shading_format = pixel_format_565};
}

// Of the memory through which all texels go to the board.
uint32_t get_locked_memory_size()
{
    constexpr uint32_t megabyte = 1 << 20;
    const auto physical = static_cast<uint32_t>(get_physical_memory_size());
    return std::min(physical < 16 * megabyte ? physical / 32 : physical / 8 - 3 * megabyte / 2, 2 * megabyte);
}

bool start_rendition_renderer(const screen_device &device)
{
    const uint32_t fixed_end = initialize_interface_tiles({ground_tile_count, gpu_format::rgb_565, gpu_format::alpha, false});
    if (!fixed_end)
        return report_error(error_assertion_failure, __FILE__, __LINE__, "RRedline Error: No Verite hardware available");
    board.surface_cache = new_bitmap_texture_ring(fixed_end, device.device_word, INT16_MAX, surface_alignment, NONE);
    board.locked_memory.resize(get_locked_memory_size() / sizeof(uint16_t));
    return true;
}

void stop_rendition_renderer() { board = {}; }

// The battle goes on without that bitmap; the log hears of the first.
bool report_framework_error(const char *reason)
{
    if (!std::exchange(board.has_refused, true))
        log_message(__FILE__, __LINE__, "RRedline Framework Error:\n%s", reason);
    return false;
}

gpu_format get_surface_format(const bitmap &image)
{
    if (image.flags & (bitmap_alpha_is_brightness | bitmap_has_alpha_index | bitmap_is_alpha_texture))
        return gpu_format::argb_4444;
    return image.flags & (bitmap_has_transparent_index | bitmap_is_run_length) ? gpu_format::argb_1555 : gpu_format::rgb_565;
}

bitmap_texture &new_rendition_surface(cached_bitmap &cached, const bitmap &image, const void *shading_table)
{
    bitmap_texture &surface = add_bitmap_texture(cached, get_surface_format(image), image.width, image.height, shading_table);
    surface.is_cut_out = surface.format == gpu_format::argb_1555;
    return surface;
}

bool upload_rendition_surface(bitmap_texture &surface, const bitmap &image)
{
    const auto texel_count = static_cast<uint32_t>(surface.width * surface.height);
    if (texel_count > board.locked_memory.size())
        return report_framework_error("Not enough locked memory");
    if (surface.slot == NONE && allocate_hardware_texture_block(*board.surface_cache, 2 * texel_count, &surface) == NONE)
        return report_framework_error("Not enough room in surface cache for surface");
    const texel_kind kind = surface.format == gpu_format::argb_4444 ? alpha_index_texels : index_texels;
    const converted_texels texels = get_converted_texels(*surface.owner, image, kind, image.width, image.height);
    if (!texels.texels)
        return false;
    shade_texels(texels, surface.shading.data(), pixel_format_565, surface.format, board.locked_memory.data(), surface.width);
    return upload_bitmap_texture(surface, board.locked_memory.data());
}

const bitmap_texture *cache_rendition_bitmap(const bitmap &image, const void *shading_table, bool)
{
    cached_bitmap *cached = get_cached_bitmap(image);
    if (!cached)
        return nullptr;
    bitmap_texture *surface = find_shaded_texture(*cached, get_surface_format(image), shading_table);
    if (!surface)
        surface = &new_rendition_surface(*cached, image, shading_table);
    if (surface->is_up_to_date || upload_rendition_surface(*surface, image))
        return surface;
    drop_bitmap_texture(*surface);
    return nullptr;
}

} // namespace

const back_end rendition_back_end = {
    .kind = rendition_device,
    .pixel_format = pixel_format_rendition,
    .get_abilities = get_rendition_abilities,
    .start = start_rendition_renderer,
    .stop = stop_rendition_renderer,
    .prepare_texture = cache_rendition_bitmap,
    .release_slot = [](int16_t slot) { abandon_hardware_texture_block(*board.surface_cache, slot); },
    .world_style = {.is_filtered = true},
    .get_alpha = get_plain_alpha,
    .cuts_polygons = true,
    .writes_bars = true,
};

bool probe_rendition_device() { return platform::open_gpu(); }

screen_device describe_rendition_device(uint32_t surface_memory)
{
    screen_device device{.kind = rendition_device, .name = "Rendition", .device_word = surface_memory};
    for (int16_t size = number_of_screen_sizes - 1; size >= 0; --size)
        device.modes[device.mode_count++] = get_screen_mode_of_size(size);
    return device;
}

} // namespace vask
