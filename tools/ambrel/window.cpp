#include "tools/ambrel/window.h"

#include "images/collection_format.h"
#include "tag_files/tag_formats.h"
#include "tools/ambrel/picture_collections.h"
#include "tools/shared/tag_codes.h"
#include "tools/shared/tool_windows.h"

#include <QFileDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <new>

using namespace tools;

namespace ambrel {

builder_dialog::builder_dialog()
    : path(new_line_edit("Path:")), name(new_line_edit("Name:", vask::maximum_tag_name_length)),
      code(new_line_edit("Tag:", tag_code_length)), overhead(new QRadioButton("Overhead Map"))
{
    setWindowTitle("Cindral");
    setWindowIcon(draw_icon('A'));
    auto *banner = new QLabel;
    banner->setPixmap(draw_banner({420, 90}, "Ambrel", "previews and overhead maps"));
    auto *browse_button = new QPushButton("Browse..."), *build_button = new QPushButton("Build..."),
         *quit = new QPushButton("Quit");
    for (QPushButton *button : {browse_button, build_button})
        button->setObjectName(button->text());
    overhead->setObjectName(overhead->text());
    auto *pregame = new QRadioButton("Pre-game");
    auto *type = new QGroupBox("Type");
    auto *types = new QVBoxLayout(type);
    types->addWidget(pregame);
    types->addWidget(overhead);
    pregame->setChecked(true);

    auto *layout = new QGridLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setColumnStretch(1, 1);
    layout->addWidget(banner, 0, 0, 1, 4, Qt::AlignHCenter);
    layout->addWidget(new QLabel("Path:"), 1, 0);
    layout->addWidget(path, 1, 1, 1, 2);
    layout->addWidget(browse_button, 1, 3);
    layout->addWidget(new QLabel("Name:"), 2, 0);
    layout->addWidget(name, 2, 1);
    layout->addWidget(new QLabel("Tag:"), 2, 2);
    layout->addWidget(code, 2, 3);
    layout->addWidget(type, 3, 0, 3, 2, Qt::AlignLeft);
    layout->setRowStretch(3, 1);
    layout->addWidget(build_button, 4, 3);
    layout->addWidget(quit, 5, 3);
    build_button->setDefault(true);

    connect(browse_button, &QPushButton::clicked, this, [this] { browse(); });
    connect(build_button, &QPushButton::clicked, this, [this] {
        if (const std::string failure = build(); !failure.empty())
            show_message(this, QMessageBox::Warning, "Error", QString::fromStdString(failure));
    });
    connect(quit, &QPushButton::clicked, this, &QDialog::reject);
}

void builder_dialog::browse()
{
    const QString chosen = QFileDialog::getOpenFileName(this, "Open", path->text(), "Windows Bitmap (*.bmp *.BMP)");
    if (!chosen.isEmpty())
        path->setText(chosen);
}

std::string builder_dialog::build()
try {
    if (name->text().isEmpty() || get_game_text(code).size() != tag_code_length)
        return "You must specify both a name and four character tag!";
    collection_builder builder;
    const picture_type type = overhead->isChecked() ? overhead_picture : pregame_picture;
    if (const char *failure = build_picture_collection(builder, get_system_path(path->text()), type))
        return failure;
    const QString chosen =
        QFileDialog::getSaveFileName(this, "Save As", make_tag_folder(vask::collection_group) + "/" + name->text());
    if (chosen.isEmpty())
        return "";
    const std::string file = get_system_path(chosen), tag_code = get_game_text(code);
    if (std::string conflict = find_tag_conflict(file, tag_code); !conflict.empty())
        return conflict;
    return write_collection(builder, file, get_game_text(name), get_typed_tag(tag_code))
        ? ""
        : "Unable to open tag file for writing!";
} catch (const std::bad_alloc &) {
    return "Unable to allocate tag memory!";
}

} // namespace ambrel
