// The one sorting procedure.
//
// Equal elements end up in the order that this very procedure gives them, on every machine: the
// simulation relies on it. Never replace it by another sort.
#pragma once

#include <cstdint>

namespace vask {

// A negative compare(a, b): a comes first.
template <class record, class compare_records> void heapsort(record *records, uint32_t count, compare_records compare)
{
    if (count < 2)
        return;
    auto at = [records](uint32_t position) -> record & { return records[position - 1]; }; // counted from 1
    auto sift = [&](uint32_t i, uint32_t last) {
        while (2 * i <= last) {
            uint32_t j = 2 * i;
            if (j < last && compare(at(j), at(j + 1)) < 0)
                ++j;
            if (compare(at(i), at(j)) >= 0)
                break;
            record held = at(i);
            at(i) = at(j);
            at(j) = held;
            i = j;
        }
    };
    for (uint32_t first = count / 2; first >= 1; --first)
        sift(first, count);
    for (uint32_t last = count; last > 1;) {
        record held = at(last);
        at(last) = at(1);
        at(1) = held;
        if (--last == 1)
            break;
        sift(1, last);
    }
}

} // namespace vask
