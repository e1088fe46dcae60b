// What all dialogs have in common: each control has its bytes, and an OK without changes keeps them.

#include "definitions/string_definitions.h"
#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"
#include "images/collections.h"
#include "render/observer.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/units/monsters.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/connectors.h"
#include "simulation/world/media.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"
#include "simulation/world/wind.h"
#include "sound/sound_definitions.h"
#include "tag_files/tag_groups.h"
#include "tests/editor/editor_test.h"
#include "tests/support/starter_data.h"

#include <QComboBox>
#include <QListWidget>
#include <QPushButton>

using namespace vask;
using namespace vask::editor;

namespace {

// What the user does with a control, and the bytes that it gives.
struct input {
    enum { typed, chosen, clicked } action;
    const char *text;
    std::string bytes; // of a click: the bits that turn
};
const input units = {input::typed, "1.5", {3, 0}}, long_units = {input::typed, "1.5", {0, 0, 3, 0}};
const input seconds = {input::typed, "1.5", {0, 45}}, long_seconds = {input::typed, "1.5", {0, 0, 0, 45}};
const input fixed8 = {input::typed, "1.25", {1, 64}}, fixed16 = {input::typed, "1.25", {0, 1, 64, 0}};
const input fraction = {input::typed, "0.25", {64, 0}}, byte_fraction = {input::typed, "0.2", {51}};
const input integer = {input::typed, "258", {1, 2}}, degrees = {input::typed, "90", {64, 0}};
const input rate = {input::typed, "180", {4, 68}}, real = {input::typed, "2", {64, 0, 0, 0}};
const input reference = {input::chosen, "", "only"};
const input from_none = {input::chosen, "", {0, 0}}, from_zero = {input::chosen, "", {0, 1}}; // the second entry
input bit(int32_t number) { return {input::clicked, "", {static_cast<char>(1 << number)}}; }

struct control_case {
    const char *name;
    int32_t offset;
    input given;
    int32_t delta_offset = 0; // of a range: both its ends get the same text
};

struct dialog_case {
    tag group;
    std::vector<const char *> path; // the buttons that lead to it, and the lists whose first row does
    int32_t base;
    std::vector<control_case> controls;
    std::pair<size_t, std::string> preset = {};
};

const std::string one = {0, 1};

// clang-format off
const dialog_case dialog_cases[] = {
    {"mons"_tag, {}, 0, {{"Object Tag:", 132, reference}, {"Size:", 130, from_zero}, {"Visibility:", 496, from_none},
        {"Class:", 438, from_zero}, {"Allegiance:", 440, from_zero}, {"Local Projectile Group:", 520, reference},
        {"Map Action Tag:", 396, reference}, {"Desired Projectile Volume:", 138, from_none}, {"Exploding:", 404, reference},
        {"Melee Impact:", 416, reference}, {"Dying:", 420, reference}, {"Blocked Impact:", 484, reference},
        {"Absorbed Impact:", 488, reference}, {"Entrance:", 516, reference}, {"Spelling:", 424, reference},
        {"Names:", 428, reference}, {"Flavor:", 432, reference}, {"Special Ability:", 524, reference}, {"Warning:", 110, units},
        {"Critical:", 112, units}, {"Activation:", 120, units}, {"Ammo Tag:", 492, reference},
        {"Initial Count:", 116, integer, 118}, {"Maximum Count:", 410, integer}, {"Left Handed Fraction:", 128, fraction},
        {"Turning speed (°/sec):", 124, rate}, {"Hard Death System Shock:", 412, fraction},
        {"Flinch System Shock:", 414, fraction}, {"Absorbed Fraction:", 108, fraction},
        {"Healing Fraction:", 114, {input::typed, "0.2", {0, 51}}}, {"Combined Power:", 498, integer},
        {"Longest Range:", 500, units}, {"Experience Point Value:", 442, integer}, {"Cost:", 502, integer},
        {"Pathfinding Radius:", 90, units}, {"Maximum Mana:", 532, fixed8}, {"Mana Recharge Rate:", 534, fixed8},
        {"Berserk System Shock:", 536, fraction}, {"Berserk Health Fraction:", 538, fraction}}},
    {"mons"_tag, {"Sequences..."}, 8, {{"Primary:", 0, from_none}, {"Head Shots:", 16, from_none},
        {"Gliding:", 34, from_none}}, {4, "only"}},
    {"mons"_tag, {"Flags..."}, 0, {{"Translates Continuously", 3, bit(0)}, {"Is Skittish", 1, bit(4)}}},
    {"mons"_tag, {"Sounds..."}, 0, {{"Slot 1:", 444, reference}, {"Slot 10:", 480, reference},
        {"Slot 10: > Type:", 513, {input::chosen, "", {0}}}}},
    {"mons"_tag, {"Terrain Params..."}, 0, {{"Base Movement Speed:", 126, units},
        {"Flying Impassable: > Speed:", 107, byte_fraction}, {"Cost:", 72, {input::typed, "7", {7}}}}},
    {"mons"_tag, {"Attacks"}, 140, {{"Projectile:", 4, reference}, {"Minimum Range:", 8, units},
        {"Maximum Range:", 10, units}, {"Repetitions:", 44, integer}, {"Miss Fraction:", 2, fraction},
        {"Initial Velocity:", 46, units, 48}, {"Initial Velocity Error:", 50, units}, {"Velocity Experience Delta:", 56, units},
        {"Recovery Time:", 52, seconds}, {"Recovery Time Experience Delta:", 54, seconds}, {"Mana Cost:", 58, fixed8},
        {"Is Indirect", 1, bit(0)}, {"Lob To Hit Lower Nearby Units", 0, bit(7)}}, {136, one}},
    {"arti"_tag, {}, 0, {{"Monster Restriction Tag:", 4, reference}, {"Specialization Restriction:", 8, from_none},
        {"Special Ability:", 148, reference}, {"Inventory Sequence:", 20, from_none}, {"Projectile:", 28, reference},
        {"Initial Charges:", 10, integer, 12}, {"Vanishes After Last Charge", 3, bit(1)}}, {16, "only"}},
    {"arti"_tag, {"Edit Bonus Effect Modifier..."}, 52, {{"Slashing Damage:", 0, fixed8}, {"Confusion:", 16, fixed8}}},
    {"arti"_tag, {"Edit Override Attack", "Sequences:"}, 96, {{"Sequence:", 2, from_none}, {"Skip Fraction:", 4, fraction},
        {"Elevated", 1, bit(2)}}, {16, "only"}},
    {"proj"_tag, {}, 0, {{"Object Tag:", 28, reference}, {"Lightning Tag:", 52, reference}, {"Artifact Tag:", 120, reference},
        {"Local Proj. Group:", 136, reference}, {"Flight:", 8, from_none}, {"Debris:", 10, from_none},
        {"Bounce:", 12, from_none}, {"Detonation > Tag:", 16, reference}, {"Target:", 124, reference},
        {"Splash/Rebound Type:", 14, from_none}, {"Normal Frequency:", 44, fraction}, {"Media Frequency:", 46, fraction},
        {"Velocity:", 48, units}, {"Remains After Detonation", 1, bit(1)}, {"Contrail > Tag:", 20, reference},
        {"Ticks Between Contrails:", 24, integer}, {"Maximum Number:", 26, integer}, {"Initial Frequency:", 84, fraction},
        {"Final Frequency:", 86, fraction}, {"Frequency Change Per Tick:", 88, fraction}, {"Volume:", 38, from_none},
        {"Inertia:", 32, fixed8, 34}, {"Random Initial Velocity:", 36, units}, {"Projectile Tag:", 92, reference},
        {"Group Tag:", 96, reference}, {"Promotion on Detonation Fraction:", 42, fraction}, {"Class:", 50, from_none},
        {"Flight Tag:", 60, reference}, {"Rebound Tag:", 64, reference}, {"Animation Rate:", 76, fixed8, 78},
        {"Lifespan:", 80, seconds, 82}, {"Delay:", 132, seconds, 134}, {"Nearby Target Radius:", 140, integer},
        {"Tracking Priority:", 40, integer}, {"Guided Turning Speed:", 90, rate}}, {4, "only"}},
    {"proj"_tag, {"Edit Flags..."}, 0, {{"Uses Owner Color Table Index", 3, bit(0)}, {"Detonates Immediately", 0, bit(7)}}},
    {"proj"_tag, {"Edit Damage..."}, 104, {{"Type:", 0, from_none}, {"Damage:", 4, fixed8, 6}, {"Radius:", 8, units, 10}}},
    {"prgr"_tag, {}, 0, {{"Mesh Effect:", 8, reference}, {"Sound:", 12, reference},
        {"Local Projectile Group:", 16, reference}}},
    {"prgr"_tag, {"Parts"}, 32, {{"Projectile:", 0, reference}, {"Count:", 8, integer, 10}, {"Position:", 12, fixed8, 14},
        {"Appearing Fraction:", 20, fraction}, {"Is On Ground", 7, bit(1)}}, {4, one}},
    {"soun"_tag, {}, 0, {{"Loudness:", 4, from_zero}, {"Play Fraction:", 6, fraction},
        {"External Frequency Modifier:", 8, fixed8}, {"Pitch:", 10, fixed8, 12}, {"Volume:", 14, fixed8, 16},
        {"All permutations use the same subtitle", 3, bit(6)}}, {20, std::string(28, 0)}},
    {"soli"_tag, {""}, 16, {{"Sound:", 0, reference}}, {0, one}},
    {"amso"_tag, {}, 0, {{"Background Sound:", 12, reference}, {"Random Sound:", 16, reference}, {"Inner Radius:", 4, units},
        {"Outer Radius:", 6, units}, {"Period (seconds):", 8, seconds, 10}, {"Random Sound Radius:", 36, units}}},
    {"phys"_tag, {"Edit Physics Parameters..."}, 4, {{"I:", 4, fixed16}, {"K:", 12, fixed16},
        {"Initial Linear Velocity > I:", 16, fixed16, 28}, {"Initial Linear Velocity > K:", 24, fixed16, 36},
        {"Random Acceleration > K:", 48, fixed16}, {"Projectiles respect group yaw", 3, bit(1)}}, {0, {0, 0}}},
    {"phys"_tag, {"Edit Physics Parameters..."}, 4, {{"Angular Acceleration:", 4, integer},
        {"Initial Angular Velocity:", 6, integer, 8}, {"Initial Z Deviation:", 10, units},
        {"Attraction Constant:", 12, fixed16}, {"Radial Velocity:", 16, fixed16},
        {"Z Acceleration:", 20, fixed16}}, {0, {0, 1}}},
    {"phys"_tag, {"Edit Physics Parameters..."}, 4, {{"Initial Angular Velocity:", 4, integer, 6},
        {"Attraction Constant:", 8, fixed16}, {"Random Time Offsets", 3, bit(0)}}, {0, {0, 2}}},
    {"phys"_tag, {"Edit Physics Parameters..."}, 4, {{"Maximum Velocity:", 4, fixed16}, {"Radial Velocity:", 8, fixed16},
        {"Attraction Constant:", 12, fixed16}, {"Minimum Height Above Mesh:", 16, units}}, {0, {0, 3}}},
    {"phys"_tag, {"Edit Physics Parameters..."}, 4, {{"Initial Angular Velocity:", 4, integer, 6}, {"Phi Min:", 8, degrees},
        {"Phi Delta:", 10, degrees}}, {0, {0, 4}}},
    {"lpgr"_tag, {}, 0, {{"Physics:", 8, reference}, {"Flight:", 12, from_none}, {"Stain:", 14, from_none},
        {"Scale Fraction:", 16, fixed8, 18}, {"Animation Rate:", 20, fixed8, 22}, {"Target Number:", 24, integer, 26},
        {"Radius:", 28, long_units, 32}, {"Proj. Expiration Time:", 36, long_seconds, 40}, {"Transfer Mode:", 44, from_zero},
        {"Height Offset:", 46, units}, {"Startup Transition > Time:", 48, seconds, 50}, {"Ending Transition > Time:", 52, seconds, 54},
        {"Duration > Time:", 56, long_seconds, 60}, {"Scale:", 64, fixed8}, {"Startup Transition > Affects Vertical Scale > to", 70, fixed8},
        {"Ending Transition > Affects Horizontal Scale > to", 74, fixed8},
        {"Ending Transition > Affects Vertical Scale", 76, fixed8},
        {"Ending Transition > Affects Vertical Scale", 1, bit(4)}}, {4, "only"}},
    {"part"_tag, {}, 0, {{"Sequence:", 20, from_none}, {"Ambient Sound:", 84, reference},
        {"Splash Local Projectile Group:", 88, reference}, {"Minimum View Distance:", 8, long_units},
        {"Transparency Rolloff Point:", 12, long_units}, {"Transparency Cutoff Point:", 16, long_units},
        {"Maximum # of Particles:", 22, integer}, {"Scale:", 26, fixed8}, {"I:", 28, fixed16, 40}, {"K:", 36, fixed16, 48},
        {"Right:", 52, fixed8}, {"Left:", 54, fixed8}, {"Top:", 56, fixed8}, {"Bottom:", 58, fixed8},
        {"Duration:", 60, seconds, 62}, {"Intensity:", 64, fraction, 66},
        {"Snowing State > Transition Duration:", 80, seconds, 82}}, {4, "only"}},
    {"meef"_tag, {}, 0, {{"Amplitude:", 4, units}, {"Cutoff Radius:", 6, units}, {"Dissipation:", 8, fixed8},
        {"Velocity:", 10, units}, {"Epicenter Offset:", 12, units}, {"Camera Shaking Type:", 14, from_none},
        {"Sequence:", 20, from_none}, {"Number of Radial Points:", 22, integer}, {"Thickness:", 24, units},
        {"Height Offset:", 26, units}}, {16, "only"}},
    {"wind"_tag, {}, 0, {{"Time between adjustments:", 4, long_seconds, 8}, {"Maximum adjustment per tick:", 12, fixed16},
        {"J:", 20, fixed16, 32}}},
    {"mesh"_tag, {}, 0, {{"Media:", 4, reference}, {"Mesh Lighting:", 68, reference}, {"Connector:", 72, reference},
        {"Particle System:", 80, reference}, {"Ambient Sound:", 124, reference}, {"Map Description:", 140, reference},
        {"Postgame:", 144, reference}, {"Collections > Pregame:", 148, reference}, {"Overhead Map:", 152, reference},
        {"Next Mesh > Success:", 156, reference}, {"Next Mesh > Failure:", 160, reference}, {"Storyline > Pregame:", 176, reference},
        {"Wind:", 228, reference}, {"Picture Captions:", 252, reference}, {"Narration Sound:", 256, reference},
        {"Hints List:", 492, reference}, {"Cutscene Movies > Success:", 364, {input::typed, "won", "won" + std::string(61, 0)}},
        {"Team Count:", 84, {input::typed, "258", {0, 0, 1, 2}}}, {"Dark Color Fraction:", 88, fixed8},
        {"Light Color Fraction:", 90, fixed8}, {"Transition Point:", 108, fixed16}, {"Ceiling Height:", 112, units},
        {"Tint Fraction:", 224, fixed8}, {"Environment:", 268, {input::chosen, "", {0, 0, 0, 0}}}, {"Volume:", 272, real},
        {"Decay Time:", 276, real}, {"Damping:", 280, real}, {"Density:", 504, real}, {"Custom", 78, bit(5)},
        {"Models Don't Limit Rendering", 76, bit(4)}}},
    {"medi"_tag, {}, 0, {{"Collection Reference:", 4, reference}, {"Surface Effect:", 100, reference},
        {"Reflection Tint Fraction:", 88, fixed8}, {"Reflection Transparency:", 120, fraction},
        {"Surface Effect Density:", 98, fraction}, {"Max. Effects Per Cell:", 116, integer},
        {"Time Between Effects:", 118, seconds}, {"Wobble Magnitude > I component:", 104, units},
        {"Wobble Phase Multiplier > K component:", 114, units}}},
    {"medi"_tag, {"Edit Projectile Groups..."}, 24, {{"Small Splash:", 0, reference}, {"Disturbance:", 24, reference}}},
    {"meli"_tag, {}, 0, {{"K:", 8, fixed16}, {"Ambient Light Intensity:", 12, fixed16},
        {"Maximum Diffuse Light Intensity:", 16, fixed16}, {"Model Shading Diffuse Light Intensity:", 20, fixed16},
        {"Maximum Total Light Intensity:", 24, fixed16}, {"Maximum Shadow Distance:", 28, integer},
        {"Filter Width:", 30, integer}, {"Gaussian Width:", 32, real}}},
    {"obpc"_tag, {"Vertical Velocity"}, 96, {{"Maximum Velocity:", 0, fixed16}, {"Deceleration:", 8, fixed16},
        {"Positive > Acceleration:", 16, fixed16}}},
    {"obpc"_tag, {"Yaw Velocity"}, 48, {{"Positive > Deceleration:", 20, fixed16}}},
    {"obpc"_tag, {"Pitch Velocity"}, 120, {{"Positive > Maximum Velocity:", 12, fixed16}}},
    {"scen"_tag, {}, 0, {{"Object Tag:", 8, reference}, {"Projectile:", 12, reference}, {"Scoring Type:", 16, from_none},
        {"Flag Number:", 18, {input::typed, "12", {0, 8}}}, {"Flag Number:", 18, {input::typed, "4", {0, 3}}},
        {"Model Permutation Delta:", 52, integer}, {"Destruction Starts Model Animation", 2, bit(1)}}},
    {"scen"_tag, {"Edit Sequences..."}, 40, {{"Undamaged:", 0, from_none}, {"Ruined:", 2, from_none}}, {4, "only"}},
    {"scen"_tag, {"Edit Projectile Groups..."}, 24, {{"Impact:", 0, reference}, {"Detonation:", 4, reference}}},
    {"obje"_tag, {}, 0, {{"Gravity (WU/ticks^2):", 2, units}, {"Elastic Coefficient:", 4, fixed8},
        {"Terminal Velocity:", 6, units}, {"Max. Vitality:", 8, fixed8, 10}, {"Scale Fraction:", 12, fixed8, 14},
        {"Minimum Damage:", 48, fixed8}, {"Ignore Model and Object Collisions", 1, bit(3)}}},
    {"obje"_tag, {"Edit Effect Modifiers..."}, 16, {{"Confusion:", 16, fixed8}}},
    {"conn"_tag, {}, 0, {{"Normal:", 8, from_none}, {"Damaged:", 14, from_none}, {"Origin Object Height Fraction:", 10, fixed8},
        {"Interpolant Distance:", 12, units}}, {4, "only"}},
    {"anim"_tag, {}, 0, {{"Ticks per frame:", 6, integer}, {"Forward:", 960, reference}, {"Backward:", 964, reference},
        {"Animation Initially Running", 3, bit(3)}}, {4, one}},
    {"anim"_tag, {"Frames"}, 8, {{"Model:", 4, reference}, {"Permutation Index:", 10, integer}}, {4, one}},
    {"form"_tag, {}, 0, {{"Max. Units Per Short Line Row:", 0, integer}, {"Long Line Unit Separation:", 6, units},
        {"Max. Units Per Loose Line Row:", 8, integer}, {"Staggered Line Unit Separation:", 14, units},
        {"Box Unit Separation:", 16, units}, {"Mob X Bias:", 20, fixed8}, {"Encirclement Unit Separation:", 24, units},
        {"Deep Encirclement Arc Length:", 28, degrees}, {"Vanguard Unit Separation:", 32, units},
        {"Vanguard Row Separation:", 34, units}, {"Circle Unit Separation:", 36, units}}},
    {"core"_tag, {}, 0, {{"Collection:", 0, reference}}, {4, one}},
    {"inte"_tag, {}, 0, {{"Collection:", 0, reference}, {"System:", 4, reference}, {"Narration Caption:", 24, reference}}},
    {"font"_tag, {}, 0, {{"Italic:", 24, reference}, {"Underlined:", 36, reference}}, {12, std::string(12, 0)}},
};
// clang-format on

void open(QWidget *dialog, const char *name)
{
    if (find_control(dialog, name, {"QPushButton", "QListWidget"})->inherits("QListWidget"))
        double_click_row(dialog, name, 0);
    else
        click(dialog, name);
}

void work_in(QWidget *dialog, std::span<const char *const> path, const std::function<void(QWidget *)> &work)
{
    if (path.empty())
        return work(dialog);
    in_next_dialog([&](QWidget *inner) {
        work_in(inner, path.subspan(1), work);
        click(inner, IDOK);
    });
    open(dialog, path[0]);
}

void give_input(QWidget *dialog, const control_case &it)
{
    if (it.given.action == input::clicked)
        return click(dialog, it.name);
    if (it.given.action == input::chosen)
        return choose(dialog, it.name, get_entries(dialog, it.name).at(1));
    type_text(dialog, it.name, it.given.text);
    if (it.delta_offset)
        type_text(dialog, it.name + std::string(" > to"), it.given.text);
}

std::string get_expected(std::string data, int32_t base, const control_case &it)
{
    const size_t size = it.given.bytes.size();
    if (it.given.action == input::clicked)
        data[base + it.offset] ^= it.given.bytes[0];
    else
        data.replace(base + it.offset, size, it.given.bytes);
    return it.delta_offset ? data.replace(base + it.delta_offset, size, size, 0) : data;
}

// Opens what its buttons and lists open, and presses OK there.
void accept_inner_dialogs(QWidget *dialog)
{
    const auto accept_next = [] {
        in_next_dialog([](QWidget *inner) {
            accept_inner_dialogs(inner);
            click(inner, IDOK);
        });
    };
    for (QPushButton *button : dialog->findChildren<QPushButton *>())
        if (button->isEnabled() && (button->text().endsWith("...") || button->text().endsWith("Velocity")) &&
            button->icon().isNull()) {
            accept_next();
            button->click();
        }
    for (QListWidget *list : dialog->findChildren<QListWidget *>())
        if (list->toolTip() == "Double-click a row to edit it." && list->count() > 0) {
            accept_next();
            list->setCurrentRow(0);
            list->itemDoubleClicked(list->item(0));
        }
}

// The only change that OK may make: 0 and -2, which name no tag, become the code for none.
void expect_same_but_for_empty_references(std::string before, const std::string &after)
{
    for (size_t i = 0; i + 4 <= std::min(before.size(), size_t{1024}); i += 4)
        if ((before.substr(i, 4) == std::string(4, 0) || before.substr(i, 4) == "\xFF\xFF\xFF\xFE") &&
            after.substr(i, 4) == std::string(4, -1))
            before.replace(i, 4, 4, -1);
    EXPECT_TRUE(before == after);
}

void open_starter_game(const temporary_folder &folder)
{
    close_tag_files();
    copy_starter_game(folder.path);
    initialize_tag_files();
    open_tag_files();
}

void start_modules_with_definitions()
{
    initialize_definitions();
    for (const auto initialize :
        {initialize_shapes, initialize_collection_references, initialize_string_definitions, initialize_media,
            initialize_models, initialize_objects, initialize_scenery, initialize_projectiles, initialize_monsters,
            initialize_mesh_effects, initialize_particle_systems, initialize_wind, initialize_lightning, initialize_connectors,
            initialize_local_projectiles, initialize_model_animations, initialize_observer, initialize_sound_definitions})
        initialize();
}

// As a map does it.
bool game_loads_tag(tag group, tag code)
{
    for (int16_t index = 0; definition_group *it = get_definition_group(index); ++index)
        initialize_definition_group(*it);
    definition_group *loaded = find_definition_group(group);
    const bool is_usable = !loaded || load_usable_definition(*loaded, code) != NONE;
    for (int16_t index = 0; definition_group *it = get_definition_group(index); ++index)
        dispose_definition_group(*it);
    return is_usable;
}

// Chooses the first tag that is offered where OK asked for one, or adds a first row.
void fill_in_what_is_missing(QWidget *dialog)
{
    if (auto *combo = qobject_cast<QComboBox *>(dialog->focusWidget())) {
        ASSERT_GT(combo->count(), 1);
        return combo->setCurrentIndex(1);
    }
    in_next_dialog([](QWidget *row) {
        click(row, IDOK);
        fill_in_what_is_missing(row);
        click(row, IDOK);
    });
    click(dialog, "Add");
}

} // namespace

