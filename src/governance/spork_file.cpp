// The newest value of each spork on the disk: when all nodes were down at once, no peer knows them.
#include "governance/spork.h"
#include "net/timedata.h"
#include "storage/flatdb.h"
#include "util/log.h"
#include "util/sync.h"

namespace
{
struct SporkRecords {
    std::vector<CSporkMessage> sporks;

    void Clear() { sporks.clear(); }
    std::string ToString() const { return tinyformat::format("Sporks: %d", sporks.size()); }
    SERIALIZATION_OP { READ_WRITE(self.sporks); }
};

CFlatDB<SporkRecords> File()
{
    return {"sporks.dat", "magicSporkCache"};
}
}  // namespace

void CSporkManager::Load()
{
    SporkRecords records;
    File().Load(records);
    for (const CSporkMessage& spork : records.sporks) {
        std::string error;
        if (spork.IsPlausible(GetAdjustedTime()) && spork.CheckSignature() &&
            CheckSPORK_6_JPOSValue(spork.nSporkID, spork.nValue, error)) {
            Store(spork);
        } else {
            LogPrintMessage("CSporkManager::Load -- dropped spork %d %s\n", spork.nSporkID, error);
        }
    }
}

void CSporkManager::Save() const
{
    LOCK(fileMutex);
    SporkRecords records;
    {
        LOCK(mutex);
        for (const auto& [id, spork] : mapSporksById) records.sporks.push_back(spork);
    }
    File().Write(records);  // also over a damaged one
}
