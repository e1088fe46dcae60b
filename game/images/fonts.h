// Text drawn from bitmap fonts.
//
// Glyphs hold inverted coverage: 0 is full ink, 255 none. A "|" and one of the letters b, i and p
// switch to the font's bold or italic companion and back; c, l, r and s are left out of the text
// too. How text breaks and ends, and which bytes make one character, depends on the language: a
// string list says it.
//
// Today's programs don't call get_font_ascent.
#pragma once

#include "cseries/byte_swapping.h"
#include "cseries/characters.h"
#include "cseries/codes.h"
#include "images/bitmaps.h"
#include "images/colors.h"
#include "images/rectangles.h"

#include <cstdint>
#include <vector>

namespace vask {

enum text_style : int16_t {
    plain_text = -1,
    italic_text,
    bold_text,
    condensed_text,
    underlined_text,
    number_of_text_styles,
};

enum text_flags : uint32_t {
    text_is_centered = 0x01,
    text_is_centered_vertically = 0x02,
    text_is_right_aligned = 0x04, // together with centred: left
    text_grows_upward = 0x08,     // from the bottom
    text_wraps = 0x10,            // else a long text ends with an ellipsis
    text_has_shadow = 0x20,
    text_stays_above_bottom = 0x40, // lines below are left out
};

void initialize_bitmap_text();
void initialize_bitmap_text_for_new_map();
void dispose_fonts();

int16_t load_font(tag font); // NONE after a report
int16_t get_font_ascent(int16_t font);
int16_t get_font_line_height(int16_t font);                 // without the leading
void adjust_font_leading(int16_t font, int16_t difference); // of its style fonts too

struct font_metrics {
    int16_t ascent, descent; // pixels above and below the baseline
    int16_t leading;         // between lines
    int16_t margin;          // on both sides of a text
};
font_metrics get_font_metrics(int16_t font);

// The pen, when given, moves the text and is left at its end, both relative to where it would start.
void draw_text(bitmap &destination, point2d *pen, const rectangle &r, const rectangle *clip, int16_t font, int16_t style,
    const rgb_color &color, const char *text, uint32_t flags, uint16_t transparency = 0);

// One line from the pen, which lies on the baseline and moves to the line's end.
void draw_text_line(bitmap &destination, point2d &pen, const rectangle &r, const rectangle *clip, int16_t font, int16_t style,
    const rgb_color &color, const char *text, int16_t length, uint16_t transparency = 0);

int16_t get_text_width(int16_t font, int16_t style, const char *text); // to the first carriage return

// The height of the lines that draw_text makes in a rectangle of that width. Returns the line height.
int16_t measure_wrapped_text(const char *text, int16_t font, int16_t width, uint16_t &height);

// Shortens the line [start, end) to what fits. True when all of it does.
bool find_line_break(int16_t font, int16_t style, const char *text, int16_t maximum_width, int16_t start, int16_t &end);

// How the player's language writes.
enum language_text : int16_t { // strings of the list "in#1"
    character_layout_number,
    ellipsis_text,
    characters_before_ellipsis, // taken away from a text that is cut
    break_characters,           // single-byte ones after which a line may end
    no_break_characters,        // double-byte ones after which it may not
    no_line_start_characters,
    language_code_number,
};
const char *get_language_text(language_text text);
int16_t get_language_code();
bool character_in_list(uint16_t character, const char *list);
const char *get_list_symbol_text();

struct font_character {
    uint16_t code;
    int16_t advance;
    int16_t width, height;
    int16_t origin_x, origin_y; // of the pen on the baseline, from the glyph's top left
    mutable uint16_t cache_slot;
    const uint8_t *pixels; // width x height
};
const font_character *get_font_character(int16_t font, int16_t style, uint16_t code); // null when the font lacks it

// The texture of glyphs that hardware draws text from, 256 x 256, one at a time.
bitmap *create_glyph_cache(int16_t font);
void dispose_glyph_cache();
bitmap *get_changed_glyph_cache_bitmap(); // null when nothing was added since the last call
void get_cached_glyph_position(const font_character &character, int16_t &x, int16_t &y);
void cache_text_glyphs(const char *text);

// Stored fonts.

struct font_definition { // the start of a 'font' tag
    uint32_t flags;
    int16_t ascent, descent, leading;
    int16_t margin; // made when it is loaded
    int32_t character_count;
    int32_t characters_offset, characters_size;
    tag style_fonts[number_of_text_styles];
    uint8_t unused_40[8];
    int16_t style_indexes[number_of_text_styles]; // made when it is loaded
    uint32_t unused_56, unused_60;
};
static_assert(sizeof(font_definition) == 64 && offsetof(font_definition, style_indexes) == 48);

struct character_header { // before the pixels of each character
    uint16_t code;
    int16_t advance;
    int16_t bytes_per_row, height;
    int16_t origin_x, origin_y;
    uint16_t unused_12, unused_14;
};
static_assert(sizeof(character_header) == 16);

extern const int16_t font_codes[];
extern const registered_byte_swap_definition character_byte_order;
size_t get_font_character_size(const character_header &header); // with its pixels

// Lists the records, whose pixels stay in the data; false when one reaches behind it.
bool split_characters(std::span<const uint8_t> data, int32_t count, std::vector<font_character> &characters);

// Making fonts.

struct font_glyph {
    uint16_t code;
    int16_t advance;
    int16_t width, height;
    int16_t origin_x, origin_y;
    std::vector<uint8_t> pixels;
};
struct font_source {
    int16_t ascent, descent, leading;
    tag style_fonts[number_of_text_styles] = {no_tag, no_tag, no_tag, no_tag};
    std::vector<font_glyph> glyphs;
};
std::vector<uint8_t> encode_font(const font_source &font); // a 'font' tag's data

} // namespace vask
