#include "wallet/keys/crypter.h"

#include "crypto/hash.h"
#include "util/cleanse.h"
#include "util/log.h"

#include <openssl/evp.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <tuple>
#include <utility>

namespace
{

constexpr size_t AES_BLOCK_SIZE = 16;

const unsigned char* BytesOf(std::string_view text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}

// AES-256-CBC with padding. out has room for one block more than in.
template <typename Out>
bool RunCipher(bool fEncrypt, const unsigned char* key, const unsigned char* iv,
               const unsigned char* in, size_t length, Out& out)
{
    if (length > std::numeric_limits<int>::max() - AES_BLOCK_SIZE) return false;
    out = Out();
    out.resize(length + AES_BLOCK_SIZE);
    auto* to = reinterpret_cast<unsigned char*>(out.data());
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
        EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int written = 0;
    int last = 0;
    const bool fOk =
        context &&
        EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, key, iv, fEncrypt) == 1 &&
        EVP_CipherUpdate(context.get(), to, &written, in, static_cast<int>(length)) == 1 &&
        EVP_CipherFinal_ex(context.get(), to + written, &last) == 1;
    out.resize(fOk ? written + last : 0);
    return fOk;
}

bool KeyWithIV(CCrypter& crypter, const SecureVector& vMasterKey, const uint256& iv)
{
    return crypter.SetKey(vMasterKey, std::vector<unsigned char>(iv.begin(), iv.end()));
}

bool EncryptSecretWithIV(const SecureVector& vMasterKey, const SecureVector& vchPlaintext,
                         const uint256& iv, std::vector<unsigned char>& vchCiphertext)
{
    CCrypter crypter;
    return KeyWithIV(crypter, vMasterKey, iv) && crypter.Encrypt(vchPlaintext, vchCiphertext);
}

bool DecryptSecretWithIV(const SecureVector& vMasterKey,
                         const std::vector<unsigned char>& vchCiphertext, const uint256& iv,
                         SecureVector& vchPlaintext)
{
    CCrypter crypter;
    return KeyWithIV(crypter, vMasterKey, iv) && crypter.Decrypt(vchCiphertext, vchPlaintext);
}

uint256 IVOf(const CPubKey& pubkey)
{
    return Hash(pubkey.begin(), pubkey.end());
}

bool EncryptKey(const SecureVector& vMasterKey, const CKey& key, const CPubKey& pubkey,
                std::vector<unsigned char>& vchCryptedSecret)
{
    return EncryptSecretWithIV(vMasterKey, SecureVector(key.begin(), key.end()), IVOf(pubkey),
                               vchCryptedSecret);
}

bool DecryptCryptedKey(const SecureVector& vMasterKey,
                       const std::vector<unsigned char>& vchCryptedSecret, const CPubKey& pubkey,
                       CKey& key)
{
    SecureVector secret;
    if (!DecryptSecretWithIV(vMasterKey, vchCryptedSecret, IVOf(pubkey), secret) ||
        secret.size() != CKey::SIZE) {
        return false;
    }
    key.Set(secret.begin(), secret.end(), pubkey.IsCompressed());
    return key.IsValid();
}

// The chain keeps its ciphertext in vectors of the same type as its secrets.
bool EncryptSecure(const SecureVector& vMasterKey, const uint256& iv, SecureVector& secret)
{
    std::vector<unsigned char> cipher;
    if (!EncryptSecretWithIV(vMasterKey, secret, iv, cipher)) return false;
    secret.assign(cipher.begin(), cipher.end());
    return true;
}

bool DecryptSecure(const SecureVector& vMasterKey, const uint256& iv, SecureVector& secret)
{
    const std::vector<unsigned char> cipher(secret.begin(), secret.end());
    return DecryptSecretWithIV(vMasterKey, cipher, iv, secret);
}

// Runs seed, words and passphrase of a chain through one of the two functions above. The id stays.
template <typename Function>
bool TransformSecrets(CHDChain& chain, const SecureVector& vMasterKey, Function transform)
{
    const uint256 id = chain.GetID();
    SecureVector seed = chain.GetSeed();
    if (!transform(vMasterKey, id, seed) || !chain.SetSeed(seed, false)) return false;

    SecureVector mnemonic, passphrase;
    if (!chain.GetMnemonic(mnemonic, passphrase)) return true;
    return transform(vMasterKey, id, mnemonic) &&
           (passphrase.empty() || transform(vMasterKey, id, passphrase)) &&
           chain.SetMnemonic(mnemonic, passphrase, false);
}

}  // namespace

