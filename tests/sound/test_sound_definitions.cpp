#include "sound/ima4.h"
#include "tests/sound/heard_battle.h"

#include <utility>

using namespace vask;

namespace {

TEST(ima4, decodes_hand_made_packets)
{
    const struct {
        uint16_t header;
        uint8_t codes;
        int16_t first, second, last;
    } cases[] = {
        {0x0000, 0x00, 0, 0, 0},
        {0x0000, 0x77, 11, 41, 32767},
        {0x007F, 0x08, -4095, -371, NONE}, // the step index is held to 88; the low half comes first
        {0xFF80, 0xFF, -139, -169, -32768},
    };
    for (const auto &it : cases) {
        const std::vector<uint8_t> codes(32, it.codes);
        int16_t samples[64];
        decode_ima4_packet(it.header, codes.data(), samples);
        EXPECT_EQ(samples[0], it.first);
        EXPECT_EQ(samples[1], it.second);
        EXPECT_TRUE(it.last == NONE || samples[63] == it.last) << samples[63];
    }
}

TEST(ima4, keeps_a_tone_and_its_sides_from_the_first_sample_on)
{
    std::vector<int16_t> tone = make_tone(640, 2);
    for (size_t i = 1; i < tone.size(); i += 2)
        tone[i] = static_cast<int16_t>(-tone[i] / 2);
    const std::vector<int16_t> again = expand_packets(compress_samples(tone, 2), 2);
    ASSERT_EQ(again.size(), tone.size());
    for (size_t i = 0; i < tone.size(); ++i)
        ASSERT_NEAR(again[i], tone[i], 250) << i;
}

using sound_tags = heard_battle;

TEST_F(sound_tags, are_written_as_by_hand)
{
    std::vector<uint8_t> by_hand(64 + 32 + 32 + 34);
    const std::pair<size_t, uint32_t> words[] = {{4, 0x0001FFFF}, {8, 0x01000100}, {12, 0x00000100}, {20, 96}, {24, 66},
        {36, 1}, {40, 64}, {44, 32}, {70, "hush"_tag}, {96, 1}, {100, 0x00100001}, {104, 0x00010000}, {108, 22050u << 16},
        {112, 1}};
    for (const auto &[offset, value] : words)
        write_big_endian_32(&by_hand[offset], value);
    const stored_permutation hush = compress_permutation("hush", std::vector<int16_t>(50), 1);
    EXPECT_EQ(encode_sound(default_sound_definition, {&hush, 1}), by_hand);
    EXPECT_EQ(load_sound_samples(load_sound_definition(store(by_hand)), 0)->samples, std::vector<int16_t>(64));
}

TEST_F(sound_tags, that_are_damaged_are_logged_once_and_stay_silent)
{
    const std::vector<uint8_t> whole = encode(default_sound_definition, 3 * 64);
    const std::pair<size_t, uint32_t> changes[] = {{4, 0x0004FFFF}, {20, 0xFFFFFFF0}, {24, 31}, {24, 1000}, {36, 17},
        {36, 0x08000000}, {40, 1000}, {104, 0}, {104, 0x00020000}, {104, 0x00030000}, {112, 4}, {112, 0x78787879}};
    std::vector<std::vector<uint8_t>> damaged = {{whole.begin(), whole.end() - 1}, {whole.begin(), whole.begin() + 40}};
    for (const auto &[offset, value] : changes)
        write_big_endian_32(&damaged.emplace_back(whole)[offset], value);
    for (const std::vector<uint8_t> &data : damaged) {
        SCOPED_TRACE(&data - damaged.data());
        const size_t lines = count_in_log("is damaged");
        const int16_t sound = load_sound_definition(store(data));
        play_sound(sound, NONE, nullptr, 256);
        play_exclusive_sound(sound);
        EXPECT_NE(sound, NONE);
        EXPECT_FALSE(sound_is_playing(NONE));
        EXPECT_EQ(count_in_log("is damaged"), lines + 1);
        EXPECT_EQ(get_pending_error(), error_none);
    }
    EXPECT_EQ(load_sound_definition("gone"_tag), NONE);
    EXPECT_TRUE(handle_error());
}

TEST_F(sound_tags, of_a_list_end_at_its_count)
{
    sound_list_definition list = {.count = 3};
    for (auto &entry : list.entries)
        entry.sound_tag = no_tag;
    list.entries[2].sound_tag = list.entries[3].sound_tag = store(encode(default_sound_definition));
    make_definition_tag(sound_list_definitions, "shor"_tag, list);
    list.count = 60000;
    make_definition_tag(sound_list_definitions, "long"_tag, list);
    EXPECT_EQ(get_sound_list_sound(load_sound_list("shor"_tag), 1), NONE);
    EXPECT_NE(get_sound_list_sound(load_sound_list("shor"_tag), 2), NONE);
    EXPECT_EQ(get_sound_list_sound(load_sound_list("shor"_tag), 3), NONE);
    EXPECT_EQ(get_sound_list_sound(load_sound_list("long"_tag), 30), NONE);

    static std::vector<tag> needed;
    definition_group &lists = sound_list_definitions;
    lists.list_dependencies(load_sound_list("shor"_tag), [](tag group, tag sound, const int16_t *) {
        needed.insert(needed.end(), {group, sound});
    });
    EXPECT_EQ(std::exchange(needed, {}), (std::vector{"soun"_tag, list.entries[2].sound_tag}));
}

} // namespace
