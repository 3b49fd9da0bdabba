// A loop of producers, and whether a block came in its producer's turn by it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CBlockHeader;
class CKeyID;

// What the block check and the producer need of a masternode in the loop.
struct JposProducer {
    // Text of the key id that must sign the block, and of the network address.
    std::string strKeyID;
    std::string strAddress;
    // Height of the block that holds the collateral; -1 when unknown.
    int nLockedTxHeight = -1;

    CKeyID GetKeyID() const;
    bool operator==(const JposProducer&) const = default;
};

// Seconds since the collateral became part of the chain, at that height; 0 when unknown.
unsigned int getCanbeSelectTime(const JposProducer& producer, int height);

enum JposSelectResult : int {
    g_nSelectGlobalDefaultValue = -999,  // nothing was decided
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

    bool operator==(const JposLoop&) const = default;
};

// Why a produced block came out of turn: the signer does not have the slot, or claims more active
// time than it has. Null when all is well, also after a reset of the selection, when nobody can
// judge.
const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, int height,
                          const JposLoop& loop);
