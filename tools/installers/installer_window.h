// An installer's window: what it has to say, the button that does the work once, and the patcher's log.
#pragma once

#include "tools/installers/installation.h"

#include <QDialog>

class QLabel;
class QListWidget;
class QPushButton;

namespace installers {

struct installer_window : QDialog {
    explicit installer_window(const installer &program);
    void show_report();
    void show_details(bool are_shown);

    installer_report report;
    QLabel *const status;
    QPushButton *const action, *const cancel, *const details;
    QListWidget *const log;
};

int run_installer(const installer &program, int argument_count, char **arguments);

} // namespace installers
