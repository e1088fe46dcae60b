#include "hardware/hardware_renderer.h"

#include "hardware/back_end.h"
#include "hardware/bitmap_textures.h"
#include "hardware/direct3d/direct3d.h"
#include "hardware/glide/glide.h"
#include "hardware/interface_tiles.h"
#include "hardware/rendition/rendition.h"
#include "images/hardware_drawing.h"
#include "images/shading_tables.h"
#include "platform/window.h"
#include "simulation/world/mesh_file.h"

#include <cmath>

namespace vask {

namespace {

constexpr const back_end *back_ends[] = {&glide_back_end, &direct3d_back_end, &rendition_back_end};

struct {
    const back_end *running;
    hardware_counts counts;
    uint32_t batches_before_scene;
} hardware;

const back_end *find_back_end(const screen_device *device)
{
    for (const back_end *it : back_ends)
        if (device && it->kind == device->kind)
            return it;
    return nullptr;
}

device_abilities get_abilities(const screen_device *device)
{
    const back_end *found = find_back_end(device);
    return found ? found->get_abilities(*device)
                 : device_abilities{.shows_system_cursor = true, .shading_format = pixel_format_565};
}

device_abilities get_current_abilities() { return get_abilities(get_screen_device(screen.device)); }

} // namespace

bool hardware_device_supports_fog(const screen_device &device) { return get_abilities(&device).has_fog; }
bool hardware_device_supports_gamma(const screen_device &device) { return get_abilities(&device).has_gamma; }
bool device_needs_square_textures() { return get_current_abilities().needs_square_textures; }
bool device_shows_system_cursor() { return !hardware.running || get_current_abilities().shows_system_cursor; }
int16_t get_hardware_shading_pixel_format() { return get_current_abilities().shading_format; }

bool start_hardware_renderer()
{
    stop_hardware_renderer();
    const screen_device *device = get_screen_device(screen.device);
    hardware.running = find_back_end(device);
    if (!hardware.running)
        return true;
    if (!hardware.running->start(*device) || !initialize_bitmap_textures()) {
        stop_hardware_renderer();
        return false;
    }
    platform::show_pointer(device_shows_system_cursor());
    return true;
}

void initialize_hardware_renderer_for_new_map()
{
    if (!hardware.running)
        return;
    screen_settings settings;
    load_screen_settings(settings);
    const mesh_header &map = *get_mesh_header();
    const bool has_fog =
        settings.flags & screen_fog && get_current_abilities().has_fog && std::isfinite(map.fog_density) && map.fog_density > 0;
    platform::set_gpu_fog(encode_pixel(map.fog_color, pixel_format_8888), has_fog ? map.fog_density : 0);
}

// Collections, fonts and dialogs are gone by now.
void stop_hardware_renderer()
{
    if (!hardware.running)
        return;
    dispose_bitmap_textures();
    dispose_interface_tiles();
    hardware.running->stop();
    hardware.running = nullptr;
    platform::close_gpu_frame();
    platform::show_pointer(true);
}

bool hardware_renderer_is_running() { return hardware.running; }
const back_end *get_running_back_end() { return hardware.running; }

void pause_hardware_display(bool is_paused)
{
    if (hardware.running && hardware.running->pause)
        hardware.running->pause(is_paused);
}

void prepare_hardware_texture(const bitmap &image)
{
    if (hardware.running && hardware.running->load_texture)
        hardware.running->load_texture(image);
}

void begin_hardware_scene()
{
    hardware.counts = {};
    hardware.batches_before_scene = platform::count_gpu_batches();
}

void end_hardware_scene()
{
    platform::draw_gathered_polygons();
    hardware.counts.batches = platform::count_gpu_batches() - hardware.batches_before_scene;
}

hardware_counts &count_hardware_work() { return hardware.counts; }
const hardware_counts &get_hardware_counts() { return hardware.counts; }

} // namespace vask
