// The masternode that this node may be, the collaterals of its wallet, and the thread that keeps
// the masternode data up to date.
#include "node/masternode.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/collateral.h"
#include "governance/manager.h"
#include "keys/address.h"
#include "keys/message_signer.h"
#include "masternode/config.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "mixwell/service.h"
#include "node/maintenance.h"
#include "node/steps.h"
#include "quicklock/quicklock.h"
#include "util/args.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/threads.h"
#include "util/translation.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <charconv>
#include <optional>

namespace
{
bool ReadMasternodeKey()
{
    LogPrintMessage("MASTERNODE:\n");
    if (!GetTextOption("-masternodeaddr").empty()) {
        return InitError(
            _("masternodeaddr option is deprecated. Please use masternode.conf to manage your "
              "remote masternodes."));
    }
    std::string secret = GetTextOption("-masternodeprivkey");
    if (secret.empty()) {
        return InitError(
            _("You must specify a masternodeprivkey in the configuration. Please see "
              "documentation for help."));
    }
    const bool valid = CMessageSigner::GetKeysFromSecret(secret, activeMasternode.privKeyMasternode,
                                                         activeMasternode.pubKeyMasternode);
    memory_cleanse(secret.data(), secret.size());
    EraseArg("-masternodeprivkey");
    if (!valid) return InitError(_("Invalid masternodeprivkey. Please see documenation."));
    LogPrintMessage("  pubKeyMasternode: %s\n",
                    CQuenaryAddress(activeMasternode.pubKeyMasternode.GetID()).ToString());
    return true;
}

// A decimal number of 32 bits. A minus sign counts down from 2^32.
std::optional<uint32_t> ParseOutputIndex(std::string_view text)
{
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    uint32_t index = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), index);
    if (error != std::errc() || end != text.end()) return std::nullopt;
    return negative ? 0 - index : index;
}
}  // namespace

bool ReadMasternodeSettings(StartUp&)
{
    fMasterNode = GetBoolOption("-masternode");
    if (fMasterNode && !ReadMasternodeKey()) return false;
    LogPrintMessage("Using masternode config file %s\n", GetMasternodeConfigFile().string());
    masternodeConfig.LogClashes();
    return true;
}

bool FreezeCollaterals(StartUp&)
{
    if (!GetBoolOption("-mnconflock") || !pwalletMain || masternodeConfig.entryCount() == 0) {
        return true;
    }
    LogPrintMessage("Locking Masternodes:\n");
    for (const auto& entry : masternodeConfig.entryList()) {
        const auto index = ParseOutputIndex(entry.strOutputIndex);
        if (!index) {
            return InitError(tinyformat::format(_("Invalid output index in masternode.conf: %s"),
                                                entry.strAlias));
        }
        const COutPoint collateral(uint256S(entry.strTxHash), *index);
        LOCK2(cs_main, pwalletMain->cs_wallet);
        // A wallet restored from an older copy learns of the coin only later.
        pwalletMain->setFrozenCoins.insert(collateral);
        const bool known =
            pwalletMain->GetDebit(CTxIn(collateral), MINE_SPENDABLE) == MN_COLLATERAL_AMOUNT;
        // Not the text of the hash: with the fields mixed up it would be a private key.
        LogPrintMessage("  %s %s - %s\n", collateral.hash.ToString(), entry.strOutputIndex,
                        known ? "locked successfully" : "locked, but unknown to the wallet");
    }
    return true;
}

void RegisterServiceHandlers()
{
    RegisterMasternodeListHandlers();
    RegisterPaymentHandlers();
    RegisterQuicklockHandlers();
    RegisterSyncHandlers();
    RegisterGovernanceHandlers();
    RegisterMixingHandlers();
}

bool StartMasternodeServices(StartUp& start)
{
    RegisterServiceHandlers();
    start.threads.create_thread([] { TraceThread("mw", [] { ThreadCheckMixwell(*g_connman); }); });
    start.threads.create_thread([] {
        TraceThread(fMasterNode ? "mw-server" : "mw-client", [] {
            (fMasterNode ? ThreadCheckMixwellServer : ThreadCheckMixwellClient)(*g_connman);
        });
    });
    return true;
}
