#include "screens/gore_lock.h"

#include "cseries/text.h"
#include "platform/passwords.h"
#include "simulation/match/game_preferences.h"

namespace vask {

bool lock_has_password() { return game_preferences->lock_password[0] != 0; }

bool store_lock_password(const char *password)
{
    std::string digest = platform::digest_password(password);
    if (digest.empty() || digest.size() >= sizeof(game_preferences->lock_password))
        return false;
    copy_text(game_preferences->lock_password, digest.c_str());
    return true;
}

bool lock_password_matches(const char *password)
{
    return platform::password_matches(password, game_preferences->lock_password);
}

} // namespace vask
