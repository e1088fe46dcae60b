// What window, display and input share: the window as SDL knows it. The engine never includes this.
#pragma once

#include <cstdint>

struct SDL_KeyboardEvent;
struct SDL_Rect;
struct SDL_Renderer;

namespace platform {

SDL_Renderer *get_window_renderer(); // null without a window
void forget_window_texture();        // before its renderer goes
void show_drawn_frame();             // with the renderer's OpenGL context current, as drawing leaves it

// Where the image lies in the window, in its coordinates: black bars may lie beside it.
SDL_Rect get_image_area();

// From the window's coordinates to pixels of the image shown in it. False: it lies beside the image, and this is the
// nearest pixel.
bool convert_window_position(int32_t x, int32_t y, int16_t &image_x, int16_t &image_y);
// And back: false when nothing is shown.
bool convert_image_position(int16_t image_x, int16_t image_y, int32_t &x, int32_t &y);

void move_system_pointer(int32_t x, int32_t y); // in the window's coordinates

void take_text(const char *text, uint32_t time, const SDL_KeyboardEvent &key); // UTF-8; the key came last, if any did

} // namespace platform
