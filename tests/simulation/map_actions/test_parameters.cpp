#include "tests/simulation/map_actions/scripted_map.h"

#include "simulation/map_actions/editing.h"
#include "simulation/map_actions/script_format.h"

#include <random>
#include <string>
#include <vector>

namespace {

using bytes = std::vector<uint8_t>;
struct parameters : scripted_map {
    parameters() { is_made_elsewhere = true; }
};

// One action with a parameter of each type, each with one value whose bytes count up.
bytes make_stored_script()
{
    const uint8_t sizes[] = {1, 1, 2, 2, 2, 4, 4, 4, 4, 4, 4, 4, 4, 8, 16, 2, 2, 2, 12, 2, 2};
    bytes data = {0x80, 0x07, 0, 3, 'n', 'o', 'n', 'e', 0, 0, 0, 2, 0, 0, 1, 2, 0, 0, 0, 9, 0, 21};
    data.resize(64);
    for (uint8_t type = 0; type < std::size(sizes); ++type) {
        data.insert(data.end(), {0, type, 0, 1, 'v', 'a', 'l', static_cast<uint8_t>('a' + type)});
        for (uint8_t i = 0; i < (sizes[type] + 3) / 4 * 4; ++i)
            data.push_back(i < sizes[type] ? i + 1 : 0);
    }
    write_big_endian_16(&data[22], static_cast<uint16_t>(data.size() - 64));
    return data;
}

TEST_F(parameters, of_all_types_load_and_pack_to_the_same_bytes)
{
    start();
    const bytes stored = make_stored_script();
    ASSERT_TRUE(load_map_actions(1, stored));
    EXPECT_EQ(find_map_action(0x8007), 0);
    EXPECT_EQ(map_actions[0].delay, 0x102);
    EXPECT_EQ(read_angle(0, "vale"_tag), 0x0102);
    EXPECT_EQ(read_integer(0, "valf"_tag), 0x01020304);
    world_point3d point;
    world_rectangle2d area;
    ASSERT_TRUE(
        get_map_action_parameter_point3d(0, "vals"_tag, point) && get_map_action_parameter_rectangle(0, "valo"_tag, area));
    EXPECT_EQ(point.z, 0x090A0B0C);
    EXPECT_EQ(area.y1, 0x0D0E0F10);
    int32_t count;
    EXPECT_EQ(pack_map_actions(&count), stored);
    EXPECT_EQ(count, 1);
}

TEST(stored_scripts, are_refused_when_damaged)
{
    const bytes sound = make_stored_script();
    script_contents script;
    ASSERT_TRUE(decode_script(1, sound, script));
    const struct {
        const char *fault;
        size_t place;
        uint8_t value;
    } cases[] = {{"one parameter too many", 21, 22}, {"one too few", 21, 20}, {"wrong size", 23, 4},
        {"offset inside a parameter", 27, 4}, {"offset beyond the end", 24, 0x80}, {"unknown type", 65, 21},
        {"values beyond the end", 66, 0xFF}};
    for (const auto &it : cases) {
        bytes damaged = sound;
        damaged[it.place] = it.value;
        EXPECT_FALSE(decode_script(1, damaged, script)) << it.fault;
    }
    bytes shared = sound;
    shared.insert(shared.begin(), sound.begin(), sound.begin() + 64);
    EXPECT_FALSE(decode_script(2, shared, script));
    EXPECT_FALSE(decode_script(-1, sound, script));
    EXPECT_FALSE(decode_script(1000, sound, script));
    EXPECT_FALSE(decode_script(0, bytes(65536), script));
    EXPECT_TRUE(decode_script(0, bytes(65528), script));
}

TEST_F(parameters, that_name_tags_are_loaded_and_written_back_as_tags)
{
    const action_label it = script.add(no_tag)
                                .sound("soun"_tag, "horn"_tag)
                                .projectile("proj"_tag, pebble)
                                .projectile("none"_tag, no_tag)
                                .string_list("one "_tag, "rive"_tag)
                                .string_list("two "_tag, "mt00"_tag);
    start();
    EXPECT_EQ(peek_values<int32_t>(0, "proj"_tag, parameter_projectile)[0], find_definition(projectile_definitions, pebble));
    EXPECT_EQ(peek_values<int32_t>(0, "none"_tag, parameter_projectile)[0], NONE);
    EXPECT_EQ(peek_values<int32_t>(0, "two "_tag, parameter_string_list)[0], NONE);
    EXPECT_EQ(describe_map_action_parameter_value(index_of(it), 1, 0), "pebb");
    int32_t count;
    EXPECT_EQ(pack_map_actions(&count), script.encode());
}

TEST_F(parameters, identifiers_stay_unique_and_are_never_those_of_other_issuers)
{
    start();
    ASSERT_TRUE(load_map_actions(
        4, encode_script({{{.identifier = 0x8005}, {.identifier = 0x8005}, {.identifier = 0xFFFF}, {.identifier = 0x8004}}})));
    EXPECT_EQ(find_map_action(0x8005), 0);
    EXPECT_EQ(find_map_action(0x8004), 3);
    map_actions.next_identifier = 0xFFFC;
    for (int32_t i = 0; i < 12; ++i)
        add_map_action(NONE);
    for (int16_t index = 0; index < 16; ++index) {
        EXPECT_EQ(find_map_action(map_actions[index].identifier), index);
        EXPECT_LT(map_actions[index].identifier, 0xFFFE);
    }
}

TEST_F(parameters, are_found_in_the_action_first_and_then_through_its_links)
{
    const action_label self = script.new_label(), near = script.new_label(), far = script.new_label();
    const action_label second = script.add(no_tag).integer("valu"_tag, 4);
    script.add(self, no_tag).link({near, self, second, near}).integers("valu"_tag, {}).integers("valu"_tag, {1, 2});
    script.add(near, no_tag).link({far}).integer("valu"_tag, 3).distance("valu"_tag, 9).string("#glo"_tag, "abc");
    script.add(far, no_tag).integers("valu"_tag, {5, 6});
    start();
    std::vector<int32_t> values(5);
    EXPECT_EQ(get_map_action_parameter_values(index_of(self), "valu"_tag, parameter_integer, values.data(), 5), 5);
    EXPECT_EQ(values, (std::vector{1, 2, 3, 4, 5}));
    char state[4];
    EXPECT_FALSE(get_map_action_private_data(index_of(self), "#glo"_tag, 4, state));
    EXPECT_FALSE(get_map_action_private_data(index_of(near), "#glo"_tag, 3, state));
    EXPECT_TRUE(get_map_action_private_data(index_of(near), "#glo"_tag, 4, state));
}

TEST_F(parameters, agree_with_plain_lists_up_to_a_full_buffer)
{
    struct plain {
        tag name;
        std::vector<uint16_t> values;
        bool operator==(const plain &) const = default;
    };
    std::vector<plain> model[8];
    for (size_t i = 0; i < std::size(model); ++i)
        script.add(no_tag);
    start();
    std::mt19937 dice(3);
    int32_t refused = 0;
    for (int32_t step = 0; step < 4000; ++step) {
        const auto action = static_cast<int16_t>(dice() % std::size(model));
        std::vector<plain> &list = model[action];
        plain given{static_cast<tag>(dice() % 6), std::vector<uint16_t>(dice() % 3 ? dice() % 5 : dice() % 2500)};
        std::ranges::generate(given.values, std::ref(dice));
        const auto count = static_cast<int32_t>(given.values.size());
        const size_t number = list.empty() ? 0 : dice() % list.size();
        map_action_parameter_reference it;
        const uint32_t deed = get_map_action_parameter(it, action, static_cast<int32_t>(number)) ? dice() % 7 : 0;
        if (deed < 2 && add_map_action_parameter(action, given.name, parameter_monster, count, given.values.data())) {
            list.push_back(given);
        } else if (deed == 2 &&
            set_map_action_parameter(action, given.name, parameter_monster, it.count, get_map_action_parameter_data(it))) {
            given.values = list[number].values;
            std::erase_if(list, [&](const plain &other) { return other.name == given.name; });
            list.push_back(given);
        } else if (deed == 3 && append_map_action_parameter_values(it, count, given.values.data())) {
            list[number].values.insert(list[number].values.end(), given.values.begin(), given.values.end());
        } else if (deed == 4 && set_map_action_parameter_values(it, count, given.values.data())) {
            list[number].values = given.values;
        } else if (deed == 5) {
            ASSERT_TRUE(set_map_action_parameter_values(it, it.count * 3 / 4, get_map_action_parameter_data(it)));
            list[number].values.resize(it.count);
        } else if (deed == 6 && step % 2) {
            delete_map_action_parameter(it);
            list.erase(list.begin() + static_cast<ptrdiff_t>(number));
        } else if (deed != 6) {
            ++refused;
        }
        for (int16_t index = 0; step % 20 == 0 && index < std::ssize(model); ++index) {
            std::vector<plain> found;
            count_map_action_parameters(index, [&](const map_action_parameter_reference &parameter) {
                const std::span<uint16_t> values = get_values<uint16_t>(parameter);
                found.push_back({parameter.name, {values.begin(), values.end()}});
            });
            ASSERT_TRUE(found == model[index]) << "step " << step;
        }
    }
    EXPECT_GT(refused, 20);
    delete_map_action(3);
    int32_t count;
    const bytes packed = pack_map_actions(&count);
    EXPECT_EQ(count, 7);
    EXPECT_TRUE(load_map_actions(count, packed));
}

TEST_F(parameters, are_edited_as_text)
{
    start();
    const int16_t action = new_map_action(NONE);
    map_action_edit_record record;
    get_map_action_for_editing(action, record);
    EXPECT_EQ(record.name, "new action");
    set_map_action_from_editing(action, {deactivates_never, true, false, false, true, "gate", "knot", "1.00", "1.50"});
    const int16_t copy = new_map_action(action);
    EXPECT_EQ(get_map_action_name(copy), "gate");
    EXPECT_EQ(map_actions[copy].type, "knot"_tag);
    EXPECT_EQ(std::pair(map_actions[copy].delay, map_actions[copy].random_delay), std::pair(30, 15));
    EXPECT_EQ(map_actions[copy].flags, map_action_activates_only_once | map_action_has_no_check_delay);

    const struct {
        parameter_type type;
        const char *fresh, *typed, *shown;
    } cases[] = {{parameter_flag, "false", "T", "true"}, {parameter_angle, "0.00", "1.5", "1.50"},
        {parameter_integer, "0", "-12", "-12"}, {parameter_distance, "0.001", "2.25", "2.251"},
        {parameter_fixed, "0.00001", "0.75", "0.75001"}, {parameter_field_name, "null", "subj", "subj"},
        {parameter_action, "gate", "x", "gate"}, {parameter_sound, "<none>", "x", "<none>"},
        {parameter_model, "#1 <unknown type>", "x", "#1 <unknown type>"}};
    for (const auto &it : cases) {
        const int16_t number = new_empty_map_action_parameter(action);
        set_map_action_parameter_tag_and_type(action, number, {it.type, "test"});
        EXPECT_EQ(append_map_action_parameter_value(action, number, nullptr), 0);
        EXPECT_EQ(describe_map_action_parameter_value(action, number, 0), it.fresh);
        parse_map_action_parameter_value(action, number, 0, it.typed);
        EXPECT_EQ(describe_map_action_parameter_value(action, number, 0), it.shown);
        EXPECT_EQ(describe_map_action_parameter_value(action, number, 1), "<error>");
    }
    EXPECT_EQ(read_angle(action, "test"_tag), 273);

    const int16_t units = new_empty_map_action_parameter(action);
    set_map_action_parameter_tag_and_type(action, units, {parameter_monster, "subj"});
    EXPECT_EQ(toggle_map_action_parameter_marker(action, units, unit(1000), false), 0);
    EXPECT_EQ(add_map_action_parameter_marker(action, units, 1001), 1);
    EXPECT_EQ(add_map_action_parameter_marker(action, units, 77), NONE);
    toggle_map_action_parameter_marker(action, units, unit(1000), true);
    const action_label edited{get_map_action_identifier(action)};
    EXPECT_EQ(move_map_action(action, false), copy);
    EXPECT_EQ(listed_in(edited, "subj"_tag), identifiers{1001});
}

TEST_F(parameters, are_chosen_from_lists_and_outlive_what_is_deleted_before_them)
{
    start();
    const int16_t first = new_map_action(NONE), action = new_map_action(NONE);
    set_map_action_name(first, "gate");
    ASSERT_TRUE(add_map_action_parameter(action, "next"_tag, parameter_action, 1, nullptr));
    ASSERT_TRUE(add_map_action_parameter(action, "shot"_tag, parameter_projectile, 1, nullptr));
    const int16_t next = 1, shot = 2; // after the name
    std::vector<std::string> names;
    const int32_t position = list_tags_of_group("proj"_tag, pebble, [&](const char *name) { names.push_back(name); });
    ASSERT_NE(position, NONE);
    set_map_action_parameter_value_from_list(action, shot, 0, 1);
    EXPECT_EQ(describe_map_action_parameter_value(action, shot, 0), "<none>");
    set_map_action_parameter_value_from_list(action, shot, 0, position + 2);
    EXPECT_EQ(describe_map_action_parameter_value(action, shot, 0), names.at(position));
    set_map_action_parameter_value_from_list(action, next, 0, first + 2);
    EXPECT_EQ(describe_map_action_parameter_value(action, next, 0), "gate");

    const uint16_t identifier = get_map_action_identifier(action);
    delete_map_action_and_compact(first);
    ASSERT_EQ(find_map_action(identifier), first);
    EXPECT_EQ(describe_map_action_parameter_value(first, next, 0), "<deleted action>");
    delete_map_action_parameter_by_number(first, next);
    EXPECT_EQ(describe_map_action_parameter_value(first, shot - 1, 0), names.at(position));
}

TEST_F(parameters, show_their_units_and_places_on_the_map)
{
    start();
    const int16_t action = add_map_action(NONE);
    const world_point2d places[] = {at(10, 20), at(-4, 500)};
    ASSERT_TRUE(add_map_action_parameter(action, "subj"_tag, parameter_monster, 1, nullptr));
    ASSERT_TRUE(add_map_action_parameter(action, "wayp"_tag, parameter_point2d, 2, places));
    set_map_action_parameter_value(action, 0, 0, {1001, false});
    set_map_action_parameter_value(action, 0, NONE, {77, false}); // no such marker
    set_map_action_parameter_value(action, 0, 0, {1000, true});
    std::vector<int16_t> units;
    for_each_map_action_parameter_marker(action, 0, [&](int16_t instance) { units.push_back(instance); });
    EXPECT_EQ(units, (std::vector<int16_t>{unit(1001), unit(1000)}));
    EXPECT_EQ(get_map_action_parameter_marker(action, 0, 3), nullptr);

    std::vector<int32_t> shown;
    for_each_map_action_parameter_point(action, 1, [&](int32_t, const world_point3d &point) {
        shown.insert(shown.end(), {point.x, point.y});
    });
    EXPECT_EQ(shown, (std::vector<int32_t>{cells(10), cells(20), 0, cells(127) - 1}));
}

TEST_F(parameters, are_described_value_by_value)
{
    const uint16_t champion = add_unit(bowman, dark, at(60, 60)), house = add(marker_model, cottage, at(40, 40));
    mesh.markers[2].minimum_difficulty = 4;
    script.add(no_tag)
        .string("text"_tag, "ford")
        .units("subj"_tag, {champion, 77})
        .models("mode"_tag, {house})
        .points("wayp"_tag, {at(1, 2.5), at(-3.25, 4)})
        .point3d("orig"_tag, {256, 512, 1024})
        .area("area"_tag, {512, 1024, 1536, 2048})
        .string_list("list"_tag, "gone"_tag)
        .integers("none"_tag, {});
    start();
    const std::string archer = get_tag_name(find_tag("unit"_tag, bowman)), hut = get_tag_name(find_tag("mode"_tag, cottage));
    const struct {
        std::string type, name, texts;
        int16_t kind;
    } cases[] = {{"string", "text", "ford;", 1},
        {"monster_identifier", "subj", "#1 " + archer + " (TOTAL CARNAGE);#2 <unknown type> ;", 4},
        {"model_identifier", "mode", "#1 " + hut + ";", 6}, {"world_point2d", "wayp", "#1 (1.000,2.501);#2 (-3.249,4.000);", 3},
        {"world_point3d", "orig", "#1 (0.500,1.000,2.001);", 8},
        {"world_rectangle2d", "area", "(1.000,2.001,3.001,4.000);", NONE}, {"string list", "list", "<invalid>;", 2},
        {"integer", "none", "", 0}};
    std::vector<std::string> types;
    list_map_action_parameter_types([&](const char *name) { types.push_back(name); });
    ASSERT_EQ(count_map_action_parameters(0), std::ssize(cases));
    for (int16_t number = 0; number < std::ssize(cases); ++number) {
        parameter_edit_record record;
        ASSERT_TRUE(get_map_action_parameter_tag_and_type(0, number, record));
        EXPECT_EQ(types.at(record.type), cases[number].type);
        EXPECT_EQ(record.name, cases[number].name);
        EXPECT_EQ(get_map_action_parameter_kind(0, number), cases[number].kind);
        std::string texts;
        describe_map_action_parameter(0, number, [&](int32_t, const char *text) { texts += std::string(text) + ';'; });
        EXPECT_EQ(texts, cases[number].texts);
    }
}

TEST_F(parameters, and_settings_of_an_edited_action_survive_being_stored)
{
    start();
    const int16_t action = new_map_action(NONE);
    EXPECT_EQ(get_map_action_type(action), no_tag);
    set_map_action_type(action, "plan"_tag);
    set_map_action_delay(action, 45, 30);
    step_map_action_editor_level(action, true);
    EXPECT_EQ(get_map_action_editor_level(action), 0);
    set_map_action_editor_level(action, 4);
    for (int32_t i = 0; i < 3; ++i)
        step_map_action_editor_level(action, false);
    const int32_t values[] = {7, 8};
    map_action_parameter_reference source, copy;
    ASSERT_TRUE(add_map_action_parameter(action, "from"_tag, parameter_integer, 2, values) &&
        get_map_action_parameter(source, action, 1) && new_map_action_parameter(copy, action, "copy"_tag, parameter_integer) &&
        copy_map_action_parameter_values(source, copy));

    int32_t count;
    const bytes stored = pack_map_actions(&count);
    ASSERT_TRUE(load_map_actions(count, stored));
    map_action_edit_record record;
    get_map_action_for_editing(action, record);
    EXPECT_EQ(record.type + ' ' + record.delay + ' ' + record.latest_delay, "plan 1.50 2.50");
    EXPECT_EQ(get_map_action_editor_level(action), 5);
    EXPECT_EQ(read_integer(action, "copy"_tag, 1), 8);
}

} // namespace
