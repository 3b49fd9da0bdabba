#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "net/netaddress.h"
#include "serialize/serialize.h"
#include "util/sync.h"

class CAddress;

// Remembers for a while which long lists were already asked of a peer, or given to it. Peers count
// by their address, whatever the port. Kept in netfulfilled.dat while the node is down. Any thread
// may call, with any lock held.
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
        LOCK(self.cs_mapFulfilledRequests);
        READ_WRITE(self.mapFulfilledRequests);
    }

private:
    mutable CCriticalSection cs_mapFulfilledRequests;
    // By address and name, the time in seconds until which each request counts.
    std::map<CNetAddr, std::map<std::string, int64_t>> mapFulfilledRequests;
    int64_t nLastSweep = 0;
};

extern CNetFulfilledRequestManager netfulfilledman;
