/*
 * Writes transactions, their inputs and outputs, and output scripts into JSON objects. TxToJSON
 * walks a transaction; GetContent first reads an output into an OutputContent, which decides how
 * its value is shown, what kind it is and whether a transaction's list has it at all. An input is
 * judged by the output that it spends. TxLookups remembers the transactions and decimals found on
 * the way, failures too, so one object should serve a whole call. The block's data come last,
 * under a short hold of cs_main.
 */
#include "rpc/json/txjson.h"

#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/json/rows.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/interpreter.h"
#include "script/standard.h"
#include "storage/indexrecords.h"
#include "util/strencodings.h"
#include "validation/lookups.h"

namespace
{
// The outputs of later transactions have an unlock height and a payload.
constexpr int32_t LAST_PLAIN_VERSION = 100;

// These numbers go out as txType, so a change to them changes the answers.
enum OutputKind : int {
    KIND_COIN = 1,
    KIND_ASSET = 2,
    KIND_APP = 3,
};

// What an output holds, as its payload has it.
struct OutputContent {
    OutputKind kind = KIND_COIN;
    CAmount value = 0;                // in the smallest units
    CAmount lost = 0;                 // coins that nobody can ever spend; no part of the value
    uint256 id;                       // of the asset or the application
    std::optional<uint8_t> decimals;  // of the asset; without them its units are no figure
    bool fKnown = true;  // false for units of an asset that nobody knows, or that have no owner
};

// Starts from a coin or asset output and corrects that by the payload. Without a readable payload
// the output is returned as it stands, still marked as known.
OutputContent GetContent(const CTxOut& out, TxLookups& lookups)
{
    OutputContent content;
    if (IsAssetOutput(out)) content.kind = KIND_ASSET;
    // The kind is not yet KIND_APP here, so outputs of applications take this test too. The amount
    // lands in one field and the other stays 0: 500 lost units give value 0 and lost 500.
    const bool fLost = content.kind == KIND_COIN && !BringsCoins(out);
    (fLost ? content.lost : content.value) = out.nValue;
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    if (!payload) return content;
    // This overrides the asset kind as well, and such an output returns below with no look at
    // owner or decimals.
    if (IsAppClass(payload->GetClass())) {
        content.kind = KIND_APP;
        content.id = payload->header.appId;
    }
    if (content.kind != KIND_ASSET) return content;

    CTxDestination owner;
    if (!ExtractDestination(out.scriptPubKey, owner)) {
        content.fKnown = false;
    } else if (const std::optional<uint256> assetId = payload->GetAssetId()) {
        content.id = *assetId;
        // An issue brings its own decimals, so it can be shown without a lookup of the asset.
        if (const CAssetData* issued = payload->Get<CAssetData>()) {
            content.decimals = issued->decimals;
            return content;
        }
        // A null id is not looked up. Its decimals stay empty, and so the output counts as
        // unknown.
        if (!assetId->IsNull()) content.decimals = lookups.FindDecimals(*assetId);
        content.fKnown = content.decimals.has_value();
    }
    return content;
}

// In the order in which every view of an output has them: the value, the script with lock and
// payload, and what kind of output it is.

void PushValue(const OutputContent& content, UniValue& out)
{
    if (content.kind != KIND_ASSET) {
        PushKey(out, "value", ValueFromAmount(content.value));
    } else if (content.decimals) {
        // An asset without decimals gets no "value" at all, since its units can't be placed around
        // a decimal point.
        PushKey(out, "value", StrValueFromAmount(content.value, *content.decimals));
    }
}

// The height from which the output is free, also when the chain has reached it.
int64_t GetUnlockHeight(const CTxOut& txout, int32_t txVersion, int txHeight)
{
    // Any bytes can be decoded, and no rule has looked at these.
    const bool fLock = txout.nUnlockedHeight > 0 &&
                       CheckUnlockedHeight(txVersion, txout.nUnlockedHeight - txHeight);
    // CheckUnlockedHeight gets the length of the lock, not its end: a stored height of 1000 in a
    // transaction at height 900 is checked as 100. If the check fails, or nothing above 0 is
    // stored, the stored number goes out unchanged.
    return fLock ? GetEffectiveUnlockHeight(txHeight, txout.nUnlockedHeight, txVersion)
                 : txout.nUnlockedHeight;
}

void PushScript(const CTxOut& txout, int32_t txVersion, int txHeight, UniValue& out)
{
    UniValue script(UniValue::VOBJ);
    ScriptPubKeyToJSON(txout.scriptPubKey, script, true);
    PushKey(out, "scriptPubKey", script);
    // Version 100 ends here; version 101 goes on to show lock and payload.
    if (txVersion <= LAST_PLAIN_VERSION) return;
    PushKey(out, "unlockedHeight", GetUnlockHeight(txout, txVersion, txHeight));
    PushKey(out, "reserve", HexStr(txout.vReserve));
}

void PushKind(const OutputContent& content, UniValue& out)
{
    PushKey(out, "txType", static_cast<int>(content.kind));
    if (content.kind == KIND_APP) PushKey(out, "appId", content.id.GetHex());
    if (content.kind == KIND_ASSET) PushKey(out, "assetId", content.id.GetHex());
    if (content.lost != 0) PushKey(out, "unspendable", ValueFromAmount(content.lost));
}

// The output that an input spends if it holds an asset, else null.
const CTxOut* FindSpentAssetOutput(const COutPoint& outpoint, TxLookups& lookups)
{
    const CTransaction* tx = lookups.FindTransaction(outpoint.hash);
    // The index is whatever the spending transaction says, so it may point past the last output.
    if (!tx || outpoint.n >= tx->vout.size()) return nullptr;
    const CTxOut& out = tx->vout[outpoint.n];
    // The pointer leads into the memory of lookups, so it must be used before the next
    // FindTransaction.
    return IsAssetOutput(out) ? &out : nullptr;
}

// Adds nothing when the index has no record of the spending. An address type other than the two
// below still gets its value, but no address.
void PushSpentAmount(const COutPoint& outpoint, const std::optional<uint8_t>& assetDecimals,
                     UniValue& in)
{
    CSpentIndexKey key{outpoint.hash, outpoint.n};
    CSpentIndexValue spent;
    if (!GetSpentIndex(key, spent)) return;
    PushKey(in, "value",
            assetDecimals ? StrValueFromAmount(spent.nAmount, *assetDecimals)
                          : ValueFromAmount(spent.nAmount));
    PushKey(in, "valueSat", spent.nAmount);
    if (spent.nAddressType == ADDRESS_KEY_HASH) {
        PushKey(in, "address", CQuenaryAddress(CKeyID(spent.hashAddress)).ToString());
    } else if (spent.nAddressType == ADDRESS_SCRIPT_HASH) {
        PushKey(in, "address", CQuenaryAddress(CScriptID(spent.hashAddress)).ToString());
    }
}

// False when the input is left out.
bool InputToJSON(const CTxIn& txin, UniValue& in, TxLookups& lookups)
{
    std::optional<uint8_t> assetDecimals;
    if (const CTxOut* spent = FindSpentAssetOutput(txin.prevout, lookups)) {
        // The spent output stays valid during this call, because GetContent asks lookups for
        // decimals alone and not for another transaction.
        const OutputContent asset = GetContent(*spent, lookups);
        if (!asset.fKnown) return false;
        // The fallback keeps the optional filled for an asset without decimals. That matters
        // below, where a filled optional is what makes is_asset true.
        assetDecimals = asset.decimals.value_or(COIN_DECIMALS);
    }

    PushKey(in, "txid", txin.prevout.hash.GetHex());
    PushKey(in, "vout", txin.prevout.n);
    UniValue script(UniValue::VOBJ);
    PushKey(script, "asm", ScriptToAsmStr(txin.scriptSig, true));
    PushKey(script, "hex", HexStr(txin.scriptSig));
    PushKey(in, "scriptSig", script);
    PushKey(in, "is_asset", assetDecimals.has_value());
    PushSpentAmount(txin.prevout, assetDecimals, in);
    PushKey(in, "sequence", txin.nSequence);
    return true;
}

// False when the output is left out.
bool OutputToJSON(const CTransaction& tx, uint32_t n, int height, UniValue& out, TxLookups& lookups)
{
    const CTxOut& txout = tx.vout[n];
    const OutputContent content = GetContent(txout, lookups);
    if (!content.fKnown) return false;
    PushValue(content, out);
    PushKey(out, "valueSat", content.value);
    // Outputs can be left out, so readers must go by this number and not by the place in the
    // array: if output 1 is missing, the second row has n 2.
    PushKey(out, "n", n);
    PushScript(txout, tx.nVersion, height, out);
    PushKind(content, out);

    // The key is this output itself, so the record tells who spent it. For inputs the key is the
    // output before them.
    CSpentIndexKey key{tx.GetHash(), n};
    CSpentIndexValue spent;
    if (GetSpentIndex(key, spent)) {
        PushKey(out, "spentTxId", spent.txid.GetHex());
        PushKey(out, "spentIndex", spent.nInput);
        PushKey(out, "spentHeight", spent.nHeight);
    }
    return true;
}

// A block that is not in the index adds its hash alone. One off the active chain has height -1, 0
// confirmations and no times.
void PushBlock(const uint256& blockHash, UniValue& entry)
{
    PushKey(entry, "blockhash", blockHash.GetHex());
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(blockHash);
    if (!index) return;
    const bool active = chainActive.Contains(index);
    PushKey(entry, "height", active ? index->nHeight : -1);
    // The block itself counts as one: with the tip at 100, a block at 98 has 3 confirmations.
    PushKey(entry, "confirmations", active ? chainActive.Height() + 1 - index->nHeight : 0);
    if (!active) return;
    PushKey(entry, "time", index->GetBlockTime());
    PushKey(entry, "blocktime", index->GetBlockTime());
}
}  // namespace

