#include "validation/tx_check.h"

#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/validation_state.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "util/log.h"
#include "validation/globals.h"
#include "validation/lookups.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <span>

namespace
{

// From the first version outputs have an unlock height and a payload, from the second on these may
// be used.
constexpr int FIRST_PAYLOAD_VERSION = 101;
constexpr int FIRST_FREE_PAYLOAD_VERSION = 102;

const char* SourceName(CTxSrcType source)
{
    return source == TX_SRC_BLOCK ? "block_tx" : "new_tx";
}

bool BeginsWithMarker(std::span<const unsigned char> reserve)
{
    return reserve.size() >= std::size(PAYLOAD_MARKER) &&
           std::equal(std::begin(PAYLOAD_MARKER), std::end(PAYLOAD_MARKER), reserve.begin());
}

bool HasNoPayload(const CTxOut& out)
{
    return out.vReserve.size() == std::size(PAYLOAD_MARKER) && BeginsWithMarker(out.vReserve);
}

bool HasAssetOutput(const CTransaction& tx)
{
    return std::any_of(tx.vout.begin(), tx.vout.end(), IsAssetOutput);
}

// Null when the version fits the height. Where blocks are made on demand the newest versions are
// allowed from the first block on, or no payment could ever be confirmed.
const char* FindVersionFault(int version, int height)
{
    if (!IsProtocolV0(height)) return version <= 100 ? "v1" : nullptr;
    return version >= FIRST_FREE_PAYLOAD_VERSION && !Params().MineOnDemand() ? "v0" : nullptr;
}

// Adds the output's value to its total; null when both are in range.
const char* FindValueFault(const CTxOut& out, CAmount& coins, CAmount& assets)
{
    if (out.nValue < 0) return "bad-txns-vout-negative";
    if (IsAssetOutput(out)) {
        if (out.nValue > MAX_ASSETS) return "asset_txout: value is too large";
        assets += out.nValue;
        return assets > MAX_ASSETS ? "asset_txout: total value is too large" : nullptr;
    }
    if (out.nValue > MAX_MONEY) return "kova_txout: value is too large";
    coins += out.nValue;
    return coins > MAX_MONEY ? "kova_txout: total value is too large" : nullptr;
}

const char* FindPayloadFault(const CTxOut& out, int version)
{
    if (version == FIRST_PAYLOAD_VERSION && (out.nUnlockedHeight != 0 || !HasNoPayload(out))) {
        return "tx: invalid txout reserve in protocol v1";
    }
    if (version >= FIRST_FREE_PAYLOAD_VERSION &&
        (out.nUnlockedHeight < 0 || out.vReserve.size() > MAX_PAYLOAD_BYTES ||
         !BeginsWithMarker(out.vReserve))) {
        return "tx: invalid txout reserve in protocol v2";
    }
    return nullptr;
}

bool HasValidLock(const CTxOut& out, int version, int height)
{
    return out.nUnlockedHeight <= 0 || CheckUnlockedHeight(version, out.nUnlockedHeight - height);
}

bool HasDuplicateInputs(const CTransaction& tx)
{
    if (tx.vin.size() < 2) return false;
    std::vector<const COutPoint*> spent;
    spent.reserve(tx.vin.size());
    for (const CTxIn& in : tx.vin) spent.push_back(&in.prevout);
    std::sort(spent.begin(), spent.end(),
              [](const COutPoint* a, const COutPoint* b) { return *a < *b; });
    return std::adjacent_find(spent.begin(), spent.end(),
                              [](const COutPoint* a, const COutPoint* b) { return *a == *b; }) !=
           spent.end();
}
}  // namespace

