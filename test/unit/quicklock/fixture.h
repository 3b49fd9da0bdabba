#pragma once

#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "quicklock/quicklock.h"
#include "support/quicklock.h"
#include "support/testpeer.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/globals.h"

#include <gmock/gmock.h>

#include <memory>
#include <vector>

// A node with twelve masternodes, two peers, and coins that are just old enough to be locked.
class QuicklockTest : public testing::Test, private CValidationInterface
{
protected:
    static constexpr CAmount FEE = 100000;  // for each input
    static constexpr int COINS_HEIGHT = 102;

    QuicklockTest()
    {
        fCheckBlockIndex = false;
        fVIP0001ActiveAtTip = false;
        chain.Mine(COINS_HEIGHT - 1);
        funds = chain.Spend(chain.Coinbase(1), FEE, 0, 4);
        chain.Mine(5, {funds});
        masternodes.emplace(chain, 12);
        RegisterQuicklockHandlers();
        sender = node.Connect();
        listener = node.Connect();
    }
    ~QuicklockTest() override { quicklock.Clear(); }

    // The node's thread calls its listeners, so this is one only while it is whole.
    void SetUp() override { RegisterValidationInterface(this); }
    void TearDown() override
    {
        UnregisterValidationInterface(this);
        sender->Sync();
    }

    COutPoint Coin(uint32_t index) const { return {funds.GetHash(), index}; }
    // Requests on the same coins differ by what they pay beyond the least fee.
    CTransaction Request(const std::vector<uint32_t>& coins = {0}, CAmount extraFee = 0) const
    {
        CMutableTransaction tx;
        CAmount value = -extraFee;
        for (const uint32_t index : coins) {
            tx.vin.emplace_back(Coin(index));
            value += funds.vout[index].nValue - FEE;
        }
        tx.vout.emplace_back(value, chain.script);
        return chain.Sign(tx);
    }
    TestMasternode& Voter(int rank) { return masternodes->AtRank(rank, COINS_HEIGHT + 4); }
    CTxLockVote VoteOf(int rank, const CTransaction& tx, uint32_t coin = 0)
    {
        return MakeLockVote(Voter(rank), tx.GetHash(), Coin(coin));
    }

    // These return when the node has handled it.
    void Send(const char* command, const auto& payload)
    {
        sender->Send(command, payload);
        sender->Sync();
    }
    void SendRequest(const CTransaction& tx) { Send("ix", tx); }
    void SendVotes(const CTransaction& tx, int firstRank, int lastRank, uint32_t coin = 0)
    {
        for (int rank = firstRank; rank <= lastRank; ++rank) {
            sender->Send("txlvote", VoteOf(rank, tx, coin));
        }
        sender->Sync();
    }
    void Lock(const CTransaction& tx)
    {
        SendRequest(tx);
        for (const CTxIn& in : tx.vin) SendVotes(tx, 1, 6, in.prevout.n);
    }

    // Whether the node asks the sender for the next item, and has asked it for nothing since.
    bool AsksFor(const CInv& inv)
    {
        sender->Send("inv", std::vector{inv});
        return sender->Receive<std::vector<CInv>>("getdata") == std::vector{inv};
    }

    // The items of a type that the node has announced since the last call.
    std::vector<uint256> Announced(int type)
    {
        // Announcements leave in a pass of their own, which waits for nobody's lock.
        const CInv marker(MSG_SPORK, uint256S("01"));
        node.NodeOf(*listener)->PushInventory(marker);
        std::vector<uint256> hashes;
        while (true) {
            for (const CInv& inv : listener->Receive<std::vector<CInv>>("inv")) {
                if (inv.type == marker.type) return hashes;
                if (inv.type == type) hashes.push_back(inv.hash);
            }
        }
    }

    static bool IsLocked(const CTransaction& tx)
    {
        return quicklock.IsLockedQuicklockTransaction(tx.GetHash());
    }
    static int Signatures(const CTransaction& tx)
    {
        return quicklock.GetTransactionLockSignatures(tx.GetHash());
    }
    static void Wait(int64_t seconds) { SetMockTime(GetTime() + seconds); }
    static void CleanUpAfter(int64_t seconds)
    {
        Wait(seconds);
        quicklock.CheckAndRemove();
    }
    static void EmptyPool()
    {
        LOCK(cs_main);
        mempool.clear();
    }
    static std::string Holding(int candidates, int votes)
    {
        return "Lock Candidates: " + std::to_string(candidates) + ", Votes " +
               std::to_string(votes);
    }
    // What listeners were told, and whether the pool had the transaction by then.
    std::vector<std::pair<uint256, bool>> Heard()
    {
        LOCK(cs_main);
        return heard;
    }

    TestNode node;
    TestChain& chain = node.chain;
    std::optional<TestMasternodes> masternodes;
    std::unique_ptr<TestPeer> sender, listener;
    CTransaction funds;

private:
    void SyncTransaction(const CTransaction& tx, const CBlock* block) override
    {
        quicklock.SyncTransaction(tx, block);
    }
    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex*, bool) override
    {
        quicklock.UpdatedBlockTip(tip);
    }
    void NotifyTransactionLock(const CTransaction& tx) override
    {
        heard.emplace_back(tx.GetHash(), mempool.exists(tx.GetHash()));
    }

    std::vector<std::pair<uint256, bool>> heard;
};
