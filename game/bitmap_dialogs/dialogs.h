// Dialogs: every screen of the game but the view itself.
//
// A dialog is a rectangle of the screen with a background and items, laid out by a 'bina' tag. Each item
// is a control: data of its own, served by the control_handler of its type. Only what changed is drawn
// again. The owner hears through its item-hit procedure what the player did:
//
//     dialog *menu = new_dialog("menu"_tag, menu_item_hit, nullptr, no_idle_period, dialog_is_centered);
//
// or waits for it: run_modal_dialog keeps the main loop running until an item of the newest dialog is
// hit. An item-hit procedure may dispose its own dialog, or any other.
//
// Items are named by their ids; an operation on one that doesn't exist does nothing.
//
// Today's programs don't call append_dialog_definition, remove_dialog_items_after,
// set_dialog_fill_color, bring_dialog_item_to_front, rectangle_touches_dialogs and get_dialog_overlap.
#pragma once

#include "cseries/codes.h"
#include "images/bitmaps.h"
#include "images/colors.h"
#include "images/rectangles.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace vask {

struct dialog;
struct dialog_item;
struct input_sample;

constexpr uint16_t no_item = 0xFFFF;
constexpr int16_t no_idle_period = -1;

enum dialog_flags : uint16_t {
    dialog_is_always_redrawn = 0x01, // with each frame, unless a modal dialog runs
    dialog_starts_hidden = 0x02,
    dialog_has_no_background = 0x04,
    dialog_is_centered = 0x10,
    dialog_keeps_tab = 0x20, // Tab goes to the focus item
    dialog_clears_behind = 0x40,
    dialog_blackens_screen = 0x80, // once, before it is first drawn
};

// Item layout, as 'bina' tags store it.
struct control_definition {
    tag type;
    int16_t type_word_1;
    int16_t item;
    int16_t type_word_2, type_word_3;
    uint16_t control_flags; // the type's own
    int16_t hilite;
    rectangle bounds; // in the dialog
};
static_assert(sizeof(control_definition) == 24 && offsetof(control_definition, bounds) == 16);

// Controls.

enum control_message : int16_t {
    control_create,       // make item->data from the definition and the text
    control_initialize,   // the item's flags are its own from now on
    control_dispose,      // the data is deleted afterwards
    control_track_click,  // each sample while the mouse is held, and its release. Not 0: the item was hit
    control_key,          // not 0: the key was used
    control_change_focus, // has_focus is what it becomes. Not 0: the item accepts it
    control_draw,
    control_state_changed, // enabled or visible
    control_wants_idle,    // not 0: control_idle comes with each frame
    control_idle,          // not 0: redraw the item
};

struct control_event {
    control_message message;
    dialog *owner;
    dialog_item *item;
    const control_definition *definition = nullptr; // create
    const char *text = nullptr;                     // create, initialize
    int16_t base_item = 0;                          // initialize, wants_idle
    const input_sample *sample = nullptr;           // track_click, its point in the dialog; key
    bool has_focus = false;                         // change_focus, draw
    bitmap *destination = nullptr;                  // draw: its origin is the dialog's corner
};

using control_handler = int32_t (*)(const control_event &event);

// Keeps the item's text, and is hit by a click that is released inside. Handlers pass on to it what they
// don't treat.
int32_t default_control_handler(const control_event &event);

struct control_data { // each type derives its own
    virtual ~control_data() = default;
};
struct control_text : control_data { // the default handler's
    std::string text;
};

enum dialog_item_flags : uint16_t {
    item_is_disabled = 0x01,
    item_is_hidden = 0x02,
    item_needs_redraw = 0x08,
    item_wants_idle = 0x10,
    item_flashes_when_hit = 0x20,
    item_erases_background = 0x40, // before it is redrawn alone
    item_covers_others = 0x80,     // drawn after them, while it is open
    item_precedes_clicks = 0x100,  // its hit is reported before a click beside the dialog, which ends the flash
};

