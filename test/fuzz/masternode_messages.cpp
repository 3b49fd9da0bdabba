// Messages about the masternode list from a stranger, to a node that lists one masternode. Each
// begins with a byte that chooses the command and two bytes of length. The stranger has no key, so
// the list must stay as it is.
#include <algorithm>
#include <cstdlib>

#include "chain/chain.h"
#include "connections/net.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "node.h"
#include "peers/peerstate.h"

namespace
{
const COutPoint LISTED(uint256S("01"), 0);

struct Node : FuzzNode {
    Node()
    {
        while (!masternodeSync.IsSynced()) masternodeSync.SwitchToNextAsset(nullptr);
    }

    CConnman connman;
};

CMasternode MakeEntry()
{
    CMasternode entry(CService(), LISTED, CPubKey(), CPubKey(), PROTOCOL_VERSION);
    entry.sigTime -= MN_MIN_PING_SECONDS;
    entry.fTestEntry = true;
    entry.lastPing.vin = entry.vin;
    entry.lastPing.sigTime = entry.sigTime;
    return entry;
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    static const char* const commands[] = {NetMsgType::MNANNOUNCE, NetMsgType::MNPING,
                                           NetMsgType::UBEG, NetMsgType::MNVERIFY};
    const CMasternode before = MakeEntry();
    mnodeman.Clear();
    mnodeman.Add(before);
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.SetSendVersion(PROTOCOL_VERSION);
    AddNodeState(peer);

    while (size >= 3) {
        const size_t length = std::min<size_t>(data[1] | data[2] << 8, size - 3);
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload.write(data + 3, length);
        try {
            mnodeman.ProcessMessage(&peer, commands[data[0] % 4], payload, node.connman);
        } catch (const std::ios_base::failure&) {
        }
        data += 3 + length;
        size -= 3 + length;
    }
    RemoveNodeState(peer.id);

    CMasternode after;
    if (mnodeman.size() != 1 || !mnodeman.Get(LISTED, after) || after.sigTime != before.sigTime ||
        after.lastPing.GetHash() != before.lastPing.GetHash() || after.nPoSeScore != 0 ||
        mnodeman.IsWatchdogActive()) {
        std::abort();
    }
    return 0;
}
