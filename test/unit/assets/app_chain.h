#pragma once

#include "assets/txcheck.h"
#include "chain/chain.h"
#include "keys/key.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/indexrecords.h"
#include "support/heights.h"
#include "support/testchain.h"

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

// A transaction whose first output carries a record. The second one gives coins back, and the fee
// is high enough for further outputs.
template <typename Record>
struct Draft {
    CAppHeader header;
    Record record;
    CMutableTransaction tx;
    std::string admin;  // for the records that name him
};

CTransaction Finish(Draft<CAppData> draft);
CTransaction Finish(Draft<CAuthData> draft);
CTransaction Finish(Draft<CExtendData> draft);
CTransaction Finish(Draft<CAssetData> draft);
CTransaction Finish(Draft<CCommonData> draft);
CTransaction Finish(Draft<CPutCandyData> draft);
CTransaction Finish(Draft<CGetCandyData> draft);

// One change that makes a transaction wrong, with the score and the beginning of the reason.
template <typename Record>
struct Refusal {
    const char* outcome;
    std::function<void(Draft<Record>&)> change;
};

// Gives the second output a remark, under the same application id.
template <typename Record>
void AddRemark(Draft<Record>& draft)
{
    CAppHeader header = draft.header;
    header.nAppCmd = PAYLOAD_COIN_REMARK;
    draft.tx.vout[1].vReserve = FillTransferKovaData(header, {"a remark"});
}

// A chain without produced blocks, on which the administrator and another user have coins. The
// drafts are right until a test changes them.
class AppChain : public testing::Test
{
protected:
    struct User {
        CKey key;
        CScript script;
        std::string address;

        explicit User(unsigned char secret);
    };

    AppChain();

    // An output of the user that no other call gave: enough to burn coins, or one coin.
    COutPoint Fortune();
    COutPoint Coin(const User& user);

    Draft<CAppData> Register(const std::string& name = "Notes");
    Draft<CAuthData> SetAuthority(const uint256& appId, uint32_t auth, const std::string& user,
                                  bool grant = true);
    Draft<CExtendData> Extend(const uint256& appId, uint32_t auth, const User& user);

    // With candy there is a put in the fourth output.
    Draft<CAssetData> Issue(const std::string& name = "Leaf", bool withCandy = false);
    // These spend an output of the asset.
    Draft<CCommonData> Transfer(const COutPoint& from, CAmount amount, const User& to);
    Draft<CCommonData> Destroy(const COutPoint& from, CAmount amount);
    Draft<CPutCandyData> PutCandy(const COutPoint& from, CAmount amount);
    Draft<CCommonData> AddIssue(const uint256& assetId, CAmount amount);
    Draft<CGetCandyData> GetCandy(const COutPoint& put, CAmount amount, const User& user);

    // "score reason" as the next block would refuse it, or the pool; empty when it passes.
    std::string Check(const CTransaction& tx, bool inPool = false) const;
    // The reason alone, for a block at any height.
    std::string CheckAt(const CTransaction& tx, int height) const;
    // Signs all inputs but a claimed put.
    CTransaction Sign(const CTransaction& tx) const;

    // Goes through the pool into a block of its own. Gives the signed transaction.
    template <typename Record>
    CTransaction Confirm(const Draft<Record>& draft)
    {
        const CTransaction tx = Sign(Finish(draft));
        EXPECT_TRUE(chain.Send(tx)) << chain.RejectReason();
        chain.Mine(1, {tx});
        return tx;
    }

    // Each is refused in the pool and in a block, while the draft as it is passes.
    template <typename Record>
    void ExpectRefusals(const Draft<Record>& good, const std::vector<Refusal<Record>>& refusals)
    {
        for (const bool inPool : {false, true}) {
            EXPECT_EQ(Check(Finish(good), inPool), "");
            for (const Refusal<Record>& refusal : refusals) {
                Draft<Record> draft = good;
                refusal.change(draft);
                EXPECT_THAT(Check(Finish(draft), inPool), testing::StartsWith(refusal.outcome));
            }
        }
    }

    // A block of the transactions is refused for that reason and leaves no trace.
    void ExpectBadBlock(const std::vector<CTransaction>& txs, const std::string& reason);

    static CTxOut CoinsTo(const User& user, CAmount amount) { return {amount, user.script}; }
    // Gives units of the asset back to the administrator.
    CTxOut AssetChange(const uint256& assetId, CAmount amount) const;
    static CTxOut To(const std::string& address, CAmount amount);

private:
    ScopedHeights heights;

protected:
    TestChain chain;
    const User admin{1};
    const User other{2};

private:
    template <typename Record>
    Draft<Record> Begin(const uint256& appId, uint32_t payloadClass, Record record,
                        const COutPoint& from, CTxOut out);
    // The rest of an asset output that is spent goes back.
    template <typename Record>
    Draft<Record> Move(uint32_t payloadClass, Record record, const COutPoint& from, CTxOut out);

    std::vector<COutPoint> fortunes, adminCoins, otherCoins;
};
