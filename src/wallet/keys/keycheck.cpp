// Whether the keys are what their records say. A record may be damaged, and whoever could write to
// the file may have put addresses into it to which the seed does not lead.
#include "wallet/wallet.h"

#include "script/ismine.h"
#include "util/log.h"
#include "util/threads.h"
#include "wallet/keys/hdkeys.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <exception>
#include <mutex>
#include <utility>

// To read so many holds the wallet up for some milliseconds. They are checked behind that.
static constexpr size_t KEYS_AT_ONCE = 4000;

std::vector<KeyPair> CWallet::ReadKeys(const SecureVector& vMasterKeyIn,
                                       std::span<const CKeyID> ids) const
{
    CHDChain chain;
    const bool fSeed = OpenHDChain(vMasterKeyIn, chain);
    HDParentKeys parents(chain);
    std::vector<CExtKey, secure_allocator<CExtKey>> child(1);
    std::vector<KeyPair> keys;
    keys.reserve(ids.size());
    for (const CKeyID& id : ids) {
        const auto found = mapHdPubKeys.find(id);
        if (found == mapHdPubKeys.end()) {
            keys.push_back(ReadKey(vMasterKeyIn, id));
            continue;
        }
        const CHDPubKey& place = found->second;
        keys.emplace_back(place.extPubKey.pubkey, CKey());
        if (!fSeed) continue;
        parents.Derive(place.nAccountIndex, place.nChangeIndex != 0, place.extPubKey.nChild,
                       child[0]);
        keys.back().second = child[0].key;
    }
    return keys;
}

std::set<CKeyID> CWallet::FindBadKeys(const SecureVector& vMasterKeyIn,
                                      std::span<const CKeyID> ids) const
{
    LOCK(cs_KeyStore);
    std::vector<char> bad(ids.size());
    ShareAmongCores(ids.size(), [&](size_t begin, size_t end) {
        for (const size_t i :
             FindMismatches(ReadKeys(vMasterKeyIn, ids.subspan(begin, end - begin)))) {
            bad[begin + i] = true;
        }
    });
    std::set<CKeyID> found;
    for (size_t i = 0; i < ids.size(); ++i) {
        if (bad[i]) found.insert(ids[i]);
    }
    return found;
}

// He may also have filed his own address among those at which the wallet is paid. From now on it
// counts as one to pay to.
static void DisownAddresses(CWallet& wallet)
{
    for (auto& [address, entry] : wallet.mapAddressBook) {
        const bool fReceives =
            entry.purpose.empty() || entry.purpose == "unknown" || entry.purpose == "receive";
        if (!fReceives || IsMine(wallet, address) == MINE_SPENDABLE) continue;
        entry.purpose = "send";
        wallet.NotifyAddressBookChanged(&wallet, address, entry.name, false, entry.purpose,
                                        CHANGE_UPDATED);
    }
}

// What is sound stays. Of the rest the owner is told.
void CWallet::TakeOutBadKeys(const std::set<CKeyID>& bad, bool fSeed)
{
    if (!bad.empty()) {
        LOCK(cs_KeyStore);
        std::set<CKeyID> lost;
        for (const CKeyID& id : bad) {
            // The wallet's own key of that place is missing.
            if (mapHdPubKeys.erase(id) > 0 && fSeed) fKeysMissing = true;
            if (OpenKey(MasterKey(), id).IsValid()) continue;  // it was imported, too
            mapKeys.erase(id);
            mapCryptedKeys.erase(id);
            lost.insert(id);
        }
        NoteDamagedKeys(lost);
        CleanPool();
        fOwnershipChanged = true;
        MarkDirty();
    }
    // Once before the keys are checked, for addresses that nobody claims, and once after it.
    if (IsCrypted()) DisownAddresses(*this);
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
    std::vector<CKeyID> urgent;
    const auto add = [&](const CKeyID& id, bool fLost) {
        const auto pooled = mapPoolKeys.find(id);
        const bool fNext = pooled != mapPoolKeys.end() && IsPooled(pooled->second);
        (fNext || fLost ? urgent : *uncheckedKeys).push_back(id);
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
    std::vector<CKeyID> ids;
    std::vector<KeyPair> keys;
    {
        LOCK2(cs_wallet, cs_KeyStore);
        if (!uncheckedKeys || uncheckedKeys->empty()) return false;
        const SecureVector vKey = MasterKey();  // the unlock may end at any moment
        if (IsCrypted() && vKey.empty()) return false;
        const size_t count = std::min(KEYS_AT_ONCE, uncheckedKeys->size());
        ids.assign(uncheckedKeys->end() - count, uncheckedKeys->end());
        keys = ReadKeys(vKey, ids);
        uncheckedKeys->resize(uncheckedKeys->size() - count);
    }
    for (const size_t i : FindMismatches(keys)) bad.insert(ids[i]);
    return true;
}

void CWallet::CheckKeys()
{
    // Whoever imports keys waits here until the bad ones are out: they pass for keys that the
    // wallet has.
    static std::mutex oneAtATime;
    const std::lock_guard lock(oneAtATime);
    std::set<CKeyID> bad;
    if (!CheckNextKeys(bad)) return;
    while (CheckNextKeys(bad)) boost::this_thread::interruption_point();
    {
        LOCK(cs_wallet);
        TakeOutBadKeys(bad, true);  // without the seed, its keys are gone already
        RestoreMissingKeys();
    }
    NameDamagedKeys();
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
