// The body of governance.dat. Every input that can be read is written and read back without a
// change, and can be used.
#include <algorithm>
#include <ios>

#include "governance_node.h"
#include "serialize/streams.h"
#include "util/version.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static GovernanceFuzzNode node;
    CGovernanceManager manager;
    try {
        CDataStream(data, data + size, SER_DISK, CLIENT_VERSION) >> manager;
    } catch (const std::ios_base::failure&) {
        return 0;
    }
    CDataStream first(SER_DISK, CLIENT_VERSION);
    CDataStream second(SER_DISK, CLIENT_VERSION);
    first << manager;
    CDataStream(first) >> manager;
    second << manager;
    if (!std::ranges::equal(first, second)) std::abort();

    manager.UpdateCachesAndClean();
    manager.InitOnLoad();
    {
        LOCK(manager.cs);
        for (const CGovernanceObject* object : manager.GetAllNewerThan(INT64_MIN)) {
            manager.MasternodeRateCheck(*object);
            manager.GetCurrentVotes(object->GetHash(), COutPoint());
        }
    }
    node.Age(manager);
    return 0;
}
