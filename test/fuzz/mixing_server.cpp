// "uba", "ubq", "ubi" and "ubs" at a masternode; see mixing_node.h. The choosing byte also names
// the sender: one of the three participants, or a stranger. A completed "ubs" begins with the
// sender's true signature. Without one, no message ends a session or leaves anything in the pool.
#include <cstdlib>

#include "connections/role.h"
#include "masternode/local.h"
#include "mempool/txmempool.h"
#include "mixing_node.h"
#include "mixwell/server.h"
#include "primitives/txorder.h"
#include "script/keystore.h"
#include "script/sighash.h"
#include "script/sign.h"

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
        CMutableTransaction joined;
        for (const CUmbrixEntry& entry : entries) entry.AddTo(joined);
        std::ranges::sort(joined.vin, CompareInputBIP69());
        for (const CUmbrixEntry& entry : entries) {
            const auto own = std::ranges::find(joined.vin, CTxIn(entry.vecTxUBIn[0]));
            SignSignature(keys, script, joined, own - joined.vin.begin(), SIGHASH_ALL);
            signatures.push_back(*own);
        }
    }

    std::vector<CUmbrixEntry> entries;
    std::vector<CTxIn> signatures;  // for the session of these entries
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
            receive(step, NetMsgType::UBACCEPT, Payload(SMALLEST_SET, entry.txCollateral));
            server.CheckForCompleteQueue(node.connman);
        } else {
            receive(step % 3, NetMsgType::UBVIN, Payload(entry));
        }
    }
    const PoolState before = server.GetSnapshot().nState;
    if (before != (nSteps > 0) + (nSteps >= 3) + (nSteps == 6)) std::abort();

    bool fSigned = false;
    node.ForEachMessage(data + 1, size - 1, [&](uint8_t choice, CDataStream payload) {
        const size_t sender = choice / 4 % 4;
        if (choice % 4 == 3 && choice & COMPLETED) {
            std::vector<CTxIn> inputs;
            payload >> inputs;
            inputs.insert(inputs.begin(), node.signatures[sender % 3]);
            payload = Payload(inputs);
            fSigned = true;
        }
        receive(sender, commands[choice % 4], std::move(payload));
    });
    if (fSigned) {
        mempool.clear();
        mempool.mapPrioritisation.clear();
        return 0;
    }
    if (server.GetSnapshot().nState < before || mempool.size() != 0 ||
        !mempool.mapPrioritisation.empty()) {
        std::abort();
    }
    return 0;
}
