#include "sound/cd_audio.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/files.h"
#include "cseries/text.h"
#include "platform/files.h"
#include "platform/movie.h"
#include "platform/sound_output.h"
#include "sound/sound_definitions.h"
#include "sound/sound_driver.h"
#include "sound/sound_manager.h"

#include <algorithm>
#include <optional>

namespace vask {

namespace {

constexpr const char *track_folder = "music";
constexpr const char *track_extensions[] = {"ogg", "mp3", "wav", "flac"};
constexpr platform::file_root roots[] = {platform::file_root::game_folder, platform::file_root::disc};

struct track_request {
    int16_t track;
    bool loops, fades_in;
    int16_t fade_ticks;
};

struct {
    bool is_enabled;
    std::optional<track_request> requested, current;
    platform::sound_reader file;
    bool is_stopping;
    float level, level_per_tick;        // 0 to 1
    int32_t volume = full_sound_volume; // the player's, as last seen
} disc;

bool open_track(int16_t track)
{
    const char *fault = "there is no such track";
    for (const platform::file_root root : roots)
        for (const char *extension : track_extensions) {
            char path[maximum_path_length];
            bounded_sprintf(path, "%s\\%02d.%s", track_folder, track, extension);
            if (platform::find_entry(path, root) != platform::entry_kind::file)
                continue;
            if (disc.file.open(path, root))
                return true;
            fault = disc.file.get_fault();
        }
    log_message(nullptr, NONE, "Failed to play track, %s", fault);
    return false;
}

void end_track()
{
    platform::stop_voice(disc_voice);
    disc.file.close();
    disc.current.reset();
    disc.is_stopping = false;
}

bool accepts(const track_request &request)
{
    if (!disc.current)
        return true;
    return disc.is_stopping ? !request.fades_in : !disc.current->fades_in || disc.level >= 1;
}

void start_track(const track_request &request)
{
    end_track();
    if (!open_track(request.track))
        return;
    disc.current = request;
    const bool fades = request.fades_in && request.fade_ticks > 0;
    disc.level = fades ? 0 : 1;
    disc.level_per_tick = fades ? 1.0f / request.fade_ticks : 0;
}

// A track ends with its file; a queue that ran dry while the program was busy only pauses it.
void feed_track()
{
    if (platform::feed_voice(disc_voice, disc.file))
        return;
    if (const char *fault = disc.file.get_fault()) {
        log_message(nullptr, NONE, "Failed to play track, %s", fault);
        end_track();
    } else if (disc.current->loops) {
        if (!open_track(disc.current->track))
            end_track();
    } else if (platform::count_queued_blocks(disc_voice) == 0) {
        end_track();
    }
}

} // namespace

void initialize_cd_audio()
{
    disc.is_enabled = std::ranges::any_of(roots,
        [](platform::file_root root) { return platform::find_entry(track_folder, root) == platform::entry_kind::folder; });
    if (disc.is_enabled)
        register_atexit_function(__FILE__, __LINE__, close_cd_audio);
    else
        log_message(nullptr, NONE, "No disc in the drive!");
}

void close_cd_audio()
{
    end_track();
    disc.is_enabled = false;
}

void update_cd_audio(int16_t ticks)
{
    if (!disc.is_enabled || !sound_is_available())
        return;
    if (disc.current) {
        disc.level = std::clamp(disc.level + disc.level_per_tick * ticks, 0.0f, 1.0f);
        if (disc.is_stopping && disc.level <= 0)
            end_track();
    }
    if (disc.requested && accepts(*disc.requested)) {
        start_track(*disc.requested);
        disc.requested.reset();
    }
    if (!disc.current)
        return;
    if (get_sound_preferences())
        disc.volume = get_sound_volume();
    platform::set_voice_volume(disc_voice, disc.level * get_volume_gain(disc.volume));
    feed_track();
}

void play_cd_track(int16_t track, bool loops, bool fades_in, int16_t fade_ticks)
{
    disc.requested = {track, loops, fades_in, fade_ticks};
}

void pass_over_requested_track()
{
    if (disc.requested && !disc.requested->loops)
        disc.requested.reset();
}

void stop_cd_audio(int16_t fade_ticks)
{
    disc.requested.reset();
    if (fade_ticks <= 0 || !disc.current)
        return end_track();
    disc.is_stopping = true;
    disc.level_per_tick = -1.0f / fade_ticks;
}

} // namespace vask
