// Message boxes and file choices. They belong to the window in front. All texts are UTF-8.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class QWidget;

namespace vask::editor {

constexpr char program_name[] = "Tesk";

enum class prompt_icon { none, warning, error };

void show_message(const std::string &text, const std::string &caption = program_name, prompt_icon icon = prompt_icon::none);
void show_error(const std::string &text);
void show_warning(const char *format, ...) __attribute__((format(printf, 1, 2)));
bool ask_yes_or_no(const std::string &text, const std::string &caption, prompt_icon icon = prompt_icon::none);

// True when the game has all the text's characters, or the user agrees to lose the others.
bool confirm_characters(const std::string &label, const std::string &text, char replacement = '?');

// The system's path of an existing file; empty: cancelled. A filter reads "Wave files (*.wav)".
std::string choose_file_to_open(const std::string &title, const std::string &filter);
bool read_chosen_file(const std::string &path, std::vector<uint8_t> &content);

bool shift_is_held();
QWidget *get_front_window(); // null when there is none

// Tests answer in the user's place.
struct prompt_answers {
    std::function<bool(const std::string &text)> to_message; // true: Yes
    std::function<std::string()> to_file_choice;
};
void set_prompt_answers(prompt_answers answers);

} // namespace vask::editor
