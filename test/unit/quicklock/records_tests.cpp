// Which requests and votes are valid, and how they travel.
#include "fixture.h"

#include "consensus/heights.h"
#include "crypto/hash.h"
#include "mempool/policy.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/sporks.h"
#include "util/strencodings.h"
#include "validation/globals.h"

#include <functional>

TEST(LockVote, HasOneFormOnTheWireAndInItsText)
{
    CTxLockVote vote(uint256S("0a"), COutPoint(uint256S("0b"), 258), COutPoint(uint256S("0c"), 1));
    vote.vchMasternodeSig = {0xee, 0xff};
    CDataStream wire(SER_NETWORK, PROTOCOL_VERSION);
    wire << vote;
    const std::string zeros(62, '0');
    EXPECT_EQ(HexStr(wire),
              "0a" + zeros + "0b" + zeros + "02010000" + "0c" + zeros + "0100000002eeff");
    EXPECT_EQ(vote.GetHash(), Hash(wire.begin(), wire.begin() + 104));
    EXPECT_EQ(vote.GetSignedText(), zeros + "0a" + zeros + "0b-258");
}

TEST_F(QuicklockTest, ARequestIsFinalAndPaysForEachInput)
{
    const auto changed = [&](const std::function<void(CMutableTransaction&)>& change) {
        CMutableTransaction tx(Request());
        change(tx);
        return CTransaction(tx);
    };
    const std::pair<const char*, CTransaction> invalid[] = {
        {"fee", Request({0}, -1)},
        {"fee of two", Request({0, 1}, -1)},
        {"no outputs", changed([](auto& tx) { tx.vout.clear(); })},
        {"no inputs", changed([](auto& tx) { tx.vin.clear(); })},
        {"no such coin", changed([](auto& tx) { tx.vin[0].prevout.n = 4; })},
        {"negative", changed([](auto& tx) { tx.vout[0].nValue = -1; })},
        {"huge", changed([](auto& tx) { tx.vout[0].nValue = INT64_MAX; })},
        {"not final", changed([](auto& tx) {
             tx.nLockTime = 1000;
             tx.vin[0].nSequence = 0;
         })},
    };
    for (const auto& [what, request] : invalid) EXPECT_FALSE(IsLockable(request)) << what;
    EXPECT_TRUE(IsLockable(Request()));
    EXPECT_TRUE(IsLockable(Request({0, 1})));

    fVIP0001ActiveAtTip = true;
    EXPECT_TRUE(IsLockable(Request({0, 1}, -180000)));
    EXPECT_FALSE(IsLockable(Request({0, 1}, -180001)));
    fVIP0001ActiveAtTip = false;
}

TEST_F(QuicklockTest, InputsAreOldEnoughAndWithinTheLimit)
{
    const CTransaction request = Request();
    const auto withCoin = [&](int confirmations, const CTxOut& out) {
        LOCK(cs_main);
        {
            auto coins = pcoinsTip->ModifyCoins(funds.GetHash());
            coins->nHeight = chainActive.Height() + 1 - confirmations;
            coins->vout[0] = out;
        }
        return IsLockable(request);
    };
    const CTxOut plain = funds.vout[0];
    EXPECT_FALSE(withCoin(4, plain));
    EXPECT_TRUE(withCoin(5, plain));
    EXPECT_TRUE(withCoin(5, CTxOut(1000 * COIN, chain.script)));
    EXPECT_FALSE(withCoin(5, CTxOut(1000 * COIN + 1, chain.script)));
    {
        const ScopedSpork noLimit(SPORK_5_QUICKLOCK_MAX_VALUE, INT64_MAX);
        EXPECT_TRUE(withCoin(5, CTxOut(1000 * COIN + 1, chain.script)));
    }
    for (const auto& [payload, counts] :
         {std::pair{PAYLOAD_COIN_REMARK, true}, std::pair{PAYLOAD_TRANSFER_ASSET, false}}) {
        CTxOut out = plain;
        out.vReserve = chain.AddPayload(request, payload).vout[0].vReserve;
        EXPECT_EQ(withCoin(5, out), counts) << payload;
    }

    // Blocks come five times as fast once masternodes produce them.
    const int start = std::exchange(g_nStartJPOSHeight, 1);
    EXPECT_FALSE(withCoin(28, plain));
    EXPECT_TRUE(withCoin(29, plain));
    g_nStartJPOSHeight = start;
}

TEST_F(QuicklockTest, ARequestReadsNoMoreThanAPayment)
{
    pcoinsTip->ModifyCoins(funds.GetHash())->vout.resize(MAX_OUTPUTS_READ + 1, funds.vout[0]);
    EXPECT_FALSE(IsLockable(Request()));
}

TEST_F(QuicklockTest, OnlyTheFirstTenVoteOnACoin)
{
    const CTransaction request = Request();
    const auto valid = [&](CTxLockVote vote) { return vote.IsValid(nullptr, node.connman); };
    EXPECT_TRUE(valid(VoteOf(1, request)));
    EXPECT_TRUE(valid(VoteOf(10, request)));
    EXPECT_FALSE(valid(VoteOf(11, request)));
    EXPECT_FALSE(valid(VoteOf(1, request, 4)));

    CTxLockVote borrowed = VoteOf(1, request);
    borrowed.outpointMasternode = Voter(2).outpoint;
    EXPECT_FALSE(valid(borrowed));

    // An old masternode has no rank, and the next moves up.
    const CTxLockVote first = VoteOf(1, request), eleventh = VoteOf(11, request);
    Voter(1).Edit([](CMasternode& entry) { entry.nProtocolVersion = 70209; });
    EXPECT_FALSE(valid(first));
    EXPECT_TRUE(valid(eleventh));

    const TestMasternode& unlisted = masternodes->Make();
    Send("txlvote", MakeLockVote(unlisted, request.GetHash(), Coin(0)));
    EXPECT_EQ(sender->Receive<CTxIn>("ubeg").prevout, unlisted.outpoint);
    EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
}
