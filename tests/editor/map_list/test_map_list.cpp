#include "editor/map_list_handler.h"
#include "tests/support/dialog_test.h"

using namespace vask;
using namespace vask::editor;

TEST_F(dialog_test, the_editors_map_list_sorts_by_number_and_tells_the_chosen_map)
{
    constexpr uint32_t kind = 2;
    for (const tag map : {"10 a"_tag, "2 aa"_tag, "9 aa"_tag})
        make_record_tag("mesh"_tag, map, mesh_header{.flags = map_is_complete | kind}, mesh_header_codes, mesh_version);
    ASSERT_TRUE(register_dialog_control_type("edml"_tag, map_list_handler));
    dialog *owner = open({{"edml"_tag, 1, {0, 0, 100, 100}}});
    list_control_set_row_height(owner, 1, 10);
    EXPECT_EQ(get_selected_map_tag(owner, 1), no_tag);

    fill_map_list(owner, 1, kind, "9 aa"_tag);
    EXPECT_EQ(list_control_get_selection(owner, 1), 1);
    owned_bitmap picture = new_bitmap(200, 200, 0, pixel_format_565);
    EXPECT_TRUE(draw_dialogs(picture));
    click(50, 28);
    EXPECT_EQ(get_selected_map_tag(owner, 1), "10 a"_tag);
    EXPECT_STREQ(get_selected_map_name(owner, 1), "10 a");
    EXPECT_EQ(get_selected_map_flags(owner, 1), map_is_complete | kind);
    dispose_dialog(owner);
}
