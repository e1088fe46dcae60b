#include "platform/font_rasterizer.h"

#include <algorithm>

#include <ft2build.h>
#include FT_FREETYPE_H

namespace platform {

namespace {

FT_Library get_library()
{
    static FT_Library library = [] {
        FT_Library made = nullptr;
        return FT_Init_FreeType(&made) == 0 ? made : nullptr;
    }();
    return library;
}

int32_t round_up(FT_Pos value) { return static_cast<int32_t>((value + 63) >> 6); }

void copy_coverage(const FT_Bitmap &bitmap, std::vector<uint8_t> &coverage)
{
    for (unsigned y = 0; y < bitmap.rows; ++y) {
        const uint8_t *row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        for (unsigned x = 0; x < bitmap.width; ++x) {
            bool is_mono = bitmap.pixel_mode == FT_PIXEL_MODE_MONO;
            coverage.push_back(is_mono ? (row[x / 8] & 128 >> x % 8 ? 255 : 0) : row[x]);
        }
    }
}

} // namespace

struct font_rasterizer::font_face {
    FT_Face handle = nullptr;
    ~font_face()
    {
        if (handle)
            FT_Done_Face(handle);
    }
};

font_rasterizer::font_rasterizer(const char *path, int32_t pixel_size) : face(std::make_unique<font_face>())
{
    if (!get_library() || FT_New_Face(get_library(), path, 0, &face->handle))
        face->handle = nullptr;
    else if (FT_Set_Pixel_Sizes(face->handle, 0, static_cast<FT_UInt>(std::max(pixel_size, 1)))) {
        FT_Done_Face(face->handle);
        face->handle = nullptr;
    }
}

font_rasterizer::~font_rasterizer() = default;

bool font_rasterizer::is_open() const { return face->handle; }
int32_t font_rasterizer::get_ascent() const { return is_open() ? round_up(face->handle->size->metrics.ascender) : 0; }
int32_t font_rasterizer::get_descent() const { return is_open() ? round_up(-face->handle->size->metrics.descender) : 0; }
int32_t font_rasterizer::get_leading() const
{
    return is_open() ? std::max(round_up(face->handle->size->metrics.height) - get_ascent() - get_descent(), 0) : 0;
}

bool font_rasterizer::draw(char32_t character, bool has_smooth_edges, rasterized_glyph &glyph)
{
    if (!is_open())
        return false;
    FT_UInt index = FT_Get_Char_Index(face->handle, character);
    FT_Int32 target = has_smooth_edges ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO;
    if (!index || FT_Load_Glyph(face->handle, index, FT_LOAD_RENDER | target))
        return false;
    const FT_GlyphSlot slot = face->handle->glyph;
    glyph.advance = static_cast<int32_t>((slot->advance.x + 32) >> 6);
    glyph.left = slot->bitmap_left;
    glyph.top = slot->bitmap_top;
    glyph.width = static_cast<int32_t>(slot->bitmap.width);
    glyph.height = static_cast<int32_t>(slot->bitmap.rows);
    glyph.coverage.clear();
    copy_coverage(slot->bitmap, glyph.coverage);
    return true;
}

} // namespace platform
