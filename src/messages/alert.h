// Warnings that the holder of the network's alert key spreads from peer to peer.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "serialize/serialize.h"
#include "util/sync.h"
#include "util/uint256.h"

class CConnman;
class CNode;

// What the holder of the key signs. Times are in seconds of the network's time.
class CUnsignedAlert
{
public:
    int32_t nVersion = 1;
    int64_t nRelayUntil = 0;  // until then it is told also to peers that it does not concern
    int64_t nExpiration = 0;
    int32_t nID = 0;
    int32_t nCancel = 0;          // cancels all alerts up to this id ...
    std::set<int32_t> setCancel;  // ... and these
    int32_t nMinVer = 0;          // the protocol versions that it concerns
    int32_t nMaxVer = 0;
    std::set<std::string> setSubVer;  // the user agents that it concerns; empty: all
    int32_t nPriority = 0;
    std::string strComment;    // for operators, never shown
    std::string strStatusBar;  // for the user
    std::string strExtra;

    void SetNull() { *this = CUnsignedAlert(); }
    std::string ToString() const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.nVersion, self.nRelayUntil, self.nExpiration, self.nID, self.nCancel,
                   self.setCancel, self.nMinVer, self.nMaxVer, self.setSubVer, self.nPriority,
                   LimitedString<65536>(self.strComment), LimitedString<256>(self.strStatusBar),
                   LimitedString<256>(self.strExtra));
    }
};

// Only the signed bytes and the signature travel; the fields are read from them.
class CAlert : public CUnsignedAlert
{
public:
    std::vector<unsigned char> vchMsg;
    std::vector<unsigned char> vchSig;

    void SetNull() { *this = CAlert(); }
    bool IsNull() const { return nExpiration == 0; }
    uint256 GetHash() const;

    bool IsInEffect() const;
    bool Cancels(const CAlert& alert) const;
    bool AppliesTo(int nVersion, const std::string& strSubVer) const;
    bool AppliesToMe() const;

    // Signs the fields with the key of -alertkey. Failures are printed.
    bool Sign();
    // On true the fields are those that were signed. Throws when these cannot be read.
    bool CheckSignature(const std::vector<unsigned char>& alertKey);
    // Keeps a valid alert, drops those that it cancels, and tells the user when it concerns him.
    // False for one that an honest peer would not send.
    bool ProcessAlert(const std::vector<unsigned char>& alertKey);
    // Sends it when the peer has to know; once at most. True when it was sent.
    bool RelayTo(CNode* pnode, CConnman& connman) const;

    // A null alert when there is none. Any thread may ask.
    static CAlert getAlertByHash(const uint256& hash);

    SERIALIZATION_OP { READ_WRITE(self.vchMsg, self.vchSig); }

private:
    // False when a kept alert cancels this one. Gives the alerts that went.
    bool Keep(std::vector<uint256>& vDeleted) const;
};

// Written from the options at start-up, before the threads that read it exist.
inline bool fAlerts = true;

// The alerts that are kept, by their hash.
extern CCriticalSection cs_mapAlerts;
extern std::map<uint256, CAlert> mapAlerts;

// The one text that this program can send. It concerns every version that exists.
CAlert MakeUpgradeAlert();

// Lets the holder of the alert key warn the network from a running node: a thread that builds,
// signs and prints an alert with -printalert, and sends it with -sendalert.
void ThreadSendAlert(CConnman& connman);
