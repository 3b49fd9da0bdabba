// What the wallet's addresses and accounts ever received in payments. Only coins count, not units
// of assets.
#include "chain/chain.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "primitives/payload_class.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/json/rows.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace
{
// Which payments count: not those of new blocks. The optional parameters from the position on are
// the least depth of their transactions, and whether a Quicklock lock adds to it.
class PaymentFilter
{
public:
    PaymentFilter(const UniValue& params, std::size_t position)
        : minDepth(params.size() > position ? params[position].get_int() : 1),
          addLockConf(FlagFromParams(params, position + 1))
    {
    }

    bool Passes(const CWalletTx& wtx) const
    {
        return !wtx.IsCoinBase() && CheckFinalTx(wtx) && HasArrived(wtx, minDepth, addLockConf);
    }
    // Our outputs that are worth coins, spent ones too. What a payment gives back to the address
    // that it spends from is no receipt.
    static bool Passes(const CWalletTx& wtx, uint32_t n)
    {
        return BringsCoins(wtx.vout[n]) && pwalletMain->IsMine(wtx.vout[n]) != MINE_NO &&
               !wtx.GivesBack(n);
    }

    const int minDepth;
    const bool addLockConf;
};

CAmount SumReceived(const PaymentFilter& filter, const std::set<CTxDestination>& addresses)
{
    CAmount sum = 0;
    for (const CTxDestination& address : addresses) {
        if (IsMine(*pwalletMain, address) == MINE_NO) continue;
        for (const COutPoint& outpoint : pwalletMain->OutputsTo(address)) {
            const CWalletTx& wtx = pwalletMain->mapWallet.at(outpoint.hash);
            if (filter.Passes(wtx) && filter.Passes(wtx, outpoint.n)) {
                sum += wtx.vout[outpoint.n].nValue;
            }
        }
    }
    return sum;
}

// The payments to one address or account.
struct Received {
    CAmount amount = 0;
    int confirmations = std::numeric_limits<int>::max();  // the lowest; the most stands for none
    std::vector<uint256> txids;                           // one for each output
    bool involvesWatchonly = false;

    void Add(const Received& more)
    {
        amount += more.amount;
        confirmations = std::min(confirmations, more.confirmations);
        txids.insert(txids.end(), more.txids.begin(), more.txids.end());
        involvesWatchonly |= more.involvesWatchonly;
    }

    UniValue Begin() const
    {
        UniValue entry(UniValue::VOBJ);
        if (involvesWatchonly) PushKey(entry, "involvesWatchonly", true);
        return entry;
    }
    void AddSums(UniValue& entry) const
    {
        PushKey(entry, "amount", ValueFromAmount(amount));
        PushKey(entry, "confirmations",
                confirmations == std::numeric_limits<int>::max() ? 0 : confirmations);
    }
};

// Calls the function for each of the wallet's addresses in the address book that received something
// or, if wanted, nothing yet. The parameters are those of the commands below.
template <typename Visit>
void ForEachReceiver(const UniValue& params, const Visit& visit)
{
    const PaymentFilter payments(params, 0);
    const bool includeEmpty = FlagFromParams(params, 2);
    const isminefilter filter = FilterFromParams(params, 3);
    std::map<CTxDestination, Received> tally;
    for (const auto& [txid, wtx] : pwalletMain->mapWallet) {
        if (!payments.Passes(wtx)) continue;
        const int depth = wtx.GetDepthInMainChain(payments.addLockConf);
        for (uint32_t n = 0; n < wtx.vout.size(); ++n) {
            const CTxOut& out = wtx.vout[n];
            CTxDestination destination;
            if (!payments.Passes(wtx, n) || !ExtractDestination(out.scriptPubKey, destination)) {
                continue;
            }
            const isminefilter mine = IsMine(*pwalletMain, destination);
            if (!(mine & filter)) continue;
            tally[destination].Add({out.nValue, depth, {txid}, (mine & MINE_WATCH_ONLY) != 0});
        }
    }
    for (const auto& [destination, entry] : pwalletMain->addressBook) {
        const auto found = tally.find(destination);
        if (found == tally.end() && !includeEmpty) continue;
        if (!(IsMine(*pwalletMain, destination) & filter)) continue;
        visit(destination, entry.name, found == tally.end() ? Received() : found->second);
    }
}

const std::string LOCKED_COUNT =
    "Coins that are still locked count, too; listtransactions tells them apart.\n";

// The lines of help texts about the parameters of ForEachPayment, from their number on.
std::string DepthHelp(int number)
{
    return std::to_string(number) +
           ". minconf           (numeric, optional, default=1) Count payments from so many "
           "confirmations on\n" +
           std::to_string(number + 1) +
           ". addlockconf       (boolean, optional, default=false) Add the confirmations that a "
           "Quicklock lock is worth\n";
}

// What follows the first argument in the help of a sum, up to the examples.
std::string SumHelp()
{
    return DepthHelp(2) + "\nResult:\namount    (numeric) The amount in " + CURRENCY_UNIT +
           "\n\nExamples:\n";
}

// The help of a listing from its arguments to the first member of its entries.
std::string ListHelp()
{
    return "\nArguments:\n" + DepthHelp(1) +
           "3. includeempty      (boolean, optional, default=false) List those that received "
           "nothing, too\n"
           "4. includeWatchonly  (boolean, optional, default=false) List watched addresses, too\n"
           "\nResult:\n"
           "[\n"
           "  {\n"
           "    \"involvesWatchonly\" : true,  (boolean) Only when watched addresses take part\n";
}
}  // namespace