struct dialog_item {
    control_handler handler;
    uint16_t id;
    uint16_t flags;   // dialog_item_flags
    uint16_t hilite;  // not 0: drawn pressed
    rectangle bounds; // in the dialog
    std::unique_ptr<control_data> data;
    int16_t key_character = NONE;   // keyboard equivalent, any case
    int16_t key_action_flag = NONE; // that must be set with it
    uint32_t user_data = 0;         // the owner's

    bool is_enabled() const { return !(flags & item_is_disabled); }
    bool is_visible() const { return !(flags & item_is_hidden); }
};

// The first registration of a type stays. False: no memory.
bool register_dialog_control_type(tag type, control_handler handler);
control_handler find_control_handler(tag type); // null when there is none

// Dialogs.

using item_hit_procedure = void (*)(dialog *owner, int16_t item);     // NONE: the idle period is over
using item_filter_procedure = bool (*)(dialog *owner, uint16_t item); // false refuses a hit

enum dialog_state : uint16_t {
    dialog_is_visible = 1,
    dialog_has_flagged_items = 2,
    dialog_has_fill_color = 4,
};

struct dialog {
    int16_t background_collection = NONE; // NONE: none
    int16_t background_sequence = 0;
    rgb_color fill_color{};
    rectangle bounds{};     // on the screen
    rectangle dirty_area{}; // on the screen
    uint16_t flags = 0;     // dialog_flags
    uint16_t state = 0;     // dialog_state
    bool is_closed = false; // disposed, and still in use by somebody up the call chain
    uint16_t tracked_item = no_item, focus_item = no_item;
    uint16_t default_item = no_item, cancel_item = no_item; // hit by Return and Escape
    uint16_t pending_hit_item = no_item;                    // flashes, and is reported then
    int32_t flash_countdown = 0;
    int16_t idle_period = no_idle_period, idle_countdown = no_idle_period; // input samples
    item_hit_procedure item_hit = nullptr;
    item_filter_procedure item_filter = nullptr;
    std::vector<std::unique_ptr<dialog_item>> items; // newest first
    owned_bitmap image;                              // on hardware devices
    bool image_has_changed = false;                  // whoever shows it clears this
};

// In a modal run the idle period is a time-out, in passes of the main loop: 0 returns after one.
// A layout that is missing or damaged gives a dialog without items: whoever opens one that must be closed looks first.
dialog *new_dialog(
    tag layout, item_hit_procedure item_hit, item_filter_procedure item_filter, int16_t idle_period, uint16_t flags);
bool dialog_layout_has_item(tag layout, uint16_t item);   // within its bounds
void dispose_dialog(dialog *owner);                       // null does nothing
void append_dialog_definition(dialog *owner, tag layout); // its items' ids follow those that are there
void add_dialog_control(dialog *owner, tag type, uint16_t item, const rectangle &bounds, const char *text);
void remove_dialog_items_after(dialog *owner, int16_t item); // all with greater ids
int32_t count_dialog_items(const dialog *owner);

void show_dialog(dialog *owner, bool is_visible);
void set_dialog_bounds(dialog *owner, const rectangle &bounds);
rectangle get_dialog_bounds(const dialog *owner);
void set_dialog_background(dialog *owner, int16_t collection, int16_t sequence);
void set_dialog_background(dialog *owner, tag collection, int16_t sequence); // loads it
void set_dialog_fill_color(dialog *owner, const rgb_color &color);

// For questions to the player: in the middle of the screen, with the items that Return and Escape hit.
dialog *new_question_dialog(tag layout, uint16_t accept_item, uint16_t cancel_item);

uint16_t run_modal_dialog(); // the item that was hit; no_item after the time-out, or when the dialog was disposed
uint16_t wait_for_dialog_item(dialog *owner); // the same, but never no_item: then it is the cancel item
bool modal_dialog_is_running();
bool dialog_takes_text(); // a text field has the focus, or a list, which goes to the row that is typed

