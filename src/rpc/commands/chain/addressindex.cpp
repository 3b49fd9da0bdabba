// Questions to the indexes by address and by spent output.
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "keys/address.h"
#include "mempool/addressdelta.h"
#include "mempool/txmempool.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/json/onetip.h"
#include "rpc/json/rows.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "storage/databases.h"
#include "storage/indexrecords.h"
#include "util/strencodings.h"
#include "validation/lookups.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <map>
#include <set>
#include <stdexcept>

namespace
{
// Hash and AddressType.
using AddressKeys = std::vector<std::pair<uint160, int>>;
using Changes = std::vector<std::pair<CAddressIndexKey, CAmount>>;
using Outputs = std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>>;

// Appends the hash and type under which the indexes file this address. A text for which
// GetIndexKey finds no key ends the whole command with an error, so one bad address in a list
// spoils the request. Duplicates are kept; a caller that sums amounts has to remove them itself.
void AddAddress(const std::string& text, AddressKeys& addresses)
{
    uint160 hash;
    int type = 0;
    if (!CQuenaryAddress(text).GetIndexKey(hash, type)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid address");
    }
    addresses.emplace_back(hash, type);
}

// Takes the first parameter either as one plain address or as an object with an "addresses" array,
// and returns the keys in the order given. An empty array passes and gives an empty result. The
// callers check the number of parameters first, so params[0] exists here.
AddressKeys getAddressesFromParams(const UniValue& params)
{
    AddressKeys addresses;
    if (params[0].isStr()) {
        AddAddress(params[0].get_str(), addresses);
    } else if (params[0].isObject()) {
        const UniValue list = find_value(params[0], "addresses");
        if (!list.isArray()) {
            throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Addresses is expected to be an array");
        }
        // get_str() throws for a member that is not a string, so a number in the array is refused
        // and not converted.
        for (const UniValue& text : list.getValues()) AddAddress(text.get_str(), addresses);
    } else {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid address");
    }
    return addresses;
}

// The way back from an index key to the text form of an address. It knows only the two types
// below; any other throws and so ends the command that was building its rows.
std::string getAddressFromIndex(int type, const uint160& hash)
{
    if (type == ADDRESS_KEY_HASH) return CQuenaryAddress(CKeyID(hash)).ToString();
    if (type == ADDRESS_SCRIPT_HASH) return CQuenaryAddress(CScriptID(hash)).ToString();
    throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Unknown address type");
}

// Shared by the index readers. Being marked as not returning, it can close a branch without a
// return value after it.
[[noreturn]] void ThrowNoInformation()
{
    throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "No information available for address");
}

// The heights "start" and "end"; both count, or none.
std::pair<int, int> ReadRange(const UniValue& request)
{
    // An address given as a plain string leaves no room for heights, so it means no range.
    if (!request.isObject()) return {0, 0};
    const UniValue start = find_value(request, "start");
    const UniValue end = find_value(request, "end");
    // {0, 0} stands for no range. A request with only "start": 100 ends here and covers all
    // heights, as does one whose heights are texts.
    if (!start.isNum() || !end.isNum()) return {0, 0};
    return {start.get_int(), end.get_int()};
}

// Collects the entries of all addresses in one vector, address after address, so the result is not
// in height order across several addresses. An address that is listed twice is looked up twice. If
// one lookup fails, the exception discards what the others had found.
Changes FindChanges(const AddressKeys& addresses, std::pair<int, int> range = {0, 0})
{
    // A range counts only if both heights are positive. {0, 500} and {-5, 500} both become {0, 0},
    // so a half-valid range never reaches the index.
    if (range.first <= 0 || range.second <= 0) range = {0, 0};
    Changes changes;
    for (const auto& [hash, type] : addresses) {
        if (!GetAddressIndex(hash, type, changes, range.first, range.second)) ThrowNoInformation();
    }
    return changes;
}

// The counterpart of FindChanges for outputs that are unspent now. It takes no heights, so a
// caller with a range has to filter the result itself.
Outputs FindUnspent(const AddressKeys& addresses)
{
    Outputs outputs;
    for (const auto& [hash, type] : addresses) {
        if (!GetAddressUnspent(hash, type, outputs)) ThrowNoInformation();
    }
    return outputs;
}

// The forms that the one parameter takes, as the help shows them.
const std::string ONE_ADDRESS = "\"address\"    (string) The address, or\n   ";
// The object stays open at the end of this text so that HEIGHT_RANGE can follow as further
// members; AddressHelp adds the closing brace.
const std::string SEVERAL_ADDRESSES =
    "{\n"
    "     \"addresses\" : [ \"address\", ... ]    (array) The addresses\n";
