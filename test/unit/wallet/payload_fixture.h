#pragma once

#include "spend_fixture.h"

#include "consensus/chainrules.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "storage/indexrecords.h"
#include "support/heights.h"

#include <algorithm>

inline constexpr CAmount BURN = 500 * COIN;
inline constexpr int MINED_DAY = 576;

// Before the chain begins.
struct MinedOnlyHeights {
    const ScopedHeights heights{MinedHeights()};
};

inline CScript ScriptOf(const std::string& address)
{
    return GetScriptForDestination(CQuenaryAddress(address).Get());
}

inline std::string AddressOf(const CScript& script)
{
    CTxDestination dest;
    ExtractDestination(script, dest);
    return CQuenaryAddress(dest).ToString();
}

// The wallet builds each operation, and the pool and a block take it.
class PayloadTest : private MinedOnlyHeights, public SpendTest
{
protected:
    PayloadTest()
    {
        chain.Mine(20);
        CMutableTransaction tx;
        for (int height = 1; height <= 20; ++height) {
            tx.vin.emplace_back(chain.Coinbase(height).GetHash(), 0);
        }
        tx.vout.assign(4, CTxOut(2 * BURN, mine));
        chain.Mine(1, {chain.Sign(tx)});
        nSpent = 20;
    }

    static CRecipient To(const CScript& script, CAmount amount, bool asset = false)
    {
        CRecipient recipient;
        recipient.scriptPubKey = script;
        recipient.nAmount = amount;
        recipient.fAssetOutput = asset;
        return recipient;
    }
    static CRecipient Burnt()
    {
        return To(ScriptOf(OnSelectedNetwork(g_strCancelledKovaAddress)), BURN);
    }
    bool BuildApp(uint32_t code, const uint256& appId, const AppRecord& record,
                  const std::vector<CRecipient>& recipients, const CScript& from = CScript())
    {
        const CAppHeader header = {g_nAppHeaderVersion, appId, code};
        const CQuenaryAddress address(AddressOf(from));
        key = std::make_unique<CReserveKey>(wallet.get());
        return wallet->CreateAppTransaction(header, record, recipients, wtx, *key, fee, change,
                                            reason, {.from = from.empty() ? nullptr : &address});
    }
    bool BuildAsset(uint32_t code, const AssetRecord& record,
                    const std::vector<CRecipient>& recipients, const CScript& coinsFrom = CScript(),
                    const CScript& assetsFrom = CScript())
    {
        const CAppHeader header = {g_nAppHeaderVersion, uint256S(g_strKovaAssetId), code};
        const CQuenaryAddress coins(AddressOf(coinsFrom));
        const CQuenaryAddress assets(AddressOf(assetsFrom));
        key = std::make_unique<CReserveKey>(wallet.get());
        return wallet->CreateAssetTransaction(
            header, record, recipients, assetsFrom.empty() ? nullptr : &assets, wtx, *key, fee,
            change, reason, {.from = coinsFrom.empty() ? nullptr : &coins});
    }
    // Sends what was built. It goes into the next block.
    void Confirm()
    {
        CValidationState state;
        EXPECT_TRUE(wallet->CommitTransaction(wtx, *key, nullptr));
        EXPECT_TRUE(mempool.exists(wtx.GetHash()));
        chain.Mine(1, {wtx});
    }
    const CTxOut& OutputOf(PayloadClass code) const
    {
        return *std::find_if(wtx.vout.begin(), wtx.vout.end(),
                             [=](const CTxOut& out) { return GetPayloadClass(out) == code; });
    }
    CScript ChangeScript() const { return wtx.vout.at(change).scriptPubKey; }

    CAssetData Issue(bool candy, const std::string& name = "Leaf",
                     const std::string& unit = "piece")
    {
        CAssetData asset;
        asset.shortName = "leaf" + std::to_string(++nIssued);
        asset.assetName = name;
        asset.assetDesc = "Grows";
        asset.assetUnit = unit;
        asset.decimals = 4;
        asset.totalAmount = 100000000;
        asset.firstActualAmount = 10000000;
        asset.payCandy = candy;
        asset.candyAmount = candy ? 1000000 : 0;
        asset.candyExpired = candy ? 2 : 0;
        asset.destory = true;
        asset.firstIssueAmount = asset.firstActualAmount + asset.candyAmount;
        EXPECT_TRUE(BuildAsset(PAYLOAD_ISSUE_ASSET, asset,
                               {Burnt(), To(CScript(), asset.firstActualAmount, true)}))
            << reason;
        Confirm();
        return asset;
    }

    std::unique_ptr<CReserveKey> key;
    CWalletTx wtx;
    CAmount fee = 0;
    int change = -1;
    std::string reason;
    int nIssued = 0;
};
