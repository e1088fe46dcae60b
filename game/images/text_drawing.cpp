// Measuring, breaking and drawing text.

#include "images/fonts.h"
#include "images/hardware_drawing.h"
#include "images/pixel_blending.h"

#include "cseries/text.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr uint16_t carriage_return = 13;

// True when the character is a style code, which is then in force.
bool apply_style_code(uint16_t character, int16_t &style)
{
    if (character >> 8 != '|')
        return false;
    switch (lowercase_character(static_cast<char>(character))) {
    case 'b': style = bold_text; break;
    case 'i': style = italic_text; break;
    case 'p': style = plain_text; break;
    }
    return true;
}

// A style code takes no room, and is then in force.
int32_t measure_character(int16_t font, int16_t &style, uint16_t character)
{
    const font_character *glyph = apply_style_code(character, style) ? nullptr : get_font_character(font, style, character);
    return glyph ? glyph->advance : 0;
}

enum break_class { text_ends, line_ends, line_may_break, line_may_not_break };

// Reads a text character by character and says after which a line may end.
struct text_scanner {
    const char *position;
    int16_t style;
    uint16_t character = 0;

    break_class next()
    {
        do
            character = get_next_character(position);
        while (apply_style_code(character, style));
        if (!character)
            return text_ends;
        if (character == carriage_return)
            return line_ends;
        bool may_break = character < 256 ? character_in_list(character, get_language_text(break_characters))
                                         : !character_in_list(character, get_language_text(no_break_characters));
        if (!may_break)
            return line_may_not_break;
        const char *following = position;
        return character_in_list(get_next_character(following), get_language_text(no_line_start_characters))
            ? line_may_not_break
            : line_may_break;
    }
};

struct text_line {
    const char *end;
    int16_t style; // in force at the end
    int32_t width;
    bool is_last;
};

// Finds where the line from the start ends.
text_line scan_line(int16_t font, int16_t style, const char *start, int32_t left, int32_t right, bool wraps)
{
    text_scanner scanner = {start, style};
    text_line break_point = {nullptr, style, 0, false};
    break_class previous = line_may_not_break;
    int32_t width = 0;
    for (;;) {
        text_line here = {scanner.position, scanner.style, width, false};
        break_class kind = scanner.next();
        if (kind == text_ends || kind == line_ends)
            return {scanner.position, scanner.style, width, kind == text_ends};
        if (previous == line_may_break && kind != line_may_break)
            break_point = here;
        previous = kind;
        const font_character *glyph = get_font_character(font, scanner.style, scanner.character);
        if (!glyph)
            continue;
        if (glyph->width + left + width < right)
            width += glyph->advance;
        else if (wraps)
            return break_point.end ? break_point : text_line{scanner.position, scanner.style, width, *scanner.position == 0};
    }
}

// Cuts the text until it fits with an ellipsis. Null when it is too long for that or nothing is left.
const char *truncate_text(char (&buffer)[256], int16_t font, int16_t style, const char *text, int32_t maximum_width)
{
    const char *ellipsis = get_language_text(ellipsis_text);
    size_t length = std::strlen(text), ellipsis_length = std::strlen(ellipsis);
    if (length + ellipsis_length >= sizeof buffer)
        return nullptr;
    std::memcpy(buffer, text, length + 1);
    const char *end = buffer + length;
    while (end > buffer && get_text_width(font, style, buffer) >= maximum_width) {
        // What stands before the end is still the text's own.
        get_previous_character(buffer, end);
        for (const char *before = end; before > buffer; end = before)
            if (!character_in_list(get_previous_character(buffer, before), get_language_text(characters_before_ellipsis)))
                break;
        std::memcpy(buffer + (end - buffer), ellipsis, ellipsis_length + 1);
    }
    return end > buffer ? buffer : nullptr;
}

int32_t count_lines(int16_t font, int16_t style, const char *text, int32_t left, int32_t right, bool wraps)
{
    int32_t count = 0;
    text_line line = {text, style, 0, false};
    do {
        line = scan_line(font, line.style, line.end, left, right, wraps);
        ++count;
    } while (!line.is_last && *line.end); // a return at the end opens no line
    return count;
}

// Glyphs.

struct glyph_area {
    int32_t left, top;                              // on the bitmap
    int32_t first_column, first_row, width, height; // of the glyph
};

