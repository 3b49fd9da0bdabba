#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "net/netaddress.h"
#include "serialize/serialize.h"
#include "util/sync.h"
#include "util/time.h"

class CAddress;
class CNode;

// Whether the peer is given what it asks for by this command, which then counts. The same
// connection gets it again only after so many seconds; who connects anew may have lost it.
bool MayGive(CNode& node, const std::string& strCommand, int64_t nSeconds);

// Remembers for a while what this node has asked of a peer. Peers count by their address, whatever
// the port. Kept in netfulfilled.dat while the node is down. Any thread may call, with any lock
// held.
class CNetFulfilledRequestManager
{
public:
    // Counts from now, also when it was there before, and so many seconds longer than usual.
    void AddFulfilledRequest(const CAddress& addr, const std::string& strRequest,
                             int64_t nExtraSeconds = 0);
    bool HasFulfilledRequest(const CAddress& addr, const std::string& strRequest) const;
    void RemoveFulfilledRequest(const CAddress& addr, const std::string& strRequest);

    // Forgets what has expired. Adding does this too, now and then.
    void CheckAndRemove();
    void Clear();
    std::string ToString() const;

    SERIALIZATION_OP
    {
        // The file holds dates.
        const int64_t nOffset = GetTime() - GetSteadyTime();
        LOCK(self.cs_mapFulfilledRequests);
        Requests stored = Shift(self.mapFulfilledRequests, nOffset);
        READ_WRITE(stored);
        if constexpr (action.ForRead()) {
            self.mapFulfilledRequests = Shift(std::move(stored), -nOffset);
        }
    }

private:
    // By address and name, the time in seconds until which each request counts.
    using Requests = std::map<CNetAddr, std::map<std::string, int64_t>>;
    static Requests Shift(Requests requests, int64_t nSeconds);

    mutable CCriticalSection cs_mapFulfilledRequests;
    Requests mapFulfilledRequests;  // by the steady clock
    int64_t nLastSweep = 0;
};

extern CNetFulfilledRequestManager netfulfilledman;
