#include "editor/main_frame.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "editor/bitmap_import.h"
#include "editor/character_table.h"
#include "editor/plugin_builds.h"
#include "editor/prompts.h"
#include "editor/tag_commands.h"
#include "editor/tag_data.h"
#include "editor/tag_dialog.h"
#include "editor/tag_group_editors.h"
#include "editor/tag_name_cache.h"
#include "editor/widgets.h"
#include "platform/files.h"
#include "tag_files/tag_groups.h"

#include <QLabel>
#include <QMenuBar>
#include <QScreen>
#include <QStatusBar>
#include <QTreeWidget>

namespace vask::editor {

namespace {

constexpr int code_role = Qt::UserRole, image_role = Qt::UserRole + 1;

tag get_code(const QTreeWidgetItem *node) { return node->data(0, code_role).toUInt(); }

QTreeWidgetItem *new_node(tag code, const QString &text)
{
    auto *node = new QTreeWidgetItem({text});
    node->setData(0, code_role, code);
    return node;
}

tree_image get_tag_image(tag_identifier identifier)
{
    const int16_t type = get_tag_file_type(identifier);
    return type == install_file || type == ordered_plugin_file ? installed_tag_image : local_tag_image;
}

std::string describe_tag(tag group, tag subgroup)
{
    const tag_identifier identifier = find_tag(group, subgroup);
    return fill_text("'%s', %d bytes, %s",
        {get_shown_code(subgroup), get_tag_size(identifier),
            get_tag_image(identifier) == local_tag_image ? "local" : "installed"});
}

} // namespace

CQuillonFrameWnd::CQuillonFrameWnd(bool shows_hidden_groups) : status(new_label({}))
{
    setWindowTitle(program_name);
    for (int image = 0; image < number_of_tree_images; ++image)
        images[image] = draw_tree_icon(static_cast<tree_image>(image));
    status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long text doesn't widen the window
    statusBar()->addWidget(status, 1);
    create_commands();
    create_tree();
    GetNameCache().Initialize();
    build_character_table();
    FillTree(shows_hidden_groups);
    update_commands();
    const int widest_group = static_cast<QAbstractItemView *>(tree)->sizeHintForColumn(0);
    resize(std::max(widest_group + 64, get_text_columns_width(tree, 48)), screen()->availableSize().height() * 4 / 5);
}

CQuillonFrameWnd::~CQuillonFrameWnd() { tree->disconnect(this); }

void CQuillonFrameWnd::create_commands()
{
    const auto import_bitmap = [this](bitmap_kind kind) {
        return [this, kind] {
            const tag_identifier made = import_map_bitmap(kind);
            RefillGroup(collection_group, false, no_tag);
            if (made != no_tag_identifier) // collections are not in the tree as a rule
                status->setText("Imported the collection \"" + to_qt(get_shown_tag_name(made)) + "\".");
        };
    };
    const QList<QAction *> tag_commands = {
        add_command(new_tag_command, "&New Tag...\tAlt-N", {Qt::ALT | Qt::Key_N, QKeySequence::New},
            [this] { create_tag(choose_new_tag_group(get_current_group())); }),
        add_command(new_of_group_command, "N&ew", {}, [this] { create_tag(get_current_group()); }),
        add_command(open_command, "&Open\tEnter", {Qt::Key_Return, Qt::Key_Enter}, [this] { open_selection(); }),
        add_command(duplicate_command, "&Duplicate", {Qt::CTRL | Qt::Key_D}, [this] { duplicate_selection(); }),
        add_command(delete_command, "Delete\tDel", {Qt::Key_Delete}, [this] { delete_selection(); }),
        add_command(
            tag_info_command, "Get &Info...\tAlt-I", {Qt::ALT | Qt::Key_I, Qt::Key_F2}, [this] { show_selection_info(); }),
    };
    context_menu = new QMenu(this);
    context_menu->addActions(tag_commands);

    QMenu *file = menuBar()->addMenu("&File");
    file->addActions(tag_commands);
    file->addSeparator();
    file->addMenu("Import Bitmap")
        ->addActions({add_command(import_overhead_map_command, "Overhead Map...", {}, import_bitmap(overhead_map_bitmap)),
            add_command(import_netmap_preview_command, "Netmap Preview...", {}, import_bitmap(netmap_preview_bitmap))});
    file->addAction(add_command(build_plugin_command, "Built &Plug-in File", {}, [this] {
        const std::string path = build_plugin();
        RefillGroup(collection_group, false, no_tag); // the icon may have changed
        if (!path.empty())
            status->setText("Built \"" + game_text_to_qt(path).replace('\\', '/') + "\".");
    }));
    file->addAction(add_command(dump_text_command, "Dump text for group", {}, [this] { dump_text(get_current_group()); }));
    file->addSeparator();
    file->addAction(
        add_command(quit_command, "&Quit\tAlt-Q", {Qt::ALT | Qt::Key_Q, Qt::CTRL | Qt::Key_Q}, [this] { close(); }));
    add_command(build_install_files_command, "", {}, build_install_files);
}

QAction *CQuillonFrameWnd::add_command(
    frame_command command, const char *text, QList<QKeySequence> keys, std::function<void()> run)
{
    auto *action = new QAction(text, this);
    action->setShortcuts(keys);
    action->setAutoRepeat(false);
    connect(action, &QAction::triggered, this, [run] {
        run();
        clear_pending_error();
    });
    return commands[command] = action;
}

QAction *CQuillonFrameWnd::get_command(frame_command command) const { return commands[command]; }

void CQuillonFrameWnd::create_tree()
{
    tree = new QTreeWidget;
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    tree->setContextMenuPolicy(Qt::CustomContextMenu);
    setCentralWidget(tree);
    connect(tree, &QTreeWidget::itemExpanded, this, &CQuillonFrameWnd::show_group_image);
    connect(tree, &QTreeWidget::itemCollapsed, this, &CQuillonFrameWnd::show_group_image);
    connect(tree, &QTreeWidget::itemSelectionChanged, this, &CQuillonFrameWnd::update_commands);
    connect(tree, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem *node) {
        if (node->parent()) // later: the command replaces the node that the tree is still working on
            QMetaObject::invokeMethod(get_command(open_command), &QAction::trigger, Qt::QueuedConnection);
    });
    connect(tree, &QWidget::customContextMenuRequested, this, [this](const QPoint &position) {
        if (QTreeWidgetItem *node = tree->itemAt(position)) {
            tree->setCurrentItem(node);
            context_menu->popup(tree->viewport()->mapToGlobal(position));
        }
    });
}