bool CheckTransaction(const CTransaction& tx, CValidationState& state, CTxSrcType source,
                      int height)
{
    const auto reject = [&state](int score, const std::string& reason) {
        return state.DoS(score, false, REJECT_INVALID, reason);
    };
    // Looking a transaction up costs disk reads, so it waits until a rule needs the answer.
    std::optional<int> place;
    if (source == TX_SRC_BLOCK) place = height;
    const auto where = [&] {
        if (!place) place = GetTxHeight(tx.GetHash());
        return *place;
    };

    if (tx.vin.empty()) return reject(10, "bad-txns-vin-empty");
    if (tx.vout.empty()) return reject(10, "bad-txns-vout-empty");
    if (tx.GetTotalSize() > MAX_TX_BYTES) return reject(100, "bad-txns-oversize");

    if (source == TX_SRC_NEW) {
        if (tx.nVersion < FIRST_FREE_PAYLOAD_VERSION) return reject(50, "new_tx: bad tx version");
    } else if (tx.nVersion != FIRST_PAYLOAD_VERSION) {
        if (const char* protocol = FindVersionFault(tx.nVersion, height)) {
            return reject(
                50, std::string(SourceName(source)) + ": bad tx version in protocol " + protocol);
        }
    }

    // A new transaction is judged by the next height, which means little before the chain is
    // synced.
    const auto checksLocks = [&] { return source == TX_SRC_BLOCK || IsBlockchainSynced(); };
    CAmount coins = 0;
    CAmount assets = 0;
    for (const CTxOut& out : tx.vout) {
        if (const char* fault = FindValueFault(out, coins, assets)) return reject(100, fault);
        // No rule sees an asset output without a message, nor one in a coinbase: either would make
        // units from nothing.
        if (IsAssetOutput(out) &&
            (out.vReserve.size() == PAYLOAD_HEADER_BYTES || tx.IsCoinBase())) {
            return reject(50, "asset_txout: invalid txout reserve");
        }
        // Such a record pays nothing for its bytes.
        if (!tx.IsCoinBase() && IsBlockProductionPayload(out.vReserve) && HasExactRules(where())) {
            state.SetHeightDependent();
            return reject(50, "tx: txout holds the record of a block producer");
        }
        if (out.nUnlockedHeight > 0 && checksLocks() && !HasValidLock(out, tx.nVersion, where())) {
            state.SetHeightDependent();
            return reject(50, std::string(SourceName(source)) + ": invalid txout unlocked height");
        }
        if (!tx.IsCoinBase()) {
            if (const char* fault = FindPayloadFault(out, tx.nVersion)) return reject(50, fault);
        } else if (out.nUnlockedHeight != 0 && tx.nVersion >= FIRST_PAYLOAD_VERSION &&
                   height + 1 < g_nStartJPOSHeight && !IsProtocolV0(where()) &&
                   !HasNoPayload(out)) {
            return reject(50, "coinsbase: invalid txout reserve");
        }
    }

    if (HasDuplicateInputs(tx)) return reject(100, "bad-txns-inputs-duplicate");
    if (tx.IsCoinBase()) {
        const size_t size = tx.vin[0].scriptSig.size();
        if (size < 2 || size > 100) return reject(100, "bad-cb-length");
    } else if (std::any_of(tx.vin.begin(), tx.vin.end(),
                           [](const CTxIn& in) { return in.prevout.IsNull(); })) {
        return reject(10, "bad-txns-prevout-null");
    }
    return true;
}

bool HasValidLocks(const CTransaction& tx, int height)
{
    return std::all_of(tx.vout.begin(), tx.vout.end(),
                       [&](const CTxOut& out) { return HasValidLock(out, tx.nVersion, height); });
}

bool CheckAssetTxInputAndOutput(const CTransaction& tx, CValidationState& state,
                                const CCoinsViewCache& view)
{
    if (tx.IsCoinBase()) return true;
    const bool givesAssets = HasAssetOutput(tx);
    for (const CTxIn& in : tx.vin) {
        const CCoins* coins = view.AccessCoins(in.prevout.hash);
        if (!coins || !coins->IsAvailable(in.prevout.n)) {
            return state.Invalid(false, REJECT_DUPLICATE, "3-bad-txns-inputs-spent");
        }
        if (!IsAssetOutput(coins->vout[in.prevout.n])) continue;
        return givesAssets || state.DoS(50, false, REJECT_INVALID, "bad tx");
    }
    return true;
}

bool ContextualCheckTransaction(const CTransaction& tx, CValidationState& state,
                                const CBlockIndex* prev)
{
    if (VersionBitsState(prev, Params().GetConsensus(), Consensus::DEPLOY_VIP0001,
                         versionbitscache) != THRESHOLD_ACTIVE ||
        tx.GetTotalSize() <= MaxTxBytes(true)) {
        return true;
    }
    state.SetHeightDependent();
    return state.DoS(100, false, REJECT_INVALID, "bad-txns-oversize");
}

bool ExistForbidTxin(int height, const std::vector<int>& inputHeights)
{
    if (height < g_nProtocolV2Height) return false;
    const auto forbidden = std::find_if(inputHeights.begin(), inputHeights.end(),
                                        [](int input) { return input < g_nCriticalHeight; });
    if (forbidden == inputHeights.end()) return false;
    LogPrintError("transaction contain forbidden txin[%d]", int(forbidden - inputHeights.begin()));
    return true;
}
