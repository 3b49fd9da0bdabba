// Masternodes for tests: collaterals among the coins of a TestChain, their keys, and true messages.
#pragma once

#include "connections/connman.h"
#include "keys/key.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "support/testchain.h"

#include <deque>
#include <functional>
#include <memory>

class TestListener;

// Puts the synchronisation at one of its stages, MASTERNODE_SYNC_INITIAL or later.
void SetSyncStage(int stage);
// So many clocks are so far ahead of ours that what was read before counts no more.
void ReadClocks(int64_t offset);

struct TestMasternode {
    COutPoint outpoint;
    CService addr;  // public, and its own
    CKey collateralKey;
    CKey key;  // the operating key

    CPubKey PubKey() const { return key.GetPubKey(); }
    CScript Payee() const;

    // Signed and dated so many seconds from now.
    CMasternodePing Ping(int64_t offset = 0) const;
    // The same, with a ping dated now.
    CMasternodeBroadcast Broadcast(int64_t offset = 0) const;
    // Signs again after a change, and leaves the date alone.
    void Sign(CMasternodePing& ping) const;
    void Sign(CMasternodeBroadcast& mnb) const;

    // A copy of its entry. Throws when it is not listed, as does the next.
    CMasternode Entry() const;
    // Changes its entry in the list.
    void Edit(const std::function<void(CMasternode&)>& change) const;
};

// While it lives the node counts as synchronised. When it goes, so do the list, the payment votes,
// the fulfilled requests and the local masternode. Declare it after the chain; with a TestNode, let
// the peers' messages be handled (TestPeer::Sync) before it goes.
class TestMasternodes
{
public:
    // Mines up to height 12, which pings need, and adds so many.
    explicit TestMasternodes(TestChain& chain, int count = 0);
    ~TestMasternodes();
    TestMasternodes(const TestMasternodes&) = delete;

    // One that nobody has announced. Its collateral is put straight into the coins, as of block 1.
    TestMasternode& Make();
    // One that is ENABLED: its broadcast, ten minutes old, went through all checks.
    TestMasternode& Add();
    // Offers a broadcast to the list, as if from no peer in particular.
    bool Announce(const CMasternodeBroadcast& mnb);
    // Replaces the collateral output.
    void SetCollateral(const TestMasternode& mn, const CTxOut& out, int height = 1);
    // An output that makes a good collateral of that masternode's owner.
    static CTxOut Collateral(const TestMasternode& mn);
    // Takes the collateral out of the coins, and mines a block so that checks notice.
    void Spend(const TestMasternode& mn);
    // A transaction that takes the collateral back, as if its lock had ended. It spends an output
    // of the chain's script in the place of the real one.
    CTransaction TakeBack(const TestMasternode& mn);
    // Makes this node that masternode, started as if from another wallet. It must be listed, and
    // moves to an address on the loopback. Give the TestNode's manager, or without one that below.
    void RunAs(TestMasternode& mn, CConnman& manager);

    // In the order in which they were made.
    TestMasternode& operator[](size_t index) { return all.at(index); }
    // The one with this rank, from 1, against the block at a height.
    TestMasternode& AtRank(int rank, int height, int minProtocol = 0);
    size_t size() const { return all.size(); }
    auto begin() { return all.begin(); }
    auto end() { return all.end(); }

    // Without peers, for whatever wants to relay.
    CConnman connman;
    // What the last broadcast would have cost its sender.
    int nDos = 0;

private:
    TestChain& chain;
    std::deque<TestMasternode> all;
    std::unique_ptr<TestListener> ownAddress;
};