void CQuillonFrameWnd::FillTree(bool shows_hidden_groups)
{
    tree->clear();
    auto groups = get_tag_group_tags();
    std::ranges::sort(groups, {}, [](tag group) { return std::string_view(get_tag_group_name(group)); });
    for (const tag group : groups) {
        if (shows_hidden_groups || !tag_group_is_hidden(group))
            tree->addTopLevelItem(new_node(group, {}));
        RefillGroup(group, false, no_tag);
    }
}

void CQuillonFrameWnd::RefillGroup(tag group, bool expand, tag selected)
{
    GetNameCache().Rebuild(group, false);
    QTreeWidgetItem *node = find_group_node(group);
    if (!node)
        return;

    QList<QTreeWidgetItem *> children;
    QTreeWidgetItem *wanted = nullptr;
    for (const tag_identifier identifier : list_tags_by_name(group)) {
        QTreeWidgetItem *child = new_node(get_tag_subgroup(identifier), game_text_to_qt(get_tag_name(identifier)));
        child->setIcon(0, images[get_tag_image(identifier)]);
        child->setData(0, image_role, get_tag_image(identifier));
        children << child;
        if (get_code(child) == selected)
            wanted = child;
    }
    if (get_current_group() == group)
        tree->setCurrentItem(node); // else the selection would wander to another group
    qDeleteAll(node->takeChildren());
    node->addChildren(children);
    node->setText(0, QString("%1 (%2)").arg(get_tag_group_name(group)).arg(children.size()));
    node->setExpanded(expand);
    show_group_image(node);
    if (expand && wanted)
        tree->setCurrentItem(wanted);
}

