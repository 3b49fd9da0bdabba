#pragma once

#include "chain/chain.h"
#include "messages/peerstate.h"
#include "net/netbase.h"
#include "support/masternodes.h"
#include "util/time.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

inline void PassTime(int64_t seconds)
{
    SetMockTime(GetTime() + seconds);
}

inline CService Address(const std::string& text)
{
    CService address;
    EXPECT_TRUE(Lookup(text.c_str(), address, 9999, false));
    return address;
}

// A peer at any address, without a connection: its messages go straight to the list.
class StubPeer
{
public:
    StubPeer(CConnman& connman, const CService& address = Address("12.0.0.1"))
        : node(++lastId, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(address, NODE_NETWORK), "",
               true),
          connman(connman)
    {
        // Without a socket nothing counts as sent.
        EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends), 0);
        node.hSocket = ends[0];
        node.SetSendVersion(PROTOCOL_VERSION);
        LOCK(cs_main);
        AddNodeState(node);
    }
    ~StubPeer()
    {
        close(ends[1]);
        LOCK(cs_main);
        RemoveNodeState(node.id);
    }

    // Gives the points that the message cost.
    template <typename Message>
    int Send(const std::string& command, const Message& message)
    {
        const int before = Score();
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload << message;
        mnodeman.ProcessMessage(&node, command, payload, connman);
        return Score() - before;
    }
    // Whether it was sent such a message since the last time this was asked.
    bool Got(const std::string& command)
    {
        return std::exchange(node.mapSendBytesPerMsgCmd[command], 0) != 0;
    }
    // How many items it was offered since then.
    size_t TakeInventory() { return std::exchange(node.vInventoryToSend, {}).size(); }

    CNode node;

private:
    int Score() const
    {
        LOCK(cs_main);
        return GetNodeState(node.id).nMisbehavior;
    }

    static inline NodeId lastId = 1000;
    CConnman& connman;
    int ends[2];
};

class ListTest : public ChainTest
{
protected:
    // The state after a forced check.
    static std::string Checked(const TestMasternode& mn)
    {
        mn.Edit([](CMasternode& entry) { entry.Check(true); });
        return mn.Entry().GetStatus();
    }
    static bool Seen(const CMasternodeBroadcast& mnb)
    {
        return mnodeman.HaveItem(CInv(MSG_MASTERNODE_ANNOUNCE, mnb.GetHash()));
    }
    static bool Seen(const CMasternodePing& ping)
    {
        return mnodeman.HaveItem(CInv(MSG_MASTERNODE_PING, ping.GetHash()));
    }
    // Everything that the cache file would hold.
    static std::string Stored()
    {
        CDataStream stream(SER_DISK, 0);
        stream << mnodeman;
        return {stream.begin(), stream.end()};
    }

    TestMasternodes masternodes{chain};
    StubPeer peer{masternodes.connman};
};
