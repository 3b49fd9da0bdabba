// A synchronised node with one masternode, sessions of three seats, and coins of one key.
//
// An input of the mixing targets begins with a byte that says how far an honest session has come.
// Messages follow; see payloads.h.
#pragma once

#include <functional>
#include <vector>

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/heights.h"
#include "keys/key.h"
#include "loopback.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "net/netbase.h"
#include "node.h"
#include "payloads.h"
#include "script/standard.h"
#include "wallet/mixing/denominations.h"

inline constexpr CAmount SMALLEST = CMixwell::vecStandardDenominations.back();
inline constexpr int32_t SMALLEST_SET = 8;

struct MixingFuzzNode : FuzzNode {
    MixingFuzzNode()
    {
        g_nRegTestMixwellMaxPoolTx = 3;
        SelectParams("regtest");
        const std::vector<unsigned char> secret(CKey::SIZE, 1);
        key.Set(secret.begin(), secret.end(), true);
        script = GetScriptForDestination(key.GetPubKey().GetID());
        while (!IsFullySynced()) masternodeSync.SwitchToNextStage(nullptr);
        for (const LoopbackListener& listener : listeners) {
            CService addr;
            Lookup(listener.Address().c_str(), addr, 0, false);
            peers.push_back(connman.ConnectNode(CAddress(addr, NODE_NETWORK), nullptr, true));
            peers.back()->nVersion = PROTOCOL_VERSION;
            peers.back()->SetSendVersion(PROTOCOL_VERSION);
            peers.back()->fSuccessfullyConnected = true;
        }
    }

    // It is at the address of the first peer.
    void ListMasternode(const COutPoint& outpoint)
    {
        mnodeman.Clear();
        mnodeman.Add(CMasternode(peers[0]->addr, outpoint, key.GetPubKey(), key.GetPubKey(),
                                 PROTOCOL_VERSION));
    }

    // Puts a coin of the smallest denomination and one for collaterals among the chain's.
    CTransaction MakeCoins(uint32_t number)
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(uint256S("f"), number);
        tx.vout = {CTxOut(SMALLEST, script), CTxOut(MIXING_MAX_COLLATERAL, script)};
        LOCK(cs_main);
        pcoinsTip->ModifyCoins(tx.GetHash())->FromTx(tx, 0);
        return tx;
    }

    void ForEachMessage(const uint8_t* data, size_t size,
                        const std::function<void(uint8_t, CDataStream)>& receive)
    {
        ::ForEachMessage(data, size, receive);
        // The peers do not read their messages, which would pile up.
        for (const CNodeRef& peer : peers) {
            LOCK2(peer->cs_inventory, peer->cs_vSend);
            peer->vInventoryToSend.clear();
            peer->vSendMsg.clear();
            peer->nSendSize = peer->nSendOffset = 0;
        }
    }

    CKey key;
    CScript script;
    LoopbackListener listeners[4];
    CConnman connman;
    std::vector<CNodeRef> peers;
};
