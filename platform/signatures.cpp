#include "platform/signatures.h"

#include <memory>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <string>

namespace platform {

bool signature_is_good(std::string_view public_key, std::string_view message, std::string_view signature)
{
    const auto bytes = [](std::string_view text) { return reinterpret_cast<const unsigned char *>(text.data()); };
    unsigned char raw_key[32];
    size_t key_size;
    if (!OPENSSL_hexstr2buf_ex(raw_key, sizeof(raw_key), &key_size, std::string(public_key).c_str(), ':'))
        return false;
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, raw_key, key_size), EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return key && check && EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
        EVP_DigestVerify(check.get(), bytes(signature), signature.size(), bytes(message), message.size()) == 1;
}

} // namespace platform
