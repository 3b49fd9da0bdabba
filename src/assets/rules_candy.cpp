// The rules for putting candy aside and for claiming it.

#include "assets/candy/changes.h"
#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "assets/rules.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "payload/limits.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/tinyformat.h"

#include <algorithm>

namespace
{
// CheckRoom sends this code in place of REJECT_INVALID when the claims that wait in the pool count
// towards the refusal. A caller can tell that case by the code alone, without reading the reason.
constexpr unsigned int REJECT_CANDY_USED_UP = 0x61;

// Shared by both sources of a put. CheckPutOfIssue measures against the total in the issue
// payload, CheckPutOfHolder against the total on record.
constexpr char OUT_OF_RANGE[] =
    "put_candy: candy amount out of range (min: 0.001 * total, max: 0.1 * total)";

// Adds up the puts of the asset in the chain's records, those of earlier transactions in the block
// and, on request, those in the pool. The put being checked is not in the sum, so the caller
// refuses when the result has reached the limit: with 2 on record and 1 earlier in the block the
// result is 3, and a limit of 3 leaves no room for another. Puts in `check.added` need no
// counting, as CheckOutputsOfPut refuses a second put in the same transaction.
int CountPuts(const PayloadCheck& check)
{
    std::map<COutPoint, CCandyInfo> puts;
    GetAssetIdCandyInfo(check.assetId, puts);
    const auto inBlock = check.soFar.putCounts.find(check.assetId);
    return puts.size() + (inBlock == check.soFar.putCounts.end() ? 0 : inBlock->second) +
           (check.fWithMempool ? mempool.get_PutCandy_count(check.assetId) : 0);
}

// Beside the put there are plain coins and at most one other output of the asset: the change, or
// the issue that the candy comes from. That one goes to `issue`.
bool CheckOutputsOfPut(const PayloadCheck& check, const PayloadOutput& payload,
                       const PayloadOutput*& issue)
{
    const auto reject = [&](int score, const std::string& reason) {
        return check.Reject(score, "put_candy: " + reason);
    };
    const std::string text = check.OutputOf(payload).ToString();
    // One flag serves both the change and the issue, so that one of each is refused just as two of
    // a kind are.
    bool hasOther = false;
    for (uint32_t n = 0; n < check.tx.vout.size(); ++n) {
        const CTxOut& out = check.tx.vout[n];
        const auto code = GetPayloadClass(out);
        // The put itself is passed over by its index, and an output without a payload class counts
        // as plain coins.
        if (n == payload.n || !code) continue;
        if (*code == PAYLOAD_COIN_REMARK) {
            return reject(10, "tx cannot contain complex kova txout, " + text);
        }
        if (*code == PAYLOAD_CHANGE_ASSET) {
            if (hasOther) return reject(10, "repeated change txout or issue txout");
        } else if (*code == PAYLOAD_ISSUE_ASSET) {
            // Looked up by output index and not by position, because `check.outputs` holds just
            // the outputs with a payload. If output 0 is plain coins and output 1 is the issue,
            // the issue is the entry at position 0, with n = 1.
            const auto found =
                std::find_if(check.outputs.begin(), check.outputs.end(),
                             [n](const PayloadOutput& other) { return other.n == n; });
            if (found == check.outputs.end()) return reject(50, "parse issue txout failed");
            if (hasOther) return reject(10, "repeated issue txout or change txout");
            if (!GetTxOutAddress(out)) return reject(10, "cannot parse issue txout address");
            // Points into `check.outputs`, which ReadOutputs has filled before any rule runs.
            // Adding entries to that vector while the rules run could leave this pointer dangling.
            issue = &*found;
        } else {
            return reject(10,
                          "tx can contain put candy txout, issue/change txout and simple kova "
                          "txout only, " +
                              text);
        }
        hasOther = true;
    }
    return true;
}

// The candy is what the issue in the same transaction says.
bool CheckPutOfIssue(const PayloadCheck& check, const CPutCandyData& put, const CAssetData& asset)
{
    const auto reject = [&](const char* reason) { return check.Reject(10, reason); };
    // The asset data itself states whether candy goes with the issue. Without that flag, the
    // amounts below are not even compared.
    if (!asset.payCandy) return reject("put_candy: put candy is closed when issue asset");
    if (put.amount != asset.candyAmount) {
        return reject("put_candy: candy amount is different from candy amount of asset data");
    }
    // Since the put equals `candyAmount` by now, testing either one against the total covers both.
    if (!IsCandyInRange(asset.candyAmount, asset.totalAmount)) return reject(OUT_OF_RANGE);
    // The candy is the part of the first issue that is not handed out as issued units. With a
    // first issue of 1000 and a first actual amount of 900, the put must be 100.
    if (put.amount != asset.firstIssueAmount - asset.firstActualAmount) {
        return reject(
            "put_candy: candy amount is conflicted with first issue amount and first actual "
            "amount");
    }
    return put.expired == asset.candyExpired ||
           reject("put_candy: candy expired is different from candy expired of asset data");
}

// The candy comes from units that the asset's administrator holds.
bool CheckPutOfHolder(const PayloadCheck& check, const CPutCandyData& put)
{
    // This must come first: the lines below and CheckInputsOfPut read the asset's record through
    // `check.asset`, which is empty when the index has none.
    if (!check.asset) return check.Reject(10, "put_candy: non-existent asset");
    if (!IsCandyInRange(put.amount, check.asset->assetData.totalAmount)) {
        return check.Reject(10, OUT_OF_RANGE);
    }
    // What goes in must come out as put and change together, for instance 500 in, 40 put and 460
    // back as change. The comparison with a set of exactly one id also refuses a transaction that
    // spends no units of the asset at all. Spent puts are kept in another set and do not show up
    // here; CheckInputsOfPut refuses those.
    return check.CheckAssetBalance("put_candy") &&
           (check.spentAssets == std::set<uint256>{check.assetId} ||
            check.Reject(50, "put_candy: asset id must be same between vin and vout"));
}

// Plain coin inputs may come from anyone; an asset input is refused outright beside an issue and
// must otherwise belong to the administrator. The caller runs this after CheckPutOfHolder, and the
// order matters: without an issue, this method reads `check.asset` and relies on that check having
// found it.
bool CheckInputsOfPut(const PayloadCheck& check, bool isIssue)
{
    // `check.spent` runs parallel to the inputs, so one index finds both the input and the output
    // that it spends.
    for (size_t n = 0; n < check.spent.size(); ++n) {
        const CTxOut& out = *check.spent[n].out;
        if (!IsAssetOutput(out)) continue;
        const std::string text = check.tx.vin[n].ToString();
        if (isIssue) {
            return check.Reject(
                10, "put_candy: txin must be kova txout when tx is an issue record, " + text);
        }
        if (GetPayloadClass(out) == PAYLOAD_PUT_CANDY) {
            return check.Reject(
                50, "put_candy: txin cannot be destory-asset and put-candy txout, " + text);
        }
        std::string owner;
        if (!GetTxOutAddress(out, &owner)) {
            return check.Reject(10, "put_candy: cannot parse txin address");
        }
        // Reached just when there is no issue, as the branch above returns otherwise. An asset
        // that is being issued has no record yet to take an administrator from.
        const std::string& admin = check.asset->adminAddress;
        if (owner != admin) {
            return check.Reject(10, "put_candy: txin address is different from admin address, " +
                                        owner + " != " + admin);
        }
    }
    return true;
}

// Both ends of the range belong to it. If the heights were 100 and 200, a claim at 99 would have
// to wait, those at 100 and 200 would pass, and one at 201 would be too late.
bool CheckClaimTime(const PayloadCheck& check, int putHeight, int months)
{
    const auto [first, last] = GetClaimHeights(putHeight, months);
    if (check.nHeight < first) return check.Reject(10, "get_candy: get candy need wait");
    return check.nHeight <= last || check.Reject(10, "get_candy: candy is expired");
}

// The coins of the claimant and of all addresses at the height of the put.
struct Holdings {
    CAmount own = 0;
    CAmount total = 0;
};

// Fills `holdings` step by step and stops at the first amount that is missing or out of bounds, so
// the values can be used just when the result is true. Both amounts are taken at the height given,
// which CheckShare sets to that of the put: coins that move later do not change the share.
bool FindHoldings(const PayloadCheck& check, int height, const std::string& address,
                  Holdings& holdings)
{
    // Takes two texts because the log line and the reason for refusal differ in some of the cases
    // below.
    const auto reject = [&](const std::string& reason, const std::string& logged) {
        LogPrintCategory("asset", "check-getcandy: %s", logged);
        return check.Reject(10, "get_candy: " + reason);
    };
    const std::string where = tinyformat::format("address[%s] at %d", address, height);
    if (!GetAddressAmountByHeight(height, address, holdings.own)) {
        const std::string reason = "cannot get kova amount of " + where;
        return reject(reason, reason + "\n");
    }
    if (holdings.own < MIN_COINS_FOR_CANDY || holdings.own > MAX_MONEY) {
        return reject("invalid kova amount of " + where,
                      "invalid kova amount(at least 1 kova) of " + where);
    }
    if (!GetTotalAmountByHeight(height, holdings.total)) {
        const std::string reason =
            tinyformat::format("get total kova amount failed at %d\n", height);
        return reject(reason, reason);
    }
    if (holdings.total < 1 || holdings.total > MAX_MONEY) {
        const std::string reason = tinyformat::format("invalid total kova amount at %d", height);
        return reject(reason, reason);
    }
    // An address cannot hold more than everyone together. With 5 for the address and 4 in total,
    // the two records disagree, and no share is worked out from them.
    if (holdings.total < holdings.own) {
        const std::string reason = tinyformat::format(
            "kova amount of address[%s] is more than total kova amount at %d\n", address, height);
        return reject(reason, reason);
    }
    return true;
}

// All claims from one put together stay within its candy.
bool CheckRoom(PayloadCheck& check, const CPutCandy_IndexKey& put, CAmount candy)
{
    // Kept apart because the test after a failed comparison needs the chain's part without the
    // pool's.
    CAmount inChain = 0;
    CAmount inPool = 0;
    if (!GetGetCandyTotalAmount(put.assetId, put.outpoint, inChain, inPool, check.fWithMempool)) {
        return check.Reject(10, "get_candy: failed to get the number of candy already received");
    }
    // Goes on from what the block claimed before this transaction.
    auto& claimed = check.added.mapClaimedCandy;
    const auto before = check.soFar.mapClaimedCandy.find(put);
    // The insert does nothing if the map has this put already. A second claim in the same
    // transaction therefore goes on from the total that the first one left, and does not fall back
    // to the block's total.
    if (before != check.soFar.mapClaimedCandy.end()) claimed.insert(*before);

    const CAmount amount = put.candyInfo.nAmount;
    CAmount running = 0;
    if (CompareGetCandyPutCandyTotal(claimed, put, inChain + inPool, amount, candy, running)) {
        return true;
    }
    // Tells the two refusals apart. If the claims in hand and those in the chain exceed the put by
    // themselves, the candy is gone for good; otherwise the pool's part, which this sum leaves
    // out, made the difference.
    if (running + inChain > amount) {
        LogPrintCategory("asset",
                         "check-getcandy: get_candy_this_time_total_amount: %lld, "
                         "already_get_candy_dbtotal_amount: %lld, total_candy_amount: %lld\n",
                         running, inChain, amount);
        return check.Reject(10, "get_candy: more than the total number of candy issued");
    }
    LogPrintCategory("asset",
                     "check-getcandy: get_candy_this_time_total_amount: %lld, "
                     "already_get_candy_total_amount: %lld, total_candy_amount: %lld\n",
                     running, inChain + inPool, amount);
    // Calls the state directly because `Reject` has no way to pass another code than
    // REJECT_INVALID.
    return check.state.DoS(10, false, REJECT_CANDY_USED_UP,
                           "get_candy: Send candy transaction successfully");
}

// The claim is the address's share of the candy, to the last unit.
bool CheckShare(PayloadCheck& check, const PayloadOutput& payload, const CPutCandy_IndexKey& put,
                int putHeight)
{
    // The caller must have made sure that `check.asset` is set, as the least claim depends on the
    // asset's decimals.
    const std::string address = check.AddressOf(payload);
    // Some addresses are shut out from candy altogether, whatever they held at the height of the
    // put.
    if (IsFilteredAddress(address)) {
        return check.Reject(10, "get_candy: address has no share of the candy, " + address);
    }
    // Any wallet may claim for a holder, so the script must be one that the holder can spend.
    if (check.OutputOf(payload).scriptPubKey !=
        GetScriptForDestination(CQuenaryAddress(address).Get())) {
        return check.Reject(10,
                            "get_candy: txout script is not the one of its address, " + address);
    }
    Holdings holdings;
    if (!FindHoldings(check, putHeight, address, holdings)) return false;

    const CAmount amount = put.candyInfo.nAmount;
    // Worked out afresh from the records; the amount stated in the claim has no part in it.
    const CAmount candy = GetCandyShare(holdings.own, holdings.total, amount, putHeight);
    const auto reject = [&](const char* reason) {
        LogPrintCategory("asset",
                         "check-getcandy: candy-height: %d, address: %s, total_kova: %lld, "
                         "user_kova: %lld, total_candy_amount: %lld, can_get_candy_amount: %lld, "
                         "out: %s\n",
                         putHeight, address, holdings.total, holdings.own, amount, candy,
                         put.outpoint.ToString());
        return check.Reject(10, reason);
    };
    if (candy < GetLeastClaim(check.asset->assetData.decimals)) {
        return reject("get_candy: candy amount which can be gotten is too little");
    }
    // CheckRoom counts the share as worked out, not the output's value, and the comparison after
    // it makes the two equal. If that comparison fails, the count is dropped with the rest of
    // `check.added`.
    return CheckRoom(check, put, candy) &&
           (check.OutputOf(payload).nValue == candy ||
            reject("get_candy: candy amount which can get is different from txout value"));
}

// Beside the claims there are plain coins, and the put is the last input.
bool CheckShapeOfClaims(const PayloadCheck& check, const PayloadOutput& payload)
{
    for (const CTxOut& out : check.tx.vout) {
        const auto code = GetPayloadClass(out);
        if (!code || *code == PAYLOAD_GET_CANDY) continue;
        return check.Reject(
            10, (*code == PAYLOAD_COIN_REMARK
                     ? "get_candy: tx cannot contain complex kova txout, "
                     : "get_candy: tx can contain get candy txout and simple kova txout only, ") +
                    check.OutputOf(payload).ToString());
    }
    const auto reject = [&](const std::string& reason) {
        return check.Reject(50, "get_candy: " + reason);
    };
    // Holds the position of the spent put. It also shows a second put, which the id sets of
    // ReadInputs cannot: two puts of one asset leave a single id there.
    std::optional<size_t> put;
    for (size_t n = 0; n < check.spent.size(); ++n) {
        const CTxOut& out = *check.spent[n].out;
        if (!IsAssetOutput(out)) continue;
        const std::string text = check.tx.vin[n].ToString();
        if (GetPayloadClass(out) != PAYLOAD_PUT_CANDY) {
            return reject("txin must be put-candy, " + text);
        }
        // `spentPuts` has at most one id by now, so this tells whether the put belongs to the
        // asset that the outputs claim.
        if (!check.spentPuts.count(check.assetId)) {
            return reject("asset id must be same between vin and vout, " + text);
        }
        if (put) return reject("txin contain put candy repeatedlly");
        std::string address;
        if (!GetTxOutAddress(out, &address)) return reject("cannot parse txin address");
        const std::string holder = OnSelectedNetwork(g_strPutCandyAddress);
        if (address != holder) {
            return reject("txin address is different from put candy address, " + address +
                          " != " + holder);
        }
        put = n;
    }
    if (!put) return reject("missing put candy txin");
    // CheckGetCandy takes the last input for the put without searching, so the put has to be
    // there. With three inputs it must be at index 2; at index 1 the claims would have been
    // measured against another input.
    return *put + 1 == check.spent.size() || reject("index of put candy in vin is error");
}
}  // namespace

