#include "tools/cyrel/window.h"

#include "tools/cyrel/collection_writers.h"
#include "tools/cyrel/texture_colors.h"
#include "tools/shared/collection_assembler.h"
#include "tools/shared/tag_codes.h"
#include "tools/shared/tool_windows.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <algorithm>

using namespace tools;
using namespace vask;

namespace cyrel {

struct page_description {
    struct bitmap_row {
        const char *label, *unreadable;
    };
    const char *title, *explanation;
    std::vector<bitmap_row> bitmaps;
    const char *code_missing, *written;
    bool needs_unused_colors;
    write_result (*write)(const std::string &path, tag code, const std::vector<bmp_picture> &images);
};

namespace {

const page_description pages[] = {
    {"Textures",
        "Select the bitmaps you want to use for your new texture. Remember that the image dimensions must match those of your "
        "mesh.",
        {{"Texture map file:", "Unable to read texture bitmap!"}, {"Shadow map file:", "Unable to read shadow bitmap!"}},
        "Enter a four character code for your texture!", "Texture written successfully", true,
        [](auto &path, tag code, auto &images) { return write_texture_collection(path, code, images[0], images[1]); }},
    {"Previews", "Select a 377x190 pixel bitmap file to serve as your map preview image.",
        {{"Preview file:", "Unable to read preview bitmap!"}}, "Enter a four character code for your preview!",
        "Preview written successfully", false,
        [](auto &path, tag code, auto &images) { return write_preview_collection(path, code, images[0]); }},
    {"Overheads",
        "Select an image for your overhead map. The first colour index in the palette will appear transparent in Vask.",
        {{"Overhead file:", "Unable to read overhead bitmap!"}}, "Enter a four character code for your overhead map!",
        "Overhead written successfully", false,
        [](auto &path, tag code, auto &images) { return write_overhead_collection(path, code, images[0]); }},
};

QWidget *make_about_page()
{
    auto *page = new QWidget;
    auto *picture = new QLabel;
    picture->setPixmap(draw_banner({340, 134}, "Cyrel", "textures, previews and overhead maps"));
    picture->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    auto *layout = new QVBoxLayout(page);
    layout->addStretch();
    for (QLabel *label :
        {picture, new QLabel("Cyrel Public Release 1.0"), new QLabel("Dedicated to the Vask map making community.")})
        layout->addWidget(label, 0, Qt::AlignHCenter);
    layout->addStretch();
    return page;
}

} // namespace

TForm1::TForm1()
{
    setWindowTitle("Cyrel");
    setWindowIcon(draw_icon('C'));
    auto *tabs = new QTabWidget;
    for (const page_description &page : pages)
        tabs->addTab(make_page(page), page.title);
    tabs->addTab(make_about_page(), "About");
    (new QVBoxLayout(this))->addWidget(tabs);
}

QWidget *TForm1::make_page(const page_description &page)
{
    auto *widget = new QWidget;
    widget->setObjectName(page.title);
    auto *layout = new QVBoxLayout(widget);
    auto *explanation = new QLabel(page.explanation);
    explanation->setWordWrap(true);
    explanation->setAlignment(Qt::AlignTop);
    explanation->setMinimumSize(28 * fontMetrics().height(), 3 * fontMetrics().lineSpacing());
    layout->addWidget(explanation);
    layout->addSpacing(fontMetrics().height() / 2);

    std::vector<QLineEdit *> paths;
    for (const page_description::bitmap_row &bitmap : page.bitmaps) {
        QLineEdit *path = paths.emplace_back(new_line_edit(bitmap.label));
        auto *button = new QPushButton("Browse");
        button->setObjectName(button->text());
        connect(button, &QPushButton::clicked, this, [=, this] { browse(path); });
        auto *row = new QHBoxLayout;
        row->addWidget(path);
        row->addWidget(button);
        layout->addWidget(new QLabel(bitmap.label));
        layout->addLayout(row);
    }
    layout->addStretch();

    QLineEdit *code = new_line_edit("Tag:", tag_code_length);
    auto *line = new QFrame;
    line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    auto *create = new QPushButton("Create");
    create->setObjectName("Create");
    connect(create, &QPushButton::clicked, this, [=, this, &page] { create_collection(page, paths, code); });
    connect(code, &QLineEdit::returnPressed, create, &QPushButton::click);
    layout->addWidget(new QLabel("Tag:"));
    layout->addWidget(code);
    layout->addWidget(line);
    layout->addWidget(create, 0, Qt::AlignRight);
    return widget;
}

void TForm1::browse(QLineEdit *path)
{
    QFileDialog files(this, "Browse", path->text(), "Windows bitmap files (*.bmp *.BMP);;All files (*)");
    files.setFileMode(QFileDialog::ExistingFile);
    files.setDefaultSuffix("bmp");
    if (files.exec())
        path->setText(files.selectedFiles().value(0));
}

void TForm1::create_collection(const page_description &page, const std::vector<QLineEdit *> &paths, const QLineEdit *code)
{
    const auto refuse = [this](const QString &text) { show_message(this, QMessageBox::NoIcon, "Error", text); };
    if (get_game_text(code).size() != tag_code_length)
        return refuse(page.code_missing);
    if (!std::ranges::all_of(get_game_text(code), is_tag_character))
        return refuse("A tag has letters, digits, spaces and underscores only!");
    const QString offered = last_created.isEmpty() ? make_tag_folder(collection_group) : last_created;
    const QString chosen = QFileDialog::getSaveFileName(this, "Create", offered, "Vask .256 tag (*)");
    if (chosen.isEmpty())
        return;
    last_created = chosen;
    if (const std::string conflict = find_tag_conflict(get_system_path(chosen), get_game_text(code)); !conflict.empty())
        return refuse(QString::fromStdString(conflict));

    std::vector<bmp_picture> images(paths.size());
    for (size_t index = 0; index < paths.size(); ++index)
        if (!read_bmp_file(images[index], get_system_path(paths[index]->text())))
            return refuse(page.bitmaps[index].unreadable);
    if (page.needs_unused_colors && !has_room_for_blood(count_palette_use(images[0])))
        return refuse("Texture has no unused entries for blood colors");

    const write_result result = page.write(get_system_path(chosen), get_typed_tag(get_game_text(code)), images);
    const char *failure = result == file_not_written ? "Error writing file data" : "Incorrect bitmap file format";
    show_message(this, QMessageBox::Information, "Status", result == collection_written ? page.written : failure);
}

} // namespace cyrel
