#include "chain/chain.h"
#include "keys/address.h"
#include "keys/hdchain.h"
#include "primitives/block.h"
#include "util/log.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <db_cxx.h>

#include <algorithm>
#include <stdexcept>

namespace
{

// One record on its way into the wallet. A reader takes its fields from the streams; the type is
// read already. It gives false, or throws, when the record is damaged.
struct Record {
    CWallet& wallet;
    CDataStream& ssKey;
    CDataStream& ssValue;
    CWalletScanState& wss;
    std::string& strErr;

    bool Fail(const std::string& reason)
    {
        strErr = "Error reading wallet database: " + reason;
        return false;
    }
    template <typename T>
    T FromKey()
    {
        T field;
        ssKey >> field;
        return field;
    }
    template <typename T>
    T FromValue()
    {
        T field;
        ssValue >> field;
        return field;
    }
    CTxDestination Address() { return CQuenaryAddress(FromKey<std::string>()).Get(); }
};

bool ReadTx(Record& record)
{
    const uint256 hash = record.FromKey<uint256>();
    CWalletTx wtx = record.FromValue<CWalletTx>();
    if (wtx.GetHash() != hash) return record.Fail("CWalletTx corrupt");

    // Some old programs wrote a number from here into the flag, and a part of them more fields.
    if (wtx.fTimeReceivedIsTxTime >= 31404 && wtx.fTimeReceivedIsTxTime <= 31703) {
        const uint32_t old = wtx.fTimeReceivedIsTxTime;
        if (record.ssValue.empty()) {
            wtx.fTimeReceivedIsTxTime = 0;
            record.strErr =
                tinyformat::format("LoadWallet() repairing tx ver=%d %s", old, hash.ToString());
        } else {
            const char flag = record.FromValue<char>();
            record.FromValue<char>();
            wtx.strFromAccount = record.FromValue<std::string>();
            wtx.fTimeReceivedIsTxTime = static_cast<unsigned char>(flag);
            record.strErr = tinyformat::format("LoadWallet() upgrading tx ver=%d %d '%s' %s", old,
                                               int{flag}, wtx.strFromAccount, hash.ToString());
        }
        record.wss.vTxToUpgrade.push_back(hash);
    }

    if (wtx.nOrderPos == -1) record.wss.fNeedReorder = true;
    return record.wallet.AddToWallet(std::move(wtx), true, nullptr);
}

bool ReadAccountingEntry(Record& record)
{
    record.FromKey<std::string>();
    const uint64_t number = record.FromKey<uint64_t>();
    if (number > nAccountingEntrySeq) nAccountingEntrySeq = number;
    if (record.FromValue<CAccountingEntry>().nOrderPos == -1) record.wss.fNeedReorder = true;
    return true;
}

// The private key, and behind it the hash of both keys unless the record is very old.
bool AddPrivateKey(Record& record, const CPubKey& pubkey, const CPrivKey& privkey)
{
    uint256 hash;
    if (record.ssValue.size() >= hash.size()) record.ssValue >> hash;
    // With a damaged hash the keys themselves show whether they fit. An attacker who could write to
    // the file can have made a sound hash, too: BeginKeyCheck finds that later.
    const bool fHashed = !hash.IsNull() && hash == KeyCheckHash(pubkey, privkey);
    CKey key;
    if (!key.Load(privkey, pubkey, fHashed)) return record.Fail("CPrivKey corrupt");
    return record.wallet.LoadKey(key, pubkey) || record.Fail("LoadKey failed");
}

bool ReadKey(Record& record)
{
    const CPubKey pubkey = record.FromKey<CPubKey>();
    if (!pubkey.IsValid()) return record.Fail("CPubKey corrupt");
    ++record.wss.nPlainKeys;
    return AddPrivateKey(record, pubkey, record.FromValue<CPrivKey>());
}

bool ReadOldKey(Record& record)
{
    const CPubKey pubkey = record.FromKey<CPubKey>();
    if (!pubkey.IsValid()) return record.Fail("CPubKey corrupt");
    return AddPrivateKey(record, pubkey, record.FromValue<CWalletKey>().vchPrivKey);
}

bool ReadCryptedKey(Record& record)
{
    const CPubKey pubkey = record.FromKey<CPubKey>();
    if (!pubkey.IsValid()) return record.Fail("CPubKey corrupt");
    const auto secret = record.FromValue<std::vector<unsigned char>>();
    ++record.wss.nCryptedKeys;
    if (!record.wallet.LoadCryptedKey(pubkey, secret)) return record.Fail("LoadCryptedKey failed");
    record.wss.fEncrypted = true;
    return true;
}

bool ReadMasterKey(Record& record)
{
    const uint32_t nID = record.FromKey<uint32_t>();
    const CMasterKey masterKey = record.FromValue<CMasterKey>();
    if (!record.wallet.mapMasterKeys.emplace(nID, masterKey).second) {
        return record.Fail(tinyformat::format("duplicate CMasterKey id %u", nID));
    }
    record.wallet.nMasterKeyMaxID = std::max(record.wallet.nMasterKeyMaxID, nID);
    return true;
}

bool ReadKeyMetadata(Record& record)
{
    const CPubKey pubkey = record.FromKey<CPubKey>();
    const CKeyMetadata meta = record.FromValue<CKeyMetadata>();
    ++record.wss.nKeyMetas;
    return record.wallet.LoadKeyMetadata(pubkey, meta);
}

bool ReadWatchOnly(Record& record)
{
    const CScript script = record.FromKey<CScript>();
    if (record.FromValue<char>() == '1') record.wallet.LoadWatchOnly(script);
    record.wallet.nTimeFirstKey = 1;  // its age is unknown
    return true;
}

bool ReadScript(Record& record)
{
    record.FromKey<uint160>();
    return record.wallet.LoadCScript(record.FromValue<CScript>()) ||
           record.Fail("LoadCScript failed");
}

bool ReadHDPubKey(Record& record)
{
    const CPubKey pubkey = record.FromKey<CPubKey>();
    const CHDPubKey hdPubKey = record.FromValue<CHDPubKey>();
    if (pubkey != hdPubKey.extPubKey.pubkey) return record.Fail("CHDPubKey corrupt");
    return record.wallet.LoadHDPubKey(hdPubKey) || record.Fail("LoadHDPubKey failed");
}

bool ReadDestData(Record& record)
{
    const CTxDestination address = record.Address();
    const std::string key = record.FromKey<std::string>();
    const std::string value = record.FromValue<std::string>();
    record.wallet.addressBook[address].destdata.emplace(key, value);
    return true;
}

// The types that a load applies. It passes over all others.
const std::map<std::string, bool (*)(Record&)> READERS = {
    {"tx", ReadTx},
    {"acentry", ReadAccountingEntry},
    {"key", ReadKey},
    {"wkey", ReadOldKey},
    {"ckey", ReadCryptedKey},
    {"mkey", ReadMasterKey},
    {"keymeta", ReadKeyMetadata},
    {"watchs", ReadWatchOnly},
    {"cscript", ReadScript},
    {"hdpubkey", ReadHDPubKey},
    {"destdata", ReadDestData},
    {"name",
     [](Record& record) {
         const CTxDestination address = record.Address();
         record.ssValue >> record.wallet.addressBook[address].name;
         return true;
     }},
    {"purpose",
     [](Record& record) {
         const CTxDestination address = record.Address();
         record.ssValue >> record.wallet.addressBook[address].purpose;
         return true;
     }},
    {"defaultkey",
     [](Record& record) {
         record.ssValue >> record.wallet.vchDefaultKey;
         return true;
     }},
    {"pool",
     [](Record& record) {
         const int64_t nIndex = record.FromKey<int64_t>();
         const CKeyPool entry = record.FromValue<CKeyPool>();
         record.wallet.keyPool.Load(nIndex, entry);
         record.wallet.mapKeyMetadata.try_emplace(entry.vchPubKey.GetID(), entry.nTime);
         return true;
     }},
    {"version",
     [](Record& record) {
         const int32_t version = record.FromValue<int32_t>();
         record.wss.nFileVersion = version == 10300 ? 300 : version;
         return true;
     }},
    {"orderposnext",
     [](Record& record) {
         record.ssValue >> record.wallet.nOrderPosNext;
         return true;
     }},
    {"hdchain",
     [](Record& record) {
         return record.wallet.SetHDChain(record.FromValue<CHDChain>(), true) ||
                record.Fail("SetHDChain failed");
     }},
    {"chdchain",
     [](Record& record) {
         return record.wallet.SetCryptedHDChain(record.FromValue<CHDChain>(), true) ||
                record.Fail("SetHDCryptedChain failed");
     }},
};

// The type of the records that stand for what cannot be read. The user hears of each once, and the
// chain is searched once.
const std::string KNOWN_DAMAGE = "damaged";

struct CursorCloser {
    void operator()(Dbc* pcursor) const { pcursor->close(); }
};
using Cursor = std::unique_ptr<Dbc, CursorCloser>;

// The id of the key in the record of that name; empty when the name is damaged.
CKeyID OwnerOf(const std::string& name)
{
    CPubKey pubkey;
    try {
        std::string strType;
        CDataStream(name.begin(), name.end(), SER_DISK, CLIENT_VERSION) >> strType >> pubkey;
    } catch (const std::exception&) {
        return CKeyID();
    }
    return pubkey.IsValid() ? pubkey.GetID() : CKeyID();
}

// False when the file needs a newer program.
bool ReadMinVersion(CWalletDB& walletdb, CWallet& wallet)
{
    int nMinVersion = 0;
    if (!walletdb.Read(std::string("minversion"), nMinVersion)) return true;
    if (nMinVersion > CLIENT_VERSION) return false;
    wallet.LoadMinVersion(nMinVersion);
    return true;
}

}  // namespace