bool clip_glyph(const font_character &glyph, int32_t left, int32_t top, const rectangle &clip, glyph_area &area)
{
    area.first_column = std::max(clip.left - left, 0);
    area.first_row = std::max(clip.top - top, 0);
    area.width = std::min<int32_t>(clip.right - left, glyph.width) - area.first_column;
    area.height = std::min<int32_t>(clip.bottom - top, glyph.height) - area.first_row;
    area.left = left + area.first_column;
    area.top = top + area.first_row;
    return area.width > 0 && area.height > 0;
}

struct ink {
    uint32_t pixel;
    uint16_t transparency;
    const uint8_t *levels[16]; // of the transparency table, by the high bits of a glyph's value

    ink(const bitmap &destination, const rgb_color &color, uint16_t amount)
        : pixel(encode_pixel(color, destination.pixel_format)), transparency(amount)
    {
        int32_t level = transparency_level(amount);
        for (int32_t value = 0; value < 16; ++value)
            levels[value] =
                get_transparency_level(plain_transparency, amount ? 15 - ((15 - value) * (15 - level) >> 4) : value);
    }
};

template <int16_t format>
void draw_glyph(bitmap &destination, const font_character &glyph, const glyph_area &area, const ink &color)
{
    using pixel = pixel_of<format>;
    for (int32_t y = 0; y < area.height; ++y) {
        const uint8_t *values = glyph.pixels + (area.first_row + y) * glyph.width + area.first_column;
        pixel *row = reinterpret_cast<pixel *>(get_bitmap_pixel_address(destination, area.left, area.top + y));
        for (int32_t x = 0; x < area.width; ++x) {
            uint8_t value = values[x];
            if (value == 255)
                continue;
            if (value == 0 && color.transparency == 0)
                row[x] = static_cast<pixel>(color.pixel);
            else
                row[x] = blend_pixel<format>(color.levels[value >> 4], row[x], color.pixel);
        }
    }
}

void draw_glyph_coverage(bitmap &destination, const font_character &glyph, const glyph_area &area, const ink &color)
{
    uint32_t opacity = 65535u - (color.transparency >> 8);
    for (int32_t y = 0; y < area.height; ++y) {
        const uint8_t *values = glyph.pixels + (area.first_row + y) * glyph.width + area.first_column;
        uint8_t *row = get_bitmap_pixel_address(destination, area.left, area.top + y);
        for (int32_t x = 0; x < area.width; ++x)
            row[x] = std::min(row[x], static_cast<uint8_t>(255 - (opacity * (255u - values[x]) >> 16)));
    }
}

using glyph_drawer = void (*)(bitmap &, const font_character &, const glyph_area &, const ink &);

glyph_drawer choose_glyph_drawer(const bitmap &destination)
{
    if (destination.flags & bitmap_undrawable_flags || !destination.pixels)
        return nullptr;
    if (destination.bits_per_pixel == 8)
        return draw_glyph_coverage;
    if (destination.bits_per_pixel == 32)
        return draw_glyph<pixel_format_8888>;
    if (destination.pixel_format == pixel_format_555)
        return draw_glyph<pixel_format_555>;
    return destination.pixel_format == pixel_format_565 ? draw_glyph<pixel_format_565> : nullptr;
}

} // namespace

bool character_in_list(uint16_t character, const char *list)
{
    if (!character)
        return false;
    while (uint16_t listed = get_next_character(list))
        if (listed == character)
            return true;
    return false;
}

int16_t get_text_width(int16_t font, int16_t style, const char *text)
{
    int32_t width = 0;
    for (uint16_t character; (character = get_next_character(text)) && character != carriage_return;)
        width += measure_character(font, style, character);
    return static_cast<int16_t>(std::min(width, INT16_MAX));
}

bool find_line_break(int16_t font, int16_t style, const char *text, int16_t maximum_width, int16_t start, int16_t &end)
{
    const char *last_break = nullptr;
    int32_t width = 0;
    // A first word that is too wide stays whole.
    for (const char *next = text + start; next < text + end && (width < maximum_width || !last_break);) {
        const char *const position = next;
        const uint16_t character = get_next_character(next);
        if (!character || character == carriage_return)
            break;
        if (position > text + start && character < 256 && character_in_list(character, get_language_text(break_characters)))
            last_break = position;
        width += measure_character(font, style, character);
    }
    if (width < maximum_width || !last_break)
        return true;
    end = static_cast<int16_t>(last_break - text);
    return false;
}

