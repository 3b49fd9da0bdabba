// The rules for issuing assets, adding to them, passing them on and destroying them.

#include "assets/queries.h"
#include "assets/rules.h"
#include "consensus/chainrules.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "storage/outputs.h"
#include "util/tinyformat.h"

namespace
{
// Both ends are included: 0 fails, while 1 and MAX_ASSETS pass.
bool IsGoodAmount(CAmount amount)
{
    return amount >= 1 && amount <= MAX_ASSETS;
}

// Whole units in base units. The number of decimals comes from outside: the result can be far above
// every amount.
double WholeUnits(double units, int decimals)
{
    // With units 1 and decimals 4 the value goes 10, 100, 1000, 10000; decimals of 0 leave it as
    // it is. A double is needed because CheckAmounts calls this before it has tested the number of
    // decimals, and an integer could overflow.
    for (int i = 0; i < decimals; ++i) units *= 10;
    return units;
}

// Short name and asset name are compared separately, each with its own set in soFar and its own
// query. Both are free before either is noted in `added`.
bool CheckNames(PayloadCheck& check, const CAssetData& asset)
{
    const auto reject = [&](const char* reason) { return check.Reject(10, reason); };
    const CPayloadsSoFar& soFar = check.soFar;
    // Only the short name has to be free of spaces; the asset name below may contain them.
    if (asset.shortName.empty() || asset.shortName.size() > MAX_ASSET_NAME_BYTES ||
        IsKeyWord(asset.shortName) || IsContainSpace(asset.shortName)) {
        return reject("issue_asset: invalid asset short name");
    }
    // Lowered for the lookup in soFar, whose keys are lowered too; the query takes the name as
    // written and ignores case itself.
    const std::string shortName = ToLower(asset.shortName);
    if (soFar.assetShortNames.count(shortName) ||
        ExistShortName(asset.shortName, check.fWithMempool)) {
        return reject("issue_asset: existent asset short name");
    }
    if (asset.assetName.empty() || asset.assetName.size() > MAX_ASSET_NAME_BYTES ||
        IsKeyWord(asset.assetName)) {
        return reject("issue_asset: invalid asset name");
    }
    const std::string assetName = ToLower(asset.assetName);
    if (soFar.assetNames.count(assetName) || ExistAssetName(asset.assetName, check.fWithMempool)) {
        return reject("issue_asset: existent asset name");
    }
    // The notes count only if the transaction passes as a whole, so the tests that follow may
    // still refuse it.
    check.added.assetShortNames.insert(shortName);
    check.added.assetNames.insert(assetName);
    if (asset.assetDesc.empty() || asset.assetDesc.size() > MAX_ASSET_DESC_BYTES) {
        return reject("issue_asset: invalid asset description");
    }
    // The unit is held to a length and to the key words but not compared with other assets:
    // several may share one.
    return (!asset.assetUnit.empty() && asset.assetUnit.size() <= MAX_ASSET_UNIT_BYTES &&
            !IsKeyWord(asset.assetUnit)) ||
           reject("issue_asset: invalid asset unit");
}

// Establishes the chain firstActualAmount <= firstIssueAmount <= totalAmount <= MAX_ASSETS.
// `issued` is the value of the issuing output. CheckCandy builds on this order, so it has to run
// afterwards.
bool CheckAmounts(const PayloadCheck& check, const CAssetData& asset, CAmount issued)
{
    const auto reject = [&](const std::string& reason) { return check.Reject(10, reason); };
    // No lower end is needed here: the first issue must be at least 1 and not above the total, so
    // a total of 0 fails in the next test.
    if (asset.totalAmount > MAX_ASSETS) {
        return reject(
            tinyformat::format("issue_asset: invalid asset total amount (min: 100, max: %lld)",
                               MAX_ASSETS / WholeUnits(1, asset.decimals)));
    }
    if (asset.firstIssueAmount < 1 || asset.firstIssueAmount > asset.totalAmount) {
        return reject("issue_asset: invalid asset first issue amount");
    }
    // The minimum is in whole units, the amount in base units. Taking the 100 that the reason
    // names and 2 decimals, at least 10000 base units must be issued. As the other two amounts are
    // no smaller, this minimum holds for them as well.
    if (asset.firstActualAmount < WholeUnits(MIN_FIRST_UNITS, asset.decimals) ||
        asset.firstActualAmount > asset.firstIssueAmount) {
        return reject("issue_asset: invalid asset first actual amount (min: 100)");
    }
    // What an output holds is what can be spent: a record that says less would mint the rest.
    if (issued != asset.firstActualAmount) {
        return reject("issue_asset: first actual amount is different from txout value");
    }
    return (asset.decimals >= MIN_ASSET_DECIMALS && asset.decimals <= MAX_ASSET_DECIMALS) ||
           reject("issue_asset: invalid asset decimals");
}

// Without candy both candy fields must be 0. With candy, its amount is exactly the part of the
// first issue that the issuing output does not hold, so the two outputs together make up the first
// issue.
bool CheckCandy(const PayloadCheck& check, const CAssetData& asset)
{
    const auto reject = [&](const char* reason) { return check.Reject(10, reason); };
    if (!asset.payCandy) {
        if (asset.candyAmount != 0) {
            return reject("issue_asset: candy is disabled, don't need candy amount");
        }
        return asset.candyExpired == 0 ||
               reject("issue_asset: candy is disabled, don't need candy expired");
    }
    if (!IsCandyInRange(asset.candyAmount, asset.totalAmount)) {
        return reject(
            "issue_asset: candy amount out of range (min: 0.001 * total, max: 0.1 * total)");
    }
    // Candy may not use up the first issue; something has to remain for the issuing output.
    if (asset.candyAmount >= asset.firstIssueAmount) {
        return reject("issue_asset: candy amount exceed first issue amount");
    }
    // With a first issue of 1000 and an actual amount of 900 the candy must be 100; 99 or 101
    // fails. The difference cannot be negative, because CheckAmounts has refused an actual amount
    // above the first issue.
    if (asset.candyAmount != asset.firstIssueAmount - asset.firstActualAmount) {
        return reject(
            "issue_asset: candy amount is conflicted with first issue amount and first actual "
            "amount");
    }
    return (asset.candyExpired >= 1 && asset.candyExpired <= MAX_CANDY_MONTHS) ||
           reject("issue_asset: invalid candy expired");
}

// Beside the issue there are one burning output, plain coins and the candy that the asset promises.
bool CheckOutputsOfIssue(const PayloadCheck& check, const PayloadOutput& payload,
                         const CAssetData& asset)
{
    const auto reject = [&](const char* reason) {
        return check.Reject(10, reason + check.OutputOf(payload).ToString());
    };
    BurnCheck burn(check, "issue_asset", payload);
    bool putsCandy = false;
    for (uint32_t n = 0; n < check.tx.vout.size(); ++n) {
        const CTxOut& out = check.tx.vout[n];
        // The issue itself is skipped by its place, not by its class, so a second issue in the
        // same transaction is refused below.
        if (n == payload.n) continue;
        const auto code = GetPayloadClass(out);
        if (!code) {
            // Plain outputs go to the burn check, which tells the burning output from ordinary
            // coins and has filled the state if it returns false.
            if (!burn.Add(out)) return false;
        } else if (*code == PAYLOAD_COIN_REMARK) {
            return reject("issue_asset: tx cannot contain complex kova txout, ");
        } else if (*code != PAYLOAD_PUT_CANDY) {
            return reject(
                "issue_asset: tx can contain issue txout, put candy txout and simple kova txout "
                "only, ");
        } else if (asset.payCandy) {
            if (putsCandy) return check.Reject(10, "issue_asset: put candy txout repeatedly");
            // The candy output must hold what the record promises, since the first issue was
            // reckoned with that amount.
            if (out.nValue != asset.candyAmount) {
                return check.Reject(10,
                                    "issue_asset: candy amount is different put candy txout value");
            }
            putsCandy = true;
        }
    }
    // Both answers need the whole loop: whether the burn was there, and whether promised candy was
    // really put.
    return burn.Finish() &&
           (putsCandy == asset.payCandy ||
            check.Reject(10, "issue_asset: tx need put candy txout when paycandy is opened"));
}

// For the classes whose record is CCommonData; std::get throws when the record holds another type.
// The reference is good as long as the payload.
const CCommonData& CommonData(const PayloadOutput& payload)
{
    return std::get<CCommonData>(payload.record);
}

// Has to come before any use of check.asset, which is empty for an unknown asset. The record is
// the chain's, so an asset whose issue still waits in the pool cannot be moved or added to.
bool CheckKnownAsset(const PayloadCheck& check, const std::string& prefix)
{
    return check.asset || check.Reject(10, prefix + ": non-existent asset");
}

// What every output that moves an asset must hold.
bool CheckMoved(const PayloadCheck& check, const std::string& prefix, const std::string& what,
                const PayloadOutput& payload)
{
    // `what` only names the kind of move in the reason. The amount is tested for this one output,
    // while the balance below is that of the whole transaction.
    if (!IsGoodAmount(CommonData(payload).amount)) {
        return check.Reject(10, prefix + ": invalid " + what + " amount");
    }
    return check.CheckRemarks(prefix, CommonData(payload).remarks) &&
           check.CheckAssetBalance(prefix);
}

// Beside the moving outputs there are plain coins and at most one change of the asset.
bool CheckOutputsOfMove(const PayloadCheck& check, const std::string& prefix,
                        const PayloadOutput& payload, bool mayRepeat, const std::string& allowed)
{
    // With `mayRepeat` further outputs of the payload's own class are accepted, as a transfer may
    // have many receivers. Without it a second one counts as a foreign class and is refused.
    bool hasChange = false;
    for (uint32_t n = 0; n < check.tx.vout.size(); ++n) {
        const auto code = GetPayloadClass(check.tx.vout[n]);
        // Passed over are the payload itself, plain coins and permitted repeats; what remains must
        // be the one change.
        if (n == payload.n || !code || (mayRepeat && *code == payload.GetClass())) continue;
        const auto reject = [&](const std::string& reason) {
            return check.Reject(10, prefix + reason + check.OutputOf(payload).ToString());
        };
        if (*code == PAYLOAD_COIN_REMARK) return reject(": tx cannot contain complex kova txout, ");
        if (*code != PAYLOAD_CHANGE_ASSET) {
            return reject(": tx can contain " + allowed + " and simple kova txout only, ");
        }
        if (hasChange) return check.Reject(10, prefix + ": change txout repeatedly");
        hasChange = true;
    }
    return true;
}
}  // namespace

