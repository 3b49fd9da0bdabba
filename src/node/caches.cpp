// What the services of the peer protocol remember in files while the node is down.
#include "chain/synchooks.h"
#include "governance/manager.h"
#include "masternode/list.h"
#include "masternode/votes.h"
#include "messages/netfulfilled.h"
#include "node/maintenance.h"
#include "node/steps.h"
#include "storage/flatdb.h"
#include "util/paths.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"

#include <mutex>
#include <utility>

namespace
{
// Guards the files and the next two. Taken before the locks of what the files hold.
std::mutex csFiles;
// Until the files are read they must not be replaced: a start that ends early has no data for them.
bool fLoaded = false;
int64_t nTimeListStored = 0;

template <typename T>
struct Cache {
    const char* file;
    CFlatDB<T> store;
    T& contents;

    Cache(const char* file, const char* magic, T& contents,
          std::function<void(T&)> cleanUp = nullptr)
        : file(file), store(file, magic, std::move(cleanUp)), contents(contents)
    {
    }

    bool Load(const std::string& progress, const std::string& failure)
    {
        uiInterface.InitMessage(progress);
        return store.Load(contents) || InitError(failure + "\n" + (GetDataDir() / file).string());
    }

    void Write() { store.Dump(contents); }
};

// List and votes are tidied by the maintenance thread, once the node knows where the chain stands.
Cache<CMasternodeMan> Masternodes()
{
    return {"mncache.dat", "magicMasternodeCache", mnodeman};
}

Cache<CMasternodePayments> Payments()
{
    return {"mnpayments.dat", "magicMasternodePaymentsCache", mnpayments};
}

Cache<CGovernanceManager> Governance()
{
    return {"governance.dat", "magicGovernanceCache", governance,
            &CGovernanceManager::UpdateCachesAndClean};
}

Cache<CNetFulfilledRequestManager> FulfilledRequests()
{
    return {"netfulfilled.dat", "magicFulfilledCache", netfulfilledman,
            &CNetFulfilledRequestManager::CheckAndRemove};
}

// Without the masternodes that signed it, none of this is of use.
bool LoadWhatMasternodesSigned()
{
    if (mnodeman.size() == 0) {
        uiInterface.InitMessage(
            _("Masternode cache is empty, skipping payments and governance cache..."));
        return true;
    }
    if (!Payments().Load(_("Loading masternode payment cache..."),
                         _("Failed to load masternode payments cache from")) ||
        !Governance().Load(_("Loading governance cache..."),
                           _("Failed to load governance cache from"))) {
        return false;
    }
    governance.InitOnLoad();
    return true;
}
}  // namespace

bool LoadCaches(StartUp&)
{
    const std::lock_guard lock(csFiles);
    nTimeListStored = GetSteadyTime();
    fLoaded = Masternodes().Load(_("Loading masternode cache..."),
                                 _("Failed to load masternode cache from")) &&
              LoadWhatMasternodesSigned() &&
              FulfilledRequests().Load(_("Loading fulfilled requests cache..."),
                                       _("Failed to load fulfilled requests cache from"));
    return fLoaded;
}

void StoreMasternodeListIfDue()
{
    const std::lock_guard lock(csFiles);
    if (!fLoaded || !IsMasternodeListSynced() ||
        GetSteadyTime() - nTimeListStored < MN_MIN_PING_SECONDS) {
        return;
    }
    nTimeListStored = GetSteadyTime();
    Masternodes().Write();
}

void WriteCaches()
{
    const std::lock_guard lock(csFiles);
    if (!std::exchange(fLoaded, false)) return;
    Masternodes().Write();
    Payments().Write();
    Governance().Write();
    FulfilledRequests().Write();
}
