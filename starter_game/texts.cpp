#include "starter_game/texts.h"

#include "starter_game/art/art.h"

#include <cstring>

namespace starter_game {

using namespace vask;

namespace {

// One text a line; its number is what the game asks for. A line with one blank is never shown.
struct string_list {
    tag code;
    const char *name, *lines;
};
constexpr string_list lists[] = {
    {"in#1"_tag, "language", "0\n...\n .,;:-\n -/\n \n \n0"},
    {"inrf"_tag, "file names", "last battle\nSaved Game\nFilm"},
    {"ings"_tag, "announcements",
        "Five minutes left.\nOne minute left.\nThirty seconds left.\nOne capture is missing.\n \nSudden death!\nThe battle is "
        "over.\n"
        "You have lost a unit.\nYou are losing units.\nA player has been defeated.\nA team has been defeated.\nA flag has been "
        "taken.\n"
        "A flag is contested.\nYour flag has been lost.\nA ball has been taken.\nA ball is contested.\nYour ball has been "
        "lost.\n \n \n"
        "Part of your army has another leader now.\nYou have reinforcements.\n \n \nYou have scored.\nAnother team has "
        "scored.\nThe battle "
        "begins!\nYou offer an alliance. It holds once both sides offer it.\n"
        "Your alliance has ended.\nYou have been defeated."},
    {"ince"_tag, "connection errors",
        "Out of step: the game data differ, most likely. Press Escape.\nThe connection is lost. Press Escape "
        "to leave."},
    {"infn"_tag, "formations",
        "Short Line\nLong Line\nLoose Line\nStaggered Line\nBox\nMob\nShallow Encirclement\nDeep "
        "Encirclement\nVanguard\nCircle"},
    {"innn"_tag, "game types",
        "Body Count\nSteal the Bacon\nLast Man on the Hill\nScavenger Hunt\nFlag Rally\nCapture the Flag\nBalls on "
        "Parade\nTerritories\n"
        "Captures\nKing of the Hill\nStampede\nAssassination\nHunting\nBattle"},
    {"innr"_tag, "game rules",
        "Deal the most damage. Hold F7 for the score.\n"
        "Hold the ball when time runs out. Click on it to push it along.\n"
        "Hold the flag in the middle when time runs out.\n"
        "Be the first to have been at every ball. Hold F7 to see which you have.\n"
        "Be the first to have been at every flag. Hold F7 to see which you have.\n"
        "Take the flags of the others and keep your own: a team without a flag is out.\n"
        "Take the balls of the others and keep your own: a team without a ball is out.\n"
        "Hold all flags, or the most when time runs out.\n"
        "Hold all balls, or the most when time runs out.\n"
        "Hold the flag in the middle for the longest time.\n"
        "Bring your herd across the map, or the ball past another camp.\n"
        "Slay the captain of each other team.\n"
        "Slay the most wild sheep.\n"
        "Defeat the enemy."},
    {"inne"_tag, "game phases", " \n \nSudden Death\nGame Over\nPlanning Time"},
    {"insm"_tag, "command modes",
        "Group\nTap a number to select it, hold it to store it.\n"
        "Formation\nPress a number to choose one.\n"
        "Attack Ground\nClick on a place.\n"
        "Special Ability\nClick on a unit or a place.\n"
        "Rename: \nType a new name.\n"
        "Chat: \nTo your team\n"
        "Chat: \nTo everybody\n"
        "Give Units\nPress the number of a player.\n"
        "Alliance\nPress the number of a team. Both sides must offer it."},
    {"insp"_tag, "stored groups", "Group Stored"},
    {"ingt"_tag, "tips",
        "Tips\nHints\n"
        "Click on a unit to select it, or drag a box around several. Click twice to select all of its kind.\n"
        "Click on the ground to send the selected units there. Click on an enemy to attack it.\n"
        "Hold F8 to see the keys that move, turn and circle the view, and those for orders.\n"
        "Hold Up to read the last messages again.\n"
        "A click on the overhead map takes you there; a right click sends the selected units.\n"
        "F1 and F2 slow down and speed up a film, or a battle that you play alone. F3 and F4 are softer and louder.\n"
        "Bowmen shoot farther from a hill. Keep swordsmen between them and the enemy.\n"
        "A bomb does not ask whose side you are on. Throw it before the lines meet.\n"
        "Healers mend the wounds of others: press T and click on a wounded unit.\n"
        "Hold Alt and a number for a second to keep the selected units as a group; Alt and a tap on it selects them.\n"
        "Everyone is slow in deep water. Catch your enemy in the ford, not yourself."},
    {"incb"_tag, "chat button", "Team\nChat"},
    {"inrs"_tag, "speeds", "Speed\nHalted\n1/16\n1/8\n1/4\n1/2\nNormal\n2 x\n4 x\n8 x\n16 x"},
    {"inrp"_tag, "resolution captions", "High Resolution\nOn\nOff"},
    {"ingp"_tag, "detail captions", " \nView Detail\nHigh\nLow"},
    {"inct"_tag, "camera captions", "Automatic Camera\nOn\nOff"},
    {"insv"_tag, "volume captions", "Volume\nOff\n%d percent"},
    {"moni"_tag, "overhead map captions", "Overhead Map\nFriend and Foe\nPlayer Colors"},
    {"inal"_tag, "alliance messages",
        "%s offers %s an alliance. It holds once both sides offer it.\n%s ends the alliance with %s.\nyour team\n"
        "%s and %s are allied now."},
    {"inkn"_tag, "key names",
        "Escape\nF1\nF2\nF3\nF4\nF5\nF6\nF7\nF8\nF9\nF10\nF11\nF12\nF13\nF14\nF15\n`\n1\n2\n3\n4\n5\n6\n7\n8\n9\n0\n-\n="
        "\nBackspace\nTab\n"
        "Q\nW\nE\nR\nT\nY\nU\nI\nO\nP\n[\n]\n\\\nCaps "
        "Lock\nA\nS\nD\nF\nG\nH\nJ\nK\nL\n;\n'\nEnter\nShift\nZ\nX\nC\nV\nB\nN\nM\n,\n.\n/\n"
        "Control\nWindows\nAlt\nSpace\nUp\nDown\nLeft\nRight\nInsert\nHome\nPage Up\nDelete\nEnd\nPage Down\nNum Lock\nKeypad "
        "=\n"
        "Keypad /\nKeypad *\nKeypad 0\nKeypad 1\nKeypad 2\nKeypad 3\nKeypad 4\nKeypad 5\nKeypad 6\nKeypad 7\nKeypad 8\nKeypad "
        "9\n"
        "Keypad -\nKeypad +\nKeypad Enter\nKeypad ."},
    {"inan"_tag, "action names",
        "Orbit Left\nOrbit Right\nMove Forward\nMove Backward\nTurn Left\nTurn Right\nSlide Left\nSlide Right\nZoom In\nZoom "
        "Out\n"
        "Deselect All\nNext Group\nStop\nSelect All Visible\nClear Group\nGroup\nShow Selection\nScatter\nRetreat\nAttack "
        "Ground\n"
        "Special Ability\nRename Unit\nChat\nGive Units\nStand Ground\nNumber\n \n \n \n \nOverhead "
        "Map\nQuit\nAlliance\nMinus\n"
        "Left Button\nLeft Press\nLeft Double Click\nRight Button\nRight Press\nRight Double "
        "Click\nAlt\nOption\nControl\nShift\n"
        "Number Press\nGroup Press\nAttack Press\nFirst Sample\nOther Camera\nMiddle Button\nTaunt\nTurn Selection Right\nTurn "
        "Selection Left"},
    {"inps"_tag, "key conflicts", "%s is used for both %s and %s."},
    {"indl"_tag, "difficulties", "Recruit\nSergeant\nCaptain\nColonel\nMarshal"},
    {"in04"_tag, "difficulty descriptions",
        "A quiet walk. The enemy is weak and slow to act.\nFor those who have not led an army before.\nA fair fight.\n"
        "For those who know their men by name.\nFew have won. Fewer talk about it."},
    {"innb"_tag, "gore lock", "Hide Gore...\nShow Gore..."},
    {"in05"_tag, "progress", "Preparing %s...\nRestoring %s...\nCopying..."},
    {"inut"_tag, "unit trading", "Points left: %d"},
    {"in03"_tag, "battle report",
        "One of yours has survived\n%d of yours have survived\n \nDamage\nKills\nLost\nThe enemy has lost "
        "%d\nUnit\nLost\nVeterans\nName\nBattles\n"
        "Skill\nBlows for each one taken: %.1f\nKills for each loss: %.1f\n \n%s, %s\n%.0f%%\n%s\n%d\n%d of %d\n"
        "None of your soldiers was hurt.\nNone of your soldiers has fallen."},
    {"in01"_tag, "team statistics", "Player\nPoints\nKills\nDamage\nLost\nFirst\nSecond\nThird"},
    // No type of game fills the two columns after the name, so they have no heading.
    {"in02"_tag, "player statistics", "Player\n \n \nAlive\nKills\nDamage\nLost\n%d:%02d\nTime\nFlags\nBalls\n\xC3"},
    {"ingn"_tag, "graphs", "Score\nKills\nDamage\n \nSlain by Your Team"},
};

constexpr struct {
    tag code;
    const char *name, *text;
} texts[] = {
    {crossing_story, "the crossing",
        "For eleven years the river was enough.\r\rThey kept to their bank and we to ours, and the only thing that crossed the "
        "bridge was cheese.\r\r"
        "Then the winter took their herds, and in spring we saw their fires between the trees: first three, then thirty.\r\r"
        "This morning the miller's boy came running. They stand on the far bank in good order, and they have not come for "
        "cheese.\r\r"
        "The bridge is narrow and the ford is shallow. Whoever is first across with his line unbroken will sleep in his own "
        "bed tonight.\r\r"
        "You have fourteen swords, nine bows, two men who laugh when things explode, and three who will try to mend what is "
        "left.\r\r"
        "I have seen battles won with less. I have also seen them lost with more."},
    {salt_road_story, "the salt road",
        "We had the river back, and the hens, most of them. It was the dairywoman who spoiled the feast.\r\r"
        "No salt had come up the road for three weeks, she said, and without salt there would be no cheese. Men who had "
        "faced the bridge without a word went pale.\r\r"
        "The salt works lie a day to the south, behind the woods. Old Tobben says that he knows the way, and that it has "
        "got worse. He is to be brought there alive, because nobody else could bring us home.\r\r"
        "Half of the army stays with the village. You have the better half: those who lived through the crossing, and "
        "learnt something by it.\r\r"
        "There is an inn on the road, and a mere, and at the end a gorge.\r\r"
        "I have never heard a story with a gorge in it that went well."},
    {quarry_story, "the quarry",
        "The salt was there. The salters were not.\r\r"
        "They have been taken to the old quarry, to cut stone for a man called Harrek, who lost four hundred head of cattle "
        "in one winter and has been unreasonable ever since.\r\r"
        "He sits on the terrace behind a palisade, with a ramp before it and his best men on the ramp. The rest live in the "
        "galleries, with the blasting powder.\r\r"
        "One of the salters got word out. They can lift the bar from the gate, but only once, and they want to be sure of "
        "us first: three beacons, all burning together.\r\r"
        "So we are to walk into a hole, let them come at us from both sides, and then light fires. It looks like rain.\r\r"
        "Keep your line, and let them do the running. Whoever charges in a quarry ends up as part of it."},
    {"epil"_tag, "end of the campaign",
        "Harrek's people went home without him. We gave them a dozen cows, to be sure that they stayed there.\r\r"
        "The river runs as it ran before, and the salt comes up the road.\r\rThe bridge has new planks, and on market days "
        "there is cheese again.\r\r"
        "Those who fell on either bank lie side by side behind the village, where it is quiet.\r\rThe others went "
        "home.\r\r\rVask II"},
};

} // namespace

bool write_string_list(tag code, const char *name, const char *lines)
{
    return write_tag("stli"_tag, code, name, 1, {lines, lines + std::strlen(lines)});
}

bool write_texts()
{
    for (const string_list &list : lists)
        if (!write_string_list(list.code, list.name, list.lines))
            return false;
    for (const auto &text : texts)
        if (!write_tag("text"_tag, text.code, text.name, 1, {text.text, text.text + std::strlen(text.text)}))
            return false;
    return true;
}

} // namespace starter_game
