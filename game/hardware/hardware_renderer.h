// The one door to the hardware back ends: 3dfx, Direct3D and Rendition.
//
// A back end runs from a map's start to its end, and the frame is the graphics card's meanwhile. At all
// other times, and with the software device, these do nothing. For 2D see images/hardware_drawing.h.
//
// Today's programs don't call prepare_hardware_texture and get_hardware_format_cache.
#pragma once

#include "hardware/bars.h"
#include "images/bitmaps.h"
#include "render/frame_on_hardware.h"

namespace vask {

struct cache;
struct screen_device;

bool hardware_device_supports_fog(const screen_device &device);
bool hardware_device_supports_gamma(const screen_device &device);

bool start_hardware_renderer();                  // for a map, on the current screen. False: reported
void initialize_hardware_renderer_for_new_map(); // once its mesh is there
void stop_hardware_renderer();
bool hardware_renderer_is_running();
void pause_hardware_display(bool is_paused); // while another program or a message box is in front

void prepare_hardware_texture(const bitmap &image); // ahead of its first use, where textures need no shading table
cache *get_hardware_format_cache(uint16_t kind);    // null unless that back end runs; Rendition keeps its own to itself

// A frame.
void begin_hardware_scene();
void end_hardware_scene();
void present_hardware_frame(); // into the frame in main memory, as bright as the player wants it

// True: it was written into the frame. Else it is drawn with each view from now on.
bool upload_bar_image(interface_bar bar, const bitmap &image);
void forget_bar_images(); // they were drawn over: the next view asks for them again

// Parts of the frame, cut to the screen. One at a time; null when no back end runs.
bitmap *get_hardware_screen_bitmap(const rectangle &r); // without pixels: drawing on it goes to the card
void release_hardware_screen_bitmap(bitmap *part);
bitmap *lock_hardware_frame_buffer(const rectangle &r); // a copy of its pixels, which unlocking writes back
void unlock_hardware_frame_buffer();
void read_hardware_frame_buffer(const rectangle &r, bitmap &destination); // of 16 bits

// What the last scene has cost.
struct hardware_counts {
    uint32_t batches;
    uint32_t tile_fills; // of the ground; each is an upload too
    uint32_t bar_uploads;
    uint32_t other_uploads; // bitmaps and glyphs
    uint32_t conversions;   // of a bitmap's pixels to texels
};
const hardware_counts &get_hardware_counts();

} // namespace vask
