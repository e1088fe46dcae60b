#include "tools/zirnel/window.h"

#include "platform/settings.h"
#include "tools/shared/tool_windows.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QProcess>
#include <QStandardPaths>
#include <QStatusBar>
#include <QStatusTipEvent>
#include <QTreeWidget>
#include <algorithm>
#include <filesystem>

using namespace tools;

namespace zirnel {

namespace {

constexpr const char *program_name = "Zirnel", *idle_prompt = "Ready", *mail_program = "xdg-email";
constexpr size_t recent_file_count = 4;
constexpr int group_role = Qt::UserRole; // a group's node holds its index in the document

std::string get_recent_file_setting(size_t index) { return "zirnel_file_" + std::to_string(index + 1); }

std::vector<std::string> list_recent_files()
{
    std::vector<std::string> paths;
    for (size_t index = 0; index < recent_file_count; ++index)
        if (std::string path = platform::get_setting(get_recent_file_setting(index).c_str()); !path.empty())
            paths.push_back(std::move(path));
    return paths;
}

void remember_file(const std::string &path)
{
    std::vector<std::string> paths = list_recent_files();
    std::erase(paths, path);
    paths.insert(paths.begin(), path);
    paths.resize(recent_file_count);
    for (size_t index = 0; index < recent_file_count; ++index)
        platform::set_setting(get_recent_file_setting(index).c_str(), paths[index]);
}

void run_dialog(QDialog &dialog, const char *caption)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    buttons->setCenterButtons(true);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    dialog.layout()->addWidget(buttons);
    dialog.setWindowTitle(caption);
    dialog.exec();
}

} // namespace

CMainFrame::CMainFrame() : tree(new QTreeWidget)
{
    setWindowIcon(draw_icon('Z'));
    resize(305, 425);
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    setCentralWidget(tree);
    statusBar()->showMessage(idle_prompt);
    make_menus();
    connect(tree, &QTreeWidget::itemSelectionChanged, this, [this] { extract->setEnabled(get_selected_tag()); });
    show_recent_files();
    fill_tag_tree();
}

bool CMainFrame::event(QEvent *event)
{
    if (event->type() != QEvent::StatusTip || !static_cast<QStatusTipEvent *>(event)->tip().isEmpty())
        return QMainWindow::event(event);
    statusBar()->showMessage(idle_prompt);
    return true;
}

QAction *CMainFrame::add_command(QMenu *menu, const char *text, const char *prompt, const char *keys, std::function<void()> run)
{
    auto *action = new QAction(text, this);
    action->setObjectName(text);
    action->setStatusTip(prompt);
    action->setShortcut(QKeySequence(keys));
    connect(action, &QAction::triggered, this, run);
    menu ? menu->addAction(action) : addAction(action);
    return action;
}

void CMainFrame::make_menus()
{
    add_command(nullptr, "New", "", "Ctrl+N", [this] {
        document = {};
        fill_tag_tree();
    });
    QMenu *file = menuBar()->addMenu("&File");
    add_command(file, "&Open...", "Open an existing document", "Ctrl+O", [this] {
        if (const QString path = QFileDialog::getOpenFileName(this, "Open", show_system_path(document.path)); !path.isEmpty())
            open_file(get_system_path(path));
    });
    file->addSeparator();
    add_command(file, "&Properties...", "Set file name and web page", "", [this] { OnProperties(); });
    file->addSeparator();
    if (!QStandardPaths::findExecutable(mail_program).isEmpty()) {
        send = add_command(file, "Sen&d...", "Send the active document through electronic mail", "", [this] {
            QProcess::startDetached(mail_program, {"--attach", show_system_path(document.path)});
        });
        file->addSeparator();
    }
    for (size_t index = 0; index < recent_file_count; ++index)
        recent_files.push_back(add_command(file, "Recent File", "Open this document", "",
            [this, index] { open_file(get_system_path(recent_files[index]->data().toString())); }));
    file->addSeparator();
    add_command(file, "E&xit", "Quit the application; prompts to save documents", "", [this] { close(); });

    extract = add_command(menuBar()->addMenu("&Edit"), "&Extract...", "Extract the selected tag to a separate file", "Ctrl+E",
        [this] { OnExtract(); });
    QAction *shows_status = add_command(menuBar()->addMenu("&View"), "&Status Bar", "Show or hide the status bar", "",
        [this] { statusBar()->setVisible(statusBar()->isHidden()); });
    shows_status->setCheckable(true);
    shows_status->setChecked(true);
    add_command(menuBar()->addMenu("&Help"), "&About Zirnel...", "Display program information", "", [this] { OnAppAbout(); });
}

