#include "editor/list_editors.h"
#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"
#include "simulation/effects/lightning.h"
#include "simulation/world/collection_references.h"
#include "tests/editor/editor_test.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QProxyStyle>
#include <QPushButton>
#include <QShortcut>
#include <QtTest/qtestkeyboard.h>
#include <random>

using namespace vask;
using namespace vask::editor;
using texts = std::vector<std::string>;

TEST(conversions, store_what_is_typed_or_refuse_it)
{
    const struct {
        conversion kind;
        const char *typed;
        std::optional<int64_t> stored;
        const char *shown;
    } cases[] = {
        {as_seconds, "1.5", 45, "1.500"},
        {as_seconds, "0.05", 2, "0.067"},
        {as_seconds, " -0.05 ", -2, "-0.067"},
        {as_fixed(3), "0.99999", 65535, "1.000"},
        {as_fixed(5), "-0.99999", -65535, "-0.99998"},
        {as_fixed(3), "-0.0001", -6, "0.000"},
        {as_fraction, "1.2", 65535, "1.000"},
        {as_fraction, "-0.1", 0, "0.000"},
        {as_fraction, "+.5", 32768, "0.500"},
        {as_byte_fraction, "1e300", 255, "1.000"},
        {as_angle, "90", 16384, "90"},
        {as_angle, "360", 0, "0"},
        {as_angle, "-90", 49152, "270"},
        {as_arc, "360", 65535, "360"},
        {as_arc, "361"},
        {as_angular_rate, "180", 1092, "180"},
        {as_angular_rate, "359", 2178, "359"},
        {as_angular_rate, "400", 2427, "400"},
        {as_angular_rate, "10800", 65535, "10800"},
        {as_angular_rate, "10801"},
        {as_angular_rate, "-90"},
        {as_char, "200"},
        {as_world_distance, "-64", -32768, "-64.000"},
        {as_world_distance, "64"},
        {as_short, "32768"},
        {as_short, "1.5"},
        {as_seconds, "1,5"},
        {as_seconds, ""},
        {as_fraction, "nan"},
        {as_fraction, "inf"},
    };
    for (const auto &it : cases) {
        EXPECT_EQ(read_number(it.kind, it.typed), it.stored) << it.typed;
        if (it.stored) {
            EXPECT_EQ(show_number(it.kind, *it.stored), it.shown);
        }
    }
    EXPECT_EQ(get_range_delta(as_world_distance, 1024, 1024), 0);
    EXPECT_EQ(get_range_delta(as_world_distance, 512, 1024), 513);
    EXPECT_EQ(get_range_end(as_world_distance, 512, 513), 1024);
    EXPECT_EQ(get_range_delta(as_fraction, 0, 65535), 65535);
    EXPECT_EQ(get_range_delta(as_world_distance, -30000, 30000), std::nullopt);
    EXPECT_EQ(get_range_delta(as_short, 5, 4), std::nullopt);
}

struct lightning_dialog : editor_test {
    static constexpr tag group = "ligh"_tag, code = "bolt"_tag;
    std::string original = std::string(80, 0); // with bytes behind the record

    lightning_dialog()
    {
        collection_contents collection;
        add_collection_sequence(collection, "spark", {}, {});
        add_collection_sequence(collection,
            "gl\x9A"
            "w",
            {}, {});
        make_collection_tag("fire"_tag, collection);
        collection_reference_definition reference = {.collection_tag = "fire"_tag};
        make_definition_tag(collection_reference_definitions, "blue"_tag, reference);
        make_definition_tag(collection_reference_definitions, "Red "_tag, reference);

        std::ranges::generate(original, std::mt19937(7));
        original.replace(4, 4, "blue");
        original.replace(20, 2, {0, 1});
        original.replace(30, 4, {0, 5, 0, 1});
        make_tag(group, code, "Bolt", original);
    }
    std::string read() const { return read_tag(find_tag(group, code)); }
};

