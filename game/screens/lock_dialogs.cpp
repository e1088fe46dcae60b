#include "screens/lock_dialogs.h"

#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/text_fields.h"
#include "screens/dialog_backgrounds.h"
#include "screens/gore_lock.h"

#include <cstring>

namespace vask {

namespace {

enum lock_item : uint16_t { accept_item = 1, cancel_item, password_item, repeated_password_item };

struct typed_password {
    char text[64] = {};
    typed_password(dialog *owner, uint16_t item) { edit_control_get_text(owner, item, text, sizeof(text)); }
    ~typed_password() { explicit_bzero(text, sizeof(text)); }
};

// Until the entry is accepted; a refused one is emptied.
bool run_lock_dialog(tag layout, tag background, bool (*accept)(dialog *owner))
{
    dialog *owner = new_question_dialog(layout, accept_item, cancel_item);
    use_own_background(owner, background);
    set_dialog_focus(owner, password_item);
    uint16_t item;
    while ((item = wait_for_dialog_item(owner)) != cancel_item) {
        if (item != accept_item)
            continue;
        if (accept(owner))
            break;
        edit_control_set_text(owner, password_item, "");
        edit_control_set_text(owner, repeated_password_item, "");
        set_dialog_focus(owner, password_item);
    }
    dispose_dialog(owner);
    return item == accept_item;
}

} // namespace

bool set_lock_password()
{
    return run_lock_dialog("nobp"_tag, "innc"_tag, [](dialog *owner) {
        const typed_password password(owner, password_item), repeated(owner, repeated_password_item);
        return !std::strcmp(password.text, repeated.text) && store_lock_password(password.text);
    });
}

bool ask_lock_password()
{
    return run_lock_dialog(
        "nobu"_tag, "innb"_tag, [](dialog *owner) { return lock_password_matches(typed_password(owner, password_item).text); });
}

} // namespace vask