const CTransaction* TxLookups::FindTransaction(const uint256& txid)
{
    // 32 MiB, measured by the serialized size. The test comes before the next transaction is
    // added, so the last one may pass the limit.
    constexpr std::size_t MOST_BYTES = 32 << 20;

    const auto known = transactions.find(txid);
    if (known != transactions.end()) return known->second ? &*known->second : nullptr;
    if (bytes > MOST_BYTES) {
        // This destroys the transactions handed out before, which is why a result is valid only
        // until the next call.
        transactions.clear();
        bytes = 0;
    }
    // The empty entry is made before the search and stays if that fails, so an unknown id is not
    // searched for twice.
    auto& found = transactions[txid];
    CTransaction tx;
    uint256 blockHash;
    if (GetTransaction(txid, tx, Params().GetConsensus(), blockHash, true)) {
        bytes += tx.GetTotalSize();
        found = std::move(tx);
    }
    return found ? &*found : nullptr;
}

std::optional<uint8_t> TxLookups::FindDecimals(const uint256& assetId)
{
    const auto known = decimals.find(assetId);
    if (known != decimals.end()) return known->second;
    // As with transactions, a failed search leaves an empty entry that answers the next question.
    // This map has no limit.
    std::optional<uint8_t>& found = decimals[assetId];
    CAssetId_AssetInfo_IndexValue info;
    if (GetAssetInfoByAssetId(assetId, info, true)) found = info.assetData.decimals;
    return found;
}