// Follows SEVERAL_ADDRESSES inside the same open object and leaves it open as well.
const std::string HEIGHT_RANGE =
    "     \"start\" : n,                        (numeric, optional) The first height; counts only "
    "together with\n"
    "     \"end\" : n                           (numeric, optional) the last height\n";

// Builds the help of the address commands but does not throw it; the caller does. The argument
// text must end inside an open object, because the brace that closes it is added here.
std::runtime_error AddressHelp(const std::string& command, const std::string& what,
                               const std::string& argument, const std::string& result)
{
    // The same JSON serves both examples; only the command line form needs single quotes around
    // it, to keep the shell from splitting it.
    const std::string example = "{\"addresses\": [\"address\"]}";
    return std::runtime_error(command + "\n\nReturns " + what +
                              " (requires addressindex to be enabled).\n\nArguments:\n1. " +
                              argument + "   }\n\nResult:\n" + result + "\nExamples:\n" +
                              HelpExampleCli(command, "'" + example + "'") +
                              HelpExampleRpc(command, example));
}

// The help's picture of an array of objects with these members.
std::string ListOf(const std::string& members)
{
    // The members must each end with a line break, since the closing brace follows directly.
    return "[\n  {\n" + members + "  }\n  ,...\n]\n";
}

// Members that several results have.
const std::string ADDRESS_MEMBER = "    \"address\" : \"xxxx\",    (string) The address\n";
const std::string TXID_MEMBER = "    \"txid\" : \"hash\",       (string) The transaction id\n";
// Strings at namespace scope are built in the order of their definition within a file, so the two
// members used here have to stand above this line.
const std::string CHANGE_MEMBERS =
    ADDRESS_MEMBER + TXID_MEMBER +
    "    \"index\" : n,           (numeric) The number of the output, or of the input that spends\n"
    "    \"tovrins\" : n,         (numeric) The amount in base units, negative when it is spent\n";
const std::string LOCK_MEMBER =
    "    \"unlockedHeight\" : n,  (numeric) Only while it is locked: nobody can spend it before "
    "the "
    "chain has this height\n";
const std::string HEIGHT_MEMBER =
    "    \"height\" : n           (numeric) The height of the block\n";

// Coins from before the fork block may not be spent any more.
bool IsFrozen(int height)
{
    // Both conditions are needed: the chain must have reached the one height, and the output must
    // lie below the other. An output exactly at g_nCriticalHeight is not frozen.
    return g_nChainHeight >= g_nProtocolV2Height && height < g_nCriticalHeight;
}

// What the unspent outputs hold back of a balance.
struct HeldBack {
    // The two sums are independent: an output that is frozen and locked counts in both.
    CAmount frozen = 0;
    CAmount locked = 0;
};

// Calls visit(key, output, end) for unspent outputs; the end is the height from which a locked one
// can be spent, and 0 for all others. An address can have a million of them, so cs_main is let go
// between transactions unless the caller holds it.
template <typename Visit>
void ForEachLock(const Outputs& outputs, const Visit& visit)
{
    // The loop has no step of its own, as the inner loop moves first. That one runs at least once,
    // because the first output matches its own txid, so the outer loop always gets on.
    for (auto first = outputs.begin(); first != outputs.end();) {
        LOCK(cs_main);
        // The outputs of a transaction stand together: one look at its coins serves them all.
        const uint256& txid = first->first.txid;
        // This has to be asked before AccessCoins, which itself brings the coins into the cache
        // and would make the answer always yes.
        const bool cachedBefore = pcoinsTip->HaveCoinsInCache(txid);
        // Null when the transaction has no coins left. The pointer leads into the cache, so it may
        // be used only under the lock and before Uncache.
        const CCoins* coins = pcoinsTip->AccessCoins(txid);
        for (; first != outputs.end() && first->first.txid == txid; ++first) {
            const auto& [key, output] = *first;
            // The outputs were read from the index earlier, and a block may have spent one since.
            // Such an output is still visited, but with 0 as its end, so it passes for unlocked.
            // The test also guards the access to vout below.
            const bool available = coins && coins->IsAvailable(key.nOutput);
            visit(key, output,
                  available ? GetLockEnd(coins->nHeight, coins->vout[key.nOutput], coins->nVersion)
                            : 0);
        }
        // Only what this look brought in is dropped again, so a large address does not fill the
        // cache and entries that were there before stay. txid still refers to an element of
        // outputs, although first has moved on.
        if (!cachedBefore) pcoinsTip->Uncache(txid);
    }
}

