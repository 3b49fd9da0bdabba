// The wallet's part in start-up and shutdown: its file is checked, loaded, and brought up to the
// chain.
#include "wallet/wallet.h"

#include "chain/chain.h"
#include "node/steps.h"
#include "primitives/block.h"
#include "util/args.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/scheduler.h"
#include "util/secretarguments.h"
#include "util/shutdown.h"
#include "util/strencodings.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "wallet/candylist.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/keys/keepass.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/walletdb.h"

#include <boost/thread/thread.hpp>

#include <filesystem>

namespace fs = std::filesystem;

namespace
{
bool IsWalletDisabled()
{
    return GetBoolOption("-disablewallet");
}

std::string WalletFileName()
{
    return GetTextOption("-wallet");
}

// Shows what an operation on the wallet file has to say. False when it failed for good.
bool Show(const std::string& warning, const std::string& error)
{
    if (!warning.empty()) InitWarning(warning);
    return error.empty() || InitError(error);
}

bool BackUp(CWallet* wallet)
{
    std::string warning;
    std::string error;
    return AutoBackupWallet(wallet, WalletFileName(), warning, error) || Show(warning, error);
}

// Keys that no backup has would be lost with the wallet's file, unless a seed leads to them.
void BackUpNewKeys()
{
    {
        LOCK(pwalletMain->cs_wallet);
        if (pwalletMain->IsHDEnabled()) return;
        const int64_t left = pwalletMain->keyPool.nKeysLeftSinceAutoBackup;
        const int64_t pool = pwalletMain->keyPool.KeypoolCountExternalKeys();
        if (nWalletBackups <= 0 || left * 10 >= pool) return;
    }
    std::string warning;
    std::string error;
    AutoBackupWallet(pwalletMain, "", warning, error);
    // A locked wallet makes no new keys, so that one need not be told of.
    if (nWalletBackups == -1) {
        QueueMessageBox(warning + error, "", CClientUIInterface::STYLE_WARNING);
    }
}

bool ZapTransactions()
{
    if (!GetBoolArg("-zapwallettxes", false)) return true;
    uiInterface.InitMessage(_("Zapping all transactions from wallet..."));
    const bool keepNotes = GetArg("-zapwallettxes", std::string("1")) != "2";
    return CWallet(WalletFileName()).ZapWalletTx(keepNotes) == WALLET_LOAD_OK ||
           InitError(_("Error loading wallet.dat: Wallet corrupted"));
}

// A wallet that was not read whole must not go on: it would take blocks for known whose payments it
// has not seen.
bool CheckLoaded(WalletLoadResult result)
{
    switch (result) {
        case WALLET_LOAD_OK:
            return true;
        case WALLET_LOAD_NONCRITICAL_ERROR:
            InitWarning(
                _("Error reading wallet.dat! All keys read correctly, but transaction data or "
                  "address book entries might be missing or incorrect."));
            return true;
        case WALLET_LOAD_CORRUPT:
            return InitError(_("Error loading wallet.dat: Wallet corrupted") +
                             LeadToBackups(GetDataDir() / WalletFileName()));
        case WALLET_LOAD_TOO_NEW:
            return InitError(
                _("Error loading wallet.dat: Wallet requires newer version of Kova Core"));
        case WALLET_LOAD_NEED_REWRITE:
            return InitError(_("Wallet needed to be rewritten: restart Kova Core to complete"));
        case WALLET_LOAD_FAIL:
            break;
    }
    return InitError(_("Error loading wallet.dat"));
}

bool Upgrade(bool firstRun)
{
    if (!GetBoolArg("-upgradewallet", firstRun)) return true;
    int limit = GetArg("-upgradewallet", int64_t{0});
    if (limit == 0) {
        LogPrintMessage("Performing wallet upgrade to %i\n", int{FEATURE_LATEST});
        limit = CLIENT_VERSION;
        pwalletMain->SetMinVersion(FEATURE_LATEST);
    } else {
        LogPrintMessage("Allowing wallet upgrade up to %i\n", limit);
    }
    return pwalletMain->SetMaxVersion(limit) || InitError(_("Cannot downgrade wallet"));
}

size_t LengthOf(const char* secretOption)
{
    std::string value = GetArg(secretOption, std::string());
    memory_cleanse(value.data(), value.size());
    return value.size();
}

// Quotation marks belong to a value in the configuration file, and to none in a shell: the words
// would lead to another wallet there.
bool IsPassphraseQuotedInFile()
{
    std::vector<std::string> given = GetArgs("-mnemonicpassphrase");
    bool quoted = false;
    for (std::string& value : given) {
        quoted = given.size() == 1 && value.size() > 1 && value.front() == value.back() &&
                 (value.front() == '"' || value.front() == '\'');
        memory_cleanse(value.data(), value.size());
    }
    return quoted && SecretsInConfigFile().contains("mnemonicpassphrase");
}

// A random seed in place of a mistyped one would leave the user with a backup of nothing.
bool CheckSeedOptions()
{
    constexpr size_t MAX_PASSPHRASE = 256;
    if (LengthOf("-mnemonicpassphrase") > MAX_PASSPHRASE) {
        return InitError(_("Mnemonic passphrase is too long, must be at most 256 characters"));
    }
    if (IsPassphraseQuotedInFile()) {
        return InitError(tinyformat::format(
            _("The quotation marks around mnemonicpassphrase in %s would be part of the "
              "passphrase. Remove them there. If they do belong to it, move it to the command "
              "line: -mnemonicpassphrase='\"...\"'"),
            GetConfigFile().string()));
    }
    if (!IsArgSet("-hdseed")) return true;
    std::string seed = GetArg("-hdseed", std::string());
    const bool usable = IsHex(seed);
    memory_cleanse(seed.data(), seed.size());
    if (!usable) {
        return LengthOf("-mnemonic") > 0 ||
               InitError(_("The value of -hdseed must be an even number of hexadecimal digits"));
    }
    constexpr size_t SAFE_DIGITS = 32;
    if (seed.size() < SAFE_DIGITS) {
        InitWarning(
            _("The seed of -hdseed is so short that others can guess it and take all coins. Use "
              "one of at least 32 digits, unless you restore a wallet that was made from this "
              "one."));
    }
    return true;
}

// Without words -mnemonic asks for new ones.
bool IsSeedGiven()
{
    return LengthOf("-mnemonic") > 0 || IsArgSet("-hdseed");
}

// The user would take the words for a backup of this wallet.
void WarnOfOtherSeed()
{
    if (!IsSeedGiven()) return;
    CHDChain given;
    CHDChain own;
    try {
        TakeHDChainFromOptions(given);
    } catch (const std::runtime_error&) {
        given.SetNull();
    }
    if (pwalletMain->GetHDChain(own) && own.GetID() == given.GetID()) return;
    InitWarning(tinyformat::format(
        _("-mnemonic and -hdseed are ignored: %s exists already and was not made from them"),
        WalletFileName()));
}

bool MakeHDChain()
{
    if (pwalletMain->IsHDEnabled()) return true;
    if (!GetBoolOption("-usehd")) {
        return !IsSeedGiven() || InitError(_("-mnemonic and -hdseed need -usehd=1"));
    }
    if (!CheckSeedOptions()) return false;
    pwalletMain->GenerateNewHDChain();
    pwalletMain->SetMinVersion(FEATURE_HD);
    if (const std::string warning = WarningOfWordsInConfigFile(); !warning.empty()) {
        InitWarning(warning);
    }
    return true;
}

const CBlockIndex* GetTip()
{
    LOCK(cs_main);
    return chainActive.Tip();
}

// The wallet knows everything up to here. Nothing moves the chain before the import begins.
void TakeOverTip()
{
    LOCK(cs_main);
    pwalletMain->SetBestChain(chainActive.GetLocator());
}

// Other programs take a wallet without one for new.
bool EnsureDefaultKey()
{
    CPubKey key;
    return pwalletMain->vchDefaultKey.IsValid() || pwalletMain->IsSeedLost() ||
           !pwalletMain->GetKeyFromPool(key, false) ||
           (pwalletMain->SetDefaultKey(key) &&
            pwalletMain->SetAddressBook(key.GetID(), "", "receive")) ||
           InitError(_("Cannot write default address"));
}

bool SetUpNewWallet()
{
    RandAddSeedPerfmon();
    if (!MakeHDChain() || !EnsureDefaultKey()) return false;
    // Keys that the user brought may have been given out and paid long ago. Only a scan of all
    // blocks finds that.
    if (pwalletMain->nTimeFirstKey > 1) {
        TakeOverTip();
    } else {
        pwalletMain->PassOverUsedKeys(true);
    }
    return BackUp(pwalletMain);
}

bool CheckKind()
{
    if (!IsArgSet("-usehd")) return true;
    const bool wanted = GetBoolOption("-usehd");
    if (wanted == pwalletMain->IsHDEnabled()) return true;
    const std::string reason =
        wanted ? _("Error loading %s: You can't enable HD on a already existing non-HD wallet")
               : _("Error loading %s: You can't disable HD on a already existing HD wallet");
    return InitError(tinyformat::format(reason, WalletFileName()) + "\n" +
                     tinyformat::format(_("Start it with -usehd=%d."), !wanted));
}

// The last block that the wallet knows.
const CBlockIndex* FindRescanStart()
{
    CBlockLocator locator;
    const bool known =
        !GetBoolOption("-rescan") && CWalletDB(WalletFileName()).ReadBestBlock(locator);
    LOCK(cs_main);
    return known ? FindForkInGlobalIndex(chainActive, locator) : chainActive.Genesis();
}

bool HaveBlocksSince(const CBlockIndex* start)
{
    LOCK(cs_main);
    const CBlockIndex* block = chainActive.Tip();
    while (block != start && block->pprev && (block->pprev->nStatus & BLOCK_HAVE_DATA) &&
           block->pprev->nTx > 0) {
        block = block->pprev;
    }
    return block == start;
}

bool Rescan()
{
    const CBlockIndex* start = FindRescanStart();
    const CBlockIndex* tip = GetTip();
    if (!tip || tip == start) return true;
    if (fPruneMode && !HaveBlocksSince(start)) {
        return InitError(
            _("Prune: last wallet synchronisation goes beyond pruned data. You need to -reindex "
              "(download the whole blockchain again in case of pruned node)"));
    }
    uiInterface.InitMessage(_("Rescanning..."));
    LogPrintMessage("Rescanning last %i blocks (from block %i)...\n", tip->nHeight - start->nHeight,
                    start->nHeight);
    const int64_t begin = GetSteadyMillis();
    bool complete = false;
    pwalletMain->ScanForWalletTransactions(start, true, &complete);
    LogPrintMessage(" rescan      %15dms\n", GetSteadyMillis() - begin);
    if (!complete && !ShutdownRequested()) {
        InitWarning(
            _("A block cannot be read, so the wallet may lack transactions. Restart with -reindex "
              "to repair the block files."));
    }
    // After an incomplete scan the wallet keeps its old best block.
    TakeOverTip();
    ++nWalletDBUpdated;
    return true;
}
}  // namespace

