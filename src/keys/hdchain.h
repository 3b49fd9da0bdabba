#pragma once

#include "keys/extkey.h"
#include "serialize/serialize.h"
#include "util/allocators.h"
#include "util/sync.h"
#include "util/uint256.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>

// The next child numbers that the wallet tries on an account's two chains.
struct CHDAccount {
    uint32_t nExternalChainCounter = 0;
    uint32_t nInternalChainCounter = 0;

    SERIALIZATION_OP { READ_WRITE(self.nExternalChainCounter, self.nInternalChainCounter); }
};

// The seed from which all keys of a wallet follow, with the words it came from and the counters of
// its accounts. The wallet owns it, stores it and guards it with its own lock; cs_accounts guards
// the counters alone.
//
// In its encrypted form (IsCrypted) seed, words and passphrase hold ciphertext, while the id stays
// the hash of the plain seed. A chain is null while it has no seed or no id.
class CHDChain
{
public:
    CHDChain() { SetNull(); }
    CHDChain(const CHDChain& other);
    CHDChain& operator=(CHDChain other);
    friend void swap(CHDChain& first, CHDChain& second) noexcept;

    void SetNull();
    bool IsNull() const { return vchSeed.empty() || id.IsNull(); }
    void SetCrypted(bool fCryptedIn) { fCrypted = fCryptedIn; }
    bool IsCrypted() const { return fCrypted; }
    uint256 GetID() const { return id; }

    // With fUpdateID the words make the seed and the id: false when the chain has a seed already, a
    // runtime error when the words are not a valid mnemonic; no words at all make a new mnemonic.
    // Without it the bytes are stored as they are (the wallet puts ciphertext in place).
    // The result tells whether the chain has a seed afterwards.
    bool SetMnemonic(const SecureString& ssMnemonic, const SecureString& ssMnemonicPassphrase,
                     bool fUpdateID);
    bool SetMnemonic(const SecureVector& vchMnemonicIn, const SecureVector& vchPassphraseIn,
                     bool fUpdateID);
    // False when the chain was not made from words.
    bool GetMnemonic(SecureVector& vchMnemonicRet, SecureVector& vchPassphraseRet) const;
    bool GetMnemonic(SecureString& ssMnemonicRet, SecureString& ssPassphraseRet) const;

    // The chain of these words; a null one when they are no valid mnemonic.
    static CHDChain FromMnemonic(const SecureVector& vchMnemonic,
                                 const SecureVector& vchPassphrase);

    bool SetSeed(const SecureVector& vchSeedIn, bool fUpdateID);
    SecureVector GetSeed() const { return vchSeed; }
    uint256 GetSeedHash() const;

    // The key m/44'/coin type'/account'/change, parent of all keys of one chain. Who needs several
    // children derives it once, keeps it in secure memory and derives each child from it.
    // The seed must be plain.
    void DeriveChangeExtKey(uint32_t nAccountIndex, bool fInternal, CExtKey& extKeyRet) const;
    void DeriveChildExtKey(uint32_t nAccountIndex, bool fInternal, uint32_t nChildIndex,
                           CExtKey& extKeyRet) const;

    // False for an account that does not exist. No account is ever added.
    bool GetAccount(uint32_t nAccountIndex, CHDAccount& account) const;
    bool SetAccount(uint32_t nAccountIndex, const CHDAccount& account);
    size_t CountAccounts() const;

    SERIALIZATION_OP
    {
        LOCK(self.cs_accounts);
        READ_WRITE(self.nVersion, self.id, self.fCrypted, self.vchSeed, self.vchMnemonic,
                   self.vchMnemonicPassphrase, self.mapAccounts);
    }

private:
    int32_t nVersion;
    uint256 id;
    bool fCrypted;
    SecureVector vchSeed;
    SecureVector vchMnemonic;
    SecureVector vchMnemonicPassphrase;
    std::map<uint32_t, CHDAccount> mapAccounts;
    mutable CCriticalSection cs_accounts;
};

// What the wallet file keeps of each derived key: the public key and its place in the tree.
class CHDPubKey
{
public:
    int32_t nVersion = 1;
    CExtPubKey extPubKey;
    uint256 hdchainID;
    uint32_t nAccountIndex = 0;
    uint32_t nChangeIndex = 0;  // 0 external, 1 internal

    // Such as m/44'/5'/0'/1/3.
    std::string GetKeyPath() const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.nVersion, self.extPubKey, self.hdchainID, self.nAccountIndex,
                   self.nChangeIndex);
    }
};
