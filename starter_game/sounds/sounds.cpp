#include "starter_game/sounds/sounds.h"

#include "platform/files.h"
#include "simulation/match/announcement_numbers.h"
#include "simulation/units/monster_definitions.h"
#include "sound/sound_definitions.h"
#include "starter_game/art/art.h"
#include "starter_game/sounds/music.h"
#include "starter_game/sounds/noises.h"
#include "starter_game/units/weapons.h"
#include "starter_game/writers/movie_writer.h"

#include <algorithm>
#include <functional>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

// A battle has five channels. What happens often is short and quiet, so that what matters pushes it out.
struct recipe {
    tag code;
    std::string name;
    std::function<wave(dice &)> make;
    double peak;
    int32_t permutations;
    sound_loudness loudness;
    uint32_t flags;
    double chance = 1;
};

constexpr uint32_t many = sound_can_occupy_multiple_channels | sound_cannot_be_obstructed_by_media;
constexpr uint32_t one = sound_cannot_be_restarted | sound_cannot_be_obstructed_by_media;

wave make_signal(const char *tune, double beat) { return play_horn(tune, beat).echo(0.3, 0.07); }

// clang-format off
const recipe noises[] = {
    {"swin"_tag, "swing", make_swing, 0.22, 4, loudness_quiet, many, 0.7},
    {"hit "_tag, "hit", make_hit, 0.36, 5, loudness_normal, many},
    {"clan"_tag, "clang", make_clang, 0.38, 5, loudness_normal, many},
    {"twan"_tag, "bowstring", make_bowstring, 0.3, 4, loudness_normal, many},
    {"whiz"_tag, "arrow in flight", make_arrow_flight, 0.13, 3, loudness_quiet, many, 0.6},
    {"thuk"_tag, "arrow lands", make_arrow_landing, 0.3, 4, loudness_quiet, many},
    {"fuse"_tag, "fuse", make_fuse, 0.16, 3, loudness_quiet, sound_stops_with_its_source},
    {"bump"_tag, "bump", make_bump, 0.22, 4, loudness_quiet, 0},
    {"fall"_tag, "fall", make_fall, 0.28, 4, loudness_normal, many},
    {"blas"_tag, "blast", make_blast, 0.38, 4, loudness_loud, many},
    {"spar"_tag, "lightning", make_spark, 0.36, 3, loudness_loud, many},
    {"spli"_tag, "splinters", make_splinters, 0.4, 3, loudness_normal, 0},
    {"spla"_tag, "splash", make_splash, 0.3, 4, loudness_quiet, many},
    {"chim"_tag, "chimes", make_chimes, 0.22, 3, loudness_normal, one},
    {"bird"_tag, "birds", make_bird, 0.1, 5, loudness_quiet, one},
    {thunder_sound, "thunder", make_thunder, 0.55, 3, loudness_loud, many},
    {"hatt"_tag, "signal to attack", [](dice &roll) { return make_signal(roll(0, 1) < 0.5 ? "-7 0:2" : "-7 -7 0:2", 0.1); },
        0.24, 4, loudness_loud, one},
    {"hmov"_tag, "signal to march", [](dice &roll) { return play_drum(roll(0, 1) < 0.5 ? "9 4" : "9 9 4", 0.09); },
        0.3, 4, loudness_loud, one},
};

// Heard wherever the listener is, and always at their own pitch.
const recipe signals[] = {
    {reminder_sound, "reminder", [](dice &) { return play_harp("7 12", 0.16); }, 0.35},
    {horn_sound, "horn", [](dice &) { return play_horn("-12:2 -5 0:5", 0.2).echo(0.5, 0.25); }, 0.5},
    {"bell"_tag, "time runs out", [](dice &) { return make_bell(get_pitch(0), 0.35); }, 0.4},
    {"alar"_tag, "alarm", [](dice &) { return make_signal("0 -5 0 -5 0:3", 0.13); }, 0.4},
    {"over"_tag, "game over", [](dice &) { return make_signal("0:2 -5:2 -12:5", 0.18); }, 0.45},
    {"loss"_tag, "loss", [](dice &) { return play_drum("0", 0.2); }, 0.4},
    {"losm"_tag, "losses", [](dice &) { return play_drum("0 -2", 0.22); }, 0.45},
    {"gain"_tag, "gain", [](dice &) { return play_harp("0 7 12", 0.09); }, 0.32},
    {"gone"_tag, "parting", [](dice &) { return play_harp("7 3 0", 0.11); }, 0.32},
    {"note"_tag, "message", [](dice &) { return make_bell(get_pitch(12), 0.08); }, 0.22},
};

