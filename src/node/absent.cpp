// Answers for the subsystems that are not built yet: what each of them says before it has received
// anything from the network. None says yes on behalf of a missing subsystem. The real code deletes
// its block here.

#include "masternode/mixinghooks.h"
#include "mixwell/broadcast.h"
#include "mixwell/client.h"
#include "node/steps.h"
#include "primitives/transaction.h"
#include "script/script.h"
#include "util/args.h"
#include "util/log.h"

#include <stdexcept>

static std::string NotAvailable(const char* option)
{
    return tinyformat::format("%s is not available in this build", option);
}

// Whoever builds the part takes its options out of here.
bool CheckAbsentParts(StartUp&)
{
    // The provider's option comes before the one that it switches on.
    for (const char* option : {"-liquidityprovider", "-enablemixwell"}) {
        if (GetBoolArg(option, false)) return InitError(NotAvailable(option));
    }
    return true;
}

// mixwell/: nothing was mixed, and no masternode can vouch for a mixing transaction.
bool GetMixingBroadcast(const uint256&, CDataStream&)
{
    return false;
}

void AddMixingBroadcast(const CUmbrixBroadcastTx&) {}

bool CUmbrixBroadcastTx::CheckSignature(const CPubKey&) const
{
    return false;
}

// mixwell/: nothing is mixed.
CMixwellClient mixwellClient;

bool CMixwellClient::IsAvailable() const
{
    return false;
}

void CMixwellClient::ClearSkippedDenominations() {}

bool IsMixingWithMasternode(const CService&)
{
    return false;
}
