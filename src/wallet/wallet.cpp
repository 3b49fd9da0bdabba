#include "wallet/wallet.h"

#include "chain/chain.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/shutdown.h"
#include "util/translation.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/backupdir.h"
#include "wallet/storage/filekeys.h"
#include "wallet/storage/filelock.h"
#include "wallet/storage/replacement.h"
#include "wallet/storage/store.h"

#include <boost/thread/thread.hpp>

#include <filesystem>
#include <system_error>
#include <vector>

namespace fs = std::filesystem;

CWallet* pwalletMain = nullptr;

// The keys of the pool's records begin with this: the type's name with its length.
static const char* const POOL_RECORDS = "\x04pool";

bool IsCandyClaimInput(const CTxIn& txin)
{
    if (!txin.scriptSig.empty()) return false;
    LOCK(cs_main);
    return pcoinsTip && IsCandyClaim(txin, *pcoinsTip);
}

CWallet::CWallet() = default;

CWallet::CWallet(const std::string& strWalletFileIn) : WalletFile(strWalletFileIn) {}

CWallet::~CWallet() = default;

// Damaged logs keep the environment from opening. Sound ones may hold what the file lacks, so they
// stay whenever something else was the reason.
static bool OpenWithoutLogs(const fs::path& dataDir, std::string& warning)
{
    if (bitdb.Refusal() != 0) return false;
    const fs::path logs = dataDir / "database";
    const fs::path aside = dataDir / tinyformat::format("database.%d.bak", GetTime());
    std::error_code error;
    fs::rename(logs, aside, error);
    if (error) return bitdb.Open(dataDir);
    LogPrintMessage("Moved old %s to %s. Retrying.\n", logs.string(), aside.string());
    if (bitdb.Open(dataDir)) {
        for (const fs::path& file : fs::directory_iterator(aside, error)) {
            if (!IsDatabaseLog(file)) fs::rename(file, logs / file.filename(), error);
        }
        warning += tinyformat::format(
            _("Warning: The wallet's logs are damaged or belong to another file, and are now in "
              "%s. The latest changes may be missing: if your balance or transactions are "
              "incorrect you should restore from a backup."),
            aside.string());
        return true;
    }
    fs::remove_all(logs, error);
    fs::rename(aside, logs, error);
    return false;
}

static bool HasKeys(const fs::path& file)
{
    if (!fs::exists(file)) return false;
    const std::unique_ptr<CWallet> keys = ReadKeysOf(file);
    return !keys || !HoldsKeysOf(CWallet(), *keys);
}

// An empty wallet takes its place, unless this is the first start.
static void WarnOfLostWallet(const fs::path& file, std::string& warning)
{
    const std::string backups = LeadToBackups(file);
    if (backups.empty()) return;
    warning += tinyformat::format(_("Warning: %s is missing or empty, so a new wallet is made."),
                                  file.string());
    warning += backups;
}

void CWallet::Verify(const std::string& walletFile, std::string& warningString,
                     std::string& errorString)
{
    const fs::path dataDir = GetDataDir();
    const fs::path file = dataDir / walletFile;
    if (!AwaitLock([&] { return LockWalletFile(file); })) {
        errorString += tinyformat::format(_("Another program uses the wallet %s."), file.string());
        return;
    }
    if (!bitdb.Open(dataDir) && !OpenWithoutLogs(dataDir, warningString)) {
        errorString += tinyformat::format(_("Error initializing wallet database environment %s!"),
                                          dataDir.string());
        if (const int refusal = bitdb.Refusal(); refusal != 0) {
            errorString += " " + std::generic_category().message(refusal);
        }
        return;
    }

    if (const fs::path copy = CDBReplacement::NameFor(file.string());
        !fs::exists(file) && HasKeys(copy)) {
        errorString += tinyformat::format(
            _("Wallet file %s is missing, but there is an unfinished copy of it, %s. Restore the "
              "wallet from a backup, or rename the copy."),
            file.string(), copy.string());
        return;
    }

    const auto failSalvage = [&] {
        errorString += _("wallet.dat corrupt, salvage failed") + LeadToBackups(file);
    };
    if (GetBoolOption("-salvagewallet") && !CWalletDB::Recover(bitdb, walletFile, true)) {
        return failSalvage();
    }

    if (!fs::exists(file) || fs::is_empty(file)) {
        WarnOfLostWallet(file, warningString);
        return;
    }
    switch (bitdb.Verify(walletFile, &CWalletDB::Recover)) {
        case CDBEnv::RECOVERY_SUCCEEDED:
            warningString += tinyformat::format(
                _("Warning: wallet.dat corrupt, data salvaged! Original wallet.dat saved as "
                  "wallet.{timestamp}.bak in %s; if your balance or transactions are incorrect you "
                  "should restore from a backup."),
                dataDir.string());
            break;
        case CDBEnv::RECOVERY_FAILED:
            failSalvage();
            break;
        case CDBEnv::VERIFY_PASSED:
            break;
    }
}

