// Any messages in any order from one peer, to a node with all its services; see payloads.h.
//
// The inputs of a completed transaction are signed, and the first byte of their hash numbers what
// they spend: one of ten coinbases, or an earlier transaction of the input. A completed block is
// given by such transactions alone. So are completed headers: they announce two rival blocks, which
// then come together, so that another thread reads the second one ahead.
#include <algorithm>
#include <cstdlib>

#include "consensus/validation_state.h"
#include "crypto/hash.h"
#include "mempool/txmempool.h"
#include "messages/orphans.h"
#include "messages/payloads.h"
#include "messages/peerlogic.h"
#include "messages/peerstate.h"
#include "messages/txrelay.h"
#include "node/masternode.h"
#include "payloads.h"
#include "quicklock/quicklock.h"
#include "script/keystore.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "support/scriptcheckers.h"
#include "synced_node.h"
#include "validation/activate.h"

namespace
{
constexpr size_t RIPE_COINBASES = 10;

struct Node : SyncedFuzzNode {
    Node()
    {
        RegisterNodeSignals(signals);
        RegisterServiceHandlers();
        keys.AddKey(key);
        coinbases.resize(RIPE_COINBASES);
        spendable = coinbases;
    }

    CDataStream Complete(const std::string& command, CDataStream payload)
    {
        if (command == NetMsgType::TX || command == NetMsgType::TXLOCKREQUEST) {
            return Payload(ReadTransaction(payload));
        }
        return command == NetMsgType::BLOCK ? Payload(MakeBlock(ReadTransactions(payload)))
                                            : payload;
    }

    std::vector<CTransaction> ReadTransactions(CDataStream& payload)
    {
        std::vector<CTransaction> transactions;
        while (!payload.empty()) transactions.push_back(ReadTransaction(payload));
        return transactions;
    }

    // Takes back the blocks and transactions of one input.
    void Reset()
    {
        CValidationState state;
        while (CBlockIndex* first = chainActive[HEIGHT + 1]) {
            if (!InvalidateBlock(state, Params().GetConsensus(), first)) std::abort();
            if (!ActivateBestChain(state, Params())) std::abort();  // there may be a rival
        }
        if (spendable.size() > RIPE_COINBASES) ForgetRejects();
        spendable = coinbases;
        mempool.clear();
        quicklock.Clear();
        ResetMasternodes();
    }

    CNodeSignals signals;

private:
    CTransaction ReadTransaction(CDataStream& payload)
    {
        CMutableTransaction tx;
        payload >> tx;
        for (CTxIn& in : tx.vin) {
            const size_t number = *in.prevout.hash.begin();
            if (number < spendable.size()) in.prevout.hash = spendable[number];
        }
        for (size_t n = 0; n < tx.vin.size(); ++n) {
            if (tx.vin[n].scriptSig.empty()) SignSignature(keys, script, tx, n, SIGHASH_ALL);
        }
        spendable.push_back(tx.GetHash());
        return tx;
    }

    CBasicKeyStore keys;
    std::vector<uint256> spendable;
    const ScriptCheckers checkers{2};
};

CNetMessage Frame(const std::string& command, const CDataStream& payload)
{
    CNetMessage message(Params().MessageStart(), SER_NETWORK, INIT_PROTO_VERSION);
    message.hdr = CMessageHeader(Params().MessageStart(), command, payload.size());
    const uint256 hash = Hash(payload.begin(), payload.end());
    std::copy_n(hash.begin(), sizeof(message.hdr.checksum), message.hdr.checksum);
    message.vRecv.write(payload.data(), payload.size());
    message.nTime = GetSteadyMicros();
    return message;
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    static NodeId id = 0;
    std::atomic<bool> fInterrupt{false};
    CNode peer(++id, ServiceFlags(NODE_NETWORK | NODE_BLOOM), 0, INVALID_SOCKET, CAddress(), "",
               true);
    node.signals.InitializeNode(&peer, node.connman);
    const std::vector<std::string>& commands = getAllNetMessageTypes();
    const auto receive = [&](const std::string& command, const CDataStream& payload) {
        LOCK(peer.cs_vProcessMsg);
        peer.vProcessMsg.push_back(Frame(command, payload));
        peer.nProcessQueueSize += peer.vProcessMsg.back().TotalSize();
    };
    const auto handle = [&] {
        while (node.signals.ProcessMessages(&peer, node.connman, fInterrupt)) continue;
        node.signals.SendMessages(&peer, node.connman, fInterrupt);
    };
    ForEachMessage(data, size, [&](uint8_t choice, CDataStream payload) {
        if (peer.fDisconnect) return;
        const std::string& command = commands[(choice & ~COMPLETED) % commands.size()];
        if ((choice & COMPLETED) && command == NetMsgType::HEADERS) {
            const std::vector<CTransaction> transactions = node.ReadTransactions(payload);
            const CBlock rivals[] = {node.MakeBlock(transactions), node.MakeBlock(transactions)};
            for (const CBlock& block : rivals) {
                receive(command, Payload(std::vector<HeaderEntry>{{block}}));
            }
            handle();
            for (const CBlock& block : rivals) receive(NetMsgType::BLOCK, Payload(block));
        } else {
            if (choice & COMPLETED) payload = node.Complete(command, std::move(payload));
            receive(command, payload);
        }
        handle();
    });
    bool fUpdate = false;
    node.signals.FinalizeNode(peer.id, fUpdate);
    peer.Release();
    if (!mapBlocksInFlight.empty() || !mapOrphanTransactions.empty()) std::abort();
    node.Reset();
    return 0;
}
