// The pixels of the graphics card's frame, and their way to the screen.

#include "hardware/back_end.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace vask {

namespace {

struct {
    bitmap handed_out, locked;
    std::vector<uint16_t> locked_pixels;
} frame;

bitmap describe_part(const rectangle &r, int16_t pixel_format)
{
    return get_bitmap_part(
        {.width = screen.width, .height = screen.height, .pixel_format = pixel_format, .bits_per_pixel = 16, .pixel_shift = 1},
        r);
}

// What each value of a component becomes, in its place in the pixel.
template <size_t values> std::array<uint16_t, values> build_gamma_ramp(const back_end &device, int shift)
{
    std::array<uint16_t, values> ramp;
    for (size_t i = 0; i < values; ++i) {
        const double shown =
            device.apply_gamma(static_cast<double>(i) / (values - 1), static_cast<double>(screen.gamma) / normal_gamma);
        ramp[i] = static_cast<uint16_t>(std::lround(std::min(shown, 1.0) * (values - 1)) << shift);
    }
    return ramp;
}

void apply_gamma(const back_end &device, const platform::surface &shown)
{
    const auto red = build_gamma_ramp<32>(device, 11), blue = build_gamma_ramp<32>(device, 0);
    const auto green = build_gamma_ramp<64>(device, 5);
    for (uint16_t &pixel : std::span(shown.pixels, static_cast<size_t>(shown.bytes_per_row / 2 * shown.height)))
        pixel = red[pixel >> 11] | green[pixel >> 5 & 63] | blue[pixel & 31];
}

} // namespace

platform::area get_screen_area(const bitmap &part)
{
    return {part.screen_left, part.screen_top, part.screen_left + part.width, part.screen_top + part.height};
}

bitmap *get_hardware_screen_bitmap(const rectangle &r)
{
    const back_end *device = get_running_back_end();
    if (!device)
        return nullptr;
    frame.handed_out = describe_part(r, device->pixel_format);
    return &frame.handed_out;
}

void release_hardware_screen_bitmap(bitmap *) {} // what was drawn on it is with the card already

bitmap *lock_hardware_frame_buffer(const rectangle &r)
{
    if (!hardware_renderer_is_running())
        return nullptr;
    frame.locked_pixels.resize(static_cast<size_t>(screen.width * screen.height));
    frame.locked = describe_part(r, pixel_format_565);
    frame.locked.bytes_per_row = screen.width * 2;
    frame.locked.pixels = reinterpret_cast<uint8_t *>(frame.locked_pixels.data());
    read_hardware_frame_buffer(r, frame.locked);
    return &frame.locked;
}

void unlock_hardware_frame_buffer()
{
    if (hardware_renderer_is_running() && frame.locked.pixels)
        platform::write_gpu_pixels(get_screen_area(frame.locked), frame.locked_pixels.data(), frame.locked.bytes_per_row);
    frame.locked = {};
}

void read_hardware_frame_buffer(const rectangle &r, bitmap &destination)
{
    if (!hardware_renderer_is_running() || !destination.pixels || destination.bits_per_pixel != 16)
        return;
    const bitmap part = get_bitmap_part(describe_part(r, pixel_format_565), get_bitmap_bounds(destination));
    platform::read_gpu_pixels(
        get_screen_area(part), reinterpret_cast<uint16_t *>(destination.pixels), destination.bytes_per_row);
    destination.pixel_format = pixel_format_565;
}

void present_hardware_frame()
{
    const back_end *device = get_running_back_end();
    const platform::surface shown = platform::get_frame();
    if (!device || !shown.pixels)
        return;
    platform::read_gpu_pixels({0, 0, shown.width, shown.height}, shown.pixels, shown.bytes_per_row);
    if (screen.gamma != normal_gamma && hardware_device_supports_gamma(*get_screen_device(screen.device)))
        apply_gamma(*device, shown);
}

} // namespace vask
