#pragma once

#include "chain/chain.h"
#include "masternode/governancehooks.h"
#include "script/sign.h"
#include "storage/databases.h"
#include "support/governance.h"
#include "support/heights.h"
#include "support/testpeer.h"
#include "util/time.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// A synchronised node with three masternodes, which peers can connect to.
class GovernanceTest : public testing::Test
{
protected:
    explicit GovernanceTest(const SwitchHeights& switches = MinedHeights()) : heights(switches) {}
    ~GovernanceTest() { fTxIndex = fHadIndex; }

    static void Pass(int64_t seconds) { SetMockTime(GetTime() + seconds); }

    uint256 Store(const CGovernanceObject& object)
    {
        const ObjectValidity added = governance.AddGovernanceObject(object, node.connman);
        EXPECT_TRUE(added) << added.strError;
        return object.GetHash();
    }
    // A different one each time.
    CGovernanceObject Trigger(const TestMasternode& mn, int64_t time = GetAdjustedTime())
    {
        return SignedObject(mn, TriggerData(1500, TestAddress(1), "1"), time, ++revision);
    }
    uint256 StoreTrigger() { return Store(Trigger(mns[0])); }

    // Empty when it was counted, else the reason.
    std::string Cast(const CGovernanceVote& vote)
    {
        exception = CGovernanceException();
        return governance.ProcessVote(nullptr, vote, exception, node.connman) ? ""
                                                                              : exception.what();
    }

    static bool IsStored(const uint256& hash)
    {
        LOCK(governance.cs);
        return governance.FindGovernanceObject(hash) != nullptr;
    }
    // A copy.
    static CGovernanceObject Stored(const uint256& hash)
    {
        LOCK(governance.cs);
        if (!IsStored(hash)) throw std::runtime_error("not stored");
        return *governance.FindGovernanceObject(hash);
    }

    static CTxOut FeeOutput(const uint256& object, CAmount amount = GOVERNANCE_PROPOSAL_FEE_TX)
    {
        return {amount,
                CScript() << OP_RETURN << std::vector<uint8_t>(object.begin(), object.end())};
    }
    // Spends a coinbase to these outputs and some change. It is not sent yet.
    CTransaction Pay(std::vector<CTxOut> outputs)
    {
        ++nSpent;
        chain.Mine(std::max(0, 100 + nSpent - chainActive.Height()));
        CMutableTransaction tx(chain.Spend(chain.Coinbase(nSpent)));
        for (const CTxOut& out : outputs) tx.vout[0].nValue -= out.nValue;
        tx.vout.insert(tx.vout.end(), outputs.begin(), outputs.end());
        return chain.Sign(tx);
    }
    static CGovernanceObject Proposal(const uint256& fee = uint256())
    {
        return {uint256(), 1, 1000, fee, ProposalData()};
    }
    void MineAndTell(int count, const std::vector<CTransaction>& txs = {})
    {
        GovernanceUpdatedBlockTip(chain.Mine(count, txs), node.connman);
    }

    // Announces the record, sends it and waits until it was handled.
    static void Offer(TestPeer& peer, const CGovernanceObject& object)
    {
        peer.Send("inv", std::vector{CInv(MSG_GOVERNANCE_OBJECT, object.GetHash())});
        peer.Send("govobj", object);
        peer.Sync();
    }
    static void Offer(TestPeer& peer, const CGovernanceVote& vote)
    {
        peer.Send("inv", std::vector{CInv(MSG_GOVERNANCE_OBJECT_VOTE, vote.GetHash())});
        peer.Send("govobjvote", vote);
        peer.Sync();
    }
    // The hashes of that type which the node has announced since the last call.
    static std::set<uint256> Announced(TestPeer& peer, InvType type)
    {
        peer.Sync();  // announcements go out after the answer to a ping
        std::set<uint256> hashes;
        while (auto message = peer.TryReceive("inv")) {
            std::vector<CInv> items;
            *message >> items;
            for (const CInv& item : items) {
                if (item.type == type) hashes.insert(item.hash);
            }
        }
        return hashes;
    }

    const bool fHadIndex = fTxIndex;
    ScopedHeights heights;
    ScopedGovernance scope;
    TestNode node;
    TestChain& chain = node.chain;
    TestMasternodes mns{chain, 3};
    CGovernanceException exception;

private:
    int revision = 0;
    int nSpent = 0;
};