// Adds up the frozen and the locked amounts in a single pass. Here the lock on cs_main lasts for
// the whole pass, unlike in FindLocks.
HeldBack SumHeldBack(const Outputs& outputs)
{
    HeldBack sum;
    // Taken before the wallet's lock to keep one order. Without this line ForEachLock would ask
    // for cs_main while the wallet is already locked.
    LOCK(cs_main);
    const auto walletLock = LockWallet();
    ForEachLock(outputs, [&](const auto& key, const auto& output, int64_t lockEnd) {
        // A frozen output that this node's own wallet counts as spent is left out of the sum.
        // Without a wallet, each frozen output counts.
        if (IsFrozen(output.nHeight) &&
            !(pwalletMain && pwalletMain->IsSpent(key.txid, key.nOutput))) {
            sum.frozen += output.nAmount;
        }
        if (lockEnd != 0) sum.locked += output.nAmount;
    });
    return sum;
}

// When the locked ones among the unspent outputs can be spent.
std::map<COutPoint, int64_t> FindLocks(const Outputs& outputs)
{
    std::map<COutPoint, int64_t> locks;
    ForEachLock(outputs, [&](const auto& key, const auto&, int64_t lockEnd) {
        // Only locked outputs get an entry, so a missing outpoint means that there is nothing to
        // report.
        if (lockEnd != 0) locks.emplace(COutPoint(key.txid, key.nOutput), lockEnd);
    });
    return locks;
}

// Adds the height only if the output is in the map; otherwise the member is absent and not 0.
void PushLock(const std::map<COutPoint, int64_t>& locks, const COutPoint& outpoint, UniValue& entry)
{
    const auto lock = locks.find(outpoint);
    if (lock != locks.end()) PushKey(entry, "unlockedHeight", lock->second);
}
}  // namespace

static UniValue getaddressmempool(const UniValue& params, bool fHelp)
{
    // A wrong number of parameters is answered in the same way as a request for help: by throwing
    // the help text.
    if (fHelp || params.size() != 1) {
        throw AddressHelp(
            "getaddressmempool", "all mempool deltas for an address",
            ONE_ADDRESS + SEVERAL_ADDRESSES,
            ListOf(CHANGE_MEMBERS + LOCK_MEMBER +
                   "    \"timestamp\" : ttt,     (numeric) When the transaction entered the pool\n"
                   "    \"prevtxid\" : \"hash\",   (string) The transaction that is spent\n"
                   "    \"prevout\" : n          (numeric) The number of its output\n"));
    }
    using Delta = std::pair<CMempoolAddressDeltaKey, CMempoolAddressDelta>;
    std::vector<Delta> deltas;
    mempool.getAddressIndex(getAddressesFromParams(params), deltas);
    // Oldest first. The sort is stable, so entries with the same time keep the order in which the
    // pool gave them.
    std::ranges::stable_sort(deltas, {}, [](const Delta& delta) { return delta.second.nTime; });

    // Lives outside the loop to remember the last transaction looked up: neighbouring entries of
    // one transaction then need a single lookup.
    CTransaction tx;
    JSONRows result(UniValue::VARR);
    for (const auto& [key, delta] : deltas) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "address", getAddressFromIndex(key.nAddressType, key.hashAddress));
        PushKey(entry, "txid", key.txid.GetHex());
        PushKey(entry, "index", key.nIndex);
        PushKey(entry, "tovrins", delta.nAmount);
        PushKey(entry, "timestamp", delta.nTime);
        // A negative amount is a spend, and only then do the two members about the spent output
        // make sense.
        if (delta.nAmount < 0) {
            PushKey(entry, "prevtxid", delta.prevhash.GetHex());
            PushKey(entry, "prevout", delta.prevout);
        } else if (!key.fSpending && (tx.GetHash() == key.txid || mempool.lookup(key.txid, tx))) {
            // The output is in no block yet, so the lock is reckoned as if the next block held it:
            // with the chain at 1000, from height 1001.
            const int64_t lockEnd =
                GetLockEnd(g_nChainHeight + 1, tx.vout[key.nIndex], tx.nVersion);
            if (lockEnd != 0) PushKey(entry, "unlockedHeight", lockEnd);
        }
        result.Add(entry);
    }
    return result.Finish();
}