using group_dialogs = editor_test;

TEST_F(group_dialogs, store_each_control_in_its_own_bytes)
{
    for (const tag_group_editor &it : get_tag_group_editors())
        if (it.flags & group_has_name_list)
            make_tag(it.group, "only"_tag, "A", it.group == "core"_tag ? "only" + std::string(380, 0) : " ");
    collection_contents collection;
    add_collection_sequence(collection, "first", {}, {});
    tag_identifier pictures = find_tag(collection_group, "only"_tag);
    ASSERT_TRUE(replace_tag_data(pictures, encode_collection(collection)) && set_tag_user_data(pictures, 0xE));
    answer = false; // the references that the filling makes are kept

    for (const dialog_case &it : dialog_cases) {
        const size_t size = static_cast<size_t>(find_tag_group_editor(it.group)->byte_order->size);
        const std::string filling =
            std::string(size + 40, '\xFD').replace(it.preset.first, it.preset.second.size(), it.preset.second);
        make_tag(it.group, "test"_tag, "Z", filling, get_tag_group_version(it.group));
        const auto dialog = open_editor(it.group, "test"_tag);
        ASSERT_TRUE(dialog->save()) << tag_to_string(it.group); // counts are clamped
        std::string data = read_tag(find_tag(it.group, "test"_tag));
        EXPECT_EQ(data.substr(size), filling.substr(size));
        for (const control_case &control : it.controls) {
            work_in(dialog->window, it.path, [&](QWidget *window) { give_input(window, control); });
            ASSERT_TRUE(dialog->save());
            const std::string expected = get_expected(data, it.base, control);
            data = read_tag(find_tag(it.group, "test"_tag));
            EXPECT_TRUE(data == expected) << tag_to_string(it.group) << " " << control.name << " differs at "
                                          << std::ranges::mismatch(data, expected).in1 - data.begin();
        }
    }
}