bool IsKeyRecordType(const std::string& strType)
{
    static const std::set<std::string> types = {"key",  "wkey",    "mkey",
                                                "ckey", "hdchain", "chdchain"};
    return types.count(strType) > 0;
}

bool ReadKeyValue(CWallet* pwallet, CDataStream& ssKey, CDataStream& ssValue, CWalletScanState& wss,
                  std::string& strType, std::string& strErr)
{
    try {
        ssKey >> strType;
        const auto reader = READERS.find(strType);
        if (reader == READERS.end()) return true;
        Record record{*pwallet, ssKey, ssValue, wss, strErr};
        return reader->second(record);
    } catch (const std::exception&) {
        return false;
    }
}

WalletLoadResult CWalletDB::LoadWallet(CWallet* pwallet)
{
    pwallet->vchDefaultKey = CPubKey();
    CWalletScanState wss;
    WalletLoadResult result = WALLET_LOAD_OK;
    std::vector<std::string> newDamage;
    std::set<CKeyID> damagedKeys;
    bool fTxDamaged = false;
    try {
        LOCK2(cs_main, pwallet->cs_wallet);
        if (!ReadMinVersion(*this, *pwallet)) return WALLET_LOAD_TOO_NEW;
        const auto apply = [&](CDataStream& ssKey, CDataStream& ssValue) {
            const std::string key(ssKey.begin(), ssKey.end());
            std::string strType, strErr;
            if (!ReadKeyValue(pwallet, ssKey, ssValue, wss, strType, strErr)) {
                if (strType == "key" || strType == "wkey" || strType == "ckey") {
                    damagedKeys.insert(OwnerOf(key));
                } else if (IsKeyRecordType(strType)) {
                    result = WALLET_LOAD_CORRUPT;  // without it all other keys are lost
                } else if (!Exists(std::pair(KNOWN_DAMAGE, key))) {
                    newDamage.push_back(key);
                    fTxDamaged |= strType == "tx";
                }
            }
            if (!strErr.empty()) LogPrintMessage("%s\n", strErr);
        };
        if (!ForEachRecord(apply)) return WALLET_LOAD_CORRUPT;
        if (!pwallet->mapHdPubKeys.empty() && !pwallet->IsHDEnabled()) {
            LogPrintError("The seed is missing from the wallet, so its coins cannot be spent");
            result = WALLET_LOAD_CORRUPT;
        }
        if (!damagedKeys.empty()) {
            std::set<CKeyID> sound;
            pwallet->GetKeys(sound);
            // Encrypted keys are refused beside plain ones. That is no damage to a single key.
            const bool fMixed = wss.nCryptedKeys > 0 && !pwallet->IsCrypted();
            if (fMixed || (sound.empty() && !pwallet->IsHDEnabled())) result = WALLET_LOAD_CORRUPT;
            std::erase_if(damagedKeys, [&](const CKeyID& id) { return sound.contains(id); });
            if (result != WALLET_LOAD_CORRUPT) pwallet->NoteDamagedKeys(damagedKeys);
        }
        pwallet->keyPool.NoteBackup();
    } catch (const std::exception& e) {
        LogPrintError("CWalletDB::LoadWallet: %s", e.what());
        result = WALLET_LOAD_CORRUPT;
    }
    if (result == WALLET_LOAD_OK && !newDamage.empty()) result = WALLET_LOAD_NONCRITICAL_ERROR;

    // The keys of an HD chain may be older than their dates: one restored by an older program has
    // that day on them, and a salvaged file has none.
    const unsigned int nKeys = wss.nPlainKeys + wss.nCryptedKeys;
    if (nKeys != wss.nKeyMetas || !pwallet->mapHdPubKeys.empty()) pwallet->nTimeFirstKey = 1;
    if (result == WALLET_LOAD_CORRUPT) return result;

    LogPrintMessage("nFileVersion = %d\n", wss.nFileVersion);
    LogPrintMessage("Keys: %u plaintext, %u encrypted, %u w/ metadata, %u total\n", wss.nPlainKeys,
                    wss.nCryptedKeys, wss.nKeyMetas, nKeys);

    if (fTxDamaged) WriteBestBlock(CBlockLocator());  // a scan of the chain may bring it back
    for (const std::string& key : newDamage) Write(std::pair(KNOWN_DAMAGE, key), true);
    for (const uint256& hash : wss.vTxToUpgrade) WriteTx(hash, pwallet->mapWallet.at(hash));
    if (wss.fEncrypted && (wss.nFileVersion == 40000 || wss.nFileVersion == 50000)) {
        return WALLET_LOAD_NEED_REWRITE;
    }
    if (wss.nFileVersion < CLIENT_VERSION) Write(std::string("version"), CLIENT_VERSION);
    if (wss.fNeedReorder && ReorderTransactions(pwallet) != WALLET_LOAD_OK) {
        result = WALLET_LOAD_FAIL;
    }

    LOCK2(cs_main, pwallet->cs_wallet);
    pwallet->LinkLoaded();
    pwallet->listAccountingEntries.clear();
    ListAccountCreditDebit("*", pwallet->listAccountingEntries);
    for (CAccountingEntry& entry : pwallet->listAccountingEntries) {
        pwallet->mapOrderedTx.emplace(entry.nOrderPos, CWallet::TxPair(nullptr, &entry));
    }
    return result;
}

