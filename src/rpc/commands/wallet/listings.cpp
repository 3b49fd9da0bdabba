// The wallet's history, its transactions one by one, and the balances of its accounts.
#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/json/rows.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <iterator>
#include <list>
#include <stdexcept>
#include <string>
#include <vector>

namespace
{
// The entries of one wallet transaction: one for each output that it sent, then one for each that
// the wallet received. With an account only those of it; "*" stands for all.
class TxEntries
{
public:
    TxEntries(const CWalletTx& wtx, const std::string& account, isminefilter filter) : wtx(wtx)
    {
        std::list<COutputEntry> sent;
        std::list<COutputEntry> received;
        wtx.GetAmounts(received, sent, fee, sentAccount, filter);
        if (account == "*" || account == sentAccount) outputs.assign(sent.begin(), sent.end());
        sentCount = outputs.size();
        if (received.empty() || wtx.GetDepthInMainChain() < 0) return;
        std::ranges::copy_if(
            received, std::back_inserter(outputs), [&](const COutputEntry& output) {
                return account == "*" ||
                       account == pwalletMain->addressBook.AccountOf(output.destination);
            });
    }

    std::size_t Count() const { return outputs.size(); }

    // With `details` the entry tells all that the wallet knows of the transaction.
    UniValue ToJSON(std::size_t place, bool details) const
    {
        const COutputEntry& output = outputs[place];
        const bool sent = place < sentCount;
        UniValue entry(UniValue::VOBJ);
        if (wtx.GetDebit(MINE_WATCH_ONLY) > 0 ||
            (IsMine(*pwalletMain, output.destination) & MINE_WATCH_ONLY)) {
            PushKey(entry, "involvesWatchonly", true);
        }
        PushKey(entry, "account",
                sent ? sentAccount : pwalletMain->addressBook.AccountOf(output.destination));
        CQuenaryAddress address;
        if (address.Set(output.destination)) PushKey(entry, "address", address.ToString());
        PushKey(entry, "category", sent ? CategoryOfSent() : CategoryOfReceived());
        PushKey(entry, "amount", ValueFromAmount(sent ? -output.amount : output.amount));
        if (const CAddressBookData* known = pwalletMain->addressBook.Find(output.destination)) {
            PushKey(entry, "label", known->name);
        }
        PushKey(entry, "vout", output.vout);
        const int64_t lockEnd = GetLockEnd(wtx, output);
        if (lockEnd != 0) PushKey(entry, "unlockedHeight", lockEnd);
        if (sent) PushKey(entry, "fee", ValueFromAmount(-fee));
        if (details) WalletTxToJSON(wtx, entry);
        if (sent) PushKey(entry, "abandoned", wtx.IsAbandoned());
        return entry;
    }

private:
    const char* CategoryOfSent() const
    {
        const auto mixed = wtx.mapValue.find("UB");
        return mixed != wtx.mapValue.end() && mixed->second == "1" ? "mixwell" : "send";
    }

    const char* CategoryOfReceived() const
    {
        if (!wtx.IsCoinBase()) return "receive";
        if (wtx.GetDepthInMainChain() < 1) return "orphan";
        return wtx.GetBlocksToMaturity() > 0 ? "immature" : "generate";
    }

