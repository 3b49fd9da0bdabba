/*
 * Serves masternodes and proposals from the wallet's coins and keys. For a masternode it lists the
 * coins of type ONLY_1000, picks one and hands it to a helper that turns the output into an
 * outpoint and a key pair. For a proposal it has the wallet build a transaction with a data output
 * that carries the proposal's hash. Failures are mostly logged here and reported as false, so
 * callers learn no reason.
 */
#include "wallet/masternode.h"

#include "script/standard.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "validation/globals.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <stdexcept>
#include <variant>
#include <vector>

// Goes from the output's script to its destination, and from there to the key. The outpoint is
// filled in first, so after a false result outpointRet may already be set while the keys are not
// usable.
static bool GetOutpointAndKeysFromOutput(const CWallet& wallet, const COutput& out,
                                         COutPoint& outpointRet, CPubKey& pubKeyRet, CKey& keyRet)
{
    outpointRet = COutPoint(out.tx->GetHash(), out.i);
    CTxDestination dest;
    ExtractDestination(out.tx->vout[out.i].scriptPubKey, dest);
    // A script that pays to something other than a key hash, or that yields no destination, ends
    // here, because a single private key has to come out.
    const CKeyID* keyID = std::get_if<CKeyID>(&dest);
    if (!keyID) {
        LogPrintMessage(
            "CWallet::GetOutpointAndKeysFromOutput -- Address does not refer to a "
            "key\n");
        return false;
    }
    bool fKnown = false;
    try {
        fKnown = wallet.GetKey(*keyID, keyRet);
    } catch (const std::runtime_error& e) {
        // A locked HD chain: the masternode's own thread asks again after the wallet was locked.
        LogPrintError("CWallet::GetOutpointAndKeysFromOutput -- %s", e.what());
    }
    if (!fKnown) {
        LogPrintMessage(
            "CWallet::GetOutpointAndKeysFromOutput -- Private key for address is not "
            "known\n");
        return false;
    }
    pubKeyRet = keyRet.GetPubKey();
    return true;
}

bool GetMasternodeOutpointAndKeys(const CWallet& wallet, COutPoint& outpointRet, CPubKey& pubKeyRet,
                                  CKey& keyRet, const std::string& strTxHash,
                                  const std::string& strOutputIndex)
{
    if (fImporting || fReindex) return false;
    std::vector<COutput> vCoins;
    wallet.AvailableCoins(vCoins, {.type = ONLY_1000});
    if (vCoins.empty()) {
        LogPrintMessage(
            "CWallet::GetMasternodeOutpointAndKeys -- Could not locate any valid "
            "masternode vin\n");
        return false;
    }
    // Without a transaction id the first coin stands. With one, both id and index must match, and
    // the index is not looked at when the id is empty.
    auto coin = vCoins.begin();
    if (!strTxHash.empty()) {
        const uint256 txid = uint256S(strTxHash);
        const int index = atoi(strOutputIndex);
        coin = std::find_if(coin, vCoins.end(), [&](const COutput& candidate) {
            return candidate.i == index && candidate.tx->GetHash() == txid;
        });
    }
    if (coin == vCoins.end()) {
        LogPrintMessage(
            "CWallet::GetMasternodeOutpointAndKeys -- Could not locate specified "
            "masternode vin\n");
        return false;
    }
    return GetOutpointAndKeysFromOutput(wallet, *coin, outpointRet, pubKeyRet, keyRet);
}

bool GetBudgetSystemCollateralTX(CWallet& wallet, CWalletTx& tx, const uint256& hash,
                                 CAmount amount, bool fUseQuicklock)
{
    CRecipient fee;
    // The hash is pushed as 32 bytes of data after OP_RETURN. Such an output can't be spent, so
    // the amount set on it is lost for good.
    fee.scriptPubKey = CScript() << OP_RETURN
                                 << std::vector<unsigned char>(hash.begin(), hash.end());
    fee.nAmount = amount;
    CReserveKey reservekey(&wallet);
    CAmount nFee = 0;
    int nChangePos = -1;
    std::string strReason;
    // The transaction is built into tx but not committed here; that is left to the caller. nFee is
    // required by the call and then dropped.
    if (!wallet.CreateTransaction({fee}, tx, reservekey, nFee, nChangePos, strReason,
                                  {.quicklock = fUseQuicklock})) {
        LogPrintMessage("CWallet::GetBudgetSystemCollateralTX -- Error: %s\n", strReason);
        return false;
    }
    // Back in the pool it would be the next address to be handed out.
    if (nChangePos != -1) reservekey.KeepKey();
    return true;
}
