/*
 * Computes SHA-256 with OpenSSL, in one call or piece by piece, and turns bytes into hexadecimal
 * digits and back. A Sha256 object begins its digest when constructed, takes any number of add
 * calls and then one finish, after which its context accepts no more bytes.
 */
#include "base/hash.h"

#include <openssl/evp.h>

#include <cassert>

#include "base/sha256.h"

Hash sha256(std::string_view bytes) {
    Hash hash;
    const int done = EVP_Digest(bytes.data(), bytes.size(), hash.data(), nullptr, EVP_sha256(), nullptr);
    assert(done == 1);
    return hash;
}

Sha256::Sha256() : state_(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
    const int begun = EVP_DigestInit_ex(static_cast<EVP_MD_CTX*>(state_.get()), EVP_sha256(), nullptr);
    assert(begun == 1);
}
void Sha256::add(std::string_view bytes) {
    EVP_DigestUpdate(static_cast<EVP_MD_CTX*>(state_.get()), bytes.data(), bytes.size());
}
Hash Sha256::finish() {
    Hash hash;
    EVP_DigestFinal_ex(static_cast<EVP_MD_CTX*>(state_.get()), hash.data(), nullptr);
    return hash;
}

std::string to_hex(std::string_view bytes) {
    std::string digits;
    digits.reserve(2 * bytes.size());
    // Unsigned, because a negative char shifted right would index in front of the digits.
    for (const unsigned char byte : bytes) {
        digits += "0123456789abcdef"[byte >> 4];
        digits += "0123456789abcdef"[byte & 15];
    }
    return digits;
}

std::string to_hex(const Hash& hash) { return to_hex({reinterpret_cast<const char*>(hash.data()), hash.size()}); }

std::optional<Hash> hash_from_hex(std::string_view digits) {
    Hash hash{};
    // This check also keeps the index i / 2 below inside the hash.
    if (digits.size() != 2 * hash.size()) return {};
    for (std::size_t i = 0; i != digits.size(); ++i) {
        const std::size_t value = std::string_view("0123456789abcdef").find(digits[i]);
        if (value == std::string_view::npos) return {};
        // The second digit of a pair pushes the first into the upper half: "a7" gives 0x0a, then
        // 0xa7.
        hash[i / 2] = static_cast<std::uint8_t>(hash[i / 2] << 4 | value);
    }
    return hash;
}
