/*
 * Prepares an asset for the benchmarks in two mined blocks: the first issues it, the second splits
 * its units into equal outputs. The second transaction spends the asset output and the coin change
 * of the first, so the order of the issue's outputs matters.
 */
#include "assets.h"

#include "consensus/chainrules.h"
#include "keys/address.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "support/testchain.h"

static std::vector<unsigned char> Transfer(const CAssetData& asset, CAmount amount)
{
    return FillCommonData({g_nAppHeaderVersion, uint256S(g_strKovaAssetId), PAYLOAD_TRANSFER_ASSET},
                          {asset.GetId(), amount, ""});
}

CTransaction SpreadAsset(TestChain& chain, const CAssetData& asset, int parts)
{
    constexpr CAmount BURNT = 500 * COIN;
    constexpr CAmount FEE = COIN;
    CMutableTransaction issue;
    CAmount coins = 0;
    // More than 502 COIN are gathered, so the change after burning and fee is above one COIN. It
    // all becomes the fee of the spread, whose outputs carry only units.
    for (int height = 1; coins <= BURNT + 2 * FEE; ++height) {
        const CTransaction coinbase = chain.Coinbase(height);
        issue.vin.emplace_back(coinbase.GetHash(), 0);
        coins += coinbase.vout[0].nValue;
    }
    const CQuenaryAddress burn(OnSelectedNetwork(g_strCancelledKovaAddress));
    issue.vout = {CTxOut(asset.firstActualAmount, chain.script),
                  CTxOut(BURNT, GetScriptForDestination(burn.Get())),
                  CTxOut(coins - BURNT - FEE, chain.script)};
    issue.vout[0].vReserve = FillIssueData(
        {g_nAppHeaderVersion, uint256S(g_strKovaAssetId), PAYLOAD_ISSUE_ASSET}, asset);
    const CTransaction issued = chain.Sign(issue);
    chain.Mine(1, {issued});

    CMutableTransaction spread;
    spread.vin = {CTxIn(issued.GetHash(), 0), CTxIn(issued.GetHash(), 2)};
    // The amount should divide evenly: 100000000 over 4000 gives 25000 each, while over 3 one unit
    // would be in no output.
    const CAmount part = asset.firstActualAmount / parts;
    CTxOut out(part, chain.script);
    out.vReserve = Transfer(asset, part);
    spread.vout.assign(parts, out);
    const CTransaction result = chain.Sign(spread);
    chain.Mine(1, {result});
    return result;
}
