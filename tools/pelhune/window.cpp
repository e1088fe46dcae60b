#include "tools/pelhune/window.h"

#include "images/collection_format.h"
#include "platform/system_files.h"
#include "tools/shared/tool_windows.h"

#include <QFileDialog>
#include <QFormLayout>
#include <QLineEdit>
#include <QMenuBar>
#include <QRadioButton>

using namespace tools;

namespace pelhune {

namespace {

constexpr const char *program_name = "Pelhune", *file_filter = "Vask Tags (*)", *access_error = "File access Error";
constexpr int longest_name = 32;

bool write_copy(const std::string &source, const std::string &target, const std::string &header)
{
    if (platform::is_same_system_file(source, target))
        return platform::overwrite_start_of_system_file(target, header);
    std::string content;
    return platform::read_whole_system_file(source, content) &&
        platform::write_system_file(target, content.replace(0, header.size(), header));
}

} // namespace

frmmain::frmmain()
    : txttitle(new_line_edit("Title:", longest_name)), txttagid(new_line_edit("Tag ID:", tag_code_length)),
      optfirst(new QRadioButton("Vask :Harrowmere")), optsecond(new QRadioButton("Vask 2"))
{
    setWindowTitle(program_name);
    setWindowIcon(draw_icon('P'));
    setCentralWidget(new QWidget);
    auto *options = new QHBoxLayout;
    options->addWidget(optfirst);
    options->addWidget(optsecond);
    optsecond->setObjectName(optsecond->text());
    txttitle->setMinimumWidth(16 * fontMetrics().height());
    auto *layout = new QFormLayout(centralWidget());
    layout->addRow("Title:", txttitle);
    layout->addRow("Tag ID:", txttagid);
    layout->addRow("", options);
    centralWidget()->setEnabled(false);

    QMenu *mnufile = menuBar()->addMenu("&File");
    mnufile->addAction("&Open", QKeySequence::Open, this, [this] { mnuopen_Click(); })->setObjectName("Open");
    mnufile->addSeparator();
    mnufile->addAction("&Save", QKeySequence::Save, this, [this] { mnusave_Click(); })->setObjectName("Save");
    mnufile->addAction("Save &As", this, [this] { mnusaveas_Click(); })->setObjectName("Save As");
    mnufile->addSeparator();
    mnufile->addAction("E&xit", this, &QWidget::close);
    QMenu *mnuhelp = menuBar()->addMenu("&Help");
    mnuhelp->addAction("&About", this, [this] { mnuabout_Click(); });
}

void frmmain::tell(const char *text) { show_message(this, QMessageBox::Critical, program_name, text); }

void frmmain::mnuopen_Click()
{
    const QString offered = OpenedFile.empty() ? make_tag_folder(vask::collection_group) : show_system_path(OpenedFile);
    const std::string path = get_system_path(QFileDialog::getOpenFileName(this, "Open File", offered, file_filter));
    if (path.empty())
        return;
    std::string bytes;
    if (!platform::get_system_file_info(path))
        return tell("File$ Does not lead to file");
    if (!platform::read_system_file(path, 0, header_size, bytes))
        return tell("File is not long enough");
    const header_text found = split_header(bytes);
    if (found.layout == no_layout)
        return tell("Invalid File");
    header = found;
    OpenedFile = path;
    first_bytes = bytes;
    txttitle->setText(show_game_text(get_name(header)));
    txttagid->setText(show_game_text(get_tag_id(header)));
    (header.layout == older_layout ? optfirst : optsecond)->setChecked(true);
    centralWidget()->setEnabled(true);
}

// What another program has written since has a size of its own: the header in this window would cut it.
bool frmmain::file_is_as_opened() const
{
    std::string bytes;
    return platform::read_system_file(OpenedFile, 0, header_size, bytes) && bytes == first_bytes;
}

bool frmmain::can_save()
{
    if (header.layout == no_layout)
        tell("Open a file!");
    else if (get_game_text(txttagid).size() != tag_code_length)
        tell("The TAG ID String Must Be 4 Letters");
    else if (!file_is_as_opened())
        tell("The file has changed since it was opened. Open it again!");
    else
        return true;
    return false;
}

// The name is saved without its invalid characters. A tag id without one would be another tag's.
std::optional<std::string> frmmain::make_header()
{
    const std::string name = get_game_text(txttitle), tag_id = get_game_text(txttagid);
    for (const char character : name + tag_id)
        if (CharToHexPair(character).empty())
            show_message(this, QMessageBox::Critical, "Error 005", "Invalid Char");
    if (TextToHex(tag_id).size() != 2 * tag_code_length)
        return {};
    return join_header(header, name, tag_id, optfirst->isChecked() ? older_layout : current_layout);
}

void frmmain::save_to(const std::string &path, const std::string &bytes)
{
    if (!write_copy(OpenedFile, path, bytes))
        tell(access_error);
    else if (platform::is_same_system_file(path, OpenedFile))
        first_bytes = bytes;
}

void frmmain::mnusave_Click()
{
    if (!can_save())
        return;
    if (const auto bytes = make_header())
        save_to(OpenedFile, *bytes);
}

void frmmain::mnusaveas_Click()
{
    if (!can_save())
        return;
    const QString path = QFileDialog::getSaveFileName(this, "Save As", show_system_path(OpenedFile), file_filter);
    if (path.isEmpty())
        return;
    if (const auto bytes = make_header())
        save_to(get_system_path(path), *bytes);
}

void frmmain::mnuabout_Click()
{
    show_message(this, QMessageBox::NoIcon, program_name, "Pelhune, the tag header tool of the Vask II project");
}

} // namespace pelhune