static UniValue getreceivedbyaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 1 || params.size() > 3) {
        throw std::runtime_error(
            "getreceivedbyaddress \"kovaaddress\" ( minconf addlockconf )\n"
            "\nReturns all that an address of the wallet ever received in payments. " +
            LOCKED_COUNT +
            "\nArguments:\n"
            "1. \"kovaaddress\"     (string, required) The address\n" +
            SumHelp() + HelpExampleCli("getreceivedbyaddress", "\"address\"") +
            HelpExampleCli("getreceivedbyaddress", "\"address\" 0") +
            HelpExampleRpc("getreceivedbyaddress", "\"address\", 6"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const CTxDestination address = DestinationFromValue(params[0]);
    if (IsMine(*pwalletMain, address) == MINE_NO) return ValueFromAmount(0);
    return ValueFromAmount(SumReceived(PaymentFilter(params, 1), {address}));
}

static UniValue getreceivedbyaccount(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 1 || params.size() > 3) {
        throw std::runtime_error(
            "getreceivedbyaccount \"account\" ( minconf addlockconf )\n"
            "\nDEPRECATED. Returns all that the addresses of an account ever received in "
            "payments. " +
            LOCKED_COUNT +
            "\nArguments:\n"
            "1. \"account\"         (string, required) The account, \"\" for the default "
            "account\n" +
            SumHelp() + HelpExampleCli("getreceivedbyaccount", "\"\"") +
            HelpExampleCli("getreceivedbyaccount", "\"tabby\" 0") +
            HelpExampleRpc("getreceivedbyaccount", "\"tabby\", 6"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const PaymentFilter filter(params, 1);
    const std::string account = AccountFromValue(params[0]);
    return ValueFromAmount(
        SumReceived(filter, pwalletMain->addressBook.GetAccountAddresses(account)));
}

static UniValue listreceivedbyaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 4) {
        throw std::runtime_error(
            "listreceivedbyaddress ( minconf addlockconf includeempty includeWatchonly)\n"
            "\nLists what each address of the wallet ever received in payments. " +
            LOCKED_COUNT + ListHelp() +
            "    \"address\" : \"address\",       (string) The address\n"
            "    \"account\" : \"account\",       (string) DEPRECATED. Its account\n"
            "    \"amount\" : x.xxx,            (numeric) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "    \"confirmations\" : n,         (numeric) The confirmations of the latest payment\n"
            "    \"label\" : \"label\",           (string) Its label, which is the account\n"
            "    \"txids\" : [\n"
            "      \"txid\"                     (string) The transaction of a payment\n"
            "      ,...\n"
            "    ]\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("listreceivedbyaddress", "") +
            HelpExampleCli("listreceivedbyaddress", "6 false true") +
            HelpExampleRpc("listreceivedbyaddress", "6, false, true, true"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    JSONRows result(UniValue::VARR);
    ForEachReceiver(params, [&](const CTxDestination& destination, const std::string& name,
                                const Received& received) {
        JSONRows txids(UniValue::VARR);
        for (const uint256& txid : received.txids) txids.Add(txid.GetHex());
        UniValue entry = received.Begin();
        PushKey(entry, "address", CQuenaryAddress(destination).ToString());
        PushKey(entry, "account", name);
        received.AddSums(entry);
        PushKey(entry, "label", name);
        PushKey(entry, "txids", txids.Finish());
        result.Add(entry);
    });
    return result.Finish();
}

static UniValue listreceivedbyaccount(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 4) {
        throw std::runtime_error(
            "listreceivedbyaccount ( minconf addlockconf includeempty includeWatchonly)\n"
            "\nDEPRECATED. Lists what the addresses of each account ever received in payments. " +
            LOCKED_COUNT + ListHelp() +
            "    \"account\" : \"account\",       (string) The account\n"
            "    \"amount\" : x.xxx,            (numeric) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "    \"confirmations\" : n          (numeric) The confirmations of the latest payment\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("listreceivedbyaccount", "") +
            HelpExampleCli("listreceivedbyaccount", "6 false true") +
            HelpExampleRpc("listreceivedbyaccount", "6, false, true, true"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    std::map<std::string, Received> accounts;
    ForEachReceiver(params, [&](const CTxDestination&, const std::string& name,
                                const Received& received) { accounts[name].Add(received); });
    JSONRows result(UniValue::VARR);
    for (const auto& [name, received] : accounts) {
        UniValue entry = received.Begin();
        PushKey(entry, "account", name);
        received.AddSums(entry);
        result.Add(entry);
    }
    return result.Finish();
}

static const CRPCCommand commands[] = {
    {"wallet", "getreceivedbyaccount", getreceivedbyaccount, false, {.json = At(1, 2)}},
    {"wallet", "getreceivedbyaddress", getreceivedbyaddress, false, {.json = At(1, 2)}},
    {"wallet", "listreceivedbyaccount", listreceivedbyaccount, false, {.json = At(0, 1, 2, 3)}},
    {"wallet", "listreceivedbyaddress", listreceivedbyaddress, false, {.json = At(0, 1, 2, 3)}},
};
static const RPCCommandRegistration registration(commands);
