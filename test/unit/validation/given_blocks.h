#pragma once

#include "consensus/validation_state.h"
#include "masternode/votes.h"
#include "support/producers.h"
#include "validation/activate.h"

// A node that is given blocks on any branch by any producer.
class GivenBlocksTest : public LoopTest
{
protected:
    static void Activate()
    {
        CValidationState state;
        EXPECT_TRUE(ActivateBestChain(state, Params()));
    }
    static CBlockIndex* EntryOf(const CBlock& block) { return LookupBlockIndex(block.GetHash()); }
    static CBlockIndex* MutableTip() { return chainActive.Tip(); }

    // The block is stored and not marked, whether the node follows it or not.
    CBlockIndex* Give(const CBlock& block)
    {
        chain.Submit(block);
        CBlockIndex* index = EntryOf(block);
        EXPECT_TRUE(index && index->nStatus & BLOCK_HAVE_DATA) << chain.RejectReason();
        EXPECT_FALSE(index->nStatus & BLOCK_FAILED_MASK);
        return index;
    }
    // Enough payment votes for this node to expect that payee at a height.
    static void VoteFor(const TestMasternode& payee, int height)
    {
        for (unsigned int voter = 0; voter < 6; ++voter) {
            CMasternodePaymentVote vote(COutPoint(uint256S("ab"), voter), height, payee.Payee());
            vote.vchSig.assign(65, 1);
            ASSERT_TRUE(mnpayments.AddPaymentVote(vote));
        }
    }
    // A branch of blocks by the given masternodes in rotation.
    CBlockIndex* GiveBranch(CBlockIndex* prev, int count, const std::vector<int>& signers,
                            int seconds = SLOT)
    {
        for (int i = 0; i < count; ++i) {
            prev = Give(ProduceBy(masternodes[signers[i % signers.size()]].key, prev, seconds));
        }
        return prev;
    }
};
