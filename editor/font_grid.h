// A control that shows every character of a font and lets the user pick one.
#pragma once

#include "editor/form.h"
#include "images/fonts.h"

#include <span>

namespace vask::editor {

struct font_grid_layout {
    double scale = 0; // 0: nothing fits
    int32_t cell_width = 0, cell_height = 0;
    int32_t columns = 0, rows = 0;
};
font_grid_layout lay_out_font_grid(int32_t width, int32_t height, int32_t cell_width, int32_t cell_height, int32_t count);

// The field's on_change hears of each new selection.
class CFontCharGrid : public control {
public:
    CFontCharGrid() { placed = shape::area; }
    QWidget *make_widget() override;

    void SetFont(const font_definition &font, std::span<const font_character> characters); // it keeps copies
    int32_t GetSelection() const;                                                          // NONE: none

private:
    struct grid;
    grid *widget = nullptr;
};

} // namespace vask::editor