static UniValue getaddressutxos(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw AddressHelp(
            "getaddressutxos", "all unspent outputs for an address",
            ONE_ADDRESS + SEVERAL_ADDRESSES,
            ListOf(ADDRESS_MEMBER + TXID_MEMBER +
                   "    \"outputIndex\" : n,     (numeric) The number of the output\n"
                   "    \"script\" : \"hex\",      (string) The output's script\n"
                   "    \"tovrins\" : n,         (numeric) The amount in base units\n" +
                   LOCK_MEMBER + HEIGHT_MEMBER));
    }
    const AddressKeys addresses = getAddressesFromParams(params);
    Outputs outputs = ReadAtOneTip([&] { return FindUnspent(addresses); });
    // The locks are keyed by outpoint, so sorting the outputs afterwards does not disturb the
    // match.
    const auto locks = FindLocks(outputs);
    // Lowest block first; outputs of the same height keep the order of the index.
    std::ranges::stable_sort(outputs, {}, [](const auto& output) { return output.second.nHeight; });

    JSONRows result(UniValue::VARR);
    for (const auto& [key, output] : outputs) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "address", getAddressFromIndex(key.nAddressType, key.hashAddress));
        PushKey(entry, "txid", key.txid.GetHex());
        PushKey(entry, "outputIndex", key.nOutput);
        PushKey(entry, "script", HexStr(output.script));
        PushKey(entry, "tovrins", output.nAmount);
        PushKey(entry, "height", output.nHeight);
        PushLock(locks, COutPoint(key.txid, key.nOutput), entry);
        result.Add(entry);
    }
    return result.Finish();
}

// Unlike its neighbours, this command takes no plain address, only an object.
static UniValue getaddressdeltas(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1 || !params[0].isObject()) {
        throw AddressHelp(
            "getaddressdeltas", "all changes for an address", SEVERAL_ADDRESSES + HEIGHT_RANGE,
            ListOf(CHANGE_MEMBERS +
                   "    \"blockindex\" : n,      (numeric) The transaction's place in its block\n" +
                   LOCK_MEMBER + HEIGHT_MEMBER));
    }
    const std::pair<int, int> range = ReadRange(params[0]);
    // Equal heights pass and ask for a single block. A missing range is {0, 0} and passes too; 200
    // to 100 is refused.
    if (range.second < range.first) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY,
                           "End value is expected to be greater than start");
    }
    const AddressKeys addresses = getAddressesFromParams(params);
    // Both reads stand in one call, so they are made for the same tip. In two calls a block could
    // arrive in between, and changes and unspent outputs would no longer match.
    auto [changes, unspent] = ReadAtOneTip(
        [&] { return std::pair(FindChanges(addresses, range), FindUnspent(addresses)); });
    // The same test as in FindChanges, because the unspent outputs come without a range. Both ends
    // belong to it: 100 to 200 keeps outputs at 100 and at 200. This saves looking up locks for
    // outputs that no row will show.
    if (range.first > 0 && range.second > 0) {
        std::erase_if(unspent, [&](const auto& output) {
            return output.second.nHeight < range.first || output.second.nHeight > range.second;
        });
    }
    const auto locks = FindLocks(unspent);
    JSONRows result(UniValue::VARR);
    for (const auto& [key, amount] : changes) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "tovrins", amount);
        PushKey(entry, "txid", key.txid.GetHex());
        PushKey(entry, "index", key.nIndex);
        PushKey(entry, "blockindex", key.nTxIndex);
        PushKey(entry, "height", key.nHeight);
        PushKey(entry, "address", getAddressFromIndex(key.nAddressType, key.hashAddress));
        // Only for received amounts is nIndex the number of an output. For a spend it is that of
        // an input, and input 0 could otherwise be given the lock of output 0 of the same
        // transaction.
        if (amount > 0) PushLock(locks, COutPoint(key.txid, key.nIndex), entry);
        result.Add(entry);
    }
    return result.Finish();
}

