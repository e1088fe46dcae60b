// A tag store, Qt without a screen, and somebody who answers the prompts and works the dialogs.
#pragma once

#include "editor/dialog_items.h"
#include "editor/tag_dialog.h"
#include "tests/support/tag_store.h"

#include <functional>

struct editor_test : tag_store_test {
    editor_test();
    ~editor_test() override;

    std::vector<std::string> messages; // all that were shown
    bool answer = true;                // to every question
    std::string chosen_file;
};

// A tag's dialog, filled but not shown. It offers the tags that are there now.
std::unique_ptr<vask::editor::CTagDialog> open_editor(vask::tag group, vask::tag subgroup);

// The next modal dialog is worked by this, and cancelled if that leaves it open. Call it before what opens it.
void in_next_dialog(std::function<void(QWidget *dialog)> work);

// A control is named as its user would: it is the first below a text. " > " leads from one text to the next below it:
// "Collections > Pregame:". OK, Cancel and the controls of dialog_items.h may also be named by their number.
struct control_name {
    control_name(std::string its_text) : text(std::move(its_text)) {}
    control_name(const char *its_text) : text(its_text) {}
    control_name(int its_number) : number(its_number) {}
    std::string text;
    int number = 0;
};
QWidget *find_control(QWidget *dialog, const control_name &name, std::initializer_list<const char *> kinds = {"QWidget"});

// As the user would.
void click(QWidget *dialog, const control_name &name);
void type_text(QWidget *dialog, const control_name &name, const std::string &text);
void choose(QWidget *dialog, const control_name &name, const std::string &entry); // of a combo or a list
void double_click_row(QWidget *dialog, const control_name &name, int row);
void move_slider(QWidget *dialog, const control_name &name, int position);

bool is_enabled(QWidget *dialog, const control_name &name);
std::string get_text(QWidget *dialog, const control_name &name);                 // of an edit, or a label
std::vector<std::string> get_entries(QWidget *dialog, const control_name &name); // of a combo or a list
std::string get_choice(QWidget *dialog, const control_name &name);
std::string get_title(QWidget *dialog);
bool is_open(QWidget *dialog);

// While it lives no file grows beyond the size, as on a full disk.
struct file_size_limit {
    explicit file_size_limit(uint64_t size);
    ~file_size_limit();
};
