#include "simulation/map_actions/action_types.h"

#include "cseries/errors.h"

#include <algorithm>

namespace vask {

namespace {

// What each type does, and the parameters that it reads.
//
// A parameter stands here as script_writer.h adds it: units "subj" is .units("subj"_tag, ...). Without one that it needs, an
// action does nothing, and the trace says what is missing. One that it takes may be left out; brackets tell what then holds.
//
//     < > =      in a name compare: integer "___<" with 3 asks for fewer than three
//     flag       counts by being there; a switch counts by its value, true or false
//     real       is a share, 1 for the whole, where nothing else is said
//     distance   is in cells here; in the parameter a cell is world_one
//     polygon    is convex, its corners clockwise on the overhead map, as (0, 0) (0, 1) (1, 1) (1, 0); without flag "clpo" its
//                last side is open
//     starts     names lists of actions, which are activated at that moment
//     goes on    means many checks: let the action stop on success, or never. Most end by themselves
//                with the last of their units
//
// Each type also reads "link", see parameters.h, and the lists that chain actions to each other, see scheduler.h.
constexpr map_action_type types[] = {
    // Conditions. Each succeeds while all that it asks for is so.

    // Asks about units; without a question it always succeeds.
    //   whom    units "subj", or all of a team, integer "team"; points "poly": only those in this polygon; point "radi" and
    //           distance "crad", or two points "radi", the second on the rim: only those in this circle; flag "repo": only
    //           those outside; flag "igin": without the invisible ones there
    //   number  integer "___<", "___>", "___="
    //   each    integer "ammo": has more shots than this, or else real "mana": more of its mana; point "fwan": is on its way to
    //           within 3 cells of there; flag "sele": is selected, for the training map alone. Of nobody all this is true
    //   any     field_name "hold": carries this projectile (flag "_all": each does); flag "taun": taunts
    //   average real "<vit", ">vit": health; real "<pow", ">pow": the Combined Power of their kind; who is missing counts as 0;
    //           real "devi": their health has changed by more than this since the action was activated
    //   also    real "por<", "por>": the power of team 0 among them is at most, at least so many times that of team 1;
    //           integer "<dif", ">dif" or "diff", "=dif": the difficulty is at most, at least, exactly this
    //   instead of all but the difficulty, flag "user": the player has ordered one of them; of everything, distances "clos":
    //           one has an enemy (units "enem": one of these) within the first, or by chance within the second
    {"tuni"_tag, run_unit_test},
    // An enemy could strike at units "subj", or none of them is left.
    {"look"_tag, run_look},
    // Asks about a match that is played for points.
    //   takes integers "type": scoring_types, of which it has one; or instead integer "team": this team is still in it, and no
    //         other (flag "ties": others may be), with at least integer "scor" points (0)
    {"ngty"_tag, run_standing_test},
    // Asks how far a match has come.
    //   takes flag "plan": past its planning time; flag "deth": to sudden death; flag "over": to its end; integer "time": at
    //         most so many seconds of this phase are left
    {"plan"_tag, run_phase_test},

    // The course of the script.

    // Starts and stops other actions. Succeeds if it has done so with any.
    //   takes actions "acti": activates these, reals "acch": each by its chance (1); flag "only": just the first that can
    //         start; flag "rand": just one, at random; actions "deac" and reals "dech": deactivates likewise
    {"acli"_tag, run_action_list},
    // Goes on triggering its keys; a key is on while it succeeds. Triggers others as that changes.
    //   needs actions "keys": up to eight
    //   takes actions "acti" and "deac": one for each key, for when that goes on, off; the list string_to_tag("2"): first the
    //         action for when two keys are on, then perhaps one that prevents it while it succeeds; likewise for other numbers;
    //         flag "reqs": without effect
    {"lock"_tag, run_lock},
    // Edits other actions. Each of its own lists of actions says by its name what is done to them.
    //   lists "aact": activates, "adea": deactivates, "adel": deletes them; "asuc": reports that they succeeded
    //   more  with one parameter behind the list for each listed action: "pins": adds it there; "prep": the same, in place of
    //         those of its name and kind; "papp": appends its values to the first of them; "pdel": deletes them
    {"mung"_tag, run_munger},
    // Tells the things inside a place from those outside, and lists them for another action. Succeeds if it lists any.
    //   which  units "subj", in play; of them field_name "hold", "noho": who carries this projectile, who doesn't; real "hef<",
    //          "hef>": health; flag "mark": by their markers, dead or alive; flag "uncr": with that, only those still to come.
    //          Or objects "obje". Or field_name "type": all projectiles of this tag, lying or flying
    //   inside points "poly": this polygon; distance "radi" and point "cent", or units "cemo": this circle; flag "_map":
    //          everywhere; integer "coun": the first so many, wherever. flag "bmon": also all berserk units; integer "team":
    //          also this team's
    //   lists  field_name "insi", "outs": the name of the list of those inside, outside; field_name "inlo", "oulo": of the
    //          points where they are; actions "resu": who gets the lists (itself); integer "_max": most things in each (all)
    {"geom"_tag, run_geometry_filter},
    // Goes on handing over units one by one to another action, which it activates each time. Succeeds when all are there.
    //   needs units "subj"; real "time": seconds for all; actions "resu": the other action
    //   takes field_name "type": the name of its list ("subj"); flag "dist": at even intervals (at random)
    {"dela"_tag, run_delayed_hand_over},
    // Ends the game: team 1 has won. Does nothing once team 0 has won.
    //   takes flag "ligh": team 0 has won; flag "fail": with that, but it has failed all the same; flag "noce": the winners
    //         don't celebrate
    {"endg"_tag, run_end_of_game},
    // Draws a team's goal line for ball games.
    //   needs integer "team"; points "poly": the two ends
    {"goal"_tag, run_goal},
    // Succeeds.
    //   takes flag "adva": turns the page of the map's description; flag "back": turns it back
    {"miss"_tag, run_mission_page},
    // Waits for the player to do one thing and lets nothing else through; for the training map alone. Succeeds when it is done;
    // until then each reminder is an error.
    //   needs integer "case": a watch_code
    //   takes integer "inde": ticks until the first reminder (150); integers "time": ticks between them, and up to so many more
    //         (150, 0); flag "nclr": goes on after the success; flag "keep": reminds after it too
    {"snif"_tag, run_tutorial_watch},

    // Changes to units, at once. Both succeed.

    // Brings in units "subj", takes them out, or changes them.
    //   in     flag "visi" or "moso"; flag "rein": their player is told; distances "heig": so far above their markers, or
    //          between two heights
    //   out    flag "invi"; flag "fade": they fade away; flag "dele": for good, as if killed
    //   both   flag "blam": with a light; flag "tain": with lightning; flag "moen": with the effect of their kind
    //   switch "igno": they can't be commanded; "user": they count as ordered by the player, and scripts leave them alone;
    //          "dnat": they start no fight; "cnba": nobody chooses them as a target; "majk": they are invisible; "tran":
    //          translucent; "onii": shimmering
    //   set    reals "hefr": health, or between two values; integer "ammo": shots; integer "nena": which of their kind's names;
    //          integer "expe": experience; integer "lesu": battles survived; objects "proj": each gets one; flag "remo": they
    //          lose what they carry
    {"ctrl"_tag, run_unit_control},
    // Moves units "subj".
    //   takes integer "team": those still to come will appear beside this team's largest force; or point "dest": all go there
    //         as they stand; or units "targ": each takes the place, looks, health and record of one
    {"moma"_tag, run_relocation},

    // Orders. Who is sent somewhere reports a success on arrival, and an error when none of them can get there.

    // Sends units along a way, except those that the player has ordered.
    //   needs units "subj"
    //   takes points "wayp": up to four (they only turn); integer "form": a formation_type (as they stand); facing "fifa": in
    //         the end, or units "obfa": toward these; flag "cycl": round and round; flag "back": back and forth; flag "prta":
    //         they keep their targets
    {"move"_tag, run_move},
    // Sends each unit to a random point of a circle, and succeeds.
    //   needs units "subj"; point "cent"; distance "radi"
    {"wand"_tag, run_wander},
    // Goes on sending each unit to the nearest of some points, except those that the player has ordered.
    //   needs units "subj"; points "dest"
    {"rout"_tag, run_rout},
    // Has units fetch things, and reports a success when one has got his.
    //   needs units "subj"; objects "obje"
    {"pick"_tag, run_pick_up},
    // Gives units a simple order, and succeeds.
    //   needs units "subj"; integer "type": a monster_order
    {"gene"_tag, run_general_order},
    // Has units attack, except those that the player has ordered, and succeeds.
    //   needs units "subj"; and flag "_all": whoever is near at this check; or points "wayp": one of these places, at random;
    //         or units "obje"
    //   takes points "poly": of "obje" only the visible ones in this polygon; flag "repo": outside it; flag "near": all attack
    //         the nearest; flag "dore": who has a target keeps it; flag "spec": with their special ability
    {"atta"_tag, run_attack},
    // Has one healer heal the weakest of his friends, and succeeds.
    //   needs units "subj": the first in play is the healer; units "ally"; real "<vit": only below this health
    //   takes actions "fall": the first is triggered when all are in better health
    {"sham"_tag, run_healer},

    // Groups. A group holds units, and triggers the states that lead them. They keep "owgr", "subs" and "chil" for themselves.

    // Goes on triggering its states, one after the other.
    //   needs units "subj"; actions "stat": "guar" or "spup"
    {"grou"_tag, run_group},
    // Guards a place.
    //   needs point "poin"; distances "radi": they attack who comes within the first, by chance also within the second, and
    //         until he is beyond that; actions "acti": the first is triggered to send them back, with them as its "subj"; the
    //         second only holds distances "radi", of which the second is how far they may chase
    //   takes actions "rese": triggered instead of going back once some have died; actions "inhi", of a linked action: they
    //         stay while one of these has succeeded
    {"guar"_tag, run_guard},
    // Splits the group into new ones, which are its states from then on.
    //   needs integers "thre": for so many units at most; field_names "setu": the list of new groups for each of these numbers,
    //         and one for more
    //   group one listed action: integer "coun": so many units, or real "coun": of those that are left (1); point "deci": the
    //         nearest to there; actions "init": its states
    {"spup"_tag, run_group_split},

    // Platoons. A platoon keeps squads in one formation, which the script draws anywhere on the map. A state leads it.

    // Goes on triggering its state until that has succeeded.
    //   needs actions "stat": one of these, at random; actions "init": the squads; point "cent", facing "faci": of the whole
    //         drawing
    {"plat"_tag, run_platoon},
    // A squad.
    //   needs units "subj"; point "cent", facing "faci": in the drawing; integer "form": a formation_type
    {"squa"_tag, run_squad},
    // Marches from point to point, and reports a success at the last.
    //   needs points "wayp"
    //   takes distances "radi": attacks like "guar" (never); actions "alli": platoons that attack with it; flag "loop": round
    //         and round; flag "ntrp": in steps of distance "spac" (1); distances "wayr": how far it may miss each point (0);
    //         flag "cong": begins where it stands
    {"plmo"_tag, run_platoon_state},
    // Marches as well, but keeps out of the enemies' reach and attacks only who is weak.
    //   takes the same; distances "radi": minds enemies within the second; flag "chrg": once it attacks, it shrinks from nobody
    {"plsc"_tag, run_platoon_state},

    // Units "subj" that are led at every check. All of these go on. Where it says "casu", these actions are activated for each
    // death.

    // Keeps them just out of the enemy's reach, all around him, and then attacks.
    //   takes integer "loss": attacks after so many deaths; integer "time": after so many checks (never); distances "radi":
    //         only who is within the second then (all); actions "acat": activated then
    {"surr"_tag, run_surround},
    // Keeps them behind others, as the enemy sees it.
    //   takes  units "obje": the others (the nearest friends); distance "fora": how far behind (0.5); distance "radi": from
    //          enemies within this (15); flag "stop": they stand their ground there
    //   starts actions "acfa": they are far behind; "acab": there is nobody to follow; "erel": they are dead; "edel": the
    //          others are
    {"foll"_tag, run_follow},
    // They roam.
    //   takes points "wayp": between these; flag "thre": they run from enemies; integer "tscw": within so many cells (3);
    //         "casu"
    {"mean"_tag, run_meander},
    // They march on the nearest enemies and fight them.
    //   takes integer "form": a formation_type (formation_short_line); units "obje": only forces with one of these;
    //         distance "dith": how much farther a stronger force may be (3)
    {"mele"_tag, run_melee},
    // They go round groups, and kill who is alone. Brings them in.
    //   takes integer "dela": each up to so many checks later (0); distance "radi", integer "fedu": without effect
    {"assa"_tag, run_assassins},
    // They blow themselves up among enemies. Brings them in.
    //   takes integer "dela": each up to so many checks later (0), actions "suin": which pass only while this one has
    //         succeeded; integer "deth": among how many enemies (3); flag "dumb": straight at them; distance "dera": how far
    //         from friends (8); integer "fedu": how many checks they go round archers (20); distance "dith": how much farther a
    //         stronger force may be (6); real "mipt": a force of 256 times this power is worth any way (1); "casu";
    //         distance "radi": without effect
    {"suic"_tag, run_suicide_squad},
    // They pick fights, dodge, and fetch what they can throw.
    //   takes distance "radi": enemies within this (40); distance "prra": things within this (40); point "wayp": their home
    //         (none); "casu"
    {"girl"_tag, run_harassers},
    // They hunt an invisible unit, until it is seen.
    //   needs units "invi": that one
    //   takes points "wayp": between which they roam; actions "visi": activated when it is seen; "casu"
    {"invi"_tag, run_search_party},
    // A leader shows them the way: he keeps ahead, waits for them, and hides behind them from enemies.
    //   needs  units "lead": the leader; distance "mira", "dera", "mara": how far ahead at least, at best, at most;
    //          integer "type": 0: along points "wayp", 1: to units "mons", 2: to objects "obje"
    //   takes  distance "rata": how near he must come to a point (2); distance "mrbf": hides from enemies within this (6);
    //          distance "flra": so far behind them (2)
    //   starts actions "succ": he has arrived; "died": he is dead; "gone": his goal is; "flee": he hides, again each
    //          integers "deby" ticks and up to so many more (120, 0), integer "yect" times (always); "beck": he waits, likewise
    //          with "debe" and "bect"
    {"lead"_tag, run_leader},
    // Up to six groups hold a line together: they stand as far toward its end as the enemy's reach allows.
    //   needs   points "line": its start and end; integer "coun": groups; actions "grun": one for each group, with its "subj";
    //           points "grce": for each group its place in a drawing of the legion (needless for a single one)
    //   drawing point "cent": the legion's own place there (the first group's); facings "grfa": for each group (0);
    //           facing "faci": of the legion (the first group's); integers "grfo": a formation_type (formation_long_line)
    //   takes   distances "atra": attacks who is within the first until he is beyond the second (20, 28), real "pora": if it
    //           has so many times his power (2); real "vide": attacks when it has lost more points of health than this since
    //           the last check (1); distance "vira": how far it sees (50); distance "podt": how much farther a stronger enemy
    //           may be (4); integers "grgd": for each group the number of one, from 0, that it stays with (NONE);
    //           flag "circ": the line is a circle's radius; actions "alli": legions that attack with it
    //   starts  actions "acat", and stops "deat": it attacks; "acmo", "demo": it holds again; "fall": it can't hold, and leaves
    //           its units to these
    {"legi"_tag, run_legion},
    // Chickens, deer, birds and peasants live as they do. The definition of their kind must name the same type.
    {"chic"_tag, run_chicken},
    {"deer"_tag, run_deer},
    {"soar"_tag, run_soaring_bird},
    {"peas"_tag, run_peasant},
    // A gate: waves of units come out of a model, each when the ground there is clear. Succeeds after the last.
    //   needs  models "mode" or model_animations "anim": up to five; actions "wave": each with its "subj"; real "dura": seconds
    //          that a wave takes
    //   takes  point "cent", distance "radi": where they appear (around the models); flag "knce", "wace": the models, the units
    //          are centred by their bounds (by their average); actions "strt": triggered when a wave begins to come;
    //          actions "next": another gate, with a "next" too. Then no waves come, but those who stand in the two gates change
    //          places, and a "wave" of each lists them; flag "_out": without effect, but without "next" nobody ever comes
    //   starts actions "acow": one for each wave, when it has come
    {"knot"_tag, run_gate},

    // The world, and what the player sees and hears of it.

    // Changes the ground, and succeeds.
    //   needs points "pnts": one in each cell
    //   takes integer "teco": a terrain_type; switch "kill": closed to all, as under a building
    {"mece"_tag, run_cell_change},
    // Steers model animations. Succeeds if it has steered all.
    //   needs model_animations "subj"
    //   takes integer "___<", "___>", "___=": only those at such a frame, from 0; flag "stfo", "stba": start forward, backward;
    //         flag "rese": from the first frame, or the last; flag "adva": a frame further; flag "stop"; flag "cycl": from now
    //         on round and round; flag "back": back and forth
    {"anim"_tag, run_model_animation},
    // Changes a model little by little, and reports a success at the end.
    //   needs models "mode" or model_animations "anim"
    //   takes real "dura": seconds (without end); integer "perm", "newp": its permutation at first, at last; facing "dyaw",
    //         "dpit": turns by this each tick; reals "insc": scale at first, at last; flag "fain", "faou": fades in, out;
    //         flag "dele": is deleted at last; integer "mate" and real "mafi": this material of all its kind becomes so
    //         transparent; field_name "proj" and point3d "orig": this projectile goes off there at once; flag "peon": turns a
    //         change that is under way round, to "newp"
    {"moef"_tag, run_model_effect},
    // Shows things that lie hidden, and succeeds.
    //   needs field_name "type": projectiles of this tag; and flag "real": shows them all, or flag "rera": one at random, and
    //         hides the others
    {"obco"_tag, run_object_reveal},
    // Changes the weather, and succeeds.
    //   needs flag "swit": it begins or ends; or real "mult": how dense it is, 1 as usual
    {"part"_tag, run_weather},
    // Lightning strikes the nearest unit.
    //   needs units "subj"; sound_sources "soun": where from; distance "radi": within this; projectile "proj"
    {"ligh"_tag, run_lightning},
    // Steers smoke, fire and the like, and succeeds.
    //   takes local_projectile_groups "grou"; flag "__on", "_off": starts, stops them; real "opac": opacity
    {"lpgr"_tag, run_local_projectile_groups},
    // Plays a sound, and succeeds.
    //   takes sound "soun"; units "subj": it comes from the nearest that the player sees (from everywhere); flag "over": also
    //         from those that the player has ordered
    {"soun"_tag, run_sound},
    // Makes places louder or quieter.
    //   needs sound_sources "subj"; real "volu": volume; real "dura": seconds
    {"ambi"_tag, run_ambient_sound_fade},
    // Plays music, and succeeds.
    //   takes flag "faou": fades out what is playing; integer "trak": plays this track; flag "fain": fades it in; flag "repe":
    //         again and again
    {"cdau"_tag, run_music},
    // Moves the camera, and succeeds.
    //   needs integer "mode": NONE: the player moves it; 1: it flies to point "dest" with facing "faci", or looks at
    //         units "subj", just one; 2: it looks for what happens
    //   takes distance "line": in each tick (1/16); integer "angu": turns by so many 1024ths of a circle in each (8);
    //         real "time": a flight of more seconds is a jump; flag "drco": the player doesn't get it back after that;
    //         flag "shak": shakes it, distance "inte": so much, real "dura": so many seconds
    {"obmo"_tag, run_camera},
};

} // namespace

std::span<const map_action_type> get_map_action_types() { return types; }

map_action_procedure find_map_action_proc(tag type)
{
    const map_action_type *found = std::ranges::find(types, type, &map_action_type::type);
    return found == std::end(types) ? nullptr : found->procedure;
}

void check_map_action_types()
{
    for (const map_action_type &it : types)
        if (std::ranges::find(&it + 1, std::end(types), it.type, &map_action_type::type) != std::end(types))
            report_error(error_assertion_failure, __FILE__, __LINE__, "duplicate action tag '%s'", tag_to_string(it.type));
}

} // namespace vask
