// Any messages in any order from one peer. Each begins with a byte that chooses the command and two
// bytes of length.
#include <algorithm>
#include <cstdlib>

#include "chain/chain.h"
#include "connections/net.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "node.h"
#include "peers/orphans.h"
#include "peers/peerlogic.h"
#include "peers/peerstate.h"
#include "primitives/block.h"
#include "util/time.h"

namespace
{
struct Node : FuzzNode {
    Node() { RegisterNodeSignals(signals); }

    CConnman connman;
    CNodeSignals signals;
};

CNetMessage Frame(const std::string& command, const uint8_t* data, size_t size)
{
    CNetMessage message(Params().MessageStart(), SER_NETWORK, INIT_PROTO_VERSION);
    message.hdr = CMessageHeader(Params().MessageStart(), command, size);
    const uint256 hash = Hash(data, data + size);
    std::copy_n(hash.begin(), sizeof(message.hdr.checksum), message.hdr.checksum);
    message.vRecv.write(data, size);
    message.nTime = GetTimeMicros();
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
    while (size >= 3 && !peer.fDisconnect) {
        const std::string& command = commands[data[0] % commands.size()];
        const size_t length = std::min<size_t>(data[1] | data[2] << 8, size - 3);
        {
            LOCK(peer.cs_vProcessMsg);
            peer.vProcessMsg.push_back(Frame(command, data + 3, length));
            peer.nProcessQueueSize += peer.vProcessMsg.back().TotalSize();
        }
        data += 3 + length;
        size -= 3 + length;
        while (node.signals.ProcessMessages(&peer, node.connman, fInterrupt)) continue;
        node.signals.SendMessages(&peer, node.connman, fInterrupt);
    }
    bool fUpdate = false;
    node.signals.FinalizeNode(peer.id, fUpdate);
    peer.Release();
    if (!mapBlocksInFlight.empty() || !mapOrphanTransactions.empty()) std::abort();
    return 0;
}
