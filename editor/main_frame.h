// The editor's window: all tags in a tree, by group, and the commands that work on its selection.
#pragma once

#include "cseries/codes.h"
#include "editor/editor_art.h"

#include <QMainWindow>
#include <array>
#include <functional>

class QLabel;
class QTreeWidget;
class QTreeWidgetItem;

namespace vask::editor {

enum frame_command {
    new_tag_command,
    new_of_group_command,
    open_command,
    duplicate_command,
    delete_command,
    tag_info_command,
    import_overhead_map_command,
    import_netmap_preview_command,
    build_plugin_command,
    dump_text_command,
    quit_command,
    build_install_files_command, // replaces the installed game: it has neither menu item nor key
    number_of_frame_commands
};

class CQuillonFrameWnd : public QMainWindow {
public:
    explicit CQuillonFrameWnd(bool shows_hidden_groups);
    ~CQuillonFrameWnd() override;

    void FillTree(bool shows_hidden_groups);
    void RefillGroup(tag group, bool expand, tag selected);
    void SelectAndOpen(tag group, tag subgroup);
    QAction *get_command(frame_command command) const;

private:
    void create_commands();
    QAction *add_command(frame_command command, const char *text, QList<QKeySequence> keys, std::function<void()> run);
    void create_tree();
    void update_commands();
    void show_group_image(QTreeWidgetItem *node);
    QTreeWidgetItem *find_group_node(tag group) const;

    QTreeWidgetItem *get_selection() const;
    tag get_current_group() const; // no_tag without a selection
    tag get_selected_tag() const;  // no_tag for a group, too

    void open_selection();
    void create_tag(tag group);
    void duplicate_selection();
    void delete_selection();
    void show_selection_info();

    std::array<QAction *, number_of_frame_commands> commands = {};
    QLabel *status;
    QTreeWidget *tree = nullptr;
    QMenu *context_menu = nullptr;
    std::array<QIcon, number_of_tree_images> images;
};

} // namespace vask::editor
