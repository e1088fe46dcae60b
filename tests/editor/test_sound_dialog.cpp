#include "editor/sound_utils/sound_intermediate.h"
#include "editor/tag_group_editors.h"
#include "platform/clock.h"
#include "platform/sound_output.h"
#include "sound/ima4.h"
#include "sound/sound_definitions.h"
#include "tests/editor/editor_test.h"

#include <cmath>
#include <fstream>

using namespace vask;
using namespace vask::editor;
using texts = std::vector<std::string>;

namespace {

std::string little_endian(uint32_t value, size_t size) { return {reinterpret_cast<const char *>(&value), size}; }

std::string chunk(const char *name, const std::string &content)
{
    return name + little_endian(static_cast<uint32_t>(content.size()), 4) + content + std::string(content.size() % 2, 0);
}

int16_t get_tone(int32_t frame, int32_t channel)
{
    return static_cast<int16_t>((channel ? -3000 : 6000) * std::sin(frame / 12.0));
}

std::string make_wave(int32_t frames, int32_t channels, uint32_t bits = 16, uint32_t rate = 22050)
{
    std::string samples;
    for (int32_t i = 0; i < frames * channels; ++i)
        samples += little_endian(get_tone(i / channels, i % channels), 2);
    const std::string format =
        little_endian(1, 2) + little_endian(channels, 2) + little_endian(rate, 4) + std::string(6, 0) + little_endian(bits, 2);
    return chunk("RIFF", "WAVE" + chunk("note", "odd") + chunk("fmt ", format) + chunk("data", samples));
}

struct sound_dialog : editor_test {
    static constexpr tag group = "soun"_tag, code = "clap"_tag;
    std::unique_ptr<CTagDialog> dialog;

    sound_dialog()
    {
        platform::use_stepped_clock(0);
        open(to_text(get_tag_group_default(group)));
    }
    ~sound_dialog() override
    {
        dialog.reset();
        platform::use_real_clock();
    }

    void open(const std::string &data)
    {
        dialog.reset();
        make_tag(group, code, "clap", data);
        dialog = open_editor(group, code);
    }
    void import(const std::string &content, const char *name = "sound.wav")
    {
        chosen_file = folder.path + "/" + name;
        std::ofstream(chosen_file) << content;
        click(dialog->window, "Add");
    }
    std::vector<uint8_t> save()
    {
        EXPECT_TRUE(dialog->save());
        const std::string data = read_tag(find_tag(group, code));
        return {data.begin(), data.end()};
    }
    std::vector<stored_permutation> save_permutations()
    {
        sound_definition definition;
        std::vector<stored_permutation> permutations;
        EXPECT_TRUE(decode_sound(save(), definition, permutations));
        return permutations;
    }
};

} // namespace

TEST_F(sound_dialog, imports_wave_files_as_packets)
{
    import(make_wave(100, 1), "thunder.clap.wav");
    import(make_wave(65, 2, 16, 44100), "a name that is too long for its place.wav");
    EXPECT_EQ(get_entries(dialog->window, "Permutations"), (texts{"thunder", "a name that is too long f"}));
    EXPECT_EQ(get_text(dialog->window, "▶ Play") + get_text(dialog->window, "▶ Play > 16-bit, 0.1K"), "16-bit, 0.1Kstereo");
    const std::vector<uint8_t> data = save();
    ASSERT_EQ(data.size(), 192 + 68 + 136);
    const std::pair<size_t, uint32_t> words[] = {{20, 128}, {24, 64 + 68 + 136}, {36, 2}, {40, 64}, {44, 64}, {128, 1},
        {132, 0x00100001}, {144, 2}, {168, 0x00020000}, {172, 44100u << 16}, {176, 4}};
    for (const auto &[offset, value] : words)
        EXPECT_EQ(read_big_endian_32(&data[offset]), value) << offset;
    const std::vector<int16_t> stereo = expand_packets(std::span(data).last(136), 2);
    for (int32_t i = 0; i < 2 * 65; ++i)
        ASSERT_NEAR(stereo[i], get_tone(i / 2, i % 2), 300) << i;
}

TEST_F(sound_dialog, refuses_other_files_and_changes_nothing)
{
    const std::vector<uint8_t> before = save();
    const std::string good = make_wave(100, 1);
    const std::pair<std::string, std::string> cases[] = {
        {make_wave(100, 1, 8), "Only 16-bit wave files are supported"},
        {make_wave(100, 1, 24, 96000), "Only 16-bit wave files are supported"},
        {make_wave(100, 0), "We don't support 0 channel sounds."},
        {make_wave(100, 3), "We don't support 3 channel sounds."},
        {make_wave(100, 1, 16, 96000), "Only wave files of up to 65535 Hz are supported"},
        {good.substr(0, good.size() - 1), "sound.wav: error in WAVE file"},
        {chunk("RIFF", "WAVE" + chunk("fmt ", "short") + chunk("data", "")), "sound.wav: error in WAVE file"},
        {chunk("RIFF", "TUNE"), "sound.wav: not a valid WAVE file"},
        {"", "sound.wav: not a valid WAVE file"},
    };
    for (const auto &[content, message] : cases) {
        import(content);
        ASSERT_EQ(messages.size(), 1) << message;
        EXPECT_TRUE(std::exchange(messages, {})[0].ends_with(message)) << message;
    }
    import(good, "no folder/sound.wav");
    EXPECT_EQ(messages, texts{chosen_file + ": error opening file!"});
    EXPECT_EQ(save(), before);
}

