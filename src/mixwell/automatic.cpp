// The automatic step: whether mixing may go on, and what it needs next.
#include "chain/synchooks.h"
#include "connections/role.h"
#include "masternode/list.h"
#include "mixwell/client.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/mixing/balances.h"
#include "wallet/mixing/mixable.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <memory>

namespace
{
// From this one of a hundred lots on, the announced sessions are tried before a new one is opened.
constexpr int FIRST_JOINING_LOT = 34;

// Backs the wallet up. Gives the error after which mixing must not go on, if any.
std::string BackUp()
{
    LogPrintCategory("mixwell",
                     "CMixwellClient::CheckAutomaticBackup -- Trying to create new backup.\n");
    std::string strWarning, strError;
    if (AutoBackupWallet(pwalletMain, "", strWarning, strError)) return "";
    if (!strWarning.empty()) {
        LogPrintMessage(
            "CMixwellClient::CheckAutomaticBackup -- WARNING! Something went wrong on automatic "
            "backup: %s\n",
            strWarning);
    }
    if (!strError.empty()) {
        LogPrintMessage(
            "CMixwellClient::CheckAutomaticBackup -- ERROR! Failed to create automatic backup: "
            "%s\n",
            strError);
    }
    return strError;
}
}  // namespace

bool CMixwellClient::DoAutomaticDenominating(CConnman& connman, bool fDryRun)
{
    if (fMasterNode || !fEnableMixwell || !pwalletMain || pwalletMain->IsLocked(true) ||
        GetSnapshot().nState != POOL_STATE_IDLE) {
        return false;
    }
    if (!IsMasternodeListSynced()) {
        return Refuse(_("Can't mix while sync in progress."));
    }
    // A flag, since no lock may be held while connecting. Only its holder starts a session.
    if (fStepRunning.exchange(true)) return Refuse(_("Lock is already in place."));
    const auto lower = [](std::atomic<bool>* flag) { *flag = false; };
    const std::unique_ptr<std::atomic<bool>, decltype(lower)> running(&fStepRunning, lower);

    if (!CheckAutomaticBackup()) return false;
    Need need;
    {
        SessionLock lock(*this);
        if (nState != POOL_STATE_IDLE) return Refuse(_("Mixing in progress..."));
        if (!fDryRun && pwalletMain->IsLocked(true)) return Refuse(_("Wallet is locked."));
        if (!FindNeed(need)) return false;
        if (const auto fResult = PrepareSession(need, fDryRun, connman)) return *fResult;
    }

    const bool fOnlyJoins = nLiquidityProvider != 0;
    if ((fOnlyJoins || draw(100) >= FIRST_JOINING_LOT) && JoinExistingQueue(need, connman)) {
        return true;
    }
    if (fOnlyJoins) return false;
    return StartNewQueue(need, connman) || Refuse(_("No compatible Masternode found."));
}

// Coins on keys that no backup holds would be lost with the wallet file.
bool CMixwellClient::CheckAutomaticBackup()
{
    const auto note = [](const std::string& text) {
        LogPrintCategory("mixwell", "CMixwellClient::CheckAutomaticBackup -- %s\n", text);
    };
    const int nBackups = nWalletBackups;
    if (nBackups == -1) {
        note("ERROR! Failed to create automatic backup.");
        return Refuse(_("ERROR! Failed to create automatic backup") + ", " +
                      _("see debug.log for details."));
    }
    if (nBackups == -2) {
        note("WARNING! Failed to create replenish keypool, please unlock your wallet to do so.");
        return Refuse(
            _("WARNING! Failed to replenish keypool, please unlock your wallet to do so.") + ", " +
            _("see debug.log for details."));
    }
    if (nBackups == 0) {
        note("Automatic backups disabled, no mixing available.");
        fEnableMixwell = false;
        pwalletMain->keyPool.nKeysLeftSinceAutoBackup = 0;
        return Refuse(_("Automatic backups disabled") + ", " + _("no mixing available."));
    }

    const int64_t nKeys = pwalletMain->keyPool.nKeysLeftSinceAutoBackup;
    const std::string strFewKeys = tinyformat::format(_("Very low number of keys left: %d"), nKeys);
    if (nKeys < MIXING_KEYS_STOP) {
        note(tinyformat::format("Very low number of keys left: %d, no mixing available.", nKeys));
        fEnableMixwell = false;
        return Refuse(strFewKeys + ", " + _("no mixing available."));
    }
    if (nKeys < MIXING_KEYS_WARNING) {
        note(tinyformat::format("Very low number of keys left: %d", nKeys));
        SetAutoStatus(strFewKeys);
        if (!fAutoBackups) return false;
        if (const std::string strError = BackUp(); !strError.empty()) {
            return Refuse(_("ERROR! Failed to create automatic backup") + ": " + strError);
        }
    }
    note(tinyformat::format("Keys left since latest backup: %d",
                            pwalletMain->keyPool.nKeysLeftSinceAutoBackup.load()));
    return true;
}

