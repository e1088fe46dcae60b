#include "platform/passwords.h"

#include <crypt.h>
#include <unistd.h>

namespace platform {

std::string digest_password(const char *password)
{
    char salt[CRYPT_GENSALT_OUTPUT_SIZE];
    crypt_data work{};
    if (!crypt_gensalt_rn("$5$", 0, nullptr, 0, salt, sizeof(salt)))
        return "";
    const char *digest = crypt_r(password, salt, &work);
    return digest && digest[0] == '$' ? digest : "";
}

bool password_matches(const char *password, const char *digest)
{
    crypt_data work{};
    const char *again = crypt_r(password, digest, &work);
    return again && again[0] == '$' && std::string(again) == digest;
}

bool get_random_bytes(std::span<uint8_t> bytes) { return getentropy(bytes.data(), bytes.size()) == 0; }

} // namespace platform
