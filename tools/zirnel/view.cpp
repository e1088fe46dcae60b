#include "tools/zirnel/view.h"

#include "tools/shared/tool_windows.h"
#include "tools/zirnel/dialogs.h"

#include <QFileDialog>
#include <algorithm>

using namespace tools;

namespace zirnel {

namespace {

constexpr int group_role = Qt::UserRole; // a group's node holds its index in the document

} // namespace

CZirnelView::CZirnelView(const CZirnelDoc &document) : document(document)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
}

void CZirnelView::fill_tag_tree()
{
    clear();
    QList<QTreeWidgetItem *> nodes;
    for (const CTagGroup &group : document.groups) {
        auto *node =
            new QTreeWidgetItem({QString("%1 (%2)").arg(group_tag_display_name(group.group)).arg(group.entries.size())});
        node->setData(0, group_role, nodes.size());
        for (const vask::tag_header &entry : group.entries)
            node->addChild(new QTreeWidgetItem({show_game_text({entry.name, sizeof(entry.name)})}));
        nodes.push_back(node);
    }
    std::ranges::stable_sort(nodes, {}, [](const QTreeWidgetItem *node) { return node->text(0).toStdString(); });
    addTopLevelItems(nodes);
}

const vask::tag_header *CZirnelView::get_selected_tag() const
{
    QTreeWidgetItem *item = selectedItems().value(0), *node = item ? item->parent() : nullptr;
    return node ? &document.groups[node->data(0, group_role).toUInt()].entries[node->indexOfChild(item)] : nullptr;
}

void CZirnelView::OnExtract()
{
    const vask::tag_header *entry = get_selected_tag();
    if (!entry)
        return;
    // A stranger's name must not choose the folder.
    std::string name(entry->name, sizeof(entry->name));
    vask::clean_tag_name(name.data());
    const QString path =
        QFileDialog::getSaveFileName(this, "Extract As", make_tag_folder(entry->group) + '/' + show_game_text(name));
    if (path.isEmpty())
        return;
    if (const std::string failure = extract_tag_to_file(document, *entry, get_system_path(path)); !failure.empty())
        show_failure(this, failure);
}

} // namespace zirnel
