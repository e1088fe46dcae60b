// Where one control of a dialog bears on another, and dialogs that edit more than a record.

#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "simulation/combat/artifacts.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/tag_groups.h"
#include "tests/editor/editor_test.h"

#include <QColorDialog>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTest>
#include <numeric>

using namespace vask;
using namespace vask::editor;
using texts = std::vector<std::string>;

namespace {

struct dialog_rules : editor_test {
    std::unique_ptr<CTagDialog> dialog;

    QWidget *open(tag group, const std::string &data)
    {
        make_tag(group, "test"_tag, "test", data, get_tag_group_version(group));
        dialog = open_editor(group, "test"_tag);
        return dialog->window;
    }
    std::string save()
    {
        EXPECT_TRUE(dialog->save());
        return read_tag(find_tag(dialog->group_tag, "test"_tag));
    }
    int16_t save_and_read(size_t offset) { return static_cast<int16_t>(read_big_endian_16(&save()[offset])); }

    static void set_user_data(tag group, tag code, uint32_t user_data)
    {
        tag_identifier made = find_tag(group, code);
        set_tag_user_data(made, user_data);
    }

    static std::string get_default(tag group) { return to_text(get_tag_group_default(group)); }

    static void make_reference(tag code, tag collection)
    {
        tag_identifier made = make_definition_tag(collection_reference_definitions, code, {.collection_tag = collection});
        set_tag_user_data(made, collection);
    }

    // One red pixel beside a clear one, run-length encoded; its colour belongs to a hue change.
    static void make_pictures(tag code)
    {
        collection_contents collection;
        collection.color_tables = {{.color_count = 2, .colors = {{}, {65535, 0, 0}}}};
        collection.hue_changes = {{.name = "cloak", .colors = {2}}};
        const owned_bitmap image = new_bitmap(2, 1, 0, pixel_format_8_bit, bitmap_has_transparent_index);
        image.pixels[1] = 1;
        add_collection_bitmap(collection, "dot", run_length_encode_bitmap(image));
        tag_identifier made = make_collection_tag(code, collection);
        set_tag_user_data(made, collection_holds_scenery);
    }
};

void accept(QWidget *dialog) { click(dialog, IDOK); }

void pick_next_color(QColor color)
{
    in_next_dialog([color](QWidget *picker) {
        static_cast<QColorDialog *>(picker)->setCurrentColor(color);
        accept(picker);
    });
}

} // namespace

TEST_F(dialog_rules, a_monster_has_at_most_four_attacks)
{
    QWidget *window = open("mons"_tag, get_default("mons"_tag).replace(136, 2, 2, 0));
    for (const char *range : {"1", "2", "3", "4"}) {
        in_next_dialog([=](QWidget *attack) {
            type_text(attack, "Maximum Range:", range);
            accept(attack);
        });
        click(window, "Add");
    }
    EXPECT_FALSE(is_enabled(window, "Add"));
    static_cast<QListWidget *>(find_control(window, "Attacks", {"QListWidget"}))->setCurrentRow(1);
    click(window, "Delete");
    EXPECT_EQ(save_and_read(136), 3);
    EXPECT_EQ(save_and_read(140 + 64 + 10), 3 * 512);
}

TEST_F(dialog_rules, a_new_artifact_needs_only_its_collection)
{
    make_pictures("wood"_tag);
    tag_identifier pictures = find_tag(collection_group, "wood"_tag);
    set_tag_user_data(pictures, collection_holds_monsters);
    constexpr size_t attack_sequence = 84 + 14;
    choose(open("arti"_tag, get_default("arti"_tag).replace(attack_sequence, 2, {0, 3})), "Collection:", "wood");
    EXPECT_EQ(save_and_read(attack_sequence), 3) << "it is the carrier's";
    initialize_definitions();
    initialize_shapes();
    initialize_artifacts();
    initialize_shapes_for_new_map();
    initialize_artifacts_for_new_map();
    const int16_t loaded = load_artifact_definition("test"_tag);
    ASSERT_TRUE(artifact_definitions.is_usable(loaded));
    EXPECT_EQ(get_artifact_definition(loaded)->bonus_effect_modifiers[0], 256) << "whoever carries it is hurt as before";
    dispose_artifacts();
    dispose_shapes();
}