TEST_F(lightning_dialog, changes_only_the_bytes_of_what_was_edited)
{
    const auto dialog = open_editor(group, code);
    EXPECT_EQ(get_title(dialog->window), "Bolt (bolt)");
    in_next_dialog([](QWidget *damage) { click(damage, IDOK); });
    click(dialog->window, "Edit Damage...");
    ASSERT_TRUE(dialog->save());
    EXPECT_EQ(read(), original);
    EXPECT_EQ(get_tag_user_data(find_tag(group, code)), 0xFFFFFFFF);

    type_text(dialog->window, "Velocity:", "1.5");
    type_text(dialog->window, "Fork Segments:", "2");
    click(dialog->window, "Moves Objects");
    in_next_dialog([](QWidget *damage) { type_text(damage, "Rate of Expansion:", "3"); });
    click(dialog->window, "Edit Damage...");
    in_next_dialog([](QWidget *damage) {
        type_text(damage, "Damage to Velocity:", "2");
        click(damage, IDOK);
    });
    click(dialog->window, "Edit Damage...");
    ASSERT_TRUE(dialog->save());
    original[3] ^= 4;
    EXPECT_EQ(read(), original.replace(26, 2, {3, 0}).replace(30, 4, {0, 2, 0, 4}).replace(54, 2, {2, 0}));
    EXPECT_EQ(messages, texts{});
}

TEST_F(lightning_dialog, sequences_follow_the_reference)
{
    const auto dialog = open_editor(group, code);
    EXPECT_EQ(get_entries(dialog->window, "Collection Reference:"), (texts{"No Tag", "Red", "blue"}));
    EXPECT_EQ(get_entries(dialog->window, "Fork:"), (texts{"No Sequence", "spark", "glöw"}));
    EXPECT_EQ(get_choice(dialog->window, "Fork:"), "glöw");
    EXPECT_EQ(read_core_sequence_names("Red "_tag), (texts{"spark", "glöw"}));
    choose(dialog->window, "Collection Reference:", "No Tag");
    EXPECT_FALSE(is_enabled(dialog->window, "Fork:"));
    ASSERT_TRUE(dialog->save());
    EXPECT_EQ(read(), original.replace(4, 4, 4, -1).replace(20, 6, 6, -1));
}

TEST_F(lightning_dialog, a_reference_to_a_missing_tag_is_cleared_only_with_consent)
{
    delete_local_tag(find_tag("core"_tag, "blue"_tag));
    const auto dialog = open_editor(group, code);
    EXPECT_EQ(get_choice(dialog->window, "Collection Reference:"), "No Tag");
    answer = false;
    ASSERT_TRUE(dialog->save());
    EXPECT_EQ(read(), original);
    answer = true;
    ASSERT_TRUE(dialog->save());
    EXPECT_EQ(read(), original.replace(4, 4, 4, -1));
}

TEST_F(lightning_dialog, a_refused_number_or_a_failed_write_loses_nothing)
{
    const auto dialog = open_editor(group, code);
    type_text(dialog->window, "Shock Duration:", "2");
    type_text(dialog->window, "Velocity:", "64");
    EXPECT_FALSE(dialog->save());
    type_text(dialog->window, "Velocity:", "1");
    {
        const file_size_limit full_disk(100);
        EXPECT_FALSE(dialog->save());
    }
    EXPECT_EQ(messages, (texts{"Velocity:\nPlease enter a number between -64.000 and 63.998.", "Error writing tag file!"}));
    EXPECT_EQ(read(), original);
    ASSERT_TRUE(dialog->save());
    EXPECT_EQ(read(), original.replace(8, 4, {0, 0, 0, 60}).replace(26, 2, {2, 0}));
}

TEST_F(lightning_dialog, warns_of_other_versions_and_refuses_short_tags)
{
    make_tag(group, code, "Bolt", original, 3);
    const auto dialog = open_editor(group, code);
    EXPECT_EQ(get_tag_version(find_tag(group, code)), 3);
    ASSERT_TRUE(dialog->save());
    EXPECT_EQ(get_tag_version(find_tag(group, code)), 1);

    make_tag(group, code, "Bolt", "short");
    EXPECT_FALSE(open_editor(group, code)->save());
    EXPECT_EQ(read(), "short");
    EXPECT_EQ(messages,
        (texts{"Warning: expected version 1, got version 3", "Updating the version number to 1", "Error reading tag file!"}));
}

