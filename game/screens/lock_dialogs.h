// The password dialogs of the gore lock. False: cancelled.
#pragma once

namespace vask {

bool ask_new_lock_password();
bool ask_lock_password(); // true: it was the right one

} // namespace vask