bool CheckWalletName(StartUp&)
{
    const std::string file = WalletFileName();
    const fs::path path = file;
    if (!file.empty() && path.filename() == path && file != "." && file != "..") return true;
    return InitError(tinyformat::format(_("Wallet %s resides outside data directory %s"), file,
                                        GetDataDir().string()));
}

bool VerifyWallet(StartUp&)
{
    if (IsWalletDisabled()) return true;
    LogPrintMessage("Using wallet %s\n", WalletFileName());
    uiInterface.InitMessage(_("Verifying wallet..."));
    std::string warning;
    std::string error;
    try {
        CWallet::Verify(WalletFileName(), warning, error);
        if (!Show(warning, error)) return false;
        nWalletBackups = GetNumberOption("-createwalletbackups");
        if (!BackUp(nullptr)) return false;
        keePassInt.init();
        return true;
    } catch (const std::exception& e) {
        return InitError(e.what());
    }
}

bool LoadWallet(StartUp&)
{
    if (IsWalletDisabled()) {
        LogPrintMessage("Wallet disabled!\n");
        return true;
    }
    if (!ZapTransactions()) return false;

    uiInterface.InitMessage(_("Loading wallet..."));
    const int64_t begin = GetSteadyMillis();
    pwalletMain = new CWallet(WalletFileName());
    bool firstRun = true;
    try {
        if (!CheckLoaded(pwalletMain->LoadWallet(firstRun)) || !Upgrade(firstRun)) return false;
        if (!(firstRun ? SetUpNewWallet() : CheckKind() && EnsureDefaultKey())) return false;
        WarnOfOtherSeed();
    } catch (const std::exception& e) {
        return InitError(e.what());
    }
    if (GetBoolOption("-usehd") && !pwalletMain->IsLocked(false)) {
        InitWarning(
            _("Make sure to encrypt your wallet and delete all non-encrypted backups after you "
              "verified that wallet works!"));
    }
    LogPrintMessage(" wallet      %15dms\n", GetSteadyMillis() - begin);

    RegisterValidationInterface(pwalletMain);
    if (!Rescan()) return false;
    pwalletMain->SetBroadcastTransactions(GetBoolOption("-walletbroadcast"));
    return true;
}

