// The list engine: scrolling rows of any bytes, of which one can be selected.
//
// It keeps copies of its rows, in the order they came or sorted, and draws those in view through a
// procedure of its owner. Row numbers are not kept: sorting and the row limit move rows.
//
// Today's programs don't call list_find_row.
#pragma once

#include "images/bitmaps.h"
#include "images/rectangles.h"

#include <cstdint>
#include <vector>

namespace vask {

enum list_options : uint16_t {
    list_needs_scroll_bar = 1, // kept by the engine
    list_takes_the_focus = 2,
    list_is_bottom_aligned = 4, // rows that don't fill the view
    list_keeps_selection = 8,   // on a click that hits no selectable row
    list_scrolls_to_new_rows = 16,
    list_has_dark_background = 32,
    list_has_scroll_bar_background = 64,
    list_click_deselects = 128, // a selected row
    list_has_focus_frame = 256,
    list_modified_selection = 512, // set: the last row was selected with a modifier key
    list_every_row_is_selectable = 1024,
    list_has_row_heights = 2048, // each row its own
    list_ignores_row_clicks = 4096,
    list_is_not_redrawn_for_rows = 8192, // when one is replaced
};

enum list_row_state : uint16_t {
    row_is_selected = 1,
    row_is_selectable = 2, // not while the list is disabled
    row_is_wrapped = 4,    // the list has row heights
};

using list_draw_procedure = void (*)(bitmap &destination, const rectangle &row, const rectangle &clip, const void *data,
    uint16_t size, int16_t font, uint16_t state);
using list_compare_procedure = int32_t (*)(const void *a, uint16_t a_size, const void *b, uint16_t b_size); // < 1: a first
using list_match_procedure = bool (*)(const void *row, const void *data, uint16_t row_size, uint16_t size);

struct list_row {
    std::vector<uint8_t> data;
    int16_t height = 0;
    int32_t top = 0;
    uint8_t state = 0; // row_is_selected, row_is_selectable
};

enum list_part : int16_t {
    no_list_part = -1,
    list_up_arrow,
    list_down_arrow,
    list_thumb,
    list_page_up,
    list_page_down,
    list_deselected_row, // by the click that is held
    list_selected_row,
};

constexpr int32_t usual_row_limit = 100, most_rows = INT16_MAX;

struct list_engine {
    rectangle bounds;
    uint16_t options;
    int16_t font;
    int16_t row_height;
    int32_t maximum_rows = usual_row_limit; // the oldest go
    std::vector<list_row> rows;
    int32_t scroll_position = 0; // pixels
    int16_t last_clicked_row = -1;
    list_part tracked_part = no_list_part;
    uint16_t double_click_item = 0xFFFF;
    int16_t row_inset = 1, vertical_margin = 2;
    int16_t scroll_step = 4;
    int16_t page_divisor = 4;
    int32_t text_offset = 0; // in a row's data: what typed letters look for
    list_draw_procedure draw_row = nullptr;
    list_compare_procedure compare = nullptr;
};

list_engine new_list_engine(const rectangle &bounds, uint16_t options);

int32_t list_get_row_count(const list_engine &list);
int32_t list_get_row_width(const list_engine &list);
int16_t list_add_row(list_engine &list, const void *data, int32_t size, int16_t row_height, bool selectable);
void list_remove_rows(list_engine &list, int32_t first_row, int32_t count);
const list_row *list_get_row(const list_engine &list, int32_t row);                // null when there is none
void list_set_row(list_engine &list, int32_t row, const void *data, int32_t size); // as many bytes as the row has
int32_t list_find_row(const list_engine &list, const void *data, int32_t size, list_match_procedure match); // NONE
void list_set_row_height(list_engine &list, int16_t height);
void list_sort(list_engine &list);

void list_set_row_selectable(list_engine &list, int32_t row, bool selectable);
bool list_row_is_selectable(const list_engine &list, int32_t row);
bool list_row_can_be_selected(const list_engine &list, int32_t row); // or every row can
bool list_select_row(list_engine &list, int32_t row, bool select);   // false: it can't be
void list_deselect_all(list_engine &list);
int32_t list_next_selected_row(const list_engine &list, int32_t first_row); // NONE

void list_set_scroll_position(list_engine &list, int32_t position);
void list_scroll_by_part(list_engine &list, list_part part);
void list_scroll_row_into_view(list_engine &list, int32_t row);

void draw_list(const list_engine &list, bitmap &destination, bool is_enabled);

enum list_click_modifiers : uint16_t {
    click_with_command_key = 1,
    click_with_option_key = 2,
    click_with_control_key = 4,
    click_with_shift_key = 8,
};
// For each sample while the button is held. True: a row was clicked twice.
bool list_track_click(list_engine &list, const point2d &point, uint16_t modifiers, bool is_double_click);
void list_end_tracking(list_engine &list);

} // namespace vask
