// A dialog is a table: a list of fields, some of which hold further ones.
//
// fields.h makes the fields that show a value; here is how they are arranged and depend on each other.
#pragma once

#include "cseries/codes.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class QWidget;

namespace vask::editor {

class CTagDialog;
using procedure = std::function<void()>;

// Rules name a box or a combo by what it edits: &it.sound_tag, or {&it.flags, group_has_ending}.
struct edited_member {
    edited_member(const void *member = nullptr, uint32_t its_flag = 0) : address(member), flag(its_flag) {}
    const void *address;
    uint32_t flag; // one member holds several boxes
    bool operator==(const edited_member &) const = default;
};

// What a field does. A new kind of control derives from this and is placed with field(label, control).
struct control {
    virtual ~control() = default;
    virtual QWidget *make_widget() = 0;
    virtual void load() {}
    virtual bool check() { return true; } // false: it has told the user why, and taken the focus
    virtual void store() {}               // only what the user changed

    virtual void refill() { load(); }
    virtual void notice_change(const control &changed) {} // of any in the dialog
    virtual bool is_on() const { return true; }           // ticked, or showing a tag
    virtual tag get_chosen_tag() const { return no_tag; }

    void report_change(); // by the user: the dialog's rules run

    // While this holds, the game refuses the tag if the control shows nothing. The user may store it all the same, as he may
    // not have made yet what belongs there.
    std::function<bool()> is_required;
    bool may_stay_empty(QWidget *widget, const std::string &what) const;

    enum class shape {
        labelled,  // a line, its label in the column of labels
        own_label, // a line: check boxes and buttons
        area,      // takes what room there is, below its label
    } placed = shape::labelled;

    edited_member edited;
    int item = 0; // where it edits no member: its number for dialog_items.h

    // Set before make_widget.
    CTagDialog *dialog = nullptr;
    std::string label;
};

struct field;
using form = std::vector<field>;

struct field {
    enum class kind { control, group, column, columns, row, headed_row, tabs } is = kind::control;
    std::string label;
    std::shared_ptr<control> behaviour;
    form children;

    field(std::string text, std::shared_ptr<control> its_control);
    field(kind arrangement, std::string title, form fields);

    // Rules, also for arrangements. Disabled and hidden edits are neither checked nor stored.
    field enabled_by(edited_member other) &&; // while that box is ticked, or that combo shows a tag
    field enabled_when(std::function<bool()> holds) &&;
    field shown_by(edited_member other) &&;
    field shown_when(std::function<bool()> holds) &&;
    field required() &&; // a tag, or an element of a list
    field required_when(std::function<bool()> holds) &&;
    field on_change(procedure run) &&; // by the user: never while loading, nor for the same entry again
    field on_load(procedure run) &&;   // once all fields are loaded

    using condition = std::function<bool(CTagDialog &dialog)>;
    std::vector<condition> enabling, showing;
    std::vector<procedure> changed, loaded;
    std::vector<QWidget *> widgets; // its label too, once it is laid out
};

field group(std::string title, form fields); // in a box
field columns(std::vector<form> sides);      // side by side, each a list downward
field row(form fields);                      // on one line; the first label stands in the column of labels
field headed_row(form fields);               // the same, with its first field, a check box, as the label
field two_columns(form fields);              // the first half, and the rest beside it
field tab(std::string title, form fields);
field tabs(form pages); // of tab(...)

// The widget with all of them in it.
QWidget *lay_out_form(form &fields, CTagDialog &dialog);

void for_each_field(form &fields, const std::function<void(field &)> &visit);

} // namespace vask::editor
