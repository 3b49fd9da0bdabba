// Lock requests and votes from a stranger, to a node that lists one masternode and knows one coin.
// Each begins with a byte that chooses between them and two bytes of length. The stranger has no
// key, so no vote may be stored, and whatever else he leaves behind is gone after a minute.
#include <algorithm>
#include <cstdlib>

#include "chain/chain.h"
#include "connections/net.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "node.h"
#include "quicklock/quicklock.h"
#include "storage/coins.h"

namespace
{
const COutPoint MASTERNODE(uint256S("01"), 0);
const COutPoint COIN_OUTPOINT(uint256S("02"), 0);

struct Node : FuzzNode {
    Node()
    {
        while (!masternodeSync.IsSynced()) masternodeSync.SwitchToNextAsset(nullptr);
        mnodeman.Add(CMasternode(CService(), MASTERNODE, CPubKey(), CPubKey(), PROTOCOL_VERSION));
        auto coins = pcoinsTip->ModifyCoins(COIN_OUTPOINT.hash);
        coins->nHeight = -10;  // old enough, on a chain without blocks
        coins->vout.emplace_back(COIN, CScript());
    }

    CConnman connman;
};

void OfferRequest(CDataStream& payload, CConnman& connman)
{
    CTransaction tx;
    payload >> tx;
    const CTxLockRequest request(tx);
    LOCK(cs_main);
    if (!quicklock.ProcessTxLockRequest(request, connman)) return;
    if (quicklock.HasRejectedRival(request)) return quicklock.ForgetLockRequest(request.GetHash());
    quicklock.RejectLockRequest(request);
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.nVersion = PROTOCOL_VERSION;
    peer.SetSendVersion(PROTOCOL_VERSION);

    while (size >= 3) {
        const size_t length = std::min<size_t>(data[1] | data[2] << 8, size - 3);
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload.write(data + 3, length);
        try {
            if (data[0] % 2 == 0) {
                quicklock.ProcessMessage(&peer, NetMsgType::TXLOCKVOTE, payload, node.connman);
            } else {
                OfferRequest(payload, node.connman);
            }
        } catch (const std::ios_base::failure&) {
        }
        data += 3 + length;
        size -= 3 + length;
    }
    if (!quicklock.ToString().ends_with("Votes 0")) std::abort();
    SetMockTime(GetTime() + QUICKLOCK_FAILED_SECONDS + 1);
    quicklock.CheckAndRemove();
    if (quicklock.ToString() != "Lock Candidates: 0, Votes 0") std::abort();
    return 0;
}