constexpr struct {
    announcement occasion;
    tag sound;
} announcement_sounds[] = {
    {announcement_five_minutes_left, "bell"_tag},
    {announcement_one_minute_left, "bell"_tag},
    {announcement_30_seconds_left, "bell"_tag},
    {announcement_one_capture_short, "alar"_tag},
    {announcement_sudden_death, "alar"_tag},
    {announcement_game_over, "over"_tag},
    {announcement_casualty, "loss"_tag},
    {announcement_casualties, "losm"_tag},
    {announcement_single_player_out, "gone"_tag},
    {announcement_team_out, "gone"_tag},
    {announcement_flag_taken, "gain"_tag},
    {announcement_flag_contested, "gone"_tag},
    {announcement_flag_lost, "alar"_tag},
    {announcement_ball_taken, "gain"_tag},
    {announcement_ball_contested, "gone"_tag},
    {announcement_ball_lost, "alar"_tag},
    {announcement_unit_left, "gone"_tag},
    {announcement_unit_joined, "gain"_tag},
    {announcement_message, "note"_tag},
    {announcement_message_to_team, "note"_tag},
    {announcement_own_team_scored, "gain"_tag},
    {announcement_other_team_scored, "gone"_tag},
    {announcement_battle_begins, horn_sound},
    {announcement_allied, "gain"_tag},
    {announcement_no_longer_allied, "gone"_tag},
    {announcement_own_team_out, "gone"_tag},
};

struct ambience {
    tag code;
    const char *name;
    wave (*make)(dice &); // null: no background
    double peak;
    int16_t inner_radius = 6144, outer_radius = 10240;
    tag random_sound = no_tag;
    int16_t period = 0; // ticks, and up to twice as many
};
constexpr ambience ambiences[] = {
    {wind_ambience, "wind", make_wind, 0.1},
    {rain_ambience, "rain", make_rain, 0.11},
    {river_ambience, "river", make_river, 0.12, 1536, 9216},
    {woods_ambience, "woods", nullptr, 0, 4096, 9216, "bird"_tag, 110},
    {storm_ambience, "storm", make_storm, 0.28, 20000, 24576, thunder_sound, 330},
    {"amfi"_tag, "fire", make_fire, 0.26, 3072, 12288},
    {"wisc"_tag, "morning of victory", make_morning, 0.22},
    {"losc"_tag, "night of defeat", make_night, 0.3},
};

constexpr struct {
    tag code;
    const char *name;
    piece played;
    int32_t times = 1; // for as long as a text goes by, and no longer, as the text's end waits for the music's
} pieces[] = {
    {"mamm"_tag, "evening air", evening_air}, {"mamn"_tag, "river song", river_song}, {"mamo"_tag, "lament", lament},
    {"mamp"_tag, "homeward", homeward}, {"pean"_tag, "the end", homeward, 2}, {story_sound, "prelude", story_prelude, 3},
};

constexpr vowel ah = {730, 1150}, oh = {500, 860}, oo = {340, 780}, eh = {540, 1750}, ee = {330, 2100}, uh = {600, 1180},
                mm = {260, 1000};

// Each kind of unit has them all, in its own voice. The letter ends their code.
const struct {
    char letter;
    const char *name;
    call said;
    double peak, chance;
    sound_loudness loudness;
} calls[] = {
    {'a', "attacks", {0.2, 0.04, ah, ah, {1.35, 1.55, 1.2}, {0.3, 1, 0.9, 0.5, 0}}, 0.34, 1, loudness_loud},
    {'g', "goes", {0.24, 0, ah, ee, {1.05, 1.2, 1.1, 0.9}, {0, 1, 0.9, 0.6, 0}}, 0.27, 1, loudness_loud},
    {'s', "listens", {0.2, 0.03, mm, mm, {0.95, 1, 1.3}, {0.2, 1, 0.9, 0.8, 0}}, 0.2, 1, loudness_loud},
    {'o', "is sorry", {0.32, 0, oh, oo, {1.4, 1.3, 0.95, 0.85}, {0, 1, 0.8, 0.5, 0}}, 0.28, 0.8, loudness_normal},
    {'h', "protests", {0.28, 0.05, eh, ee, {1.4, 1.75, 1.5, 1.15}, {0.3, 1, 1, 0.6, 0}}, 0.32, 0.6, loudness_normal},
    {'k', "triumphs", {0.3, 0.04, ah, ah, {1.5, 1.3, 1.45, 1.1}, {0.4, 1, 0.1, 0.1, 0.9, 0.6, 0}}, 0.28, 0.4, loudness_normal},
    {'u', "is hurt", {0.13, 0, uh, oo, {1.35, 1.1, 0.85}, {0, 1, 0.7, 0.3, 0}}, 0.3, 0.6, loudness_normal},
    {'d', "dies", {0.5, 0, ah, uh, {1.5, 1.6, 1.25, 0.95, 0.7}, {0, 1, 0.9, 0.7, 0.5, 0.25, 0}}, 0.34, 0.85, loudness_normal},
    {'c', "cheers", {0.5, 0.05, oo, eh, {1.2, 1.6, 1.7, 1.4}, {0.3, 0.8, 1, 1, 0.7, 0}}, 0.28, 0.5, loudness_normal},
    {'t', "chants", {0.5, 0, oh, mm, {1, 1, 1.12, 1.12}, {0, 0.8, 1, 0.8, 0.5, 0}}, 0.2, 1, loudness_normal},
};
constexpr double voice_pitches[number_of_soldier_kinds] = {112, 142, 86, 190};

