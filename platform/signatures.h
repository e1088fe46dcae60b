// Ed25519 signatures: whether a file comes from the holder of a key.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace platform {

constexpr size_t signature_size = 64;

// The file ends in the signature of a short heading and all that stands before it. However large it is, it takes no
// memory of its own. The key is 64 hexadecimal digits; under any other text nothing is signed.
bool file_is_signed(std::string_view public_key, std::string_view heading, const std::string &system_path);

} // namespace platform
