#include "tools/zirnel/dialogs.h"

#include "tools/shared/tool_windows.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

using namespace tools;

namespace zirnel {

namespace {

void add_ok_button(QDialog &dialog)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    buttons->setCenterButtons(true);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    dialog.layout()->addWidget(buttons);
}

} // namespace

CPropertiesDlg::CPropertiesDlg(QWidget *window, const vask::tag_file_header &header) : QDialog(window)
{
    setWindowTitle("Properties");
    auto *layout = new QFormLayout(this);
    const auto add_line = [&](const char *label, std::string_view text) {
        auto *edit = new QLineEdit(show_game_text(text));
        edit->setReadOnly(true);
        edit->setMinimumWidth(18 * fontMetrics().height());
        layout->addRow(label, edit);
    };
    add_line("Name:", {header.name, sizeof(header.name)});
    add_line("URL:", {header.url, sizeof(header.url)});
    add_ok_button(*this);
}

CAboutDlg::CAboutDlg(QWidget *window) : QDialog(window)
{
    setWindowTitle("About Zirnel");
    auto *picture = new QLabel;
    picture->setPixmap(draw_banner({400, 230}, program_name, "a look into the data files of Vask II"));
    (new QVBoxLayout(this))->addWidget(picture);
    add_ok_button(*this);
}

void show_failure(QWidget *window, const std::string &text)
{
    show_message(window, QMessageBox::Warning, program_name, show_system_path(text));
}

} // namespace zirnel
