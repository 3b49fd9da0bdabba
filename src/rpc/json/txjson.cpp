#include "rpc/json/txjson.h"

#include "app/payload/payload.h"
#include "app/queries.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "storage/indexrecords.h"
#include "util/strencodings.h"
#include "validation/lookups.h"

namespace
{
enum OutputKind : int {
    KIND_COIN = 1,
    KIND_ASSET = 2,
    KIND_APP = 3,
};

// What an output with the payload of an asset says about it.
struct OutputAsset {
    bool fShown = true;  // an output of an asset that nobody knows is left out
    uint256 id;          // null when the payload does not decode, like the next
    std::optional<uint8_t> decimals;
};

OutputAsset GetOutputAsset(const CTxOut& out, TxLookups& lookups)
{
    OutputAsset asset;
    CAppHeader header;
    std::vector<unsigned char> data;
    if (!ParseReserve(out.vReserve, header, data)) return asset;
    CTxDestination destination;
    if (!ExtractDestination(out.scriptPubKey, destination)) {
        asset.fShown = false;
        return asset;
    }
    if (header.nAppCmd == PAYLOAD_ISSUE_ASSET) {
        CAssetData record;
        if (ParseIssueData(data, record)) {
            asset.id = record.GetId();
            asset.decimals = record.decimals;
        }
    } else if (ParseAssetId(header, data, asset.id)) {
        if (!asset.id.IsNull()) asset.decimals = lookups.FindDecimals(asset.id);
        asset.fShown = asset.decimals.has_value();
    }
    return asset;
}

// The output that an input spends if it holds an asset and is in a block, else null.
const CTxOut* FindSpentAssetOutput(const COutPoint& outpoint, TxLookups& lookups)
{
    const CTransaction* tx = lookups.FindMined(outpoint.hash);
    if (!tx || outpoint.n >= tx->vout.size()) return nullptr;
    const CTxOut& out = tx->vout[outpoint.n];
    return IsAssetOutput(out) ? &out : nullptr;
}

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
        const OutputAsset asset = GetOutputAsset(*spent, lookups);
        if (!asset.fShown) return false;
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
bool OutputToJSON(const CTransaction& tx, uint32_t n, UniValue& out, TxLookups& lookups)
{
    const CTxOut& txout = tx.vout[n];
    const uint32_t payloadClass = GetPayloadClass(txout).value_or(0);
    OutputKind kind = KIND_COIN;
    uint256 id;
    if (IsAssetClass(payloadClass)) {
        kind = KIND_ASSET;
        const OutputAsset asset = GetOutputAsset(txout, lookups);
        if (!asset.fShown) return false;
        id = asset.id;
        if (asset.decimals) {
            PushKey(out, "value", StrValueFromAmount(txout.nValue, *asset.decimals));
        }
    } else {
        if (IsAppClass(payloadClass)) {
            kind = KIND_APP;
            CAppHeader header;
            std::vector<unsigned char> data;
            if (!ParseReserve(txout.vReserve, header, data)) return false;
            id = header.appId;
        }
        PushKey(out, "value", ValueFromAmount(txout.nValue));
    }

    PushKey(out, "valueSat", txout.nValue);
    PushKey(out, "n", n);
    UniValue script(UniValue::VOBJ);
    ScriptPubKeyToJSON(txout.scriptPubKey, script, true);
    PushKey(out, "scriptPubKey", script);
    if (tx.nVersion > 100) {
        PushKey(out, "unlockedHeight", txout.nUnlockedHeight);
        PushKey(out, "reserve", HexStr(txout.vReserve));
    }
    PushKey(out, "txType", static_cast<int>(kind));
    if (kind == KIND_APP) PushKey(out, "appId", id.GetHex());
    if (kind == KIND_ASSET) PushKey(out, "assetId", id.GetHex());

    CSpentIndexKey key{tx.GetHash(), n};
    CSpentIndexValue spent;
    if (GetSpentIndex(key, spent)) {
        PushKey(out, "spentTxId", spent.txid.GetHex());
        PushKey(out, "spentIndex", spent.nInput);
        PushKey(out, "spentHeight", spent.nHeight);
    }
    return true;
}

void PushBlock(const uint256& blockHash, UniValue& entry)
{
    PushKey(entry, "blockhash", blockHash.GetHex());
    const CBlockIndex* index = LookupBlockIndex(blockHash);
    if (!index) return;
    const bool active = chainActive.Contains(index);
    PushKey(entry, "height", active ? index->nHeight : -1);
    PushKey(entry, "confirmations", active ? chainActive.Height() + 1 - index->nHeight : 0);
    if (!active) return;
    PushKey(entry, "time", index->GetBlockTime());
    PushKey(entry, "blocktime", index->GetBlockTime());
}
}  // namespace

