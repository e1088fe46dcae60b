// What all dialogs have in common: each control has its bytes, and an OK without changes keeps them.

#include "definitions/string_definitions.h"
#include "editor/list_editors.h"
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
#include <QPushButton>
#include <set>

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
    int id;
    int32_t offset;
    input given;
    int end_id = 0; // of a range: both ends get the same text
    int32_t delta_offset = 0;
};

struct dialog_case {
    tag group;
    std::vector<int> path; // the buttons that lead to it; negative: the first row of that list
    int32_t base;
    std::vector<control_case> controls;
    std::pair<size_t, std::string> preset = {};
};

const std::string one = {0, 1};

// clang-format off
const dialog_case dialog_cases[] = {
    {"mons"_tag, {}, 0, {{1030, 132, reference}, {1031, 130, from_zero}, {1032, 496, from_none},
        {1033, 438, from_zero}, {1034, 440, from_zero}, {1009, 520, reference}, {1036, 396, reference}, {1037, 138, from_none},
        {1043, 404, reference}, {1044, 416, reference}, {1045, 420, reference}, {1046, 484, reference}, {1047, 488, reference},
        {1048, 516, reference}, {1049, 424, reference}, {1050, 428, reference}, {1051, 432, reference}, {1052, 524, reference},
        {1079, 110, units}, {1080, 112, units}, {1081, 120, units}, {1053, 492, reference}, {1082, 116, integer, 1083, 118},
        {1084, 410, integer}, {1062, 128, fraction}, {1063, 124, rate}, {1064, 412, fraction}, {1065, 414, fraction},
        {1066, 108, fraction}, {1067, 114, {input::typed, "0.2", {0, 51}}}, {1068, 498, integer}, {1069, 500, units},
        {1070, 442, integer}, {1071, 502, integer}, {1072, 90, units}, {1073, 532, fixed8}, {1074, 534, fixed8},
        {1086, 536, fraction}, {1087, 538, fraction}}},
    {"mons"_tag, {1075}, 8, {{1117, 0, from_none}, {1125, 16, from_none}, {1134, 34, from_none}}, {4, "only"}},
    {"mons"_tag, {1078}, 0, {{1118, 3, bit(0)}, {1138, 1, bit(4)}}},
    {"mons"_tag, {1076}, 0, {{1119, 444, reference}, {1128, 480, reference}, {1026, 513, {input::chosen, "", {0}}}}},
    {"mons"_tag, {1077}, 0, {{1120, 126, units}, {1136, 107, byte_fraction}, {1222, 72, {input::typed, "7", {7}}}}},
    {"mons"_tag, {-list_item}, 140, {{1026, 4, reference}, {1101, 8, units}, {1102, 10, units}, {1103, 44, integer},
        {1104, 2, fraction}, {1111, 46, units, 1105, 48}, {1106, 50, units}, {1107, 56, units}, {1108, 52, seconds},
        {1109, 54, seconds}, {1110, 58, fixed8}, {1086, 1, bit(0)}, {1113, 0, bit(7)}}, {136, one}},
    {"arti"_tag, {}, 0, {{1008, 4, reference}, {1009, 8, from_none}, {1010, 148, reference}, {1021, 20, from_none},
        {1026, 28, reference}, {1284, 10, integer, 1285, 12}, {1287, 3, bit(1)}}, {16, "only"}},
    {"arti"_tag, {1288}, 52, {{1054, 0, fixed8}, {1062, 16, fixed8}}},
    {"arti"_tag, {1289, -1112}, 96, {{1021, 2, from_none}, {1116, 4, fraction}, {1115, 1, bit(2)}}, {16, "only"}},
    {"proj"_tag, {}, 0, {{1030, 28, reference}, {1041, 52, reference}, {1042, 120, reference}, {1009, 136, reference},
        {1044, 8, from_none}, {1045, 10, from_none}, {1046, 12, from_none}, {1047, 16, reference}, {1048, 124, reference},
        {1049, 14, from_none}, {1173, 44, fraction}, {1174, 46, fraction}, {1141, 48, units}, {1157, 1, bit(1)},
        {1050, 20, reference}, {1176, 24, integer}, {1177, 26, integer}, {1178, 84, fraction}, {1179, 86, fraction},
        {1180, 88, fraction}, {1051, 38, from_none}, {1181, 32, fixed8, 1182, 34}, {1183, 36, units}, {1052, 92, reference},
        {1053, 96, reference}, {1184, 42, fraction}, {1033, 50, from_none}, {1056, 60, reference}, {1055, 64, reference},
        {1187, 76, fixed8, 1188, 78}, {1189, 80, seconds, 1190, 82}, {1191, 132, seconds, 1192, 134}, {1193, 140, integer},
        {1194, 40, integer}, {1195, 90, rate}}, {4, "only"}},
    {"proj"_tag, {1078}, 0, {{1154, 3, bit(0)}, {1176, 0, bit(7)}}},
    {"proj"_tag, {1143}, 104, {{1146, 0, from_none}, {1144, 4, fixed8, 1145, 6}, {1009, 8, units, 1010, 10}}},
    {"prgr"_tag, {}, 0, {{1020, 8, reference}, {1008, 12, reference}, {1009, 16, reference}}},
    {"prgr"_tag, {-list_item}, 32, {{1026, 0, reference}, {1024, 8, integer, 1025, 10}, {1008, 12, fixed8, 1009, 14},
        {1010, 20, fraction}, {1023, 7, bit(1)}}, {4, one}},
    {"soun"_tag, {}, 0, {{1171, 4, from_zero}, {1161, 6, fraction}, {1162, 8, fixed8}, {1165, 10, fixed8, 1163, 12},
        {1166, 14, fixed8, 1164, 16}, {1158, 3, bit(6)}}, {20, std::string(28, 0)}},
    {"soli"_tag, {-list_item}, 16, {{1008, 0, reference}}, {0, one}},
    {"amso"_tag, {}, 0, {{1007, 12, reference}, {1008, 16, reference}, {1009, 4, units}, {1010, 6, units},
        {1012, 8, seconds, 1011, 10}, {1013, 36, units}}},
    {"phys"_tag, {1182}, 4, {{1183, 4, fixed16}, {1185, 12, fixed16}, {1189, 16, fixed16, 1192, 28}, {1191, 24, fixed16, 1194, 36},
        {1188, 48, fixed16}, {1196, 3, bit(1)}}, {0, {0, 0}}},
    {"phys"_tag, {1182}, 4, {{1190, 4, integer}, {1196, 6, integer, 1197, 8}, {1191, 10, units}, {1193, 12, fixed16},
        {1194, 16, fixed16}, {1195, 20, fixed16}}, {0, {0, 1}}},
    {"phys"_tag, {1182}, 4, {{1196, 4, integer, 1197, 6}, {1193, 8, fixed16}, {1293, 3, bit(0)}}, {0, {0, 2}}},
    {"phys"_tag, {1182}, 4, {{1198, 4, fixed16}, {1194, 8, fixed16}, {1193, 12, fixed16}, {1201, 16, units}}, {0, {0, 3}}},
    {"phys"_tag, {1182}, 4, {{1196, 4, integer, 1197, 6}, {1203, 8, degrees}, {1204, 10, degrees}}, {0, {0, 4}}},
    {"lpgr"_tag, {}, 0, {{1027, 8, reference}, {1044, 12, from_none}, {1029, 14, from_none}, {1055, 16, fixed8, 1056, 18},
        {1177, 20, fixed8, 1178, 22}, {1057, 24, integer, 1058, 26}, {1009, 28, long_units, 1010, 32},
        {1059, 36, long_seconds, 1061, 40}, {1040, 44, from_zero}, {1062, 46, units}, {1066, 48, seconds, 1067, 50},
        {1072, 52, seconds, 1073, 54}, {1006, 56, long_seconds, 1007, 60}, {1060, 64, fixed8}, {1065, 70, fixed8},
        {1069, 74, fixed8}, {1070, 76, fixed8}, {1163, 1, bit(4)}}, {4, "only"}},
    {"part"_tag, {}, 0, {{1021, 20, from_none}, {1010, 84, reference}, {1009, 88, reference}, {1056, 8, long_units},
        {1057, 12, long_units}, {1058, 16, long_units}, {1059, 22, integer}, {1060, 26, fixed8}, {1074, 28, fixed16, 1075, 40},
        {1084, 36, fixed16, 1085, 48}, {1073, 52, fixed8}, {1072, 54, fixed8}, {1070, 56, fixed8}, {1071, 58, fixed8},
        {1064, 60, seconds, 1065, 62}, {1066, 64, fraction, 1067, 66}, {1080, 80, seconds, 1081, 82}}, {4, "only"}},
    {"meef"_tag, {}, 0, {{1148, 4, units}, {1150, 6, units}, {1151, 8, fixed8}, {1141, 10, units}, {1152, 12, units},
        {1153, 14, from_none}, {1021, 20, from_none}, {1149, 22, integer}, {1142, 24, units}, {1062, 26, units}}, {16, "only"}},
    {"wind"_tag, {}, 0, {{1006, 4, long_seconds, 1007, 8}, {1008, 12, fixed16}, {1011, 20, fixed16, 1012, 32}}},
    {"mesh"_tag, {}, 0, {{1008, 4, reference}, {1009, 68, reference}, {1026, 72, reference},
        {1234, 80, reference}, {1010, 124, reference}, {1012, 140, reference}, {1017, 144, reference}, {1015, 148, reference},
        {1016, 152, reference}, {1018, 156, reference}, {1019, 160, reference}, {1023, 176, reference}, {1013, 228, reference},
        {1024, 252, reference}, {1014, 256, reference}, {1027, 492, reference},
        {1021, 364, {input::typed, "won", "won" + std::string(61, 0)}}, {1239, 84, {input::typed, "258", {0, 0, 1, 2}}},
        {1232, 88, fixed8}, {1233, 90, fixed8}, {1235, 108, fixed16}, {1240, 112, units}, {1032, 224, fixed8},
        {1025, 268, {input::chosen, "", {0, 0, 0, 0}}}, {1051, 272, real}, {1237, 276, real}, {1238, 280, real},
        {1243, 504, real}, {1336, 78, bit(5)}, {1219, 76, bit(4)}}},
    {"medi"_tag, {}, 0, {{1029, 4, reference}, {1030, 100, reference}, {1239, 88, fixed8}, {1251, 120, fraction},
        {1240, 98, fraction}, {1241, 116, integer}, {1242, 118, seconds}, {1245, 104, units}, {1250, 114, units}}},
    {"medi"_tag, {1076}, 24, {{1254, 0, reference}, {1260, 24, reference}}},
    {"meli"_tag, {}, 0, {{1158, 8, fixed16}, {1159, 12, fixed16}, {1160, 16, fixed16}, {1161, 20, fixed16}, {1162, 24, fixed16},
        {1163, 28, integer}, {1165, 30, integer}, {1164, 32, real}}},
    {"obpc"_tag, {1239}, 96, {{1238, 0, fixed16}, {1240, 8, fixed16}, {1242, 16, fixed16}}},
    {"obpc"_tag, {1240}, 48, {{1243, 20, fixed16}}},
    {"obpc"_tag, {1241}, 120, {{1241, 12, fixed16}}},
    {"scen"_tag, {}, 0, {{1030, 8, reference}, {1026, 12, reference}, {1040, 16, from_none}, {1257, 18, {input::typed, "12", {0, 8}}},
        {1257, 18, {input::typed, "4", {0, 3}}}, {1255, 52, integer}, {1266, 2, bit(1)}}},
    {"scen"_tag, {1075}, 40, {{1117, 0, from_none}, {1118, 2, from_none}}, {4, "only"}},
    {"scen"_tag, {1076}, 24, {{1254, 0, reference}, {1255, 4, reference}}},
    {"obje"_tag, {}, 0, {{1060, 2, units}, {1058, 4, fixed8}, {1059, 6, units}, {1053, 8, fixed8, 1054, 10},
        {1055, 12, fixed8, 1056, 14}, {1057, 48, fixed8}, {1051, 1, bit(3)}}},
    {"obje"_tag, {1052}, 16, {{1062, 16, fixed8}}},
    {"conn"_tag, {}, 0, {{1292, 8, from_none}, {1293, 14, from_none}, {1028, 10, fixed8}, {1030, 12, units}}, {4, "only"}},
    {"anim"_tag, {}, 0, {{1045, 6, integer}, {1046, 960, reference}, {1009, 964, reference}, {1043, 3, bit(3)}}, {4, one}},
    {"anim"_tag, {-list_item}, 8, {{1047, 4, reference}, {1324, 10, integer}}, {4, one}},
    {"form"_tag, {}, 0, {{1295, 0, integer}, {1298, 6, units}, {1299, 8, integer}, {1302, 14, units}, {1303, 16, units},
        {1305, 20, fixed8}, {1307, 24, units}, {1309, 28, degrees}, {1311, 32, units}, {1314, 34, units}, {1312, 36, units}}},
    {"core"_tag, {}, 0, {{1039, 0, reference}}, {4, one}},
    {"inte"_tag, {}, 0, {{1039, 0, reference}, {1021, 4, reference}, {1026, 24, reference}}},
    {"font"_tag, {}, 0, {{1290, 24, reference}, {1293, 36, reference}}, {12, std::string(12, 0)}},
};
// clang-format on

