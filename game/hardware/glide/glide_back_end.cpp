#include "hardware/glide/glide.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "hardware/bitmap_textures.h"
#include "hardware/interface_tiles.h"
#include "images/hardware_drawing.h"
#include "platform/window.h"

#include <cmath>

namespace vask {

namespace {

using platform::gpu_format;

constexpr int16_t ground_tile_count = 32, texture_slot_count = 3000;
constexpr int16_t texture_alignment = 4, texture_boundary = 21; // log2

std::unique_ptr<hardware_texture_cache> texture_memory;

device_abilities get_3dfx_abilities(const screen_device &device)
{
    const bool is_rush = get_voodoo_board(device).type == voodoo_rush;
    return {.has_fog = true, .has_gamma = !is_rush, .shows_system_cursor = is_rush, .shading_format = pixel_format_8888};
}

// The end of the interface's tiles in the first texture unit.
uint32_t open_glide_window()
{
    const uint32_t tiles_end = initialize_interface_tiles({ground_tile_count, gpu_format::rgb_565, gpu_format::alpha, true});
    if (!tiles_end) {
        log_message(nullptr, NONE, "Failed to open Glide window!  Quitting...");
        exit_program(1);
    }
    return tiles_end;
}

// Bitmaps get the second texture unit, or what is left of the only one.
void initialize_3dfx_texture_caches(const voodoo_board &board, uint32_t tiles_end)
{
    texture_memory = new_bitmap_texture_ring(board.texture_unit_count > 1 ? 0 : tiles_end, board.texture_memory,
        texture_slot_count, texture_alignment, texture_boundary);
}

bool start_3dfx_renderer(const screen_device &device)
{
    initialize_3dfx_texture_caches(get_voodoo_board(device), open_glide_window());
    return true;
}

void stop_3dfx_renderer() { texture_memory.reset(); }

// No frame draws the game's cursor meanwhile.
void pause_3dfx_display(bool is_paused) { platform::show_pointer(is_paused || device_shows_system_cursor()); }

bool download_texture(bitmap_texture &texture, const bitmap &source, texel_kind kind)
{
    const auto size = static_cast<uint32_t>(int64_t{texture.width} * texture.height * get_texel_bytes(texture.format));
    if (texture.slot == NONE && allocate_hardware_texture_block(*texture_memory, size, &texture) == NONE)
        return false;
    const uint8_t *texels = get_converted_texels(*texture.owner, source, kind, texture.width, texture.height).texels;
    return texels && upload_bitmap_texture(texture, texels);
}

const bitmap_texture *prepare_3dfx_texture(const bitmap &image)
{
    cached_bitmap *cached = get_cached_bitmap(image);
    if (!cached)
        return nullptr;
    if (cached->textures.empty() || !cached->textures.front().is_up_to_date) {
        const bitmap source = get_texture_source(image);
        const texel_kind kind = get_texel_kind(source);
        if (cached->textures.empty())
            add_bitmap_texture(*cached, kind == index_texels ? gpu_format::index : gpu_format::alpha_index,
                source.texture_width, source.texture_height);
        if (!download_texture(cached->textures.front(), source, kind))
            return nullptr;
    }
    return &cached->textures.front();
}

const bitmap_texture *prepare_texture_and_palette(const bitmap &image, const void *palette, bool)
{
    const bitmap_texture *texture = prepare_3dfx_texture(image);
    if (texture)
        platform::set_gpu_palette(static_cast<const uint32_t *>(palette));
    return texture;
}

} // namespace

const back_end glide_back_end = {
    .kind = glide_device,
    .pixel_format = pixel_format_3dfx,
    .get_abilities = get_3dfx_abilities,
    .start = start_3dfx_renderer,
    .stop = stop_3dfx_renderer,
    .pause = pause_3dfx_display,
    .prepare_texture = prepare_texture_and_palette,
    .load_texture = prepare_3dfx_texture,
    .release_slot = [](int16_t slot) { abandon_hardware_texture_block(*texture_memory, slot); },
    .world_style = {.is_filtered = true, .is_fogged = true, .is_dithered = true},
    .flat_style = {.is_dithered = true},
    .get_alpha = get_plain_alpha,
    .apply_gamma = [](double brightness, double gamma) { return std::pow(brightness, 1 / gamma); },
    .spares_items_dithering = true,
};

} // namespace vask
