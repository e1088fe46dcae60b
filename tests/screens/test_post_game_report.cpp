#include "screens/post_game_report.h"
#include "tests/support/contest.h"

using namespace vask;

namespace {

struct report : contest {
    static std::string read()
    {
        build_post_game_report();
        std::string text;
        for (uint32_t offset = 0; offset < get_post_game_report_text().text_size;)
            text += next_post_game_report_string(get_post_game_report_text(), offset) + std::string("|");
        return text;
    }
};

TEST_F(report, tells_each_kind_of_unit_by_what_it_did)
{
    start_contest(scoring_body_count,
        {{swordsman, 0, 10, 10}, {bowman, 0, 10, 14}, {swordsman, 1, 110, 110}, {swordsman, 1, 110, 112},
            {swordsman, 1, 110, 114}, {bowman, 1, 110, 116}, {bowman, 1, 110, 118}});
    EXPECT_TRUE(read().ends_with("|unhurt|no losses|")) << read();
    slay(0, 2), slay(1, 3), slay(1, 4), slay(1, 5), slay(6, 0), evaluate();
    EXPECT_EQ(
        read(), "|1 lives|Unit|Damage|Kills|Lost||75%|3|0 of 1||25%|1|1 of 1|4 slain|Unit|Slain||3||1|damage 4.0|kills 4.0|");
    EXPECT_EQ(get_post_game_report_text().sections, 0x3Bu);
}

} // namespace
