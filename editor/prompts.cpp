#include "editor/prompts.h"

#include "editor/character_table.h"
#include "editor/widgets.h"

#include <QApplication>
#include <QFile>
#include <QFileDialog>
#include <QMessageBox>
#include <cstdarg>

namespace vask::editor {

namespace {

prompt_answers answers;

bool run_message_box(
    const std::string &text, const std::string &caption, prompt_icon icon, QMessageBox::StandardButtons buttons)
{
    if (answers.to_message)
        return answers.to_message(text);
    constexpr QMessageBox::Icon icons[] = {QMessageBox::NoIcon, QMessageBox::Warning, QMessageBox::Critical};
    QMessageBox box(icons[static_cast<int>(icon)], to_qt(caption), {}, buttons, get_front_window());
    box.setTextFormat(Qt::PlainText);
    box.setText(to_qt(text).trimmed());
    if (buttons & QMessageBox::No)
        box.setDefaultButton(QMessageBox::No); // every question is about losing something
    return box.exec() == QMessageBox::Yes;
}

} // namespace

void show_message(const std::string &text, const std::string &caption, prompt_icon icon)
{
    run_message_box(text, caption, icon, QMessageBox::Ok);
}

void show_error(const std::string &text) { show_message(text, "Error", prompt_icon::error); }

void show_warning(const char *format, ...)
{
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    show_message(text, program_name, prompt_icon::warning);
}

bool ask_yes_or_no(const std::string &text, const std::string &caption, prompt_icon icon)
{
    return run_message_box(text, caption, icon, QMessageBox::Yes | QMessageBox::No);
}

bool confirm_characters(const std::string &label, const std::string &text, char replacement)
{
    const std::string foreign = list_foreign_characters(text);
    return foreign.empty() ||
        ask_yes_or_no((label.empty() ? "" : label + "\n") + "The game lacks these characters: " + foreign +
                "\nDo you want to store \"" + replacement + "\" in their place?",
            "Unknown Characters", prompt_icon::warning);
}

std::string choose_file_to_open(const std::string &title, const std::string &filter)
{
    if (answers.to_file_choice)
        return answers.to_file_choice();
    return QFileDialog::getOpenFileName(get_front_window(), to_qt(title), {}, to_qt(filter)).toStdString();
}

bool read_chosen_file(const std::string &path, std::vector<uint8_t> &content)
{
    QFile file(to_qt(path));
    if (!file.open(QIODevice::ReadOnly) || file.size() > INT32_MAX)
        return false;
    content.resize(static_cast<size_t>(file.size()));
    return content.empty() || file.read(reinterpret_cast<char *>(content.data()), file.size()) == file.size();
}

bool shift_is_held() { return QGuiApplication::queryKeyboardModifiers() & Qt::ShiftModifier; }

QWidget *get_front_window()
{
    if (QWidget *modal = QApplication::activeModalWidget())
        return modal;
    // Not the active window: for a moment after a dialog has closed, none is.
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->inherits("QMainWindow"))
            return window;
    return nullptr;
}

void set_prompt_answers(prompt_answers new_answers) { answers = std::move(new_answers); }

} // namespace vask::editor
