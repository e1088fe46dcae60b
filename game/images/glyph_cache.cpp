// The texture from which hardware draws text.
//
// Glyphs fill it in rows from the top left. When it is full it starts again there; the oldest glyphs
// make room.

#include "images/fonts.h"

#include <algorithm>
#include <array>
#include <memory>

namespace vask {

namespace {

constexpr int32_t cache_size = 256; // pixels on each side, and glyphs

struct cached_glyph {
    const font_character *character; // null: free
    int16_t x, y;
};

struct glyph_cache {
    int16_t font;
    owned_bitmap image;
    std::array<cached_glyph, cache_size> slots = {};
    int32_t oldest = 0, next = 0;
    int32_t x = 0, y = 0, row_height = 0;

    void drop_oldest()
    {
        slots[static_cast<size_t>(oldest)].character = nullptr;
        oldest = (oldest + 1) % cache_size;
    }
    template <class condition> void drop_oldest_while(condition is_in_the_way)
    {
        while (oldest != next && is_in_the_way(slots[static_cast<size_t>(oldest)].y))
            drop_oldest();
    }

    const cached_glyph &get(const font_character &character)
    {
        if (character.cache_slot >= cache_size || slots[character.cache_slot].character != &character)
            add(character);
        return slots[character.cache_slot];
    }

    void add(const font_character &character)
    {
        int32_t width = std::min<int32_t>(character.width, cache_size),
                height = std::min<int32_t>(character.height, cache_size);
        if (x + width > cache_size) {
            x = 0;
            y += row_height;
            row_height = 0;
        }
        if (y + height > cache_size) {
            x = y = row_height = 0;
            drop_oldest_while([](int32_t top) { return top > 0; });
        }
        if (height > row_height) {
            drop_oldest_while([&](int32_t top) { return top >= y + row_height && top < y + height; });
            row_height = height;
        }

        for (int32_t row = 0; row < height; ++row) {
            const uint8_t *from = character.pixels + row * character.width;
            std::transform(from, from + width, get_bitmap_pixel_address(image, x, y + row),
                [](uint8_t value) { return static_cast<uint8_t>(255 - value); });
        }
        character.cache_slot = static_cast<uint16_t>(next);
        slots[static_cast<size_t>(next)] = {&character, static_cast<int16_t>(x), static_cast<int16_t>(y)};
        x += width;
        next = (next + 1) % cache_size;
        if (next == oldest)
            drop_oldest();
        image.flags |= bitmap_has_changed;
    }
};

std::unique_ptr<glyph_cache> cache;

} // namespace

bitmap *create_glyph_cache(int16_t font)
{
    cache = std::make_unique<glyph_cache>();
    cache->font = font;
    cache->image = new_bitmap(cache_size, cache_size, cache_size, pixel_format_8_bit);
    if (!cache->image)
        cache.reset();
    return cache ? &cache->image : nullptr;
}

void dispose_glyph_cache() { cache.reset(); }

bitmap *get_changed_glyph_cache_bitmap()
{
    if (!cache || !(cache->image.flags & bitmap_has_changed))
        return nullptr;
    cache->image.flags &= static_cast<uint16_t>(~bitmap_has_changed);
    return &cache->image;
}

void get_cached_glyph_position(const font_character &character, int16_t &x, int16_t &y)
{
    x = y = 0;
    if (!cache)
        return;
    const cached_glyph &glyph = cache->get(character);
    x = glyph.x;
    y = glyph.y;
}

void cache_text_glyphs(const char *text)
{
    if (!cache)
        return;
    while (uint16_t character = get_next_character(text))
        if (const font_character *glyph = get_font_character(cache->font, plain_text, character))
            cache->get(*glyph);
}

} // namespace vask
