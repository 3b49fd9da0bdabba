// A running node for tests of mixing, and on top of it a wallet whose masternode the test plays.
#pragma once

#include "chain/chain.h"
#include "keys/message_signer.h"
#include "mempool/txmempool.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/client.h"
#include "mixwell/server.h"
#include "mixwell/service.h"
#include "net/timedata.h"
#include "script/standard.h"
#include "support/heights.h"
#include "support/masternodes.h"
#include "support/testpeer.h"
#include "util/args.h"
#include "util/random.h"
#include "wallet/wallet.h"

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <vector>

inline constexpr auto& DENOMINATIONS = CMixwell::vecStandardDenominations;
inline constexpr CAmount SMALLEST = DENOMINATIONS.back();
inline constexpr int SMALLEST_SET = 8;

inline CUmbrixQueue SignedQueue(const TestMasternode& mn, int nDenom, bool fReady,
                                int64_t offset = 0)
{
    CUmbrixQueue queue(nDenom, mn.outpoint, GetAdjustedTime() + offset, fReady);
    CMessageSigner::SignMessage(queue.GetSignedText(), queue.vchSig, mn.key);
    return queue;
}

// Sessions have three seats. Their clock stands still, and their lots are the test's.
class MixingNode
{
public:
    explicit MixingNode(int masternodes) : mns(chain)
    {
        chain.Mine(110);
        while (masternodes-- > 0) mns.Add();
        RegisterMixingHandlers();
        for (CMixwellBase* side : Sides()) {
            side->clock = [this] { return millis.load(); };
            side->draw = [this](int bound) { return Draw(bound); };
        }
    }
    ~MixingNode()
    {
        SetLots({});
        Wait(100000);
        mixwellClient.ResetPool();
        mempool.clear();
        SetMockTime(GetTime() + 100000);
        CheckMixingBroadcasts(100000);
        for (CMixwellBase* side : Sides()) {
            side->queues.Clear();
            side->clock = GetSteadyMillis;
            side->draw = GetRandInt;
        }
    }

    // The next draws. After them each gives the highest number, which charges no user.
    void SetLots(const std::deque<int>& next)
    {
        LOCK(csLots);
        lots = next;
    }
    // Lets the time pass and does what both threads do each second.
    void Wait(int64_t duration)
    {
        millis += duration;
        mixwellServer.CheckTimeout(node.connman);
        mixwellServer.CheckForCompleteQueue(node.connman);
        mixwellClient.CheckTimeout();
    }

    // The outputs come first, and the rest of a coinbase last.
    CTransaction Payment(const std::vector<CTxOut>& outputs)
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(++nSpent), COIN / 10));
        for (const CTxOut& out : outputs) tx.vout.back().nValue -= out.nValue;
        tx.vout.insert(tx.vout.begin(), outputs.begin(), outputs.end());
        return chain.Sign(tx);
    }

private:
    const ScopedHeights heights{MinedHeights()};

public:
    TestNode node;
    TestChain& chain = node.chain;
    TestMasternodes mns;

private:
    static std::vector<CMixwellBase*> Sides() { return {&mixwellClient, &mixwellServer}; }
    int Draw(int bound)
    {
        LOCK(csLots);
        if (lots.empty()) return bound - 1;
        const int lot = lots.front();
        lots.pop_front();
        return lot;
    }

    std::atomic<int64_t> millis{0};
    std::mutex csLots;
    std::deque<int> lots;
    int nSpent = 0;
};

// Mixing is on, with several sessions to a block. The one masternode is the test.
class MixingWallet : public MixingNode
{
public:
    static constexpr int SESSION = 77;

    MixingWallet() : MixingNode(1)
    {
        SetArg("-keypool", "20");
        bool fFirstRun;
        wallet.LoadWallet(fFirstRun);
        wallet.SetBroadcastTransactions(true);
        wallet.keyPool.nKeysLeftSinceAutoBackup = 1000000;
        RegisterValidationInterface(&wallet);
        pwalletMain = &wallet;
        mine = NewScript();
        mns[0].Edit([this](CMasternode& entry) { entry.addr = listener.address; });
        mixwellClient.fEnableMixwell = true;
        mixwellClient.fMixwellMultiSession = true;
    }
    ~MixingWallet()
    {
        mixwellClient.ResetPool();
        mixwellClient.ClearSkippedDenominations();
        mixwellClient.fEnableMixwell = mixwellClient.fMixwellMultiSession = false;
        mixwellClient.nMixwellRounds = 2;
        mixwellClient.nLiquidityProvider = 0;
        // The message thread tells the wallet of every message that asks for something.
        node.connman.Interrupt();
        node.connman.Stop();
        pwalletMain = nullptr;
        UnregisterValidationInterface(&wallet);
        CWallet::Flush(true);
        EraseArg("-keypool");
    }

    CScript NewScript()
    {
        CPubKey pubkey;
        if (!wallet.GetKeyFromPool(pubkey, false)) throw std::runtime_error("no key");
        return GetScriptForDestination(pubkey.GetID());
    }
    // Confirmed coins of one address.
    CTransaction Fund(const std::vector<CAmount>& amounts)
    {
        std::vector<CTxOut> outputs;
        for (const CAmount amount : amounts) outputs.emplace_back(amount, mine);
        const CTransaction tx = Payment(outputs);
        chain.Mine(1, {tx});
        mixwellClient.UpdatedBlockTip(chainActive.Tip());
        return tx;
    }
    bool Step() { return mixwellClient.DoAutomaticDenominating(node.connman); }

    // Takes the client's connection, if it is new, and its request. Gives the denominations.
    int ReceiveRequest()
    {
        if (!masternode) {
            masternode = listener.Accept();
            masternode->Handshake();
        }
        int32_t nDenom;
        masternode->Receive(NetMsgType::UBACCEPT) >> nDenom >> txCollateral;
        return nDenom;
    }
    void SendStatus(PoolState state, int entries, PoolStatusUpdate status, PoolMessage message)
    {
        masternode->Send(NetMsgType::UBSTATUSUPDATE,
                         MixingStatusUpdate{SESSION, state, entries, status, message});
        masternode->Sync();
    }
    // One step gets the client a seat.
    int TakeSeat()
    {
        if (!Step()) throw std::runtime_error("the client asks for no seat");
        const int nDenom = ReceiveRequest();
        SendStatus(POOL_STATE_QUEUE, 0, STATUS_UPDATE_ACCEPTED, POOL_MSG_NO_ERROR);
        return nDenom;
    }
    // The session is full, and the client answers.
    CUmbrixEntry AskForEntry(int nDenom)
    {
        masternode->Send(NetMsgType::UBQUEUE, SignedQueue(mns[0], nDenom, true));
        const auto entry = masternode->Receive<CUmbrixEntry>(NetMsgType::UBVIN);
        masternode->Sync();
        return entry;
    }

    CWallet wallet{"wallet.dat"};
    CScript mine;
    TestListener listener;
    std::unique_ptr<TestPeer> masternode;
    CTransaction txCollateral;  // of the last request
};
