#include "starter_game/screens/story_art.h"

#include "starter_game/art/art.h"
#include "starter_game/maps/maps.h"
#include "starter_game/screens/posters.h"

#include <array>

namespace starter_game {

using namespace vask;

namespace {

// An old man tells what happened.
poster draw_narrator(const poster &behind, int32_t frame, double angle)
{
    constexpr int32_t width = 180, height = 240;
    poster shown = behind.cut(230, 40, width, height).tinted({0.6, 0.56, 0.66});
    const picture figure = draw_figure(healer, figure_idles, frame, angle, 8.5);
    shown.draw((width - figure.width) / 2, 14, figure);
    for (int32_t i = 0; i < 3; ++i) {
        const paint gilding = i == 1 ? paint{244, 204, 104} : paint{120, 78, 30};
        for (int32_t x = i; x < width - i; ++x)
            for (int32_t y : {i, height - 1 - i})
                shown.blend(x, y, gilding, 1);
        for (int32_t y = i; y < height - i; ++y)
            for (int32_t x : {i, width - 1 - i})
                shown.blend(x, y, gilding, 1);
    }
    return shown;
}

// Dark where the report stands, with the outcome above the buttons.
poster prepare_for_report(poster shown, const char *outcome)
{
    for (int32_t y = 0; y < shown.height; ++y)
        for (int32_t x = 0; x < 470; ++x)
            shown.blend(x, y, {14, 14, 26}, 0.74 * std::min((470 - x) / 90.0, 1.0));
    constexpr area plate = {490, 43, 610, 83};
    const int32_t width = write(get_letters("titles"), outcome, 0, 0, [](int32_t, int32_t, double) {});
    shown.add_field(plate);
    shown.write_title(outcome, (plate.left + plate.right - width) / 2, plate.top + 8);
    return shown;
}

} // namespace

bool write_story_art(tag before_code, tag after_code, const std::string &name, const panoramas &views)
{
    const poster evening = {views.pixels[evening_before]}, morning = {views.pixels[morning_of_victory]},
                 night = {views.pixels[night_of_defeat]};
    const poster behind_text = evening.tinted(by_night), map_picture = evening.cut(20, 150, 377, 190);
    const poster narrator[] = {draw_narrator(evening, 0, 25), draw_narrator(evening, 1, 8), draw_narrator(evening, 2, 335)};
    collection_contents before = make_interface_collection(std::array{gold_letters, parchment});
    poster_wall wall(before, {&evening, &behind_text, &narrator[0]});
    wall.add("background", {&behind_text});
    wall.add("map", {&map_picture});
    wall.add("9,8,9", {&narrator[0], &narrator[1], &narrator[2]}); // how many seconds each is shown
    add_color_sequence(before);
    wall.add("opening", {&evening});

    collection_contents after = make_interface_collection(std::array{gold_letters, gold_letters, parchment});
    const poster won = prepare_for_report(morning, "Victory"), lost = prepare_for_report(night, "Defeat");
    poster_wall endings(after, {&won, &lost});
    endings.add("won", {&won});
    endings.add("lost", {&lost});
    add_color_sequence(after);
    return write_collection(before_code, ("before " + name).c_str(), before) &&
        write_collection(after_code, ("after " + name).c_str(), after);
}

std::future<panoramas> start_drawing_panoramas(const land_plan &plan, const outlook &seen)
{
    return std::async(std::launch::async, [=] { return draw_panoramas(land(plan), seen); });
}

campaign_art_in_work start_drawing_campaign_art()
{
    const outlook salt_road = {{42, 66, 2.6}, {43, 90}, morning_mist, // into the gorge
        {{swordsman, figure_walks, 11.4, -0.1, 186}, {swordsman, figure_walks, 10.6, 0.6, 190},
            {guide_figure, figure_idles, 8.2, -0.2, 330}, {porter_figure, figure_walks, 7.2, -1.1, 226},
            {porter_figure, figure_walks, 6.4, -1.7, 232}, {porter_figure, figure_walks, 5.7, -2.3, 238},
            {bowman, figure_idles, 6.2, 1.3, 210}, {swordsman, figure_walks, 5.2, -1.2, 214}},
        {{guide_figure, figure_celebrates, 6.4, 0.4, 340}, {porter_figure, figure_celebrates, 5.2, 2.4, 320}}, 12};
    const outlook quarry = {{48, 60, 2.4}, {48, 20}, thunderstorm, // up the ramp
        {{captain_figure, figure_taunts, 5.4, -1, 12, true}, {swordsman, figure_taunts, 7, -2.9, 14, true},
            {swordsman, figure_idles, 7.3, -2.1, 350, true}, {swordsman, figure_idles, 7.2, -0.2, 6, true},
            {swordsman, figure_taunts, 7, 0.7, 346, true}, {bowman, figure_idles, 8.6, -3, 10, true},
            {bowman, figure_idles, 8.8, 0.4, 352, true}, {powder_carrier_figure, figure_idles, 5.6, -2.3, 40, true},
            {looter_figure, figure_idles, 5.8, 1.4, 320, true}},
        {{villager_figure, figure_celebrates, 4.8, 1.6, 340}, {runner_figure, figure_celebrates, 5.1, 2.4, 330}}};
    return {start_drawing_panoramas(get_woods(), salt_road), start_drawing_panoramas(get_quarry(), quarry)};
}

bool write_campaign_art(campaign_art_in_work &art)
{
    return write_story_art(before_salt_road_art, after_salt_road_art, "the salt road", art.salt_road.get()) &&
        write_story_art(before_quarry_art, after_quarry_art, "the quarry", art.quarry.get());
}

} // namespace starter_game
