// OpenGL without a screen, for the tests that draw on hardware. All others see no hardware device.
#pragma once

#include "hardware/screen.h"

#include <cstdlib>
#include <gtest/gtest.h>

inline void offer_graphics_card()
{
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("LIBGL_ALWAYS_SOFTWARE", "true", 1); // the same pictures on every machine
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
}

// The last device of that kind. It is used from the next switch of the screen on.
inline void choose_screen(uint16_t kind, int16_t width, uint32_t flags = 0, uint16_t gamma = vask::normal_gamma)
{
    using namespace vask;
    for (int16_t device = get_screen_device_count() - 1; device >= 0; --device)
        for (int16_t mode = 0; mode < get_screen_device(device)->mode_count; ++mode)
            if (get_screen_device(device)->kind == kind && get_screen_device(device)->modes[mode].width == width) {
                save_screen_settings(
                    {flags | screen_high_resolution, static_cast<uint16_t>(device), static_cast<uint16_t>(mode), gamma});
                return;
            }
    FAIL() << "no device of kind " << kind << " is " << width << " pixels wide";
}

inline const auto each_back_end = testing::Values(vask::glide_device, vask::direct3d_device, vask::rendition_device);

inline std::string name_back_end(const testing::TestParamInfo<vask::graphics_device_type> &info)
{
    return info.param == vask::glide_device ? "3dfx" : info.param == vask::direct3d_device ? "direct3d" : "rendition";
}
