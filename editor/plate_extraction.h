// Cutting the separate pictures ("shapes") out of one large drawing, a plate.
//
// The first three pixels of row 0 give the colours of the background, of borders and of transparent
// pixels. Whole rows of the border colour part the plate into bands; within a band, a column with a
// border pixel ends a shape.
#pragma once

#include "images/collection_writer.h"

namespace vask::editor {

enum extraction_flags : uint16_t {
    plate_has_colors = 0x1, // else it has shadows
    shapes_are_undrawn = 0x2,
};

enum extraction_error {
    no_extraction_error,
    wrong_transparency_plate_size,
    wrong_light_plate_size,
    background_is_border,
    transparent_is_border,
};

struct extraction_job {
    uint16_t flags = 0;
    const bitmap *plate = nullptr;                                      // all plain, of 8 bits
    const bitmap *transparency_plate = nullptr, *light_plate = nullptr; // may be missing
    int32_t shape_limit = 0, byte_limit = 0;

    // What comes of it.
    std::vector<stored_reference> references; // one a shape, in memory order
    std::vector<uint8_t> data;                // their bitmaps, as a collection stores them
    uint8_t background = 0, border = 0, transparent = 0;
    extraction_error error = no_extraction_error;
    bool warned = false; // the report has a line with a bullet
    std::string report;  // in the game's characters
};

void extract_shapes(extraction_job &job);

} // namespace vask::editor
