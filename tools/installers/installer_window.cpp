#include "tools/installers/installer_window.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace installers {

installer_window::installer_window(const installer &program)
    : status(new QLabel(this)), action(new QPushButton(program.action, this)), cancel(new QPushButton("Cancel", this)),
      details(new QPushButton(this)), log(new QListWidget(this))
{
    setWindowTitle(program.caption);
    const int line = fontMetrics().height();
    status->setTextFormat(Qt::PlainText);
    status->setTextInteractionFlags(Qt::TextSelectableByMouse);
    status->setWordWrap(true);
    status->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    status->setMinimumWidth((program.has_log ? 40 : 30) * line);
    log->setSelectionMode(QListWidget::NoSelection);
    log->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    log->setFixedHeight(12 * line);
    action->setDefault(true);
    details->setAutoDefault(false);
    details->setVisible(program.has_log);

    auto *buttons = new QVBoxLayout;
    for (QPushButton *button : {action, cancel, details})
        buttons->addWidget(button);
    buttons->addStretch();
    auto *layout = new QGridLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(status, 0, 0);
    layout->addLayout(buttons, 0, 1);
    layout->addWidget(log, 1, 0, 1, 2);

    connect(action, &QPushButton::clicked, this, [this, &program] {
        action->setEnabled(false);
        if (program.run(report))
            cancel->setText("Done");
        show_report();
    });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(details, &QPushButton::clicked, this, [this] { show_details(log->isHidden()); });

    action->setEnabled(program.check(report));
    show_details(false);
    show_report();
}

void installer_window::show_report()
{
    status->setText(QString::fromStdString(report.status));
    for (size_t index = static_cast<size_t>(log->count()); index < report.log.size(); ++index)
        log->addItem(QString::fromStdString(report.log[index]));
    log->scrollToBottom();
}

void installer_window::show_details(bool are_shown)
{
    details->setText(are_shown ? "Details <<" : "Details >>");
    log->setVisible(are_shown);
    log->scrollToBottom();
}

int run_installer(const installer &program, int argument_count, char **arguments)
{
    const QApplication application(argument_count, arguments);
    installer_window(program).exec();
    return program.result;
}

} // namespace installers
