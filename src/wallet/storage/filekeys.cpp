#include "wallet/storage/filekeys.h"

#include "util/paths.h"
#include "wallet/storage/pages.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <malloc.h>

#include <algorithm>
#include <set>
#include <string_view>

namespace fs = std::filesystem;

// Passes over the known records.
static std::unique_ptr<CWallet> ReadKeysOf(const fs::path& file, bool* fSound,
                                           const std::set<SalvagedRecord>& known)
{
    if (!bitdb.Open(GetDataDir())) return nullptr;
    std::vector<SalvagedRecord> records;
    const bool fAll = bitdb.Salvage(fs::absolute(file).string(), true, records);
    if (fSound) *fSound = fAll;
    if (!fAll && records.empty()) return nullptr;

    auto keys = std::make_unique<CWallet>();
    CWalletScanState wss;
    LOCK(keys->cs_wallet);
    for (const SalvagedRecord& record : records) {
        if (known.contains(record)) continue;
        const auto& [key, value] = record;
        CDataStream ssKey(key.begin(), key.end(), SER_DISK, CLIENT_VERSION);
        CDataStream ssValue(value.begin(), value.end(), SER_DISK, CLIENT_VERSION);
        std::string type, error;
        try {
            CDataStream(ssKey) >> type;
        } catch (const std::exception&) {
            continue;
        }
        if (IsKeyRecordType(type) || type == "hdpubkey") {
            ReadKeyValue(keys.get(), ssKey, ssValue, wss, type, error);
        }
    }
    // Without the master key no passphrase opens the others.
    return keys->IsCrypted() && keys->mapMasterKeys.empty() ? std::make_unique<CWallet>()
                                                            : std::move(keys);
}

std::unique_ptr<CWallet> ReadKeysOf(const fs::path& file, bool* fSound)
{
    return ReadKeysOf(file, fSound, {});
}

bool HoldsKeysOf(const CWallet& wallet, const CWallet& other)
{
    LOCK(wallet.cs_wallet);
    CHDChain own, chain;
    wallet.GetHDChain(own);
    if (other.GetHDChain(chain) && chain.GetID() != own.GetID()) return false;
    std::set<CKeyID> keys;
    other.GetKeys(keys);
    return std::all_of(keys.begin(), keys.end(),
                       [&](const CKeyID& id) { return wallet.HaveKey(id); });
}

// Damaged keys count as not held, but their records are in the wallet's file and in each copy.
static std::set<SalvagedRecord> FindDamagedRecords(const CWallet& wallet)
{
    std::set<SalvagedRecord> records;
    LOCK(wallet.cs_wallet);
    if (wallet.damagedKeys.Get().empty()) return records;
    CWalletDB(wallet.strWalletFile, "r").ForEachRecord([&](CDataStream& key, CDataStream& value) {
        const std::string_view name(key.data(), key.size());
        if (name.starts_with("\3key") || name.starts_with("\4ckey") || name.starts_with("\4wkey")) {
            records.emplace(CSerializeData(key.begin(), key.end()),
                            CSerializeData(value.begin(), value.end()));
        }
    });
    return records;
}

bool HasOtherKeys(const fs::path& file, const CWallet& wallet)
{
    if (!BeginsLikeWallet(file)) return false;
    std::unique_ptr<CWallet> keys = ReadKeysOf(file, nullptr, FindDamagedRecords(wallet));
    const bool hasOthers = !keys || !HoldsKeysOf(wallet, *keys);
    keys.reset();
    malloc_trim(0);  // this thread's heap would keep what the whole file took
    return hasOthers;
}
