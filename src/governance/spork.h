#pragma once

#include "consensus/sporkhooks.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

class CConnman;
class CDataStream;
class CKey;
class CNode;

// One signed value of a switch.
class CSporkMessage
{
public:
    int32_t nSporkID = 0;
    int64_t nValue = 0;
    int64_t nTimeSigned = 0;
    std::vector<unsigned char> vchSig;

    SERIALIZATION_OP { READ_WRITE(self.nSporkID, self.nValue, self.nTimeSigned, self.vchSig); }

    // Leaves the signature out.
    uint256 GetHash() const;
    // A failure of these two is logged.
    bool Sign(const CKey& key);
    bool CheckSignature() const;
    // The signed text joins the three numbers without a separator, so a signature also fits other
    // splits of its digits. True for the one split with an id and a time of plausible length.
    bool IsPlausible(int64_t now) const;
    // Of two messages for one switch the later one holds, on every node; of one second that with
    // the higher value.
    bool Replaces(const CSporkMessage& other) const
    {
        return std::pair(nTimeSigned, nValue) > std::pair(other.nTimeSigned, other.nValue);
    }

private:
    std::string GetSignedText() const;
};

// Holds the newest value of each switch, also on the disk. Its lock is a leaf.
class CSporkManager
{
public:
    // On when the value, a time, lies in the past. Unknown ids are off.
    bool IsSporkActive(int id) const;
    // The value received last, else the default; -1 for an unknown id.
    int64_t GetSporkValue(int id) const;
    // When that was signed; 0 for the default.
    int64_t GetSporkTime(int id) const;
    // -1 and "Unknown" for what is not in the table.
    int GetSporkIDByName(const std::string& name) const;
    std::string GetSporkNameByID(int id) const;
    // Makes this node a signer; false when the key does not fit the network's spork key.
    bool SetPrivKey(const std::string& secret);
    // Signs a new value and sends it to the network; false without a key to sign with. The caller
    // holds no lock.
    bool UpdateSpork(int id, int64_t value, CConnman& connman);
    // Does what a new value asks for at once: SPORK_12_RECONSIDER_BLOCKS gives that many of the
    // last blocks another chance. The caller holds no lock.
    void ExecuteSpork(int id, int value);
    // The value of SPORK_6_JPOS_ENABLED is a height and, in its last digit, a number of seats for
    // official masternodes. False with the reason when there are not so many. Throws
    // std::runtime_error when it is no such value.
    bool CheckSPORK_6_JPOSValue(int id, int64_t value, std::string& error) const;

    // Handles "spork" and "getsporks".
    void ProcessSpork(CNode* from, const std::string& command, CDataStream& payload,
                      CConnman& connman);
    // Of each switch only the newest message is kept.
    std::optional<CSporkMessage> FindByHash(const uint256& hash) const;
    // Takes a message without a look at its signature; false when it is not the newer one.
    bool Store(const CSporkMessage& spork);
    // Takes over what the file holds, checked as if a peer had sent it. No value acts by itself.
    void Load();
    // Back to the defaults, and no signer.
    void Clear();

private:
    std::optional<CSporkMessage> FindById(int id) const;
    void ReceiveSpork(CNode& from, const CSporkMessage& spork, CConnman& connman);
    void Save() const;
    // Stores, announces and lets block production follow; false when it is not the newer one.
    bool Adopt(const CSporkMessage& spork, CConnman& connman);

    mutable std::mutex fileMutex;  // taken before the other, so that the newest is written last
    mutable std::mutex mutex;      // the rest
    std::map<int32_t, CSporkMessage> mapSporksById;
    std::map<uint256, CSporkMessage> mapSporks;
    std::shared_ptr<const CKey> signerKey;

    std::atomic<int64_t> nTimeLastReconsider{0};
};

// Lets the peers' messages and requests reach sporkManager.
void RegisterSporkMessages();

extern CSporkManager sporkManager;