void CQuillonFrameWnd::SelectAndOpen(tag group, tag subgroup)
{
    RefillGroup(group, true, subgroup);
    if (get_current_group() == group && get_selected_tag() == subgroup)
        open_selection();
}

void CQuillonFrameWnd::update_commands()
{
    const tag group = get_current_group(), subgroup = get_selected_tag();
    const bool is_tag = subgroup != no_tag, has_editor = tag_group_has_editor(group);
    const QString name = QString("\"%1\"").arg(get_tag_group_name(group));
    get_command(new_of_group_command)->setText(group == no_tag ? "N&ew" : "N&ew " + name + " tag");
    get_command(dump_text_command)->setText("Dump text for " + (group == no_tag ? "group" : name));

    get_command(new_of_group_command)->setEnabled(has_editor);
    get_command(dump_text_command)->setEnabled(has_editor);
    get_command(open_command)->setEnabled(is_tag ? has_editor : group != no_tag);
    get_command(duplicate_command)->setEnabled(is_tag);
    get_command(tag_info_command)->setEnabled(is_tag);
    get_command(delete_command)->setEnabled(is_tag && get_selection()->data(0, image_role) == local_tag_image);
    status->setText(to_qt(is_tag ? describe_tag(group, subgroup) : platform::get_game_folder()));
}

void CQuillonFrameWnd::show_group_image(QTreeWidgetItem *node)
{
    const int closed = tag_group_has_editor(get_code(node)) ? closed_group_image : closed_group_without_editor_image;
    if (!node->parent())
        node->setIcon(0, images[closed + node->isExpanded()]);
}

QTreeWidgetItem *CQuillonFrameWnd::find_group_node(tag group) const
{
    for (int index = 0; index < tree->topLevelItemCount(); ++index)
        if (get_code(tree->topLevelItem(index)) == group)
            return tree->topLevelItem(index);
    return nullptr;
}

QTreeWidgetItem *CQuillonFrameWnd::get_selection() const { return tree->selectedItems().value(0); }

tag CQuillonFrameWnd::get_current_group() const
{
    const QTreeWidgetItem *node = get_selection();
    return node ? get_code(node->parent() ? node->parent() : node) : no_tag;
}

tag CQuillonFrameWnd::get_selected_tag() const
{
    const QTreeWidgetItem *node = get_selection();
    return node && node->parent() ? get_code(node) : no_tag;
}

void CQuillonFrameWnd::open_selection()
{
    const tag group = get_current_group(), subgroup = get_selected_tag();
    if (subgroup == no_tag)
        return get_selection()->setExpanded(!get_selection()->isExpanded());
    if (const std::unique_ptr<CTagDialog> dialog = create_tag_editor(group, subgroup, this)) {
        dialog->DoModal();
        RefillGroup(group, true, subgroup); // even a failed write may have made the tag local
    }
}

void CQuillonFrameWnd::create_tag(tag group)
{
    const tag_identifier made = group == no_tag ? no_tag_identifier : run_new_tag(group);
    if (made != no_tag_identifier)
        SelectAndOpen(group, get_tag_subgroup(made));
}

void CQuillonFrameWnd::duplicate_selection()
{
    const tag group = get_current_group();
    const tag_identifier made = run_duplicate(find_tag(group, get_selected_tag()));
    if (made != no_tag_identifier)
        SelectAndOpen(group, get_tag_subgroup(made));
}

void CQuillonFrameWnd::delete_selection()
{
    const tag group = get_current_group(), subgroup = get_selected_tag();
    if (run_delete(find_tag(group, subgroup)))
        RefillGroup(group, true, subgroup); // the tag that it hid, if there is one
}

void CQuillonFrameWnd::show_selection_info()
{
    const tag group = get_current_group(), subgroup = get_selected_tag();
    run_tag_info(find_tag(group, subgroup));
    RefillGroup(group, true, subgroup);
}

} // namespace vask::editor