WalletLoadResult CWalletDB::FindWalletTx(CWallet* pwallet, std::vector<uint256>& vTxHash,
                                         std::vector<CWalletTx>& vWtx)
{
    pwallet->vchDefaultKey = CPubKey();
    try {
        LOCK(pwallet->cs_wallet);
        if (!ReadMinVersion(*this, *pwallet)) return WALLET_LOAD_TOO_NEW;
        const auto collect = [&](CDataStream& ssKey, CDataStream& ssValue) {
            std::string strType;
            ssKey >> strType;
            if (strType != "tx") return;
            uint256 hash;
            CWalletTx wtx;
            try {
                ssKey >> hash;
                ssValue >> wtx;
            } catch (const std::exception& e) {
                LogPrintError("A transaction of the wallet cannot be read: %s", e.what());
                return;
            }
            vTxHash.push_back(hash);
            vWtx.push_back(wtx);
        };
        return ForEachRecord(collect) ? WALLET_LOAD_OK : WALLET_LOAD_CORRUPT;
    } catch (const std::exception& e) {
        LogPrintError("CWalletDB::FindWalletTx: %s", e.what());
        return WALLET_LOAD_CORRUPT;
    }
}

WalletLoadResult CWalletDB::ZapWalletTx(CWallet* pwallet, std::vector<CWalletTx>& vWtx)
{
    std::vector<uint256> vTxHash;
    const WalletLoadResult result = FindWalletTx(pwallet, vTxHash, vWtx);
    if (result != WALLET_LOAD_OK) return result;
    // Even after a kill, the next start looks for them in every block.
    if (!vTxHash.empty() && !WriteBestBlock(CBlockLocator())) return WALLET_LOAD_CORRUPT;
    for (size_t i = 0; i < vTxHash.size(); ++i) {
        if (!SetTxAside(vTxHash[i], vWtx[i]) || !EraseTx(vTxHash[i])) return WALLET_LOAD_CORRUPT;
    }
    return WALLET_LOAD_OK;
}

