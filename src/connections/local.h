// The addresses under which others reach this node, and the networks it uses. Any thread may call.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <string>

#include "net/netaddress.h"
#include "net/protocol.h"
#include "util/sync.h"

class CNode;

namespace boost
{
class thread_group;
}

// Written at start-up.
extern std::atomic<bool> fDiscover;   // learn our addresses by ourselves
extern std::atomic<bool> fListen;     // accept connections, and tell others our addresses
extern std::atomic<bool> fRelayTxes;  // ask peers for transactions; false with -blocksonly
extern std::string strSubVersion;     // our user agent

// How sure we are of an address of ours.
enum {
    LOCAL_NONE,
    LOCAL_IF,      // of a network interface
    LOCAL_BIND,    // a socket listens there
    LOCAL_UPNP,    // the router says so
    LOCAL_MANUAL,  // the user says so, or it is our onion service
};

struct LocalServiceInfo {
    int nScore = 0;  // grows with every peer that sees the address
    int nPort = 0;
};

extern CCriticalSection cs_mapLocalHost;
extern std::map<CNetAddr, LocalServiceInfo> mapLocalHost;  // under cs_mapLocalHost

uint16_t GetListenPort();

// False for an address that others cannot reach or that the settings exclude.
bool AddLocal(const CService& addr, int nScore = LOCAL_NONE);
bool AddLocal(const CNetAddr& addr, int nScore = LOCAL_NONE);
bool RemoveLocal(const CService& addr);
// A peer sees us there; false when the address is not ours.
bool SeenLocal(const CService& addr);
// Whatever the port.
bool IsLocal(const CService& addr);
int GetnScore(const CService& addr);
// The best address to tell a peer, or any peer; false when there is none.
bool GetLocal(CService& addr, const CNetAddr* paddrPeer = nullptr);
CAddress GetLocalAddress(const CNode& peer);
// Whether the address under which a peer sees us may be told to others.
bool IsPeerAddrLocalGood(CNode* pnode);
// Queues our address for a peer.
void AdvertiseLocal(CNode* pnode);

// A limited network is neither used nor advertised.
void SetLimited(Network net, bool fLimited = true);
bool IsLimited(Network net);
bool IsLimited(const CNetAddr& addr);
bool IsReachable(Network net);
bool IsReachable(const CNetAddr& addr);

// Adds the addresses of the network interfaces.
void Discover(boost::thread_group& threadGroup);
