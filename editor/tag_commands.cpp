#include "editor/tag_commands.h"

#include "cseries/text.h"
#include "editor/character_table.h"
#include "editor/dialog_items.h"
#include "editor/font_import.h"
#include "editor/prompts.h"
#include "editor/puzzle/puzzle.h"
#include "editor/small_dialog.h"
#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"
#include "platform/files.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

namespace vask::editor {

namespace {

QLineEdit *new_name_edit(const std::string &name)
{
    auto *edit = new QLineEdit(game_text_to_qt(name));
    edit->setMaxLength(maximum_tag_name_length);
    edit->selectAll();
    return edit;
}

// The name is as it was typed. The tag is one that may have it already.
bool check_name_is_usable(tag group, const std::string &typed, tag_identifier identifier = no_tag_identifier)
{
    const std::string stored = get_stored_name(get_game_text(typed));
    if (stored.empty()) {
        show_error("Please enter a name for the tag.");
        return false;
    }
    if (!confirm_characters("", typed, '_'))
        return false;
    const tag_identifier copy = find_renamed_copy(group, stored.c_str());
    if (copy == no_tag_identifier || copy == identifier)
        return true;
    show_error("The name \"" + get_shown_text(stored) + "\" belongs to the installed tag that \"" + get_shown_tag_name(copy) +
        "\" replaces.");
    return false;
}

class CNewTagTypeDlg : public small_dialog {
public:
    explicit CNewTagTypeDlg(tag preselected) : small_dialog("New Tag")
    {
        add_area("Kind of tag:", list);
        get_ok_button().setText("Create...");
        get_ok_button().setEnabled(false);
        connect(list, &QListWidget::itemSelectionChanged, this, [this] {
            const QListWidgetItem *selected = list->selectedItems().value(0);
            get_ok_button().setText(selected ? "Create " + selected->text() + "..." : "Create...");
            get_ok_button().setEnabled(selected);
        });
        on_row_opened(list, [this](int) { accept(); });
        list->setSortingEnabled(true);
        for (const tag group : get_tag_group_tags()) {
            if (!tag_group_has_editor(group))
                continue;
            auto *item = new QListWidgetItem(get_tag_group_name(group));
            item->setData(Qt::UserRole, group);
            list->addItem(item);
            if (group == preselected)
                list->setCurrentItem(item);
        }
    }
    ~CNewTagTypeDlg() override { list->disconnect(this); }

    tag get_group() const { return list->selectedItems().value(0)->data(Qt::UserRole).toUInt(); }

private:
    QListWidget *list = new_short_list(20);
};

class CNewTagNameDlg : public small_dialog {
public:
    CNewTagNameDlg(tag its_group, const std::string &title, const std::string &name)
        : small_dialog(title), group(its_group), edit(new_name_edit(name))
    {
        QListWidget *list = new_short_list(12);
        list->setSelectionMode(QAbstractItemView::NoSelection);
        list->setFocusPolicy(Qt::NoFocus);
        for (const tag_identifier identifier : list_tags_by_name(group))
            list->addItem(game_text_to_qt(get_tag_name(identifier)));
        add_line("&Name:", edit);
        add_area(QString("Existing %1:").arg(get_tag_group_name(group)), list);
        get_ok_button().setText("Save");
    }

    std::string get_name() const { return to_game_text(edit->text()); }

private:
    bool finish() override { return confirm_tag_name(group, edit->text().toStdString()); }

    const tag group;
    QLineEdit *edit;
};

class CTagInfoDlg : public small_dialog {
public:
    explicit CTagInfoDlg(tag_identifier shown)
        : small_dialog("Tag Info"), identifier(shown), name(new_name_edit(get_tag_name(shown)))
    {
        const tag group = get_tag_group(identifier);
        const auto show_code = [](tag code) { return "(" + to_qt(get_shown_code(code)) + ")"; };
        destination->addItems({"Small Install", "Medium Install", "Large Install", "Small Interface", "Large Interface"});
        destination->setCurrentIndex(get_tag_destination(identifier));
        add_line("&Name:", name);
        add_line("Group:", new_label(get_tag_group_name(group) + (" " + show_code(group))));
        add_line("Subgroup:", new_label(show_code(get_tag_subgroup(identifier))));
        add_line("Size:", new_label(QString("%1 bytes").arg(get_tag_size(identifier))));
        add_line("Version:", new_label(QString::number(get_tag_version(identifier))));
        add_line("&Destination:", destination);
    }

private:
    bool finish() override
    {
        const std::string stored = get_stored_name(to_game_text(name->text()));
        if (!check_name_is_usable(get_tag_group(identifier), name->text().toStdString(), identifier))
            return false;
        const bool is_renamed = compare_strings_ignoring_case(stored.c_str(), get_tag_name(identifier)) != 0;
        if (is_renamed && tag_name_is_taken(get_tag_group(identifier), stored)) {
            show_error("There is already a tag named \"" + get_shown_text(stored) + "\".");
            return false;
        }
        // What stays as it was writes nothing: an installed tag would get a local copy.
        const int16_t chosen = static_cast<int16_t>(destination->currentIndex());
        const bool keeps_name = stored == get_stored_name(get_tag_name(identifier)),
                   keeps_destination = chosen < 0 || chosen == get_tag_destination(identifier);
        const bool is_written = (keeps_name || set_tag_name(identifier, stored.c_str())) &&
            (keeps_destination || set_tag_destination(identifier, chosen));
        flush_tag_files();
        if (!is_written)
            show_error("Error writing tag file!");
        return is_written;
    }

