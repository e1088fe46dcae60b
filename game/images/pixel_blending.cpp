#include "images/pixel_blending.h"

#include <cstring>

namespace vask {

namespace {

// Eight pixels at once. The compiler turns these into the machine's vector instructions.
using pixels = uint16_t __attribute__((vector_size(16)));
using bytes = uint8_t __attribute__((vector_size(8)));

// The plain table's formula, (7 + a x level + b x (15 - level)) / 15. The factors come multiplied by
// 17, which leaves a division by 255: exact as written here for all that 16 bits hold.
struct plain_blender {
    uint16_t destination_factor, source_factor;

    pixels component(pixels a, pixels b) const
    {
        pixels sum = a * destination_factor + b * source_factor + uint16_t{7 * 17};
        return (sum + uint16_t{1} + (sum >> 8)) >> 8;
    }

    template <int16_t format>
    pixels blend(pixels a, pixels b) const
    {
        constexpr int red = format == pixel_format_565 ? 11 : 10, green = format == pixel_format_565 ? 6 : 5;
        constexpr uint16_t mask = 31;
        return component(a >> red & mask, b >> red & mask) << red | component(a >> green & mask, b >> green & mask) << green
            | component(a & mask, b & mask);
    }
};

} // namespace

template <int16_t format>
void blend_run(uint16_t *destination, const uint16_t *source, int32_t count, int16_t table, int32_t level, const uint8_t *opaque)
{
    int32_t i = 0;
    if (table == plain_transparency) {
        plain_blender blender = {static_cast<uint16_t>(17 * level), static_cast<uint16_t>(17 * (15 - level))};
        for (; i + 8 <= count; i += 8) {
            pixels a, b;
            std::memcpy(&a, destination + i, sizeof a);
            std::memcpy(&b, source + i, sizeof b);
            pixels blended = blender.blend<format>(a, b);
            if (opaque) {
                bytes drawn;
                std::memcpy(&drawn, opaque + i, sizeof drawn);
                blended = __builtin_convertvector(drawn, pixels) != 0 ? blended : a;
            }
            std::memcpy(destination + i, &blended, sizeof blended);
        }
    }
    const uint8_t *components = get_transparency_level(table, level);
    for (; i < count; ++i)
        if (!opaque || opaque[i])
            destination[i] = blend_pixel<format>(components, destination[i], source[i]);
}

template void blend_run<pixel_format_555>(uint16_t *, const uint16_t *, int32_t, int16_t, int32_t, const uint8_t *);
template void blend_run<pixel_format_565>(uint16_t *, const uint16_t *, int32_t, int16_t, int32_t, const uint8_t *);

} // namespace vask
