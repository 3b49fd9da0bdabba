#include "rpc/wallet_payload.h"

#include "app/payload/limits.h"
#include "app/payload/names.h"
#include "app/payload/payload.h"
#include "chain/chain.h"
#include "connections/net.h"
#include "consensus/chainrules.h"
#include "quicklock/quicklock.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "rpc/wallet_common.h"
#include "script/ismine.h"
#include "script/standard.h"
#include "util/money.h"
#include "util/tinyformat.h"
#include "wallet/wallet.h"

void EnsureAdmin(const std::string& adminAddress)
{
    if (IsMine(*pwalletMain, CQuenaryAddress(adminAddress).Get()) != MINE_NO) return;
    throw JSONRPCError(RPC_NOT_ADMIN, "You are not the admin");
}

void EnsureWalletCanSend()
{
    EnsureWalletIsUnlocked();
    if (pwalletMain->GetBroadcastTransactions() && !g_connman) {
        throw JSONRPCError(RPC_CLIENT_P2P_DISABLED,
                           "Error: Peer-to-peer functionality missing or disabled");
    }
}

void EnsureCoins(CAmount carried)
{
    if (pwalletMain->GetBalance() > carried) return;
    throw JSONRPCError(RPC_INSUFFICIENT_KOVA_FUNDS, "Insufficient kova funds");
}

CRecipient GetBurnRecipient()
{
    CRecipient recipient;
    // The next block is the first that can hold it, and the memory pool goes by that.
    recipient.nAmount = GetCancelledAmount(g_nChainHeight + 1);
    if (recipient.nAmount < MIN_BURN || recipient.nAmount > MAX_BURN) {
        throw JSONRPCError(RPC_INVALID_CANCELLED_AMOUNT, "Invalid cancelled kova amount");
    }
    const CQuenaryAddress address(OnSelectedNetwork(g_strCancelledKovaAddress));
    recipient.scriptPubKey = GetScriptForDestination(address.Get());
    return recipient;
}

CRecipient GetAssetRecipient(const std::string& address, CAmount amount)
{
    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(CQuenaryAddress(address).Get());
    recipient.nAmount = amount;
    recipient.fAssetOutput = true;
    return recipient;
}

CAppHeader GetAssetHeader(PayloadClass payloadClass)
{
    return {g_nAppHeaderVersion, uint256S(g_strKovaAssetId), static_cast<uint32_t>(payloadClass)};
}

CWalletTx SendPayload(const PayloadPayment& payment)
{
    if (payment.quicklock && !quicklock.IsAvailable()) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Error: Quicklock is not available");
    }
    CWalletTx wtx;
    CReserveKey changeKey(pwalletMain);
    CAmount fee = 0;
    int changePosition = -1;
    std::string error;
    const auto create = [&] {
        const CQuenaryAddress* coinsFrom = payment.coinsFrom ? &*payment.coinsFrom : nullptr;
        const CQuenaryAddress* assetsFrom = payment.assetsFrom ? &*payment.assetsFrom : nullptr;
        if (IsAppClass(payment.header.nAppCmd)) {
            return pwalletMain->CreateAppTransaction(
                &payment.header, payment.record, payment.recipients, coinsFrom, wtx, changeKey, fee,
                changePosition, error, nullptr, true, ALL_COINS, payment.quicklock);
        }
        return pwalletMain->CreateAssetTransaction(&payment.header, payment.record,
                                                   payment.recipients, coinsFrom, assetsFrom, wtx,
                                                   changeKey, fee, changePosition, error);
    };
    if (!create()) {
        CAmount needed = fee;
        for (const CRecipient& recipient : payment.recipients) {
            if (!recipient.fAssetOutput) needed += recipient.nAmount;
        }
        if (pwalletMain->GetBalance() < needed) {
            error = tinyformat::format(
                "Error: Insufficient kova funds, this transaction requires a transaction fee of at "
                "least %s!",
                FormatMoney(fee));
        }
        throw JSONRPCError(RPC_WALLET_ERROR, error);
    }
    if (!pwalletMain->CommitTransaction(wtx, changeKey, g_connman.get(),
                                        payment.quicklock ? "ix" : "tx")) {
        throw JSONRPCError(
            RPC_WALLET_ERROR,
            tinyformat::format("Error: %s failed, please check your wallet and try again later!",
                               payment.action));
    }
    return wtx;
}

UniValue TxIdToJSON(const CWalletTx& wtx)
{
    UniValue result(UniValue::VOBJ);
    PushKey(result, "txId", wtx.GetHash().GetHex());
    return result;
}