std::vector<CWalletTx> CWalletDB::ReadTxsAside()
{
    std::vector<CWalletTx> txs;
    const Cursor cursor(OpenCursor());
    CDataStream ssKey(SER_DISK, CLIENT_VERSION);
    CDataStream ssValue(SER_DISK, CLIENT_VERSION);
    ssKey << TX_ASIDE;
    unsigned int fFlags = DB_SET_RANGE;
    while (cursor && ReadAtCursor(cursor.get(), ssKey, ssValue, fFlags) == 0) {
        fFlags = DB_NEXT;
        std::string strType;
        ssKey >> strType;
        if (strType != TX_ASIDE) break;
        try {
            ssValue >> txs.emplace_back();
        } catch (const std::exception&) {
            txs.pop_back();
        }
    }
    return txs;
}

WalletLoadResult CWalletDB::ReorderTransactions(CWallet* pwallet)
{
    LOCK(pwallet->cs_wallet);
    std::list<CAccountingEntry> entries;
    ListAccountCreditDebit("", entries);
    std::vector<std::pair<int64_t, CWallet::TxPair>> byTime;
    for (auto& [hash, wtx] : pwallet->mapWallet) {
        byTime.push_back({wtx.nTimeReceived, {&wtx, nullptr}});
    }
    for (CAccountingEntry& entry : entries) byTime.push_back({entry.nTime, {nullptr, &entry}});
    std::stable_sort(byTime.begin(), byTime.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });

    // Each item without a position takes the next one, and moves those behind it up by one.
    int64_t& nOrderPosNext = pwallet->nOrderPosNext;
    nOrderPosNext = 0;
    std::vector<int64_t> taken;
    for (const auto& [time, item] : byTime) {
        const auto [wtx, entry] = item;
        int64_t& nOrderPos = wtx ? wtx->nOrderPos : entry->nOrderPos;
        if (nOrderPos == -1) {
            nOrderPos = nOrderPosNext++;
            taken.push_back(nOrderPos);
        } else {
            const int64_t shift =
                std::upper_bound(taken.begin(), taken.end(), nOrderPos) - taken.begin();
            nOrderPos += shift;
            nOrderPosNext = std::max(nOrderPosNext, nOrderPos + 1);
            if (shift == 0) continue;
        }
        if (!(wtx ? WriteTx(wtx->GetHash(), *wtx)
                  : WriteAccountingEntry(entry->nEntryNo, *entry))) {
            return WALLET_LOAD_FAIL;
        }
    }
    WriteOrderPosNext(nOrderPosNext);
    return WALLET_LOAD_OK;
}

