#include "definitions/loading_progress.h"
#include "tests/support/running_game.h"

using namespace vask;

namespace {

struct loading_progress : running_game {};

int32_t get_stored_steps()
{
    std::string stored = read_tag(find_tag("pref"_tag, "prog"_tag));
    return stored.size() == 8 ? read_big_endian_16(stored.data()) : -1;
}

TEST_F(loading_progress, remembers_the_steps_of_the_last_map_that_started)
{
    step_loading_progress(); // nothing is open
    begin_loading_progress(nullptr, false);
    for (int n = 0; n < 3; ++n)
        step_loading_progress();
    reset_loading_progress(); // behind the copying, which other maps don't have
    for (int n = 0; n < 7; ++n)
        step_loading_progress();
    end_loading_progress();
    EXPECT_EQ(get_stored_steps(), 7);

    begin_loading_progress(nullptr, false);
    step_loading_progress();
    cancel_loading_progress();
    end_loading_progress();
    EXPECT_EQ(get_stored_steps(), 7);
}

TEST_F(loading_progress, takes_any_total)
{
    EXPECT_FALSE(update_progress_bar(1, "closed"));
    for (uint32_t total : {0u, 1u, 0xFFFFFFFFu}) {
        open_progress_bar("update", total);
        EXPECT_FALSE(update_progress_bar(0xFFFFFFFF, "update"));
        close_progress_bar();
    }
}

} // namespace
