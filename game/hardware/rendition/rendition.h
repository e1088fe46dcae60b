// The Rendition back end: textures of the bitmaps' own size with their colours baked in and hard edges;
// no fog, no gamma, no dithering. No scan offers it: whoever wants it adds its device.
#pragma once

#include "hardware/back_end.h"

namespace vask {

extern const back_end rendition_back_end;

bool probe_rendition_device();
screen_device describe_rendition_device(uint32_t surface_memory = 32 << 20); // bytes beside the display's

} // namespace vask