TEST_F(dialog_rules, a_terrain_box_decides_only_its_own_row)
{
    QWidget *window = open("mons"_tag, get_default("mons"_tag).replace(72, 4, {-1, -1, 5, 6}));
    in_next_dialog([](QWidget *terrain) {
        EXPECT_FALSE(find_control(terrain, "Dwarf-Depth Media: > Cost:")->isVisible());
        click(terrain, "Dwarf-Depth Media:");
        type_text(terrain, "Dwarf-Depth Media: > Cost:", "9");
        click(terrain, "Human-Depth Media:");
        type_text(terrain, "Giant-Depth Media: > Cost:", "no number");
        click(terrain, "Giant-Depth Media:");
        accept(terrain);
    });
    click(window, "Terrain Params...");
    EXPECT_EQ(save().substr(72, 4), (std::string{9, 0, -1, 6}));
}

TEST_F(dialog_rules, a_projectile_has_its_limits_only_while_they_are_ticked)
{
    QWidget *window = open("proj"_tag, get_default("proj"_tag).replace(26, 2, {127, -1}).replace(80, 4, 4, 0));
    EXPECT_EQ(get_entries(window, "Contrail > Tag:"), texts{"No Tag"});
    EXPECT_EQ(get_text(window, "Maximum Number:"), "0");
    EXPECT_FALSE(find_control(window, "Maximum Number:", {"QLineEdit"})->isEnabled() || is_enabled(window, "Lifespan: > to"));
    click(window, "Maximum Number:");
    click(window, "Lifespan:");
    type_text(window, "Lifespan:", "2");
    type_text(window, "Lifespan: > to", "3");
    EXPECT_EQ(save_and_read(26), 0);
    EXPECT_EQ(save().substr(80, 4), (std::string{0, 60, 0, 31}));
    click(window, "Lifespan:");
    {
        const file_size_limit full_disk(100);
        EXPECT_FALSE(dialog->save());
    }
    click(window, "Lifespan:");
    EXPECT_EQ(save().substr(80, 4), (std::string{0, 60, 0, 31})); // as the edits still show it
    click(window, "Maximum Number:");
    click(window, "Lifespan:");
    EXPECT_EQ(save_and_read(26), 32767);
    EXPECT_EQ(save().substr(80, 4), std::string(4, 0));
}

