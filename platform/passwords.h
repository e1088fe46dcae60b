// Passwords are kept only as digests that can't be turned back.
#pragma once

#include <string>

namespace platform {

constexpr int password_digest_size = 64; // with its final 0

std::string digest_password(const char *password); // another one each time; "" when the system can't
bool password_matches(const char *password, const char *digest);

}
