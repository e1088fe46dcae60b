// The words that our maps' scripts are written in.
//
// A cue is a map action that succeeds at some moment. Each word adds the action that this success starts,
// and is a cue in turn, so a script reads in the order in which things happen:
//
//     start.when_gone(raiders).turn_page().wait(3).bring_in(help).march(help, green, facing_east);
#pragma once

#include "simulation/units/formations.h"
#include "starter_game/maps/map_maker.h"

namespace starter_game {

constexpr vask::world_distance cells(double count) { return static_cast<vask::world_distance>(count * vask::world_one); }

class cue {
public:
    static cue at_start(vask::map_script &script);

    vask::script_action *operator->() const { return action; } // for further parameters
    operator vask::action_label() const { return *action; }

    cue then(vask::tag type, const char *name) const;
    cue keep(vask::tag type, const char *name) const;  // it runs at every check from then on
    cue spare(vask::tag type, const char *name) const; // nothing starts it yet
    cue or_else(const cue &other) const;               // whichever comes first
    cue stop(const std::vector<vask::action_label> &others) const;

    // Waiting. Units that have not yet been brought in count as gone.
    cue wait(double seconds) const;
    cue when(const char *name) const; // a test of units, until it holds
    cue when_gone(const marker_list &units) const;
    cue when_fewer(const marker_list &units, int32_t count) const;
    cue when_near(const marker_list &units, const place &at, double radius, int32_t count = 1) const;

    // For the player's eyes and ears.
    cue turn_page() const;
    cue play(vask::tag sound) const;
    cue play_music() const;
    cue show(const place &seen, vask::angle facing, double cells_a_second = 16) const;
    // Some two seconds away, and on the way to what is shown next: that flight takes over in the air.
    cue pass_by(const place &seen, vask::angle facing, double cells_a_second) const;
    cue light(const marker_list &fires) const;

    // For units.
    cue bring_in(const marker_list &units) const;
    cue reinforce(const marker_list &units) const; // the player is told
    cue take_out(const marker_list &units) const;
    cue march(const marker_list &units, const place &to, vask::angle facing,
        vask::formation_type formation = vask::formation_short_line) const; // when the first arrives
    cue charge(const marker_list &units) const;                             // at the nearest enemies, for good
    cue guard(const marker_list &units, const place &post, vask::angle facing, double radius) const;
    cue make_guard_state(const place &post, vask::angle facing, double radius) const; // for a group to take

    void win() const;
    void lose(const cue &victory) const; // unless that came first; the map's last page, kept for this, says why

private:
    vask::map_script *script;
    vask::script_action *action;

    cue(vask::map_script &owner, vask::script_action &it) : script(&owner), action(&it) {}
};

} // namespace starter_game
