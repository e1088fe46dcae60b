// Zirnel's small windows. They only tell.
#pragma once

#include "tag_files/tag_formats.h"

#include <QDialog>
#include <string>

namespace zirnel {

constexpr const char *program_name = "Zirnel";

struct CPropertiesDlg : QDialog {
    CPropertiesDlg(QWidget *window, const vask::tag_file_header &header);
};

struct CAboutDlg : QDialog {
    explicit CAboutDlg(QWidget *window);
};

void show_failure(QWidget *window, const std::string &text); // it may hold a path of the system

} // namespace zirnel