int16_t measure_wrapped_text(const char *text, int16_t font, int16_t width, uint16_t &height)
{
    const int16_t line_height = get_font_line_height(font);
    const font_metrics metrics = get_font_metrics(font);
    const int32_t lines = count_lines(font, plain_text, text, metrics.margin, width, true);
    // Where it is negative, the room that it saves stays free below the text.
    const int32_t leading = std::max<int32_t>(metrics.leading, 0);
    height = static_cast<uint16_t>(lines * (line_height + leading) - leading);
    return line_height;
}

void draw_text_line(bitmap &destination, point2d &pen, const rectangle &r, const rectangle *clip, int16_t font, int16_t style,
    const rgb_color &color, const char *text, int16_t length, uint16_t transparency)
{
    rectangle area = get_bitmap_bounds(destination);
    if (!intersect_rect(area, r, area) || (clip && !intersect_rect(area, *clip, area)))
        return;
    bool is_hardware = is_hardware_pixel_format(destination.pixel_format);
    glyph_drawer draw = is_hardware ? nullptr : choose_glyph_drawer(destination);
    if (!draw && !is_hardware)
        return;
    ink drawn_color(destination, color, transparency);
    const uint32_t hardware_color = encode_hardware_color(color, transparency);

    int32_t x = pen.x;
    for (const char *end = text + length; text < end;) {
        uint16_t character = get_next_character(text);
        if (!character)
            break;
        if (apply_style_code(character, style))
            continue;
        const font_character *glyph = get_font_character(font, style, character);
        if (!glyph)
            continue;
        glyph_area visible;
        if (clip_glyph(*glyph, x - glyph->origin_x, pen.y - glyph->origin_y, area, visible)) {
            if (is_hardware)
                draw_hardware_character(destination, *glyph, hardware_color, visible.left, visible.top, visible.first_column,
                    visible.first_row, visible.width, visible.height);
            else
                draw(destination, *glyph, visible, drawn_color);
        }
        x += glyph->advance;
    }
    pen.x = static_cast<int16_t>(x);
}

void draw_text(bitmap &destination, point2d *pen, const rectangle &r, const rectangle *clip, int16_t font, int16_t style,
    const rgb_color &color, const char *text, uint32_t flags, uint16_t transparency)
{
    font_metrics metrics = get_font_metrics(font);
    int32_t line_height = metrics.ascent + metrics.descent, spacing = line_height + metrics.leading;
    int32_t width = rect_width(r), height = rect_height(r);
    bool wraps = flags & text_wraps;
    if (is_hardware_pixel_format(destination.pixel_format))
        cache_text_glyphs(text);
    char buffer[256];
    if (!wraps)
        if (const char *truncated = truncate_text(buffer, font, style, text, width - metrics.margin))
            text = truncated;

    int32_t left = r.left + metrics.margin, first_baseline = r.top + metrics.ascent;
    if (flags & text_is_centered_vertically) {
        int32_t more_lines = count_lines(font, style, text, left, r.right, wraps) - 1;
        first_baseline += (height - line_height) / 2 - more_lines * spacing / 2;
    } else if (flags & text_grows_upward) {
        first_baseline = r.bottom - metrics.descent;
        spacing = -spacing;
    }

    point2d offset = pen ? *pen : point2d{0, 0}, position = {0, 0};
    text_line line = {text, style, 0, false};
    for (int32_t i = 0; !line.is_last; ++i) {
        const char *start = line.end;
        int16_t line_style = line.style;
        int32_t x = left + (i == 0 ? offset.x : 0), baseline = first_baseline + i * spacing + offset.y;
        line = scan_line(font, line_style, start, x, r.right, wraps);
        uint32_t alignment = flags & (text_is_centered | text_is_right_aligned);
        if (alignment == text_is_centered)
            x = r.left + (width - line.width) / 2;
        else if (alignment == text_is_right_aligned)
            x = r.left + width - line.width - metrics.margin;

        position = {static_cast<int16_t>(x), static_cast<int16_t>(baseline)};
        if (flags & text_stays_above_bottom && baseline >= r.bottom)
            continue;
        int16_t length = static_cast<int16_t>(std::min<ptrdiff_t>(line.end - start, INT16_MAX));
        if (flags & text_has_shadow) {
            point2d shadow = position;
            offset_point(shadow, 1, 1);
            rectangle moved = r;
            draw_text_line(destination, shadow, offset_rect(moved, 1, 1), clip, font, line_style, black_color, start, length,
                transparency);
        }
        draw_text_line(destination, position, r, clip, font, line_style, color, start, length, transparency);
    }
    if (pen)
        *pen = {static_cast<int16_t>(position.x - left), static_cast<int16_t>(position.y - first_baseline)};
}

} // namespace vask
