#include "editor/plugin_builds.h"

#include "cseries/unicode.h"
#include "editor/bitmap_import.h"
#include "editor/dialog_items.h"
#include "editor/prompts.h"
#include "editor/small_dialog.h"
#include "editor/tag_data.h"
#include "platform/files.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <set>

namespace vask::editor {

namespace {

using tag_key = std::pair<tag, tag>; // group and subgroup

tag_key get_key(tag_identifier identifier) { return {get_tag_group(identifier), get_tag_subgroup(identifier)}; }
tag_identifier find_icon() { return find_tag(collection_group, plugin_icon_code); }

class CPluginDlg : public small_dialog {
public:
    CPluginDlg() : small_dialog("Create a plugin")
    {
        name_edit->setMaxLength(sizeof(tag_file_header::name) - 1); // what can't be stored can't be typed
        url_edit->setMaxLength(sizeof(tag_file_header::url) - 1);
        url_edit->setPlaceholderText("where players who lack it can get it");
        name_edit->selectAll();
        list->setUniformItemSizes(true);
        add_line("Plugin &name:", name_edit);
        add_line("Plugin &URL:", url_edit);
        add_line("Icon:", {icon_name, new_button("Change...", [this] { change_icon(); }), remove_button});
        add_area("&Tags to include:", list);
        add_line("",
            {new_button("All", [this] { tick_rows([](bool) { return true; }); }),
                new_button("None", [this] { tick_rows([](bool) { return false; }); }),
                new_button("Invert", [this] { tick_rows([](bool is_ticked) { return !is_ticked; }); })});
        refill();
    }

    std::string get_name() const { return get_stored_name(to_game_text(name_edit->text())); }
    std::string get_path() const { return plugins_folder + ('\\' + get_name()); }
    std::string get_url() const { return to_game_text(url_edit->text()); }

    std::set<tag_key> get_ticked_tags() const
    {
        std::set<tag_key> ticked;
        for (int row = 0; row < list->count(); ++row)
            if (list->item(row)->checkState() == Qt::Checked)
                ticked.insert(rows[row]);
        return ticked;
    }

private:
    bool finish() override
    {
        if (get_name().empty()) {
            show_error("Please enter a name for the plugin.");
            return false;
        }
        if (!confirm_characters("Plugin name:", name_edit->text().toStdString(), '_') ||
            !confirm_characters("Plugin URL:", url_edit->text().toStdString()))
            return false;
        if (platform::find_entry(get_path().c_str()) != platform::entry_kind::missing &&
            !ask_yes_or_no("A plugin named " + get_shown_text(get_name()) + " already exists. Do you want to overwrite it?",
                "Warning", prompt_icon::warning))
            return false;
        if (get_ticked_tags().empty()) {
            show_error("No tags selected for plugin!");
            return false;
        }
        return true;
    }

    void refill()
    {
        const tag_identifier icon = find_icon();
        icon_name->setText(icon == no_tag_identifier ? "<none>" : to_qt(get_shown_tag_name(icon)));
        remove_button->setEnabled(icon != no_tag_identifier);

        const std::set<tag_key> ticked = get_ticked_tags();
        list->clear();
        rows.clear();
        for (const tag_identifier identifier : search_tags({.file_type = local_tag_file})) {
            const tag_key key = get_key(identifier);
            if (find_tag_group(key.first)->flags & group_is_personal)
                continue;
            auto *item =
                new QListWidgetItem(to_qt(get_shown_code(key.first)).toUpper() + "." + to_qt(get_shown_tag_name(identifier)));
            item->setCheckState(ticked.contains(key) ? Qt::Checked : Qt::Unchecked);
            list->addItem(item);
            rows.push_back(key);
        }
    }

    void tick_rows(bool (*becomes_ticked)(bool is_ticked))
    {
        for (int row = 0; row < list->count(); ++row)
            list->item(row)->setCheckState(
                becomes_ticked(list->item(row)->checkState() == Qt::Checked) ? Qt::Checked : Qt::Unchecked);
    }

    void change_icon()
    {
        import_map_bitmap(plugin_icon_bitmap);
        refill();
    }

    void remove_icon()
    {
        if (!delete_local_tag(find_icon()))
            show_error("The icon could not be deleted.");
        refill();
    }

    QLineEdit *name_edit = new QLineEdit("Plugin");
    QLineEdit *url_edit = new QLineEdit;
    QLabel *icon_name = new_label("");
    QPushButton *remove_button = new_button("Remove", [this] { remove_icon(); });
    QListWidget *list = new_short_list(14);
    std::vector<tag_key> rows;
};

bool write_plugin_file(const CPluginDlg &choices)
{
    const wait_cursor waiting;
    std::set<tag_key> tags = choices.get_ticked_tags();
    tags.insert({collection_group, plugin_icon_code});
    return vask::build_plugin(
        choices.get_name().c_str(), choices.get_url().c_str(), false, NONE, [&](const tag_header &header) {
            return tags.contains({header.group, header.subgroup});
        });
}

bool write_install_data_files()
{
    const wait_cursor waiting;
    return vask::build_install_files();
}

} // namespace

std::string build_plugin()
{
    CPluginDlg dialog;
    while (dialog.exec() == IDOK) {
        if (write_plugin_file(dialog))
            return dialog.get_path();
        show_warning("Plug-in file build failed!"); // and the choices come back
    }
    return {};
}

void build_install_files()
{
    if (ask_yes_or_no(
            "Are you sure you want to build monolithic files?\n\nThis could take a metric buttload of time and disk space!",
            "Confirm", prompt_icon::warning) &&
        !write_install_data_files())
        show_error("An error occured building the monolithic file.\nThe most likely cause is that the files are in use or "
                   "write-protected.\n");
}

} // namespace vask::editor
