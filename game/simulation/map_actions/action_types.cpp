#include "simulation/map_actions/action_types.h"

#include "cseries/errors.h"

#include <algorithm>

namespace vask {

namespace {

// The kinds of parameters, by the names with which script_writer.h adds them. A boolean counts by its value, a flag by being
// there, and a list in place of a single value by its first. A mark is added as a flag, but any kind will do.
constexpr parameter_type flag = parameter_flag, boolean = parameter_flag, mark = any_parameter, string = parameter_string;
constexpr parameter_type integer = parameter_integer, integers = integer, real = parameter_fixed, reals = real;
constexpr parameter_type distance = parameter_distance, distances = distance, facing = parameter_angle, facings = facing;
constexpr parameter_type point = parameter_point2d, points = point, point3d = parameter_point3d;
constexpr parameter_type field_name = parameter_field_name, field_names = field_name, actions = parameter_action;
constexpr parameter_type units = parameter_monster, objects = parameter_object, models = parameter_model;
constexpr parameter_type model_animations = parameter_model_animation, sound_sources = parameter_sound_source;
constexpr parameter_type local_projectile_groups = parameter_local_projectile_group;
constexpr parameter_type sound = parameter_sound, projectile = parameter_projectile;

constexpr const char *kept_by_groups = "kept by the groups themselves", *for_each_death = "activated for each death";

constexpr map_action_parameter parameters_of_all_types[] = {
    {string, "name"_tag, "what the log calls it"},
    {actions, "link"_tag, "these lend it their parameters"},
    {actions, "prer"_tag, "it runs only if one of these has succeeded"},
    {actions, "inhi"_tag, "it doesn't run if one of these has succeeded"},
    {actions, "acmp"_tag, "activated when 'prer' keeps it from running"},
    {actions, "acin"_tag, "activated when 'inhi' keeps it from running"},
    {actions, "acoe"_tag, "activated before it runs"},
    {actions, "acot"_tag, "activated before it runs"},
    {actions, "trsi"_tag, "triggered before it runs"},
    {actions, "acoa"_tag, "activated when it is activated"},
    {actions, "deoa"_tag, "deactivated when it is activated"},
    {actions, "acod"_tag, "activated when it is deactivated"},
    {actions, "deod"_tag, "deactivated when it is deactivated"},
    {actions, "acos"_tag, "activated when it succeeds"},
    {actions, "deos"_tag, "deactivated when it succeeds"},
    {actions, "acof"_tag, "activated when it ran without success"},
    {actions, "acer"_tag, "activated when an error is reported"},
    {actions, "deer"_tag, "deactivated when an error is reported"},
};

// What each type does, and the parameters that it reads.
//
// Without one that is needed, an action does nothing, and the trace says what is missing. The others may be left out; brackets
// tell what then holds.
//
//     real       is a share, 1 for the whole, where nothing else is said
//     distance   is in cells here; in the parameter a cell is world_one
//     polygon    is convex, its corners clockwise on the overhead map, as (0, 0) (0, 1) (1, 1) (1, 0); without flag "clpo" its
//                last side is open
//     goes on    means many checks: let the action stop on success, or never. Most end by themselves with the last of their
//                units
constexpr map_action_type types[] = {
    // Conditions. Each succeeds while all that it asks for is so.

    // Asks about units. Without a question it always succeeds. Of nobody all is true that is asked of each.
    {"tuni"_tag, run_unit_test,
        {
            {units, "subj"_tag, "whom it asks about"},
            {integer, "team"_tag, "instead: all of this team"},
            {points, "poly"_tag, "only those in this polygon"},
            {flag, "clpo"_tag, "the polygon's last side is closed"},
            {points, "radi"_tag, "only those in the circle round this point; a second one is on its rim"},
            {distance, "crad"_tag, "how far the rim is from a single 'radi'"},
            {flag, "repo"_tag, "only those outside polygon and circle"},
            {flag, "igin"_tag, "without the invisible ones there, and among the enemies of 'clos'"},
            {integer, "___<"_tag, "they are fewer than this"},
            {integer, "___>"_tag, "they are more than this"},
            {integer, "___="_tag, "they are exactly so many"},
            {integer, "ammo"_tag, "each has more shots than this"},
            {real, "mana"_tag, "without 'ammo': each has more of its mana than this"},
            {point, "fwan"_tag, "each is on its way to within 3 cells of there"},
            {flag, "sele"_tag, "each is selected; for the training map alone"},
            {field_name, "hold"_tag, "any of them carries this projectile"},
            {flag, "_all"_tag, "each of them carries 'hold'"},
            {flag, "taun"_tag, "any of them taunts"},
            {real, "<vit"_tag, "their average health is below this; who is missing counts as 0"},
            {real, ">vit"_tag, "their average health is above this"},
            {real, "devi"_tag, "their average health has changed by more than this since the action was activated"},
            {real, "<pow"_tag, "the average Combined Power of their kind is below this; who is missing counts as 0"},
            {real, ">pow"_tag, "the average Combined Power of their kind is above this"},
            {real, "por<"_tag, "the power of team 0 among them is at most so many times that of team 1"},
            {real, "por>"_tag, "the power of team 0 among them is at least so many times that of team 1"},
            {flag, "user"_tag, "instead of all but the difficulty: the player has ordered one of them"},
            {integer, "<dif"_tag, "the difficulty is at most this"},
            {integer, ">dif"_tag, "the difficulty is at least this"},
            {integer, "diff"_tag, "the difficulty is at least this"},
            {integer, "=dif"_tag, "the difficulty is exactly this"},
            {distances, "clos"_tag, "instead of everything: one has an enemy within the first, or by chance within the second"},
            {units, "enem"_tag, "the enemy of 'clos' is one of these"},
        }},
    // An enemy could strike at the units, or none of them is left.
    {"look"_tag, run_look, {{units, "subj"_tag, "the units"}}},
    // Asks about a match that is played for points.
    {"ngty"_tag, run_standing_test,
        {
            {integers, "type"_tag, "it is of one of these scoring_types"},
            {integer, "team"_tag, "instead: this team is still in it, and no other"},
            {flag, "ties"_tag, "others may be in it too"},
            {integer, "scor"_tag, "'team' has at least so many points (0)"},
        }},
    // Asks how far a match has come.
    {"plan"_tag, run_phase_test,
        {
            {flag, "plan"_tag, "past its planning time"},
            {flag, "deth"_tag, "to sudden death"},
            {flag, "over"_tag, "to its end"},
            {integer, "time"_tag, "at most so many seconds of this phase are left"},
        }},

    // The course of the script.

    // Starts and stops other actions. Succeeds if it has done so with any.
    {"acli"_tag, run_action_list,
        {
            {actions, "acti"_tag, "activates these"},
            {reals, "acch"_tag, "activates each by its chance (1)"},
            {flag, "only"_tag, "activates just the first that can start"},
            {flag, "rand"_tag, "activates just one, at random"},
            {actions, "deac"_tag, "deactivates these"},
            {reals, "dech"_tag, "deactivates each by its chance (1)"},
        }},
    // Goes on triggering its keys; a key is on while it succeeds. Triggers others as that changes.
    {"lock"_tag, run_lock,
        {
            {actions, "keys"_tag, "needed: up to eight"},
            {actions, "acti"_tag, "one for each key, for when that goes on"},
            {actions, "deac"_tag, "one for each key, for when that goes off"},
            {actions, named_by_number,
                "string_to_tag(\"2\"): first the action for when two keys are on, then perhaps one that prevents it while it "
                "succeeds; likewise for other numbers"},
            {mark, "reqs"_tag, "without effect"},
        }},
    // Edits other actions. Each of its own lists of actions says by its name what is done to them.
    {"mung"_tag, run_munger,
        {
            {actions, "aact"_tag, "activates them"},
            {actions, "adea"_tag, "deactivates them"},
            {actions, "adel"_tag, "deletes them"},
            {actions, "asuc"_tag, "reports that they succeeded"},
            {actions, "pins"_tag, "adds a parameter to each: behind this list stands one for each listed action"},
            {actions, "prep"_tag, "the same, in place of those of its name and kind"},
            {actions, "papp"_tag, "the same, but appends its values to the first of them"},
            {actions, "pdel"_tag, "the same, but deletes them"},
        }},
    // Tells the things inside a place from those outside, and lists them for another action. Succeeds if it lists any.
    {"geom"_tag, run_geometry_filter,
        {
            {units, "subj"_tag, "the things: these units, in play"},
            {field_name, "hold"_tag, "of the units only who carries this projectile"},
            {field_name, "noho"_tag, "of the units only who doesn't carry this projectile"},
            {real, "hef<"_tag, "of the units only those with less health"},
            {real, "hef>"_tag, "of the units only those with more health"},
            {mark, "mark"_tag, "the units by their markers, dead or alive"},
            {mark, "uncr"_tag, "with 'mark': only those still to come"},
            {objects, "obje"_tag, "or these objects"},
            {field_name, "type"_tag, "or all projectiles of this tag, lying or flying"},
            {points, "poly"_tag, "inside this polygon"},
            {mark, "clpo"_tag, "the polygon's last side is closed"},
            {distance, "radi"_tag, "inside this circle"},
            {point, "cent"_tag, "the circle's centre"},
            {units, "cemo"_tag, "or this unit is the circle's centre"},
            {mark, "_map"_tag, "inside: everywhere"},
            {mark, "bmon"_tag, "inside: also all berserk units"},
            {integer, "team"_tag, "inside: also this team's units"},
            {integer, "coun"_tag, "inside: the first so many, wherever"},
            {field_name, "insi"_tag, "the name of the list of those inside"},
            {field_name, "outs"_tag, "the name of the list of those outside"},
            {field_name, "inlo"_tag, "the name of the list of points where those inside are"},
            {field_name, "oulo"_tag, "the name of the list of points where those outside are"},
            {actions, "resu"_tag, "who gets the lists (itself)"},
            {integer, "_max"_tag, "most things in each list (all)"},
        }},
    // Goes on handing over units one by one to another action, which it activates each time. Succeeds when all are there.
    {"dela"_tag, run_delayed_hand_over,
        {
            {units, "subj"_tag, "needed: units that are there; it brings nobody in"},
            {real, "time"_tag, "needed: seconds for all"},
            {actions, "resu"_tag, "needed: the other action"},
            {field_name, "type"_tag, "the name of its list ('subj')"},
            {mark, "dist"_tag, "at even intervals (at random)"},
        }},
    // Ends the game: team 1 has won. Does nothing once team 0 has won.
    {"endg"_tag, run_end_of_game,
        {
            {mark, "ligh"_tag, "team 0 has won"},
            {mark, "fail"_tag, "with 'ligh': but it has failed all the same"},
            {mark, "noce"_tag, "the winners don't celebrate"},
        }},
    // Draws a team's goal line for ball games.
    {"goal"_tag, run_goal,
        {
            {integer, "team"_tag, "needed"},
            {points, "poly"_tag, "needed: the two ends"},
        }},
    // Succeeds.
    {"miss"_tag, run_mission_page,
        {
            {flag, "adva"_tag, "turns the page of the map's description; the window at the start lists all pages"},
        }},
    // Waits for the player to do one thing and lets nothing else through; for the training map alone. Succeeds when it is done;
    // until then each reminder is an error.
    {"snif"_tag, run_tutorial_watch,
        {
            {integer, "case"_tag, "needed: a watch_code"},
            {integer, "inde"_tag, "ticks until the first reminder (150)"},
            {integers, "time"_tag, "ticks between reminders, and up to so many more (150, 0)"},
            {mark, "nclr"_tag, "goes on after the success"},
            {mark, "keep"_tag, "reminds after it too"},
        }},
    // Leaves teams out of a match. Only holds lists of integers, of any name: a scoring_type, then those teams.
    {"prta"_tag, nullptr},

    // Changes to units, at once. Both succeed.

    // Brings units in, takes them out, or changes them.
    {"ctrl"_tag, run_unit_control,
        {
            {units, "subj"_tag, "the units"},
            {flag, "visi"_tag, "brings them in"},
            {flag, "moso"_tag, "brings them in"},
            {flag, "rein"_tag, "bringing in: their player is told"},
            {distances, "heig"_tag,
                "bringing in: so far above their markers, or between two heights; they stay up there until they are sent off"},
            {flag, "invi"_tag, "takes them out"},
            {flag, "fade"_tag, "taking out: they fade away"},
            {flag, "dele"_tag, "takes them out for good, as if killed"},
            {flag, "blam"_tag, "in or out with a light"},
            {flag, "tain"_tag, "in or out with lightning"},
            {flag, "moen"_tag, "in or out with the effect of their kind"},
            {boolean, "igno"_tag, "they can't be commanded"},
            {boolean, "user"_tag, "they count as ordered by the player, and scripts leave them alone"},
            {boolean, "dnat"_tag, "they start no fight"},
            {boolean, "cnba"_tag, "nobody chooses them as a target"},
            {boolean, "majk"_tag, "they are invisible"},
            {boolean, "tran"_tag, "they are translucent"},
            {boolean, "onii"_tag, "they are shimmering"},
            {reals, "hefr"_tag, "their health, or between two values"},
            {integer, "ammo"_tag, "their shots"},
            {integer, "nena"_tag, "which of their kind's names they have"},
            {integer, "expe"_tag, "their experience"},
            {integer, "lesu"_tag, "the battles that they survived"},
            {objects, "proj"_tag, "each gets one of these"},
            {flag, "remo"_tag, "they lose what they carry"},
        }},
    // Moves units.
    {"moma"_tag, run_relocation,
        {
            {units, "subj"_tag, "the units"},
            {integer, "team"_tag, "those still to come will appear beside this team's largest force"},
            {point, "dest"_tag, "or all go there as they stand"},
            {units, "targ"_tag, "or each takes the place, looks, health and record of one of these"},
        }},

    // Orders. Who is sent somewhere reports a success on arrival, and an error when none of them can get there.

    // Sends units along a way, except those that the player has ordered.
    {"move"_tag, run_move,
        {
            {units, "subj"_tag, "needed: the first 30"},
            {points, "wayp"_tag, "up to four (they only turn)"},
            {integer, "form"_tag, "a formation_type (as they stand)"},
            {facing, "fifa"_tag, "how they face in the end"},
            {units, "obfa"_tag, "or they face toward these in the end"},
            {flag, "cycl"_tag, "round and round"},
            {flag, "back"_tag, "back and forth"},
            {flag, "prta"_tag, "they keep their targets"},
        }},
    // Sends each unit to a random point of a circle, and succeeds.
    {"wand"_tag, run_wander,
        {
            {units, "subj"_tag, "needed: the first 30"},
            {point, "cent"_tag, "needed: the circle's centre"},
            {distance, "radi"_tag, "needed: its radius"},
        }},
    // Goes on sending each unit to the nearest of some points, except those that the player has ordered.
    {"rout"_tag, run_rout,
        {
            {units, "subj"_tag, "needed"},
            {points, "dest"_tag, "needed"},
        }},
    // Has units fetch things, and reports a success when one has got his.
    {"pick"_tag, run_pick_up,
        {
            {units, "subj"_tag, "needed"},
            {objects, "obje"_tag, "needed"},
        }},
    // Gives units a simple order, and succeeds.
    {"gene"_tag, run_general_order,
        {
            {units, "subj"_tag, "needed"},
            {integer, "type"_tag, "needed: a monster_order"},
        }},
    // Has units attack, except those that the player has ordered, and succeeds.
    {"atta"_tag, run_attack,
        {
            {units, "subj"_tag, "needed"},
            {mark, "_all"_tag, "needed, or 'wayp' or 'obje': they attack whoever is near at this check"},
            {points, "wayp"_tag, "one of these places, at random"},
            {units, "obje"_tag, "these units"},
            {points, "poly"_tag, "of 'obje' only the visible ones in this polygon"},
            {mark, "clpo"_tag, "the polygon's last side is closed"},
            {mark, "repo"_tag, "of 'obje' only the visible ones outside the polygon"},
            {mark, "near"_tag, "all attack the nearest"},
            {mark, "dore"_tag, "who has a target keeps it"},
            {mark, "spec"_tag, "with their special ability"},
        }},
    // Has one healer heal the weakest of his friends, and succeeds.
    {"sham"_tag, run_healer,
        {
            {units, "subj"_tag, "needed: the first in play is the healer"},
            {units, "ally"_tag, "needed: his friends"},
            {real, "<vit"_tag, "needed: heals only below this health"},
            {actions, "fall"_tag, "the first is triggered when all are in better health"},
        }},

    // Groups. A group holds units, and triggers the states that lead them.

    // Goes on triggering its states, one after the other.
    {"grou"_tag, run_group,
        {
            {units, "subj"_tag, "needed: the first 30"},
            {actions, "stat"_tag, "needed: 'guar' or 'spup'"},
            {integer, "subs"_tag, kept_by_groups},
        }},
    // Guards a place.
    {"guar"_tag, run_guard,
        {
            {point, "poin"_tag, "needed: the place"},
            {distances, "radi"_tag,
                "needed: they attack who comes within the first, by chance also within the second, and until he is beyond "
                "that"},
            {actions, "acti"_tag,
                "needed: the first is triggered to send them back, with them as its 'subj'; the second only holds distances "
                "'radi', of which the second is how far they may chase"},
            {actions, "rese"_tag, "triggered instead of going back once some have died"},
            {actions, "inhi"_tag, "of a linked action: they stay while one of these has succeeded"},
            {actions, "owgr"_tag, kept_by_groups},
            {integer, "subs"_tag, kept_by_groups},
        }},
    // Splits the group into new ones, which are its states from then on.
    {"spup"_tag, run_group_split,
        {
            {integers, "thre"_tag, "needed: for so many units at most"},
            {field_names, "setu"_tag, "needed: for each of these numbers the name of a list of new groups, and one for more"},
            {integer, "coun"_tag, "of an action in such a list: so many units"},
            {real, "coun"_tag, "of an action in such a list: or this share of the units that are left (1)"},
            {point, "deci"_tag, "of an action in such a list: the units nearest to there"},
            {actions, "init"_tag, "of an action in such a list: the new group's states"},
            {actions, "owgr"_tag, kept_by_groups},
            {actions, "chil"_tag, kept_by_groups},
        }},

    // Platoons. A platoon keeps squads in one formation, which the script draws anywhere on the map. A state leads it.

    // Goes on triggering its state until that has succeeded.
    {"plat"_tag, run_platoon,
        {
            {actions, "stat"_tag, "needed: one of these, at random"},
            {actions, "init"_tag, "needed: the squads"},
            {point, "cent"_tag, "needed: the centre of the whole drawing"},
            {facing, "faci"_tag, "needed: the facing of the whole drawing"},
        }},
    // A squad.
    {"squa"_tag, run_squad,
        {
            {units, "subj"_tag, "needed: the first 30"},
            {point, "cent"_tag, "needed: its place in the drawing"},
            {facing, "faci"_tag, "needed: its facing in the drawing"},
            {integer, "form"_tag, "needed: a formation_type"},
        }},
    // Marches from point to point, and reports a success at the last.
    {"plmo"_tag, run_platoon_state,
        {
            {points, "wayp"_tag, "needed"},
            {distances, "radi"_tag, "attacks like 'guar' (never)"},
            {actions, "alli"_tag, "platoons that attack with it"},
            {flag, "loop"_tag, "round and round"},
            {flag, "ntrp"_tag, "in steps"},
            {distance, "spac"_tag, "how long a step is (1)"},
            {distances, "wayr"_tag, "how far it may miss each point (0)"},
            {flag, "cong"_tag, "begins where it stands"},
        }},
    // Marches as well, but keeps out of the enemies' reach and attacks only who is weak.
    {"plsc"_tag, run_platoon_state,
        {
            {points, "wayp"_tag, "needed"},
            {distances, "radi"_tag, "minds enemies within the second"},
            {flag, "chrg"_tag, "once it attacks, it shrinks from nobody"},
            {actions, "alli"_tag, "platoons that attack with it"},
            {flag, "loop"_tag, "round and round"},
            {flag, "ntrp"_tag, "in steps"},
            {distance, "spac"_tag, "how long a step is (1)"},
            {distances, "wayr"_tag, "how far it may miss each point (0)"},
            {flag, "cong"_tag, "begins where it stands"},
        }},

    // Units that are led at every check. All of these go on.

    // Keeps them just out of the enemy's reach, all around him, and then attacks.
    {"surr"_tag, run_surround,
        {
            {units, "subj"_tag, "needed: the first 30"},
            {integer, "loss"_tag, "attacks after so many deaths (never)"},
            {integer, "time"_tag, "attacks after so many checks (never)"},
            {distances, "radi"_tag, "attacks only who is within the second (all)"},
            {actions, "acat"_tag, "activated when it attacks"},
        }},
    // Keeps them behind others, as the enemy sees it.
    {"foll"_tag, run_follow,
        {
            {units, "subj"_tag, "needed: the first 16"},
            {units, "obje"_tag, "the others (the nearest friends)"},
            {distance, "fora"_tag, "how far behind (0.5)"},
            {distance, "radi"_tag, "minds only friends and enemies within this (15)"},
            {mark, "stop"_tag, "they stand their ground there"},
            {actions, "acfa"_tag, "activated when they are far behind"},
            {actions, "acab"_tag, "activated when there is nobody to follow"},
            {actions, "erel"_tag, "activated when they are dead"},
            {actions, "edel"_tag, "activated when the others are dead"},
        }},
    // They roam.
    {"mean"_tag, run_meander,
        {
            {units, "subj"_tag, "needed: the first 64"},
            {points, "wayp"_tag, "between these"},
            {flag, "thre"_tag, "they run from enemies"},
            {integer, "tscw"_tag, "from enemies within so many cells (3)"},
            {actions, "casu"_tag, for_each_death},
        }},
    // They march on the nearest enemies and fight them.
    {"mele"_tag, run_melee,
        {
            {units, "subj"_tag, "needed"},
            {integer, "form"_tag, "a formation_type (formation_short_line)"},
            {units, "obje"_tag, "only forces with one of these"},
            {distance, "dith"_tag, "how much farther a stronger force may be (3)"},
        }},
    // They go round groups, and kill who is alone. Brings them in.
    {"assa"_tag, run_assassins,
        {
            {units, "subj"_tag, "needed: the first 10"},
            {integer, "dela"_tag, "each up to so many checks later (0)"},
            {distance, "radi"_tag, "without effect"},
            {integer, "fedu"_tag, "without effect"},
        }},
    // They blow themselves up among enemies. Brings them in.
    {"suic"_tag, run_suicide_squad,
        {
            {units, "subj"_tag, "needed: the first 64"},
            {integer, "dela"_tag, "each up to so many checks later (0)"},
            {actions, "suin"_tag, "these checks pass only while this one has succeeded"},
            {integer, "deth"_tag, "among how many enemies (3)"},
            {flag, "dumb"_tag, "straight at them"},
            {distance, "dera"_tag, "how far from friends (8)"},
            {integer, "fedu"_tag, "how many checks they go round archers (20)"},
            {distance, "dith"_tag, "how much farther a stronger force may be (6)"},
            {real, "mipt"_tag, "a force of 256 times this power is worth any way (1)"},
            {actions, "casu"_tag, for_each_death},
            {distance, "radi"_tag, "without effect"},
        }},
    // They pick fights, dodge, and fetch what they can throw.
    {"girl"_tag, run_harassers,
        {
            {units, "subj"_tag, "needed: the first 64"},
            {distance, "radi"_tag, "enemies within this (40)"},
            {distance, "prra"_tag, "things within this (40)"},
            {point, "wayp"_tag, "their home (none)"},
            {actions, "casu"_tag, for_each_death},
        }},
    // They hunt an invisible unit, until it is seen.
    {"invi"_tag, run_search_party,
        {
            {units, "subj"_tag, "needed: the first 32"},
            {units, "invi"_tag, "needed: the invisible one"},
            {points, "wayp"_tag, "between which they roam"},
            {actions, "visi"_tag, "activated when it is seen"},
            {actions, "casu"_tag, for_each_death},
        }},
    // A leader shows them the way: he keeps ahead, waits for them, and hides behind them from enemies.
    {"lead"_tag, run_leader,
        {
            {units, "subj"_tag, "needed"},
            {units, "lead"_tag, "needed: the leader"},
            {distance, "mira"_tag, "needed: how far ahead at least"},
            {distance, "dera"_tag, "needed: how far ahead at best"},
            {distance, "mara"_tag, "needed: how far ahead at most"},
            {integer, "type"_tag, "needed: 0: along points 'wayp', 1: to units 'mons', 2: to objects 'obje'"},
            {points, "wayp"_tag, "where he goes"},
            {units, "mons"_tag, "to whom he goes"},
            {objects, "obje"_tag, "to what he goes"},
            {distance, "rata"_tag, "how near he must come to a point (2)"},
            {distance, "mrbf"_tag, "hides from enemies within this (6)"},
            {distance, "flra"_tag, "hides so far behind them (2)"},
            {actions, "succ"_tag, "activated when he has arrived"},
            {actions, "died"_tag, "activated when he is dead"},
            {actions, "gone"_tag, "activated when his goal is gone"},
            {actions, "flee"_tag, "activated when he hides"},
            {integers, "deby"_tag, "'flee' again each so many ticks, and up to so many more (120, 0)"},
            {integer, "yect"_tag, "'flee' so many times (always)"},
            {actions, "beck"_tag, "activated when he waits"},
            {integers, "debe"_tag, "'beck' again each so many ticks, and up to so many more (120, 0)"},
            {integer, "bect"_tag, "'beck' so many times (always)"},
        }},
    // Up to six groups hold a line together: they stand as far toward its end as the enemy's reach allows.
    {"legi"_tag, run_legion,
        {
            {points, "line"_tag, "needed: its start and end"},
            {integer, "coun"_tag, "needed: how many groups"},
            {actions, "grun"_tag, "needed: one for each group, with its 'subj'; the first 60 units in all"},
            {points, "grce"_tag, "needed: for each group its place in a drawing of the legion; not for a single one"},
            {facings, "grfa"_tag, "for each group its facing in the drawing (0)"},
            {point, "cent"_tag, "the legion's own place in the drawing (the first group's)"},
            {facing, "faci"_tag, "the legion's own facing in the drawing (the first group's)"},
            {integers, "grfo"_tag, "for each group a formation_type (formation_long_line)"},
            {integers, "grgd"_tag, "for each group the number of one, from 0, that it stays with (NONE)"},
            {distances, "atra"_tag, "attacks who is within the first until he is beyond the second (20, 28)"},
            {real, "pora"_tag, "attacks if it has so many times his power (2)"},
            {real, "vide"_tag, "attacks when it has lost more points of health than this since the last check (1)"},
            {distance, "vira"_tag, "how far it sees (50)"},
            {distance, "podt"_tag, "how much farther a stronger enemy may be (4)"},
            {mark, "circ"_tag, "the line is a circle's radius"},
            {actions, "alli"_tag, "legions that attack with it"},
            {actions, "acat"_tag, "activated when it attacks"},
            {actions, "deat"_tag, "deactivated when it attacks"},
            {actions, "acmo"_tag, "activated when it holds again"},
            {actions, "demo"_tag, "deactivated when it holds again"},
            {actions, "fall"_tag, "activated when it can't hold; it leaves its units to these"},
        }},
    // Chickens, deer, birds and peasants live as they do. The definition of their kind must name the same type.
    {"chic"_tag, run_chicken, {{units, "subj"_tag, "needed: the first 30"}}},
    {"deer"_tag, run_deer, {{units, "subj"_tag, "needed: the first 30"}}},
    {"soar"_tag, run_soaring_bird, {{units, "subj"_tag, "needed: the first 30"}}},
    {"peas"_tag, run_peasant, {{units, "subj"_tag, "needed: the first 30"}}},
    // A gate: waves of units come out of a model, each when the ground there is clear. Succeeds after the last.
    {"knot"_tag, run_gate,
        {
            {models, "mode"_tag, "needed, or 'anim': up to five"},
            {model_animations, "anim"_tag, "the models that these show"},
            {actions, "wave"_tag, "needed: each with its 'subj'"},
            {real, "dura"_tag, "needed: seconds that a wave takes"},
            {point, "cent"_tag, "where they appear (amid the models)"},
            {distance, "radi"_tag, "how far around that (as far as the models)"},
            {flag, "knce"_tag, "the models are centred by their bounds (by their average)"},
            {flag, "wace"_tag, "the units are centred by their bounds (by their average)"},
            {actions, "strt"_tag, "triggered when a wave begins to come"},
            {actions, "acow"_tag, "one for each wave, activated when it has come"},
            {actions, "next"_tag,
                "another gate, with a 'next' too. Then no waves come, but those who stand in the two gates change places, and "
                "a 'wave' of each lists them"},
            {flag, "_out"_tag, "without effect, but without 'next' nobody ever comes"},
        }},

    // The world, and what the player sees and hears of it.

    // Changes the ground, and succeeds.
    {"mece"_tag, run_cell_change,
        {
            {points, "pnts"_tag, "needed: one in each cell"},
            {integer, "teco"_tag, "a terrain_type"},
            {boolean, "kill"_tag, "closed to all, as under a building"},
        }},
    // Steers model animations. Succeeds if it has steered all.
    {"anim"_tag, run_model_animation,
        {
            {model_animations, "subj"_tag, "needed"},
            {integer, "___<"_tag, "only those before this frame, from 0"},
            {integer, "___>"_tag, "only those after this frame"},
            {integer, "___="_tag, "only those at this frame"},
            {flag, "stfo"_tag, "start forward"},
            {flag, "stba"_tag, "start backward"},
            {flag, "rese"_tag, "start from the first frame, or backward from the last"},
            {flag, "adva"_tag, "a frame further"},
            {flag, "stop"_tag, "stop"},
            {flag, "cycl"_tag, "from now on round and round"},
            {flag, "back"_tag, "from now on back and forth"},
        }},
    // Changes a model little by little, and reports a success at the end.
    {"moef"_tag, run_model_effect,
        {
            {models, "mode"_tag, "needed, or 'anim'"},
            {model_animations, "anim"_tag, "the models that these show"},
            {real, "dura"_tag, "seconds (without end)"},
            {integer, "perm"_tag, "its permutation at first"},
            {integer, "newp"_tag, "its permutation at last"},
            {facing, "dyaw"_tag, "turns by this each tick"},
            {facing, "dpit"_tag, "tilts by this each tick"},
            {reals, "insc"_tag, "scale at first, at last"},
            {flag, "fain"_tag, "fades in"},
            {flag, "faou"_tag, "fades out"},
            {flag, "dele"_tag, "is deleted at last"},
            {integer, "mate"_tag, "this material of all its kind becomes transparent"},
            {real, "mafi"_tag, "how transparent 'mate' becomes"},
            {field_name, "proj"_tag, "this projectile goes off at 'orig' at once"},
            {point3d, "orig"_tag, "where 'proj' goes off"},
            {flag, "peon"_tag, "turns a change that is under way round, to 'newp'"},
        }},
    // Shows things that lie hidden, and succeeds.
    {"obco"_tag, run_object_reveal,
        {
            {field_name, "type"_tag, "needed: projectiles of this tag"},
            {flag, "real"_tag, "needed, or 'rera': shows them all"},
            {flag, "rera"_tag, "shows one at random, and hides the others"},
        }},
    // Changes the weather, and succeeds.
    {"part"_tag, run_weather,
        {
            {flag, "swit"_tag, "needed, or 'mult': it begins or ends"},
            {real, "mult"_tag, "how dense it is, 1 as usual"},
        }},
    // Lightning strikes the nearest unit.
    {"ligh"_tag, run_lightning,
        {
            {units, "subj"_tag, "needed"},
            {sound_sources, "soun"_tag, "needed: where from"},
            {distance, "radi"_tag, "needed: within this"},
            {projectile, "proj"_tag, "needed"},
        }},
    // Steers smoke, fire and the like, and succeeds.
    {"lpgr"_tag, run_local_projectile_groups,
        {
            {local_projectile_groups, "grou"_tag, "which"},
            {mark, "__on"_tag, "starts them"},
            {mark, "_off"_tag, "stops them"},
            {real, "opac"_tag, "their opacity"},
        }},
    // Plays a sound, and succeeds.
    {"soun"_tag, run_sound,
        {
            {sound, "soun"_tag, "the sound"},
            {units, "subj"_tag, "it comes from the nearest that the player sees (from everywhere)"},
            {flag, "over"_tag, "also from those that the player has ordered"},
        }},
    // Makes places louder or quieter.
    {"ambi"_tag, run_ambient_sound_fade,
        {
            {sound_sources, "subj"_tag, "needed"},
            {real, "volu"_tag, "needed: volume"},
            {real, "dura"_tag, "needed: seconds"},
        }},
    // Plays music, and succeeds.
    {"cdau"_tag, run_music,
        {
            {mark, "faou"_tag, "fades out what is playing"},
            {integer, "trak"_tag, "plays this track"},
            {mark, "fain"_tag, "fades it in"},
            {mark, "repe"_tag, "again and again"},
        }},
    // Moves the camera, and succeeds.
    {"obmo"_tag, run_camera,
        {
            {integer, "mode"_tag,
                "needed: NONE: the player moves it; 1: it flies to 'dest', or looks at 'subj'; 2: it looks for what happens"},
            {point, "dest"_tag, "where it flies"},
            {facing, "faci"_tag, "needed with 'dest'"},
            {units, "subj"_tag, "instead of 'dest': just one"},
            {distance, "line"_tag, "how far in each tick (1/16)"},
            {integer, "angu"_tag, "turns by so many 1024ths of a circle in each tick (8)"},
            {real, "time"_tag, "a flight of more seconds is a jump"},
            {flag, "drco"_tag, "the player doesn't get it back after that"},
            {flag, "shak"_tag, "shakes it"},
            {distance, "inte"_tag, "how much it shakes"},
            {real, "dura"_tag, "how many seconds it shakes"},
        }},
};

} // namespace

std::span<const map_action_type> get_map_action_types() { return types; }
std::span<const map_action_parameter> get_parameters_of_all_types() { return parameters_of_all_types; }

const map_action_type *find_map_action_type(tag type)
{
    const map_action_type *found = std::ranges::find(types, type, &map_action_type::type);
    return found == std::end(types) ? nullptr : found;
}

map_action_procedure find_map_action_proc(tag type)
{
    const map_action_type *found = find_map_action_type(type);
    return found ? found->procedure : nullptr;
}

void check_map_action_types()
{
    for (const map_action_type &it : types)
        if (std::ranges::find(&it + 1, std::end(types), it.type, &map_action_type::type) != std::end(types))
            report_error(error_assertion_failure, __FILE__, __LINE__, "duplicate action tag '%s'", tag_to_string(it.type));
}

} // namespace vask