bool CMixwellClient::FindNeed(Need& need)
{
    if (MustWaitForBlock()) {
        LogPrintMessage(
            "CMixwellClient::DoAutomaticDenominating -- Last successful Mixwell action was too "
            "recent\n");
        return Refuse(_("Last successful Mixwell action was too recent."));
    }
    if (mnodeman.size() == 0) {
        LogPrintCategory("mixwell",
                         "CMixwellClient::DoAutomaticDenominating -- No Masternodes detected\n");
        return Refuse(_("No Masternodes detected."));
    }
    need.fCollateral = !HasCollateralInputs(*pwalletMain);
    need.nValueMin =
        CMixwell::vecStandardDenominations.back() + (need.fCollateral ? MIXING_MAX_COLLATERAL : 0);
    need.nBalanceNeedsAnonymized = GetNeedsToBeAnonymizedBalance(*pwalletMain, need.nValueMin);
    if (need.nBalanceNeedsAnonymized < need.nValueMin) {
        LogPrintMessage(
            "CMixwellClient::DoAutomaticDenominating -- Not enough funds to anonymize\n");
        return Refuse(_("Not enough funds to anonymize."));
    }
    return true;
}

std::optional<bool> CMixwellClient::PrepareSession(const Need& need, bool fDryRun,
                                                   CConnman& connman)
{
    const CAmount nNonDenom = GetAnonymizableBalance(*pwalletMain, true);
    const CAmount nConfirmed = GetDenominatedBalance(*pwalletMain, false);
    const CAmount nUnconfirmed = GetDenominatedBalance(*pwalletMain, true);
    const CAmount nDenominated = nConfirmed + nUnconfirmed;
    LogPrintCategory("mixwell",
                     "CMixwellClient::DoAutomaticDenominating -- nValueMin: %f, "
                     "nBalanceNeedsAnonymized: %f, nBalanceAnonimizableNonDenom: %f, "
                     "nBalanceDenominatedConf: %f, nBalanceDenominatedUnconf: %f, "
                     "nBalanceDenominated: %f\n",
                     InCoins(need.nValueMin), InCoins(need.nBalanceNeedsAnonymized),
                     InCoins(nNonDenom), InCoins(nConfirmed), InCoins(nUnconfirmed),
                     InCoins(nDenominated));
    if (fDryRun) return true;

    if (nNonDenom >= need.nValueMin + MIXING_COLLATERAL && nDenominated < nMixwellAmount * COIN) {
        return CreateDenominated(need.fCollateral, connman);
    }
    if (need.fCollateral) {
        return !HasCollateralInputs(*pwalletMain, false) && MakeCollateralAmounts(connman);
    }
    if (!fMixwellMultiSession && nUnconfirmed > 0) {
        LogPrintMessage(
            "CMixwellClient::DoAutomaticDenominating -- Found unconfirmed denominated outputs, "
            "will "
            "wait till they confirm to continue.\n");
        return Refuse(
            _("Found unconfirmed denominated outputs, will wait till they confirm to continue."));
    }
    if (!PrepareCollateral()) return false;
    TrimMasternodesUsed();
    return std::nullopt;
}

bool CMixwellClient::PrepareCollateral()
{
    if (!txSessionCollateral.vin.empty()) {
        const COutPoint& coin = txSessionCollateral.vin.front().prevout;
        if (!pwalletMain->setFrozenCoins.contains(coin) &&
            CMixwell::IsCollateralValid(txSessionCollateral)) {
            return true;
        }
        LogPrintMessage(
            "CMixwellClient::DoAutomaticDenominating -- invalid collateral, recreating...\n");
    }
    std::string strReason;
    if (CreateCollateralTransaction(*pwalletMain, txSessionCollateral, strReason)) return true;
    txSessionCollateral = CMutableTransaction();
    LogPrintMessage("CMixwellClient::DoAutomaticDenominating -- create collateral error: %s\n",
                    strReason);
    return false;
}

void CMixwellClient::TrimMasternodesUsed()
{
    const int nHigh = static_cast<int>(mnodeman.CountEnabled(MIXING_MIN_PEER_VERSION) * 0.9);
    LogPrintCategory("mixwell", "Checking vecMasternodesUsed: size: %d, threshold: %d\n",
                     vecMasternodesUsed.size(), nHigh);
    if (std::ssize(vecMasternodesUsed) <= nHigh) return;
    vecMasternodesUsed.erase(vecMasternodesUsed.begin(),
                             vecMasternodesUsed.end() - static_cast<int>(nHigh * 0.7));
    LogPrintCategory("mixwell", "  vecMasternodesUsed: new size: %d, threshold: %d\n",
                     vecMasternodesUsed.size(), nHigh);
}
