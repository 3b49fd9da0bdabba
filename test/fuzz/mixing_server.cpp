// "uba", "ubq", "ubi" and "ubs" at a masternode; see mixing_node.h. The choosing byte also names
// the sender: one of the three participants, or a stranger. No message ends a session that nobody
// signed, and none leaves anything in the pool.
#include <cstdlib>

#include "masternode/local.h"
#include "mempool/txmempool.h"
#include "mixing_node.h"
#include "mixwell/server.h"
#include "script/keystore.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "util/process.h"

namespace
{
struct Masternode : MixingFuzzNode {
    Masternode()
    {
        fMasterNode = true;
        activeMasternode.privKeyMasternode = key;
        activeMasternode.pubKeyMasternode = key.GetPubKey();
        CBasicKeyStore keys;
        keys.AddKey(key);
        for (uint32_t i = 0; i < 3; ++i) {
            const uint256 txid = MakeCoins(i).GetHash();
            CMutableTransaction collateral;
            collateral.vin.emplace_back(txid, 1);
            collateral.vout.emplace_back(MIXING_MAX_COLLATERAL - MIXING_COLLATERAL, script);
            SignSignature(keys, script, collateral, 0, SIGHASH_ALL);
            entries.push_back({{CTxIn(txid, 0)}, {CTxOut(SMALLEST, script)}, collateral});
        }
    }

    std::vector<CUmbrixEntry> entries;
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Masternode node;
    static const char* const commands[] = {NetMsgType::UBACCEPT, NetMsgType::UBQUEUE,
                                           NetMsgType::UBVIN, NetMsgType::UBSIGNFINALTX};
    if (size == 0) return 0;
    node.ListMasternode(activeMasternode.GetCollateralOutpoint());
    CMixwellServer server;
    const auto receive = [&](size_t sender, const char* command, CDataStream payload) {
        server.ProcessMessage(node.peers[sender].get(), command, payload, node.connman);
    };

    // Three seats, then three entries.
    const int nSteps = data[0] % 7;
    for (int step = 0; step < nSteps; ++step) {
        const CUmbrixEntry& entry = node.entries[step % 3];
        if (step < 3) {
            receive(step, NetMsgType::UBACCEPT, node.Payload(SMALLEST_SET, entry.txCollateral));
            server.CheckForCompleteQueue(node.connman);
        } else {
            receive(step % 3, NetMsgType::UBVIN, node.Payload(entry));
        }
    }
    const PoolState before = server.GetSnapshot().nState;
    if (before != (nSteps > 0) + (nSteps >= 3) + (nSteps == 6)) std::abort();

    node.ForEachMessage(data + 1, size - 1, [&](uint8_t choice, CDataStream payload) {
        receive(choice / 4 % 4, commands[choice % 4], std::move(payload));
    });
    if (server.GetSnapshot().nState < before || mempool.size() != 0 ||
        !mempool.mapPrioritisation.empty()) {
        std::abort();
    }
    return 0;
}
