#include "screens/post_game_report.h"
#include "screens/post_game_table.h"
#include "tests/support/contest.h"
#include "tests/support/dialog_pictures.h"
#include "tests/support/dialog_test.h"

#include <utility>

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

TEST_F(report, both_tables_show_the_winner_first)
{
    start_contest(scoring_body_count, {{swordsman, 0, 10, 10}, {swordsman, 0, 10, 14}, {swordsman, 1, 110, 110}}, {}, 9000);
    players[0].appearance.primary_color = red;
    players[1].appearance.primary_color = blue;
    slay(2, 0), evaluate(12), end_game(), evaluate(2);
    dialog *owner = dialog_test::open({{"cstt"_tag, 1, {0, 0, 100, 200}}});
    postgame_table_set_mode(owner, 1, table_of_series);
    EXPECT_EQ(postgame_table_get_mode(owner, 1), table_of_game) << "only network games come in series";

    const auto type = std::exchange(game_data->type, game_type_network);
    for (uint16_t mode : {table_of_series, table_of_game}) {
        postgame_table_set_mode(owner, 1, mode);
        EXPECT_EQ(postgame_table_get_mode(owner, 1), mode);
        const dialog_picture picture(owner); // rows of 21 pixels
        EXPECT_LT(picture.get_redness(3, 12), 0);
        EXPECT_GT(picture.get_redness(3, 33), 0);
        EXPECT_TRUE(picture.shows(3, 54, paper));
    }
    game_data->type = type;
    dispose_dialog(owner);
}

} // namespace