void ScriptPubKeyToJSON(const CScript& script, UniValue& out, bool withHex)
{
    PushKey(out, "asm", ScriptToAsmStr(script));
    if (withHex) PushKey(out, "hex", HexStr(script));

    txnouttype type = TXOUT_NONSTANDARD;
    std::vector<CTxDestination> destinations;
    int required;
    bool hasAddresses = ExtractDestinations(script, type, destinations, required);
    // A script with pushes that aren't minimal is shown as nonstandard and without addresses, even
    // though destinations were found in it.
    if (hasAddresses && !HasMinimalPushes(script)) {  // no pool takes what would spend it
        type = TXOUT_NONSTANDARD;
        hasAddresses = false;
    }
    if (hasAddresses) PushKey(out, "reqSigs", required);
    PushKey(out, "type", GetTxnOutputType(type));
    if (!hasAddresses) return;
    UniValue addresses(UniValue::VARR);
    for (const CTxDestination& destination : destinations) {
        addresses.push_back(CQuenaryAddress(destination).ToString());
    }
    PushKey(out, "addresses", addresses);
}

// Does not look at fKnown: an output that TxToJSON would leave out is still described here,
// without "value" if the decimals are missing.
void UnspentToJSON(const CTxOut& txout, int32_t txVersion, int txHeight, UniValue& coin,
                   TxLookups& lookups)
{
    const OutputContent content = GetContent(txout, lookups);
    PushValue(content, coin);
    PushScript(txout, txVersion, txHeight, coin);
    if (txVersion > LAST_PLAIN_VERSION) PushKind(content, coin);
}

// The height serves only to work out the unlock heights of the outputs.
void TxToJSON(const CTransaction& tx, int height, UniValue& entry, TxLookups& lookups)
{
    PushKey(entry, "txid", tx.GetHash().GetHex());
    PushKey(entry, "size", tx.GetTotalSize());
    PushKey(entry, "version", tx.nVersion);
    PushKey(entry, "locktime", tx.nLockTime);

    JSONRows vin(UniValue::VARR);
    for (const CTxIn& txin : tx.vin) {
        UniValue in(UniValue::VOBJ);
        // A coinbase spends no output, so there is nothing to look up and its script is shown as
        // bare bytes.
        if (tx.IsCoinBase()) {
            PushKey(in, "coinbase", HexStr(txin.scriptSig));
            PushKey(in, "sequence", txin.nSequence);
        } else if (!InputToJSON(txin, in, lookups)) {
            continue;
        }
        vin.Add(in);
    }
    PushKey(entry, "vin", vin.Finish());

    JSONRows vout(UniValue::VARR);
    for (uint32_t n = 0; n < tx.vout.size(); ++n) {
        UniValue out(UniValue::VOBJ);
        if (OutputToJSON(tx, n, height, out, lookups)) vout.Add(out);
    }
    PushKey(entry, "vout", vout.Finish());
}

void TxToJSON(const CTransaction& tx, const uint256& blockHash, UniValue& entry)
{
    TxLookups lookups;
    const CBlockIndex* index;
    {
        LOCK(cs_main);
        index = LookupBlockIndex(blockHash);
    }
    // Runs without cs_main, as lookups and texts can take long. PushBlock takes the lock again, so
    // the confirmations are those at the end of the work.
    TxToJSON(tx, index ? index->nHeight : GetTxHeight(tx.GetHash()), entry, lookups);
    if (!blockHash.IsNull()) PushBlock(blockHash, entry);
}