void work_in(QWidget *dialog, std::span<const int> path, const std::function<void(QWidget *)> &work)
{
    if (path.empty())
        return work(dialog);
    in_next_dialog([&](QWidget *inner) {
        work_in(inner, path.subspan(1), work);
        click(inner, IDOK);
    });
    path[0] < 0 ? double_click_row(dialog, -path[0], 0) : click(dialog, path[0]);
}

void give_input(QWidget *dialog, const control_case &it)
{
    if (it.given.action == input::clicked)
        return click(dialog, it.id);
    if (it.given.action == input::chosen)
        return choose(dialog, it.id, get_entries(dialog, it.id).at(1));
    type_text(dialog, it.id, it.given.text);
    if (it.end_id)
        type_text(dialog, it.end_id, it.given.text);
}

std::string get_expected(std::string data, int32_t base, const control_case &it)
{
    const size_t size = it.given.bytes.size();
    if (it.given.action == input::clicked)
        data[base + it.offset] ^= it.given.bytes[0];
    else
        data.replace(base + it.offset, size, it.given.bytes);
    return it.end_id ? data.replace(base + it.delta_offset, size, size, 0) : data;
}

// Opens what its buttons and lists open, and presses OK there.
void accept_inner_dialogs(QWidget *dialog)
{
    std::set<QString> numbers;
    for (QWidget *item : dialog->findChildren<QWidget *>())
        EXPECT_TRUE(item->objectName().toInt() == 0 || numbers.insert(item->objectName()).second) << item->objectName().toInt();

    std::vector<int> openers;
    for (QPushButton *button : dialog->findChildren<QPushButton *>())
        if (button->isEnabled() && (button->text().endsWith("...") || button->text().endsWith("Velocity")) &&
            button->icon().isNull())
            openers.push_back(button->objectName().toInt());
    for (const int list : {list_item, 1112})
        if (const QWidget *item = find_dialog_item(dialog, list);
            item && item->inherits("QListWidget") && !get_entries(dialog, list).empty())
            openers.push_back(-list);
    for (const int opener : openers)
        work_in(dialog, {&opener, 1}, accept_inner_dialogs);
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
    click(dialog, add_item);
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
        ASSERT_TRUE(dialog->OnOK()) << tag_to_string(it.group); // counts are clamped
        std::string data = read_tag(find_tag(it.group, "test"_tag));
        EXPECT_EQ(data.substr(size), filling.substr(size));
        for (const control_case &control : it.controls) {
            work_in(dialog->window, it.path, [&](QWidget *window) { give_input(window, control); });
            ASSERT_TRUE(dialog->OnOK());
            const std::string expected = get_expected(data, it.base, control);
            data = read_tag(find_tag(it.group, "test"_tag));
            EXPECT_TRUE(data == expected) << tag_to_string(it.group) << " " << control.id << " differs at "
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
        for (int field = 0; field < 5 && !dialog->OnOK(); ++field)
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
            ASSERT_TRUE(dialog->OnOK());
            expect_same_but_for_empty_references(before, read_tag(find_tag(group.group, code)));
            for (const std::string &message : std::exchange(messages, {}))
                EXPECT_TRUE(message.ends_with(answer ? "all the same?" : "in its place?")) << message;
        }
    }
}
