// Masternodes that produce blocks in turn, and the time slots in which they do.
#pragma once

#include "primitives/transaction.h"

#include <cstdint>
#include <string>
#include <vector>

class CBlockHeader;
class CKeyID;

// What is needed of a masternode in the loop.
struct JposProducer {
    // Text of the key id that must sign the block, and of the network address.
    std::string strKeyID;
    std::string strAddress;
    // Height of the block that holds the collateral; -1 when unknown.
    int nLockedTxHeight = -1;
    COutPoint collateral;

    CKeyID GetKeyID() const;
    bool operator==(const JposProducer&) const = default;
};

// Seconds since the collateral became part of the chain, at that height; 0 when unknown.
unsigned int getCanbeSelectTime(const JposProducer& producer, int height);

enum JposSelectResult : int {
    g_nSelectMasterNodeFail = -1,
    g_nSelectMasterNodeReset = 0,
    g_nSelectMasterNodeSucc = 1,
};

// A copy of a loop. Its slots go round its seats until another loop takes its place.
struct JposLoop {
    std::vector<JposProducer> producers;
    int64_t nStartTimeMS = 0;
    int nPushForwardTime = 0;
    int nResult = g_nSelectMasterNodeReset;

    // The number of the slot that holds a time, from 0; negative before the first.
    int64_t SlotAt(int64_t seconds) const;
    int64_t SlotStartMS(int64_t slot) const;
    // Needs producers. Takes the slot's sign.
    int SeatOf(int64_t slot) const { return slot % std::ssize(producers); }
    // Why a block of that height came out of turn by this loop; see validation/loophooks.h.
    const char* FindFault(const CKeyID& signer, const CBlockHeader& header, int height) const;

    bool operator==(const JposLoop&) const = default;
};
