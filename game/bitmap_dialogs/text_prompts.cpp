#include "bitmap_dialogs/text_prompts.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/text_fields.h"
#include "cseries/resource_strings.h"
#include "cseries/text.h"
#include "platform/message_box.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_formats.h"

#include <algorithm>

namespace vask {

namespace {

enum prompt_item : uint16_t { accept_item = 1, cancel_item, name_item, tags_item, title_item };
enum choice_item : uint16_t { choice_title_item = 3, choice_tags_item };
constexpr uint16_t question_item = 3;

struct question_texts {
    int16_t saved_game, film;
};
constexpr question_texts replace_question = {string_replace_saved_game, string_replace_film};
constexpr question_texts delete_question = {string_delete_saved_game, string_delete_film};

dialog *open_prompt(tag layout, tag background)
{
    dialog *prompt = new_question_dialog(layout, accept_item, cancel_item);
    if (background != no_tag)
        set_dialog_background(prompt, background, 0);
    return prompt;
}

bool run_prompt(dialog *prompt)
{
    uint16_t item;
    do
        item = wait_for_dialog_item(prompt);
    while (item != accept_item && item != cancel_item);
    return item == accept_item;
}

bool ask(tag layout, const question_texts &question, tag group, const char *name)
{
    dialog *prompt = open_prompt(layout, "innb"_tag);
    const char *text =
        find_resource_string(first_resource_string_list, group == saved_game_group ? question.saved_game : question.film);
    static_text_set_text(prompt, question_item, fill_text(text, {name}).c_str());
    const bool is_agreed = run_prompt(prompt);
    dispose_dialog(prompt);
    return is_agreed;
}

// In a question's layout, with one answer or two.
bool show_text(const char *text, const char *answer, const char *other_answer)
{
    dialog *prompt = open_prompt("suyw"_tag, "innb"_tag);
    bool is_agreed = false;
    if (find_dialog_item(prompt, accept_item)) {
        static_text_set_text(prompt, question_item, text);
        button_set_text(prompt, accept_item, answer);
        if (other_answer) {
            button_set_text(prompt, cancel_item, other_answer);
        } else {
            set_dialog_item_visible(prompt, cancel_item, false);
            set_dialog_cancel_item(prompt, accept_item);
        }
        is_agreed = run_prompt(prompt);
    } else {
        platform::show_message_box("", text);
    }
    dispose_dialog(prompt);
    return is_agreed;
}

// Tags are stored under cleaned names: two that differ before may be the same then.
std::string get_stored_name(const char *name)
{
    char cleaned[32];
    copy_text(cleaned, name);
    clean_tag_name(cleaned);
    return cleaned;
}

std::vector<tag_identifier> find_tags_with_name(tag group, const char *name, tag_identifier except)
{
    tag_info criteria;
    criteria.group = group;
    std::vector<tag_identifier> found = search_tags(criteria);
    const std::string stored_name = get_stored_name(name);
    std::erase_if(found, [&](tag_identifier it) {
        return get_tag_subgroup(it) == get_tag_subgroup(except) ||
            compare_strings_ignoring_case(get_tag_name(it), stored_name.c_str());
    });
    return found;
}

bool confirm_replacement_except(tag group, const char *name, tag_identifier except)
{
    return find_tags_with_name(group, name, except).empty() || ask("suyw"_tag, replace_question, group, name);
}

// The name that was agreed on; empty: cancelled.
std::string ask_for_name(const char *title, tag group, const char *default_name, const char *button, tag_identifier renamed)
{
    dialog *prompt = open_prompt("stpt"_tag, "insh"_tag);
    static_text_set_text(prompt, title_item, title);
    edit_control_set_text(prompt, name_item, default_name);
    if (button)
        button_set_text(prompt, accept_item, button);
    tag_list_fill(prompt, tags_item, group, nullptr, nullptr, true);
    list_control_deselect_all(prompt, tags_item); // a click on any of them is a choice
    list_control_set_double_click_item(prompt, tags_item, accept_item);
    set_dialog_focus(prompt, name_item);

    std::string name;
    for (uint16_t item; (item = wait_for_dialog_item(prompt)) != cancel_item;) {
        if (item == tags_item) // to replace it
            edit_control_set_text(prompt, name_item, get_tag_name(tag_list_get_selected_tag(prompt, tags_item)));
        if (item != accept_item)
            continue;
        char typed[32];
        edit_control_get_text(prompt, name_item, typed, sizeof(typed));
        name = get_stored_name(typed);
        if (!name.empty() && confirm_replacement_except(group, name.c_str(), renamed))
            break;
        name.clear();
        invalidate_all_dialogs();
    }
    dispose_dialog(prompt);
    return name;
}

} // namespace

void rename_tag_prompt(tag_identifier &identifier, const char *title, tag group)
{
    const std::string name = ask_for_name(title, group, get_tag_name(identifier), "Rename", identifier);
    if (name.empty())
        return;
    for (tag_identifier replaced : find_tags_with_name(group, name.c_str(), identifier))
        delete_local_tag(replaced);
    set_tag_name(identifier, name.c_str());
}

std::string ask_for_tag_name(const char *title, tag group, const char *default_name)
{
    return ask_for_name(title, group, default_name, nullptr, no_tag_identifier);
}

tag_identifier save_tag_as_prompt(const char *title, tag group, const char *default_name, int16_t version)
{
    const std::string name = ask_for_tag_name(title, group, default_name);
    return name.empty() ? no_tag_identifier : create_local_tag(group, name.c_str(), version);
}

tag_identifier choose_tag_prompt(const char *title, tag group, tag_filter_procedure filter, void *argument)
{
    dialog *prompt = open_prompt("stgt"_tag, no_tag);
    static_text_set_text(prompt, choice_title_item, title);
    tag_list_fill(prompt, choice_tags_item, group, filter, argument, true);
    list_control_set_double_click_item(prompt, choice_tags_item, accept_item);
    const tag_identifier chosen = run_prompt(prompt) ? tag_list_get_selected_tag(prompt, choice_tags_item) : no_tag_identifier;
    dispose_dialog(prompt);
    return chosen;
}

bool confirm_tag_replacement(tag group, const char *name) { return confirm_replacement_except(group, name, no_tag_identifier); }

bool confirm_tag_deletion(tag_identifier identifier, tag group)
{
    return ask("su01"_tag, delete_question, group, get_tag_name(identifier));
}

void show_notice(const char *text) { show_text(text, "OK", nullptr); }
bool offer_another_try(const char *text, const char *other_way) { return show_text(text, "Try Again", other_way); }

} // namespace vask