bool CCrypter::SetKeyFromPassphrase(const SecureString& passphrase,
                                    const std::vector<unsigned char>& vchSalt, uint32_t nRounds,
                                    uint32_t nDerivationMethod)
{
    if (nRounds < 1 || vchSalt.size() != WALLET_CRYPTO_SALT_SIZE) return false;
    int length = 0;
    if (nDerivationMethod == 0 && nRounds <= std::numeric_limits<int>::max()) {
        length = EVP_BytesToKey(EVP_aes_256_cbc(), EVP_sha512(), vchSalt.data(),
                                BytesOf(passphrase), static_cast<int>(passphrase.size()),
                                static_cast<int>(nRounds), vchCipherKey.data(), vchCipherIV.data());
    }
    fKeyReady = length == static_cast<int>(WALLET_CRYPTO_KEY_SIZE);
    if (!fKeyReady) {
        memory_cleanse(vchCipherKey.data(), vchCipherKey.size());
        memory_cleanse(vchCipherIV.data(), vchCipherIV.size());
    }
    return fKeyReady;
}

bool CCrypter::SetKey(const SecureVector& vchNewKey, const std::vector<unsigned char>& vchNewIV)
{
    if (vchNewKey.size() != vchCipherKey.size() || vchNewIV.size() != vchCipherIV.size()) {
        return false;
    }
    vchCipherKey = vchNewKey;
    vchCipherIV.assign(vchNewIV.begin(), vchNewIV.end());
    fKeyReady = true;
    return true;
}

bool CCrypter::Encrypt(const SecureVector& vchPlaintext,
                       std::vector<unsigned char>& vchCiphertext) const
{
    return fKeyReady && RunCipher(true, vchCipherKey.data(), vchCipherIV.data(),
                                  vchPlaintext.data(), vchPlaintext.size(), vchCiphertext);
}

bool CCrypter::Decrypt(const std::vector<unsigned char>& vchCiphertext,
                       SecureVector& vchPlaintext) const
{
    return fKeyReady && RunCipher(false, vchCipherKey.data(), vchCipherIV.data(),
                                  vchCiphertext.data(), vchCiphertext.size(), vchPlaintext);
}

bool EncryptAES256(const SecureString& sKey, const SecureString& sPlaintext, const std::string& sIV,
                   std::string& sCiphertext)
{
    if (sKey.size() != WALLET_CRYPTO_KEY_SIZE || sIV.size() != AES_BLOCK_SIZE) {
        LogPrintMessage("crypter EncryptAES256 - Invalid key or block size: Key: %d sIV:%d\n",
                        sKey.size(), sIV.size());
        return false;
    }
    return RunCipher(true, BytesOf(sKey), BytesOf(sIV), BytesOf(sPlaintext), sPlaintext.size(),
                     sCiphertext);
}

bool DecryptAES256(const SecureString& sKey, const std::string& sCiphertext, const std::string& sIV,
                   SecureString& sPlaintext)
{
    if (sKey.size() != WALLET_CRYPTO_KEY_SIZE || sIV.size() != AES_BLOCK_SIZE) {
        LogPrintMessage("crypter DecryptAES256 - Invalid key or block size\n");
        return false;
    }
    return RunCipher(false, BytesOf(sKey), BytesOf(sIV), BytesOf(sCiphertext), sCiphertext.size(),
                     sPlaintext);
}

bool CCryptoKeyStore::SetCrypted()
{
    LOCK(cs_KeyStore);
    if (!fCrypted && !mapKeys.empty()) return false;
    fCrypted = true;
    return true;
}

const SecureVector& CCryptoKeyStore::MasterKey() const
{
    static const SecureVector none;
    return BootClock::now() < unlockEnd.load() ? vMasterKey : none;
}

bool CCryptoKeyStore::IsLocked(bool fForMixing) const
{
    if (!fCrypted) return false;
    if (!fForMixing && fMixingOnly) return true;
    LOCK(cs_KeyStore);
    return MasterKey().empty();
}

