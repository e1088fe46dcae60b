#include "simulation/combat/damage.h"
#include "tests/support/small_map.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

constexpr int32_t middle = 20 * 512 + 256;

TEST_F(small_map, numbers_its_markers_by_type)
{
    add_scenery_definition("tree"_tag, 0);
    add_house("hous"_tag);
    const int16_t tree = add_palette_entry(marker_scenery, "tree"_tag), house = add_palette_entry(marker_model, "hous"_tag);
    add_marker(marker_scenery, tree, 5000, 5000);
    add_marker(marker_model, house, 512 * 20, 512 * 20);
    add_marker(marker_scenery, tree, 5000, 6000).identifier = 7;
    add_marker(marker_scenery, tree, 5000, 7000);
    add_marker(marker_scenery, 5, 5000, 7000); // no such entry
    add_marker(marker_unused_2, 0, 5000, 7000);
    ASSERT_TRUE(start_map());
    EXPECT_EQ(get_pending_error(), error_none);
    const marker_data *markers = get_marker_list().data();
    const int identifiers[] = {1000, 1000, 7, 1001, 1002, 1000};
    for (int i = 0; i < 6; ++i) {
        EXPECT_EQ(markers[i].identifier, identifiers[i]) << i;
        EXPECT_EQ(markers[i].instance != NONE, i < 4) << i;
    }
    EXPECT_EQ(find_marker(marker_scenery, 1001), markers + 3);
    EXPECT_EQ(find_marker_by_instance(marker_model, 0), markers + 1);
    EXPECT_EQ(find_model(1000), 0);
    EXPECT_EQ(get_mesh_lod_data()[10 * 32 + 10], 0x000F) << "the ground under the house is not drawn";
    EXPECT_EQ(get_marker_palette_entry(marker_scenery, 0)->instance_count, 3);
    marker_iterator iterator;
    initialize_marker_iterator(&iterator, marker_scenery, 0, NONE);
    int found = 0;
    while (marker_iterator_next(&iterator))
        ++found;
    EXPECT_EQ(found, 3);
}

TEST_F(small_map, has_room_for_more_objects_only_when_its_own_do_not_fit)
{
    add_scenery_definition("tree"_tag, 0);
    const int16_t tree = add_palette_entry(marker_scenery, "tree"_tag);
    for (const auto &[trees, room] : {std::pair(4095, 4096), std::pair(4200, 15000), std::pair(0, 4096)}) {
        mesh.markers.clear();
        for (int32_t i = 0; i < trees; ++i)
            add_marker(marker_scenery, tree, 5000, 5000);
        ASSERT_TRUE(start_map());
        EXPECT_EQ(objects.active_count, trees);
        while (add_bare_object({5000, 5000, 0}) != NONE)
            ;
        EXPECT_EQ(objects.active_count, room);
        dispose_map();
        prepare_for_map();
    }
}

TEST_F(small_map, lets_a_tool_take_its_markers_away_and_write_them_by_type)
{
    add_scenery_definition("tree"_tag, 0);
    add_house("hous"_tag);
    const int16_t tree = add_palette_entry(marker_scenery, "tree"_tag), house = add_palette_entry(marker_model, "hous"_tag);
    for (int32_t i = 1; i <= 5; ++i)
        add_marker(i % 2 ? marker_scenery : marker_model, i % 2 ? tree : house, i * 2048, middle);
    ASSERT_TRUE(start_map());
    for (marker_data &marker : get_marker_list())
        delete_marker_instance(&marker);
    EXPECT_EQ(objects.active_count + models.active_count, 0);

    ASSERT_TRUE(write_mesh_tag());
    dispose_mesh();
    ASSERT_TRUE(initialize_mesh_for_new_map("map "_tag));
    EXPECT_TRUE(std::ranges::is_sorted(get_marker_list(), std::greater{}, &marker_data::type));
    EXPECT_EQ(count_markers_of_type(marker_scenery), 3);
    EXPECT_EQ(count_markers_of_type(marker_model), 2);
}

