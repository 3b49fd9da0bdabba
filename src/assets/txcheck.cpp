/*
 * Checks the payloads in a transaction's outputs against the chain and against the earlier
 * transactions of its block. CheckAppTransaction sets up one PayloadCheck, and CheckPayloads fills
 * it in a fixed order: outputs, spent outputs, fee, inputs, then the asset's totals and record.
 * After that, CheckByClass hands each payload to the rule for its class, while payments end early
 * with their remarks and fee. The rules compare with `soFar` but write to `added`, and Remember
 * joins the two when everything has passed. The PayloadCheck and BurnCheck methods are tests that
 * such rules share; they record the reason in the state and return false.
 */
#include "assets/txcheck.h"

#include "assets/chainhooks.h"
#include "assets/rules.h"
#include "chain/synchooks.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "payload/kinds.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "util/tinyformat.h"

#include <algorithm>

namespace
{
// A payment with a remark may be free up to this size.
constexpr unsigned int MAX_FREE_PAYMENT_BYTES = 1000;

// The id is parsed from its text on the first call and kept, so later calls cost nothing and the
// reference stays valid.
const uint256& AssetAppId()
{
    static const uint256 id = uint256S(g_strKovaAssetId);
    return id;
}

const uint256& PayAppId()
{
    static const uint256 id = uint256S(g_strKovaPayId);
    return id;
}

// Collects the payloads and sets `assetId`, which stays null if no output belongs to an asset
// class. Success means that the outputs share one application id and at most one asset id, and the
// rest of the code relies on that.
bool ReadOutputs(PayloadCheck& check)
{
    std::set<uint256> appIds;
    std::set<uint256> assetIds;
    std::set<std::string> claimants;
    for (uint32_t n = 0; n < check.tx.vout.size(); ++n) {
        const CTxOut& out = check.tx.vout[n];
        std::optional<Payload> payload = ReadPayload(out.vReserve);
        // An output whose reserve does not read as a payload is left out, so `outputs` can be
        // shorter than the list of outputs and its positions differ from theirs.
        if (!payload) continue;
        if (payload->header.appId.IsNull()) {
            return check.Reject(50, "app_tx/asset_tx: app id is null");
        }
        appIds.insert(payload->header.appId);

        const PayloadClass payloadClass = payload->GetClass();
        if (payloadClass == PAYLOAD_GET_CANDY) {
            std::string address;
            if (!GetTxOutAddress(out, &address)) {
                return check.Reject(10, "invalid txout address, " + out.ToString());
            }
            // The block's record of claims is not updated until the transaction has passed, so
            // CheckGetCandy could not notice two claims for one address in here.
            if (!claimants.insert(address).second) {
                return check.Reject(50, "get_candy: the output address already exists.");
            }
        }
        if (IsAssetClass(payloadClass)) {
            const PayloadKind kind = GetPayloadKind(payloadClass);
            // Tells apart two failures: no id at all means that the record could not be read,
            // whereas a null id was read but names no asset.
            const std::optional<uint256> assetId = payload->GetAssetId();
            if (!assetId) {
                return check.Reject(
                    50, std::string("asset_tx: parse ") + kind.name + " txout reserve failed");
            }
            if (assetId->IsNull()) {
                return check.Reject(50, kind.prefix + std::string(": asset id is null, ") +
                                            COutPoint(check.tx.GetHash(), n).ToStringShort());
            }
            assetIds.insert(*assetId);
        }
        // The payload is moved away, so this has to be the last use of it in the loop. The
        // output's index goes along to find the output again.
        check.outputs.push_back({std::move(*payload), n});
    }
    if (appIds.size() > 1) return check.Reject(50, "tx contain different app id");
    if (assetIds.size() > 1) return check.Reject(50, "tx contain different asset id");
    if (!assetIds.empty()) check.assetId = *assetIds.begin();
    return true;
}

// In any other form, whether it can be read is up to the decoder with which a node was built.
bool CheckForm(const PayloadCheck& check, const PayloadOutput& payload)
{
    // Passes at heights where the exact rules do not apply yet; from there on, the reserve must be
    // in its own form.
    return !HasExactRules(check.nHeight) || IsInOwnForm(check.OutputOf(payload).vReserve) ||
           check.Reject(50, "app_tx/asset_tx: txout reserve is not in its only form");
}

// Under this id no other rule looks at the outputs, so they may carry nothing but remarks.
bool CheckPaymentRemarks(const PayloadCheck& check)
{
    for (const PayloadOutput& payload : check.outputs) {
        // Asks for the remark record itself, so a payload of another type or one that does not
        // parse fails here.
        if (!payload.Get<CTransferKovaData>()) {
            return check.Reject(50, "kovapay_tx: parse txout reserve failed");
        }
        if (!CheckForm(check, payload)) return false;
    }
    return true;
}

bool CheckFee(const PayloadCheck& check, bool isPayment)
{
    // Starts with the coins paid out as a negative number and adds the coins spent. Inputs of 100
    // and 50 with outputs of 140 give -140 + 150 = 10. Asset inputs are skipped, as their values
    // count units of an asset and not coins.
    CAmount fee = -check.tx.GetValueOut(false);
    for (const SpentOutput& input : check.spent) {
        if (!IsAssetOutput(*input.out)) fee += input.out->nValue;
    }
    const unsigned int size = check.tx.GetTotalSize();
    if (isPayment) {
        // The size limit is inclusive: without a fee, 1000 bytes pass and 1001 do not.
        if (fee == 0 && size > MAX_FREE_PAYMENT_BYTES) {
            return check.Reject(50, "kovapay_tx: must have fees in the tx");
        }
        // A payment without a fee is done here, but one that pays something must meet the same
        // rate as other transactions. A small payment with too low a fee is refused, though it
        // would pass with none.
        if (fee <= 0) return true;
    }
    const CAmount relayFee = GetPayloadFeeRate().GetFee(size);
    const CAmount payloadFee = GetTxAdditionalFee(check.tx);
    if (fee >= relayFee + payloadFee) return true;
    check.state.SetHeightDependent();  // as the rate is
    return check.Reject(50, tinyformat::format("%s: invalid tx(size: %u) fee, need additional fee, "
                                               "%ld < %ld + %ld",
                                               isPayment ? "kovapay_tx" : "app_tx/asset_tx", size,
                                               fee, relayFee, payloadFee));
}

// Sorts the asset ids of the inputs into `spentPuts` and `spentAssets`. The rules for puts and
// claims need them apart, because spent candy may be used for a claim but not as ordinary units.
bool ReadInputs(PayloadCheck& check)
{
    for (size_t n = 0; n < check.spent.size(); ++n) {
        const CTxOut& out = *check.spent[n].out;
        if (!IsAssetOutput(out)) continue;
        const std::optional<Payload> payload = ReadPayload(out.vReserve);
        if (!payload) continue;
        if (payload->header.appId != AssetAppId()) {
            return check.Reject(50, "asset_tx: invalid kova-asset app id in header, " +
                                        payload->header.appId.GetHex());
        }
        const PayloadClass payloadClass = payload->GetClass();
        // Refused before the id is read, so destroyed units cannot come back through any of the
        // asset rules.
        if (payloadClass == PAYLOAD_DESTROY_ASSET) {
            return check.Reject(50, "asset_tx: destoried asset cannot be a txin");
        }
        const std::optional<uint256> assetId = payload->GetAssetId();
        if (!assetId) {
            const std::string name = payloadClass == PAYLOAD_ISSUE_ASSET
                                         ? ""
                                         : GetPayloadKind(payloadClass).name + std::string(" ");
            return check.Reject(50, "asset_tx: parse " + name + "txin reserve failed");
        }
        if (assetId->IsNull()) {
            return check.Reject(50, "asset_tx: txin asset id is null, " +
                                        COutPoint(check.tx.GetHash(), n).ToStringShort());
        }
        (payloadClass == PAYLOAD_PUT_CANDY ? check.spentPuts : check.spentAssets).insert(*assetId);
    }
    // The sets count ids, not inputs: many inputs of one asset are fine, and so is one put beside
    // units. Whether the ids fit the outputs is left to the rule for each class.
    return (check.spentAssets.size() <= 1 && check.spentPuts.size() <= 1) ||
           check.Reject(50,
                        "asset_tx: vin can contain 1 asset only, " + check.tx.GetHash().GetHex());
}

bool CheckByClass(PayloadCheck& check, const PayloadOutput& payload)
{
    switch (payload.GetClass()) {
        case PAYLOAD_REGISTER_APP:
            return CheckRegisterApp(check, payload);
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
            return CheckAuthority(check, payload);
        case PAYLOAD_EXTEND_DATA:
            return CheckExtendData(check, payload);
        case PAYLOAD_ISSUE_ASSET:
            return CheckIssue(check, payload);
        case PAYLOAD_ADD_ISSUE:
            return CheckAddIssue(check, payload);
        case PAYLOAD_TRANSFER_ASSET:
            return CheckTransfer(check, payload);
        case PAYLOAD_DESTROY_ASSET:
            return CheckDestroy(check, payload);
        case PAYLOAD_CHANGE_ASSET:
            return CheckAssetChange(check, payload);
        case PAYLOAD_PUT_CANDY:
            return CheckPutCandy(check, payload);
        case PAYLOAD_GET_CANDY:
            return CheckGetCandy(check, payload);
        // Nothing more is asked of these two here. CheckPayloads still tests the form of an
        // unknown class, but not that of a remark.
        case PAYLOAD_COIN_REMARK:
        case PAYLOAD_UNKNOWN:
            break;
    }
    return true;
}

// May run once per transaction, and just after it has passed. The merges move entries out of
// `added`, which is of no further use afterwards.
void Remember(CPayloadsSoFar& soFar, CPayloadsSoFar& added)
{
    soFar.appNames.merge(added.appNames);
    soFar.assetNames.merge(added.assetNames);
    soFar.assetShortNames.merge(added.assetShortNames);
    soFar.claims.merge(added.claims);
    // These two maps hold what this transaction alone adds, so they are summed: 2 puts so far and
    // 1 more make 3. The claimed candy is different, as CheckRoom copies the earlier total first.
    // With 30 so far and a claim of 5, `added` holds 35, and summing would give 65.
    for (const auto& [assetId, amount] : added.addedAmounts) soFar.addedAmounts[assetId] += amount;
    for (const auto& [assetId, count] : added.putCounts) soFar.putCounts[assetId] += count;
    // These totals went on from those so far.
    for (const auto& [put, amount] : added.mapClaimedCandy) soFar.mapClaimedCandy[put] = amount;
}

// The order of the steps matters. The fee and the inputs need `spent`, and the rules for each
// class need `assetsIn`, `assetsOut` and `asset` as well.
bool CheckPayloads(PayloadCheck& check, const CCoinsViewCache& view)
{
    if (!ReadOutputs(check)) return false;
    if (check.outputs.empty()) return true;

    // ReadOutputs has made sure that there is just one application id, so the first payload speaks
    // for them all. The return above guarantees that there is a first one.
    const uint256& appId = check.outputs[0].header.appId;
    // Together with the next test, this ties the two ids to each other: an asset id appears under
    // the asset application and under no other.
    if (appId != AssetAppId() && !check.assetId.IsNull()) {
        return check.Reject(50, "app_tx: cannot contain asset txout");
    }
    if (appId == AssetAppId() && check.assetId.IsNull()) {
        return check.Reject(50, "asset_tx: need 1 asset at least");
    }
    // Reported as a duplicate and without a score, unlike the refusals that go through Reject.
    if (!FindSpentOutputs(check.tx, view, check.spent)) {
        return check.state.Invalid(false, REJECT_DUPLICATE, "3-bad-txns-inputs-spent");
    }
    if (appId == PayAppId()) return CheckPaymentRemarks(check) && CheckFee(check, true);
    if (!CheckFee(check, false) || !ReadInputs(check)) return false;

    if (!check.assetId.IsNull()) {
        check.assetsIn = view.GetValueIn(check.tx, true);
        check.assetsOut = check.tx.GetValueOut(true);
        // The record is created empty for the read to fill and removed again if nothing is found.
        // Without the reset, a rule that tests `check.asset` would take a blank record for an
        // existing asset.
        if (!pblocktree->Read_AssetId_AssetInfo_Index(check.assetId, check.asset.emplace())) {
            check.asset.reset();
        }
    }
    for (const PayloadOutput& payload : check.outputs) {
        const CTxOut& out = check.OutputOf(payload);
        // Makes sure that the output has an address before its rule runs, which is why AddressOf
        // need not look at the result of its own call.
        if (!GetTxOutAddress(out)) {
            return check.Reject(10, "invalid txout address, " + out.ToString());
        }
        if (!CheckByClass(check, payload)) return false;
        // No program reads the remarks of other applications.
        if (payload.GetClass() != PAYLOAD_COIN_REMARK && !CheckForm(check, payload)) {
            return false;
        }
    }
    return true;
}
}  // namespace