static UniValue getaddressbalance(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw AddressHelp(
            "getaddressbalance", "the balance for an address(es)", ONE_ADDRESS + SEVERAL_ADDRESSES,
            "{\n"
            "  \"balance\" : n,       (numeric) The balance in base units\n"
            "  \"received\" : n,      (numeric) All that was ever received, change included\n"
            "  \"lockamount\" : n     (numeric) The part of the balance that is still locked\n"
            "}\n");
    }
    AddressKeys addresses = getAddressesFromParams(params);
    // unique() removes only equal neighbours, hence the sort. An address named twice would
    // otherwise have its changes counted twice, turning a balance of 5 into 10.
    std::ranges::sort(addresses);
    addresses.erase(std::unique(addresses.begin(), addresses.end()), addresses.end());
    const auto [changes, unspent] =
        ReadAtOneTip([&] { return std::pair(FindChanges(addresses), FindUnspent(addresses)); });
    CAmount balance = 0;
    CAmount received = 0;
    // Spends are negative, so the plain sum is the balance. Changes of +10, -10 and +4 give a
    // balance of 4 and 14 received.
    for (const auto& [key, amount] : changes) {
        balance += amount;
        if (amount > 0) received += amount;
    }
    const HeldBack held = SumHeldBack(unspent);

    UniValue result(UniValue::VOBJ);
    // Frozen amounts are taken off both totals, while locked ones stay in the balance and are only
    // shown beside it. A sum of 14 with 3 frozen and 5 locked gives a balance of 11 and a
    // lockamount of 5.
    PushKey(result, "balance", balance - held.frozen);
    PushKey(result, "received", received - held.frozen);
    PushKey(result, "lockamount", held.locked);
    return result;
}

static UniValue getaddresstxids(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw AddressHelp(
            "getaddresstxids", "the txids for an address(es)",
            ONE_ADDRESS + SEVERAL_ADDRESSES + HEIGHT_RANGE,
            "[ \"transactionid\", ... ]    (array) The transaction ids, the oldest first\n");
    }
    const AddressKeys addresses = getAddressesFromParams(params);
    const std::pair<int, int> range = ReadRange(params[0]);
    std::vector<std::pair<int, std::string>> txids;
    std::set<std::pair<int, uint256>> seen;
    for (const auto& [key, amount] : ReadAtOneTip([&] { return FindChanges(addresses, range); })) {
        // A transaction has one change for each of its inputs and outputs that touch the
        // addresses, so its id can come up many times. Only the first one is taken.
        if (seen.emplace(key.nHeight, key.txid).second) {
            txids.emplace_back(key.nHeight, key.txid.GetHex());
        }
    }
    // One address comes in the order of the chain; several have to be merged.
    if (addresses.size() > 1) std::ranges::sort(txids);

    JSONRows result(UniValue::VARR);
    for (const auto& [height, txid] : txids) result.Add(txid);
    return result.Finish();
}

static UniValue getspentinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1 || !params[0].isObject()) {
        throw std::runtime_error(
            "getspentinfo\n"
            "\nReturns the txid and index where an output is spent.\n"
            "\nArguments:\n"
            "1. {\n"
            "     \"txid\" : \"hash\",    (string) The transaction id\n"
            "     \"index\" : n         (numeric) The number of the output\n"
            "   }\n"
            "\nResult:\n"
            "{\n"
            "  \"txid\" : \"hash\",       (string) The transaction that spends it\n"
            "  \"index\" : n,           (numeric) The number of its input\n"
            "  \"height\" : n           (numeric) The height of its block, -1 in the memory pool\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getspentinfo", "'{\"txid\": \"hash\", \"index\": 0}'") +
            HelpExampleRpc("getspentinfo", "{\"txid\": \"hash\", \"index\": 0}"));
    }
    const UniValue txid = find_value(params[0], "txid");
    const UniValue index = find_value(params[0], "index");
    if (!txid.isStr() || !index.isNum()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid txid or index");
    }
    // The key must match the index exactly in both parts, the hash and the output number.
    CSpentIndexKey key{ParseHashV(txid, "txid"), static_cast<uint32_t>(index.get_int())};
    CSpentIndexValue spent;
    // An output that is unspent and one that does not exist end in the same error.
    if (!GetSpentIndex(key, spent)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Unable to get spent info");
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "txid", spent.txid.GetHex());
    PushKey(result, "index", spent.nInput);
    PushKey(result, "height", spent.nHeight);
    return result;
}

// The last column must agree with what each function accepts: json marks a parameter that is read
// as an object, either one that may also be a plain address. A function that changes its
// parameter's form needs its row changed too.
static const CRPCCommand commands[] = {
    {"blockchain", "getspentinfo", getspentinfo, false, {.json = At(0)}},
    {"addressindex", "getaddressmempool", getaddressmempool, true, {.either = At(0)}},
    {"addressindex", "getaddressutxos", getaddressutxos, false, {.either = At(0)}},
    {"addressindex", "getaddressdeltas", getaddressdeltas, false, {.json = At(0)}},
    {"addressindex", "getaddresstxids", getaddresstxids, false, {.either = At(0)}},
    {"addressindex", "getaddressbalance", getaddressbalance, false, {.either = At(0)}},
};
// Hands over the table while static objects are set up, so it has to stand below it.
static const RPCCommandRegistration registration(commands);
