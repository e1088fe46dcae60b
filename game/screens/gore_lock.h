// The lock on the gore setting. Only a digest of its password is kept.
#pragma once

namespace vask {

bool lock_has_password();
bool store_lock_password(const char *password);
bool lock_password_matches(const char *password);

} // namespace vask
