// What the services of the peer protocol remember in files while the node is down.
#include "node/steps.h"
#include "peers/netfulfilled.h"
#include "storage/flatdb.h"
#include "util/paths.h"
#include "util/translation.h"
#include "util/ui_interface.h"

#include <utility>

namespace
{
// Only then may the files be replaced: a start that ended before has nothing to put into them.
bool fLoaded = false;

template <typename T>
struct Cache {
    const char* file;
    CFlatDB<T> store;
    T& contents;

    Cache(const char* file, const char* magic, T& contents)
        : file(file), store(file, magic, &T::CheckAndRemove), contents(contents)
    {
    }

    bool Load(const std::string& progress, const std::string& failure)
    {
        uiInterface.InitMessage(progress);
        return store.Load(contents) || InitError(failure + "\n" + (GetDataDir() / file).string());
    }
};

Cache<CNetFulfilledRequestManager> FulfilledRequests()
{
    return {"netfulfilled.dat", "magicFulfilledCache", netfulfilledman};
}
}  // namespace

bool LoadCaches(StartUp&)
{
    fLoaded = FulfilledRequests().Load(_("Loading fulfilled requests cache..."),
                                       _("Failed to load fulfilled requests cache from"));
    return fLoaded;
}

void WriteCaches()
{
    if (!std::exchange(fLoaded, false)) return;
    FulfilledRequests().store.Dump(netfulfilledman);
}