void CWallet::Flush(bool shutdown)
{
    bitdb.Flush(shutdown);
}

void CWallet::RewriteWithoutKeyPool()
{
    if (!CDB::Rewrite(strWalletFile, POOL_RECORDS)) return;
    LOCK(cs_wallet);
    keyPool.Clear();
}

WalletLoadResult CWallet::LoadWallet(bool& fFirstRunRet)
{
    if (!fFileBacked) return WALLET_LOAD_OK;
    fFirstRunRet = false;
    const WalletLoadResult result = CWalletDB(strWalletFile, "cr+").LoadWallet(this);
    if (result == WALLET_LOAD_NEED_REWRITE) RewriteWithoutKeyPool();
    {
        LOCK2(cs_main, cs_wallet);
        fOwnershipChanged = true;  // the first question about coins finds them
        // The record of the next position may be lost or older than the others.
        if (!mapOrderedTx.empty()) {
            nOrderPosNext = std::max(nOrderPosNext, mapOrderedTx.rbegin()->first + 1);
        }
    }
    if (result == WALLET_LOAD_OK || result == WALLET_LOAD_NONCRITICAL_ERROR) {
        FinishEncryption();
        LOCK2(cs_main, cs_wallet);
        if (const CBlockIndex* tip = chainActive.Tip()) nLastTipTime = tip->GetBlockTime();
        if (!IsCrypted()) {  // an encrypted one waits for its first unlock
            RestoreSeed({});
            BeginKeyCheck({});
        }
        RestoreHDKeys();
        CleanPool();
        ReadUsedKeys();
    }
    if (result != WALLET_LOAD_OK) return result;

    std::set<CKeyID> keys;
    GetKeys(keys);
    fFirstRunRet = keys.empty() && !IsHDEnabled() && !HaveWatchOnly() && mapWallet.empty();
    uiInterface.LoadWallet(this);
    return WALLET_LOAD_OK;
}

WalletLoadResult CWallet::ZapWalletTx(bool fKeepNotes)
{
    if (!fFileBacked) return WALLET_LOAD_OK;
    std::vector<CWalletTx> zapped;
    const WalletLoadResult result = CWalletDB(strWalletFile, "cr+").ZapWalletTx(this, zapped);
    if (result == WALLET_LOAD_NEED_REWRITE) RewriteWithoutKeyPool();
    if (result == WALLET_LOAD_OK && !fKeepNotes) {
        CWalletDB walletdb(strWalletFile);
        for (const CWalletTx& old : walletdb.ReadTxsAside()) walletdb.EraseTxAside(old.GetHash());
    }
    return result;
}

bool CWallet::SetMinVersion(WalletFeature version, CWalletDB* pwalletdb, bool fExplicit)
{
    LOCK(cs_wallet);
    if (nWalletVersion >= version) return true;
    if (fExplicit && version > nWalletMaxVersion) version = FEATURE_LATEST;
    nWalletVersion = version;
    nWalletMaxVersion = std::max<int>(nWalletMaxVersion, version);

    if (nWalletVersion > FEATURE_ENCRYPTION) {
        Store([this](CWalletDB& db) { return db.WriteMinVersion(nWalletVersion); }, pwalletdb);
    }
    return true;
}

