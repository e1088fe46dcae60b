#include "render/scene.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

template <class procedure>
struct prioritized {
    int32_t priority;
    procedure call;
};

struct {
    std::vector<prioritized<scene_collector>> collectors;
    std::vector<prioritized<post_draw_hook>> hooks;
} scene;

template <class procedure>
void add_by_priority(std::vector<prioritized<procedure>> &table, int32_t priority, procedure call)
{
    auto comes_later = [&](const auto &entry) { return entry.priority < priority; };
    table.insert(std::find_if(table.begin(), table.end(), comes_later), {priority, call});
}

} // namespace

void add_scene_collector(int32_t priority, scene_collector collector) { add_by_priority(scene.collectors, priority, collector); }
void add_post_draw_hook(int32_t priority, post_draw_hook hook) { add_by_priority(scene.hooks, priority, hook); }

} // namespace vask