TEST_F(group_dialogs, ask_for_what_the_game_wants_of_a_new_tag)
{
    open_starter_game(folder);
    start_modules_with_definitions();
    answer = false; // no tag is stored without what it needs
    for (const tag_group_editor &group : get_tag_group_editors()) {
        if (!group.factory || !group.default_definition)
            continue;
        SCOPED_TRACE(get_shown_code(group.group));
        make_tag(
            group.group, "new "_tag, "new", to_text(get_tag_group_default(group.group)), get_tag_group_version(group.group));
        const auto dialog = open_editor(group.group, "new "_tag);
        for (int field = 0; field < 5 && !dialog->save(); ++field)
            fill_in_what_is_missing(dialog->window);
        EXPECT_TRUE(game_loads_tag(group.group, "new "_tag));
    }
}

TEST_F(group_dialogs, leave_new_tags_and_those_of_the_starter_game_as_they_are)
{
    open_starter_game(folder);
    ASSERT_FALSE(list_all_tags_of_group("mons"_tag).empty());
    for (const tag_group_editor &group : get_tag_group_editors()) {
        if (!group.factory)
            continue;
        if (!group.byte_order || group.default_definition) // a new mesh or font is empty, and can't be read
            make_tag(group.group, "new "_tag, "new", to_text(get_tag_group_default(group.group)),
                get_tag_group_version(group.group));
        std::vector<tag> codes;
        for (const tag_identifier identifier : list_all_tags_of_group(group.group))
            codes.push_back(get_tag_subgroup(identifier));
        for (const tag code : codes) {
            SCOPED_TRACE(get_shown_code(group.group) + " " + get_shown_code(code));
            const std::string before = read_tag(find_tag(group.group, code));
            answer = code == "new "_tag; // it is stored unfinished; elsewhere a reference to a tag that isn't there stays
            const auto dialog = open_editor(group.group, code);
            accept_inner_dialogs(dialog->window);
            ASSERT_TRUE(dialog->save());
            expect_same_but_for_empty_references(before, read_tag(find_tag(group.group, code)));
            for (const std::string &message : std::exchange(messages, {}))
                EXPECT_TRUE(message.ends_with(answer ? "all the same?" : "in its place?")) << message;
        }
    }
}
