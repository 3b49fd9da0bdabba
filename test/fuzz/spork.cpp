// A "spork" from a peer. With an odd first byte it is signed with the network's key first, so that
// every id, value and time gets past the signature.
#include "governance/spork.h"

#include "connections/connman.h"
#include "consensus/heights.h"
#include "keys/key.h"
#include "keys/pubkey.h"
#include "node.h"
#include "serialize/streams.h"
#include "util/strencodings.h"
#include "util/version.h"

namespace
{
struct Node : FuzzNode {
    Node()
    {
        key.MakeNewKey(true);
        const CPubKey pubkey = key.GetPubKey();
        publicKey = HexStr(pubkey.begin(), pubkey.end());
        g_pszRegTestSporkKey = publicKey.c_str();
        g_vRegTestOfficialMasternodes.resize(9);
        SelectParams("regtest");
    }

    CKey key;
    std::string publicKey;
    CConnman connman;
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    if (size == 0) return 0;
    const bool sign = data[0] & 1;
    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    payload.write(data + 1, size - 1);
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    CSporkMessage spork;
    try {
        if (sign) {
            payload >> spork;
            spork.Sign(node.key);
            payload.clear();
            payload << spork;
        }
        CDataStream(payload) >> spork;
        sporkManager.ProcessSpork(&peer, NetMsgType::SPORK, payload, node.connman);
    } catch (const std::runtime_error&) {
        // The message loop logs it: a payload that is too short, or seats that are no number.
    }
    if (!sign && sporkManager.FindByHash(spork.GetHash())) std::abort();
    sporkManager.Clear();
    peer.Release();
    return 0;
}