// Units come into being here, so nothing can be balanced against inputs. Instead the issuer must
// own the first input, id and names must be free, the amounts must agree with the outputs, and
// coins must be burnt.
bool CheckIssue(PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "issue_asset";
    const CAssetData& asset = std::get<CAssetData>(payload.record);
    if (!check.CheckUnlocked(prefix, payload)) return false;
    std::string payer;
    // Only the first input decides who issues. The others are merely asked for coins at the end
    // and may have other owners.
    if (!GetTxOutAddress(*check.spent[0].out, &payer)) {
        return check.Reject(
            50, "issue_asset: cannot parse txin address, " + check.tx.vin[0].ToString());
    }
    const std::string address = check.AddressOf(payload);
    if (payer != address) {
        return check.Reject(50, "issue_asset: txin address is different from txout address, " +
                                    payer + " != " + address);
    }
    if (ExistAssetId(check.assetId, check.fWithMempool)) {
        return check.Reject(10, "issue_asset: existent asset");
    }
    // CheckAmounts stands before CheckCandy because the latter subtracts amounts whose order the
    // former has proved.
    if (!CheckNames(check, asset) || !CheckAmounts(check, asset, check.OutputOf(payload).nValue) ||
        !CheckCandy(check, asset) || !check.CheckRemarks(prefix, asset.remarks)) {
        return false;
    }
    // Asset units among the inputs would vanish, since the outputs hold new units only.
    if (check.assetsIn != 0) {
        return check.Reject(50, "issue_asset: vin asset amount must be 0");
    }
    return CheckOutputsOfIssue(check, payload, asset) && check.CheckCoinInputs(prefix);
}

