#include "wallet/wallet.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "primitives/block.h"
#include "script/standard.h"
#include "util/log.h"
#include "util/options.h"
#include "util/shutdown.h"
#include "util/translation.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/servicehooks.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <tuple>
#include <utility>

// So many keys share a file transaction and one record of the HD chain's counters.
static constexpr size_t KEYS_PER_TRANSACTION = 100;

static void RequireMatch(const CKey& key, const CPubKey& pubkey, const char* maker)
{
    if (key.VerifyPubKey(pubkey)) return;
    LogPrintError("%s: a new private key does not fit its public key", maker);
    std::abort();
}

// The keys of a clock that runs ahead would look too young for the payments that they get.
CKeyMetadata CWallet::MetadataOfNewKey() const
{
    const int64_t now = GetTime();
    return CKeyMetadata(nLastTipTime != 0 ? std::min(now, nLastTipTime) : now);
}

// Moves the counters of the account in `chain` past the keys. Behind the new ones come those on the
// way that the user has imported, and with fNew those that another copy has given out: without a
// record they would look like keys that the file has lost.
std::vector<CHDPubKey> CWallet::DeriveKeys(uint32_t nAccountIndex,
                                           const std::vector<bool>& internal, CHDChain& chain,
                                           bool fNew) const
{
    HDParentKeys parents(PlainHDChain("DeriveNewChildKey"));
    CHDAccount account;
    if (!chain.GetAccount(nAccountIndex, account)) {
        throw std::runtime_error("DeriveNewChildKey: Wrong HD account!");
    }

    std::vector<CHDPubKey> keys;
    std::vector<CHDPubKey> passed;
    std::vector<CExtKey, secure_allocator<CExtKey>> child(1);
    for (const bool forChange : internal) {
        uint32_t& counter =
            forChange ? account.nInternalChainCounter : account.nExternalChainCounter;
        CHDPubKey key;
        key.hdchainID = chain.GetID();
        key.nAccountIndex = nAccountIndex;
        key.nChangeIndex = forChange ? 1 : 0;
        while (true) {
            parents.Derive(nAccountIndex, forChange, counter++, child[0]);
            if (!child[0].key.IsValid()) continue;
            key.extPubKey = child[0].Neuter();
            const CKeyID id = key.extPubKey.pubkey.GetID();
            if (!HaveKey(id) && !(fNew && IsInUse(id, {forChange, key.extPubKey.nChild}))) break;
            if (mapHdPubKeys.count(id) == 0) passed.push_back(key);
        }
        RequireMatch(child[0].key, key.extPubKey.pubkey, "DeriveNewChildKey");
        keys.push_back(key);
    }
    keys.insert(keys.end(), passed.begin(), passed.end());
    chain.SetAccount(nAccountIndex, account);
    return keys;
}

static std::vector<CKeyPool> PoolEntries(const std::vector<CPubKey>& pubkeys,
                                         const std::vector<bool>& internal)
{
    std::vector<CKeyPool> entries;
    for (size_t i = 0; i < pubkeys.size(); ++i) entries.emplace_back(pubkeys[i], internal[i]);
    return entries;
}

std::vector<CPubKey> CWallet::MakeKeys(uint32_t nAccountIndex, size_t nExternal, size_t nInternal,
                                       bool fForPool)
{
    std::vector<bool> internal(nExternal, false);
    internal.insert(internal.end(), nInternal, true);
    const std::vector<CPubKey> pubkeys = IsHDEnabled()
                                             ? MakeHDKeys(nAccountIndex, internal, fForPool)
                                             : MakeRandomKeys(internal, fForPool);
    if (fForPool) keyPool.Add(PoolEntries(pubkeys, internal));
    return pubkeys;
}

