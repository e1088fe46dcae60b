// Arrays of bits in 32-bit words; bit 0 is the highest of word 0. Ranges include both ends.
//
// Today's programs call only set_flags.
#pragma once

#include <cstdint>

namespace vask {

// Flags in a single word.
template <class word> constexpr void set_flags(word &flags, uint32_t changed, bool are_set)
{
    flags = static_cast<word>(are_set ? flags | changed : flags & ~changed);
}

uint32_t *new_bit_vector(uint32_t count);
void dispose_bit_vector(uint32_t *vector);

bool test_bit(const uint32_t *vector, uint32_t index);
void set_bit(uint32_t *vector, uint32_t index);
void clear_bit(uint32_t *vector, uint32_t index);
void toggle_bit(uint32_t *vector, uint32_t index);

bool test_bit_range(const uint32_t *vector, uint32_t first, uint32_t last);
void set_bit_range(uint32_t *vector, uint32_t first, uint32_t last);
void clear_bit_range(uint32_t *vector, uint32_t first, uint32_t last);
void toggle_bit_range(uint32_t *vector, uint32_t first, uint32_t last);
int32_t first_set_bit_in_word(uint32_t word); // 32 when none
int32_t find_first_set_bit(const uint32_t *vector, uint32_t first, uint32_t last);

// destination = destination op source, for the bits up to last.
void copy_bit_vector(const uint32_t *source, uint32_t *destination, uint32_t last);
void or_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);
void and_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);
void xor_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);
void nor_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);
void nand_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);
void xnor_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);
void and_not_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last);

} // namespace vask
