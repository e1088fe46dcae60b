// Opening the tag store, which happens before every map, and finding tags, which happens all the time.

#include "platform/files.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"
#include "tests/support/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <utility>

using namespace vask;

namespace {

constexpr int32_t tag_count = 10000;

// A store with this many small tags of all kinds, once as local files, once installed.
struct full_store {
    temporary_folder local, installed;
    std::vector<std::pair<tag, tag>> codes;

    full_store()
    {
        platform::set_game_folder(local.path.c_str());
        initialize_tag_files();
        open_tag_files();
        std::vector<tag> groups;
        for (const tag group : get_tag_group_tags())
            if (!(find_tag_group(group)->flags & group_is_personal))
                groups.push_back(group);
        for (int32_t i = 0; i < tag_count; ++i) {
            const tag group = groups[static_cast<size_t>(i) % groups.size()];
            tag_identifier identifier = create_local_tag(group, ("tag " + std::to_string(i)).c_str(), 1);
            tag_file_write(identifier, 0, 100, std::string(100, 'x').data());
            set_tag_destination(identifier, static_cast<int16_t>(i % number_of_destinations));
            codes.emplace_back(group, get_tag_subgroup(identifier));
        }
        flush_tag_files();
        build_install_files();
        std::filesystem::rename(local.path + "/tags", installed.path + "/tags");
    }

    void open(const temporary_folder &folder) const
    {
        platform::set_game_folder(folder.path.c_str());
        open_tag_files();
    }
};

const full_store &get_full_store()
{
    static const full_store store;
    return store;
}

void open_10000_tags(benchmark::State &state, temporary_folder full_store::*folder)
{
    const full_store &store = get_full_store();
    for (auto _ : state)
        store.open(store.*folder);
    if (search_tags({}).size() != tag_count)
        state.SkipWithError("tags are missing");
}
BENCHMARK_CAPTURE(open_10000_tags, installed, &full_store::installed)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(open_10000_tags, local, &full_store::local)->Unit(benchmark::kMillisecond);

void find_a_million_tags(benchmark::State &state)
{
    const full_store &store = get_full_store();
    store.open(store.installed);
    for (auto _ : state)
        for (size_t i = 0; i < 1000000; ++i) {
            const auto &[group, subgroup] = store.codes[i * 7919 % tag_count];
            if (find_tag(group, subgroup) == no_tag_identifier)
                state.SkipWithError("a tag is missing");
        }
}
BENCHMARK(find_a_million_tags)->Unit(benchmark::kMillisecond);

} // namespace
