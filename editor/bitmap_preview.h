// A control that shows an 8-bit picture through a colour table, tinted.
//
//     std::shared_ptr<CBitmapPreview> preview = std::make_shared<CBitmapPreview>();   // in the dialog
//     field("", preview)                                                              // in its table
#pragma once

#include "editor/form.h"
#include "images/colors.h"
#include "images/rectangles.h"

#include <span>

namespace vask::editor {

// 0xRRGGBB. An amount of 0 gives the plain colour, 256 the tint at the colour's brightness.
uint32_t blend_with_tint(const rgb_color &color, const rgb_color &tint, int32_t amount);

class CBitmapPreview : public control {
public:
    CBitmapPreview() { placed = shape::area; }
    QWidget *make_widget() override;

    // Rows of size.x pixels; colour 0 shows the background. Without pixels nothing is shown.
    void SetImage(
        point2d size, std::span<const uint8_t> pixels, const color_table &colors, const rgb_color &tint, int16_t tint_amount);

private:
    struct picture;
    picture *widget = nullptr;
};

} // namespace vask::editor
