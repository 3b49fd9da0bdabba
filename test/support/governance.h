// Governance objects and votes for tests, signed by the masternodes of support/masternodes.h.
#pragma once

#include "governance/manager.h"
#include "keys/address.h"
#include "net/timedata.h"
#include "serialize/streams.h"
#include "support/masternodes.h"
#include "util/strencodings.h"

#include <memory>
#include <string>

// While it lives `governance` answers peers; before and after, it is as new. Declare it before a
// TestNode.
struct ScopedGovernance {
    ScopedGovernance()
    {
        Renew();
        RegisterGovernanceHandlers();
    }
    ~ScopedGovernance() { Renew(); }

    static void Renew()
    {
        std::destroy_at(&governance);
        std::construct_at(&governance);
    }
};

// A different one for each number.
inline std::string TestAddress(unsigned char number)
{
    return CQuenaryAddress(CKeyID(uint160(std::vector<unsigned char>(20, number)))).ToString();
}

// From the members of the attribute object.
inline std::string GovernanceData(const std::string& attributes)
{
    return HexStr("[[\"object\",{" + attributes + "}]]");
}

inline std::string ProposalData(const std::string& name = "plan")
{
    return GovernanceData(R"("type":1,"name":")" + name +
                          R"(","start_epoch":1,"end_epoch":4102444800,"payment_amount":0.5,)"
                          R"("url":"http://kova.test","payment_address":")" +
                          TestAddress(1) + '"');
}

inline std::string TriggerData(int height, const std::string& addresses, const std::string& amounts)
{
    return GovernanceData(R"("type":2,"event_block_height":)" + std::to_string(height) +
                          R"(,"payment_addresses":")" + addresses + R"(","payment_amounts":")" +
                          amounts + '"');
}

inline std::string WatchdogData()
{
    return GovernanceData(R"("type":3)");
}

inline CGovernanceObject SignedObject(const TestMasternode& mn, const std::string& data,
                                      int64_t time = GetAdjustedTime(), int revision = 1)
{
    CGovernanceObject object(uint256(), revision, time, uint256(), data);
    object.SetMasternodeVin(mn.outpoint);
    object.Sign(mn.key, mn.PubKey());
    return object;
}

inline CGovernanceVote SignedVote(const TestMasternode& mn, const uint256& object,
                                  int signal = VOTE_SIGNAL_FUNDING, int outcome = VOTE_OUTCOME_YES,
                                  int64_t time = GetAdjustedTime())
{
    CGovernanceVote vote(mn.outpoint, object, vote_signal_enum_t(signal),
                         vote_outcome_enum_t(outcome));
    vote.SetTime(time);
    vote.Sign(mn.key, mn.PubKey());
    return vote;
}

// The fields of the two messages, for what no honest node would write.
struct WireObject {
    uint256 parent;
    int32_t revision = 0;
    int64_t time = 0;
    uint256 fee;
    std::string data;
    int32_t type = 0;
    CTxIn vin;
    std::vector<unsigned char> signature;

    SERIALIZATION_OP
    {
        READ_WRITE(self.parent, self.revision, self.time, self.fee, self.data, self.type, self.vin,
                   self.signature);
    }
};

struct WireVote {
    CTxIn vin;
    uint256 parent;
    int32_t outcome = 0;
    int32_t signal = 0;
    int64_t time = 0;
    std::vector<unsigned char> signature;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vin, self.parent, self.outcome, self.signal, self.time, self.signature);
    }
};

// The object as a peer reads it from a message.
template <typename To, typename From>
To OverTheWire(const From& from)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << from;
    To to;
    stream >> to;
    return to;
}