// Interface colours of dialogs.
enum dialog_color : int16_t {
    static_text_color,
    field_text_color,
    label_color,
    selectable_row_color,
    other_row_color,
    marked_row_color,
    selected_row_fill_color,
    selected_row_text_color,
};
rgb_color get_dialog_color(int16_t color);

// Items.

dialog_item *find_dialog_item(dialog *owner, uint16_t item);
int32_t get_dialog_item_index(dialog *owner, uint16_t item); // 0: the newest; NONE
dialog_item *get_dialog_item_at_index(dialog *owner, int32_t index);
control_data *get_control_data(dialog *owner, uint16_t item);

// Null when the item is missing or of another type.
template <class data_type> data_type *get_control_data(dialog *owner, uint16_t item)
{
    return dynamic_cast<data_type *>(get_control_data(owner, item));
}

void set_dialog_item_user_data(dialog *owner, uint16_t item, uint32_t value);
uint32_t get_dialog_item_user_data(dialog *owner, uint16_t item); // the id itself when there is no such item
rectangle get_dialog_item_bounds(dialog *owner, uint16_t item);
void set_dialog_item_bounds(dialog *owner, uint16_t item, const rectangle &bounds);
void set_dialog_item_key(dialog *owner, uint16_t item, int16_t character, int16_t action_flag);
bool dialog_item_enabled(dialog *owner, uint16_t item);
bool dialog_item_visible(dialog *owner, uint16_t item);
void set_dialog_item_enabled(dialog *owner, uint16_t item, bool is_enabled);
void set_dialog_item_visible(dialog *owner, uint16_t item, bool is_visible);
dialog_item *bring_dialog_item_to_front(dialog *owner, uint16_t item);          // for the mouse; it is drawn first
bool hit_dialog_item(dialog *owner, const input_sample *sample, uint16_t item); // null: a click on its middle
void redraw_control(dialog *owner, uint16_t item);

// Changes the data of an item of that type, and draws the item anew.
template <class data_type, class change_procedure> void change_control(dialog *owner, uint16_t item, change_procedure change)
{
    if (data_type *data = get_control_data<data_type>(owner, item)) {
        change(*data);
        redraw_control(owner, item);
    }
}

uint16_t get_dialog_default_item(const dialog *owner);
void set_dialog_default_item(dialog *owner, uint16_t item);
void set_dialog_cancel_item(dialog *owner, uint16_t item);
uint16_t get_dialog_focus(const dialog *owner);
void set_dialog_focus(dialog *owner, uint16_t item);
bool advance_dialog_focus(dialog *owner, bool forward); // false: no item accepts it

// Drawing. What is invalid is drawn with the next frame.

void idle_dialogs();                                                   // before each frame
bool get_dialogs_dirty_bounds(rectangle &bounds, bool &clears_behind); // false: nothing to draw
bool draw_dialogs(bitmap &screen);                                     // false: nothing was
void draw_dialog(bitmap &destination, dialog *owner);                  // whose origin is the dialog's corner

void invalidate_dialog(dialog *owner);
void invalidate_all_dialogs();
void invalidate_dialogs_area(const rectangle &area); // of the screen

bool rectangle_touches_dialogs(const rectangle &area);
rectangle get_dialog_overlap(const rectangle &area); // with the first dialog that meets it, in the area

// Hardware devices show each dialog from an image of its own.
void render_dialog_image(dialog *owner);
struct dialog_bitmap_iterator {
    dialog *owner = nullptr; // start with null
    int16_t left, top;
    bitmap *image;
};
bool get_dialog_bitmap_info(dialog *owner, dialog_bitmap_iterator &info);
bool next_dialog_with_bitmap(dialog_bitmap_iterator &iterator);

// Input. True: a dialog used the sample.
bool dialogs_handle_action(const input_sample &sample);

} // namespace vask