    tag_identifier identifier;
    QLineEdit *name;
    QComboBox *destination = new QComboBox;
};

} // namespace

tag choose_new_tag_group(tag preselected)
{
    CNewTagTypeDlg dialog(preselected);
    return dialog.exec() == IDOK ? dialog.get_group() : no_tag;
}

tag_identifier run_new_tag(tag group)
{
    if (group == "font"_tag)
        return import_font_as_tag();
    const std::string name = ask_for_tag_name(group, "New Tag", "new tag");
    if (name.empty())
        return no_tag_identifier;
    if (group == "mons"_tag && compare_strings_ignoring_case(name.c_str(), "zovivi") == 0) {
        if (save_tag_or_tell(group, name, get_tag_group_version(group), 0, {}) != no_tag_identifier)
            launch_puzzle_game(get_front_window());
        return no_tag_identifier;
    }
    const std::vector<uint8_t> data = get_tag_group_default(group);
    return save_tag_or_tell(group, name, get_tag_group_version(group), compute_user_data(group, data), data);
}

tag_identifier run_duplicate(tag_identifier source)
{
    const tag group = get_tag_group(source);
    std::vector<uint8_t> data;
    if (!read_whole_tag(source, data)) {
        show_error("Error reading tag file!");
        return no_tag_identifier;
    }
    const std::string name =
        ask_for_tag_name(group, "Please enter the new file name:", get_tag_name(source) + std::string(" copy"));
    if (name.empty())
        return no_tag_identifier;
    return save_tag_or_tell(group, name, get_tag_version(source), get_tag_user_data(source), data);
}

bool run_delete(tag_identifier identifier)
{
    const std::string name = get_shown_tag_name(identifier);
    if (!ask_yes_or_no("Are you sure you want to delete '" + name + "'?", "Deleting"))
        return false;
    if (!delete_local_tag(identifier))
        show_error("The tag '" + name + "' could not be deleted.");
    return true;
}

void run_tag_info(tag_identifier identifier) { CTagInfoDlg(identifier).exec(); }

void dump_text(tag group)
{
    std::string text;
    for (const tag_identifier identifier : list_all_tags_of_group(group))
        text += get_shown_tag_name(identifier) + '\t' + get_shown_text(tag_to_string(get_tag_subgroup(identifier))) + "\r\r\n";
    const std::string name = get_tag_group_name(group);
    if (platform::write_whole_file((name + ".txt").c_str(), text.data(), text.size()) == platform::file_ok)
        show_message("Text successfully dumped!", name);
    else
        show_error("An error occurred while dumping text");
}

std::string ask_for_tag_name(tag group, const std::string &title, const std::string &proposed)
{
    CNewTagNameDlg dialog(group, title, proposed);
    return dialog.exec() == IDOK ? dialog.get_name() : "";
}

bool confirm_tag_name(tag group, const std::string &typed)
{
    if (!check_name_is_usable(group, typed))
        return false;
    const std::string stored = get_stored_name(get_game_text(typed));
    return !tag_name_is_taken(group, stored) ||
        ask_yes_or_no("Replace existing \"" + get_shown_text(stored) + "\"?", "Tag exists", prompt_icon::error);
}

tag_identifier save_tag_or_tell(
    tag group, const std::string &name, int16_t version, uint32_t user_data, std::span<const uint8_t> data)
{
    const tag_identifier saved = save_tag(group, name, version, user_data, data);
    if (saved == no_tag_identifier)
        show_error("Error writing tag file!");
    return saved;
}

} // namespace vask::editor