bool CheckAppTransaction(const CTransaction& tx, CValidationState& state,
                         const CCoinsViewCache& view, CPayloadsSoFar& soFar, int nHeight,
                         bool fWithMempool)
{
    // A coinbase spends no outputs, so the fee and input rules have nothing to work on.
    if (tx.IsCoinBase()) return true;
    // Lives for this one call. What the rules gather in `added` vanishes with it unless Remember
    // is reached.
    PayloadCheck check(tx, state, soFar, nHeight, fWithMempool);
    if (CheckPayloads(check, view)) {
        Remember(soFar, check.added);
        return true;
    }
    // An older program takes other forms, and may read them otherwise.
    if (!std::ranges::all_of(tx.vout, IsInOwnForm, &CTxOut::vReserve)) state.SetHeightDependent();
    return false;
}

// Hands false on as the result, so a caller can write `return check.Reject(...)` or put it after
// `||` behind a condition that must hold.
bool PayloadCheck::Reject(int score, const std::string& reason) const
{
    return state.DoS(score, false, REJECT_INVALID, reason);
}

std::string PayloadCheck::AddressOf(const PayloadOutput& payload) const
{
    std::string address;
    GetTxOutAddress(OutputOf(payload), &address);
    return address;
}

// Lets a rule run a test of the whole transaction once instead of once per output. With claims in
// outputs 1, 2 and 4, it is true for output 1 alone. Comparing the command is enough, since the
// outputs share one application id. The search finds at least the payload itself, so `first` can
// be read without a test for the end.
bool PayloadCheck::IsFirstOfClass(const PayloadOutput& payload) const
{
    const auto first = std::find_if(
        outputs.begin(), outputs.end(),
        [&](const PayloadOutput& other) { return other.header.nAppCmd == payload.header.nAppCmd; });
    return first->n == payload.n;
}

