#include "images/pixel_blending.h"

#include "images/bitmaps.h"

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace vask {

namespace {

// The formulas of the transparency tables, with each division as a multiplication that is exact for
// all 5-bit components. The compiler turns the loops around them into vector instructions.
template <int16_t table>
inline __attribute__((always_inline)) uint16_t blend_component(uint16_t a, uint16_t b, uint16_t level)
{
    const int opacity = 15 - level;
    if constexpr (table == plain_transparency) {
        uint16_t sum = static_cast<uint16_t>(a * level + b * opacity + 7);
        return static_cast<uint16_t>(sum * 4370u >> 16); // by 15
    } else {
        uint16_t sum = static_cast<uint16_t>(465 * a + opacity * b * (b - a) + 232);
        return static_cast<uint16_t>(static_cast<uint16_t>(sum * 36081u >> 16) >> 8); // by 465
    }
}

template <int16_t format, int16_t table, bool leaves_out_0>
inline __attribute__((always_inline)) void blend_pixels(uint16_t *__restrict destination, const uint16_t *__restrict source,
    int32_t count, uint16_t level, const uint8_t *__restrict indexes)
{
    constexpr int red = format == pixel_format_565 ? 11 : 10, green = format == pixel_format_565 ? 6 : 5;
    for (int32_t i = 0; i < count; ++i) {
        uint16_t a = destination[i], b = source[i];
        uint16_t blended = static_cast<uint16_t>(
            blend_component<table>(a >> red & 31, b >> red & 31, level) << red
            | blend_component<table>(a >> green & 31, b >> green & 31, level) << green
            | blend_component<table>(a & 31, b & 31, level));
        destination[i] = !leaves_out_0 || indexes[i] ? blended : a;
    }
}

using blend_operation = void (*)(uint16_t *, const uint16_t *, int32_t, uint16_t, const uint8_t *);

template <int16_t format, int16_t table, bool leaves_out_0>
__attribute__((optimize("O3"))) void blend_plainly(uint16_t *destination, const uint16_t *source, int32_t count, uint16_t level, const uint8_t *indexes)
{
    blend_pixels<format, table, leaves_out_0>(destination, source, count, level, indexes);
}

#if defined(__x86_64__)

template <int16_t format, int16_t table, bool leaves_out_0>
__attribute__((optimize("O3"), target("avx2")))
void blend_16_at_once(uint16_t *destination, const uint16_t *source, int32_t count, uint16_t level, const uint8_t *indexes)
{
    blend_pixels<format, table, leaves_out_0>(destination, source, count, level, indexes);
}

// The same, 32 pixels a step. Most runs are shorter than that, so the last step takes what is left by a
// mask instead of pixel by pixel.
template <int16_t table>
__attribute__((always_inline, target("avx512bw,avx512vl")))
inline __m512i blend_32_components(__m512i a, __m512i b, __m512i level)
{
    const __m512i opacity = _mm512_sub_epi16(_mm512_set1_epi16(15), level), b_part = _mm512_mullo_epi16(b, opacity);
    if constexpr (table == plain_transparency) {
        const __m512i sum = _mm512_add_epi16(_mm512_add_epi16(_mm512_mullo_epi16(a, level), b_part), _mm512_set1_epi16(7));
        return _mm512_mulhi_epu16(sum, _mm512_set1_epi16(4370));
    } else {
        const __m512i glow = _mm512_mullo_epi16(b_part, _mm512_sub_epi16(b, a));
        const __m512i sum = _mm512_add_epi16(_mm512_add_epi16(_mm512_mullo_epi16(a, _mm512_set1_epi16(465)), glow), _mm512_set1_epi16(232));
        return _mm512_srli_epi16(_mm512_mulhi_epu16(sum, _mm512_set1_epi16(static_cast<int16_t>(36081))), 8);
    }
}

template <int16_t format, int16_t table, bool leaves_out_0>
__attribute__((target("avx512bw,avx512vl")))
void blend_32_at_once(uint16_t *destination, const uint16_t *source, int32_t count, uint16_t level, const uint8_t *indexes)
{
    constexpr int red = format == pixel_format_565 ? 11 : 10, green = format == pixel_format_565 ? 6 : 5;
    const __m512i levels = _mm512_set1_epi16(static_cast<int16_t>(level)), component = _mm512_set1_epi16(31);
    for (; count > 0; count -= 32, destination += 32, source += 32) {
        __mmask32 drawn = count >= 32 ? ~__mmask32{0} : (__mmask32{1} << count) - 1;
        const __m512i a = _mm512_maskz_loadu_epi16(drawn, destination), b = _mm512_maskz_loadu_epi16(drawn, source);
        if constexpr (leaves_out_0) {
            const __m256i index = _mm256_maskz_loadu_epi8(drawn, indexes);
            drawn = _mm256_test_epi8_mask(index, index);
            indexes += 32;
        }
        const __m512i reds = blend_32_components<table>(_mm512_and_si512(_mm512_srli_epi16(a, red), component),
            _mm512_and_si512(_mm512_srli_epi16(b, red), component), levels);
        const __m512i greens = blend_32_components<table>(_mm512_and_si512(_mm512_srli_epi16(a, green), component),
            _mm512_and_si512(_mm512_srli_epi16(b, green), component), levels);
        const __m512i blues = blend_32_components<table>(_mm512_and_si512(a, component), _mm512_and_si512(b, component), levels);
        _mm512_mask_storeu_epi16(destination, drawn,
            _mm512_or_si512(_mm512_or_si512(_mm512_slli_epi16(reds, red), _mm512_slli_epi16(greens, green)), blues));
    }
}

const bool has_avx2 = __builtin_cpu_supports("avx2");
const bool has_avx512 = __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vl");

template <int16_t format, int16_t table, bool leaves_out_0>
blend_operation choose_blend()
{
    return has_avx512 ? blend_32_at_once<format, table, leaves_out_0>
        : has_avx2    ? blend_16_at_once<format, table, leaves_out_0>
                      : blend_plainly<format, table, leaves_out_0>;
}

// The whole shading table lies in eight registers, and one instruction looks up 32 pixels in two.
__attribute__((target("avx512bw,avx512vl")))
void shade_32_at_once(uint16_t *destination, const uint8_t *indexes, int32_t count, const uint16_t *shading, bool leaves_out_0)
{
    __m512i table[8];
    for (int i = 0; i < 8; ++i)
        table[i] = _mm512_loadu_si512(shading + 32 * i);
    const __m512i bit_6 = _mm512_set1_epi16(64), bit_7 = _mm512_set1_epi16(128);
    for (; count > 0; count -= 32, destination += 32, indexes += 32) {
        __mmask32 drawn = count >= 32 ? ~__mmask32{0} : (__mmask32{1} << count) - 1;
        __m512i index = _mm512_cvtepu8_epi16(_mm256_maskz_loadu_epi8(drawn, indexes));
        __m512i quarters[4];
        for (int i = 0; i < 4; ++i)
            quarters[i] = _mm512_permutex2var_epi16(table[2 * i], index, table[2 * i + 1]);
        __mmask32 is_odd_quarter = _mm512_test_epi16_mask(index, bit_6), is_upper_half = _mm512_test_epi16_mask(index, bit_7);
        __m512i lower = _mm512_mask_mov_epi16(quarters[0], is_odd_quarter, quarters[1]);
        __m512i upper = _mm512_mask_mov_epi16(quarters[2], is_odd_quarter, quarters[3]);
        if (leaves_out_0)
            drawn &= _mm512_test_epi16_mask(index, index);
        _mm512_mask_storeu_epi16(destination, drawn, _mm512_mask_mov_epi16(lower, is_upper_half, upper));
    }
}

#else

constexpr bool has_avx512 = false;
template <int16_t format, int16_t table, bool leaves_out_0>
blend_operation choose_blend() { return blend_plainly<format, table, leaves_out_0>; }
void shade_32_at_once(uint16_t *, const uint8_t *, int32_t, const uint16_t *, bool) {}

#endif

template <int16_t format, int16_t table>
blend_operation choose_blend(bool leaves_out_0)
{
    return leaves_out_0 ? choose_blend<format, table, true>() : choose_blend<format, table, false>();
}

template <int16_t format>
blend_operation choose_blend(int16_t table, bool leaves_out_0)
{
    return table == glow_transparency ? choose_blend<format, glow_transparency>(leaves_out_0)
                                      : choose_blend<format, plain_transparency>(leaves_out_0);
}

} // namespace

void shade_run(uint16_t *destination, const uint8_t *indexes, int32_t count, const uint16_t *shading, bool leaves_out_0)
{
    constexpr int32_t worth_filling_registers = 12;
    if (has_avx512 && count >= worth_filling_registers) {
        shade_32_at_once(destination, indexes, count, shading, leaves_out_0);
        return;
    }
    if (leaves_out_0) {
        for (int32_t i = 0; i < count; ++i)
            if (indexes[i])
                destination[i] = shading[indexes[i]];
    } else {
        for (int32_t i = 0; i < count; ++i)
            destination[i] = shading[indexes[i]];
    }
}

void blend_run(uint16_t *destination, const uint16_t *source, int32_t count, int16_t pixel_format, int16_t table,
    int32_t level, const uint8_t *indexes)
{
    blend_operation blend = pixel_format == pixel_format_555 ? choose_blend<pixel_format_555>(table, indexes)
                                                             : choose_blend<pixel_format_565>(table, indexes);
    blend(destination, source, count, static_cast<uint16_t>(level), indexes);
}

} // namespace vask