void CMainFrame::show_recent_files()
{
    const std::vector<std::string> paths = list_recent_files();
    for (size_t index = 0; index < recent_file_count; ++index) {
        QAction *action = recent_files[index];
        action->setEnabled(index < paths.size());
        action->setVisible(index < paths.size() || index == 0);
        if (index >= paths.size())
            continue;
        QString path = show_system_path(paths[index]);
        action->setData(path);
        action->setText(QString("&%1 ").arg(index + 1) + path.replace("&", "&&"));
    }
}

bool CMainFrame::open_file(const std::string &path)
{
    std::error_code error;
    if (const std::string failure = open_tag_archive(document, std::filesystem::absolute(path, error)); !failure.empty()) {
        show_message(this, QMessageBox::Warning, program_name, show_system_path(failure));
        return false;
    }
    remember_file(document.path);
    show_recent_files();
    fill_tag_tree();
    return true;
}

void CMainFrame::fill_tag_tree()
{
    tree->clear();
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
    tree->addTopLevelItems(nodes);

    const QString name = QFileInfo(show_system_path(document.path)).fileName();
    setWindowTitle(name.isEmpty() ? program_name : name + " - " + program_name);
    extract->setEnabled(false);
    if (send)
        send->setEnabled(!document.path.empty());
}

const vask::tag_header *CMainFrame::get_selected_tag() const
{
    QTreeWidgetItem *item = tree->selectedItems().value(0), *node = item ? item->parent() : nullptr;
    return node ? &document.groups[node->data(0, group_role).toUInt()].entries[node->indexOfChild(item)] : nullptr;
}

void CMainFrame::OnExtract()
{
    const vask::tag_header *entry = get_selected_tag();
    if (!entry)
        return;
    // A stranger's name must not choose the folder.
    std::string name(entry->name, sizeof(entry->name));
    vask::clean_tag_name(name.data());
    const QString path = QFileDialog::getSaveFileName(this, "Extract As", show_game_text(name));
    if (path.isEmpty())
        return;
    if (const std::string failure = extract_tag_to_file(document, *entry, get_system_path(path)); !failure.empty())
        show_message(this, QMessageBox::Warning, program_name, show_system_path(failure));
}

void CMainFrame::OnProperties()
{
    QDialog dialog(this);
    auto *layout = new QFormLayout(&dialog);
    const auto add_line = [&](const char *label, std::string_view text) {
        auto *edit = new QLineEdit(show_game_text(text));
        edit->setReadOnly(true);
        edit->setMinimumWidth(18 * fontMetrics().height());
        layout->addRow(label, edit);
    };
    add_line("Name:", {document.header.name, sizeof(document.header.name)});
    add_line("URL:", {document.header.url, sizeof(document.header.url)});
    run_dialog(dialog, "Properties");
}

void CMainFrame::OnAppAbout()
{
    QDialog dialog(this);
    auto *picture = new QLabel;
    picture->setPixmap(draw_banner({400, 230}, program_name, "a look into the data files of Vask II"));
    (new QVBoxLayout(&dialog))->addWidget(picture);
    run_dialog(dialog, "About Zirnel");
}

} // namespace zirnel