// Tests the put by itself first, then its place among the outputs, then where the candy comes from
// and last the inputs. That order is needed, since the search through the outputs decides which of
// the two sources applies, and the inputs are judged by that source.
bool CheckPutCandy(PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "put_candy";
    const CPutCandyData& put = std::get<CPutCandyData>(payload.record);
    if (!check.CheckUnlocked(prefix, payload)) return false;
    const std::string address = check.AddressOf(payload);
    // Candy has to go to this one address, because CheckGetCandy and CheckShapeOfClaims accept a
    // spent put from there and from nowhere else.
    if (address != OnSelectedNetwork(g_strPutCandyAddress)) {
        return check.Reject(10, "put_candy: invalid candy put address, " + address);
    }
    if (put.expired == 0 || put.expired > MAX_CANDY_MONTHS) {
        return check.Reject(10, "put_candy: invalid candy expired");
    }
    if (!check.CheckRemarks(prefix, put.remarks)) return false;
    // Claims are measured by the record, and what they give out must have been put aside.
    if (put.amount != check.OutputOf(payload).nValue) {
        return check.Reject(10, "put_candy: candy amount is different from txout value");
    }
    if (CountPuts(check) >= MAX_CANDY_PUTS) {
        return check.Reject(10, "put_candy: put candy times used up");
    }
    // Stays null when the transaction has no issue output, which means that the candy comes from
    // units already held.
    const PayloadOutput* issue = nullptr;
    if (!CheckOutputsOfPut(check, payload, issue)) return false;
    if (issue ? !CheckPutOfIssue(check, put, std::get<CAssetData>(issue->record))
              : !CheckPutOfHolder(check, put)) {
        return false;
    }
    // Counted before the inputs are checked, which does no harm: `added` reaches the block's
    // totals just when the whole transaction passes.
    ++check.added.putCounts[check.assetId];
    return CheckInputsOfPut(check, issue != nullptr);
}

