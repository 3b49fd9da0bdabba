// The messages on payment votes and the body of their cache file; the first byte chooses which.
// Without the key of the one listed masternode no vote is counted.
#include <cstdlib>
#include <ios>

#include "chain/chain.h"
#include "connections/net.h"
#include "keys/key.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "node.h"

namespace
{
// The genesis block chooses the voters of this height.
constexpr int HEIGHT = PAYMENT_SCORE_DEPTH;

struct Node : FuzzNode {
    Node()
    {
        CKey key;
        key.MakeNewKey(true);
        mnodeman.Add(CMasternode(CService(), COutPoint(uint256(), 0), key.GetPubKey(),
                                 key.GetPubKey(), PROTOCOL_VERSION));
        while (!masternodeSync.IsSynced()) masternodeSync.SwitchToNextAsset(nullptr);
        CBlockIndex tip;
        tip.nHeight = HEIGHT - 1;
        mnpayments.UpdatedBlockTip(&tip, connman);
    }

    CConnman connman;
};

void ReadCache(CDataStream& body)
{
    CMasternodePayments payments;
    body >> payments;
    CScript payee;
    payments.GetBlockPayee(HEIGHT, payee);
    payments.GetRequiredPaymentsString(HEIGHT);
    payments.IsTransactionValid(CTransaction(), HEIGHT);
    for (const CMasternodePaymentVote& vote : payments.GetVotes(HEIGHT)) {
        if (vote.vchSig.empty()) std::abort();
    }
    payments.CheckAndRemove();
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    if (size == 0) return 0;
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.nVersion = PROTOCOL_VERSION;
    peer.SetSendVersion(PROTOCOL_VERSION);
    CDataStream payload(data + 1, data + size, SER_NETWORK, PROTOCOL_VERSION);
    try {
        switch (data[0] % 4) {
            case 0:
                mnpayments.ProcessMessage(&peer, "mnw", payload, node.connman);
                break;
            case 1:
                mnpayments.ProcessMessage(&peer, "mnget", payload, node.connman);
                break;
            case 2:
                CMasternodeSync().ProcessMessage(&peer, "ssc", payload);
                break;
            case 3:
                ReadCache(payload);
                break;
        }
    } catch (const std::ios_base::failure&) {
    }
    if (mnpayments.HasVotes(HEIGHT)) std::abort();
    return 0;
}
