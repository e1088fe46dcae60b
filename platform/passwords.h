// Passwords are kept only as digests that can't be turned back.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace platform {

std::string digest_password(const char *password); // fewer than 64 characters, others each time; "" when the system can't
bool password_matches(const char *password, const char *digest);

bool get_random_bytes(std::span<uint8_t> bytes); // fit for keys; up to 256

} // namespace platform
