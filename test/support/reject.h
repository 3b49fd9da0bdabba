// Why a node refused what a test's peer had sent.
#pragma once

#include "support/testpeer.h"
#include "util/uint256.h"

#include <string>

struct Reject {
    std::string command;
    uint8_t code = 0;
    std::string reason;
    uint256 hash;  // of the block or transaction; null for other messages
};

// Waits for the next "reject", which must hold nothing else.
inline Reject ReceiveReject(TestPeer& peer)
{
    CDataStream payload = peer.Receive("reject");
    Reject reject;
    payload >> reject.command >> reject.code >> reject.reason;
    if (!payload.empty()) payload >> reject.hash;
    EXPECT_TRUE(payload.empty());
    return reject;
}
