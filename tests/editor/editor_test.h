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

// As the user would.
void click(QWidget *dialog, int item);
void type_text(QWidget *dialog, int item, const std::string &text);
void choose(QWidget *dialog, int item, const std::string &entry); // of a combo or a list
void double_click_row(QWidget *dialog, int item, int row);
void move_slider(QWidget *dialog, int item, int position);

std::vector<std::string> get_entries(QWidget *dialog, int item); // of a combo or a list
std::string get_choice(QWidget *dialog, int item);
std::string get_title(QWidget *dialog);
bool is_open(QWidget *dialog);

// While it lives no file grows beyond the size, as on a full disk.
struct file_size_limit {
    explicit file_size_limit(uint64_t size);
    ~file_size_limit();
};
