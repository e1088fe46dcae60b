// What the puzzle says. The program holds these texts scrambled, so that a look into its file doesn't give the puzzle away.
#pragma once

#include "editor/puzzle/puzzle_rules.h"

#include <string>

namespace vask::puzzle {

std::string get_item_name(int item);
std::string clue_text(const puzzle_clue &clue);
std::string hint_explanation(deduction_reason reason, const puzzle_clue &clue);
std::string get_hint_title();
std::string get_completion_text(int wrong_cells);

// With codes: \b bold, \u heading, \p plain, \n new line, \c the next example stands beside what follows.
std::string get_help_text();
constexpr puzzle_clue help_examples[] = {{5, 32, 0, clue_above}, {16, 18, 0, clue_not_above}, {26, 8, 0, clue_next_to},
    {34, 12, 0, clue_not_next_to}, {14, 1, 0, clue_left_of}, {30, 27, 7, clue_between}, {15, 3, 6, clue_not_between}};

} // namespace vask::puzzle