struct sound_of {
    tag thing, sound;
};
constexpr sound_of flight_sounds[] = {{flying_arrow, "whiz"_tag}, {thrown_bomb, "fuse"_tag}, {called_lightning, "fuse"_tag}};
constexpr sound_of rebound_sounds[] = {{thrown_bomb, "bump"_tag}, {carried_bomb, "bump"_tag}, {"ston"_tag, "bump"_tag}};
constexpr sound_of group_sounds[] = {
    {wound_group, "hit "_tag}, {parry_group, "clan"_tag}, {"stuc"_tag, "thuk"_tag}, {burst_group, "blas"_tag},
    {"zapp"_tag, "spar"_tag}, {"heal"_tag, "chim"_tag}, {splash_group, "spla"_tag}, {splinter_group, "spli"_tag},
    {"gore"_tag, "fall"_tag}, {"inti"_tag, "chim"_tag}, {"into"_tag, "chim"_tag}, {"inte"_tag, "chim"_tag},
};
// clang-format on

tag find_sound(std::span<const sound_of> sounds, tag thing)
{
    const auto found = std::ranges::find(sounds, thing, &sound_of::thing);
    return found == sounds.end() ? no_tag : found->sound;
}

tag get_call(int32_t kind, char letter)
{
    return change_last_letter(figure_arts[get_manner(static_cast<figure_kind>(kind))].collection, letter);
}

bool write_sound(tag code, const std::string &name, sound_definition settings, std::span<const stored_permutation> permutations)
{
    settings.subtitle_list_tag = no_tag;
    return write_tag("soun"_tag, code, name.c_str(), 1, encode_sound(settings, permutations));
}

bool write_plain_sound(
    tag code, const std::string &name, std::span<const int16_t> samples, int32_t channels, sound_loudness loudness)
{
    sound_definition settings = default_sound_definition;
    settings.loudness = loudness;
    settings.flags = sound_cannot_be_obstructed_by_media;
    const stored_permutation only = compress_permutation(name.c_str(), samples, channels);
    return write_sound(code, name, settings, {&only, 1});
}

// No two plays are quite alike.
bool write_varied_sound(const recipe &it)
{
    sound_definition settings = default_sound_definition;
    settings.flags = it.flags;
    settings.loudness = it.loudness;
    settings.play_fraction = static_cast<uint16_t>(it.chance * 65535);
    settings.pitch_lower_bound = 244;
    settings.pitch_range = 25;
    settings.volume_lower_bound = 216;
    settings.volume_range = 41;
    dice roll{it.code};
    std::vector<stored_permutation> permutations;
    for (int32_t number = 1; number <= it.permutations; ++number)
        permutations.push_back(
            compress_permutation(std::to_string(number).c_str(), to_samples(it.make(roll).round_off().level(it.peak)), 1));
    return write_sound(it.code, it.name, settings, permutations);
}

bool write_signal(const recipe &it)
{
    dice roll{it.code};
    return write_plain_sound(it.code, it.name, to_samples(it.make(roll).round_off().level(it.peak)), 1, loudness_narration);
}

bool write_voice(int32_t kind)
{
    return std::ranges::all_of(calls, [=](const auto &it) {
        return write_varied_sound({get_call(kind, it.letter), std::string(figure_arts[kind].name) + ' ' + it.name,
            [&](dice &roll) { return make_call(it.said, voice_pitches[kind], roll); }, it.peak, 3, it.loudness, one,
            it.chance});
    });
}

