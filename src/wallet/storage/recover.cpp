#include "util/log.h"
#include "util/paths.h"
#include "util/time.h"
#include "wallet/storage/replacement.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <filesystem>
#include <optional>

namespace fs = std::filesystem;

namespace
{

std::string RecordType(const CSerializeData& key)
{
    std::string strType;
    try {
        CDataStream(key.begin(), key.end(), SER_DISK, CLIENT_VERSION) >> strType;
    } catch (const std::exception&) {
        return "";
    }
    return strType;
}

// The chain's rules cannot be asked yet: it is loaded later.
bool IsTransaction(const CSerializeData& key, const CSerializeData& value)
{
    try {
        std::string strType;
        uint256 hash;
        CWalletTx wtx;
        CDataStream(key.begin(), key.end(), SER_DISK, CLIENT_VERSION) >> strType >> hash;
        CDataStream(value.begin(), value.end(), SER_DISK, CLIENT_VERSION) >> wtx;
        return wtx.GetHash() == hash;
    } catch (const std::exception&) {
        return false;
    }
}

bool IsHDChain(const CSerializeData& key, const CSerializeData& value)
{
    const std::string strType = RecordType(key);
    if (strType != "hdchain" && strType != "chdchain") return false;
    try {
        CHDChain chain;
        CDataStream(value.begin(), value.end(), SER_DISK, CLIENT_VERSION) >> chain;
        return !chain.IsNull();
    } catch (const std::exception&) {
        return false;
    }
}

bool IsKnownVersion(const CSerializeData& value)
{
    int32_t version;
    if (value.size() != sizeof(version)) return false;
    CDataStream(value.begin(), value.end(), SER_DISK, CLIENT_VERSION) >> version;
    return version <= CLIENT_VERSION;
}

// Says which of the salvaged records belong into the new file.
class RecordFilter
{
public:
    RecordFilter(const std::vector<SalvagedRecord>& records, bool fOnlyKeys)
        : fOnlyKeys(fOnlyKeys),
          fHDChain(std::any_of(records.begin(), records.end(), [](const SalvagedRecord& record) {
              return IsHDChain(record.first, record.second);
          }))
    {
    }

    bool Keeps(const CSerializeData& key, const CSerializeData& value)
    {
        const std::string strType = RecordType(key);
        // Transactions may be lost: without these the next start looks for them in every block.
        if (strType == "bestblock" || strType == "bestblock_nomerkle") return false;
        const bool fKeys = IsKeyRecordType(strType);
        if (fKeys) {
            // A wallet is encrypted as a whole or not at all. The records in force come first:
            // secrets of the other kind are left over from before the encryption, or from one that
            // failed.
            const bool crypted = strType == "ckey" || strType == "mkey" || strType == "chdchain";
            if (!fCrypted) fCrypted = crypted;
            if (crypted != *fCrypted) return false;
        } else if (fOnlyKeys && !IsNeededToSpend(strType)) {
            return false;
        }
        if (strType == "tx") return IsTransaction(key, value);
        if (strType == "minversion" && fOnlyKeys) return IsKnownVersion(value);

        CDataStream ssKey(key.begin(), key.end(), SER_DISK, CLIENT_VERSION);
        CDataStream ssValue(value.begin(), value.end(), SER_DISK, CLIENT_VERSION);
        std::string strErr, type;
        LOCK(scratch.cs_wallet);
        if (ReadKeyValue(&scratch, ssKey, ssValue, wss, type, strErr)) {
            (strType == "mkey" ? fMasterKey : fSecrets) |= fKeys;
            return true;
        }
        // Damage to keys must not go unnoticed: the next load reports it.
        if (fKeys && !fOnlyKeys) return true;
        LogPrintMessage("WARNING: CWalletDB::Recover skipping %s: %s\n", strType, strErr);
        return false;
    }

    // Whether keys are among what was kept, and the master key that opens them.
    bool HasKeys() const { return fSecrets && (fMasterKey || !*fCrypted); }

private:
    // The version keeps programs away that would not know the keys of an HD chain.
    bool IsNeededToSpend(const std::string& strType) const
    {
        return strType == "cscript" || strType == "minversion" ||
               (strType == "hdpubkey" && fHDChain);
    }

    const bool fOnlyKeys;
    const bool fHDChain;  // without the chain its public keys are useless
    std::optional<bool> fCrypted;
    bool fSecrets = false;
    bool fMasterKey = false;
    CWallet scratch;
    CWalletScanState wss;
};

// Gives the damaged file a second name in the data directory that no other file has; empty when
// that fails.
std::string KeepAside(const fs::path& file)
{
    for (int64_t nTime = GetTime();; ++nTime) {
        const std::string name = tinyformat::format("wallet.%d.bak", nTime);
        const fs::path aside = GetDataDir() / name;
        std::error_code error;
        fs::create_hard_link(file, aside, error);
        // Not every file system has links, and none leads to another.
        if (error && error != std::errc::file_exists) fs::copy_file(file, aside, error);
        if (!error) return name;
        if (error != std::errc::file_exists) return "";
    }
}

}  // namespace

bool CWalletDB::Recover(CDBEnv& dbenv, const std::string& filename, bool fOnlyKeys)
{
    std::vector<SalvagedRecord> records;
    dbenv.Salvage(filename, true, records);
    if (records.empty()) {
        LogPrintMessage("Salvage(aggressive) found no records in %s.\n", filename);
        return false;
    }
    LogPrintMessage("Salvage(aggressive) found %u records\n", records.size());

    std::error_code error;
    const fs::path file = fs::canonical(GetDataDir() / filename, error);
    if (error) return false;
    CDBReplacement recovered(file);
    if (!recovered.IsOpen()) {
        LogPrintMessage("Cannot create database file %s\n", filename);
        return false;
    }
    RecordFilter filter(records, fOnlyKeys);
    for (const auto& [key, value] : records) {
        if (filter.Keeps(key, value) && !recovered.Add(key, value)) return false;
    }
    if (!filter.HasKeys()) {
        LogPrintMessage("No key could be salvaged from %s, so it stays as it is\n", filename);
        return false;
    }

    const std::string aside = KeepAside(file);
    if (aside.empty() || !recovered.Install()) {
        LogPrintMessage("Failed to rename %s to %s\n", filename, aside);
        return false;
    }
    LogPrintMessage("Renamed %s to %s\n", filename, aside);
    return true;
}

bool CWalletDB::Recover(CDBEnv& dbenv, const std::string& filename)
{
    return Recover(dbenv, filename, false);
}
