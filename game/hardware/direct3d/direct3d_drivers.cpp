#include "hardware/direct3d/direct3d.h"

#include "cseries/codes.h"
#include "cseries/errors.h"

#include <cstdio>

namespace vask {

namespace {

std::vector<d3d_driver> usable_drivers; // by the devices' own word

void add_modes(screen_device &device, const d3d_driver &driver)
{
    for (const screen_mode &mode : driver.modes)
        if (mode.bits_per_pixel == 16 && screen_size_is_supported(mode.width, mode.height) &&
            device.mode_count < maximum_screen_modes)
            device.modes[device.mode_count++] = mode;
}

bool probe_d3d_driver(const d3d_driver &driver, const screen_device &device)
{
    const auto check = [&](bool is_there, const char *lack) {
        if (!is_there)
            log_message(nullptr, NONE, "\t%s %s", device.name, lack);
        return is_there;
    };
    if (!check(driver.has_3d, "doesn't appear to support 3D"))
        return false;
    if (device.mode_count == 0) {
        log_message(nullptr, NONE, "\tCouldn't find any valid display modes for %s", device.name);
        return false;
    }
    if (!check(driver.has_hardware_3d, "doesn't appear to have hardware 3D support") ||
        !check(driver.has_video_memory_textures, "doesn't support textures in video memory!"))
        return false;
    check(driver.has_fog_tables, "doesn't support fog tables, so 3D fog will be disable for it.");
    check(driver.has_shaded_fog, "doesn't support Gouraud-shaded fog,so 3D fog will be disable for it.");
    check(driver.has_mipmaps, "doesn't support mipmapping.");
    check(driver.has_4444, "does not support 4444 textures!");
    return check(driver.has_565 || driver.has_555, "does not support 565 or 555 textures!") && driver.has_4444 &&
        check(driver.has_triangles, "does not support triangles!") &&
        check(driver.has_perspective_correction, "does not support perspective correct textures!");
}

} // namespace

void enumerate_d3d_devices(std::span<const d3d_driver> drivers)
{
    usable_drivers.clear();
    for (const d3d_driver &driver : drivers) {
        screen_device device{.kind = direct3d_device, .device_word = static_cast<uint32_t>(usable_drivers.size())};
        snprintf(device.name, sizeof device.name, "Direct3D (%.54s)", driver.name.c_str());
        add_modes(device, driver);
        if (!probe_d3d_driver(driver, device))
            continue;
        usable_drivers.push_back(driver);
        add_screen_device(device);
    }
}

// Behind its name a card tells of its driver's versions, in parentheses: more than a list has room for.
d3d_driver describe_graphics_card()
{
    const std::string &name = platform::describe_gpu().name;
    d3d_driver driver = {.name = name.substr(0, name.find(" ("))};
    for (int16_t size = number_of_screen_sizes - 1; size >= 0; --size)
        driver.modes.push_back(get_screen_mode_of_size(size));
    return driver;
}

void scan_direct3d_devices()
{
    if (platform::open_gpu())
        enumerate_d3d_devices({{describe_graphics_card()}});
}

const d3d_driver &get_d3d_driver(const screen_device &device) { return usable_drivers[device.device_word]; }

} // namespace vask