bool write_ambience(const ambience &it)
{
    ambient_sound_definition definition = default_ambient_sound_definition;
    definition.inner_radius = it.inner_radius;
    definition.outer_radius = it.outer_radius;
    definition.random_sound_tag = it.random_sound;
    definition.random_period_lower_bound = definition.random_period_range = it.period;
    if (it.make) {
        dice roll{it.code};
        definition.background_sound_tag = change_last_letter(it.code, '~');
        if (!write_plain_sound(
                definition.background_sound_tag, it.name, to_samples(it.make(roll).level(it.peak)), 1, loudness_normal))
            return false;
    }
    return write_tag("amso"_tag, it.code, it.name, 1, encode_definition(ambient_sound_definitions, definition));
}

bool write_announcements()
{
    sound_list_definition list = default_sound_list_definition;
    for (const auto &[number, sound] : announcement_sounds) {
        while (list.count <= number)
            list.entries[list.count++].sound_tag = no_tag;
        list.entries[number].sound_tag = sound;
    }
    return write_tag("soli"_tag, "inns"_tag, "announcements", 1, encode_definition(sound_list_definitions, list));
}

} // namespace

tag get_flight_sound(tag projectile) { return find_sound(flight_sounds, projectile); }
tag get_rebound_sound(tag projectile) { return find_sound(rebound_sounds, projectile); }

tag get_group_sound(tag group)
{
    for (int32_t kind = 0; kind < number_of_figure_kinds; ++kind) {
        if (group == get_death_group(figure_arts[kind].collection))
            return "fall"_tag; // he cries out as his pictures begin
        if (group == get_violent_death_group(figure_arts[kind].collection))
            return get_call(kind, 'd');
    }
    return find_sound(group_sounds, group);
}

void give_voice(monster_definition &monster, figure_kind kind)
{
    const struct {
        monster_sound_kind occasion;
        tag sound;
    } slots[number_of_monster_sounds] = {
        {sound_attack_order, get_call(kind, 'a')},
        {sound_multiple_attack_order, "hatt"_tag},
        {sound_move_order, get_call(kind, 'g')},
        {sound_multiple_move_order, "hmov"_tag},
        {sound_selection, get_call(kind, 's')},
        {sound_hit_friendly_unit, get_call(kind, 'o')},
        {sound_hit_by_friendly_unit, get_call(kind, 'h')},
        {sound_attack_obstructed_by_friendly_unit, get_call(kind, 'h')},
        {sound_caused_enemy_death, get_call(kind, 'k')},
        {sound_caused_friendly_death, get_call(kind, 'o')},
    };
    for (int32_t i = 0; i < number_of_monster_sounds; ++i) {
        monster.sound_kinds[i] = slots[i].occasion;
        monster.sound_tags[i] = slots[i].sound;
    }
}

void add_frame_sounds(sequence_header &header, figure_kind kind, figure_sequence sequence)
{
    switch (sequence) {
    case figure_attacks:
        header.key_frame_sound_tag = kind == bowman ? "twan"_tag : kind == healer ? get_call(kind, 't') : "swin"_tag;
        break;
    case figure_flinches: header.first_frame_sound_tag = get_call(kind, 'u'); break;
    case figure_dies: header.first_frame_sound_tag = get_call(kind, 'd'); break;
    case figure_taunts: header.first_frame_sound_tag = get_call(kind, 'k'); break;
    case figure_celebrates: header.first_frame_sound_tag = get_call(kind, 'c'); break;
    default: break;
    }
}

bool write_sound_tags()
{
    for (int32_t kind = 0; kind < number_of_soldier_kinds; ++kind)
        if (!write_voice(kind))
            return false;
    for (const auto &it : pieces) {
        const std::vector<int16_t> once = play_piece(it.played);
        std::vector<int16_t> music;
        for (int32_t time = 0; time < it.times; ++time)
            music.insert(music.end(), once.begin(), once.end());
        if (!write_plain_sound(it.code, it.name, music, 2, loudness_narration))
            return false;
    }
    return std::ranges::all_of(noises, write_varied_sound) && std::ranges::all_of(signals, write_signal) &&
        std::ranges::all_of(ambiences, write_ambience) && write_announcements();
}

bool write_music_tracks()
{
    static_assert(march_track == 2);
    return platform::create_folder("music") == platform::file_ok && write_music("music\\02.flac", play_piece(march));
}

} // namespace starter_game
