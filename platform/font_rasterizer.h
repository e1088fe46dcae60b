// A font file, drawn glyph by glyph at a pixel size.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

struct rasterized_glyph {
    int32_t advance;   // to the next glyph
    int32_t left, top; // of the image, from the pen on the baseline; top counts upward
    int32_t width, height;
    std::vector<uint8_t> coverage; // width x height, 255 is full
};

class font_rasterizer {
public:
    font_rasterizer(const char *path, int32_t pixel_size);
    ~font_rasterizer();

    bool is_open() const;       // false: there is no font that can be read
    int32_t get_ascent() const; // above and below the baseline, both positive
    int32_t get_descent() const;
    int32_t get_leading() const; // what the font wants between lines beyond that

    // False when the font lacks the character. Without smooth edges the coverage is 0 or 255.
    bool draw(char32_t character, bool has_smooth_edges, rasterized_glyph &glyph);

private:
    struct font_face;
    std::unique_ptr<font_face> face;
};

} // namespace platform
