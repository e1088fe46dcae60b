// Ed25519 signatures: whether bytes come from the holder of a key.
#pragma once

#include <cstddef>
#include <string_view>

namespace platform {

constexpr size_t signature_size = 64;

// The key is 64 hexadecimal digits; under any other text nothing is signed.
bool signature_is_good(std::string_view public_key, std::string_view message, std::string_view signature);

} // namespace platform