bool CCryptoKeyStore::Lock(bool fAllowMixing)
{
    // Its keys follow from a plain chain, which the crypted mode would hide.
    if (!fCrypted && !hdChain.IsNull()) return false;
    if (!SetCrypted()) return false;
    if (!fAllowMixing) {
        LOCK(cs_KeyStore);
        vMasterKey = SecureVector();
    }
    fMixingOnly = fAllowMixing;
    NotifyStatusChanged(this);
    return true;
}

bool CCryptoKeyStore::Unlock(const SecureVector& vMasterKeyIn, bool fForMixingOnly)
{
    {
        LOCK(cs_KeyStore);
        if (!SetCrypted()) return false;
        CHDChain chain;
        const bool fFits =
            std::ranges::any_of(
                mapCryptedKeys,
                [&](const auto& key) { return OpenKey(vMasterKeyIn, key.first).IsValid(); }) ||
            OpenHDChain(vMasterKeyIn, chain);
        if (!fFits) return false;
        vMasterKey = vMasterKeyIn;
    }
    fMixingOnly = fForMixingOnly;
    NotifyStatusChanged(this);
    return true;
}

CKey CCryptoKeyStore::OpenKey(const SecureVector& vMasterKeyIn, const CKeyID& id) const
{
    CPubKey pubkey;
    CKey key;
    if (!fCrypted) {
        if (const auto found = mapKeys.find(id); found != mapKeys.end()) {
            std::tie(pubkey, key) = found->second;
        }
    } else if (const auto found = mapCryptedKeys.find(id); found != mapCryptedKeys.end()) {
        pubkey = found->second.first;
        DecryptCryptedKey(vMasterKeyIn, found->second.second, pubkey, key);
    }
    return key.IsValid() && key.GetPubKey() == pubkey ? key : CKey();
}

bool CCryptoKeyStore::AddKeyPubKey(const CKey& key, const CPubKey& pubkey)
{
    LOCK(cs_KeyStore);
    if (!fCrypted) return CBasicKeyStore::AddKeyPubKey(key, pubkey);
    if (IsLocked(true)) return false;
    std::vector<unsigned char> vchCryptedSecret;
    return EncryptKey(MasterKey(), key, pubkey, vchCryptedSecret) &&
           AddCryptedKey(pubkey, vchCryptedSecret);
}

bool CCryptoKeyStore::AddCryptedKey(const CPubKey& vchPubKey,
                                    const std::vector<unsigned char>& vchCryptedSecret)
{
    LOCK(cs_KeyStore);
    if (!SetCrypted()) return false;
    mapCryptedKeys[vchPubKey.GetID()] = {vchPubKey, vchCryptedSecret};
    return true;
}

bool CCryptoKeyStore::HoldsSecretsOf(const CCryptoKeyStore& other) const
{
    LOCK2(cs_KeyStore, other.cs_KeyStore);
    CHDChain own, chain;
    GetHDChain(own);
    other.GetHDChain(chain);
    return own.GetSeed() == chain.GetSeed() &&
           std::ranges::includes(mapCryptedKeys, other.mapCryptedKeys);
}

bool CCryptoKeyStore::HaveKey(const CKeyID& address) const
{
    LOCK(cs_KeyStore);
    return fCrypted ? mapCryptedKeys.count(address) > 0 : CBasicKeyStore::HaveKey(address);
}

bool CCryptoKeyStore::GetKey(const CKeyID& address, CKey& keyOut) const
{
    LOCK(cs_KeyStore);
    const CKey key = OpenKey(MasterKey(), address);
    if (key.IsValid()) keyOut = key;
    return key.IsValid();
}

void CCryptoKeyStore::GetKeys(std::set<CKeyID>& setAddress) const
{
    LOCK(cs_KeyStore);
    if (!fCrypted) {
        CBasicKeyStore::GetKeys(setAddress);
        return;
    }
    setAddress.clear();
    for (const auto& entry : mapCryptedKeys) setAddress.insert(setAddress.end(), entry.first);
}