bool CWallet::SetMaxVersion(int version)
{
    LOCK(cs_wallet);
    if (nWalletVersion > version) return false;
    nWalletMaxVersion = version;
    return true;
}

void CWallet::LoadMinVersion(int version)
{
    nWalletVersion = version;
    nWalletMaxVersion = std::max(nWalletMaxVersion, version);
}

bool CWallet::CanSupportFeature(WalletFeature feature) const
{
    return nWalletMaxVersion >= feature;
}

const CWalletTx* CWallet::GetWalletTx(const uint256& hash) const
{
    LOCK(cs_wallet);
    const auto found = mapWallet.find(hash);
    return found == mapWallet.end() ? nullptr : &found->second;
}

void CWallet::MarkDirty()
{
    LOCK(cs_wallet);
    for (auto& [hash, wtx] : mapWallet) {
        boost::this_thread::interruption_point();
        wtx.MarkDirty();
    }
    accountSums.Forget();
}

bool CWallet::IsSpent(const uint256& hash, unsigned int n) const
{
    const auto [begin, end] = mapTxSpends.equal_range(COutPoint(hash, n));
    return std::any_of(begin, end, [](const auto& spend) {
        const int depth = spend.second->GetDepthInMainChain();
        return depth > 0 || (depth == 0 && !spend.second->IsAbandoned());
    });
}

std::set<uint256> CWallet::GetConflicts(const uint256& txid) const
{
    std::set<uint256> conflicts;
    const auto found = mapWallet.find(txid);
    if (found == mapWallet.end()) return conflicts;
    for (const CTxIn& txin : found->second.vin) {
        if (mapTxSpends.count(txin.prevout) <= 1) continue;
        const auto [begin, end] = mapTxSpends.equal_range(txin.prevout);
        for (auto spend = begin; spend != end; ++spend) conflicts.insert(spend->second->GetHash());
    }
    return conflicts;
}

void CWallet::AddToSpends(CWalletTx& wtx)
{
    if (wtx.IsCoinBase()) return;
    for (const CTxIn& txin : wtx.vin) {
        if (IsCandyClaimInput(txin)) continue;
        mapTxSpends.emplace(txin.prevout, &wtx);
        SyncMetaData(txin.prevout);
    }
}

void CWallet::LinkLoaded()
{
    for (auto& [hash, wtx] : mapWallet) {
        mapOrderedTx.emplace(wtx.nOrderPos, TxPair(&wtx, nullptr));
        AddToSpends(wtx);
    }
    RuleOutSpenders(false);
}

// Copies of one payment, such as one with other signatures, share what the user knows about it.
void CWallet::SyncMetaData(const COutPoint& outpoint)
{
    const auto [begin, end] = mapTxSpends.equal_range(outpoint);
    if (std::next(begin) == end) return;
    fRivals = true;

    const CWalletTx* oldest = nullptr;
    for (auto spend = begin; spend != end; ++spend) {
        if (!oldest || spend->second->nOrderPos < oldest->nOrderPos) oldest = spend->second;
    }
    for (auto spend = begin; spend != end; ++spend) {
        CWalletTx& copy = *spend->second;
        if (&copy == oldest || !oldest->IsEquivalentTo(copy)) continue;
        copy.mapValue = oldest->mapValue;
        copy.vOrderForm = oldest->vOrderForm;
        copy.nTimeSmart = oldest->nTimeSmart;
        copy.fFromMe = oldest->fFromMe;
        copy.strFromAccount = oldest->strFromAccount;
        accountSums.Change(copy.GetHash());
    }
}

