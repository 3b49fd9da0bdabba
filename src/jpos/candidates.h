// The masternodes among which a loop is chosen: those of the list that blocks have paid.
#pragma once

#include "keys/pubkey.h"
#include "net/netaddress.h"
#include "primitives/transaction.h"
#include "storage/indexrecords.h"
#include "util/log.h"

#include <cstddef>
#include <cstdint>
#include <vector>

class CBlockIndex;

// What a selection needs of a list entry and of its payments.
struct JposCandidate {
    COutPoint outpoint;
    CPubKey pubKeyCollateralAddress;
    CPubKey pubKeyMasternode;
    CService addr;
    int nLockedTxHeight = -1;
    CMasternodePayee_IndexValue paid;
    // It is on the network's list of official masternodes.
    bool fOfficial = false;
    // Its payment and its collateral have the ages that a general pass demands.
    bool fGeneral = false;

    // For the log.
    int nState = 0;
    int64_t nPingTime = 0;
    int64_t sigTime = 0;
};

struct JposCandidates {
    // Each has a usable collateral and a collateral key of its own.
    std::vector<JposCandidate> entries;
    // The sizes of the masternode list and of the record of payees.
    size_t nListed = 0;
    size_t nPayees = 0;
};

// The candidates for every kind of pass after a block. The caller holds cs_main.
JposCandidates GetFullMasternodeData(const CBlockIndex& last);

// So many entries of a list are always logged, the others only under "jposinfo".
inline constexpr size_t g_nLogMaxCnt = 9;

// What the log line of such an entry has after its prefix; null when it is not logged.
inline const char* GetLogMark(size_t position)
{
    return position < g_nLogMaxCnt ? "" : LogAcceptCategory("jposinfo") ? "extra " : nullptr;
}
