// A synchronised node under all rules, with ripe coins of one key and with masternodes whose keys
// the targets know.
#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "jpos/assembler.h"
#include "jpos/miner.h"
#include "keys/key.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "messages/netfulfilled.h"
#include "net/netbase.h"
#include "node.h"
#include "primitives/merkle.h"
#include "script/standard.h"
#include "support/heights.h"
#include "validation/accept.h"

struct SyncedFuzzNode : ScopedHeights, FuzzNode {
    static constexpr int HEIGHT = 110;
    // More than may vote. All but the last are listed; their collaterals are outputs of 00...01.
    static constexpr uint32_t MASTERNODES = 12;

    struct Masternode {
        CKey key;  // also that of its collateral
        CMasternode entry;
    };

    SyncedFuzzNode() : ScopedHeights(MinedHeights())
    {
        while (chainActive.Height() < HEIGHT) Mine();
        now = chainActive.Tip()->GetBlockTime() + 3600;
        SetMockTime(now);
        for (uint32_t n = 0; n < MASTERNODES; ++n) MakeMasternode(n);
        while (!IsFullySynced()) masternodeSync.SwitchToNextStage(nullptr);
        mnpayments.UpdatedBlockTip(chainActive.Tip(), connman);
        ResetMasternodes();
    }

    // The next block, with what the pool holds and then these. No two are the same.
    CBlock MakeBlock(const std::vector<CTransaction>& transactions = {})
    {
        CBlock block = CreateNewBlock(Params(), script)->block;
        CMutableTransaction coinbase(block.vtx[0]);
        coinbase.vin[0].scriptSig << ++blocksMade;
        block.vtx[0] = coinbase;
        block.vtx.insert(block.vtx.end(), transactions.begin(), transactions.end());
        block.hashMerkleRoot = BlockMerkleRoot(block);
        while (!ScanNonces(block, arith_uint256().SetCompact(block.nBits))) continue;
        block.UpdateHash();
        return block;
    }

    void Mine()
    {
        const CBlock block = MakeBlock();
        if (!ProcessNewBlock(Params(), block, true, nullptr)) std::abort();
        coinbases.push_back(block.vtx[0].GetHash());
    }

    // Puts back the clock, the list and what peers have asked.
    void ResetMasternodes()
    {
        SetMockTime(now);
        netfulfilledman.Clear();
        // Clear() keeps some members.
        std::destroy_at(&mnodeman);
        std::construct_at(&mnodeman);
        mnodeman.UpdatedBlockTip(chainActive.Tip());
        for (uint32_t n = 0; n + 1 < MASTERNODES; ++n) mnodeman.Add(masternodes[n].entry);
    }

    // Makes any outpoint the collateral of one of the masternodes, and gives that.
    const Masternode& Resolve(COutPoint& outpoint) const
    {
        const Masternode& masternode = masternodes[outpoint.n % MASTERNODES];
        outpoint = masternode.entry.vin.prevout;
        return masternode;
    }

    const CKey key = MakeKey(1);
    const CScript script = GetScriptForDestination(key.GetPubKey().GetID());
    std::vector<uint256> coinbases;
    std::vector<Masternode> masternodes;
    int64_t now;
    CConnman connman;

private:
    static CKey MakeKey(unsigned char fill)
    {
        const std::vector<unsigned char> secret(CKey::SIZE, fill);
        CKey made;
        made.Set(secret.begin(), secret.end(), true);
        return made;
    }

    // Two share each network address, which cannot be reached.
    void MakeMasternode(uint32_t n)
    {
        constexpr int LOCKED_UNTIL = 7 * 86400;
        const CKey own = MakeKey(2 + n);
        CMasternode entry(LookupNumeric("240.0.0.1", 1 + n / 2), COutPoint(uint256S("01"), n),
                          own.GetPubKey(), own.GetPubKey(), PROTOCOL_VERSION);
        entry.sigTime -= 2 * MN_MIN_PING_SECONDS;
        entry.lastPing = CMasternodePing(entry.vin.prevout);
        entry.lastPing.sigTime -= MN_MIN_PING_SECONDS;
        masternodes.push_back({own, entry});

        LOCK(cs_main);
        auto coins = pcoinsTip->ModifyCoins(entry.vin.prevout.hash);
        coins->nHeight = 1;
        coins->nVersion = CTransaction::CURRENT_VERSION;
        coins->vout.emplace_back(MN_COLLATERAL_AMOUNT, entry.GetPayee(), LOCKED_UNTIL);
    }

    int64_t blocksMade = 0;
};
