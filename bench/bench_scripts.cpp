// The tick in which a script's actions are checked, with 400 units, 200 actions and 40 KB of parameters.

#include "bench/timed_ticks.h"
#include "simulation/map_actions/scheduler.h"
#include "starter_game/writers/script_writer.h"

#include <benchmark/benchmark.h>
#include <numeric>

using namespace vask;

namespace {

std::vector<uint16_t> list_units(int32_t first, int32_t count)
{
    std::vector<uint16_t> identifiers(count);
    std::iota(identifiers.begin(), identifiers.end(), 1000 + first);
    return identifiers;
}

// Forty bands of five roam and keep states of 656 bytes; the other actions test and list thirty units each.
void write_script(mesh_file &mesh)
{
    map_script script;
    const auto add = [&](tag type) -> script_action & { return script.add(type).starts_active().stops(deactivates_never); };
    for (int32_t i = 0; i < 40; ++i) {
        const world_point2d place{150 * world_one, (20 + i * 5) * world_one};
        add("mean"_tag).units("subj"_tag, list_units(200 + i * 5, 5)).point("wayp"_tag, place).flag("thre"_tag);
        add("tuni"_tag)
            .units("subj"_tag, list_units(i * 9, 30))
            .real("<vit"_tag, 0.5)
            .distance("clos"_tag, 2 * world_one)
            .units("enem"_tag, {1399});
        add("look"_tag).units("subj"_tag, list_units(i * 9, 30));
        add("tuni"_tag).integer("team"_tag, i & 1).integer("___<"_tag, 10);
        add("geom"_tag)
            .units("subj"_tag, list_units(i * 9, 30))
            .point("cent"_tag, place)
            .distance("radi"_tag, 20 * world_one)
            .field_name("insi"_tag, "near"_tag)
            .field_name("outs"_tag, "far "_tag);
    }
    script.write_to(mesh);
}

void script_pass(benchmark::State &state)
{
    std::vector<placed_soldier> soldiers;
    for (int32_t i = 0; i < 400; ++i)
        soldiers.push_back({swordsman, static_cast<int16_t>(i / 200), i < 200 ? 40 : 150, 20 + i % 200});
    start_timed_battle(soldiers, write_script);
    for (auto _ : state) {
        battlefield::run_to((game_data->game_time / ticks_between_passes + 1) * ticks_between_passes);
        time_next_tick(state);
    }
    state.counters["parameter_bytes"] = static_cast<double>(get_map_action_parameter_area().size());
}

BENCHMARK(script_pass)->Iterations(200)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