bool PayloadCheck::CheckUnlocked(const std::string& prefix, const PayloadOutput& payload) const
{
    // A height of zero or below counts as unlocked; a positive one is refused even if it has been
    // passed already.
    return OutputOf(payload).nUnlockedHeight <= 0 ||
           Reject(50, prefix + ": conflict with locked txout");
}

bool PayloadCheck::CheckRemarks(const std::string& prefix, const std::string& remarks) const
{
    // The limit is in bytes, not characters, and remarks of exactly that length still pass.
    return remarks.size() <= MAX_REMARKS_BYTES || Reject(10, prefix + ": invalid remarks");
}

// Stricter than the one-id tests of ReadOutputs: a second payload of the same class is refused
// too, while outputs without a class may stand beside it in any number.
bool PayloadCheck::CheckAlone(const std::string& prefix, const std::string& name,
                              const PayloadOutput& payload) const
{
    for (uint32_t n = 0; n < tx.vout.size(); ++n) {
        if (n != payload.n && GetPayloadClass(tx.vout[n])) {
            return Reject(10, prefix + ": tx can contain " + name +
                                  " txout and simple kova txout only, " +
                                  OutputOf(payload).ToString());
        }
    }
    return true;
}

bool PayloadCheck::CheckCoinInput(const std::string& prefix, size_t n) const
{
    return !IsAssetOutput(*spent[n].out) ||
           Reject(50, prefix + ": txin cannot be asset txout, " + tx.vin[n].ToString());
}

