#include "images/font_building.h"

#include "cseries/unicode.h"
#include "platform/font_rasterizer.h"

#include <algorithm>

namespace vask {

namespace {

font_glyph make_glyph(uint16_t code, const platform::rasterized_glyph &drawn)
{
    auto cut = [](int32_t value) { return static_cast<int16_t>(value); };
    font_glyph glyph = {
        code, cut(drawn.advance), cut(drawn.width), cut(drawn.height), cut(-drawn.left), cut(drawn.top), drawn.coverage};
    for (uint8_t &pixel : glyph.pixels)
        pixel = static_cast<uint8_t>(255 - pixel);
    return glyph;
}

} // namespace

bool rasterize_font(const char *path, int32_t pixel_size, bool has_smooth_edges, font_source &font)
{
    platform::font_rasterizer rasterizer(path, pixel_size);
    if (!rasterizer.is_open())
        return false;
    font.ascent = static_cast<int16_t>(rasterizer.get_ascent());
    font.descent = static_cast<int16_t>(rasterizer.get_descent());
    font.leading = static_cast<int16_t>(rasterizer.get_leading());
    font.glyphs.clear();
    platform::rasterized_glyph drawn;
    for (uint16_t code = ' '; code < 256; ++code) {
        char32_t character = get_unicode_character(static_cast<uint8_t>(code));
        if (character && rasterizer.draw(character, has_smooth_edges, drawn))
            font.glyphs.push_back(make_glyph(code, drawn));
    }
    return true;
}

} // namespace vask
