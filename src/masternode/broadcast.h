// "mnb": how a masternode announces itself, signed with the key that owns its collateral.
//
// A plain value. In the checks, nDos is what a failure costs the peer that sent the broadcast.
#pragma once

#include "masternode/entry.h"

#include <string>

class CKey;

class CMasternodeBroadcast : public CMasternode
{
public:
    // Never sent: the answer to our recovery request, which may replace an entry of the same date.
    bool fRecoveryReply = false;

    CMasternodeBroadcast() = default;
    explicit CMasternodeBroadcast(const CMasternode& mn) : CMasternode(mn) {}
    CMasternodeBroadcast(const CService& addr, const COutPoint& outpoint,
                         const CPubKey& pubKeyCollateralAddress, const CPubKey& pubKeyMasternode,
                         int nProtocolVersion)
        : CMasternode(addr, outpoint, pubKeyCollateralAddress, pubKeyMasternode, nProtocolVersion)
    {
    }

    // From the four texts of a line of masternode.conf, with the collateral key from the wallet.
    // Offline, neither the synchronisation nor the collateral's confirmations are waited for. On
    // false the error is for the user; it is empty while blocks are imported. Both take cs_main.
    static bool Create(const std::string& strService, const std::string& strKeyMasternode,
                       const std::string& strTxHash, const std::string& strOutputIndex,
                       std::string& strErrorRet, CMasternodeBroadcast& mnbRet,
                       bool fOffline = false);
    static bool Create(const COutPoint& outpoint, const CService& service,
                       const CKey& keyCollateralAddress, const CPubKey& pubKeyCollateralAddress,
                       const CKey& keyMasternode, const CPubKey& pubKeyMasternode,
                       std::string& strErrorRet, CMasternodeBroadcast& mnbRet);

    // Of input, collateral key and time alone, so a forged broadcast can have the hash of a true
    // one.
    uint256 GetHash() const { return GetBroadcastHash(); }
    // Covers neither the input nor the ping.
    std::string GetSignedText() const;

    // Dates the broadcast now.
    bool Sign(const CKey& keyCollateralAddress);
    // These two log nothing and need no lock.
    bool IsSigned() const;
    // Whether the ping is this masternode's, signed by it and not dated too far ahead.
    bool HasOwnPing() const;
    bool CheckSignature(int& nDos) const;

    // What needs neither list nor coins. Makes the state EXPIRED when the ping's block is unknown.
    // The caller holds cs_main.
    bool SimpleCheck(int& nDos);
    // Whether this one replaces another of the same masternode. All nodes must keep the same one,
    // in whatever order they come.
    bool IsNewerThan(const CMasternodeBroadcast& other) const;
    // For a listed masternode. Also true when the entry is too young to be replaced. The caller
    // holds cs_main and the list's lock.
    bool Update(CMasternode* pmn, int& nDos, CConnman& connman) const;
    // For a new one: signature and collateral. Fills collateralConfBlockHash. Takes cs_main.
    bool CheckOutpoint(int& nDos);
    // For one that was made here, and its entry or null. Gives the reason for which peers would not
    // take it now, in words for its owner, or nothing. Fills that hash for a new masternode. The
    // caller holds cs_main and the list's lock.
    std::string FindObstacle(CMasternode* pmn);

    void Relay(CConnman& connman) const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vin, self.addr, self.pubKeyCollateralAddress, self.pubKeyMasternode,
                   self.vchSig, self.sigTime, self.nProtocolVersion, self.lastPing);
        if constexpr (action.ForRead()) self.collateralKeyID = self.pubKeyCollateralAddress.GetID();
    }
};
