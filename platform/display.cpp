#include "platform/display.h"

#include "platform/display_window.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace platform {

namespace {

struct {
    int32_t width, height;
    std::vector<uint16_t> frame, screen_image;
    SDL_Texture *texture;
    bool has_changed;
} display;

surface describe(std::vector<uint16_t> &image)
{
    return {image.empty() ? nullptr : image.data(), display.width, display.height, display.width * 2};
}

// Where the image lies in the window, in the pixels of the graphics card.
SDL_Rect get_image_place()
{
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(get_window_renderer(), &width, &height);
    SDL_Rect place = {0, 0, width, height};
    if (int64_t(width) * display.height > int64_t(height) * display.width)
        place.w = height * display.width / display.height;
    else
        place.h = width * display.height / display.width;
    place.x = (width - place.w) / 2;
    place.y = (height - place.h) / 2;
    return place;
}

// How many pixels of the graphics card one unit of the window's coordinates has.
double get_pixel_density()
{
    int pixel_width = 0, width = 0;
    SDL_GetRendererOutputSize(get_window_renderer(), &pixel_width, nullptr);
    SDL_GetWindowSize(SDL_RenderGetWindow(get_window_renderer()), &width, nullptr);
    return width > 0 && pixel_width > 0 ? double(pixel_width) / width : 1;
}

SDL_Texture *get_texture()
{
    if (!display.texture)
        display.texture = SDL_CreateTexture(
            get_window_renderer(), SDL_PIXELFORMAT_RGB565, SDL_TEXTUREACCESS_STREAMING, display.width, display.height);
    return display.texture;
}

} // namespace

bool open_display(int32_t width, int32_t height)
{
    close_display();
    if (width <= 0 || height <= 0 || width % 2 != 0)
        return false;
    display.width = width;
    display.height = height;
    display.frame.assign(size_t(width) * height, 0);
    display.screen_image = display.frame;
    display.has_changed = true;
    return true;
}

void close_display()
{
    forget_window_texture();
    display = {};
}

surface get_frame() { return describe(display.frame); }

surface get_screen_image() { return describe(display.screen_image); }

void copy_frame_to_screen(const area &source, const area &destination)
{
    const int32_t width = destination.right - destination.left, height = destination.bottom - destination.top;
    const int32_t source_width = source.right - source.left, source_height = source.bottom - source.top;
    if (width <= 0 || height <= 0 || source_width <= 0 || source_height <= 0 || display.frame.empty())
        return;
    const int32_t first_x = std::max(0, destination.left), end_x = std::min(display.width, destination.right);
    const int32_t first_y = std::max(0, destination.top), end_y = std::min(display.height, destination.bottom);
    for (int32_t y = first_y; y < end_y; ++y) {
        const int32_t source_y = source.top + int32_t(int64_t(y - destination.top) * source_height / height);
        if (source_y < 0 || source_y >= display.height)
            continue;
        const uint16_t *from = &display.frame[size_t(source_y) * display.width];
        uint16_t *to = &display.screen_image[size_t(y) * display.width];
        if (width == source_width) {
            const int32_t shift = source.left - destination.left;
            const int32_t first = std::max(first_x, -shift), end = std::min(end_x, display.width - shift);
            if (first < end)
                memcpy(to + first, from + first + shift, size_t(end - first) * 2);
            continue;
        }
        for (int32_t x = first_x; x < end_x; ++x) {
            const int32_t source_x = source.left + int32_t(int64_t(x - destination.left) * source_width / width);
            if (source_x >= 0 && source_x < display.width)
                to[x] = from[source_x];
        }
    }
    display.has_changed = true;
}

void show_screen()
{
    if (!display.has_changed || display.screen_image.empty())
        return;
    display.has_changed = false;
    SDL_Renderer *const renderer = get_window_renderer();
    SDL_Texture *const texture = renderer ? get_texture() : nullptr;
    if (!texture)
        return;
    const SDL_Rect place = get_image_place();
    const bool has_whole_pixels = place.w % display.width == 0 && place.h % display.height == 0;
    SDL_UpdateTexture(texture, nullptr, display.screen_image.data(), display.width * 2);
    // After the update, which has made the window's own OpenGL context current: older SDL takes the one that it finds.
    SDL_SetTextureScaleMode(texture, has_whole_pixels ? SDL_ScaleModeNearest : SDL_ScaleModeLinear);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
    SDL_RenderClear(renderer);
    SDL_RenderCopy(renderer, texture, nullptr, &place);
    show_drawn_frame();
}

void show_screen_again() { display.has_changed = true; }

void forget_window_texture()
{
    if (display.texture)
        SDL_DestroyTexture(display.texture);
    display.texture = nullptr;
    display.has_changed = true;
}

SDL_Rect get_image_area()
{
    if (display.width == 0)
        return {};
    const SDL_Rect place = get_image_place();
    const double density = get_pixel_density();
    const int left = int(std::ceil(place.x / density)), top = int(std::ceil(place.y / density));
    return {left, top, int((place.x + place.w) / density) - left, int((place.y + place.h) / density) - top};
}

bool convert_window_position(int32_t x, int32_t y, int16_t &image_x, int16_t &image_y)
{
    bool is_in_image = true;
    if (get_window_renderer() && display.width > 0) {
        const SDL_Point position = {x, y};
        const SDL_Rect area = get_image_area();
        is_in_image = SDL_PointInRect(&position, &area);
        const SDL_Rect place = get_image_place();
        const double density = get_pixel_density();
        x = int32_t((x * density - place.x) * display.width / std::max(place.w, 1));
        y = int32_t((y * density - place.y) * display.height / std::max(place.h, 1));
    }
    image_x = int16_t(std::clamp(x, 0, std::max(display.width - 1, 0)));
    image_y = int16_t(std::clamp(y, 0, std::max(display.height - 1, 0)));
    return is_in_image;
}

bool convert_image_position(int16_t image_x, int16_t image_y, int32_t &x, int32_t &y)
{
    if (!get_window_renderer() || display.width == 0)
        return false;
    const SDL_Rect place = get_image_place();
    const double density = get_pixel_density();
    // The middle of the pixel, so that the way back ends in the same one.
    x = int32_t((place.x + (image_x + 0.5) * place.w / display.width) / density);
    y = int32_t((place.y + (image_y + 0.5) * place.h / display.height) / density);
    return true;
}

} // namespace platform
