#include "starter_game/screens/letters.h"

#include "images/fonts.h"
#include "images/interface_definition.h"
#include "starter_game/art/art.h"

#include <algorithm>
#include <sstream>
#include <string>

namespace starter_game {

using namespace vask;

const tag interface_art = "face"_tag;

namespace {

// A font's name, ascent, descent and number of glyphs; for each glyph its code, advance, width, height
// and origin, and its rows with the ink of each pixel, '.' to 'f'. tools/draw_letters makes it.
constexpr char letters[] =
#include "starter_game/screens/letters.inc"
    ;

constexpr struct {
    const char *name;
    tag code;
    interface_font slot;
} faces[] = {
    {"dialogs", "dial"_tag, system_font},
    {"overlay", "over"_tag, high_resolution_font},
    {"small", "smal"_tag, low_resolution_font},
    {"titles", "titl"_tag, narration_header_font},
    {"texts", "text"_tag, narration_body_font},
};

font_glyph read_glyph(std::istream &source)
{
    font_glyph glyph{};
    source >> glyph.code >> glyph.advance >> glyph.width >> glyph.height >> glyph.origin_x >> glyph.origin_y;
    std::string row;
    for (int32_t y = 0; y < glyph.height; ++y) {
        source >> row;
        for (char ink : row)
            glyph.pixels.push_back(static_cast<uint8_t>(255 - 17 * (ink == '.' ? 0 : ink <= '9' ? ink - '0' : ink - 'a' + 10)));
    }
    return glyph;
}

font_source with_caret(font_source font) // of the line for names and chat
{
    constexpr uint16_t caret = 255;
    font_glyph &glyph = *std::ranges::find(font.glyphs, caret, &font_glyph::code);
    glyph = *std::ranges::find(font.glyphs, '|', &font_glyph::code);
    glyph.code = caret;
    return font;
}

} // namespace

font_source get_letters(const char *face)
{
    std::istringstream source(letters);
    for (;;) {
        font_source font{};
        std::string name;
        int32_t count = 0;
        if (!(source >> name >> font.ascent >> font.descent >> count))
            return {};
        for (int32_t i = 0; i < count; ++i)
            font.glyphs.push_back(read_glyph(source));
        if (name == face)
            return font;
    }
}

bool write_fonts()
{
    interface_definition interface;
    interface.collection = interface_art;
    for (const auto &face : faces) {
        if (!write_tag("font"_tag, face.code, face.name, 1, encode_font(with_caret(get_letters(face.name)))))
            return false;
        interface.fonts[face.slot] = face.code;
    }
    // Its record is turned by hand: nothing but codes.
    std::vector<uint8_t> data(sizeof(interface));
    write_big_endian_32(&data[0], interface.collection);
    for (size_t i = 0; i < number_of_interface_fonts; ++i)
        write_big_endian_32(&data[4 + 4 * i], interface.fonts[i]);
    return write_tag("inte"_tag, "stin"_tag, "interface", 1, data);
}

} // namespace starter_game
