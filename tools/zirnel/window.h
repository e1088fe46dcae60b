// Zirnel's window: the tree of a data file's groups and tags.
#pragma once

#include "tools/zirnel/catalogue.h"

#include <QMainWindow>
#include <functional>

class QTreeWidget;

namespace zirnel {

class CMainFrame : public QMainWindow {
public:
    CMainFrame();
    bool open_file(const std::string &path); // tells the user when it can't

private:
    bool event(QEvent *event) override;
    QAction *add_command(QMenu *menu, const char *text, const char *prompt, const char *keys, std::function<void()> run);
    void make_menus();
    void show_recent_files();
    void fill_tag_tree();
    const vask::tag_header *get_selected_tag() const;

    void OnExtract();
    void OnProperties();
    void OnAppAbout();

    CZirnelDoc document;
    QTreeWidget *const tree;
    QAction *extract, *send = nullptr;
    std::vector<QAction *> recent_files;
};

} // namespace zirnel
