#include "screens/keyboard_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/text_prompts.h"
#include "cseries/bit_vectors.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "screens/preferences_dialog.h"

#include <optional>
#include <string>
#include <vector>

namespace vask {

namespace {

enum keyboard_item : uint16_t {
    accept_item = 1,
    cancel_item,
    conflict_item,
    sets_item = 5,
    defaults_item,
    turn_in_corners_item,
    orbit_in_corners_item,
    invert_item,
    edge_scrolling_item,
    first_row_item,
    second_column_item,
    right_button_deselects_item,
    first_made_item, // an action's name and its key field, in turns
};
constexpr uint16_t keyboard_pane_item = 17; // of the preferences dialog

struct {
    uint16_t item;
    uint32_t flag;
} constexpr mouse_checkboxes[] = {
    {turn_in_corners_item, mouse_turns_in_top_corners},
    {orbit_in_corners_item, mouse_orbits_in_bottom_corners},
    {invert_item, mouse_edges_are_inverted},
    {edge_scrolling_item, mouse_scrolls_at_edges},
};

constexpr int16_t row_spacing = 19, row_height = 17, key_width = 115;
constexpr uint32_t name_text_flags = text_has_shadow | text_is_right_aligned;

struct keyboard_dialog {
    dialog *owner;
    input_definition sets[number_of_key_sets];
    mouse_controls controls[number_of_key_sets];
    std::vector<int> listed; // bindings
    int16_t shown_set;
    int16_t action_names;

    void add_rows();
    void show_set();
    void read_set();
    std::optional<std::string> find_conflict() const; // a key that can't do what is asked of it
    bool show_conflict();                             // true: there is one
    void offer_edge_options();
    void choose_set();
    void restore_defaults();