// Only the admin recorded in the chain can add units: the output must go to that address and all
// inputs must come from it.
bool CheckAddIssue(PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "add_asset";
    const CCommonData& data = CommonData(payload);
    if (!check.CheckUnlocked(prefix, payload) || !CheckKnownAsset(check, prefix)) return false;
    const std::string address = check.AddressOf(payload);
    const std::string& admin = check.asset->adminAddress;
    if (address != admin) {
        return check.Reject(10, "add_asset: txout address is different from admin address, " +
                                    address + " != " + admin);
    }
    if (!IsGoodAmount(data.amount)) return check.Reject(10, "add_asset: invalid add amount");
    if (data.amount != check.OutputOf(payload).nValue) {
        return check.Reject(10, "add_asset: add amount is different from txout value");
    }
    const CAssetData& asset = check.asset->assetData;
    // Additions by earlier transactions of the same run are not yet in the chain, so they are
    // taken from soFar. Without them two additions could each fit alone and exceed the total
    // together.
    const auto inBlock = check.soFar.addedAmounts.find(data.assetId);
    const CAmount added = GetAddedAmountByAssetId(data.assetId, check.fWithMempool) +
                          (inBlock == check.soFar.addedAmounts.end() ? 0 : inBlock->second);
    // What the first issue left of the total is the room for all additions. With a total of 1000,
    // a first issue of 600 and 300 added before, 400 is compared with the new amount plus 300: 100
    // still passes, 101 does not.
    if (asset.totalAmount - asset.firstIssueAmount < data.amount + added) {
        return check.Reject(10, "add_asset: added amount exceed total amount");
    }
    // Assigned and not summed: CheckAlone below admits no second output with a payload, so a
    // transaction has one addition at most.
    check.added.addedAmounts[data.assetId] = data.amount;
    if (!check.CheckRemarks(prefix, data.remarks)) return false;
    if (check.assetsIn != 0) return check.Reject(50, "add_asset: vin asset amount must be 0");
    return check.CheckAlone(prefix, "add", payload) &&
           check.CheckCoinInputsOf(prefix, "admin", admin);
}