std::vector<CPubKey> CWallet::MakeHDKeys(uint32_t nAccountIndex, const std::vector<bool>& internal,
                                         bool fForPool)
{
    CHDChain chain;
    GetHDChain(chain);
    std::vector<CPubKey> pubkeys;
    CKeyMetadata meta = MetadataOfNewKey();
    if (mapHdPubKeys.empty() && !fHDChainIsNew) meta.nCreateTime = 1;
    const std::vector<CHDPubKey> keys = DeriveKeys(nAccountIndex, internal, chain, true);
    for (size_t i = 0; i < internal.size(); ++i) pubkeys.push_back(keys[i].extPubKey.pubkey);
    const auto metaOf = [&](const CHDPubKey& key) {
        const CKeyID id = key.extPubKey.pubkey.GetID();
        return HaveKey(id) ? mapKeyMetadata[id] : meta;  // an imported key keeps its date
    };

    // Blocks that were searched before may have paid those that were given out since an old copy
    // was made. The next start looks there.
    const bool fPaid = std::any_of(keys.begin() + internal.size(), keys.end(), [&](auto& key) {
        const CKeyID id = key.extPubKey.pubkey.GetID();
        return !HaveKey(id) && keyPool.usedKeys.Contains(id);
    });

    // Memory follows once everything is in the file: a key that only exists here must not be
    // handed out, and counters that ran ahead would leave a gap behind.
    FileTransaction transaction(*this, !fForPool);
    for (const CHDPubKey& key : keys) {
        if (!Store([&](CWalletDB& walletdb) { return walletdb.WriteHDPubKey(key, metaOf(key)); })) {
            throw std::runtime_error("DeriveNewChildKey: AddHDPubKey failed");
        }
    }
    if (fForPool) keyPool.Write(PoolEntries(pubkeys, internal));
    if ((fPaid && !Store([](CWalletDB& db) { return db.WriteBestBlock(CBlockLocator()); })) ||
        !Store([&](CWalletDB& walletdb) {
            return chain.IsCrypted() ? walletdb.WriteCryptedHDChain(chain)
                                     : walletdb.WriteHDChain(chain);
        }) ||
        !transaction.Commit()) {
        throw std::runtime_error("DeriveNewChildKey: SetHDChain failed");
    }

    if (fPaid) nUnscannedFrom = 0;
    chain.IsCrypted() ? SetCryptedHDChain(chain, true) : SetHDChain(chain, true);
    for (const CHDPubKey& key : keys) {
        LoadKeyMetadata(key.extPubKey.pubkey, metaOf(key));
        LoadHDPubKey(key);
        StopWatching(key.extPubKey.pubkey);
    }
    return pubkeys;
}

std::vector<CPubKey> CWallet::MakeRandomKeys(const std::vector<bool>& internal, bool fForPool)
{
    std::vector<CPubKey> pubkeys;
    const CKeyMetadata meta = MetadataOfNewKey();
    const bool compressed = CanSupportFeature(FEATURE_COMPRESSED_KEYS);
    if (compressed) SetMinVersion(FEATURE_COMPRESSED_KEYS);
    const bool ownershipChanged = fOwnershipChanged;  // nobody can have paid to these keys
    try {
        FileTransaction transaction(*this, !fForPool);
        for (size_t i = 0; i < internal.size(); ++i) {
            CKey key;
            key.MakeNewKey(compressed);
            pubkeys.push_back(key.GetPubKey());
            RequireMatch(key, pubkeys.back(), "GenerateNewKey");
            LoadKeyMetadata(pubkeys.back(), meta);
            if (!AddKeyPubKey(key, pubkeys.back())) {
                throw std::runtime_error("GenerateNewKey: AddKey failed");
            }
        }
        if (fForPool) keyPool.Write(PoolEntries(pubkeys, internal));
        if (!transaction.Commit()) throw std::runtime_error("GenerateNewKey: AddKey failed");
    } catch (...) {
        LOCK(cs_KeyStore);
        for (const CPubKey& pubkey : pubkeys) {
            mapKeys.erase(pubkey.GetID());
            mapCryptedKeys.erase(pubkey.GetID());
            mapKeyMetadata.erase(pubkey.GetID());
        }
        throw;
    }
    fOwnershipChanged = ownershipChanged;
    return pubkeys;
}

