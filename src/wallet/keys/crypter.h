// The encryption of the wallet's secrets.
//
// A random master key encrypts every private key and the seed. It is itself encrypted under a key
// made from the user's passphrase, and in memory in the clear only while the wallet is unlocked.
#pragma once

#include "keys/hdchain.h"
#include "keys/pubkey.h"
#include "script/keystore.h"
#include "serialize/serialize.h"
#include "util/allocators.h"
#include "util/bootclock.h"

#include <boost/signals2/signal.hpp>

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

// The size of the master key and of every key made from a passphrase.
inline constexpr size_t WALLET_CRYPTO_KEY_SIZE = 32;
inline constexpr size_t WALLET_CRYPTO_SALT_SIZE = 8;

// The master key as the wallet file holds it. To open it, key a CCrypter with the passphrase and
// these fields and decrypt vchCryptedKey.
class CMasterKey
{
public:
    std::vector<unsigned char> vchCryptedKey;
    std::vector<unsigned char> vchSalt;
    uint32_t nDerivationMethod = 0;  // the only one: see CCrypter::SetKeyFromPassphrase
    uint32_t nDeriveIterations = 25000;
    std::vector<unsigned char> vchDerivationParams;  // for other methods; empty

    bool operator==(const CMasterKey&) const = default;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vchCryptedKey, self.vchSalt, self.nDerivationMethod, self.nDeriveIterations,
                   self.vchDerivationParams);
    }
};

// Encrypts with AES-256-CBC under one key, which is wiped with the object.
class CCrypter
{
public:
    // Derives key and start value with salted, repeated SHA-512. False for 0 rounds, for a salt of
    // another size than 8 bytes and for any method but 0.
    bool SetKeyFromPassphrase(const SecureString& passphrase,
                              const std::vector<unsigned char>& vchSalt, uint32_t nRounds,
                              uint32_t nDerivationMethod);
    // Takes 32 bytes of each; the start value is the first half of vchNewIV.
    bool SetKey(const SecureVector& vchNewKey, const std::vector<unsigned char>& vchNewIV);

    // False without a key and, when decrypting, for wrong padding: most wrong keys end there.
    bool Encrypt(const SecureVector& vchPlaintext, std::vector<unsigned char>& vchCiphertext) const;
    bool Decrypt(const std::vector<unsigned char>& vchCiphertext, SecureVector& vchPlaintext) const;

private:
    SecureVector vchCipherKey = SecureVector(32);
    SecureVector vchCipherIV = SecureVector(32);
    bool fKeyReady = false;
};

// The same cipher for texts, with a key of 32 bytes and a start value of 16.
bool EncryptAES256(const SecureString& sKey, const SecureString& sPlaintext, const std::string& sIV,
                   std::string& sCiphertext);
bool DecryptAES256(const SecureString& sKey, const std::string& sCiphertext, const std::string& sIV,
                   SecureString& sPlaintext);

// A key store whose private keys and seed can be encrypted. It starts plain; once in crypted mode,
// which an empty store enters on its own, it never goes back and holds no plain key.
//
// In crypted mode it is locked, unlocked, or unlocked for coin mixing only. The last keeps the
// master key as well: callers that need the full unlock ask IsLocked(false) first.
//
// The store's lock guards keys and master key. The operations on the HD chain take no lock: callers
// hold the wallet's. It is taken before the store's, also by those who add or encrypt keys, since
// AddCryptedKey may write the wallet file.
class CCryptoKeyStore : public CBasicKeyStore
{
public:
    bool IsCrypted() const { return fCrypted; }
    // Enters crypted mode; false while there are plain keys.
    bool SetCrypted();

    // From then on the store is locked, also while its master key waits for Lock. The moment stands
    // until another is set; max() for never.
    void SetUnlockEnd(BootClock::time_point end) { unlockEnd = end; }
    BootClock::time_point GetUnlockEnd() const { return unlockEnd; }

    // fForMixing: the caller's work is allowed while the store is unlocked for mixing only.
    bool IsLocked(bool fForMixing = false) const;
    // Forgets the master key, or keeps it for mixing only. False, changing nothing, on a store that
    // cannot be encrypted because it holds plain keys.
    bool Lock(bool fAllowMixing = false);
    // False when the master key opens neither a key nor the seed. The other keys are not tried: one
    // that is damaged does not open when it is used.
    bool Unlock(const SecureVector& vMasterKeyIn, bool fForMixingOnly = false);

    bool AddKeyPubKey(const CKey& key, const CPubKey& pubkey) override;
    bool HaveKey(const CKeyID& address) const override;
    bool GetKey(const CKeyID& address, CKey& keyOut) const override;
    void GetKeys(std::set<CKeyID>& setAddress) const override;
    bool GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const override;

    // Takes an encrypted key as it is. The wallet overrides it to write its file, too.
    virtual bool AddCryptedKey(const CPubKey& vchPubKey,
                               const std::vector<unsigned char>& vchCryptedSecret);
    // Whether the seed and the encrypted keys of the other store are here as well, byte for byte.
    bool HoldsSecretsOf(const CCryptoKeyStore& other) const;

    // Encrypts all keys of a plain store. After a failure some are encrypted and all are still
    // there in the clear: the caller gives up this store.
    bool EncryptKeys(const SecureVector& vMasterKeyIn);

    // The HD chain in force, plain or encrypted; false when there is none.
    bool GetHDChain(CHDChain& hdChainRet) const;
    // Each takes only a chain of its own kind.
    bool SetHDChain(const CHDChain& chain);
    bool SetCryptedHDChain(const CHDChain& chain);
    // Encrypts the plain chain of a store in crypted mode.
    bool EncryptHDChain(const SecureVector& vMasterKeyIn);
    // The chain with its secrets in the clear, while the store is unlocked. A plain store gives
    // true and leaves hdChainRet alone.
    bool DecryptHDChain(CHDChain& hdChainRet) const;

    // After every successful Lock and Unlock, with no lock of the store held.
    boost::signals2::signal<void(CCryptoKeyStore*)> NotifyStatusChanged;

protected:
    // The chain in the clear as that master key opens it, whether or not the store is locked; that
    // of a plain store needs none. False when the seed is damaged.
    bool OpenHDChain(const SecureVector& vMasterKeyIn, CHDChain& hdChainRet) const;
    // The chain of that id, made anew from what a damaged one still holds: its words, or the seed
    // when only the id was damaged. In the form in which the store keeps it.
    bool RestoreHDChain(const SecureVector& vMasterKeyIn, const uint256& id,
                        CHDChain& hdChainRet) const;
    // As OpenHDChain, for a key. Invalid when it is not that of its address. The caller holds the
    // store's lock.
    CKey OpenKey(const SecureVector& vMasterKeyIn, const CKeyID& id) const;
    // Empty once the unlock is over. The caller holds the store's lock.
    const SecureVector& MasterKey() const;

    // Public key and encrypted private key.
    using CryptedKeyMap = std::map<CKeyID, std::pair<CPubKey, std::vector<unsigned char>>>;

    CryptedKeyMap mapCryptedKeys;
    CHDChain hdChainCrypted;
    SecureVector vMasterKey;  // empty while locked; read through MasterKey

private:
    std::atomic<BootClock::time_point> unlockEnd{BootClock::time_point::max()};
    std::atomic<bool> fCrypted{false};
    std::atomic<bool> fMixingOnly{false};
};
