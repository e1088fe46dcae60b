#include "tools/zirnel/window.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "tools/shared/tool_windows.h"
#include "tools/zirnel/dialogs.h"
#include "tools/zirnel/view.h"

#include <QFileDialog>
#include <QMenuBar>
#include <QProcess>
#include <QStandardPaths>
#include <QStatusBar>
#include <QStatusTipEvent>
#include <filesystem>

using namespace tools;

namespace zirnel {

namespace {

constexpr const char *idle_prompt = "Ready", *mail_program = "xdg-email";
constexpr size_t recent_file_count = 4;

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

} // namespace

CMainFrame::CMainFrame() : view(new CZirnelView(document))
{
    setWindowIcon(draw_icon('Z'));
    resize(305, 425);
    setCentralWidget(view);
    statusBar()->showMessage(idle_prompt);
    make_menus();
    connect(view, &QTreeWidget::itemSelectionChanged, this, [this] { extract->setEnabled(view->get_selected_tag()); });
    show_recent_files();
    show_document();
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
        show_document();
    });
    QMenu *file = menuBar()->addMenu("&File");
    add_command(file, "&Open...", "Open an existing document", "Ctrl+O", [this] { OnOpen(); });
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
        [this] { view->OnExtract(); });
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
        show_failure(this, failure);
        return false;
    }
    remember_file(document.path);
    show_recent_files();
    show_document();
    return true;
}

void CMainFrame::show_document()
{
    view->fill_tag_tree();
    const QString name = QFileInfo(show_system_path(document.path)).fileName();
    setWindowTitle(name.isEmpty() ? program_name : name + " - " + program_name);
    extract->setEnabled(false);
    if (send)
        send->setEnabled(!document.path.empty());
}

void CMainFrame::OnOpen()
{
    const QString offered = show_system_path(document.path.empty() ? platform::get_game_folder() : document.path);
    if (const QString path = QFileDialog::getOpenFileName(this, "Open", offered); !path.isEmpty())
        open_file(get_system_path(path));
}

void CMainFrame::OnProperties() { CPropertiesDlg(this, document.header).exec(); }
void CMainFrame::OnAppAbout() { CAboutDlg(this).exec(); }

} // namespace zirnel
