#include "starter_game/units/army.h"

#include "simulation/units/monster_definitions.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/weapons.h"

#include <string>

namespace starter_game {

using namespace vask;

namespace {

struct unit_kind {
    const char *spelling; // one, then several
    const char *names;
    const char *flavor;
    monster_class fights_as;
    int16_t vitality; // 256 is a man's
    int16_t cost;
    tag weapon;
    uint16_t attack_flags;
    int16_t minimum_range, maximum_range, weapon_speed, recovery_ticks;
    int16_t watch_distance; // the side of the ground before him where he takes on enemies by himself
};

// A bow's least range is within a sword's reach: a bowman who backed away would lead his pursuer across the map.
constexpr unit_kind unit_kinds[number_of_figure_kinds] = {
    {"Swordsman\nSwordsmen",
        "Arlot\nBenno\nColbert\nDunstan\nEdwin\nFulk\nGerbold\nHob\nIvo\nJessop\nKester\nLambert\nMungo\nOdo\nRolf\nWystan\n"
        "Aldous\nBertram\nCedd\nDrogo\nEgbert\nFolkard\nGodwin\nHamon\nIngram\nJordan\nKetil\nLeofric\n"
        "Merek\nNorbert\nOsbern\nPiers\nQuentin\nRadulf\nSewal\nTancred\nUlf\nViel\nWarin\nYvain\n"
        "Amis\nBrand\nCrispin\nDenzil\nEudo\nFaramond\nGervase\nHewald\nIsembard\nJoscelin\nKenelm\nLudo\n"
        "Manfred\nNigel\nOrderic\nPayne\nRandal\nSigurd\nThurstan\nUnwin\nWaldef\nWulfric\nZeno\nHardwin",
        "He left the plough for the sword, and means to go back to it.", class_melee, 620, 2, sword_blow, attack_is_primary, 0,
        640, 0, 24, 6144},
    {"Bowman\nBowmen",
        "Alder\nBirch\nCurlew\nDunnock\nElm\nFinch\nHazel\nLark\nPlover\nRowan\nTeal\nWren\n"
        "Ash\nBunting\nCorncrake\nDipper\nEider\nFieldfare\nGannet\nHeron\nJackdaw\nKestrel\nLinnet\nMaple\n"
        "Nuthatch\nOsier\nPipit\nQuail\nRedstart\nSiskin\nThorn\nTwite\nWhinchat\nYew\nAspen\nBittern\n"
        "Chaffinch\nDotterel\nElder\nFulmar\nGodwit\nHobby\nHolly\nKnot\nLapwing\nMartin\nOuzel\nSwift",
        "Three arrows in the air before the first one lands.", class_missile, 340, 2, flying_arrow,
        attack_is_primary | attack_leads_target | attack_avoids_friendly_units, 400, 6656, 130, 50, 9216},
    {"Bomb Thrower\nBomb Throwers",
        "Deaf Anders\nEight Fingers\nKettle\nLucky Joss\nNo Eyebrows\nPudding\nSooty Wil\nTubbin\n"
        "Bang\nClogs\nDroop\nFizzle\nHalf Beard\nLoud Matty\nOne More\nPatches\n"
        "Scorch\nShort Wick\nSmoky Hal\nSpark\nStand Back\nThumbs\nTinder\nWhoops",
        "Stand behind him. Well behind him.", class_missile, 360, 4, thrown_bomb,
        attack_is_primary | attack_is_indirect | attack_aims_at_feet | attack_avoids_friendly_units, 1536, 4608, 97, 110, 6656},
    {"Healer\nHealers",
        "Alwin\nBede\nEadmer\nGodric\nOswin\nWulfstan\nAnselm\nBotolf\nCuthwin\nEadbald\nFelix\nGrimbald\n"
        "Hyglac\nIltud\nLuke\nMellit\nNeot\nPega\nSampson\nTatwin",
        "His staff has closed more wounds than most swords have opened.", class_special, 400, 4, healing_touch,
        attack_is_primary | attack_is_special_ability, 0, 768, 0, 90, 2048},
    {"Guide\nGuides", "Old Tobben", "He knows every path in these woods, and complains of each.", class_harmless, 700, 3,
        no_tag},
    {"Porter\nPorters", "Ansel\nBodo\nCuddy\nDob\nEbbe\nGamel\nHamo\nJankin",
        "Sixty pounds of salt, and nobody has asked how he is.", class_harmless, 380, 1, no_tag},
    {"Runner\nRunners", "Pip\nWat\nNib", "The miller's boy. He has never yet brought good news.", class_harmless, 240, 1,
        no_tag},
    {"Villager\nVillagers", "Aldith\nBerta\nEdda\nGunnild\nMaud\nSunniva", "War or no war, the cheese must be turned.",
        class_ambient_life, 240, 0, no_tag},
    {"Powder Carrier\nPowder Carriers", "Cinder\nSquib\nTaper\nWick\nEmber\nFlint\nGlow\nSoot",
        "Shoot him while he is still among his friends.", class_suicide, 200, 3, keg_blast,
        attack_is_primary | attack_is_special_ability | attack_is_reflexive | attack_does_not_require_solution, 0, 768, 0, 30,
        2048},
    {"Looter\nLooters", "Crake\nFerret\nMagpie\nSly\nWeasel", "Whatever you leave lying about, he will throw at you.",
        class_melee, 320, 2, knife_stab, attack_is_primary, 0, 600, 0, 16, 5120},
    {"Captain\nCaptains", "Harrek the Herdless", "He lost four hundred head in one winter, and has come to count yours.",
        class_melee, 1900, 8, axe_blow, attack_is_primary, 0, 760, 0, 30, 6144},
};

// Water of four depths comes first.
constexpr struct {
    terrain_type type;
    uint8_t speed; // 255 is full speed
    int8_t cost;   // -1: nobody walks there
} terrains[number_of_terrain_types] = {
    {terrain_dwarf_depth_media, 190, 0},
    {terrain_human_depth_media, 110, 0},
    {terrain_giant_depth_media, 0, -1},
    {terrain_really_deep_media, 0, -1},
    {terrain_sloped, 215, 0},
    {terrain_steep, 130, 0},
    {terrain_grass, 255, 0},
    {terrain_desert, 255, 0},
    {terrain_rocky, 225, 0},
    {terrain_marsh, 170, 0},
    {terrain_snow, 210, 0},
    {terrain_unused_0, 255, 0},
    {terrain_unused_1, 255, 0},
    {terrain_unused_2, 255, 0},
    {terrain_walking_impassable, 0, -1},
    {terrain_flying_impassable, 0, -1},
};

// Whoever comes too close to a healer learns what else his staff can do.
void add_lightning(monster_definition &monster)
{
    monster_attack &attack = monster.attacks[monster.attack_count++];
    attack.flags = attack_is_primary | attack_avoids_friendly_units;
    attack.projectile_tag = called_lightning;
    attack.minimum_range = 512;
    attack.maximum_range = 3072;
    attack.initial_velocity = 100;
    attack.recovery_time = 300;
    attack.sequences[0] = {attack_sequence_normal, figure_attacks, 0, 0};
}

// His special ability: a charge that lies where it lands, until a blast sets it off.
void add_charges(monster_definition &monster)
{
    monster_attack &attack = monster.attacks[monster.attack_count++] = monster.attacks[0];
    attack.flags =
        attack_is_primary | attack_is_special_ability | attack_is_indirect | attack_aims_at_feet | attack_uses_ammunition;
    attack.projectile_tag = carried_bomb;
    attack.minimum_range = 0;
    attack.maximum_range = 2048; // from farther away it would land anywhere
    attack.initial_velocity = 66;
    attack.recovery_time = 30;
}

// A carrier's special ability blows him up where he stands. Told to attack, he goes to his victim first.
void add_last_step(monster_definition &monster)
{
    monster_attack &attack = monster.attacks[monster.attack_count++] = monster.attacks[0];
    attack.flags &= ~attack_is_special_ability;
}

// For an enemy too close to be bombed, from whom he would else run for as long as he is followed.
void add_knife(monster_definition &monster)
{
    const unit_kind &looter = unit_kinds[looter_figure];
    monster_attack &attack = monster.attacks[monster.attack_count++];
    attack.flags = looter.attack_flags;
    attack.projectile_tag = looter.weapon;
    attack.maximum_range = unit_kinds[swordsman].maximum_range;
    attack.recovery_time = unit_kinds[swordsman].recovery_ticks;
    attack.sequences[0] = {attack_sequence_normal, figure_attacks, 0, 0};
}

// While he has one, he likes a bomb better than his knife.
void add_looted_bombs(monster_definition &monster)
{
    const unit_kind &thrower = unit_kinds[bomb_thrower];
    monster.attacks[monster.attack_count++] = monster.attacks[0];
    monster_attack &attack = monster.attacks[0];
    attack.flags = thrower.attack_flags | attack_uses_ammunition;
    attack.projectile_tag = thrower.weapon;
    attack.minimum_range = thrower.minimum_range;
    attack.maximum_range = monster.longest_range = thrower.maximum_range;
    attack.initial_velocity = thrower.weapon_speed;
    attack.initial_velocity_error = 5;
    attack.recovery_time = thrower.recovery_ticks;
    monster.desired_projectile_volume = bomb_volume;
    monster.ammunition_tag = carried_bomb;
    monster.maximum_ammunition = 3;
}

// The same man under other names: in the arenas every camp has one.
bool write_camp_captain(const object_definition &body, monster_definition monster)
{
    monster.object_tag = monster.spelling_tag = camp_captain_unit;
    monster.names_tag = change_last_letter(camp_captain_unit, 'n');
    monster.flavor_tag = change_last_letter(camp_captain_unit, 'f');
    return write_simple_unit(
               {camp_captain_unit, "camp captain"}, unit_kinds[captain_figure].spelling, body, monster, captain_unit) &&
        write_string_list(monster.names_tag, "camp captain names",
            "Baldwin the Late\nEmmet the Loud\nGodfrey Longlunch\nHumbert the Damp\nRanulf Two Oxen\nWalther the Owed") &&
        write_string_list(monster.flavor_tag, "camp captain flavor", "He was chosen by a show of hands, most of them his own.");
}

bool write_monster(figure_kind kind)
{
    const unit_kind &it = unit_kinds[kind];
    const tag code = figure_arts[kind].collection;
    const char *name = figure_arts[kind].name;

    object_definition body = get_default_object_definition();
    body.flags = object_draws_selection_box | object_draws_vitality_box;
    body.vitality = it.vitality;
    body.vitality_range = static_cast<int16_t>(it.vitality / 8);
    body.scale = 248;
    body.scale_range = 16;

    monster_definition monster = make_walker(code, code);
    monster.monster_class = it.fights_as;
    monster.base_movement_speed = walking_speeds[kind];
    monster.cost = it.cost;
    monster.names_tag = change_last_letter(code, 'n');
    monster.blocked_impact_tag = parry_group;
    monster.dying_tag = get_death_group(code);
    monster.exploding_tag = get_violent_death_group(code);
    monster.hard_death_system_shock = 50000;
    monster.flinch_system_shock = 14800; // not every scratch stops a blow
    monster.combined_power = it.cost;
    monster.flavor_tag = change_last_letter(code, 'f');
    constexpr struct {
        monster_sequence use;
        figure_sequence shown;
    } sequences[] = {
        {sequence_primary_idle, figure_idles},
        {sequence_moving, figure_walks},
        {sequence_blocking, figure_blocks},
        {sequence_flinching, figure_flinches},
        {sequence_head_shots, figure_portrait},
        {sequence_celebration, figure_celebrates},
        {sequence_taunting, figure_taunts},
        {sequence_picking_up, figure_picks_up},
    };
    for (const auto &sequence : sequences)
        monster.sequences[sequence.use] = sequence.shown;

    monster.attack_count = it.weapon != no_tag;
    monster_attack &attack = monster.attacks[0];
    attack.flags = it.attack_flags;
    attack.projectile_tag = it.weapon;
    attack.minimum_range = it.minimum_range;
    attack.maximum_range = it.maximum_range;
    attack.initial_velocity = it.weapon_speed;
    attack.initial_velocity_error = static_cast<int16_t>(it.weapon_speed / 40);
    attack.recovery_time = it.recovery_ticks;
    attack.sequences[0] = {attack_sequence_normal, figure_attacks, 0, 0};
    if (kind == healer) {
        attack.is_marked_special_ability = 1; // it may be turned on friends
        add_lightning(monster);
    }
    monster.longest_range = it.maximum_range;
    monster.activation_distance = it.watch_distance;
    monster.warning_distance = 2560;
    monster.critical_distance = 10240; // more than a bow reaches from a height, so that nobody is shot without a fight
    if (kind == bomb_thrower) {
        monster.ammunition_tag = carried_bomb;
        monster.initial_ammunition = 1;
        monster.initial_ammunition_range = 3;
        monster.maximum_ammunition = 6;
        add_charges(monster);
        add_knife(monster);
    }
    if (kind == powder_carrier_figure) {
        monster.longest_range = 2048; // his blast reaches 1600, and who gives way needs time to turn
        add_last_step(monster);
    }
    if (kind == looter_figure)
        add_looted_bombs(monster);
    if (kind == villager_figure) {
        monster.flags |= monster_cannot_be_autotargeted;
        monster.map_action_tag = "peas"_tag;
    }
    give_voice(monster, kind);
    if (kind == captain_figure && !write_camp_captain(body, monster))
        return false;
    byte_swap_monster_attacks(monster.attacks, maximum_monster_attacks);

    const std::string title = name;
    return write_tag("obje"_tag, code, name, 1, encode_definition(object_definitions, body)) &&
        write_tag("mons"_tag, code, name, 1, encode_definition(monster_definitions, monster)) &&
        write_string_list(monster.spelling_tag, (title + " spelling").c_str(), it.spelling) &&
        write_string_list(monster.names_tag, (title + " names").c_str(), it.names) &&
        write_string_list(monster.flavor_tag, (title + " flavor").c_str(), it.flavor);
}

bool write_units(figure_kind kind, const tag (&codes)[2], const std::string &name)
{
    for (int32_t army = 0; army < 2; ++army) {
        unit_definition unit = get_default_unit_definition();
        unit.monster_tag = figure_arts[kind].collection;
        unit.collection_reference_tag = figure_arts[kind].references[army];
        if (codes[army] != no_tag &&
            !write_tag(
                "unit"_tag, codes[army], (name + (army ? " 2" : " 1")).c_str(), 1, encode_definition(unit_definitions, unit)))
            return false;
    }
    return true;
}

} // namespace

monster_definition make_walker(tag code, tag collection)
{
    monster_definition monster = get_default_monster_definition();
    monster.flags = monster_translates_continuously;
    monster.collection_tag = collection;
    monster.object_tag = code;
    monster.entrance_tag = no_tag;
    monster.turning_speed = 1820;
    monster.visibility = 1;
    monster.desired_projectile_volume = NONE;
    monster.spelling_tag = code;
    monster.melee_impact_tag = wound_group;
    for (const auto &[type, speed, cost] : terrains) {
        monster.terrain_speeds[type] = speed;
        monster.terrain_costs[type] = cost;
    }
    return monster;
}

bool write_simple_unit(
    const named_code &it, const char *spelling, const object_definition &body, monster_definition monster, tag colors)
{
    byte_swap_monster_attacks(monster.attacks, maximum_monster_attacks);
    unit_definition unit = get_default_unit_definition();
    unit.monster_tag = it.code;
    unit.collection_reference_tag = colors;
    return write_tag("obje"_tag, it.code, it.name, 1, encode_definition(object_definitions, body)) &&
        write_tag("mons"_tag, it.code, it.name, 1, encode_definition(monster_definitions, monster)) &&
        write_tag("unit"_tag, it.code, it.name, 1, encode_definition(unit_definitions, unit)) &&
        write_string_list(it.code, (std::string(it.name) + " spelling").c_str(), spelling);
}

bool write_army_tags()
{
    for (int32_t kind = 0; kind < number_of_figure_kinds; ++kind)
        if (!write_monster(static_cast<figure_kind>(kind)) ||
            !write_units(static_cast<figure_kind>(kind), figure_arts[kind].references, figure_arts[kind].name))
            return false;
    return write_units(swordsman, latecomer_units, "late swordsman");
}

} // namespace starter_game