    const key_binding &get_binding(size_t row) const { return sets[shown_set].bindings[listed[row]]; }
    const char *get_action_name(size_t row) const { return get_string_from_list(action_names, get_binding(row).action); }
    static uint16_t get_name_item(size_t row) { return static_cast<uint16_t>(first_made_item + 2 * row); }
    static uint16_t get_key_item(size_t row) { return static_cast<uint16_t>(get_name_item(row) + 1); }
};

void keyboard_dialog::add_rows()
{
    for (int i = 0; i < number_of_key_bindings; ++i) {
        const key_binding &binding = sets[get_current_key_set_index()].bindings[i];
        if (binding.device == keyboard_device && binding.options & binding_is_listed)
            listed.push_back(i);
    }
    int16_t name_width = 0;
    for (size_t row = 0; row < listed.size(); ++row) {
        const int16_t width = get_text_width(get_interface_font(system_font), plain_text, get_action_name(row));
        name_width = width > name_width ? static_cast<int16_t>(width + 5) : name_width;
    }
    const rectangle first = get_dialog_item_bounds(owner, first_row_item),
                    second = get_dialog_item_bounds(owner, second_column_item);
    set_dialog_item_visible(owner, first_row_item, false);
    set_dialog_item_visible(owner, second_column_item, false);
    const size_t rows_in_column = (listed.size() + 1) / 2;
    for (size_t row = 0; row < listed.size(); ++row) {
        const int16_t left = row < rows_in_column ? first.left : second.left;
        const int16_t top = static_cast<int16_t>(first.top + row_spacing * static_cast<int16_t>(row % rows_in_column));
        rectangle name = {2, 0, row_height + 2, name_width},
                  key = {0, static_cast<int16_t>(name_width + 3), row_height, static_cast<int16_t>(name_width + 3 + key_width)};
        add_dialog_control(owner, "stat"_tag, get_name_item(row), offset_rect(name, left, top), get_action_name(row));
        add_dialog_control(owner, "keyb"_tag, get_key_item(row), offset_rect(key, left, top), "");
        static_text_set_style(owner, get_name_item(row), NONE, plain_text, nullptr, name_text_flags);
    }
}

void keyboard_dialog::offer_edge_options()
{
    const bool scrolls = controls[shown_set].flags & mouse_scrolls_at_edges;
    for (const auto &box : mouse_checkboxes)
        if (box.item != edge_scrolling_item)
            set_dialog_item_enabled(owner, box.item, scrolls);
}

void keyboard_dialog::show_set()
{
    for (size_t row = 0; row < listed.size(); ++row)
        key_field_set_key(owner, get_key_item(row), static_cast<int16_t>(get_binding(row).code));
    for (const auto &box : mouse_checkboxes)
        checkbox_set_state(owner, box.item, controls[shown_set].flags & box.flag);
    checkbox_set_state(owner, right_button_deselects_item, sets[shown_set].options & input_right_button_deselects);
    offer_edge_options();
}

void keyboard_dialog::read_set()
{
    input_definition &set = sets[shown_set];
    for (size_t row = 0; row < listed.size(); ++row)
        set.bindings[listed[row]].code = static_cast<uint16_t>(key_field_get_key(owner, get_key_item(row)));
    mouse_controls &mouse = controls[shown_set];
    for (const auto &box : mouse_checkboxes)
        set_flags(mouse.flags, box.flag, checkbox_get_state(owner, box.item));
    if (find_dialog_item(owner, right_button_deselects_item))
        set_flags(set.options, input_right_button_deselects, checkbox_get_state(owner, right_button_deselects_item));
    renew_mouse_control_values(mouse);
}

std::optional<std::string> keyboard_dialog::find_conflict() const
{
    const int16_t texts = load_string_list("inps"_tag);
    for (size_t row = 0; row < listed.size(); ++row) {
        const auto key = static_cast<int16_t>(get_binding(row).code);
        if (key_is_fixed(key))
            return fill_text(get_string_from_list(texts, 1), {get_key_name(key)});
        for (size_t other = listed.size(); other-- > 0;)
            if (other != row && get_binding(other).code == get_binding(row).code)
                return fill_text(
                    get_string_from_list(texts, 0), {get_key_name(key), get_action_name(row), get_action_name(other)});
    }
    return std::nullopt;
}

bool keyboard_dialog::show_conflict()
{
    const std::optional<std::string> conflict = find_conflict();
    static_text_set_text(owner, conflict_item, conflict.value_or("").c_str());
    set_dialog_item_enabled(owner, accept_item, !conflict);
    return conflict.has_value();
}

void keyboard_dialog::choose_set()
{
    const int32_t chosen = string_list_get_selected_value(owner, sets_item);
    if (chosen < 0 || chosen >= number_of_key_sets || chosen == shown_set)
        return;
    if (show_conflict()) {
        string_list_select_value(owner, sets_item, shown_set);
        return;
    }
    shown_set = static_cast<int16_t>(chosen);
    show_set();
    show_conflict();
    set_dialog_focus(owner, get_key_item(0));
}

void keyboard_dialog::restore_defaults()
{
    set_default_key_set(sets[shown_set], controls[shown_set], shown_set);
    show_set();
    show_conflict();
}

} // namespace

bool run_keyboard_preferences_dialog()
{
    keyboard_dialog keys{};
    load_key_sets(keys.sets, keys.controls);
    keys.shown_set = get_current_key_set_index();
    keys.action_names = load_string_list("inan"_tag);
    dialog *owner = keys.owner = new_dialog("kepd"_tag, nullptr, nullptr, no_idle_period, dialog_is_centered);
    if (!find_dialog_item(owner, accept_item)) {
        dispose_dialog(owner);
        return false;
    }
    set_dialog_background(owner, "incp"_tag, 0);
    set_dialog_cancel_item(owner, cancel_item); // but no default item: Enter can be an action's key
    keys.add_rows();
    string_list_set_sorted(owner, sets_item, false);
    for (int16_t i = 0; i < number_of_key_sets; ++i)
        string_list_add_string(owner, sets_item, keys.sets[i].name, i, true);
    string_list_select_value(owner, sets_item, keys.shown_set);
    list_control_set_flags(owner, sets_item, list_keeps_selection, true);
    list_control_set_flags(owner, sets_item, list_has_dark_background, false);
    keys.show_set();
    keys.show_conflict();
    set_dialog_focus(owner, keys.get_key_item(0));

    uint16_t item = no_item;
    while (item != accept_item && item != cancel_item) {
        item = run_modal_dialog();
        keys.read_set();
        const bool has_conflict = keys.show_conflict();
        if (item == sets_item)
            keys.choose_set();
        else if (item == defaults_item)
            keys.restore_defaults();
        else if (item == edge_scrolling_item)
            keys.offer_edge_options();
        else if (item == accept_item && has_conflict)
            item = no_item;
    }
    dispose_dialog(owner);
    if (item != accept_item)
        return false;
    if (save_key_sets(keys.sets, keys.controls, keys.shown_set))
        select_key_set(keys.shown_set);
    else
        show_notice("Your keys couldn't be saved, and stay as they were. Is the disk full?");
    return true;
}

bool input_preferences_pane(dialog *, int16_t message, int16_t item)
{
    if (message == pane_item_hit && item == keyboard_pane_item)
        run_keyboard_preferences_dialog();
    return true;
}

} // namespace vask