bool CCryptoKeyStore::GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const
{
    LOCK(cs_KeyStore);
    if (const auto plain = mapKeys.find(address); plain != mapKeys.end()) {
        const auto& [pubkey, key] = plain->second;
        if (key.GetPubKey() != pubkey) return false;
        vchPubKeyOut = pubkey;
        return true;
    }
    const auto found = mapCryptedKeys.find(address);
    if (found == mapCryptedKeys.end()) return CBasicKeyStore::GetPubKey(address, vchPubKeyOut);
    vchPubKeyOut = found->second.first;
    return true;
}

bool CCryptoKeyStore::EncryptKeys(const SecureVector& vMasterKeyIn)
{
    LOCK(cs_KeyStore);
    if (!mapCryptedKeys.empty() || fCrypted) return false;
    fCrypted = true;
    for (const auto& [id, pair] : mapKeys) {
        const auto& [pubkey, key] = pair;
        std::vector<unsigned char> vchCryptedSecret;
        if (!EncryptKey(vMasterKeyIn, key, pubkey, vchCryptedSecret) ||
            !AddCryptedKey(pubkey, vchCryptedSecret)) {
            return false;
        }
    }
    mapKeys.clear();
    return true;
}

bool CCryptoKeyStore::GetHDChain(CHDChain& hdChainRet) const
{
    hdChainRet = fCrypted ? hdChainCrypted : hdChain;
    return !hdChainRet.IsNull();
}

bool CCryptoKeyStore::SetHDChain(const CHDChain& chain)
{
    if (fCrypted || chain.IsCrypted()) return false;
    hdChain = chain;
    return true;
}

bool CCryptoKeyStore::SetCryptedHDChain(const CHDChain& chain)
{
    if (!SetCrypted() || !chain.IsCrypted()) return false;
    hdChainCrypted = chain;
    return true;
}

bool CCryptoKeyStore::EncryptHDChain(const SecureVector& vMasterKeyIn)
{
    if (!fCrypted) return false;
    if (!hdChainCrypted.IsNull() || hdChainCrypted.IsCrypted()) return true;
    if (hdChain.GetID() != hdChain.GetSeedHash()) return false;
    CHDChain crypted = hdChain;
    if (!TransformSecrets(crypted, vMasterKeyIn, EncryptSecure)) return false;
    crypted.SetCrypted(true);
    hdChainCrypted = crypted;
    hdChain.SetNull();
    return true;
}

bool CCryptoKeyStore::DecryptHDChain(CHDChain& hdChainRet) const
{
    return !fCrypted || OpenHDChain(MasterKey(), hdChainRet);
}

bool CCryptoKeyStore::OpenHDChain(const SecureVector& vMasterKeyIn, CHDChain& hdChainRet) const
{
    CHDChain plain;
    if (!GetHDChain(plain) || plain.IsCrypted() != fCrypted ||
        (fCrypted && !TransformSecrets(plain, vMasterKeyIn, DecryptSecure)) ||
        plain.GetSeedHash() != plain.GetID()) {
        return false;
    }
    plain.SetCrypted(false);
    hdChainRet = plain;
    return true;
}

bool CCryptoKeyStore::RestoreHDChain(const SecureVector& vMasterKeyIn, const uint256& id,
                                     CHDChain& hdChainRet) const
{
    CHDChain damaged;
    if (!GetHDChain(damaged)) return false;
    const auto open = [&](SecureVector& secret) {
        return secret.empty() || !fCrypted || DecryptSecure(vMasterKeyIn, id, secret);
    };
    SecureVector seed = damaged.GetSeed();
    SecureVector words, passphrase;
    CHDChain chain;
    if (damaged.GetMnemonic(words, passphrase) && open(words) && open(passphrase)) {
        chain = CHDChain::FromMnemonic(words, passphrase);
    }
    if (chain.GetID() != id) {
        chain.SetNull();
        if (!open(seed) || !chain.SetSeed(seed, true) || chain.GetID() != id) return false;
    }
    CHDAccount account;
    damaged.GetAccount(0, account);
    chain.SetAccount(0, account);
    if (fCrypted && !TransformSecrets(chain, vMasterKeyIn, EncryptSecure)) return false;
    chain.SetCrypted(fCrypted);
    hdChainRet = chain;
    return true;
}
