// The password dialogs of the gore lock. False: cancelled.
#pragma once

namespace vask {

bool set_lock_password(); // a new one, typed twice
bool ask_lock_password(); // true: it was the right one

} // namespace vask
