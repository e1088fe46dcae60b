#include "starter_game/texts.h"

#include "cseries/errors.h"
#include "images/fonts.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "screens/post_game_graph.h"
#include "simulation/presentation.h"
#include "simulation/units/formations.h"
#include "simulation/world/mesh_file.h"
#include "starter_game/art/art.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

// By action flag. Only those with a key are ever shown.
std::vector<numbered_text> get_action_names()
{
    std::map<int32_t, const char *> names = {
        {26, ""},
        {27, ""},
        {28, ""},
        {29, ""},
        {action_left_button_pressed, "Left Press"},
        {action_left_double_click, "Left Double Click"},
        {action_right_button_pressed, "Right Press"},
        {action_right_double_click, "Right Double Click"},
        {action_number_key_pressed, "Number Press"},
        {action_group_mode_pressed, "Group Press"},
        {action_attack_mode_pressed, "Attack Press"},
        {action_first_sample_of_pass, "First Sample"},
    };
    for (const player_action &action : get_player_actions())
        names[action.binding.action] = action.name;
    std::vector<numbered_text> texts;
    for (const auto &[flag, name] : names)
        texts.push_back({flag, name});
    return texts;
}

const text_list lists[] = {
    {"in#1"_tag, "language",
        {
            {character_layout_number, "0"},
            {ellipsis_text, "..."},
            {characters_before_ellipsis, " .,;:-"},
            {break_characters, " -/"},
            {no_break_characters, ""},
            {no_line_start_characters, ""},
            {language_code_number, "0"},
        }},
    {"inrf"_tag, "file names",
        {
            {0, "last battle"},
            {1, "Saved Game"},
            {2, "Film"},
        }},

    // In a battle.
    {"ings"_tag, "announcements",
        {
            {announcement_five_minutes_left, "Five minutes left."},
            {announcement_one_minute_left, "One minute left."},
            {announcement_30_seconds_left, "Thirty seconds left."},
            {announcement_one_capture_short, "One capture is missing."},
            {4, ""},
            {announcement_sudden_death, "Sudden death!"},
            {announcement_game_over, "The battle is over."},
            {announcement_casualty, "You have lost a unit."},
            {announcement_casualties, "You are losing units."},
            {announcement_single_player_out, "A player has been defeated."},
            {announcement_team_out, "A team has been defeated."},
            {announcement_flag_taken, "A flag has been taken."},
            {announcement_flag_contested, "A flag is contested."},
            {announcement_flag_lost, "Your flag has been lost."},
            {announcement_ball_taken, "A ball has been taken."},
            {announcement_ball_contested, "A ball is contested."},
            {announcement_ball_lost, "Your ball has been lost."},
            {17, ""},
            {18, ""},
            {announcement_unit_left, "Part of your army has another leader now."},
            {announcement_unit_joined, "You have reinforcements."},
            {announcement_message, ""},
            {announcement_message_to_team, ""},
            {announcement_own_team_scored, "You have scored."},
            {announcement_other_team_scored, "Another team has scored."},
            {announcement_battle_begins, "The battle begins!"},
            {announcement_allied, "You have allied. The other team sees your men, and may still attack."},
            {announcement_no_longer_allied, "Your alliance has ended."},
            {announcement_own_team_out, "You have been defeated."},
        }},
    {"ince"_tag, "connection errors",
        {
            {halt_out_of_sync, "Out of step: game versions or data differ, most likely. Press Escape."},
            {halt_network_start_failed, "The connection is lost. Press Escape to leave."},
        }},
    {"infn"_tag, "formations",
        {
            {formation_short_line, "Short Line"},
            {formation_long_line, "Long Line"},
            {formation_loose_line, "Loose Line"},
            {formation_staggered_line, "Staggered Line"},
            {formation_box, "Box"},
            {formation_mob, "Mob"},
            {formation_shallow_encirclement, "Shallow Encirclement"},
            {formation_deep_encirclement, "Deep Encirclement"},
            {formation_vanguard, "Vanguard"},
            {formation_circle, "Circle"},
        }},
    {"innn"_tag, "game types",
        {
            {scoring_body_count, "Body Count"},
            {scoring_steal_the_bacon, "Steal the Bacon"},
            {scoring_last_man_on_the_hill, "Last Man on the Hill"},
            {scoring_scavenger_hunt, "Scavenger Hunt"},
            {scoring_flag_rally, "Flag Rally"},
            {scoring_capture_the_flag, "Capture the Flag"},
            {scoring_balls_on_parade, "Balls on Parade"},
            {scoring_territories, "Territories"},
            {scoring_captures, "Captures"},
            {scoring_king_of_the_hill, "King of the Hill"},
            {scoring_stampede, "Stampede"},
            {scoring_assassination, "Assassination"},
            {scoring_hunting, "Hunting"},
            {scoring_custom, "Battle"},
        }},
    {"innr"_tag, "game rules",
        {
            {scoring_body_count, "Deal the most damage. Hold F7 for the score."},
            {scoring_steal_the_bacon, "Hold the ball when time runs out. Click on it to push it along."},
            {scoring_last_man_on_the_hill, "Hold the flag in the middle when time runs out."},
            {scoring_scavenger_hunt, "Be the first to have been at every ball. Hold F7 to see which you have."},
            {scoring_flag_rally, "Be the first to have been at every flag. Hold F7 to see which you have."},
            {scoring_capture_the_flag,
                "Take the flags of the others: a team without one is out. The most win when time runs out."},
            {scoring_balls_on_parade,
                "Take the balls of the others: a team without one is out. The most win when time runs out."},
            {scoring_territories, "Hold all flags, or the most when time runs out."},
            {scoring_captures, "Hold all balls, or the most when time runs out."},
            {scoring_king_of_the_hill, "Hold the flag in the middle for the longest time."},
            {scoring_stampede, "Bring your herd across the map, or the ball past another camp."},
            {scoring_assassination, "Slay the captain of each other team."},
            {scoring_hunting, "Slay the most wild sheep."},
            {scoring_custom, "Defeat the enemy before time runs out: after that it is a draw."},
        }},
    {"inne"_tag, "game phases",
        {
            {0, ""},
            {1, ""},
            {2, "Sudden Death"},
            {3, "Game Over"},
            {4, "Planning Time"},
        }},
    {"insm"_tag, "command modes",
        {
            {0, "Group"},
            {1, "Tap a number to select it, hold it to store it."},
            {2, "Formation"},
            {3, "Press a number to choose one."},
            {4, "Attack Ground"},
            {5, "Click on a place."},
            {6, "Special Ability"},
            {7, "Click on a unit or a place."},
            {8, "Rename: "},
            {9, "Selected: %d. Type a new name."},
            {10, "Chat: "},
            {11, "To your team"},
            {12, "Chat: "},
            {13, "To everybody"},
            {14, "Give Units"},
            {15, "Press the number of a player."},
            {16, "Alliance"},
            {17, "Press the number of a team to spare it, or no longer."},
        }},
    {"insp"_tag, "stored groups",
        {
            {0, "Group Stored"},
        }},
    {"ingt"_tag, "tips",
        {
            {0, "Tips"},
            {1, "Hints"},
            {2, "Click on a unit to select it, or drag a box around several. Click twice to select all of its kind."},
            {3, "Click on the ground to send the selected units there. Click on an enemy to attack it."},
            {4, "The right button sends them too, even right beside a friend. Drag with it, and they will face that way."},
            {5,
                "Shift and a click add a unit. Shift and clicks on the ground lay a route; a click without Shift is its last "
                "point. On an earlier point, it makes a patrol of the route."},
            {6, "Hold F8 to see the keys that move, turn and circle the view, and those for orders."},
            {7, "Hold Up to read the last messages again."},
            {8, "A click on the overhead map takes you there; a right click sends the selected units."},
            {9, "F1 and F2 slow down and speed up a film, or a battle that you play alone. F3 and F4 are softer and louder."},
            {10, "Bowmen shoot farther from a hill. Keep swordsmen between them and the enemy."},
            {11, "A bomb does not ask whose side you are on. Throw it before the lines meet."},
            {12, "Healers mend others, up to four fifths of their strength: press T and click on a wounded unit."},
            {13, "Hold Alt and a number for a second to keep the selected units as a group; Alt and a tap on it selects them."},
            {14,
                "A sword beside a name stands for an enemy felled, a shield for a battle survived. "
                "Each sword, up to five, makes a man fight better."},
            {15, "Everyone is slow in deep water. Catch your enemy in the ford, not yourself."},
            {16,
                "Swordsmen run after every enemy they see. Press G (Guard), and they stay until your next order, "
                "even beside a fight: tell them to attack in time."},
            {17, "Each place in a line goes to the nearest unit: healers may lead the way back. Give them their own group."},
            {18, "Men halted with Space (Stop) begin no fight until they are hit or get another order."},
        }},
    {"incb"_tag, "chat button",
        {
            {0, "Team"},
            {1, "Chat"},
        }},

    // What a key has changed: its title, then what it is now.
    {"inrs"_tag, "speeds",
        {
            {0, "Speed"},
            {1, "Halted"},
            {2, "1/16"},
            {3, "1/8"},
            {4, "1/4"},
            {5, "1/2"},
            {6, "Normal"},
            {7, "2 x"},
            {8, "4 x"},
            {9, "8 x"},
            {10, "16 x"},
        }},
    {"inrp"_tag, "resolution captions",
        {
            {0, "High Resolution"},
            {1, "On"},
            {2, "Off"},
        }},
    {"ingp"_tag, "detail captions",
        {
            {0, ""},
            {1, "View Detail"},
            {2, "High"},
            {3, "Low"},
        }},
    {"inct"_tag, "camera captions",
        {
            {0, "Automatic Camera"},
            {1, "On"},
            {2, "Off"},
        }},
    {"insv"_tag, "volume captions",
        {
            {0, "Volume"},
            {1, "Off"},
            {2, "%d percent"},
        }},
    {"moni"_tag, "overhead map captions",
        {
            {0, "Overhead Map"},
            {1, "Friend and Foe"},
            {2, "Player Colors"},
        }},
    {"inal"_tag, "alliance messages",
        {
            {0, "%s has allied with %s, and holds fire."},
            {1, "%s is no longer allied with %s."},
            {2, "your team"},
        }},

    // Keys.
    {"inkn"_tag, "key names",
        {
            {key_escape, "Escape"},
            {key_f1, "F1"},
            {key_f2, "F2"},
            {key_f3, "F3"},
            {key_f4, "F4"},
            {key_f5, "F5"},
            {key_f6, "F6"},
            {key_f7, "F7"},
            {key_f8, "F8"},
            {key_f9, "F9"},
            {key_f10, "F10"},
            {key_f11, "F11"},
            {key_f12, "F12"},
            {key_f13, "F13"},
            {key_f14, "F14"},
            {key_f15, "F15"},
            {key_grave_accent, "`"},
            {key_1, "1"},
            {key_2, "2"},
            {key_3, "3"},
            {key_4, "4"},
            {key_5, "5"},
            {key_6, "6"},
            {key_7, "7"},
            {key_8, "8"},
            {key_9, "9"},
            {key_0, "0"},
            {key_minus, "-"},
            {key_equals, "="},
            {key_backspace, "Backspace"},
            {key_tab, "Tab"},
            {key_q, "Q"},
            {key_w, "W"},
            {key_e, "E"},
            {key_r, "R"},
            {vask::key_t, "T"},
            {key_y, "Y"},
            {key_u, "U"},
            {key_i, "I"},
            {key_o, "O"},
            {key_p, "P"},
            {key_left_bracket, "["},
            {key_right_bracket, "]"},
            {key_backslash, "\\"},
            {key_caps_lock, "Caps Lock"},
            {key_a, "A"},
            {key_s, "S"},
            {key_d, "D"},
            {key_f, "F"},
            {key_g, "G"},
            {key_h, "H"},
            {key_j, "J"},
            {key_k, "K"},
            {key_l, "L"},
            {key_semicolon, ";"},
            {key_apostrophe, "'"},
            {key_enter, "Enter"},
            {key_shift, "Shift"},
            {key_z, "Z"},
            {key_x, "X"},
            {key_c, "C"},
            {key_v, "V"},
            {key_b, "B"},
            {key_n, "N"},
            {key_m, "M"},
            {key_comma, ","},
            {key_period, "."},
            {key_slash, "/"},
            {key_control, "Control"},
            {key_windows, "Windows"},
            {key_alt, "Alt"},
            {key_space, "Space"},
            {key_up, "Up"},
            {key_down, "Down"},
            {key_left, "Left"},
            {key_right, "Right"},
            {key_insert, "Insert"},
            {key_home, "Home"},
            {key_page_up, "Page Up"},
            {key_delete, "Delete"},
            {key_end, "End"},
            {key_page_down, "Page Down"},
            {key_num_lock, "Num Lock"},
            {keypad_equals, "Keypad ="},
            {keypad_slash, "Keypad /"},
            {keypad_asterisk, "Keypad *"},
            {keypad_0, "Keypad 0"},
            {keypad_1, "Keypad 1"},
            {keypad_2, "Keypad 2"},
            {keypad_3, "Keypad 3"},
            {keypad_4, "Keypad 4"},
            {keypad_5, "Keypad 5"},
            {keypad_6, "Keypad 6"},
            {keypad_7, "Keypad 7"},
            {keypad_8, "Keypad 8"},
            {keypad_9, "Keypad 9"},
            {keypad_minus, "Keypad -"},
            {keypad_plus, "Keypad +"},
            {keypad_enter, "Keypad Enter"},
            {keypad_period, "Keypad ."},
        }},
    {"inan"_tag, "action names", get_action_names()},
    {"inps"_tag, "key conflicts",
        {
            {0, "%s is used for both %s and %s."},
            {1, "%s has a fixed use. Please choose another key."},
        }},

    // Before a battle.
    {"indl"_tag, "difficulties",
        {
            {0, "Recruit"},
            {1, "Sergeant"},
            {2, "Captain"},
            {3, "Colonel"},
            {4, "Marshal"},
        }},
    {"in04"_tag, "difficulty descriptions",
        {
            {0, "A quiet walk. The enemy is weak and slow to act."},
            {1, "For those who have not led an army before."},
            {2, "A fair fight."},
            {3, "For those who know their men by name."},
            {4, "Few have won. Fewer talk about it."},
        }},
    {"innb"_tag, "gore lock",
        {
            {0, "Hide Gore..."},
            {1, "Show Gore..."},
        }},
    {"in05"_tag, "progress",
        {
            {0, "Preparing %s..."},
            {1, "Restoring %s..."},
            {2, "Copying..."},
        }},
    {"inut"_tag, "unit trading",
        {
            {0, "Points left: %d"},
        }},

    // After a battle.
    {"in03"_tag, "battle report",
        {
            {0, "One of yours has survived"},
            {1, "%d of yours have survived"},
            {2, ""},
            {3, "Damage"},
            {4, "Kills"},
            {5, "Lost"},
            {6, "The enemy has lost %d"},
            {7, "Unit"},
            {8, "Lost"},
            {9, "Veterans"},
            {10, "Name"},
            {11, "Battles"},
            {12, "Skill"},
            {13, "Blows for each one taken: %.1f"},
            {14, "Kills for each loss: %.1f"},
            {15, ""},
            {16, "%s, %s"},
            {17, "%.0f%%"},
            {18, "%s"},
            {19, "%d"},
            {20, "%d of %d"},
            {21, "None of your soldiers was hurt."},
            {22, "None of your soldiers has fallen."},
        }},
    {"in01"_tag, "team statistics",
        {
            {0, "Player"},
            {1, "Points"},
            {2, "Kills"},
            {3, "Damage"},
            {4, "Lost"},
            {5, "First"},
            {6, "Second"},
            {7, "Third"},
        }},
    // No type of game fills the two columns after the name, so they have no heading.
    {"in02"_tag, "player statistics",
        {
            {0, "Player"},
            {1, ""},
            {2, ""},
            {3, "Alive"},
            {4, "Kills"},
            {5, "Damage"},
            {6, "Lost"},
            {7, "%d:%02d"},
            {8, "Time"},
            {9, "Flags"},
            {10, "Balls"},
            {11, "\xC3"},
        }},
    {"ingn"_tag, "graphs",
        {
            {graph_of_score, "Score"},
            {graph_of_kills, "Kills"},
            {graph_of_damage, "Damage"},
            {3, ""},
            {graph_of_victims, "Slain by Your Team"},
        }},
};

