// Where signing, the ownership test and the wallet find keys and redeem scripts.
#pragma once

#include "keys/destination.h"
#include "keys/hdchain.h"
#include "keys/key.h"
#include "keys/pubkey.h"
#include "primitives/script.h"
#include "util/sync.h"

#include <map>
#include <set>
#include <utility>

// What a holder of keys can be asked. Any thread may call.
//
// The store's lock is taken after cs_main and the wallet's lock; nothing else is locked under it,
// except by a wallet that already holds its own lock when it adds keys. A look-up that finds
// nothing gives false and leaves the result untouched.
class CKeyStore
{
public:
    virtual ~CKeyStore() = default;

    virtual bool AddKeyPubKey(const CKey& key, const CPubKey& pubkey) = 0;
    // For a key whose public key is not at hand.
    virtual bool AddKey(const CKey& key);

    virtual bool HaveKey(const CKeyID& address) const = 0;
    virtual bool GetKey(const CKeyID& address, CKey& keyOut) const = 0;
    virtual void GetKeys(std::set<CKeyID>& setAddress) const = 0;
    // Knows the keys of watched outputs, too.
    virtual bool GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const = 0;

    // Redeem scripts. One that is too long to be pushed is refused.
    virtual bool AddCScript(const CScript& redeemScript) = 0;
    virtual bool HaveCScript(const CScriptID& hash) const = 0;
    virtual bool GetCScript(const CScriptID& hash, CScript& redeemScriptOut) const = 0;

    // Output scripts that are watched without their private keys.
    virtual bool AddWatchOnly(const CScript& dest) = 0;
    virtual bool RemoveWatchOnly(const CScript& dest) = 0;
    virtual bool HaveWatchOnly(const CScript& dest) const = 0;
    virtual bool HaveWatchOnly() const = 0;

protected:
    mutable CCriticalSection cs_KeyStore;
};

// Keeps everything in memory, the private keys unencrypted.
class CBasicKeyStore : public CKeyStore
{
public:
    bool AddKeyPubKey(const CKey& key, const CPubKey& pubkey) override;
    bool HaveKey(const CKeyID& address) const override;
    bool GetKey(const CKeyID& address, CKey& keyOut) const override;
    void GetKeys(std::set<CKeyID>& setAddress) const override;
    bool GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const override;

    bool AddCScript(const CScript& redeemScript) override;
    bool HaveCScript(const CScriptID& hash) const override;
    bool GetCScript(const CScriptID& hash, CScript& redeemScriptOut) const override;

    bool AddWatchOnly(const CScript& dest) override;
    bool RemoveWatchOnly(const CScript& dest) override;
    bool HaveWatchOnly(const CScript& dest) const override;
    bool HaveWatchOnly() const override;

protected:
    std::map<CKeyID, std::pair<CPubKey, CKey>> mapKeys;
    // The public keys of watched pay-to-public-key outputs.
    std::map<CKeyID, CPubKey> mapWatchKeys;
    std::map<CScriptID, CScript> mapScripts;
    std::set<CScript> setWatchOnly;
    // For the store that derives from this one; guarded by its owner's lock.
    CHDChain hdChain;
};