TEST_F(sound_dialog, keeps_up_to_five_permutations_in_their_order)
{
    import(make_wave(64, 1));
    for (const char *name : {"b", "c", "d", "e"}) {
        click(dialog->window, "Duplicate");
        type_text(dialog->window, "Name:", name);
    }
    move_slider(dialog->window, "Skip Fraction:", 32768);
    EXPECT_EQ(get_text(dialog->window, "Skip Fraction:"), "50.0%");
    EXPECT_FALSE(is_enabled(dialog->window, "Add") || is_enabled(dialog->window, "Duplicate"));
    open(to_text(save()));
    click(dialog->window, "Delete");
    EXPECT_EQ(get_entries(dialog->window, "Permutations"), (texts{"b", "c", "d", "e"}));
    EXPECT_EQ(save().size(), 64 + 4 * (64 + 34));
    EXPECT_EQ(save_permutations().back().permutation.skip_fraction, 32768);
    choose(dialog->window, "Permutations", "e");
    EXPECT_EQ(get_text(dialog->window, "Name:") + get_text(dialog->window, "Skip Fraction:"), "e50.0%");
    answer = false;
    type_text(dialog->window, "Name:", "é€");
    EXPECT_EQ(get_text(dialog->window, "Name:"), "e");
    answer = true;
    type_text(dialog->window, "Name:", "é€");
    EXPECT_EQ(get_entries(dialog->window, "Permutations").back() + get_text(dialog->window, "Name:"), "é?é?");
}

TEST_F(sound_dialog, keeps_more_permutations_than_it_can_add_and_refuses_damaged_sounds)
{
    const std::vector<uint8_t> seven =
        encode_sound(default_sound_definition, std::vector(7, compress_permutation("p", std::vector<int16_t>(64), 1)));
    open(to_text(seven));
    type_text(dialog->window, "Name:", "q");
    EXPECT_EQ(save_permutations().size(), 7);
    for (const size_t offset : {20, 24, 36, 40, 44, 64 + 7 * 32 + 16}) {
        open(to_text(seven).replace(offset, 1, {8}));
        EXPECT_FALSE(dialog->save());
        EXPECT_EQ(std::exchange(messages, {}), texts{"Error reading tag file!"}) << offset;
    }
}

TEST_F(sound_dialog, offers_the_ended_lines_of_its_string_list)
{
    make_tag("stli"_tag, "talk"_tag, "talk", std::string("Hello\r\rWorld\0rest", 17));
    open(to_text(get_tag_group_default(group)));
    choose(dialog->window, "Subtitle String List:", "talk");
    EXPECT_EQ(get_entries(dialog->window, "Subtitle String:"), (texts{"NONE", "Hello", "World"}));
    choose(dialog->window, "Subtitle String:", "World");
    EXPECT_EQ(read_big_endian_16(&save()[18]), 1);
    EXPECT_EQ(read_big_endian_32(&save()[32]), 0xFFFFFFFF);
}

TEST_F(sound_dialog, plays_a_permutation_at_its_own_rate)
{
    import(make_wave(44100, 2, 16, 44100));
    click(dialog->window, "▶ Play");
    platform::step_clock(900);
    EXPECT_EQ(platform::count_queued_blocks(0), 1);
    platform::step_clock(200);
    EXPECT_EQ(platform::count_queued_blocks(0), 0);
}

TEST(sound_intermediate, changes_the_width_of_samples)
{
    sound_intermediate sound = {linear_sound, 16, 22050, 1, {0x00, 0x80, 0xFF, 0x7F, 0, 0}};
    ASSERT_TRUE(set_sound_intermediate_bits_per_sample(sound, 8));
    EXPECT_EQ(sound.data, (std::vector<uint8_t>{0, 255, 128}));
    ASSERT_TRUE(set_sound_intermediate_bits_per_sample(sound, 16));
    EXPECT_EQ(sound.data, (std::vector<uint8_t>{0x00, 0x80, 0x00, 0x7F, 0, 0}));
    ASSERT_TRUE(set_sound_intermediate_format(sound, ima4_sound));
    EXPECT_EQ(get_sound_intermediate_sample_count(sound), 1);
    ASSERT_TRUE(set_sound_intermediate_format(sound, linear_sound));
    EXPECT_EQ(get_sound_intermediate_sample_count(sound), 64);
}
