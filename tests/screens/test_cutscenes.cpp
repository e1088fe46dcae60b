#include "screens/cutscenes.h"
#include "tests/support/tag_store.h"

using namespace vask;

namespace {

using cutscenes = tag_store_test;

TEST_F(cutscenes, exist_in_their_folder_and_with_a_player_only)
{
    platform::create_folder("cutscenes");
    platform::write_whole_file("cutscenes\\intro.smk", "", 0);
    platform::write_whole_file("elsewhere.smk", "", 0);
    EXPECT_FALSE(cutscene_exists("intro.smk"));
    EXPECT_FALSE(play_cutscene("intro.smk"));

    const movie_player player{};
    set_movie_player(&player);
    const struct {
        const char *name;
        bool exists;
    } cases[] = {
        {"Intro.smk", true}, {"missing.smk", false}, {"", false}, {"..\\elsewhere.smk", false}, {"../elsewhere.smk", false}};
    for (const auto &it : cases)
        EXPECT_EQ(cutscene_exists(it.name), it.exists) << it.name;
    set_movie_player(nullptr);
}

} // namespace