void LogWalletState()
{
    if (!pwalletMain) {
        LogPrintMessage("wallet is NULL\n");
        return;
    }
    LOCK(pwalletMain->cs_wallet);
    LogPrintMessage("setExternalKeyPool.size() = %u\n",
                    pwalletMain->keyPool.KeypoolCountExternalKeys());
    LogPrintMessage("setInternalKeyPool.size() = %u\n",
                    pwalletMain->keyPool.KeypoolCountInternalKeys());
    LogPrintMessage("mapWallet.size() = %u\n", pwalletMain->mapWallet.size());
    LogPrintMessage("mapAddressBook.size() = %u\n", pwalletMain->addressBook.size());
}

void OfferPayments()
{
    if (pwalletMain) pwalletMain->ReacceptWalletTransactions();
}

void StartWallet(StartUp& start)
{
    if (!pwalletMain) return;
    OfferPayments();
    start.threads.create_thread([file = pwalletMain->strWalletFile] { ThreadFlushWalletDB(file); });
    start.threads.create_thread([] { TraceThread("get-allcandy", ThreadGetAllCandyInfo); });
    const auto checkKeys = [&scheduler = start.scheduler] {
        scheduler.scheduleFromNow([] { pwalletMain->CheckKeys(); }, 0);
    };
    start.scheduler.scheduleEvery(BackUpNewKeys, 3);
    pwalletMain->NotifyStatusChanged.connect([=](CCryptoKeyStore*) { checkKeys(); });
    checkKeys();
}

void FlushWallet(bool close)
{
    if (pwalletMain) CWallet::Flush(close);
}

void FreeWallet()
{
    delete pwalletMain;
    pwalletMain = nullptr;
}
