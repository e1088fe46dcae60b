// Looking up and blending 32 pixels of 16 bits in one step, on processors that can (has_wide_pixels).
//
// A mask names the pixels of a step that count. Memory under the others is neither read nor written,
// so a short run is one step and needs no loop for its last pixels.
#pragma once

#if defined(__x86_64__)

#include "images/colors.h"
#include "images/shading_tables.h"

#include <algorithm>
#include <cstdint>

// GCC 12 warns of values that its own header leaves undefined on purpose.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#include <immintrin.h>
#pragma GCC diagnostic pop

#define WIDE_LOOP __attribute__((target("avx512bw,avx512vl,bmi2")))
#define WIDE_STEP WIDE_LOOP __attribute__((always_inline)) inline

namespace vask {

constexpr int32_t wide_pixel_count = 32;

WIDE_STEP __m512i spread(int32_t value) { return _mm512_set1_epi16(static_cast<int16_t>(value)); }
WIDE_STEP __mmask32 get_first_pixels(int32_t count)
{
    return _bzhi_u32(~0u, static_cast<uint32_t>(std::min(count, wide_pixel_count)));
}

// 256 values that lie in eight registers.
struct wide_table {
    static constexpr int32_t size = 256;
    __m512i parts[8];

    wide_table() = default;
    WIDE_STEP explicit wide_table(const uint16_t *values)
    {
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i)
            parts[i] = _mm512_loadu_si512(values + wide_pixel_count * i);
    }

    // By the lower byte of each index.
    WIDE_STEP __m512i look_up(__m512i indexes) const
    {
        const __mmask32 is_odd_quarter = _mm512_test_epi16_mask(indexes, spread(64)),
                        is_upper_half = _mm512_test_epi16_mask(indexes, spread(128));
        const __m512i lower = _mm512_mask_mov_epi16(look_up_quarter(0, indexes), is_odd_quarter, look_up_quarter(1, indexes));
        const __m512i upper = _mm512_mask_mov_epi16(look_up_quarter(2, indexes), is_odd_quarter, look_up_quarter(3, indexes));
        return _mm512_mask_mov_epi16(lower, is_upper_half, upper);
    }

private:
    WIDE_STEP __m512i look_up_quarter(int quarter, __m512i indexes) const
    {
        return _mm512_permutex2var_epi16(parts[2 * quarter], indexes, parts[2 * quarter + 1]);
    }
};

// The formulas of the transparency tables, with each division as a multiplication that is exact for all
// 5-bit components.
template <int16_t table> WIDE_STEP __m512i blend_wide_components(__m512i a, __m512i b, __m512i levels)
{
    if constexpr (table == plain_transparency) {
        const __m512i part_of_a = _mm512_mullo_epi16(levels, spread(32768 / 15));
        return _mm512_add_epi16(b, _mm512_mulhrs_epi16(_mm512_sub_epi16(a, b), part_of_a));
    } else {
        const __m512i glow =
            _mm512_mullo_epi16(_mm512_mullo_epi16(b, _mm512_sub_epi16(spread(15), levels)), _mm512_sub_epi16(b, a));
        const __m512i sum = _mm512_add_epi16(_mm512_add_epi16(_mm512_mullo_epi16(a, spread(465)), glow), spread(232));
        return _mm512_srli_epi16(_mm512_mulhi_epu16(sum, spread(36081)), 8); // by 465
    }
}

struct wide_blender {
    WIDE_STEP wide_blender(int16_t pixel_format, int16_t table)
        : red(spread(pixel_format == pixel_format_555 ? 10 : 11)), green(spread(pixel_format == pixel_format_555 ? 5 : 6)),
          glows(table == glow_transparency)
    {
    }

    WIDE_STEP void blend(uint16_t *destination, __mmask32 drawn, __m512i source, __m512i levels) const
    {
        const __m512i old = _mm512_maskz_loadu_epi16(drawn, destination);
        _mm512_mask_storeu_epi16(destination, drawn,
            glows ? blend<glow_transparency>(old, source, levels) : blend<plain_transparency>(old, source, levels));
    }

private:
    template <int16_t table> WIDE_STEP __m512i blend(__m512i a, __m512i b, __m512i levels) const
    {
        const __m512i component = spread(31);
        const __m512i reds =
            blend_wide_components<table>(_mm512_srlv_epi16(a, red) & component, _mm512_srlv_epi16(b, red) & component, levels);
        const __m512i greens = blend_wide_components<table>(
            _mm512_srlv_epi16(a, green) & component, _mm512_srlv_epi16(b, green) & component, levels);
        const __m512i blues = blend_wide_components<table>(a & component, b & component, levels);
        return _mm512_sllv_epi16(reds, red) | _mm512_sllv_epi16(greens, green) | blues;
    }

    __m512i red, green; // their shifts
    bool glows;
};

} // namespace vask

#endif
