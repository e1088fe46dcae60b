#include "simulation/world/media_coverage.h"

#include "simulation/world/mesh.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

struct {
    std::vector<int16_t> boundaries;
    std::vector<int32_t> row_starts; // one more than there are rows; each row's last value is its end mark
} coverage;

} // namespace

bool initialize_media_coverage(std::span<const uint16_t> region)
{
    dispose_media_coverage();
    const int32_t rows = loaded_mesh.rows * 8, end_mark = loaded_mesh.columns * 8;
    if (region.empty()) {
        coverage.boundaries.assign(static_cast<size_t>(rows), static_cast<int16_t>(end_mark));
    } else {
        coverage.boundaries.assign(region.begin(), region.end());
    }

    coverage.row_starts.reserve(static_cast<size_t>(rows) + 1);
    coverage.row_starts.push_back(0);
    const int32_t count = static_cast<int32_t>(coverage.boundaries.size());
    for (int32_t row = 0, next = 0; row < rows; ++row) {
        while (next < count && coverage.boundaries[static_cast<size_t>(next)] < end_mark)
            ++next;
        if (next == count) {
            dispose_media_coverage();
            return false;
        }
        coverage.row_starts.push_back(++next);
    }
    return true;
}

void dispose_media_coverage() { coverage = {}; }

std::span<const int16_t> get_media_coverage_row(int32_t y)
{
    if (y < 0 || y + 1 >= static_cast<int32_t>(coverage.row_starts.size()))
        return {};
    const int32_t *start = &coverage.row_starts[static_cast<size_t>(y)];
    return {coverage.boundaries.data() + start[0], static_cast<size_t>(start[1] - start[0] - 1)};
}

bool point_in_media_coverage(int32_t x, int32_t y)
{
    if (x < 0 || x >= loaded_mesh.columns * 8)
        return false;
    const std::span<const int16_t> row = get_media_coverage_row(y);
    return (std::lower_bound(row.begin(), row.end(), x) - row.begin()) & 1;
}

} // namespace vask