TEST_F(dialog_rules, another_kind_of_physics_starts_empty)
{
    const std::string linear = std::string(64, 1).replace(0, 2, 2, 0), unknown = std::string(linear).replace(0, 2, {0, 9});
    EXPECT_FALSE(is_enabled(open("phys"_tag, unknown), "Edit Physics Parameters..."));
    EXPECT_EQ(save(), unknown);

    QWidget *window = open("phys"_tag, linear);
    choose(window, "Type:", "Linear");
    QWheelEvent scrolling_past({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(find_control(window, "Type:"), &scrolling_past);
    EXPECT_EQ(save(), linear);
    choose(window, "Type:", "Cylindrical");
    in_next_dialog([](QWidget *parameters) {
        type_text(parameters, "Angular Acceleration:", "258");
        accept(parameters);
    });
    click(window, "Edit Physics Parameters...");
    EXPECT_EQ(save(), std::string(64, 0).replace(0, 4, {0, 1, 1, 1}).replace(8, 2, {1, 2}));
}

TEST_F(dialog_rules, a_unit_follows_its_monster_to_a_reference_that_fits)
{
    make_tag("mons"_tag, "wolf"_tag, "wolf", get_default("mons"_tag).replace(4, 4, "fur "));
    make_tag("mons"_tag, "fish"_tag, "fish", get_default("mons"_tag).replace(4, 4, "fins"));
    make_reference("grey"_tag, "fur "_tag);
    make_reference("blue"_tag, "fins"_tag);
    QWidget *window = open("unit"_tag, get_default("unit"_tag).replace(0, 8, "wolfgrey"));
    EXPECT_EQ(get_entries(window, "Collection Reference:"), (texts{"No Tag", "grey"}));
    choose(window, "Monster:", "fish");
    EXPECT_EQ(get_entries(window, "Collection Reference:"), (texts{"No Tag", "blue"}));
    EXPECT_EQ(save().substr(0, 8), "fishblue");
    choose(window, "Monster:", "No Tag");
    EXPECT_FALSE(is_enabled(window, "Collection Reference:"));
    EXPECT_EQ(save().substr(0, 8), std::string(8, -1));

    window = open("unit"_tag, get_default("unit"_tag).replace(0, 8, "wolfgrey"));
    make_pictures("fins"_tag);
    set_user_data(collection_group, "fins"_tag, collection_holds_monsters);
    const auto wolf = open_editor("mons"_tag, "wolf"_tag);
    choose(wolf->window, "Collection:", "fins");
    ASSERT_TRUE(wolf->save());
    EXPECT_TRUE(messages.back().ends_with(":\ntest")) << messages.back();
    dialog = open_editor("unit"_tag, "test"_tag);
    EXPECT_EQ(save().substr(0, 8), "wolfblue");
}

TEST_F(dialog_rules, a_monster_keeps_those_sequences_that_its_new_collection_has_too)
{
    const struct {
        tag code;
        std::vector<const char *> sequences;
    } figures[] = {{"man1"_tag, {"idle", "walk", "idle"}}, {"boy1"_tag, {"walk", "play", "idle"}}, {"bird"_tag, {"fly"}}};
    for (const auto &it : figures) {
        collection_contents collection;
        for (const char *name : it.sequences)
            add_collection_sequence(collection, name, {}, {});
        make_collection_tag(it.code, collection);
        set_user_data(collection_group, it.code, collection_holds_monsters);
    }
    constexpr size_t sequences = 8, attack_sequence = 140 + 14;
    QWidget *window = open("mons"_tag,
        get_default("mons"_tag).replace(4, 4, "man1").replace(sequences, 4, {0, 1, 0, 2}).replace(attack_sequence, 2, {0, 0}));
    const auto expect = [&](const std::string &of_monster, int32_t of_attack) {
        EXPECT_EQ(save().substr(sequences, 4), of_monster);
        EXPECT_EQ(save_and_read(attack_sequence), of_attack);
    };
    choose(window, "Collection:", "No Tag");
    choose(window, "Collection:", "bird");
    expect({0, 0, -1, -1}, 0);             // by their numbers, and he is still drawn
    choose(window, "Collection:", "boy1"); // on the way there the wheel passes the bird
    expect({0, 0, 0, 2}, 2);
    in_next_dialog([](QWidget *inner) {
        choose(inner, "Primary:", "idle");
        accept(inner);
    });
    click(window, "Sequences...");
    expect({0, 2, 0, 2}, 2);
    choose(window, "Collection:", "man1"); // his own again
    expect({0, 1, 0, 2}, 0);
    choose(window, "Collection:", "boy1");
    expect({0, 2, 0, 2}, 2);

    const std::string shooting = get_default("mons"_tag).substr(140, 64).replace(4, 4, "bolt").replace(14, 2, {0, 0}),
                      stabbing = std::string(shooting).replace(4, 4, "stab").replace(14, 2, {0, 1});
    window = open("mons"_tag,
        get_default("mons"_tag).replace(4, 4, "man1").replace(136, 2, {0, 2}).replace(140, 128, shooting + stabbing));
    choose(window, "Collection:", "bird");
    static_cast<QListWidget *>(find_control(window, "Attacks", {"QListWidget"}))->setCurrentRow(0);
    click(window, "Delete");
    choose(window, "Collection:", "man1"); // the attack that has moved up finds its sequence too
    EXPECT_EQ(save_and_read(attack_sequence), 1);

    make_tag("obje"_tag, "body"_tag, "body", get_default("obje"_tag));
    const std::string with_lost_pictures =
        get_default("mons"_tag).replace(4, 4, "lost").replace(sequences, 4, {0, 7, 0, 9}).replace(132, 4, "body");
    window = open("mons"_tag, with_lost_pictures);
    for (const char *collection : {"boy1", "No Tag"})
        choose(window, "Collection:", collection);
    answer = false; // the reference stays
    EXPECT_EQ(save().substr(4, 8), with_lost_pictures.substr(4, 8));
}

TEST_F(dialog_rules, a_map_is_offered_the_collections_that_fit)
{
    for (const size_t tiles : {1, 4, 6}) {
        const tag code = "gnd0"_tag + static_cast<tag>(tiles);
        make_collection_tag(code, {.flags = collection_holds_terrain, .bitmaps = std::vector<collection_bitmap>(2 * tiles)});
    }
    collection_contents picture = {.bitmaps = std::vector<collection_bitmap>(8)};
    add_collection_sequence(picture, "first", {}, {});
    make_collection_tag("view"_tag, picture);
    mesh_file map;
    build_new_mesh(map, "test"_tag, no_tag, 2, 2);
    QWidget *window = open("mesh"_tag, to_text(encode_mesh(map)));
    EXPECT_EQ(get_entries(window, "Landscape:"), (texts{"No Tag", "gnd4"}));
    EXPECT_EQ(get_entries(window, "Overhead Map:"), (texts{"No Tag", "view"}));
}

TEST_F(dialog_rules, scenery_loses_its_sequences_with_its_reference)
{
    make_pictures("wood"_tag);
    make_reference("oak "_tag, "wood"_tag);
    make_reference("pine"_tag, "wood"_tag);
    QWidget *window = open("scen"_tag, get_default("scen"_tag).replace(4, 4, "oak ").replace(40, 14, 14, 1));
    EXPECT_EQ(save().substr(40, 14), std::string(14, 1));
    choose(window, "Collection Reference:", "pine");
    EXPECT_EQ(save().substr(40, 14), std::string(12, -1) + "\1\1");
}

TEST_F(dialog_rules, an_animation_gives_up_its_shadows_when_they_no_longer_match_its_frames)
{
    QWidget *window = open("anim"_tag, get_default("anim"_tag).replace(1018, 2, {0, 4}) + "dark");
    EXPECT_EQ(save_and_read(1018), 4);
    in_next_dialog(accept);
    click(window, "Add");
    EXPECT_EQ(save_and_read(1018), 0);
}

TEST_F(dialog_rules, a_reference_shows_its_permutations_and_keeps_them_whole)
{
    make_pictures("wood"_tag);
    QWidget *window = open("core"_tag, get_default("core"_tag).replace(4, 4, {0, 0, 1, 44}));
    EXPECT_EQ(get_text(window, "Bitmap:"), "None");
    EXPECT_EQ(get_text(window, "Tint"), "100.0%");
    EXPECT_EQ(save_and_read(6), 300);
    move_slider(window, "Tint", 0);
    choose(window, "Collection:", "wood"); // which gives it a first permutation
    EXPECT_EQ(get_text(window, "Bitmap:"), "1/1");
    EXPECT_EQ(get_entries(window, "Hue Changes:"), texts{"cloak"});
    const QImage preview = find_control(window, "Preview")->grab().toImage();
    EXPECT_EQ(preview.pixel(preview.width() * 3 / 4, preview.height() / 2), qRgb(255, 0, 0));
    EXPECT_NE(preview.pixel(preview.width() / 4, preview.height() / 2), qRgb(255, 0, 0));
    EXPECT_EQ(save().substr(4, 12), (std::string{0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, color_leaves_hue_unchanged}));

    std::string many = get_default("core"_tag).replace(0, 6, {'w', 'o', 'o', 'd', 0, 99});
    std::iota(&many[8], &many[328], char{0});
    window = open("core"_tag, many);
    EXPECT_FALSE(is_enabled(window, "Add"));
    click(window, "Delete");
    EXPECT_EQ(save_and_read(4), 4);
    EXPECT_EQ(save().substr(8, 256), many.substr(72, 256));
}

TEST_F(dialog_rules, a_hue_is_changed_in_the_selected_permutation_and_seen_at_once)
{
    make_pictures("wood"_tag);
    QWidget *window = open("core"_tag, get_default("core"_tag).replace(0, 8, {'w', 'o', 'o', 'd', 0, 0, 0, 0}));
    const auto get_shown_color = [&] {
        const QImage preview = find_control(window, "Preview")->grab().toImage();
        return preview.pixelColor(preview.width() * 3 / 4, preview.height() / 2);
    };
    click(window, "Add");
    click(window, "Add");
    in_next_dialog([](QWidget *picker) {
        static_cast<QColorDialog *>(picker)->setCurrentColor(Qt::blue);
        click(picker, "Is Unused"); // no longer unused
        accept(picker);
    });
    double_click_row(window, "Hue Changes:", 0);
    EXPECT_GT(get_shown_color().blue(), get_shown_color().red());
    choose(window, "Permutations:", "Permutation #1");
    EXPECT_EQ(get_shown_color(), Qt::red);

    click(window, "Add"); // a copy of the last, not of the selected one
    EXPECT_EQ(save().substr(8 + 2 * 64, 8), (std::string{0, 0, 0, 0, -1, 0, 0, 0}));
}

TEST_F(dialog_rules, colour_buttons_change_their_own_bytes)
{
    const struct {
        tag group;
        const char *button;
        size_t offset;
    } cases[] = {{"medi"_tag, "Reflection Tint Color:", 90}, {"core"_tag, "Tint Color..", 328},
        {"mesh"_tag, "Edit Dark Color...", 92}, {"mesh"_tag, "Edit Light Color...", 100},
        {"mesh"_tag, "Edit Tint Color...", 216}, {"mesh"_tag, "Edit Blood Color...", 244},
        {"mesh"_tag, "Edit Fog Color...", 496}};
    for (const auto &it : cases) {
        QWidget *window = open(it.group, std::string(1024, 0));
        std::string expected = save();
        pick_next_color({255, 1, 128});
        click(window, it.button);
        EXPECT_EQ(save(), expected.replace(it.offset, 6, {-1, 0, 1, 0, -128, 0})) << it.button;
    }
}

TEST_F(dialog_rules, a_press_that_slides_onto_another_row_selects_it)
{
    make_pictures("wood"_tag);
    QWidget *window = open("core"_tag, get_default("core"_tag).replace(0, 6, {'w', 'o', 'o', 'd', 0, 3}));
    window->show();
    auto *list = static_cast<QListWidget *>(find_control(window, "Permutations:"));
    const auto place = [&](int row) { return list->visualItemRect(list->item(row)).center(); };
    QTest::mousePress(list->viewport(), Qt::LeftButton, {}, place(0));
    QMouseEvent slide(QEvent::MouseMove, place(2), list->viewport()->mapToGlobal(place(2)), Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(list->viewport(), &slide);
    QTest::mouseRelease(list->viewport(), Qt::LeftButton, {}, place(2));
    EXPECT_TRUE(list->item(2)->isSelected());
    EXPECT_EQ(get_choice(window, "Permutations:"), "Permutation #3");
    EXPECT_TRUE(is_enabled(window, "Delete"));
}

TEST_F(dialog_rules, a_refused_number_on_another_page_is_brought_into_view)
{
    QWidget *window = open("form"_tag, get_default("form"_tag));
    window->show();
    type_text(window, "Circle Unit Separation:", "wide");
    EXPECT_FALSE(find_control(window, "Circle Unit Separation:")->isVisible());
    EXPECT_FALSE(dialog->save());
    EXPECT_TRUE(find_control(window, "Circle Unit Separation:")->isVisible());
}

TEST_F(dialog_rules, a_font_changes_only_the_kerning_that_was_moved)
{
    std::string font = to_text(encode_font(
        {5, 1, 0, {no_tag, no_tag, no_tag, no_tag}, {{'@', 40, 3, 1, 0, 1, {0, 0, 0}}, {'A', 4, 3, 1, 0, 1, {0, 9, 0}}}}));
    QWidget *window = open("font"_tag, font);
    QTest::keyClick(find_control(window, "Characters"), Qt::Key_Right);
    EXPECT_EQ(get_text(window, "Kerning:"), "40");
    QTest::keyClick(find_control(window, "Characters"), Qt::Key_Right);
    EXPECT_EQ(get_text(window, "Characters"), "Char. 65 (0x41) 'A'");
    move_slider(window, "Kerning:", 99);
    EXPECT_EQ(save(), font.replace(64 + 20 + 3, 1, {6}));

    for (const size_t damaged : {15, 16, 22, 68}) { // count, offset, size, a width
        open("font"_tag, std::string(font).replace(damaged, 1, {100}));
        EXPECT_FALSE(dialog->save());
        EXPECT_EQ(std::exchange(messages, {}), texts{"Error reading tag file!"});
    }
}

TEST_F(dialog_rules, a_text_keeps_every_character_and_every_line)
{
    std::string all_codes(256, 0);
    std::iota(all_codes.begin(), all_codes.end(), char{0});
    all_codes += "\r\nend";
    auto *edit = open("stli"_tag, all_codes)->findChild<QPlainTextEdit *>();
    EXPECT_EQ(save(), all_codes);

    edit->moveCursor(QTextCursor::End);
    QTest::keyClick(edit, Qt::Key_Backspace);
    all_codes[0] = all_codes['\n'] = '\r';
    EXPECT_EQ(save(), all_codes.substr(0, 256) + "\ren");
    edit->clear();
    EXPECT_EQ(save(), "");
}

TEST_F(dialog_rules, characters_that_the_game_lacks_are_replaced_only_with_consent)
{
    const std::string question = "The game lacks these characters: € 😀\nDo you want to store \"?\" in their place?";
    open("text"_tag, "old")->findChild<QPlainTextEdit *>()->setPlainText("ß? €\n😀€");
    answer = false;
    EXPECT_FALSE(dialog->save());
    answer = true;
    EXPECT_EQ(save(), "\xA7? ?\r??");
    EXPECT_EQ(std::exchange(messages, {}), (texts{question, question}));

    make_tag(collection_group, "sand"_tag, "sand", "");
    make_tag("medi"_tag, "lake"_tag, "lake", "");
    type_text(open("mesh"_tag, "sandlake" + std::string(1024, 0)), "Cutscene Movies > Pregame:", "€😀");
    answer = false;
    EXPECT_FALSE(dialog->save());
    EXPECT_EQ(messages, texts{"Pregame:\n" + question});
}
