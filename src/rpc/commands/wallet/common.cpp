#include "rpc/commands/wallet/common.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "mempool/rbf.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "quicklock/quicklock.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "wallet/accounts.h"
#include "wallet/mixing/pledged.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <algorithm>

bool EnsureWalletIsAvailable(bool avoidException)
{
    if (pwalletMain) return true;
    if (avoidException) return false;
    throw JSONRPCError(RPC_METHOD_NOT_FOUND, "Method not found (disabled)");
}

void EnsureWalletIsUnlocked()
{
    if (!pwalletMain->IsLocked(false)) return;
    throw JSONRPCError(RPC_WALLET_UNLOCK_NEEDED,
                       "Error: Please enter the wallet passphrase with walletpassphrase first.");
}

void EnsureSynchronized()
{
    if (IsBlockchainSynced()) return;
    throw JSONRPCError(RPC_SYNCING_BLOCKS, "Synchronizing block data");
}

std::string HelpRequiringPassphrase()
{
    return pwalletMain && pwalletMain->IsCrypted()
               ? "\nRequires wallet passphrase to be set with walletpassphrase call."
               : "";
}

std::unique_lock<CCriticalSection> LockWallet()
{
    return pwalletMain ? std::unique_lock(pwalletMain->cs_wallet)
                       : std::unique_lock<CCriticalSection>();
}

std::string AccountFromValue(const UniValue& value)
{
    const std::string& account = value.get_str();
    if (account == "*") {
        throw JSONRPCError(RPC_WALLET_INVALID_ACCOUNT_NAME, "Invalid account name");
    }
    return account;
}

CTxDestination DestinationFromValue(const UniValue& value)
{
    const CQuenaryAddress address(value.get_str());
    if (!address.IsValid()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid Kova address");
    }
    return address.Get();
}

CTxDestination AddDistinctAddress(const std::string& text, std::set<CTxDestination>& addresses)
{
    const CQuenaryAddress address(text);
    if (!address.IsValid()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid Kova address: " + text);
    }
    if (!addresses.insert(address.Get()).second) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, duplicated address: " + text);
    }
    return address.Get();
}

std::string AccountFor(const CTxDestination& destination, const std::string& given)
{
    return given.empty() ? pwalletMain->addressBook.AccountOf(destination) : given;
}

// A payment to an address that is not in the address book looks like change after a restart.
void FileUnderAccount(const CTxDestination& destination, const std::string& account)
{
    if (pwalletMain->SetAddressBook(destination, account, "receive")) return;
    throw JSONRPCError(RPC_WALLET_ERROR, "Error: The address could not be stored in the wallet");
}

bool FlagFromParams(const UniValue& params, std::size_t position)
{
    return params.size() > position && params[position].get_bool();
}

isminefilter FilterFromParams(const UniValue& params, std::size_t position)
{
    return FlagFromParams(params, position) ? MINE_ALL : MINE_SPENDABLE;
}

static const char* Replaceable(const CWalletTx& wtx, int confirmations)
{
    if (confirmations > 0) return "no";
    LOCK(mempool.cs_pool);
    const auto entry = mempool.mapTx.find(wtx.GetHash());
    if (entry != mempool.mapTx.end()) return IsRBFOptIn(*entry, mempool) ? "yes" : "no";
    return SignalsOptInRBF(wtx) ? "yes" : "unknown";
}

bool HasCopyInBlock(const CWalletTx& wtx)
{
    return std::ranges::any_of(wtx.GetConflicts(), [&](const uint256& conflict) {
        const CWalletTx* other = pwalletMain->GetWalletTx(conflict);
        return other->GetDepthInMainChain(false) > 0 && other->IsEquivalentTo(wtx);
    });
}

void WalletTxToJSON(const CWalletTx& wtx, UniValue& entry)
{
    const CBlockIndex* block = nullptr;
    int confirmations = wtx.GetDepthInMainChain(block, false);
    // Ruled out, it would be paid again; confirmed under both ids, it could be credited twice.
    if (confirmations < 0 && wtx.GetDebit(MINE_ALL) > 0 && HasCopyInBlock(wtx)) confirmations = 0;
    const std::string txid = wtx.GetHash().GetHex();
    PushKey(entry, "confirmations", confirmations);
    PushKey(entry, "instantlock", quicklock.IsLockedQuicklockTransaction(wtx.GetHash()));
    if (wtx.IsCoinBase()) PushKey(entry, "generated", true);
    if (confirmations > 0) {
        PushKey(entry, "blockhash", wtx.hashBlock.GetHex());
        PushKey(entry, "blockindex", wtx.nIndex);
        PushKey(entry, "blocktime", block->GetBlockTime());
    } else {
        PushKey(entry, "trusted", wtx.IsTrusted());
        PushKey(entry, "unsent", wtx.WaitsForPeer());
    }
    PushKey(entry, "txid", txid);
    UniValue conflicts(UniValue::VARR);
    for (const uint256& conflict : wtx.GetConflicts()) conflicts.push_back(conflict.GetHex());
    PushKey(entry, "walletconflicts", conflicts);
    PushKey(entry, "time", wtx.GetTxTime());
    PushKey(entry, "timereceived", wtx.nTimeReceived);
    PushKey(entry, "bip125-replaceable", Replaceable(wtx, confirmations));
    for (const auto& [key, value] : wtx.mapValue) {
        if (key != PLEDGE_NOTE && key != PAYMENTS_NOTE) PushKey(entry, key, value);
    }
}

CAmount GetAccountBalance(const std::string& account, int minDepth, isminefilter filter,
                          bool addLockConf)
{
    return pwalletMain->GetAccountBalances(minDepth, addLockConf, filter)[account] +
           CWalletDB(pwalletMain->strWalletFile, "r").GetAccountCreditDebit(account);
}

int64_t GetLockEnd(const CWalletTx& wtx, const COutputEntry& output)
{
    return GetLockEnd(static_cast<int>(wtx.nCachedHeight), wtx.vout[output.vout], wtx.nVersion);
}

CAmount GetAccountFunds(const std::string& account, int minDepth, bool addLockConf)
{
    CAmount funds = GetAccountBalance(account, minDepth, MINE_SPENDABLE, addLockConf);
    for (const auto& own : pwalletMain->OwnUnspent()) {
        const auto& [outpoint, coin] = own;
        const CWalletTx& wtx = *coin.tx;
        if (!coin.fSpendable || (coin.fPlain && !wtx.IsForbid()) || pwalletMain->IsSpent(own) ||
            pwalletMain->addressBook.AccountOf(coin.payee) != account) {
            continue;
        }
        const CTxOut& out = wtx.vout[outpoint.n];
        const int height = static_cast<int>(wtx.nCachedHeight);
        const bool stuck = wtx.IsForbid() || IsLockedTxOutByHeight(height, out, wtx.nVersion);
        const bool change = wtx.GetDebit(MINE_SPENDABLE) > 0 && wtx.IsChange(outpoint.n);
        if (stuck && !change && !IsAssetOutput(out) && CountsForAccounts(wtx) &&
            HasArrived(wtx, minDepth, addLockConf)) {
            funds -= coin.value;
        }
    }
    return funds;
}
