#include "cseries/bit_vectors.h"

#include "cseries/errors.h"
#include "cseries/memory.h"

#include <bit>

namespace vask {

namespace {

constexpr uint32_t all_bits = 0xFFFFFFFF;

uint32_t word_of(uint32_t index) { return index / 32; }
uint32_t mask_of(uint32_t index) { return 0x80000000u >> index % 32; }

// Calls visit(word, mask) for each word that the range touches, until it answers false.
template <class visitor> void for_each_word(uint32_t first, uint32_t last, visitor visit)
{
    for (uint32_t word = word_of(first); word <= word_of(last); ++word) {
        uint32_t mask = all_bits;
        if (word == word_of(first))
            mask &= all_bits >> first % 32;
        if (word == word_of(last))
            mask &= all_bits << (31 - last % 32);
        if (!visit(word, mask))
            return;
    }
}

// The bits behind the last one keep their values.
template <class operation> void combine(const uint32_t *source, uint32_t *destination, uint32_t last, operation combined)
{
    for_each_word(0, last, [&](uint32_t word, uint32_t mask) {
        destination[word] = (destination[word] & ~mask) | (combined(destination[word], source[word]) & mask);
        return true;
    });
}

} // namespace

uint32_t *new_bit_vector(uint32_t count)
{
    const size_t size = (static_cast<size_t>(count) + 31) / 32 * sizeof(uint32_t);
    auto *vector = static_cast<uint32_t *>(new_pointer(size));
    if (!vector)
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate #%zu bytes for bit vector.", size);
    return vector;
}

void dispose_bit_vector(uint32_t *vector) { dispose_pointer(vector); }

bool test_bit(const uint32_t *vector, uint32_t index) { return vector[word_of(index)] & mask_of(index); }
void set_bit(uint32_t *vector, uint32_t index) { vector[word_of(index)] |= mask_of(index); }
void clear_bit(uint32_t *vector, uint32_t index) { vector[word_of(index)] &= ~mask_of(index); }
void toggle_bit(uint32_t *vector, uint32_t index) { vector[word_of(index)] ^= mask_of(index); }

bool test_bit_range(const uint32_t *vector, uint32_t first, uint32_t last)
{
    return find_first_set_bit(vector, first, last) != -1;
}

void set_bit_range(uint32_t *vector, uint32_t first, uint32_t last)
{
    for_each_word(first, last, [=](uint32_t word, uint32_t mask) {
        vector[word] |= mask;
        return true;
    });
}

void clear_bit_range(uint32_t *vector, uint32_t first, uint32_t last)
{
    for_each_word(first, last, [=](uint32_t word, uint32_t mask) {
        vector[word] &= ~mask;
        return true;
    });
}

void toggle_bit_range(uint32_t *vector, uint32_t first, uint32_t last)
{
    for_each_word(first, last, [=](uint32_t word, uint32_t mask) {
        vector[word] ^= mask;
        return true;
    });
}

int32_t first_set_bit_in_word(uint32_t word) { return std::countl_zero(word); }

int32_t find_first_set_bit(const uint32_t *vector, uint32_t first, uint32_t last)
{
    int32_t found = -1;
    for_each_word(first, last, [&](uint32_t word, uint32_t mask) {
        const uint32_t bits = vector[word] & mask;
        if (bits)
            found = static_cast<int32_t>(word * 32) + first_set_bit_in_word(bits);
        return !bits;
    });
    return found;
}

void copy_bit_vector(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t, uint32_t b) { return b; });
}

void or_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return a | b; });
}

void and_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return a & b; });
}

void xor_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return a ^ b; });
}

void nor_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return ~(a | b); });
}

void nand_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return ~(a & b); });
}

void xnor_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return ~(a ^ b); });
}

void and_not_bit_vectors(const uint32_t *source, uint32_t *destination, uint32_t last)
{
    combine(source, destination, last, [](uint32_t a, uint32_t b) { return b & ~a; });
}

} // namespace vask
