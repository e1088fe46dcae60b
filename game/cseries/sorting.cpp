#include "cseries/sorting.h"

#include <algorithm>

namespace vask {

void heapsort(void *base, uint32_t count, uint32_t element_size, compare_procedure compare)
{
    if (count < 2)
        return;
    // Elements count from 1, as usual for a heap.
    auto element = [=](uint32_t i) { return static_cast<uint8_t *>(base) + static_cast<size_t>(i - 1) * element_size; };
    auto swap = [=](uint32_t i, uint32_t j) { std::swap_ranges(element(i), element(i) + element_size, element(j)); };
    auto sift = [=](uint32_t i, uint32_t last) {
        while (2 * i <= last) {
            uint32_t j = 2 * i;
            if (j < last && compare(element(j), element(j + 1)) < 0)
                ++j;
            if (compare(element(i), element(j)) >= 0)
                break;
            swap(i, j);
            i = j;
        }
    };
    for (uint32_t first = count / 2; first >= 1; --first)
        sift(first, count);
    for (uint32_t last = count; last > 1;) {
        swap(last, 1);
        if (--last > 1)
            sift(1, last);
    }
}

} // namespace vask