    const CWalletTx& wtx;
    std::vector<COutputEntry> outputs;
    std::size_t sentCount;
    CAmount fee;
    std::string sentAccount;
};

UniValue MoveToJSON(const CAccountingEntry& move)
{
    UniValue entry(UniValue::VOBJ);
    PushKey(entry, "account", move.strAccount);
    PushKey(entry, "category", "move");
    PushKey(entry, "time", move.nTime);
    PushKey(entry, "amount", ValueFromAmount(move.nCreditDebit));
    PushKey(entry, "otheraccount", move.strOtherAccount);
    PushKey(entry, "comment", move.strComment);
    return entry;
}

// The lines of help texts about the entries; they end those of an object.
const std::string ENTRY_HELP =
    "    \"involvesWatchonly\" : true,  (boolean) Only when watched addresses take part\n"
    "    \"account\" : \"account\",       (string) DEPRECATED. The account\n"
    "    \"address\" : \"kovaaddress\",   (string) The address, if the output has one\n"
    "    \"category\" : \"text\",         (string) \"send\", \"mixwell\" (from mixed coins), "
    "\"receive\", or of a new block \"generate\", \"immature\" or \"orphan\"\n"
    "    \"amount\" : x.xxx,            (numeric) The amount in " +
    CURRENCY_UNIT +
    ", negative when sent\n"
    "    \"label\" : \"label\",           (string) The label in the address book\n"
    "    \"vout\" : n,                  (numeric) The index of the output\n"
    "    \"unlockedHeight\" : n,        (numeric) Only while it is locked: nobody can spend it "
    "before the chain has this height\n"
    "    \"fee\" : x.xxx,               (numeric) The fee of the whole transaction, negative; only "
    "when sent\n"
    "    \"abandoned\" : xx             (boolean) Whether it was given up; only when sent\n";

const std::string RULED_OUT =
    "A payment that came in disappears from the list when the chain rules it out, as a double "
    "spend\n"
    "does; gettransaction then shows negative confirmations.\n";

const std::string NO_UNITS =
    "Only coins are listed. getassetdetails shows which units of an asset a transaction moves.\n";

const std::string DETAILS_HELP =
    "    \"confirmations\" : n,         (numeric) The confirmations; negative when the chain rules "
    "it out. What was sent keeps 0 when a block holds it under another id: see walletconflicts\n"
    "    \"instantlock\" : xx,          (boolean) Whether Quicklock has locked it\n"
    "    \"generated\" : true,          (boolean) Only when it created the coins of a block\n"
    "    \"trusted\" : xx,              (boolean) Whether it counts although it is unconfirmed\n"
    "    \"unsent\" : xx,               (boolean) Whether it still has to reach a first peer; only "
    "while it is unconfirmed\n"
    "    \"blockhash\" : \"hash\",        (string) Its block\n"
    "    \"blockindex\" : n,            (numeric) Its position there\n"
    "    \"blocktime\" : ttt,           (numeric) The block's time in seconds since 1970\n"
    "    \"txid\" : \"id\",               (string) The transaction id\n"
    "    \"walletconflicts\" : [ ... ], (array) Other transactions that spend the same coins\n"
    "    \"time\" : ttt,                (numeric) Its time in seconds since 1970\n"
    "    \"timereceived\" : ttt,        (numeric) When the wallet saw it\n"
    "    \"bip125-replaceable\" : \"yes|no|unknown\",  (string) Whether one with a higher fee may "
    "replace it\n"
    "    \"comment\" : \"text\",          (string) What the sender noted, also as \"to\"\n";
}  // namespace