TEST_F(small_map, places_only_what_belongs_to_the_game)
{
    const struct {
        int16_t type, type_of_film;
        uint32_t options;
        int16_t difficulty;
        bool appears;
    } cases[] = {
        {game_type_single_player, NONE, option_campaign, 1, false},
        {game_type_single_player, NONE, option_campaign, 2, true},
        {game_type_network, NONE, option_campaign, 2, false},
        {game_type_replay, game_type_single_player, option_campaign, 2, true},
        {game_type_replay, game_type_network, option_campaign, 2, false},
        {game_type_replay, game_type_network, 0, 2, false},
    };
    add_scenery_definition("tree"_tag, 0);
    add_marker(marker_scenery, add_palette_entry(marker_scenery, "tree"_tag), 5000, 5000).minimum_difficulty = 2;
    mesh.palette[0].scoring_types = 1 << scoring_body_count;
    for (const auto &it : cases) {
        game_setup filmed{};
        filmed.game_type = it.type_of_film;
        filmed.options = it.options;
        set_playback_rules(filmed);
        game_data->type = it.type;
        game_data->difficulty = static_cast<uint16_t>(it.difficulty);
        game_data->net_game_type = scoring_custom;
        ASSERT_TRUE(start_map());
        EXPECT_EQ(get_marker_list()[0].instance != NONE, it.appears) << &it - cases;
        dispose_map();
        prepare_for_map();
    }
}

TEST_F(small_map, frees_the_ground_of_destroyed_scenery)
{
    add_scenery_definition("rock"_tag, scenery_marks_terrain_impassable | scenery_is_solid);
    add_scenery_definition("tree"_tag, scenery_marks_terrain_impassable | scenery_is_solid, 1);
    const int16_t rock = add_palette_entry(marker_scenery, "rock"_tag), tree = add_palette_entry(marker_scenery, "tree"_tag);
    add_marker(marker_scenery, rock, middle, middle);
    add_marker(marker_scenery, rock, middle + 200, middle); // reaches into the next cell
    add_marker(marker_scenery, tree, 5000, 5000);
    ASSERT_TRUE(start_map());
    EXPECT_EQ(get_terrain_type(middle, middle), terrain_impassable);
    EXPECT_EQ(get_terrain_type(middle + 512, middle), terrain_impassable);
    EXPECT_EQ(get_terrain_type(middle - 512, middle), terrain_default);

    auto destroy = [](int marker) {
        damage_context context;
        context.amount = 5000;
        damage_scenery({.type = damage_explosion}, context, get_marker_list()[static_cast<size_t>(marker)].instance);
    };
    destroy(1);
    EXPECT_EQ(get_terrain_type(middle, middle), terrain_impassable) << "the other rock still stands there";
    EXPECT_EQ(get_terrain_type(middle + 512, middle), terrain_default);
    destroy(0);
    EXPECT_EQ(get_terrain_type(middle, middle), terrain_default);
    EXPECT_EQ(objects.active_count, 1);

    const object &ruin = objects[get_marker_list()[2].instance];
    EXPECT_TRUE(ruin.flags & object_is_solid);
    destroy(2);
    EXPECT_EQ(ruin.sequence, 1);
    EXPECT_FALSE(ruin.flags & object_is_solid);
    EXPECT_EQ(ruin.owner_kind, owner_none);
    EXPECT_EQ(get_terrain_type(ruin.location), terrain_impassable) << "a trunk lies there";
}

TEST_F(small_map, large_scenery_blocks_the_cells_whose_corners_it_covers)
{
    ASSERT_TRUE(start_map());
    mark_scenery_terrain({middle, middle}, 900, true);
    std::string cells;
    for (int32_t y = -2; y <= 2; ++y, cells += ' ')
        for (int32_t x = -2; x <= 2; ++x)
            cells += get_terrain_type(middle + x * 512, middle + y * 512) == terrain_impassable ? '#' : '.';
    EXPECT_EQ(cells, ".###. ##### ##### ##### .###. ");
}

TEST_F(small_map, animated_scenery_shows_each_frame_a_tick_longer_than_its_sequence_says)
{
    add_scenery_definition("fern"_tag, scenery_animates);
    add_marker(marker_scenery, add_palette_entry(marker_scenery, "fern"_tag), middle, middle);
    ASSERT_TRUE(start_map());
    std::string frames;
    for (int tick = 0; tick < 24; ++tick) {
        int16_t sequence = NONE, frame = NONE;
        get_animated_scenery_frame(objects[0].animated_scenery, &sequence, &frame);
        frames += std::to_string(frame);
        update_animated_scenery();
    }
    EXPECT_NE(frames.find("0111100001"), std::string::npos) << frames;
}

