#include "editor/dialogs/sound_dialogs.h"

#include "cseries/text.h"
#include "editor/character_table.h"
#include "editor/list_editors.h"
#include "editor/prompts.h"
#include "editor/sound_utils/sound_intermediate.h"
#include "editor/sound_utils/wave_files.h"
#include "editor/tag_data.h"
#include "platform/sound_output.h"
#include "sound/ima4.h"

#include <algorithm>

namespace vask::editor {

namespace {

enum item { permutations_list = first_own_item, name_edit, skip_slider, skip_text, size_text, channels_text };
constexpr size_t most_permutations = 5; // that can be added; a sound that has more keeps them
constexpr int32_t longest_name = sizeof(sound_permutation::name) - 1;
constexpr int16_t preview_voice = 0;

// The lines that have an end and are not empty.
combo_entries list_subtitles(tag string_list)
{
    combo_entries entries = {"NONE"};
    std::vector<uint8_t> text;
    if (string_list == no_tag || !read_whole_tag(find_tag("stli"_tag, string_list), text))
        return entries;
    std::string line;
    for (const uint8_t code : text) {
        if (code != 0 && code != '\n' && code != '\r') {
            line += static_cast<char>(code);
        } else if (!line.empty()) {
            entries.push_back(get_shown_text(line));
            line.clear();
        }
    }
    return entries;
}

void set_name(sound_permutation &it, const std::string &shown_name)
{
    std::ranges::fill(it.name, 0);
    get_game_text(shown_name).copy(it.name, longest_name);
}

// Nothing, after a message, when the file can't be used.
std::optional<stored_permutation> import_wave_file(const std::string &path)
{
    std::vector<uint8_t> content;
    wave_file wave;
    if (const char *fault = read_chosen_file(path, content) ? read_wave_file(content, wave) : "error opening file!") {
        show_message(path + ": " + fault, "Error!", prompt_icon::error);
        return {};
    }
    if (wave.bits_per_sample != 16) {
        show_error("Only 16-bit wave files are supported");
        return {};
    }
    if (wave.sample_rate > UINT16_MAX) { // the sound's header has no room for it
        show_error("Only wave files of up to 65535 Hz are supported");
        return {};
    }

    sound_intermediate sound = {linear_sound, 16, wave.sample_rate, wave.channels, {wave.samples.begin(), wave.samples.end()}};
    if (!set_sound_intermediate_format(sound, ima4_sound)) {
        show_warning("We don't support %d channel sounds.", wave.channels);
        return {};
    }
    stored_permutation imported = {};
    const std::string file_name = path.substr(path.rfind('/') + 1);
    set_name(imported.permutation, file_name.substr(0, file_name.find('.')));
    imported.header = {.flags = sampled_sound_is_compressed,
        .bits_per_sample = 16,
        .bytes_per_sample_less_one = 1,
        .channels = wave.channels,
        .sample_rate = wave.sample_rate << 16,
        .packet_count = static_cast<uint32_t>(get_sound_intermediate_packet_count(sound))};
    imported.packets = std::move(sound.data);
    return imported;
}

struct CSoundListEntryDlg : item_dialog<sound_list_definition::entry> {
    using item_dialog::item_dialog;
    form describe(element &it) override { return {DDX_CachedTagCombo("Sound:", it.sound_tag, "soun"_tag)}; }
};

} // namespace

CSoundDlg::CSoundDlg(tag group, tag subgroup, QWidget *parent) : definition_dialog(group, subgroup, parent)
{
    if (!platform::open_sound_output(1))
        show_message("DirectSoundCreate failed!", "Error");
}

CSoundDlg::~CSoundDlg() { platform::close_sound_output(); }

form CSoundDlg::describe(sound_definition &it)
{
    const auto change_subtitles = [this, &it] {
        it.subtitle_list = NONE;
        refill(&it.subtitle_index);
    };
    const form settings = {
        DDX_ComboIndexOffset("Loudness:", it.loudness, 0, {"Quiet", "Normal", "Loud", "Narration"}),
        DDX_CachedTagCombo("Subtitle String List:", it.subtitle_list_tag, "stli"_tag).on_change(change_subtitles),
        DDX_ComboIndexOffset("Subtitle String:", it.subtitle_index, 1,
            [this, &it] { return list_subtitles(get_chosen_tag(&it.subtitle_list_tag)); })
            .enabled_by(&it.subtitle_list_tag),
        DDX_Fraction("Play Fraction:", it.play_fraction),
        DDX_ShortFixed("External Frequency Modifier:", it.external_frequency_modifier),
        DDX_ShortFixedRange("Pitch:", it.pitch_lower_bound, it.pitch_range),
        DDX_ShortFixedRange("Volume:", it.volume_lower_bound, it.volume_range),
        group("Flags",
            flag_checks(it.flags,
                {
                    {"Cannot Be Restarted", sound_cannot_be_restarted},
                    {"Can Occupy Multiple Channels", sound_can_occupy_multiple_channels},
                    {"Stopped when source disappears", sound_stops_with_its_source},
                    {"Cannot Be Obstructed By Media", sound_cannot_be_obstructed_by_media},
                    {"All permutations use the same subtitle", sound_has_one_subtitle},
                })),
    };
    return {columns({settings, {describe_permutations()}})};
}

field CSoundDlg::describe_permutations()
{
    const auto has_selection = [this] { return get_selected() != nullptr; };
    const auto has_room = [this] { return permutations.size() < most_permutations; };
    const auto play = [this] { play_selected(); };
    return group("Permutations",
        {
            list_box(permutations_list, "", play)
                .on_load([this] {
                    show_list(0);
                    show_selected();
                })
                .on_change([this] { offer_name(); }),
            row({
                button("Add", [this] { import_permutation(); }).enabled_when(has_room),
                button("Duplicate", [this] { append_permutation(*get_selected()); })
                    .enabled_when(has_room)
                    .enabled_when(has_selection),
                button("Delete", [this] { delete_selected(); }).enabled_when(has_selection),
            }),
            text_edit(name_edit, "Name:", longest_name).on_change([this] { rename_selected(); }).enabled_when(has_selection),
            row({slider(skip_slider, "Skip Fraction:").on_change([this] { take_skip_fraction(); }), static_text(skip_text)})
                .enabled_when(has_selection),
            headed_row({
                button("▶ Play", play).enabled_when(has_selection),
                static_text(size_text).shown_when(has_selection),
                static_text(channels_text).shown_when(has_selection),
            }),
        });
}

bool CSoundDlg::decode(const std::vector<uint8_t> &data) { return decode_sound(data, definition, permutations); }

void CSoundDlg::encode(std::vector<uint8_t> &data)
{
    if (permutations_have_changed)
        data = encode_sound(definition, permutations);
    else
        definition_dialog::encode(data);
}

stored_permutation *CSoundDlg::get_selected()
{
    const int32_t row = get_control_value(window, permutations_list);
    return row < 0 ? nullptr : &permutations[static_cast<size_t>(row)];
}

void CSoundDlg::show_list(int32_t selected)
{
    std::vector<std::string> names;
    for (const stored_permutation &it : permutations)
        names.push_back(get_shown_name(it.permutation.name));
    set_list_rows(window, permutations_list, names, std::min(selected, static_cast<int32_t>(names.size()) - 1));
}

void CSoundDlg::show_selected()
{
    static const stored_permutation nothing = {};
    const stored_permutation &it = get_selected() ? *get_selected() : nothing;
    const std::string kilobytes = show_decimal(static_cast<double>(it.packets.size()) / 1024, 1);
    set_dialog_item_text(window, name_edit, get_shown_name(it.permutation.name));
    set_dialog_item_text(window, size_text, fill_text("%d-bit, %sK", {it.header.bits_per_sample, kilobytes}));
    set_dialog_item_text(window, channels_text, it.header.channels > 1 ? "stereo" : "mono");
    set_slider(window, skip_slider, 0, UINT16_MAX, it.permutation.skip_fraction);
    show_skip_fraction();
}

void CSoundDlg::show_skip_fraction()
{
    set_dialog_item_text(window, skip_text, show_percentage(get_control_value(window, skip_slider), UINT16_MAX));
}

// What is typed next renames the selected permutation.
void CSoundDlg::offer_name()
{
    show_selected();
    apply_rules();
    select_dialog_item_text(window, name_edit, whole_text_start, whole_text_end);
    focus_dialog_item(window, name_edit);
}

void CSoundDlg::import_permutation()
{
    const std::string path = choose_file_to_open("Select a sound file to import", "Wave files (*.wav)");
    if (std::optional<stored_permutation> imported = path.empty() ? std::nullopt : import_wave_file(path))
        append_permutation(std::move(*imported));
}

void CSoundDlg::append_permutation(stored_permutation added)
{
    permutations.push_back(std::move(added));
    permutations_have_changed = true;
    show_list(static_cast<int32_t>(permutations.size()) - 1);
    offer_name();
}

void CSoundDlg::delete_selected()
{
    const int32_t row = get_control_value(window, permutations_list);
    permutations.erase(permutations.begin() + row);
    permutations_have_changed = true;
    show_list(row);
    show_selected();
}

void CSoundDlg::rename_selected()
{
    const std::string typed = get_dialog_item_text(window, name_edit);
    if (!confirm_characters("Name:", typed))
        return show_selected();
    set_name(get_selected()->permutation, typed);
    if (const std::string stored = get_shown_name(get_selected()->permutation.name); stored != typed)
        set_dialog_item_text(window, name_edit, stored);
    permutations_have_changed = true;
    show_list(get_control_value(window, permutations_list));
}

void CSoundDlg::take_skip_fraction()
{
    get_selected()->permutation.skip_fraction = static_cast<uint16_t>(get_control_value(window, skip_slider));
    permutations_have_changed = true;
    show_skip_fraction();
}

// At its own rate, which the game doesn't heed.
void CSoundDlg::play_selected()
{
    platform::stop_voice(preview_voice);
    const stored_permutation &it = *get_selected();
    const uint32_t rate = it.header.sample_rate >> 16;
    if (!(it.header.flags & sampled_sound_is_compressed) || it.header.channels < 1 || it.header.channels > 2 || rate == 0)
        return;
    const std::vector<int16_t> samples = expand_packets(it.packets, it.header.channels);
    if (samples.empty())
        return;
    platform::set_voice_speed(preview_voice, static_cast<float>(rate) / platform::sound_rate);
    platform::queue_samples(preview_voice, samples.data(), static_cast<int32_t>(samples.size()), it.header.channels == 2);
}

form CSoundListDlg::describe(sound_list_definition &it)
{
    return {DDX_ListEditor<CSoundListEntryDlg>(
        it.entries, it.count, &sound_list_definition::entry::sound_tag, "soun"_tag, "Sound #", {.sound_tag = no_tag})};
}

form CAmbientSoundDlg::describe(ambient_sound_definition &it)
{
    return {
        DDX_CachedTagCombo("Background Sound:", it.background_sound_tag, "soun"_tag),
        DDX_WorldDistance("Inner Radius:", it.inner_radius),
        DDX_WorldDistance("Outer Radius:", it.outer_radius),
        DDX_CachedTagCombo("Random Sound:", it.random_sound_tag, "soun"_tag),
        DDX_ShortSecondsRange("Period (seconds):", it.random_period_lower_bound, it.random_period_range),
        DDX_WorldDistance("Random Sound Radius:", it.random_sound_radius),
    };
}

} // namespace vask::editor
