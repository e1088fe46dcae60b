#include "editor/puzzle/puzzle_texts.h"

#include "cseries/text.h"

#include <algorithm>

namespace vask::puzzle {

namespace {

// Each byte's complement, ended by a zero.
template <size_t size> struct scrambled {
    char bytes[size]{};
    consteval scrambled(const char *text)
    {
        for (size_t index = 0; text[index]; ++index)
            bytes[index] = static_cast<char>(~text[index]);
    }
};

template <size_t size> std::string unscramble_text(const scrambled<size> &stored)
{
    std::string text = stored.bytes;
    for (char &character : text)
        character = static_cast<char>(~character);
    return text;
}

// clang-format off
constexpr scrambled<7> item_names[cell_count] = {
    "oak",   "pine",   "palm",   "tulip", "cactus", "leaf",
    "one",   "two",    "three",  "four",  "five",   "six",
    "ring",  "square", "star",   "cross", "heart",  "wedge",
    "sword", "axe",    "bow",    "spear", "shield", "helmet",
    "tower", "tent",   "bridge", "gate",  "well",   "boat",
    "sun",   "moon",   "cloud",  "rain",  "snow",   "bolt",
};
// clang-format on

constexpr scrambled<128> explanations[number_of_reasons] = {
    "Nothing more follows from the clues on this page. Have a look at the other clues.",
    "The item in this cell does not belong there. The cell is opened again.",
    "The item that belongs in this cell has been struck out. The cell is opened again.",
    "Only one item is left in this cell, so that is the one.",
    "This is the only cell of the row where the item can still stand.",
    "The item has its place elsewhere in this row, so it can be struck out here.",
    "%1 and %2 share a column, and one of them has its place already.",
    "%1 and %2 share a column: where one can't stand, neither can the other.",
    "%1 and %2 never share a column, and one of them stands in this one.",
    "%1 and %2 are neighbours. One has its place, and only one side of it is left for the other.",
    "%1 and %2 are neighbours. If one stood here, the other would find no place on either side.",
    "%1 and %2 are no neighbours, and one of them stands next to this column.",
    "%1 stands somewhere left of %2. With one of them here, no place would be left for the other.",
    "%1, %2 and %3 stand side by side. However they are laid, this one ends up here.",
    "%1, %2 and %3 stand side by side. However they are laid, this one never ends up here.",
    "%1 and %3 have one column between them, without %2. That leaves only this place.",
    "%1 and %3 have one column between them, without %2. That rules this place out.",
};

constexpr scrambled<80> hint_title = "Hint: the left button takes it, the right one leaves it.";

constexpr struct {
    int most_wrong_cells;
    scrambled<128> text;
} completions[] = {
    {3, "So close! Only %d cells are wrong. Watch them find their places, then click."},
    {6, "A good try, but %d cells are wrong. Watch them find their places, then click."},
    {12, "Somewhere a guess crept in: %d cells are wrong. Watch them find their places, then click."},
    {24, "The clues tell another story: %d cells are wrong. Watch them find their places, then click."},
    {37, "%d cells are wrong. That takes a talent of its own. Watch them find their places, then click."},
};

constexpr scrambled<3000> help_text =
    R"(\uThe puzzle\nEach row of the grid has six items, and each item stands in exactly one column. The small pictures in )"
    R"(a cell are the items that may still stand there. Find the place of all 36. The clues are always enough: you never )"
    R"(have to guess. Choose \bPlay\p from the \bGame\p button to begin.\n\n)"
    R"(\uBefore you play with others\nThe monster that you made to get here is still there, empty, and the online lobby keeps )"
    R"(its games from you until you delete it. Start the tag editor again to see it among the monsters.\n\n)"
    R"(\uItems\nClick an item with the \bleft button\p to put it in its cell, or drag it to another cell of its row. Click )"
    R"(it with the \bright button\p to strike it out; drag it with the right button to another cell to bring it back )"
    R"(there. An item that is given at the start can't be moved.\n\n)"
    R"(\uClues\nDrag the tiles to sort them as you like. A right click puts a tile away on the second page, and )"
    R"(\bOther Clues\p turns the page. An upright tile with one picture shows an item that no clue speaks of.\n\n)"
    R"(\c\uAbove\nBoth items stand in the same column. Where one of them is struck out, strike out the other too.)"
    R"(\n\n\n\n\n\n\n)"
    R"(\c\uNot above\nThe two items stand in different columns. Once one has its place, strike out the other there.)"
    R"(\n\n\n\n\n\n\n)"
    R"(\c\uNext to\nThe items stand in neighbouring columns. The tile shows one of them twice, as it may be on either side.)"
    R"(\n\n\n\n\n\n\n)"
    R"(\c\uNot next to\nThe items don't stand in neighbouring columns. They may well share one.)"
    R"(\n\n\n\n\n\n\n)"
    R"(\c\uLeft of\nThe first item stands somewhere to the left of the second, near or far, but never in its column.)"
    R"(\n\n\n\n\n\n\n)"
    R"(\c\uBetween\nThe three items stand in three columns side by side, the middle one in the middle. The outer two may )"
    R"(be either way round.\n\n\n\n\n\n\n)"
    R"(\c\uNot between\nThe outer items have exactly one column between them, either way round, and the middle item is )"
    R"(not in that column.\n\n\n\n\n\n\n)"
    R"(\uStuck?\n\bHint\p shows the next step and why it follows, at the price of 30 seconds. \bUndo\p takes back a step, as )"
    R"(often as you like. Each \bGame Number\p is another puzzle, and the same one for everybody.)";

} // namespace

std::string get_item_name(int item) { return unscramble_text(item_names[item]); }

std::string clue_text(const puzzle_clue &clue)
{
    static constexpr const char *words[] = {
        "between", "not between", "left of", "next to", "not next to", "above", "not above"};
    if (clue.kind < clue_between || clue.kind > clue_not_above)
        return "";
    const char *word = words[clue.kind - clue_between];
    const std::string a = get_item_name(clue.a), b = get_item_name(clue.b);
    return names_three(clue) ? fill_text("%s %s %s and %s", {b, word, a, get_item_name(clue.c)})
                             : fill_text("%s %s %s", {a, word, b});
}

std::string hint_explanation(deduction_reason reason, const puzzle_clue &clue)
{
    std::string text = unscramble_text(explanations[reason]);
    const int items[] = {clue.a, clue.b, clue.c};
    for (size_t at; (at = text.find('%')) != std::string::npos;)
        text.replace(at, 2, get_item_name(items[text[at + 1] - '1']));
    return text;
}

std::string get_hint_title() { return unscramble_text(hint_title); }

std::string get_completion_text(int wrong_cells)
{
    const auto *found = std::ranges::find_if(completions, [&](const auto &it) { return wrong_cells <= it.most_wrong_cells; });
    return fill_text(unscramble_text(found->text).c_str(), {wrong_cells});
}

std::string get_help_text() { return unscramble_text(help_text); }

} // namespace vask::puzzle
