// The masternode that this node runs, when it is started with -masternode.
#pragma once

#include "keys/key.h"
#include "keys/pubkey.h"
#include "net/netaddress.h"
#include "primitives/transaction.h"
#include "util/sync.h"

#include <cstdint>
#include <mutex>
#include <set>
#include <string>

class CConnman;
class CNode;
struct masternode_info_t;

// Finds its own entry in the list, or announces a free collateral of its own wallet, and then
// pings.
class CActiveMasternode
{
public:
    enum State : int {
        INITIAL = 0,
        SYNC_IN_PROCESS = 1,
        INPUT_TOO_NEW = 2,
        NOT_CAPABLE = 3,
        STARTED = 4,
    };

    struct Snapshot {
        State nLocalState = INITIAL;
        COutPoint collateralOutpoint;  // null until one is found
        CService serviceAddress;
        std::string strNotCapableText;
    };

    // Set by start-up before any thread reads them, and invalid on a node that is no masternode.
    CPubKey pubKeyMasternode;
    CKey privKeyMasternode;

    // These take a leaf lock at most: any thread may call, with any lock held.
    Snapshot GetSnapshot() const;
    COutPoint GetCollateralOutpoint() const { return GetSnapshot().collateralOutpoint; }
    // This node is a masternode, and that is its key.
    bool IsOwnKey(const CPubKey& key) const;
    std::string GetStateString() const;
    // The sentinel beside this node has reported; the next pings say so.
    bool UpdateSentinelPing(int version);
    // That peer asked for the entry of this masternode, and gets it: it has not taken the last
    // ping.
    void NoteDoubt(const CNode& peer);

    // For the user. Takes cs_main, then the list's lock.
    std::string GetStatus() const;

    // One pass towards STARTED, and a ping when one is due. It may connect and takes cs_main, the
    // wallet's lock and the list's, so the caller holds NO lock. Passes run one after the other;
    // one that a pass causes itself does nothing.
    void ManageState(CConnman& connman);
    // The same from the beginning, unless the masternode is started.
    void Restart(CConnman& connman);
    // Forgets everything but the keys.
    void Clear();

private:
    enum class Type {
        UNKNOWN,  // until it can be reached
        REMOTE,
        LOCAL,  // the collateral is in our own wallet
    };

    void RunPass(CConnman& connman);
    void ManageStateInitial(CConnman& connman);
    // Finds this node's address and connects to it. Gives what is in the way, or nothing.
    std::string CheckReachable(CConnman& connman);
    void ManageStateRemote();
    void ManageStateLocal(CConnman& connman);
    void SendMasternodePing(CConnman& connman);

    void SetState(State state);
    void SetCollateral(const COutPoint& collateral);
    void SetStarted(const masternode_info_t& own);
    void Fail(const char* step, const std::string& reason, State state = NOT_CAPABLE);

    // --- status.cpp ---

    std::string DescribeProgress() const;
    std::string DescribeState() const;
    std::string DescribeStart() const;
    bool ArePingsRefused() const;
    // Whether another machine has signed the entry's last ping. That of an announcement comes from
    // the wallet with the collateral.
    bool HasDouble(const masternode_info_t& own) const;

    CCriticalSection csPass;  // held for a whole pass; guards the next four
    bool fInPass = false;
    Type nType = Type::UNKNOWN;
    bool fPingEnabled = false;
    int64_t nAnnouncedTime = 0;

    mutable std::mutex csShared;  // the rest
    Snapshot shared;
    int64_t nOwnPingTime = 0;  // or of the start, when there was none since
    int64_t nLastSentinelPingTime = 0;
    uint32_t nReportedSentinelVersion = 0;
    // The peers that did not take the last ping, and those that did not take the one before. A peer
    // that is in both had the entry and refuses the pings; one that is only in the first may have
    // started just now. Only peers that this node chose count: an attacker can open any number of
    // inbound ones.
    struct Doubts {
        std::set<int32_t> now;
        std::set<int32_t> before;
        size_t nPeersPinged = 0;
    } doubts;
};

extern CActiveMasternode activeMasternode;
