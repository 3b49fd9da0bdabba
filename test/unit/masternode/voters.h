/*
 * Sets up what tests of payment votes share: a node whose constructor mines its chain to height
 * 130, masternodes on that chain and two payees. Mine also hands the new tip to mnpayments. Votes
 * are either signed with a masternode's key, for a test to send, or made up by Tally and added
 * directly.
 */
#pragma once

#include "chain/chain.h"
#include "masternode/local.h"
#include "masternode/votes.h"
#include "script/standard.h"
#include "support/masternodes.h"
#include "support/testpeer.h"

// A synchronised node whose chain is high enough for votes.
class VotersTest : public testing::Test
{
protected:
    static constexpr int TIP = 130;

    VotersTest()
    {
        RegisterPaymentHandlers();
        Mine(TIP - chainActive.Height());
    }

    void Mine(int blocks) { mnpayments.UpdatedBlockTip(node.chain.Mine(blocks), node.connman); }

    static CKey NewKey()
    {
        CKey key;
        key.MakeNewKey(true);
        return key;
    }
    static CScript NewPayee() { return GetScriptForDestination(NewKey().GetPubKey().GetID()); }

    void AddMasternodes(int count)
    {
        while (count-- > 0) masternodes.Add();
    }

    static CMasternodePaymentVote VoteOf(const TestMasternode& voter, int height,
                                         const CScript& payee)
    {
        CMasternodePaymentVote vote(voter.outpoint, height, payee);
        EXPECT_TRUE(vote.Sign(voter.key, voter.PubKey()));
        return vote;
    }
    CMasternodePaymentVote VoteOfRank(int rank, int height, const CScript& payee)
    {
        // The voter's rank is taken at the block PAYMENT_SCORE_DEPTH below the height voted for.
        return VoteOf(masternodes.AtRank(rank, height - PAYMENT_SCORE_DEPTH), height, payee);
    }

    // Counts votes of invented voters.
    void Tally(int height, const CScript& payee, int votes)
    {
        while (votes-- > 0) {
            CMasternodePaymentVote vote(COutPoint(uint256S("ab"), ++invented), height, payee);
            // AddPaymentVote takes this made-up signature unchecked.
            vote.vchSig.assign(65, 1);
            ASSERT_TRUE(mnpayments.AddPaymentVote(vote));
        }
    }

    TestNode node;
    TestMasternodes masternodes{node.chain};
    // Grows across calls, so that two tallies do not share a voter.
    uint32_t invented = 0;
    const CScript alice = NewPayee();
    const CScript bob = NewPayee();
};