bool PayloadCheck::CheckCoinInputs(const std::string& prefix) const
{
    for (size_t n = 0; n < spent.size(); ++n) {
        if (!CheckCoinInput(prefix, n)) return false;
    }
    return true;
}

// Asks two things of each input: that it is plain coins, and that it belongs to `address`. One
// coin input from somebody else is enough to refuse the transaction. `whose` serves the message
// alone.
bool PayloadCheck::CheckCoinInputsOf(const std::string& prefix, const std::string& whose,
                                     const std::string& address) const
{
    for (size_t n = 0; n < spent.size(); ++n) {
        if (!CheckCoinInput(prefix, n)) return false;
        std::string owner;
        if (!GetTxOutAddress(*spent[n].out, &owner)) {
            return Reject(10, prefix + ": cannot parse txin address");
        }
        if (owner != address) {
            return Reject(10, prefix + ": txin address is different from " + whose + " address, " +
                                  owner + " != " + address);
        }
    }
    return true;
}

bool PayloadCheck::CheckAssetBalance(const std::string& prefix) const
{
    // Both totals were set by CheckPayloads and cover the one asset that the transaction may
    // contain, so units are neither made nor lost.
    return assetsIn == assetsOut ||
           Reject(50, prefix + ": vin amount is different from vout amount");
}

