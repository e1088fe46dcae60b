// Draws the starter game's letters from installed fonts, once: the game is built from the drawn ones,
// so that it is the same on every machine.
//
//     draw_letters NAME=FONT.ttf:PIXELS[:CHARACTERS]... > starter_game/screens/letters.inc
//
// These are DejaVuSerifCondensed-Bold for dialogs (11 pixels), overlay (15) and titles (18), DejaVuSerifCondensed for texts
// (13), DejaVuSansCondensed-Bold for small (7), and DejaVuSerif-Bold for emblem (84, of " IVaks" only).

#include "images/font_building.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

using namespace vask;

namespace {

bool is_needed(uint16_t code, const std::string &characters)
{
    return characters.empty() || characters.find(static_cast<char>(code)) != std::string::npos;
}

void print_glyph(const font_glyph &glyph)
{
    printf("%d %d %d %d %d %d\n", glyph.code, glyph.advance, glyph.width, glyph.height, glyph.origin_x, glyph.origin_y);
    for (int32_t i = 0; i < glyph.width * glyph.height; ++i) {
        const int ink = (255 - glyph.pixels[static_cast<size_t>(i)] + 8) / 17;
        putchar(ink ? "0123456789abcdef"[ink] : '.');
        if ((i + 1) % glyph.width == 0)
            putchar('\n');
    }
}

} // namespace

int main(int argument_count, char **arguments)
{
    printf("R\"letters(");
    for (int i = 1; i < argument_count; ++i) {
        const std::string request = arguments[i];
        const size_t equals = request.find('='), colon = request.find(':');
        font_source font;
        if (equals == std::string::npos || colon == std::string::npos ||
            !rasterize_font(
                request.substr(equals + 1, colon - equals - 1).c_str(), std::atoi(request.c_str() + colon + 1), true, font)) {
            fprintf(stderr, "usage: %s NAME=FONT.ttf:PIXELS[:CHARACTERS]...\n", arguments[0]);
            return 1;
        }
        const size_t last_colon = request.find(':', colon + 1);
        const std::string characters = last_colon == std::string::npos ? "" : request.substr(last_colon + 1);
        const auto count = std::count_if(
            font.glyphs.begin(), font.glyphs.end(), [&](const font_glyph &glyph) { return is_needed(glyph.code, characters); });
        printf("%s %d %d %d\n", request.substr(0, equals).c_str(), font.ascent, font.descent, static_cast<int>(count));
        for (const font_glyph &glyph : font.glyphs)
            if (is_needed(glyph.code, characters))
                print_glyph(glyph);
    }
    printf(")letters\"\n");
}