// A counter beyond that is damaged. It would have all keys up to there derived, and lead to new
// ones so far away that a wallet made from the words finds none of them.
static size_t MostKeysMade(size_t known, size_t reached)
{
    static constexpr size_t WITHOUT_KEYS = 100000;
    static constexpr size_t LAST_ONES = 100;  // of lost keys that lie anywhere, few are the last
    if (known == 0) return WITHOUT_KEYS;
    return reached + (reached - std::min(reached, known)) + LAST_ONES;
}

void CWallet::RestoreHDKeys()
{
    CHDChain chain;
    CHDAccount account;
    if (!GetHDChain(chain) || !chain.GetAccount(0, account)) return;
    std::vector<bool> missing;
    for (const bool forChange : {false, true}) {
        uint32_t& made = forChange ? account.nInternalChainCounter : account.nExternalChainCounter;
        size_t known = 0;
        size_t reached = 0;
        for (const auto& [id, key] : mapHdPubKeys) {
            if ((key.nChangeIndex != 0) != forChange) continue;
            ++known;
            reached = std::max<size_t>(reached, size_t{key.extPubKey.nChild} + 1);
        }
        made = std::min<size_t>(made, MostKeysMade(known, reached));
        missing.insert(missing.end(), made - std::min<size_t>(made, known), forChange);
    }
    chain.SetAccount(0, account);
    chain.IsCrypted() ? SetCryptedHDChain(chain, true) : SetHDChain(chain, true);
    if (missing.empty() || IsSeedLost()) return;

    if (IsLocked(true)) {
        fKeysMissing = true;
        QueueMessageBox(_("Some keys of this wallet were lost with a damaged part of its file. "
                          "They follow from its seed: unlock the wallet once and restart the "
                          "program. It will then look for payments to them."),
                        "", CClientUIInterface::STYLE_WARNING);
        return;
    }
    chain.SetAccount(0, CHDAccount());  // from the first one on, known ones are passed over
    const CKeyMetadata meta(1);
    const std::vector<CHDPubKey> keys = DeriveKeys(0, missing, chain, false);
    FileTransaction transaction(*this);
    const bool stored = Store([&](CWalletDB& walletdb) {
        return walletdb.WriteBestBlock(CBlockLocator()) &&
               std::all_of(keys.begin(), keys.end(),
                           [&](const CHDPubKey& key) { return walletdb.WriteHDPubKey(key, meta); });
    });
    if (!stored || !transaction.Commit()) {
        throw std::runtime_error("RestoreHDKeys: the keys could not be stored");
    }
    for (const CHDPubKey& key : keys) {
        LoadHDPubKey(key);
        LoadKeyMetadata(key.extPubKey.pubkey, meta);
    }
    fOwnershipChanged = true;
    LogPrintMessage("Derived %u keys again that the file had lost\n", keys.size());
}

CPubKey CWallet::GenerateNewKey(uint32_t nAccountIndex, bool fInternal)
{
    return MakeKeys(nAccountIndex, fInternal ? 0 : 1, fInternal ? 1 : 0, false).front();
}

bool CWallet::TopUpKeyPool(unsigned int kpSize)
{
    LOCK(cs_wallet);
    if (IsLocked(true)) return false;
    static constexpr size_t SEARCHED = 1000;
    const size_t least = IsHDEnabled() && fFromElsewhere ? SEARCHED : 1;
    const size_t target =
        std::max<size_t>(kpSize > 0 ? kpSize : GetNumberOption("-keypool"), least);
    const auto missing = [&](size_t count) { return target - std::min(target, count); };
    size_t nExternal = missing(keyPool.KeypoolCountExternalKeys());
    size_t nInternal = IsHDEnabled() ? missing(keyPool.KeypoolCountInternalKeys()) : 0;
    const size_t total = nExternal + nInternal;
    if (total == 0) return true;

    CWalletDB walletdb(strWalletFile);  // makes everything durable when it closes
    while (nExternal + nInternal > 0 && !ShutdownRequested()) {
        const size_t external = std::min(nExternal, KEYS_PER_TRANSACTION);
        const size_t change = std::min(nInternal, KEYS_PER_TRANSACTION - external);
        MakeKeys(0, external, change, true);
        nExternal -= external;
        nInternal -= change;
        // The few keys that follow used ones are no news.
        if (const size_t left = nExternal + nInternal; left > 0) {
            uiInterface.InitMessage(tinyformat::format(_("Loading wallet... (%3.2f %%)"),
                                                       100.f * (total - left) / total));
        }
    }
    return walletdb.Close();
}

