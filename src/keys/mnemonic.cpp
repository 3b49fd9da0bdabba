#include "keys/mnemonic.h"

#include "crypto/sha256.h"
#include "keys/mnemonic_words.h"
#include "util/random.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cassert>
#include <string_view>

namespace
{

constexpr int BITS_PER_WORD = 11;

unsigned char Checksum(const unsigned char* entropy, size_t length)
{
    SecureVector digest(CSHA256::OUTPUT_SIZE);
    CSHA256().Write(entropy, length).Finalize(digest.data());
    return digest[0];
}

}  // namespace

SecureString CMnemonic::Generate(int strength)
{
    if (strength % 32 != 0 || strength < 128 || strength > 256) return {};
    SecureVector entropy(32);
    GetRandBytes(entropy.data(), 32);
    return FromData(entropy, strength / 8);
}

SecureString CMnemonic::FromData(const SecureVector& data, int len)
{
    if (len % 4 != 0 || len < 16 || len > 32) return {};
    SecureVector bits(data.begin(), data.begin() + len);
    bits.push_back(Checksum(data.data(), len));

    const int words = len * 3 / 4;
    SecureString mnemonic;
    mnemonic.reserve(words * 9);
    for (int word = 0; word < words; ++word) {
        int index = 0;
        for (int bit = word * BITS_PER_WORD; bit < (word + 1) * BITS_PER_WORD; ++bit) {
            index = index << 1 | (bits[bit / 8] >> (7 - bit % 8) & 1);
        }
        if (word > 0) mnemonic += ' ';
        mnemonic += mnemonicWords[index];
    }
    return mnemonic;
}

bool CMnemonic::Check(const SecureString& mnemonic)
{
    std::string_view rest = mnemonic;
    const int words = 1 + std::count(rest.begin(), rest.end(), ' ');
    if (words != 12 && words != 18 && words != 24) return false;

    SecureVector bits(33);
    for (int word = 0; word < words; ++word) {
        const std::string_view text = rest.substr(0, rest.find(' '));
        rest.remove_prefix(std::min(text.size() + 1, rest.size()));
        const auto found = std::find(mnemonicWords.begin(), mnemonicWords.end(), text);
        if (found == mnemonicWords.end()) return false;
        const int index = found - mnemonicWords.begin();
        for (int i = 0; i < BITS_PER_WORD; ++i) {
            const int bit = word * BITS_PER_WORD + i;
            bits[bit / 8] |= (index >> (BITS_PER_WORD - 1 - i) & 1) << (7 - bit % 8);
        }
    }
    const int length = words * 4 / 3;
    const int unused = 8 - words / 3;
    return bits[length] >> unused == Checksum(bits.data(), length) >> unused;
}

void CMnemonic::ToSeed(const SecureString& mnemonic, const SecureString& passphrase,
                       SecureVector& seedRet)
{
    const SecureString salt = "mnemonic" + passphrase;
    seedRet.resize(64);
    const int done = PKCS5_PBKDF2_HMAC(
        mnemonic.data(), mnemonic.size(), reinterpret_cast<const unsigned char*>(salt.data()),
        salt.size(), 2048, EVP_sha512(), seedRet.size(), seedRet.data());
    assert(done == 1 && "PKCS5_PBKDF2_HMAC");
}
