#include "interface/screen_messages.h"
#include "simulation/presentation.h"
#include "tests/support/soldiers.h"

using namespace vask;

namespace {

struct screen_messages : battlefield {
    screen_messages() { start_battle({{swordsman, 0, 30, 40}}); }
};

TEST_F(screen_messages, any_text_is_shown_as_it_is_and_kept)
{
    const std::string long_text(5000, 'a');
    add_screen_message_text(false, 0, long_text.c_str());
    const int16_t remembered = add_screen_message_text(true, NONE, "%s%n%d");
    EXPECT_EQ(remembered, std::ssize(get_message_history()));
    for (int32_t i = 0; i < 12; ++i)
        add_screen_message(false, "%d", i);
    run_passes(1);
    const std::span<const message_history_entry> history = get_message_history();
    ASSERT_EQ(history.size(), 10u);
    EXPECT_STREQ(history.front().text, "2\r");
    EXPECT_STREQ(history.back().text, "11\r");

    std::vector<message_history_entry> stored(20); // as a damaged file may say
    for (message_history_entry &entry : stored) {
        entry.player = 77;
        std::fill(std::begin(entry.text), std::end(entry.text), 'a');
    }
    set_message_history(stored.data(), 20);
    ASSERT_EQ(get_message_history().size(), 10u);
    EXPECT_EQ(std::string(get_message_history().back().text).size(), 255u);
}

} // namespace
