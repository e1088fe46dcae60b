// Dialogs that a game's data may give a picture of their own. Without it they keep the usual one.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "images/collections.h"
#include "tag_files/tag_files.h"

namespace vask {

inline void use_own_background(dialog *owner, tag collection)
{
    if (find_tag(collection_group, collection) != no_tag_identifier)
        set_dialog_background(owner, collection, 0);
}

} // namespace vask
