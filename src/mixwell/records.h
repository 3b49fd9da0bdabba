// What the masternode and the participants of a mixing session send each other.
#pragma once

#include "net/netaddress.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"

#include <cstdint>
#include <string>
#include <vector>

class CConnman;
class CPubKey;

inline constexpr int MIXING_MIN_PEER_VERSION = 70210;
// Seconds: how long an announcement holds, and how long a session may stand still.
inline constexpr int MIXING_QUEUE_TIMEOUT = 30;
inline constexpr int MIXING_SIGNING_TIMEOUT = 15;
// The most inputs of one entry, and the most outputs.
inline constexpr size_t MIXING_ENTRY_MAX_SIZE = 9;

// An input as it takes part in a session.
class CTxUBIn : public CTxIn
{
public:
    bool fSigned = false;  // memory only

    CTxUBIn() = default;
    explicit CTxUBIn(const CTxIn& txin) : CTxIn(txin) {}

    // Whether the other is this input, signed or not.
    bool Matches(const CTxIn& txin) const
    {
        return prevout == txin.prevout && nSequence == txin.nSequence;
    }
};

// What one participant puts into a session: the body of "ubi".
class CUmbrixEntry
{
public:
    std::vector<CTxUBIn> vecTxUBIn;
    std::vector<CTxOut> vecTxUBOut;
    CTransaction txCollateral;
    CService addr;  // memory only: the peer that sent it

    CUmbrixEntry() = default;
    CUmbrixEntry(const std::vector<CTxIn>& inputs, const std::vector<CTxOut>& outputs,
                 const CTransaction& txCollateral);

    // False when it has no such input, or that input is signed already.
    bool AddScriptSig(const CTxIn& txin);
    bool IsSigned() const;
    // Appends the inputs and the outputs.
    void AddTo(CMutableTransaction& tx) const;

    SERIALIZATION_OP { READ_WRITE(self.vecTxUBIn, self.txCollateral, self.vecTxUBOut); }
};

// A masternode's announcement of a session: the body of "ubq".
class CUmbrixQueue
{
public:
    int32_t nDenom = 0;
    CTxIn masternodeVin;
    int64_t nTime = 0;    // adjusted time; any value
    bool fReady = false;  // the session is full and takes entries
    std::vector<unsigned char> vchSig;
    bool fTried = false;  // memory only: the client has looked at it

    CUmbrixQueue() = default;
    CUmbrixQueue(int nDenom, const COutPoint& masternode, int64_t nTime, bool fReady)
        : nDenom(nDenom), masternodeVin(masternode), nTime(nTime), fReady(fReady)
    {
    }

    std::string GetSignedText() const;
    // As this node's masternode.
    bool Sign();
    bool CheckSignature(const CPubKey& pubKeyMasternode) const;
    void Relay(CConnman& connman) const;

    bool IsTimedOut() const;
    // Such a one would never time out. Any peer can make one, since the signed text does not tell
    // where the denomination ends and the time begins.
    bool IsDatedAhead() const;
    std::string ToString() const;

    friend bool operator==(const CUmbrixQueue& a, const CUmbrixQueue& b)
    {
        return a.nDenom == b.nDenom && a.masternodeVin.prevout == b.masternodeVin.prevout &&
               a.nTime == b.nTime && a.fReady == b.fReady;
    }

    SERIALIZATION_OP
    {
        READ_WRITE(self.nDenom, self.masternodeVin, self.nTime, self.fReady, self.vchSig);
    }
};

// The body of "ubsu". The numbers are as a peer sent them.
struct MixingStatusUpdate {
    int32_t nSessionID = 0;
    int32_t nState = 0;  // a PoolState
    int32_t nEntriesCount = 0;
    int32_t nStatusUpdate = 0;  // a PoolStatusUpdate
    int32_t nMessageID = 0;     // a PoolMessage

    SERIALIZATION_OP
    {
        READ_WRITE(self.nSessionID, self.nState, self.nEntriesCount, self.nStatusUpdate,
                   self.nMessageID);
    }
};
