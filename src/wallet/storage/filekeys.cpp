#include "wallet/storage/filekeys.h"

#include "util/paths.h"
#include "util/shutdown.h"
#include "wallet/storage/pages.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <malloc.h>

#include <algorithm>
#include <fstream>
#include <set>
#include <stdexcept>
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
    const bool fSameForm = wallet.IsCrypted() == other.IsCrypted();
    CHDChain own, chain;
    wallet.GetHDChain(own);
    if (other.GetHDChain(chain) &&
        (chain.GetID() != own.GetID() || (fSameForm && chain.GetSeed() != own.GetSeed()))) {
        return false;
    }
    std::set<CKeyID> keys;
    other.GetKeys(keys);
    return std::all_of(keys.begin(), keys.end(), [&](const CKeyID& id) {
        return wallet.HaveKey(id) &&
               (!fSameForm || wallet.GetCryptedSecret(id) == other.GetCryptedSecret(id));
    });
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

namespace
{

// The beginnings of a stored private key, with and without a compressed public key, up to the 32
// secret bytes.
constexpr std::string_view COMPRESSED_KEY("\x30\x81\xd3\x02\x01\x01\x04\x20", 8);
constexpr std::string_view LONG_KEY("\x30\x82\x01\x13\x02\x01\x01\x04\x20", 9);
// A stored HD chain begins with its version. Behind the seed's hash stand 0 for "not encrypted" and
// the length of the seed.
constexpr std::string_view HD_CHAIN("\x01\x00\x00\x00", 4);
constexpr size_t HD_CRYPTED = 36;
constexpr std::string_view DUMP = "# Wallet dump created by ";
constexpr size_t MAX_SECRET = 4096;

class SecretFinder
{
public:
    explicit SecretFinder(const CWallet& wallet) : wallet(wallet)
    {
        LOCK(wallet.cs_wallet);
        wallet.GetHDChain(own);
    }

    // Secrets that begin in the first `length` bytes.
    void Search(std::string_view bytes, size_t length)
    {
        const auto forEach = [&](std::string_view mark, auto look) {
            for (size_t at = 0; (at = bytes.find(mark, at)) < length; ++at) look(bytes.substr(at));
        };
        forEach(COMPRESSED_KEY, [&](std::string_view at) { SeeKey(at, COMPRESSED_KEY, true); });
        forEach(LONG_KEY, [&](std::string_view at) { SeeKey(at, LONG_KEY, false); });
        forEach(DUMP, [&](std::string_view) { Note(false); });  // only its owner removes it
        forEach(HD_CHAIN, [&](std::string_view at) { SeeHDChain(at.substr(0, MAX_SECRET)); });
    }

    ClearSecrets found = ClearSecrets::NONE;

private:
    void Note(bool held)
    {
        found = held && found != ClearSecrets::FOREIGN ? ClearSecrets::HELD : ClearSecrets::FOREIGN;
    }

    void SeeKey(std::string_view at, std::string_view mark, bool compressed)
    {
        if (at.size() < mark.size() + 32) return;
        const auto* const secret = reinterpret_cast<const unsigned char*>(at.data() + mark.size());
        CKey key;
        key.Set(secret, secret + 32, compressed);
        if (key.IsValid()) Note(wallet.HaveKey(key.GetPubKey().GetID()));
    }

    void SeeHDChain(std::string_view at)
    {
        if (at.size() <= HD_CRYPTED + 1 || at[HD_CRYPTED] != 0 || at[HD_CRYPTED + 1] == 0) return;
        try {
            CHDChain chain;
            CDataStream(at.begin(), at.end(), SER_DISK, CLIENT_VERSION) >> chain;
            if (chain.GetSeedHash() == chain.GetID()) Note(chain.GetID() == own.GetID());
        } catch (const std::exception&) {  // it only looked like one
        }
    }

    const CWallet& wallet;
    CHDChain own;
};

}  // namespace

ClearSecrets FindClearSecrets(const fs::path& file, const CWallet& wallet)
{
    constexpr size_t STEP = 1 << 20;
    std::ifstream stream(file, std::ios::binary);
    SecretFinder finder(wallet);
    CSerializeData bytes;  // wiped when freed
    size_t kept = 0;
    while (stream && finder.found != ClearSecrets::FOREIGN && !ShutdownRequested()) {
        bytes.resize(kept + STEP);
        stream.read(bytes.data() + kept, STEP);
        const size_t size = kept + stream.gcount();
        kept = stream ? MAX_SECRET : 0;
        finder.Search({bytes.data(), size}, size - kept);
        std::copy(bytes.begin() + (size - kept), bytes.begin() + size, bytes.begin());
    }
    if (!stream.eof() && finder.found != ClearSecrets::FOREIGN) {
        throw std::runtime_error("Cannot read " + file.string());
    }
    return finder.found;
}
