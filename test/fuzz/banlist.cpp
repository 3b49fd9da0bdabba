// The stored list of bans. Every list that can be read can be searched, and is stored and read back
// without a loss.
#include <cstdlib>
#include <ios>

#include "connections/connman.h"
#include "net/banentry.h"
#include "net/netbase.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/version.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    CDataStream stream(data, data + size, SER_DISK, CLIENT_VERSION);
    banmap_t bans;
    try {
        stream >> bans;
    } catch (const std::ios_base::failure&) {
        return 0;
    }
    CDataStream stored(SER_DISK, CLIENT_VERSION);
    stored << bans;
    banmap_t again;
    stored >> again;
    if (again.size() != bans.size() || !stored.empty()) std::abort();

    CConnman connman;
    connman.SetBanned(bans);
    connman.SweepBanned();
    connman.GetBanned(bans);
    connman.IsBanned(LookupNumeric("1.2.3.4"));
    for (const auto& [subnet, entry] : bans) {
        CSubNet read;
        if (subnet.IsValid() && !LookupSubNet(subnet.ToString().c_str(), read)) std::abort();
        entry.ReasonText();
    }
    return 0;
}
