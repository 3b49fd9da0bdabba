// One received message and the functions that handle it. Only for messages/.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "connections/connman.h"
#include "serialize/streams.h"

class CBlock;

struct PeerMessage {
    CNode& from;
    const std::string& command;
    CDataStream& payload;         // has the version in which the peer writes
    const int64_t nTimeReceived;  // in microseconds of the steady clock
    CConnman& connman;
    const std::atomic<bool>& fInterrupt;  // the node is shutting down: return soon
    // The block, in place of the payload, if other threads have read it already.
    const std::shared_ptr<const CBlock> block = nullptr;

    template <typename... Args>
    void Reply(const char* reply, const Args&... args) const
    {
        connman.PushMessageWithVersionAndFlag(&from, 0, 0, reply, args...);
    }
    // Adds to the sender's score. Takes cs_main.
    void Punish(int howmuch) const;
};

// True when the message was handled, also when it is ignored or refused; false when it was wrong,
// which is logged. A payload that ends too early throws. The handlers take the locks they need.
bool ProcessMessage(PeerMessage& message);

// handshake.cpp. What we announce first on a connection, with the given time in seconds.
void PushVersionMessage(CNode* pnode, CConnman& connman, int64_t nTime);
bool HandleVersion(PeerMessage& message);
bool HandleVerack(PeerMessage& message);

// gossip.cpp
bool HandleAddr(PeerMessage& message);
bool HandleGetAddr(PeerMessage& message);
bool HandlePing(PeerMessage& message);
bool HandlePong(PeerMessage& message);
bool HandleAlert(PeerMessage& message);
bool HandleReject(PeerMessage& message);

// blocksync.cpp
bool HandleInv(PeerMessage& message);
bool HandleGetBlocks(PeerMessage& message);
bool HandleGetHeaders(PeerMessage& message);
bool HandleHeaders(PeerMessage& message);
bool HandleBlock(PeerMessage& message);
bool HandleSendHeaders(PeerMessage& message);

// getdata.cpp
bool HandleGetData(PeerMessage& message);
bool HandleNotFound(PeerMessage& message);
// Answers what the peer asked for, as far as it reads the answers, and at most one block.
void ProcessGetData(CNode* pfrom, CConnman& connman, const std::atomic<bool>& fInterrupt);

// txrelay.cpp: "tx", and the messages that carry a transaction for a special purpose.
bool HandleTransaction(PeerMessage& message);

// filters.cpp
bool HandleMempool(PeerMessage& message);
bool HandleFilterLoad(PeerMessage& message);
bool HandleFilterAdd(PeerMessage& message);
bool HandleFilterClear(PeerMessage& message);

// sendmessages.cpp. Says what this node has to tell the peer by itself.
void SendMessages(CNode* pto, CConnman& connman);
