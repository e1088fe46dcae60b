#include "platform/signatures.h"

#include <algorithm>
#include <fcntl.h>
#include <memory>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

namespace platform {

namespace {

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

// The check wants its message in one piece: so the file is mapped behind a page that ends in the heading.
bool open_file_is_signed(std::string_view public_key, std::string_view heading, int descriptor)
{
    const off_t length = lseek(descriptor, 0, SEEK_END);
    const auto page_size = static_cast<size_t>(sysconf(_SC_PAGESIZE)), size = static_cast<size_t>(length);
    if (length < off_t{signature_size} || heading.size() > page_size)
        return false;
    void *area = mmap(nullptr, page_size + size, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (area == MAP_FAILED)
        return false;
    char *content = static_cast<char *>(area) + page_size, *message = content - heading.size();
    const char *signature = content + size - signature_size;
    bool is_signed = false;
    if (mprotect(area, page_size, PROT_READ | PROT_WRITE) == 0 &&
        mmap(content, size, PROT_READ, MAP_PRIVATE | MAP_FIXED, descriptor, 0) != MAP_FAILED) {
        std::ranges::copy(heading, message);
        is_signed = signature_is_good(public_key, {message, signature}, {signature, signature_size});
    }
    munmap(area, page_size + size);
    return is_signed;
}

} // namespace

bool file_is_signed(std::string_view public_key, std::string_view heading, const std::string &system_path)
{
    const int descriptor = open(system_path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    const bool is_signed = open_file_is_signed(public_key, heading, descriptor);
    close(descriptor);
    return is_signed;
}

} // namespace platform
