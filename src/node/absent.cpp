// Answers for the subsystems that are not built yet: what each of them says before it has received
// anything from the network. None says yes on behalf of a missing subsystem. The real code deletes
// its block here.

#include "masternode/mixinghooks.h"
#include "mixwell/broadcast.h"
#include "mixwell/client.h"
#include "node/steps.h"
#include "primitives/transaction.h"
#include "quicklock/quicklock.h"
#include "script/script.h"
#include "util/args.h"
#include "util/log.h"

#include <cstdlib>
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
    for (const char* option : {"-quicklocknotify"}) {
        if (IsArgSet(option)) return InitError(NotAvailable(option));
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

// quicklock/: no requests and no locks.
CQuicklock quicklock;

bool CTxLockRequest::IsValid() const
{
    LogPrintError("CTxLockRequest::IsValid -- asked without Quicklock");
    std::abort();
}

bool CQuicklock::IsAvailable() const
{
    return false;
}

bool CQuicklock::HasTxLockRequest(const uint256&) const
{
    return false;
}

bool CQuicklock::GetLockedOutPointTxHash(const COutPoint&, uint256&) const
{
    return false;
}

bool CQuicklock::IsLockedQuicklockTransaction(const uint256&) const
{
    return false;
}

int CQuicklock::GetConfirmations(const uint256&) const
{
    return 0;
}

int CQuicklock::GetTransactionLockSignatures(const uint256&) const
{
    return -1;
}

bool CQuicklock::IsTxLockCandidateTimedOut(const uint256&) const
{
    return false;
}

bool CQuicklock::ProcessTxLockRequest(const CTxLockRequest&, CConnman&)
{
    return false;
}

void CQuicklock::AcceptLockRequest(const CTxLockRequest&) {}

void CQuicklock::RejectLockRequest(const CTxLockRequest&) {}

void CQuicklock::Vote(const uint256&, CConnman&) {}

void CQuicklock::SyncTransaction(const CTransaction&, const CBlock*) {}

void CQuicklock::UpdatedBlockTip(const CBlockIndex*) {}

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