// Called for each transfer output. Amount and remarks are tested every time, the look at the other
// outputs just for the first. Unlike the other four checks for assets this one does not call
// CheckUnlocked.
bool CheckTransfer(const PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "transfer_asset";
    if (!CheckKnownAsset(check, prefix) || !CheckMoved(check, prefix, "transfer", payload)) {
        return false;
    }
    // The rest is the same for all transfers of the transaction.
    return !check.IsFirstOfClass(payload) ||
           (CheckOutputsOfMove(check, prefix, payload, true, "transfer txout, change asset") &&
            check.CheckSameAsset(prefix));
}

// Units are destroyed by sending them to the cancelled address of the selected network. The
// transaction still has to balance, so that output counts like any other.
bool CheckDestroy(const PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "destory_asset";
    if (!check.CheckUnlocked(prefix, payload)) return false;
    if (check.AddressOf(payload) != OnSelectedNetwork(g_strCancelledAssetAddress)) {
        return check.Reject(50, "destory_asset: invalid asset cancelled address");
    }
    if (!CheckKnownAsset(check, prefix)) return false;
    // Whether units may be destroyed was laid down in the record of the issue, and is read from
    // the chain.
    if (!check.asset->assetData.destory) {
        return check.Reject(10, "destory_asset: disable to destory asset");
    }
    // The false admits a single destroying output; units left over can return through one change
    // output.
    return CheckMoved(check, prefix, "destory", payload) &&
           CheckOutputsOfMove(check, prefix, payload, false, "destory txout, change txout") &&
           check.CheckSameAsset(prefix);
}

// Change cannot stand by itself. It goes with any number of transfers, or else with one output
// that destroys or puts candy, but not with both kinds.
bool CheckAssetChange(const PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "change_asset";
    if (!check.CheckUnlocked(prefix, payload) || !CheckKnownAsset(check, prefix) ||
        !CheckMoved(check, prefix, "destory", payload)) {
        return false;
    }
    const auto reject = [&](int score, const char* reason) {
        return check.Reject(score, reason + check.OutputOf(payload).ToString());
    };
    bool transfers = false;
    bool movesOtherwise = false;
    for (uint32_t n = 0; n < check.tx.vout.size(); ++n) {
        const auto code = GetPayloadClass(check.tx.vout[n]);
        if (n == payload.n || !code) continue;
        if (*code == PAYLOAD_TRANSFER_ASSET) {
            transfers = true;
        } else if (*code == PAYLOAD_DESTROY_ASSET || *code == PAYLOAD_PUT_CANDY) {
            // Destroying and putting candy share one flag, so one of each is already as wrong as
            // two of the same.
            if (movesOtherwise) return check.Reject(10, "change_asset: invalid other txouts");
            movesOtherwise = true;
        } else if (*code == PAYLOAD_COIN_REMARK) {
            return reject(10, "change_asset: tx cannot contain complex kova txout, ");
        } else {
            // A second change ends here too, because only the payload's own place was skipped.
            return reject(10,
                          "change_asset: tx can contain change txout, transfer/destory/putcandy "
                          "txout and simple kova txout only, ");
        }
    }
    if (!transfers && !movesOtherwise) {
        return reject(50,
                      "change_asset: tx must contain transfer/destory/putcandy txout at least, ");
    }
    // Change with two transfers passes, and so does change with one destroying output; change with
    // a transfer and a destroying output is refused here. This has to wait for the end of the
    // loop, as the outputs may come in any order.
    if (transfers && movesOtherwise) {
        return check.Reject(50,
                            "change_asset: tx contain change txout, transfer txout and "
                            "destory/putcandy txout in same time");
    }
    return check.CheckSameAsset(prefix);
}