// A spender counts by its mark, not by its depth: the tip moves without telling, marks do not.
void CWallet::UpdateUnspent(const COutPoint& outpoint) const
{
    const auto found = mapWallet.find(outpoint.hash);
    if (found == mapWallet.end() || outpoint.n >= found->second.vout.size()) return;
    const CWalletTx& wtx = found->second;
    wtx.MarkDirty();
    const auto [begin, end] = mapTxSpends.equal_range(outpoint);
    const bool spent = std::any_of(begin, end, [](const auto& spend) {
        return !spend.second->IsAbandoned() && !spend.second->IsMarkedConflicted();
    });
    const CTxOut& out = wtx.vout[outpoint.n];
    const isminetype mine = spent ? MINE_NO : IsMine(out);
    if (mine == MINE_NO) {
        ownUnspent.erase(outpoint);
        return;
    }
    OwnCoin coin = {&wtx, out.nValue, {}, mine == MINE_SPENDABLE, false, begin != end};
    coin.fPlain = !wtx.IsCoinBase() && out.nUnlockedHeight <= 0 && !CarriesPayload(out);
    ExtractDestination(out.scriptPubKey, coin.payee);
    ownUnspent[outpoint] = coin;
}

void CWallet::UpdateUnspentAround(const CWalletTx& wtx) const
{
    for (const CTxIn& txin : wtx.vin) UpdateUnspent(txin.prevout);
    for (uint32_t i = 0; i < wtx.vout.size(); ++i) UpdateUnspent(COutPoint(wtx.GetHash(), i));
}

void CWallet::RebuildUnspent() const
{
    ownUnspent.clear();
    accountSums.Forget();
    mixingRounds.Forget();
    fOwnershipChanged = false;
    for (const auto& [hash, wtx] : mapWallet) {
        for (uint32_t i = 0; i < wtx.vout.size(); ++i) UpdateUnspent(COutPoint(hash, i));
    }
}

const OwnCoins& CWallet::OwnUnspent() const
{
    if (fOwnershipChanged) RebuildUnspent();
    return ownUnspent;
}

std::vector<const CWalletTx*> CWallet::TxsWithOwnUnspent() const
{
    std::vector<const CWalletTx*> txs;
    for (const auto& [outpoint, coin] : OwnUnspent()) {
        if (txs.empty() || txs.back() != coin.tx) txs.push_back(coin.tx);
    }
    return txs;
}

int64_t CWallet::IncOrderPosNext(CWalletDB* pwalletdb)
{
    const int64_t position = nOrderPosNext++;
    Store([this](CWalletDB& db) { return db.WriteOrderPosNext(nOrderPosNext); }, pwalletdb, false);
    return position;
}

bool CWallet::AddAccountingEntry(const CAccountingEntry& acentry, CWalletDB& walletdb)
{
    if (!walletdb.WriteAccountingEntry_Backend(acentry)) return false;
    listAccountingEntries.push_back(acentry);
    CAccountingEntry& entry = listAccountingEntries.back();
    mapOrderedTx.emplace(entry.nOrderPos, TxPair(nullptr, &entry));
    return true;
}

bool CWallet::AddAccountingEntries(std::vector<CAccountingEntry> entries)
{
    const size_t known = listAccountingEntries.size();
    try {
        CWalletDB walletdb(strWalletFile);
        const auto add = [&](CAccountingEntry& entry) {
            entry.nOrderPos = IncOrderPosNext(&walletdb);
            return AddAccountingEntry(entry, walletdb);
        };
        if (walletdb.BeginTxn() && std::all_of(entries.begin(), entries.end(), add) &&
            walletdb.CommitTxn()) {
            return true;
        }
    } catch (const std::exception& e) {
        LogPrintError("CWallet::AddAccountingEntries -- %s", e.what());
    }
    while (listAccountingEntries.size() > known) {
        const CAccountingEntry& entry = listAccountingEntries.back();
        std::erase_if(mapOrderedTx, [&](const auto& item) { return item.second.second == &entry; });
        listAccountingEntries.pop_back();
    }
    return false;
}
