// From the options to the settings of the node.
#include "mempool/settings.h"
#include "consensus/chainparams.h"
#include "mempool/txmempool.h"
#include "messages/alert.h"
#include "net/netbase.h"
#include "node/steps.h"
#include "util/args.h"
#include "util/log.h"
#include "util/money.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/connect.h"
#include "validation/disk/blockfiles.h"
#include "validation/pool/accept.h"
#include "wallet/fees.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace
{
constexpr int64_t MEBIBYTE = 1048576;
constexpr int64_t MIN_PRUNE_MIB = 945;
constexpr int64_t MAX_SCRIPT_CHECK_THREADS = 16;
// Descriptors that the node needs beside its connections, and those that one select() can watch.
constexpr int64_t OWN_FILES = 150;
constexpr int64_t MAX_WATCHED_FILES = 1024;

bool CheckPruning()
{
    const int64_t target = GetNumberOption("-prune");
    if (target == 0) return true;
    if (GetBoolOption("-txindex")) {
        return InitError(_("Prune mode is incompatible with -txindex."));
    }
    if (GetBoolOption("-rescan")) {
        return InitError(
            _("Rescans are not possible in pruned mode. You will need to use -reindex which will "
              "download the whole blockchain again."));
    }
    return true;
}

bool ReadConnectionLimit(StartUp& start)
{
    const int64_t bindings = std::max(IsArgSet("-bind") + IsArgSet("-whitebind"), 1);
    const int64_t wanted = GetNumberOption("-maxconnections");
    const int64_t limit = std::clamp<int64_t>(wanted, 0, MAX_WATCHED_FILES - bindings - OWN_FILES);
    // Connections never take those beyond what one select() can watch.
    start.openFiles = RaiseFileDescriptorLimit(MAX_WATCHED_FILES + OWN_FILES);
    if (start.openFiles < OWN_FILES) {
        return InitError(_("Not enough file descriptors available."));
    }
    start.maxConnections = std::min(limit, start.openFiles - OWN_FILES);
    if (start.maxConnections < wanted) {
        InitWarning(tinyformat::format(
            _("Reducing -maxconnections from %d to %d, because of system limitations."), wanted,
            start.maxConnections));
    }
    return true;
}

bool CheckObsoleteOptions()
{
    if (const std::string unknown = UnknownArgs(); !unknown.empty()) {
        InitWarning(tinyformat::format(
            _("These options do not exist and are ignored: %s. Their names are spelt in small "
              "letters, and in %s without a hyphen or a [section]."),
            unknown, GetConfigFile().filename().string()));
    }
    if (GetBoolOption("-debugnet")) {
        InitWarning(_("Unsupported argument -debugnet ignored, use -debug=net."));
    }
    if (IsArgSet("-socks")) {
        return InitError(
            _("Unsupported argument -socks found. Setting SOCKS version isn't possible anymore, "
              "only SOCKS5 proxies are supported."));
    }
    if (GetArg("-tor", std::string("0")) != "0") {
        return InitError(_("Unsupported argument -tor found, use -onion."));
    }
    if (GetBoolOption("-benchmark")) {
        InitWarning(_("Unsupported argument -benchmark ignored, use -debug=bench."));
    }
    if (GetBoolOption("-whitelistalwaysrelay")) {
        InitWarning(
            _("Unsupported argument -whitelistalwaysrelay ignored, use -whitelistrelay and/or "
              "-whitelistforcerelay."));
    }
    return true;
}

void ReadDebugging()
{
    const std::vector<std::string> categories = GetArgs("-debug");
    fDebug = !categories.empty() && !GetBoolOption("-nodebug") &&
             std::find(categories.begin(), categories.end(), "0") == categories.end();
}

void ReadChecks()
{
    const bool checkByDefault = Params().IndexChecksDefault();
    const int64_t poolChecks =
        std::clamp<int64_t>(GetArg("-checkmempool", int64_t{checkByDefault}), 0, 1000000);
    if (poolChecks != 0) mempool.setSanityCheck(1.0 / poolChecks);
    fCheckBlockIndex = GetBoolArg("-checkblockindex", checkByDefault);
    fCheckpointsEnabled = GetBoolOption("-checkpoints");

    hashAssumeValid.SetHex(
        GetArg("-assumevalid", Params().GetConsensus().hashAssumeValid.GetHex()));
    if (hashAssumeValid.IsNull()) {
        LogPrintMessage("Validating signatures for all blocks.\n");
    } else {
        LogPrintMessage("Assuming ancestors of block %s have valid signatures.\n",
                        hashAssumeValid.GetHex());
    }
}

// The pool holds at least 40 of the largest packages.
bool CheckPoolSize()
{
    constexpr double MEGABYTE = 1000000;
    const double least = GetNumberOption("-limitdescendantsize") * 1000.0 * 40;
    const double size = GetNumberOption("-maxmempool") * MEGABYTE;
    if (size >= 0 && size >= least) return true;
    return InitError(tinyformat::format(_("-maxmempool must be at least %d MB"),
                                        static_cast<int64_t>(std::ceil(least / MEGABYTE))));
}

void ReadScriptCheckThreads()
{
    int64_t threads = GetNumberOption("-par");
    if (threads <= 0) threads += GetNumCores();
    nScriptCheckThreads = threads <= 1 ? 0 : std::min(threads, MAX_SCRIPT_CHECK_THREADS);
}

bool ReadPruning()
{
    const int64_t target = GetNumberOption("-prune");
    if (target < 0) {
        return InitError(_("Prune cannot be configured with a negative value."));
    }
    if (target > 0 && target < MIN_PRUNE_MIB) {
        return InitError(
            tinyformat::format(_("Prune configured below the minimum of %d MiB.  Please use a "
                                 "higher number."),
                               MIN_PRUNE_MIB));
    }
    nPruneTarget = std::min(target, std::numeric_limits<int64_t>::max() / MEBIBYTE) * MEBIBYTE;
    fPruneMode = target > 0;
    if (fPruneMode) {
        LogPrintMessage("Prune configured to target %uMiB on disk for block and undo files.\n",
                        target);
    }
    // Such a start fails in the end. It must not have deleted or rebuilt anything by then.
    if (!GetBoolOption("-txindex")) {
        return InitError(
            "Enabling Masternode support requires turning on transaction indexing.Please add "
            "txindex=1 to your configuration and start with -reindex");
    }
    return true;
}

// Leaves the amount as it is when the option is not given. False for a text that is no amount.
bool ReadAmount(const char* option, CAmount& amount)
{
    return !IsArgSet(option) || ParseMoney(GetArg(option, std::string()), amount);
}

// The message names the option and takes its text.
template <typename... Args>
bool RefuseAmount(const char* option, const std::string& message, const Args&... args)
{
    return InitError(tinyformat::format(message, GetArg(option, std::string()), args...));
}

bool ReadRelayPolicy()
{
    CAmount relayFee = minRelayTxFee.GetFeePerK();
    if (!ReadAmount("-minrelaytxfee", relayFee) || relayFee <= 0) {
        return RefuseAmount("-minrelaytxfee",
                            _("Invalid amount for -minrelaytxfee=<amount>: '%s'"));
    }
    minRelayTxFee = CFeeRate(relayFee);

    fRequireStandard = !GetBoolArg("-acceptnonstdtxn", !Params().StandardOnly());
    if (Params().StandardOnly() && !fRequireStandard) {
        return InitError(tinyformat::format(
            "acceptnonstdtxn is not currently supported for %s chain", Params().NetworkName()));
    }
    nBytesPerSigOp = GetNumberOption("-bytespersigop");
    fIsBareMultisigStd = GetBoolOption("-permitbaremultisig");
    fAcceptDatacarrier = GetBoolOption("-datacarrier");
    nMaxDatacarrierBytes = GetNumberOption("-datacarriersize");

    fEnableReplacement = GetBoolArg("-mempoolreplacement", false);
    if (!fEnableReplacement) {
        const std::string kinds = "," + GetArg("-mempoolreplacement", std::string()) + ",";
        fEnableReplacement = kinds.find(",fee,") != std::string::npos;
    }
    return true;
}

bool ReadWalletFees()
{
    constexpr CAmount HIGH_RATE = COIN / 100;
    constexpr CAmount HIGH_FEE = COIN;

    CAmount minFee = minTxFee.GetFeePerK();
    if (!ReadAmount("-mintxfee", minFee) || minFee <= 0) {
        return RefuseAmount("-mintxfee", _("Invalid amount for -mintxfee=<amount>: '%s'"));
    }
    minTxFee = CFeeRate(minFee);

    CAmount rate = fallbackFee.GetFeePerK();
    if (!ReadAmount("-fallbackfee", rate)) {
        return RefuseAmount("-fallbackfee", _("Invalid amount for -fallbackfee=<amount>: '%s'"));
    }
    if (rate > HIGH_RATE) {
        InitWarning(
            _("-fallbackfee is set very high! This is the transaction fee you may pay when fee "
              "estimates are not available."));
    }
    fallbackFee = CFeeRate(rate);

    if (IsArgSet("-paytxfee")) {
        CAmount payFee = 0;
        if (!ReadAmount("-paytxfee", payFee)) {
            return RefuseAmount("-paytxfee", _("Invalid amount for -paytxfee=<amount>: '%s'"));
        }
        if (payFee > HIGH_RATE) {
            InitWarning(
                _("-paytxfee is set very high! This is the transaction fee you will pay if you "
                  "send a transaction."));
        }
        payTxFee = CFeeRate(payFee, 1000);
        if (payTxFee.Get() < minRelayTxFee) {
            return RefuseAmount(
                "-paytxfee", _("Invalid amount for -paytxfee=<amount>: '%s' (must be at least %s)"),
                minRelayTxFee.Get().ToString());
        }
    }

    if (IsArgSet("-maxtxfee")) {
        CAmount maxFee = 0;
        if (!ReadAmount("-maxtxfee", maxFee)) {
            return RefuseAmount("-maxtxfee", _("Invalid amount for -maxtxfee=<amount>: '%s'"));
        }
        if (maxFee > HIGH_FEE) {
            InitWarning(
                _("-maxtxfee is set very high! Fees this large could be paid on a single "
                  "transaction."));
        }
        maxTxFee = maxFee;
        if (CFeeRate(maxTxFee, 1000) < minRelayTxFee) {
            return RefuseAmount(
                "-maxtxfee",
                _("Invalid amount for -maxtxfee=<amount>: '%s' (must be at least the minrelay fee "
                  "of %s to prevent stuck transactions)"),
                minRelayTxFee.Get().ToString());
        }
    }
    nTxConfirmTarget = GetNumberOption("-txconfirmtarget");
    bSpendZeroConfChange = GetBoolOption("-spendzeroconfchange");
    fSendFreeTransactions = GetBoolOption("-sendfreetransactions");
    return true;
}
}  // namespace

bool ReadSettings(StartUp& start)
{
    if (!CheckPruning() || !ReadConnectionLimit(start)) return false;
    ReadDebugging();
    if (!CheckObsoleteOptions()) return false;
    ReadChecks();
    if (!CheckPoolSize()) return false;
    ReadScriptCheckThreads();
    if (!ReadPruning()) return false;
    const int64_t timeout = GetNumberOption("-timeout");
    nConnectTimeout =
        timeout > 0 ? std::min<int64_t>(timeout, std::numeric_limits<int>::max()) : 5000;
    if (!ReadRelayPolicy() || !ReadWalletFees()) return false;

    fAlerts = GetBoolOption("-alerts");
    SetMockTime(GetNumberOption("-mocktime"));
    if (GetBoolOption("-peerbloomfilters")) {
        start.localServices = ServiceFlags(start.localServices | NODE_BLOOM);
    }
    return true;
}
