// Dialogs on the starter game's pictures, drawn into memory.

#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/string_lists.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"
#include "tests/support/starter_data.h"
#include "tests/support/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <string>
#include <utility>

using namespace vask;

namespace {

void start_once()
{
    static bool is_started = false;
    if (std::exchange(is_started, true))
        return;
    static const temporary_folder folder;
    link_starter_game(folder.path);
    platform::use_run_options(platform::make_unattended({.game_folder = folder.path}));
    start_program("");
    run_main_loop_pass();
}

void redraw_whole_dialog(benchmark::State &state)
{
    start_once();
    owned_bitmap screen = new_bitmap(1024, 768, 0, pixel_format_565);
    dialog *owner = new_dialog("none"_tag, nullptr, nullptr, no_idle_period, 0);
    set_dialog_bounds(owner, {0, 0, 768, 1024});
    constexpr tag types[] = {"butt"_tag, "chek"_tag, "stat"_tag, "edit"_tag};
    for (int16_t i = 0; i < 40; ++i) {
        const int16_t left = static_cast<int16_t>(20 + i % 5 * 200), top = static_cast<int16_t>(20 + i / 5 * 90);
        add_dialog_control(owner, types[i % 4], static_cast<uint16_t>(i + 1),
            {top, left, static_cast<int16_t>(top + 22), static_cast<int16_t>(left + 120)}, "A label");
    }
    for (auto _ : state) {
        invalidate_dialog(owner);
        draw_dialogs(screen);
    }
    dispose_dialog(owner);
}
BENCHMARK(redraw_whole_dialog)->Unit(benchmark::kMicrosecond);

dialog *open_list()
{
    start_once();
    dialog *owner = new_dialog("none"_tag, nullptr, nullptr, no_idle_period, 0);
    set_dialog_bounds(owner, {0, 0, 400, 400});
    add_dialog_control(owner, "slst"_tag, 1, {10, 10, 300, 300}, "");
    list_control_set_max_rows(owner, 1, 1000);
    return owner;
}

void fill_list(dialog *owner)
{
    for (int32_t i = 0; i < 1000; ++i)
        string_list_add_string(owner, 1, std::to_string(i * 7919 % 1000).c_str(), i, true);
}

void fill_sorted_list_of_1000(benchmark::State &state)
{
    dialog *owner = open_list();
    for (auto _ : state) {
        list_control_remove_all(owner, 1);
        fill_list(owner);
    }
    dispose_dialog(owner);
}
BENCHMARK(fill_sorted_list_of_1000)->Unit(benchmark::kMicrosecond);

void scroll_list_of_1000(benchmark::State &state)
{
    owned_bitmap screen = new_bitmap(640, 480, 0, pixel_format_565);
    dialog *owner = open_list();
    fill_list(owner);
    list_engine &list = get_control_data<list_control_data>(owner, 1)->list;
    for (auto _ : state) {
        list_scroll_by_part(list, list.scroll_position < 5000 ? list_down_arrow : list_page_up);
        redraw_control(owner, 1);
        draw_dialogs(screen);
    }
    dispose_dialog(owner);
}
BENCHMARK(scroll_list_of_1000)->Unit(benchmark::kMicrosecond);

} // namespace
