#include "images/collections.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/media.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"
#include "tests/support/tag_store.h"

using namespace vask;

namespace {

constexpr rgb_color red = {65535, 0, 0, 0}, blue = {0, 0, 65535, 0};

struct map_colourings : tag_store_test {
    map_colourings()
    {
        initialize_definitions();
        initialize_shapes();
        initialize_collection_references();
        initialize_shapes_for_new_map();
        initialize_collection_references_for_new_map();
        collection_contents contents;
        contents.color_tables.push_back({.color_count = 256});
        contents.color_tables[0].colors[1] = {50000, 50000, 50000, 0};
        contents.color_tables[0].colors[2] = {50000, 0, 0, 0};
        contents.hue_changes.push_back({.end_hue = 65535, .colors = {1 << 2}, .flags = hue_change_takes_primary_color});
        for (tag code : {"army"_tag, "tree"_tag})
            make_collection_tag(code, contents);
    }
    ~map_colourings()
    {
        dispose_collection_references();
        dispose_shapes();
    }

    void add_reference(tag code, tag collection, int16_t permutation_count)
    {
        collection_reference_definition reference{.collection_tag = collection, .permutation_count = permutation_count};
        for (int n = 0; n < maximum_color_permutations; ++n)
            reference.hue_values[n][0] = {static_cast<uint16_t>(n * 10000), 0, 0, 0};
        make_definition_tag(collection_reference_definitions, code, reference);
    }
};

TEST_F(map_colourings, give_each_permutation_its_shading_table)
{
    add_reference("thre"_tag, "army"_tag, 3);
    int16_t index = load_collection_reference("thre"_tag);
    const collection_reference_definition *reference = collection_reference_definitions.get_usable(index);
    ASSERT_NE(reference, nullptr);
    for (int16_t n = 0; n < 3; ++n)
        EXPECT_EQ(find_collection_reference_permutation(index, reference->shading_tables[n]), n);
    EXPECT_EQ(find_collection_reference_permutation(index, 63), 0);

    int16_t first = new_team_colored_collection_reference("thre"_tag, &red, &blue, true);
    int16_t second = new_team_colored_collection_reference("thre"_tag, &blue, &red, true);
    EXPECT_NE(first, second);
    EXPECT_EQ(collection_reference_definitions.get_usable(first)->permutation_count, 1);
    EXPECT_NE(collection_reference_definitions.get(first)->shading_tables[0],
        collection_reference_definitions.get(second)->shading_tables[0]);
    EXPECT_EQ(collection_reference_definitions.get(second)->hue_values[0][0].blue, blue.blue); // for his portrait
    EXPECT_EQ(reference->permutation_count, 3);
    EXPECT_EQ(get_pending_error(), error_none);
}

TEST_F(map_colourings, of_teams_take_the_maps_tint)
{
    add_reference("army"_tag, "army"_tag, 1);
    set_global_tint(blue, 128);
    auto get_red_of_grey = [](bool is_tinted) {
        const collection_reference_definition &it =
            *collection_reference_definitions.get(new_team_colored_collection_reference("army"_tag, &red, &red, is_tinted));
        return static_cast<const uint16_t *>(get_collection_shading_table(it.collection, it.shading_tables[0], 0))[1] >> 11;
    };
    EXPECT_LT(get_red_of_grey(true), get_red_of_grey(false) - 4);
    set_global_tint(black_color, 0);
}

TEST_F(map_colourings, refuse_references_that_can_not_be_drawn)
{
    const struct {
        tag collection;
        int16_t permutation_count;
    } cases[] = {{"army"_tag, 0}, {"army"_tag, 6}, {"army"_tag, -1}, {"none"_tag, 1}};
    tag code = "aaaa"_tag;
    for (const auto &it : cases) {
        add_reference(++code, it.collection, it.permutation_count);
        EXPECT_EQ(load_collection_reference(code), NONE) << it.permutation_count;
        EXPECT_EQ(new_team_colored_collection_reference(code, &red, &blue, true), NONE);
        EXPECT_NE(get_pending_error(), error_none);
        clear_pending_error();
    }
}

TEST_F(map_colourings, belong_to_units_of_the_same_collection)
{
    definition_group *groups[] = {&object_definitions, &monster_definitions, &unit_definitions};
    for (definition_group *group : groups) {
        allocate_definition_group(*group);
        initialize_definition_group(*group);
    }
    monster_definition monster = get_default_monster_definition();
    monster.collection_tag = "army"_tag;
    monster.object_tag = "body"_tag;
    make_definition_tag(monster_definitions, "dwar"_tag, monster);
    make_definition_tag(object_definitions, "body"_tag, object_definition{});
    add_reference("army"_tag, "army"_tag, 1);
    add_reference("tree"_tag, "tree"_tag, 1);
    const int16_t *codes = unit_definitions.byte_order->codes;
    make_record_tag(
        "unit"_tag, "dwar"_tag, unit_definition{.monster_tag = "dwar"_tag, .collection_reference_tag = "army"_tag}, codes);
    make_record_tag(
        "unit"_tag, "tree"_tag, unit_definition{.monster_tag = "dwar"_tag, .collection_reference_tag = "tree"_tag}, codes);

    int16_t variants[] = {
        new_unit_definition_variant("dwar"_tag, &red, &blue), new_unit_definition_variant("dwar"_tag, &blue, &red)};
    EXPECT_EQ(get_pending_error(), error_none);
    for (int16_t variant : variants) {
        ASSERT_TRUE(unit_definitions.is_usable(variant));
        EXPECT_EQ(unit_definitions.get(variant)->unit_tag, "dwar"_tag);
    }
    EXPECT_NE(unit_definitions.get(variants[0])->collection_reference, unit_definitions.get(variants[1])->collection_reference);

    EXPECT_FALSE(unit_definitions.is_usable(load_definition(unit_definitions, "tree"_tag)));
    EXPECT_NE(get_pending_error(), error_none);
    for (definition_group *group : groups)
        dispose_definition_group(*group);
}

TEST_F(map_colourings, belong_to_usable_media)
{
    initialize_media();
    initialize_media_for_new_map();
    add_reference("army"_tag, "army"_tag, 1);
    media_definition media = get_default_media_definition();
    for (tag reference : {"army"_tag, "none"_tag}) {
        media.collection_reference_tag = reference;
        make_definition_tag(media_definitions, reference, media);
    }
    EXPECT_TRUE(media_definitions.is_usable(load_definition(media_definitions, "army"_tag)));
    EXPECT_EQ(get_pending_error(), error_none);
    EXPECT_FALSE(media_definitions.is_usable(load_definition(media_definitions, "none"_tag)));
    EXPECT_EQ(get_media_projectile_group(splash_small), NONE);
    dispose_media();
}

} // namespace
