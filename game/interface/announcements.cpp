#include "interface/announcements.h"

#include "definitions/string_definitions.h"
#include "interface/game_flow.h"
#include "simulation/presentation.h"
#include "sound/sound_definitions.h"
#include "sound/sound_manager.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int32_t ticks_between_announcements = 22;
constexpr int16_t of_campaigns[] = {announcement_casualty, announcement_casualties, announcement_unit_left,
    announcement_unit_joined, announcement_message, announcement_message_to_team};

struct {
    bool is_active;
    int16_t sounds, texts;
    int16_t playing_sound;
    int32_t delay; // ticks since the last one ended
    int32_t count;
    int16_t queue[4];
} announcements;

int16_t *find_queued(int16_t number)
{
    int16_t *end = announcements.queue + announcements.count, *found = std::find(announcements.queue, end, number);
    return found == end ? nullptr : found;
}

bool is_wanted(int16_t number)
{
    return announcements.is_active && game_data->game_time > 0 && !is_restoring_saved_game() &&
        (!game_has_option(option_campaign) || std::ranges::count(of_campaigns, number));
}

void announce(int16_t number)
{
    announcements.playing_sound = announcements.sounds == NONE ? NONE : get_sound_list_sound(announcements.sounds, number);
    if (announcements.playing_sound != NONE)
        play_sound(announcements.playing_sound, NONE, nullptr, normal_pitch);
    const char *text = get_string_from_list(announcements.texts, number);
    if (text[std::strspn(text, " ")])
        add_screen_message_text(false, NONE, text);
}

} // namespace

void initialize_announcements() { announcements = {}; }

void start_announcements_for_map()
{
    constexpr tag sounds = "inns"_tag;
    announcements = {
        .is_active = true,
        .sounds = find_tag("soli"_tag, sounds) == no_tag_identifier ? int16_t{NONE} : load_sound_list(sounds),
        .texts = load_string_list("ings"_tag),
        .playing_sound = NONE,
        .delay = ticks_between_announcements,
    };
}

void stop_announcements_for_map() { announcements.is_active = false; }

void queue_announcement(int16_t number)
{
    if (number == announcement_own_team_out && number >= get_string_list_count(announcements.texts)) // the data are older
        number = announcement_team_out;
    if (!is_wanted(number) || (number == announcement_casualty && find_queued(announcement_casualties)))
        return;
    if (int16_t *same = find_queued(number)) {
        if (number == announcement_casualty)
            *same = announcement_casualties;
        return;
    }
    if (announcements.count == std::ssize(announcements.queue))
        return;
    if (number == announcement_casualty && !announcements.count) // more may fall at once
        announcements.delay = 0;
    announcements.queue[announcements.count++] = number;
}

void update_announcements(int16_t ticks)
{
    if (!announcements.is_active)
        return;
    if (announcements.playing_sound != NONE) {
        if (!sound_is_playing(announcements.playing_sound)) {
            announcements.playing_sound = NONE;
            announcements.delay = 0;
        }
    } else if (announcements.delay < ticks_between_announcements) {
        announcements.delay += ticks;
    } else if (announcements.count) {
        announce(announcements.queue[0]);
        std::shift_left(announcements.queue, announcements.queue + announcements.count--, 1);
    }
}

} // namespace vask