namespace {

struct shot {
    tag projectile;
    int16_t sequence, count;
};
struct quiver {
    int16_t count;
    shot shots[3];
};

struct CShotDlg : item_dialog<shot> {
    using item_dialog::item_dialog;
    form describe(shot &it) override { return {DDX_Short("Count:", it.count)}; }
};

struct CQuiverDlg : item_dialog<quiver> {
    using item_dialog::item_dialog;
    tag GetCollectionTag() override { return "fire"_tag; }
    form describe(quiver &it) override
    {
        return {DDX_ListEditor<CShotDlg>(it.shots, it.count, &shot::projectile, "core"_tag, "Shot #", {no_tag, NONE, 9}),
            sequence_list<CShotDlg>("Sequences:", it.shots, &shot::sequence)};
    }
};

} // namespace

TEST_F(lightning_dialog, lists_add_duplicate_and_delete_within_their_capacity)
{
    quiver edited = {200, {{"blue"_tag, 0, 1}, {"gone"_tag, 7, 2}, {no_tag, NONE, 3}}};
    const auto owner = open_editor(group, code);
    CQuiverDlg dialog(*owner, "Quiver", edited);
    dialog.create_window();
    QWidget *window = dialog.window;
    EXPECT_EQ(get_entries(window, ""), (texts{"blue", "<unknown>", "Shot #3"}));
    EXPECT_EQ(get_entries(window, "Sequences:"), (texts{"spark", "#7", "Sequence #3"}));
    EXPECT_FALSE(is_enabled(window, "Add") || is_enabled(window, "Delete"));

    choose(window, "", "blue");
    click(window, "Delete");
    in_next_dialog([](QWidget *added) { EXPECT_EQ(get_text(added, "Count:"), "9"); });
    click(window, "Add");
    EXPECT_EQ(get_entries(window, ""), (texts{"<unknown>", "Shot #2"}));
    in_next_dialog([](QWidget *copy) {
        type_text(copy, "Count:", "5");
        click(copy, IDOK);
    });
    click(window, "Duplicate");
    ASSERT_TRUE(dialog.save());
    EXPECT_EQ(edited.count, 3);
    EXPECT_EQ(edited.shots[1].count, 3);
    EXPECT_EQ(edited.shots[2].count, 5);
    EXPECT_EQ(edited.shots[2].projectile, "gone"_tag);
}

namespace {

// Those of KDE and GNOME keep more room free in an edit than Qt's own, and KDE's gives OK a key.
struct desktop_style : QProxyStyle {
    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override
    {
        return metric == PM_DefaultFrameWidth ? 16 : QProxyStyle::pixelMetric(metric, option, widget);
    }
    void polish(QWidget *widget) override
    {
        QProxyStyle::polish(widget);
        if (auto *buttons = qobject_cast<QDialogButtonBox *>(widget)) {
            QPushButton *ok = buttons->button(QDialogButtonBox::Ok);
            QObject::connect(new QShortcut(Qt::CTRL | Qt::Key_Return, ok), &QShortcut::activated, ok, &QPushButton::click);
        }
    }
};

} // namespace

TEST_F(lightning_dialog, works_in_the_desktops_own_style)
{
    QApplication::setStyle(new desktop_style);
    const auto dialog = open_editor(group, code);
    dialog->window->show();
    dialog->window->activateWindow();
    type_text(dialog->window, "Velocity:", "-12.000000");
    auto *edit = static_cast<QLineEdit *>(find_control(dialog->window, "Velocity:", {"QLineEdit"}));
    QApplication::processEvents();
    EXPECT_EQ(edit->cursorPositionAt({}), 0) << "the front of the number is hidden";
    QTest::keyClick(edit, Qt::Key_Return, Qt::ControlModifier);
    EXPECT_FALSE(is_open(dialog->window));
    QApplication::setStyle("fusion");
}