// Runs once for each claim output. A transaction may hold several claims for different addresses,
// all drawing on the put in its last input.
bool CheckGetCandy(PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "get_candy";
    const CGetCandyData& claim = std::get<CGetCandyData>(payload.record);
    if (!check.CheckUnlocked(prefix, payload)) return false;

    const CTxIn& last = check.tx.vin.back();
    std::string holder;
    if (!GetTxOutAddress(*check.spent.back().out, &holder)) {
        return check.Reject(50, "get_candy: cannot parse last txin address, " + last.ToString());
    }
    if (holder != OnSelectedNetwork(g_strPutCandyAddress)) {
        return check.Reject(10, "get_candy: invalid candy put address, " + holder);
    }
    if (!check.asset) return check.Reject(10, "get_candy: non-existent asset");
    if (claim.amount < 1 || claim.amount > MAX_ASSETS) {
        return check.Reject(10, "get_candy: invalid candy amount");
    }
    if (claim.amount != check.OutputOf(payload).nValue) {
        return check.Reject(10, "get_candy: candy amount is different from txout value");
    }
    // The info starts out empty and is filled by the read below. The key joins the asset named in
    // the claim with the output that the last input spends, so both must match a recorded put.
    CPutCandy_IndexKey put{claim.assetId, last.prevout, {}};
    if (!pblocktree->Read_PutCandy_Index(put.assetId, put.outpoint, put.candyInfo)) {
        return check.Reject(10, "get_candy: non-existent candy, out: " + put.outpoint.ToString());
    }
    // The address is part of the key along with the put, so one address may claim once from each
    // of several puts of the same asset.
    const CGetCandy_IndexKey claimant{put.assetId, put.outpoint, check.AddressOf(payload)};
    CAmount claimed = 0;
    // Looks through earlier transactions of the block, the chain and, on request, the pool. Two
    // claims for one address within this transaction are not seen here; ReadOutputs has refused
    // those already.
    if (check.soFar.claims.count(claimant) ||
        GetGetCandyAmount(put.assetId, put.outpoint, claimant.address, claimed,
                          check.fWithMempool)) {
        return check.Reject(
            10, "get_candy: current user got candy already, " + put.outpoint.ToString());
    }
    check.added.claims.insert(claimant);

    const int putHeight = check.spent.back().nHeight;
    // The put must be in an earlier block: for a claim at height 100, a put at 100 is refused and
    // one at 99 goes on to the waiting time.
    if (putHeight >= check.nHeight) return check.Reject(10, "get_candy: invalid candy txin");
    if (!CheckClaimTime(check, putHeight, put.candyInfo.nExpired) ||
        !CheckShare(check, payload, put, putHeight) || !check.CheckRemarks(prefix, claim.remarks)) {
        return false;
    }
    // More may go in than comes out, unlike for a put, because a claim takes a share and not the
    // whole: 500 in and 5 out pass, 5 in and 500 out do not.
    if (check.assetsIn < check.assetsOut) {
        return check.Reject(100, "get_candy: invalid get candy tx");
    }
    // The rest is the same for all claims of the transaction.
    return !check.IsFirstOfClass(payload) || CheckShapeOfClaims(check, payload);
}