static UniValue listtransactions(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 4) {
        throw std::runtime_error(
            "listtransactions    ( \"account\" count from includeWatchonly)\n"
            "\nLists the latest entries of the wallet's history, the oldest of them first.\n" +
            NO_UNITS + RULED_OUT +
            "\nArguments:\n"
            "1. \"account\"         (string, optional, default=\"*\") DEPRECATED. The account, "
            "\"*\" for "
            "all\n"
            "2. count             (numeric, optional, default=10) The number of entries\n"
            "3. from              (numeric, optional, default=0) The number of newer entries to "
            "skip\n"
            "4. includeWatchonly  (boolean, optional, default=false) List watched addresses, too\n"
            "\nResult:\n"
            "[\n"
            "  {\n" +
            ENTRY_HELP + DETAILS_HELP +
            "  }\n"
            "  ,...\n"
            "]\n"
            "A move between accounts has the category \"move\" with \"time\", \"otheraccount\" and "
            "\"comment\".\n"
            "\nExamples:\n" +
            HelpExampleCli("listtransactions", "") +
            HelpExampleCli("listtransactions", "\"*\" 20 100") +
            HelpExampleRpc("listtransactions", "\"*\", 20, 100"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const std::string account = params.size() > 0 ? params[0].get_str() : "*";
    const int count = params.size() > 1 ? params[1].get_int() : 10;
    const int from = params.size() > 2 ? params[2].get_int() : 0;
    const isminefilter filter = FilterFromParams(params, 3);
    if (count < 0) throw JSONRPCError(RPC_INVALID_PARAMETER, "Negative count");
    if (from < 0) throw JSONRPCError(RPC_INVALID_PARAMETER, "Negative from");

    // Counted from the newest on, and written from the oldest on.
    const std::size_t wanted = std::size_t(count) + from;
    const auto& history = pwalletMain->mapOrderedTx;
    const auto isWanted = [&](const CAccountingEntry& move) {
        return account == "*" || account == move.strAccount;
    };
    std::size_t left = 0;  // entries from the item on
    auto item = history.end();
    while (item != history.begin() && left < wanted) {
        const auto [wtx, move] = (--item)->second;
        left += wtx ? TxEntries(*wtx, account, filter).Count() : isWanted(*move);
    }
    JSONRows result(UniValue::VARR);
    const auto isOnPage = [&] { return left <= wanted && left > std::size_t(from); };
    for (; item != history.end() && left > std::size_t(from); ++item) {
        const auto [wtx, move] = item->second;
        if (move && isWanted(*move)) {
            if (isOnPage()) result.Add(MoveToJSON(*move));
            --left;
        }
        if (!wtx) continue;
        const TxEntries entries(*wtx, account, filter);
        for (std::size_t place = entries.Count(); place-- > 0; --left) {
            if (isOnPage()) result.Add(entries.ToJSON(place, true));
        }
    }
    return result.Finish();
}

static UniValue listaccounts(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 3) {
        throw std::runtime_error(
            "listaccounts ( minconf addlockconf includeWatchonly)\n"
            "\nDEPRECATED. Returns the balances of all accounts. Coins that are still locked "
            "count, but no account can pay with them.\n"
            "\nArguments:\n"
            "1. minconf           (numeric, optional, default=1) Count received coins from so many "
            "confirmations on\n"
            "2. addlockconf       (boolean, optional, default=false) Add the confirmations that a "
            "Quicklock lock is worth\n"
            "3. includeWatchonly  (boolean, optional, default=false) Count watched addresses, too\n"
            "\nResult:\n"
            "{\n"
            "  \"account\" : x.xxx,    (numeric) The balance by the account's name\n"
            "  ...\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("listaccounts", "") + HelpExampleCli("listaccounts", "6") +
            HelpExampleRpc("listaccounts", "6"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const int minDepth = params.size() > 0 ? params[0].get_int() : 1;
    const bool addLockConf = FlagFromParams(params, 1);
    const isminefilter filter = FilterFromParams(params, 2);

    AccountBalances balances = pwalletMain->GetAccountBalances(minDepth, addLockConf, filter);
    for (const auto& [destination, entry] : pwalletMain->addressBook) {
        if (balances.contains(entry.name)) continue;
        if (IsMine(*pwalletMain, destination) & filter) balances[entry.name] = 0;
    }
    for (const CAccountingEntry& move : pwalletMain->listAccountingEntries) {
        balances[move.strAccount] += move.nCreditDebit;
    }
    UniValue result(UniValue::VOBJ);
    for (const auto& [account, balance] : balances) {
        PushKey(result, account, ValueFromAmount(balance));
    }
    return result;
}

static UniValue listsinceblock(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp) {
        throw std::runtime_error(
            "listsinceblock ( \"blockhash\" target-confirmations includeWatchonly)\n"
            "\nLists what the wallet's history has gained since a block: everything that is not as "
            "deep in the chain.\n" +
            NO_UNITS + RULED_OUT +
            "\nArguments:\n"
            "1. \"blockhash\"           (string, optional) The block; without one the whole "
            "history is "
            "listed\n"
            "2. target-confirmations  (numeric, optional, default=1) Give the block with so many "
            "confirmations as \"lastblock\", or the first block of a shorter chain\n"
            "3. includeWatchonly      (boolean, optional, default=false) List watched addresses, "
            "too\n"
            "\nResult:\n"
            "{\n"
            "  \"transactions\" : [\n"
            "  {\n" +
            ENTRY_HELP + DETAILS_HELP +
            "  }\n"
            "  ,...\n"
            "  ],\n"
            "  \"lastblock\" : \"hash\"    (string) The block to ask with next time\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("listsinceblock", "") +
            HelpExampleCli("listsinceblock", "\"blockhash\" 6") +
            HelpExampleRpc("listsinceblock", "\"blockhash\", 6"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const CBlockIndex* since = nullptr;
    if (params.size() > 0) {
        since = LookupBlockIndex(uint256S(params[0].get_str()));
        if (!since) throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid blockhash");
        // What took the place of a replaced block is new to the caller.
        since = chainActive.FindFork(since);
    }
    const int target = params.size() > 1 ? params[1].get_int() : 1;
    if (target < 1) throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter");
    const isminefilter filter = FilterFromParams(params, 2);

    const int height = chainActive.Height();
    JSONRows transactions(UniValue::VARR);
    for (const auto& [txid, wtx] : pwalletMain->mapWallet) {
        if (since && wtx.GetDepthInMainChain(false) >= height + 1 - since->nHeight) continue;
        const TxEntries entries(wtx, "*", filter);
        for (std::size_t i = 0; i < entries.Count(); ++i) transactions.Add(entries.ToJSON(i, true));
    }
    const CBlockIndex* last = chainActive[std::max(0, height + 1 - target)];
    UniValue result(UniValue::VOBJ);
    PushKey(result, "transactions", transactions.Finish());
    PushKey(result, "lastblock", last->GetBlockHash().GetHex());
    return result;
}

static UniValue gettransaction(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "gettransaction \"txid\" ( includeWatchonly )\n"
            "\nReturns what the wallet knows of one of its transactions.\n" +
            NO_UNITS +
            "\nArguments:\n"
            "1. \"txid\"            (string, required) The transaction id\n"
            "2. includeWatchonly  (boolean, optional, default=false) Count watched addresses, too\n"
            "\nResult:\n"
            "{\n"
            "    \"amount\" : x.xxx,            (numeric) What it brings the wallet in " +
            CURRENCY_UNIT +
            ", without the fee\n"
            "    \"fee\" : x.xxx,               (numeric) The fee, negative; only when the wallet "
            "paid\n" +
            DETAILS_HELP +
            "    \"details\" : [\n"
            "    {\n" +
            ENTRY_HELP +
            "    }\n"
            "    ,...\n"
            "    ],\n"
            "    \"hex\" : \"data\"               (string) The serialized transaction as hex\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("gettransaction", "\"txid\"") +
            HelpExampleCli("gettransaction", "\"txid\" true") +
            HelpExampleRpc("gettransaction", "\"txid\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const uint256 txid = uint256S(params[0].get_str());
    const isminefilter filter = FilterFromParams(params, 1);
    const CWalletTx* wtx = pwalletMain->GetWalletTx(txid);
    if (!wtx) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid or non-wallet transaction id");
    }
    const CAmount debit = wtx->GetDebit(filter);
    const CAmount fee = debit > 0 ? wtx->GetValueOut(false) - debit : 0;
    UniValue result(UniValue::VOBJ);
    PushKey(result, "amount", ValueFromAmount(wtx->GetCredit(filter) - debit - fee));
    if (debit > 0) PushKey(result, "fee", ValueFromAmount(fee));
    WalletTxToJSON(*wtx, result);
    JSONRows details(UniValue::VARR);
    const TxEntries entries(*wtx, "*", filter);
    for (std::size_t i = 0; i < entries.Count(); ++i) details.Add(entries.ToJSON(i, false));
    PushKey(result, "details", details.Finish());
    PushKey(result, "hex", EncodeHexTx(*wtx));
    return result;
}

static const CRPCCommand commands[] = {
    {"wallet", "gettransaction", gettransaction, false, {.json = At(1)}},
    {"wallet", "listaccounts", listaccounts, false, {.json = At(0, 1, 2)}},
    {"wallet", "listsinceblock", listsinceblock, false, {.json = At(1, 2)}},
    {"wallet", "listtransactions", listtransactions, false, {.json = At(1, 2, 3)}},
};
static const RPCCommandRegistration registration(commands);