TEST_F(small_map, strings_connectors_between_standing_posts)
{
    add_scenery_definition("post"_tag, 0);
    const int16_t post = add_palette_entry(marker_scenery, "post"_tag);
    connector_record fence{};
    for (int i = 0; i < 6; ++i) {
        add_marker(marker_scenery, post, middle + i * 1024, middle);
        fence.marker_identifiers[i] = static_cast<int16_t>(i == 3 ? 9 : 1000 + i); // the fourth is missing
    }
    fence.count = 6;
    mesh.connectors.push_back(fence);
    mesh.header.connector_tag = "fenc"_tag;
    connector_definition definition = get_default_connector_definition();
    definition.collection_reference_tag = "post"_tag;
    definition.normal_sequence = 0;
    make_definition_tag(connector_definitions, "fenc"_tag, definition);
    ASSERT_TRUE(start_map());
    ASSERT_EQ(get_pending_error(), error_none);

    auto get_fence = [] {
        std::string cells;
        for (int i = 0; i < 12; ++i)
            cells += get_terrain_type(middle + i * 512, middle) == terrain_impassable ? '#' : '.';
        return cells;
    };
    EXPECT_EQ(get_fence(), "#####...###.");
    delete_connector(0);
    EXPECT_EQ(get_fence(), "............");
    place_map_connectors();
    update_connectors();
    EXPECT_EQ(connectors[0].count, 5);
    delete_object(get_marker_list()[1].instance);
    update_connectors();
    EXPECT_EQ(get_fence(), "........###.");
    for (const int marker : {0, 2, 3, 4, 5})
        delete_object(get_marker_list()[static_cast<size_t>(marker)].instance);
    update_connectors();
    EXPECT_EQ(get_fence(), "............");
    EXPECT_EQ(connectors[0].count, 0);
}

// Maps come from other players.
TEST_F(small_map, damaged_at_random_never_crashes)
{
    add_scenery_definition("rock"_tag, scenery_marks_terrain_impassable | scenery_is_solid | scenery_animates);
    add_house("hous"_tag);
    const int16_t rock = add_palette_entry(marker_scenery, "rock"_tag), house = add_palette_entry(marker_model, "hous"_tag);
    for (int i = 0; i < 8; ++i)
        add_marker(i % 2 ? marker_scenery : marker_model, i % 2 ? rock : house, (4 + i * 5) * 512, middle);
    mesh.connectors.push_back({.marker_identifiers = {1000, 1001, 1002}, .count = 3});
    std::vector<uint8_t> data = encode_mesh(mesh);
    tag_identifier mesh_tag = make_tag("mesh"_tag, "map "_tag, "map", {data.begin(), data.end()}, mesh_version);
    const uint32_t blocks = 1024 + 64 * 64 * 12; // behind the cells: palette, markers, connectors
    int started = 0;
    for (int round = 0; round < 200; ++round) {
        std::vector<uint8_t> noisy = data;
        set_game_random_seed(static_cast<uint32_t>(round));
        for (int i = 0; i < 6; ++i) {
            const uint32_t place = game_random(), area = game_random();
            noisy[area % 4 ? blocks + place % (noisy.size() - blocks) : place % noisy.size()] =
                static_cast<uint8_t>(game_random());
        }
        tag_file_write(mesh_tag, 0, static_cast<uint32_t>(noisy.size()), noisy.data());
        if (initialize_mesh_for_new_map("map "_tag)) {
            reset_map_markers();
            place_map_markers();
            place_map_connectors();
            for (int tick = 0; tick < 20; ++tick) {
                for (int16_t index = 0; index < objects.high_water_count; ++index)
                    move_object(index);
                update_animated_scenery();
                update_connectors();
            }
            ++started;
        }
        dispose_map();
        clear_pending_error();
        prepare_for_map();
    }
    EXPECT_GT(started, 100);
}

} // namespace