void CWalletDB::ListAccountCreditDebit(const std::string& strAccount,
                                       std::list<CAccountingEntry>& entries)
{
    const bool fAllAccounts = strAccount == "*";
    const Cursor cursor(OpenCursor());
    if (!cursor) {
        throw std::runtime_error("CWalletDB::ListAccountCreditDebit(): cannot create DB cursor");
    }
    CDataStream ssKey(SER_DISK, CLIENT_VERSION);
    CDataStream ssValue(SER_DISK, CLIENT_VERSION);
    ssKey << std::string("acentry") << (fAllAccounts ? std::string() : strAccount) << uint64_t{0};
    for (unsigned int fFlags = DB_SET_RANGE;; fFlags = DB_NEXT) {
        const int result = ReadAtCursor(cursor.get(), ssKey, ssValue, fFlags);
        if (result == DB_NOTFOUND) return;
        if (result != 0) {
            throw std::runtime_error("CWalletDB::ListAccountCreditDebit(): error scanning DB");
        }
        std::string strType;
        CAccountingEntry entry;
        try {
            ssKey >> strType;
            if (strType != "acentry") return;
            ssKey >> entry.strAccount;
            if (!fAllAccounts && entry.strAccount != strAccount) return;
            ssKey >> entry.nEntryNo;
            ssValue >> entry;
        } catch (const std::exception& e) {
            LogPrintError("An accounting entry cannot be read: %s", e.what());
            continue;
        }
        entries.push_back(std::move(entry));
    }
}

CAmount CWalletDB::GetAccountCreditDebit(const std::string& strAccount)
{
    std::list<CAccountingEntry> entries;
    ListAccountCreditDebit(strAccount, entries);
    CAmount total = 0;
    for (const CAccountingEntry& entry : entries) total += entry.nCreditDebit;
    return total;
}