const CTransaction* TxLookups::FindMined(const uint256& txid)
{
    constexpr std::size_t MOST_BYTES = 32 << 20;

    const auto known = transactions.find(txid);
    if (known != transactions.end()) return known->second ? &*known->second : nullptr;
    if (bytes > MOST_BYTES) {
        transactions.clear();
        bytes = 0;
    }
    auto& found = transactions[txid];
    CTransaction tx;
    uint256 blockHash;
    if (GetTransaction(txid, tx, Params().GetConsensus(), blockHash, true) && !blockHash.IsNull()) {
        bytes += tx.GetTotalSize();
        found = std::move(tx);
    }
    return found ? &*found : nullptr;
}

std::optional<uint8_t> TxLookups::FindDecimals(const uint256& assetId)
{
    const auto known = decimals.find(assetId);
    if (known != decimals.end()) return known->second;
    std::optional<uint8_t>& found = decimals[assetId];
    CAssetId_AssetInfo_IndexValue info;
    if (GetAssetInfoByAssetId(assetId, info, true)) found = info.assetData.decimals;
    return found;
}

void ScriptPubKeyToJSON(const CScript& script, UniValue& out, bool withHex)
{
    PushKey(out, "asm", ScriptToAsmStr(script));
    if (withHex) PushKey(out, "hex", HexStr(script));

    txnouttype type;
    std::vector<CTxDestination> destinations;
    int required;
    const bool hasAddresses = ExtractDestinations(script, type, destinations, required);
    if (hasAddresses) PushKey(out, "reqSigs", required);
    PushKey(out, "type", GetTxnOutputType(type));
    if (!hasAddresses) return;
    UniValue addresses(UniValue::VARR);
    for (const CTxDestination& destination : destinations) {
        addresses.push_back(CQuenaryAddress(destination).ToString());
    }
    PushKey(out, "addresses", addresses);
}

void TxToJSON(const CTransaction& tx, const uint256& blockHash, UniValue& entry, TxLookups& lookups)
{
    PushKey(entry, "txid", tx.GetHash().GetHex());
    PushKey(entry, "size", tx.GetTotalSize());
    PushKey(entry, "version", tx.nVersion);
    PushKey(entry, "locktime", tx.nLockTime);

    UniValue vin(UniValue::VARR);
    for (const CTxIn& txin : tx.vin) {
        UniValue in(UniValue::VOBJ);
        if (tx.IsCoinBase()) {
            PushKey(in, "coinbase", HexStr(txin.scriptSig));
            PushKey(in, "sequence", txin.nSequence);
        } else if (!InputToJSON(txin, in, lookups)) {
            continue;
        }
        vin.push_back(in);
    }
    PushKey(entry, "vin", vin);

    UniValue vout(UniValue::VARR);
    for (uint32_t n = 0; n < tx.vout.size(); ++n) {
        UniValue out(UniValue::VOBJ);
        if (OutputToJSON(tx, n, out, lookups)) vout.push_back(out);
    }
    PushKey(entry, "vout", vout);

    if (!blockHash.IsNull()) PushBlock(blockHash, entry);
}

void TxToJSON(const CTransaction& tx, const uint256& blockHash, UniValue& entry)
{
    TxLookups lookups;
    TxToJSON(tx, blockHash, entry, lookups);
}
