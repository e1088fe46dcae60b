#include "starter_game/maps/cues.h"

#include "render/observer.h"
#include "simulation/match/game_data.h"
#include "starter_game/sounds/sounds.h"

namespace starter_game {

using namespace vask;

cue cue::at_start(map_script &script) { return {script, script.add("tuni"_tag, "start").starts_active()}; }

cue cue::spare(tag type, const char *name) const { return {*script, script->add(type, name)}; }

cue cue::then(tag type, const char *name) const
{
    const cue next = spare(type, name);
    action->actions(on_success, {next});
    return next;
}

cue cue::keep(tag type, const char *name) const
{
    const cue next = then(type, name);
    next->stops(deactivates_never);
    return next;
}

cue cue::or_else(const cue &other) const
{
    const cue either = then("tuni"_tag, "either");
    either->only_once();
    other->actions(on_success, {either});
    return either;
}

cue cue::stop(const std::vector<action_label> &others) const
{
    action->actions("deos"_tag, others);
    return *this;
}

// A test without conditions always holds.
cue cue::wait(double seconds) const
{
    const cue next = then("tuni"_tag, "wait");
    next->delay(static_cast<int32_t>(seconds * ticks_per_second));
    return next;
}

cue cue::when(const char *name) const
{
    const cue test = then("tuni"_tag, name);
    test->stops(deactivates_on_success);
    return test;
}

cue cue::when_gone(const marker_list &units) const { return when_fewer(units, 1); }

cue cue::when_fewer(const marker_list &units, int32_t count) const
{
    const cue test = when("few are left");
    test->units("subj"_tag, units).integer(fewer_than, count);
    return test;
}

cue cue::when_near(const marker_list &units, const place &at, double radius, int32_t count) const
{
    const cue test = when("they have come");
    test->units("subj"_tag, units).point("radi"_tag, at).distance("crad"_tag, cells(radius)).integer(more_than, count - 1);
    return test;
}

cue cue::turn_page() const
{
    const cue next = then("miss"_tag, "next page");
    next->flag("adva"_tag);
    return next;
}

cue cue::play(tag sound) const
{
    const cue next = then("soun"_tag, "sound");
    next->sound("soun"_tag, sound);
    return next;
}

cue cue::play_music() const
{
    const cue next = then("cdau"_tag, "music");
    next->integer("trak"_tag, march_track).flag("fain"_tag);
    return next;
}

cue cue::show(const place &seen, angle facing, double cells_a_second) const
{
    constexpr int32_t scripted_mode = 1;
    const cue next = then("obmo"_tag, "camera");
    next->integer("mode"_tag, scripted_mode)
        .point("dest"_tag, seen.moved(facing, -double{observer_focus_distance} / world_one))
        .facing("faci"_tag, facing)
        .distance("line"_tag, cells(cells_a_second / ticks_per_second));
    return next;
}

cue cue::pass_by(const place &seen, angle facing, double cells_a_second) const
{
    const cue next = show(seen, facing, cells_a_second);
    next->flag("drco"_tag);
    return next.wait(2);
}

cue cue::light(const marker_list &fires) const
{
    const cue next = then("lpgr"_tag, "fire");
    next->local_projectile_groups("grou"_tag, fires).flag("__on"_tag);
    return next;
}

cue cue::bring_in(const marker_list &units) const
{
    const cue next = then("ctrl"_tag, "bring in");
    next->units("subj"_tag, units).flag("visi"_tag);
    return next;
}

cue cue::reinforce(const marker_list &units) const
{
    const cue next = bring_in(units);
    next->flag("rein"_tag);
    return next;
}

cue cue::take_out(const marker_list &units) const
{
    const cue next = then("ctrl"_tag, "take out");
    next->units("subj"_tag, units).flag("invi"_tag);
    return next;
}

cue cue::march(const marker_list &units, const place &to, angle facing, formation_type formation) const
{
    const cue next = then("move"_tag, "march");
    next->units("subj"_tag, units).point("wayp"_tag, to).integer("form"_tag, formation).facing("fifa"_tag, facing);
    return next;
}

cue cue::charge(const marker_list &units) const
{
    const cue next = keep("atta"_tag, "charge");
    next->delay(2 * ticks_per_second).no_first_delay().units("subj"_tag, units).flag("_all"_tag);
    return next;
}

cue cue::make_guard_state(const place &post, angle facing, double radius) const
{
    constexpr double chase = 6; // cells beyond the radius
    const std::vector<world_distance> radii = {cells(radius), cells(radius + chase)};
    const cue stand = spare("move"_tag, "back to the post"), fight = spare(no_tag, "fight"), state = spare("guar"_tag, "guard");
    stand->point("wayp"_tag, post).integer("form"_tag, formation_short_line).facing("fifa"_tag, facing);
    fight->distances("radi"_tag, radii);
    state->point("poin"_tag, post).distances("radi"_tag, radii).actions("acti"_tag, {stand, fight});
    return state;
}

cue cue::guard(const marker_list &units, const place &post, angle facing, double radius) const
{
    const cue group = keep("grou"_tag, "guards");
    group->units("subj"_tag, units).actions("stat"_tag, {make_guard_state(post, facing, radius)});
    return group;
}

void cue::win() const { then("endg"_tag, "victory")->flag("ligh"_tag); }

void cue::lose(const cue &victory) const
{
    constexpr size_t most_pages = 20; // the last one stays when it is turned
    const cue lost = then("tuni"_tag, "lost"), page = spare("miss"_tag, "next page");
    page->flag("adva"_tag);
    lost->actions(unless, {victory}).actions(triggers_first, std::vector<action_label>(most_pages, page));
    lost.play(reminder_sound).then("endg"_tag, "defeat");
}

} // namespace starter_game
