// "mnv": the proof that a masternode really runs at the address that it announced.
//
// It speaks for that masternode and against no other: a few could sign such results against
// anybody, and who missed some of them would list other masternodes as enabled.
//
// One record serves three stages. A masternode of the top ranks sends it unsigned to that address;
// the node there returns it with the first signature; the asker names both masternodes, adds the
// second signature and tells its peers.
#pragma once

#include "net/netaddress.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"

#include <cstdint>
#include <string>
#include <vector>

class CConnman;

inline constexpr int POSE_VERIFY_MIN_PROTOCOL = 70203;
inline constexpr int POSE_VERIFY_TOP_RANKS = 10;
inline constexpr int POSE_VERIFY_MAX_REQUESTS = 10;
inline constexpr int POSE_VERIFY_MAX_AGE_BLOCKS = 10;

class CMasternodeVerification
{
public:
    CTxIn vinMasternode1;  // the verified one
    CTxIn vinMasternode2;  // the verifier
    CService addr;
    int32_t nonce = 0;
    int32_t nBlockHeight = 0;
    std::vector<unsigned char> vchSigMasternode1;
    std::vector<unsigned char> vchSigMasternode2;

    // Without the signatures.
    uint256 GetHash() const;
    // What the first signature covers: the address as its masternode knows it, and the challenge.
    std::string GetReplyText(const CService& address, const uint256& blockHash) const;
    // What the second one covers.
    std::string GetBroadcastText(const uint256& blockHash) const;
    void Relay(CConnman& connman) const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vinMasternode1, self.vinMasternode2, self.addr, self.nonce,
                   self.nBlockHeight, self.vchSigMasternode1, self.vchSigMasternode2);
    }
};
