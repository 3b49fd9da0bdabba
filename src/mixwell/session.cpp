#include "mixwell/session.h"

#include "chain/chain.h"
#include "connections/node.h"
#include "util/log.h"
#include "util/random.h"
#include "util/time.h"
#include "wallet/wallet.h"

#include <iterator>

std::string MixingSnapshot::GetStateString() const
{
    static const char* const NAMES[] = {"IDLE",    "QUEUE", "ACCEPTING_ENTRIES",
                                        "SIGNING", "ERROR", "SUCCESS"};
    return nState >= 0 && nState < std::ssize(NAMES) ? NAMES[nState] : "UNKNOWN";
}

CMixwellBase::SessionLock::SessionLock(CMixwellBase& session) : session(session), chain(cs_main)
{
    if (pwalletMain) wallet = std::unique_lock(pwalletMain->cs_wallet);
    own = std::unique_lock(session.cs);
}

CMixwellBase::SessionLock::~SessionLock()
{
    MixingSnapshot now = session.MakeSnapshot();
    LOCK(session.csSnapshot);
    session.snapshot = std::move(now);
}

CMixwellBase::CMixwellBase(const char* name)
    : clock(GetSteadyMillis), draw(GetRandInt), queues(name), name(name)
{
}

MixingSnapshot CMixwellBase::GetSnapshot() const
{
    LOCK(csSnapshot);
    return snapshot;
}

MixingSnapshot CMixwellBase::MakeSnapshot() const
{
    MixingSnapshot now;
    now.nState = nState;
    now.nSessionDenom = nSessionDenom;
    now.nEntries = static_cast<int>(vecSessionEntries.size());
    return now;
}

bool CMixwellBase::SpeaksMixing(const CNode& peer, const char* tag)
{
    if (peer.nVersion >= MIXING_MIN_PEER_VERSION) return true;
    LogPrintMessage("%s -- incompatible version! nVersion: %d\n", tag, peer.nVersion.load());
    return false;
}

void CMixwellBase::SetState(PoolState nStateNew)
{
    LogPrintMessage("%s::SetState -- nState: %d, nStateNew: %d\n", name, int{nState},
                    int{nStateNew});
    nState = nStateNew;
}

void CMixwellBase::SetNull()
{
    nState = POOL_STATE_IDLE;
    nSessionID = 0;
    nSessionDenom = 0;
    vecSessionEntries.clear();
    nTimeLastStep = clock();
}

std::string CMixwellBase::DescribeDenom() const
{
    return tinyformat::format("%d (%s)", nSessionDenom,
                              CMixwell::GetDenominationsToString(nSessionDenom));
}

bool CMixwellBase::IsTimedOut(int64_t nLagMillis) const
{
    const bool fSigning = nState == POOL_STATE_SIGNING;
    const int nSeconds = fSigning ? MIXING_SIGNING_TIMEOUT : MIXING_QUEUE_TIMEOUT;
    if (nState == POOL_STATE_IDLE || clock() - nTimeLastStep < nSeconds * 1000 + nLagMillis) {
        return false;
    }
    LogPrintCategory("mixwell", "%s::CheckTimeout -- %s timed out (%ds) -- restting\n", name,
                     fSigning ? "Signing" : "Session", nSeconds);
    return true;
}
