// Zirnel's window: its menus, its recent files, and the data file that is open.
#pragma once

#include "tools/zirnel/catalogue.h"

#include <QMainWindow>
#include <functional>

namespace zirnel {

class CZirnelView;

class CMainFrame : public QMainWindow {
public:
    CMainFrame();
    bool open_file(const std::string &path); // tells the user when it can't

private:
    bool event(QEvent *event) override;
    QAction *add_command(QMenu *menu, const char *text, const char *prompt, const char *keys, std::function<void()> run);
    void make_menus();
    void show_recent_files();
    void show_document();

    void OnOpen();
    void OnProperties();
    void OnAppAbout();

    CZirnelDoc document;
    CZirnelView *const view;
    QAction *extract, *send = nullptr;
    std::vector<QAction *> recent_files;
};

} // namespace zirnel
