// The pictures around a map: behind its story, in the list of maps, and behind its report.
#pragma once

#include "cseries/codes.h"
#include "starter_game/screens/panorama.h"

#include <future>
#include <string>

namespace starter_game {

struct land_plan;

std::future<panoramas> start_drawing_panoramas(const land_plan &plan, const outlook &seen);

// A map's pre-game and post-game collection.
bool write_story_art(vask::tag before_code, vask::tag after_code, const std::string &name, const panoramas &views);

struct campaign_art_in_work {
    std::future<panoramas> salt_road, quarry;
};
campaign_art_in_work start_drawing_campaign_art();
bool write_campaign_art(campaign_art_in_work &art);

} // namespace starter_game