bool CWallet::NewKeyPool()
{
    LOCK(cs_wallet);
    keyPool.Clear();
    SwitchMixingOff();  // it has used up the keys of the last backup
    if (!TopUpKeyPool()) return false;
    LogPrintMessage("CWallet::NewKeyPool rewrote keypool\n");
    return true;
}

void CWallet::ReserveKeyFromKeyPool(int64_t& nIndex, CKeyPool& keypool, bool fInternal)
{
    nIndex = -1;
    LOCK(cs_wallet);
    try {
        if (!IsLocked(true)) TopUpKeyPool();
    } catch (const std::exception& e) {
        LogPrintError("ReserveKeyFromKeyPool: %s", e.what());  // the keys in stock are good
    }
    const auto oldest = keyPool.Reserve(fInternal && IsHDEnabled());
    if (!oldest) return;
    if (!HaveKey(oldest->second.vchPubKey.GetID())) {
        throw std::runtime_error("ReserveKeyFromKeyPool: unknown key in key pool");
    }
    std::tie(nIndex, keypool) = *oldest;
}

void CWallet::CleanPool()
{
    std::set<int64_t> useless;
    for (const KeyPool::Entries* pool : {&keyPool.External(), &keyPool.Internal()}) {
        for (const auto& [nIndex, entry] : *pool) {
            const CKeyID id = entry.vchPubKey.GetID();
            const bool fLost = !HaveKey(id);
            if (!fLost && !addressBook.Find(id)) continue;
            LogPrintMessage("keypool drop %d, the key of %s is %s\n", nIndex,
                            CQuenaryAddress(id).ToString(), fLost ? "lost" : "in use");
            useless.insert(nIndex);
        }
    }
    if (!useless.empty()) keyPool.Erase(useless);
}

bool CWallet::GetKeyFromPool(CPubKey& result, bool fInternal)
{
    LOCK(cs_wallet);
    CReserveKey reserved(this);
    if (reserved.GetReservedKey(result, fInternal)) {
        reserved.KeepKey();
        return true;
    }
    if (IsLocked(true)) return false;
    result = GenerateNewKey(0, fInternal);
    keyPool.usedKeys.Add({result.GetID()});
    return true;
}

void CWallet::GetScriptForMining(std::shared_ptr<CReserveScript>& script)
{
    auto reserved = std::make_shared<CReserveKey>(this);
    CPubKey pubkey;
    if (!reserved->GetReservedKey(pubkey, false)) return;
    reserved->reserveScript = GetScriptForRawPubKey(pubkey);
    script = std::move(reserved);
}

bool CReserveKey::GetReservedKey(CPubKey& pubkey, bool fInternalIn)
{
    if (nIndex == -1) {
        CKeyPool keypool;
        pwallet->ReserveKeyFromKeyPool(nIndex, keypool, fInternalIn);
        if (nIndex == -1) return false;
        vchPubKey = keypool.vchPubKey;
    }
    pubkey = vchPubKey;
    return true;
}

void CReserveKey::KeepKey()
{
    if (nIndex == -1) return;
    LOCK(pwallet->cs_wallet);
    pwallet->keyPool.KeepKey(nIndex);
    nIndex = -1;
}

void CReserveKey::ReturnKey()
{
    if (nIndex == -1) return;
    LOCK(pwallet->cs_wallet);
    pwallet->keyPool.ReturnKey(std::exchange(nIndex, -1));
}