bool PayloadCheck::CheckSameAsset(const std::string& prefix) const
{
    // Compares with a set of exactly this id, so spending no units of the asset fails just like
    // spending those of another.
    if (spentAssets != std::set<uint256>{assetId}) {
        return Reject(50, prefix + ": asset id must be same between vin and vout");
    }
    return spentPuts.empty() ||
           Reject(50, prefix + ": vin cannot be destory-asset and put-candy txout");
}

// To be called for the outputs one after the other, before Finish. Outputs to other addresses pass
// without effect, and the one to the burn address leaves its value in `burnt`.
bool BurnCheck::Add(const CTxOut& out)
{
    std::string address;
    if (!GetTxOutAddress(out, &address)) {
        return check.Reject(
            10, prefix + ": cannot parse txout address, " + check.OutputOf(payload).ToString());
    }
    if (address != OnSelectedNetwork(g_strCancelledKovaAddress)) return true;
    // Two burns are refused and not added up, so Finish judges a single amount.
    if (burnt) return check.Reject(10, prefix + ": cancel kova repeatedly");
    burnt = out.nValue;
    return true;
}

// Needs the result of the Add calls, as a missing burn is seen by `burnt` still being empty.
bool BurnCheck::Finish() const
{
    if (!burnt) return check.Reject(50, prefix + ": need cancel kova");
    // The pool asks for exactly this amount once the node is synchronised, while a block may hold
    // more. If 100 is due, a burn of 120 passes in a block but not into a synchronised node's
    // pool, and 80 passes just in the pool of a node that is still catching up. The fixed bounds
    // below hold in all these cases.
    const CAmount due = GetCancelledAmount(check.nHeight);
    // Before the node is synchronised it cannot tell at what height a transaction was made.
    const bool fitsHeight =
        check.fWithMempool ? !IsBlockchainSynced() || *burnt == due : *burnt >= due;
    return (*burnt >= MIN_BURN && *burnt <= MAX_BURN && fitsHeight) ||
           check.Reject(10, prefix + ": invalid kova cancelld amount");
}
