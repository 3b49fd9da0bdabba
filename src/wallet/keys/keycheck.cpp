// Whether the keys are what their records say. A record may be damaged, and an attacker who could
// write to the file may have added addresses to which the seed does not lead.
#include "wallet/wallet.h"

#include "util/log.h"
#include "wallet/keys/hdkeys.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <exception>
#include <functional>
#include <mutex>

// To check so many takes some milliseconds, in which other threads wait for the wallet.
static constexpr size_t KEYS_AT_ONCE = 100;

std::set<CKeyID> CWallet::FindBadKeys(const SecureVector& vMasterKeyIn,
                                      std::span<const CKeyID> ids) const
{
    LOCK(cs_KeyStore);
    CHDChain chain;
    const bool fSeed = OpenHDChain(vMasterKeyIn, chain);
    HDParentKeys parents(chain);
    std::set<CKeyID> bad;
    for (const CKeyID& id : ids) {
        const auto derived = mapHdPubKeys.find(id);
        const bool fSound = derived == mapHdPubKeys.end()
                                ? OpenKey(vMasterKeyIn, id).IsValid()
                                : fSeed && DeriveHDKey(parents, derived->second).IsValid();
        if (!fSound) bad.insert(id);
    }
    return bad;
}

void CWallet::NoteDamagedKeys(std::set<CKeyID> ids)
{
    // A damaged name gives no address, or a wrong one. The date of the key still has the right one.
    const auto isDated = [this](const CKeyID& id) { return mapKeyMetadata.contains(id); };
    if (!std::ranges::all_of(ids, isDated)) {
        for (const auto& [id, meta] : mapKeyMetadata) {
            if (!HaveKey(id)) ids.insert(id);
        }
        if (std::ranges::any_of(ids, isDated)) std::erase_if(ids, std::not_fn(isDated));
    }
    damagedKeys.Add(ids);
}

// A bad key that was imported as well stays. The owner is told of the others.
void CWallet::TakeOutBadKeys(const std::set<CKeyID>& bad, bool fSeed)
{
    if (bad.empty()) return;
    LOCK(cs_KeyStore);
    std::set<CKeyID> lost;
    for (const CKeyID& id : bad) {
        // The wallet's own key of that place is missing.
        if (mapHdPubKeys.erase(id) > 0 && fSeed) fKeysMissing = true;
        if (OpenKey(MasterKey(), id).IsValid()) continue;  // it was imported, too
        mapKeys.erase(id);
        mapCryptedKeys.erase(id);
        lost.insert(id);
        // The windows must no longer show it as one of the wallet's own.
        if (const CAddressBookData* entry = addressBook.Find(id)) {
            NotifyAddressBookChanged(this, id, entry->name, false, entry->purpose, CHANGE_UPDATED);
        }
    }
    NoteDamagedKeys(lost);
    CleanPool();
    fOwnershipChanged = true;
    MarkDirty();
}

void CWallet::RestoreSeed(const SecureVector& vMasterKeyIn)
{
    CHDChain chain;
    if (!GetHDChain(chain) || OpenHDChain(vMasterKeyIn, chain)) return;
    std::set<uint256> ids = {chain.GetID()};  // which may be damaged, too
    for (const auto& [id, place] : mapHdPubKeys) ids.insert(place.hdchainID);
    if (std::ranges::none_of(
            ids, [&](const uint256& id) { return RestoreHDChain(vMasterKeyIn, id, chain); })) {
        return;
    }
    LogPrintError("The wallet's seed was damaged. It was made anew from what the file has of it");
    try {
        chain.IsCrypted() ? SetCryptedHDChain(chain, false) : SetHDChain(chain, false);
    } catch (const std::exception& e) {  // it holds until the next start, which tries again
        LogPrintError("CWallet::RestoreSeed -- %s", e.what());
    }
}

void CWallet::BeginKeyCheck(const SecureVector& vMasterKeyIn)
{
    if (uncheckedKeys) return;
    uncheckedKeys.emplace();
    CHDChain chain;
    const bool fSeed = OpenHDChain(vMasterKeyIn, chain);
    if (!fSeed && IsHDEnabled()) damagedKeys.AddSeed();
    std::set<CKeyID> pooled;
    keyPool.GetAllReserveKeys(pooled);
    std::vector<CKeyID> urgent;
    const auto add = [&](const CKeyID& id, bool fLost) {
        (pooled.contains(id) || fLost ? urgent : *uncheckedKeys).push_back(id);
    };
    for (const auto& [id, place] : mapHdPubKeys) add(id, !fSeed);
    {
        LOCK(cs_KeyStore);
        for (const auto& [id, key] : mapKeys) add(id, false);
        for (const auto& [id, key] : mapCryptedKeys) add(id, false);
    }
    TakeOutBadKeys(FindBadKeys(vMasterKeyIn, urgent), fSeed);
    if (uncheckedKeys->empty()) *uncheckedKeys = urgent;  // else CheckKeys would do nothing at all
}

void CWallet::CheckPlainKeys()
{
    std::set<CKeyID> keys;
    CCryptoKeyStore::GetKeys(keys);
    TakeOutBadKeys(FindBadKeys({}, std::vector(keys.begin(), keys.end())), true);
}

bool CWallet::CheckNextKeys(std::set<CKeyID>& bad)
{
    LOCK2(cs_wallet, cs_KeyStore);
    if (!uncheckedKeys || uncheckedKeys->empty()) return false;
    const SecureVector vKey = MasterKey();  // the unlock may end at any moment
    if (IsCrypted() && vKey.empty()) return false;
    const size_t left = uncheckedKeys->size() - std::min(KEYS_AT_ONCE, uncheckedKeys->size());
    bad.merge(FindBadKeys(vKey, std::span(*uncheckedKeys).subspan(left)));
    uncheckedKeys->resize(left);
    return true;
}

void CWallet::CheckKeys()
{
    // A thread that imports keys waits here until the bad ones are out: the import would take them
    // for keys that the wallet has.
    static std::mutex oneAtATime;
    const std::lock_guard lock(oneAtATime);
    std::set<CKeyID> bad;
    if (!CheckNextKeys(bad)) return;
    while (CheckNextKeys(bad)) boost::this_thread::interruption_point();
    LOCK(cs_wallet);
    TakeOutBadKeys(bad, true);  // without the seed, its keys are gone already
    RestoreMissingKeys();
}

void CWallet::RestoreMissingKeys()
{
    if (!fKeysMissing || IsLocked(true)) return;
    try {
        RestoreHDKeys();
    } catch (const std::exception& e) {
        LogPrintError("The keys of the seed that the file lacks -- %s", e.what());
    }
}