// In a story a paragraph ends with \r\r.
constexpr struct {
    tag code;
    const char *name, *text;
} stories[] = {
    {crossing_story, "the crossing",
        "For eleven years the river was enough.\r\r"
        "They kept to their bank and we to ours, and the only thing that crossed the bridge was cheese.\r\r"
        "Then the winter took their herds, and in spring we saw their fires between the trees: first three, then thirty.\r\r"
        "This morning the miller's boy came running. "
        "They stand on the far bank in good order, and they have not come for cheese.\r\r"
        "The bridge is narrow and the ford is shallow. "
        "Whoever is first across with his line unbroken will sleep in his own bed tonight.\r\r"
        "You have fourteen swords, nine bows, two men who laugh when things explode, "
        "and three who will try to mend what is left.\r\r"
        "I have seen battles won with less. I have also seen them lost with more."},
    {salt_road_story, "the salt road",
        "We had the river back, and the hens, most of them. It was the dairywoman who spoiled the feast.\r\r"
        "No salt had come up the road for three weeks, she said, and without salt there would be no cheese. "
        "Men who had faced the bridge without a word went pale.\r\r"
        "The salt works lie a day to the south, behind the woods. "
        "Old Tobben says that he knows the way, and that it has got worse. "
        "He is to be brought there alive, because nobody else could bring us home.\r\r"
        "Half of the army stays with the village. You have the better half: "
        "those who lived through the crossing, and learnt something by it.\r\r"
        "There is an inn on the road, and a mere, and at the end a gorge.\r\r"
        "I have never heard a story with a gorge in it that went well."},
    {quarry_story, "the quarry",
        "The salt was there. The salters were not.\r\r"
        "They have been taken to the old quarry, to cut stone for a man called Harrek, "
        "who lost four hundred head of cattle in one winter and has been unreasonable ever since.\r\r"
        "He sits on the terrace behind a palisade, with a ramp before it and his best men on the ramp. "
        "The rest live in the galleries, with the blasting powder.\r\r"
        "One of the salters got word out. They can lift the bar from the gate, but only once, "
        "and they want to be sure of us first: three beacons, all burning together.\r\r"
        "So we are to walk into a hole, let them come at us from both sides, and then light fires. It looks like rain.\r\r"
        "Keep your line, and let them do the running. Whoever charges in a quarry ends up as part of it."},
    {"epil"_tag, "end of the campaign",
        "Harrek's people went home without him. We gave them a dozen cows, to be sure that they stayed there.\r\r"
        "The river runs as it ran before, and the salt comes up the road.\r\r"
        "The bridge has new planks, and on market days there is cheese again.\r\r"
        "Those who fell on either bank lie side by side behind the village, where it is quiet.\r\r"
        "The others went home.\r\r\r"
        "Vask II"},
};

} // namespace

bool write_string_list(tag code, const char *name, const char *lines)
{
    return write_tag("stli"_tag, code, name, 1, {lines, lines + std::strlen(lines)});
}

bool write_text_list(const text_list &list)
{
    std::string lines;
    int32_t count = 0;
    for (const auto &[number, text] : list.texts) {
        if (number != count)
            return report_error(error_data_corrupted, __FILE__, __LINE__,
                "in the list \"%s\" the text with the number %d stands where %d belongs", list.name, number, count);
        lines += count++ ? "\n" : "";
        lines += *text ? text : " "; // empty lines would not count
    }
    return write_string_list(list.code, list.name, lines.c_str());
}

bool write_texts()
{
    return std::ranges::all_of(lists, write_text_list) && std::ranges::all_of(stories, [](const auto &story) {
        return write_tag("text"_tag, story.code, story.name, 1, {story.text, story.text + std::strlen(story.text)});
    });
}

} // namespace starter_game
