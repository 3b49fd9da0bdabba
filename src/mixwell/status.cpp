// The one line that tells the user what mixing is doing.
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "mixwell/client.h"
#include "util/log.h"
#include "util/translation.h"

namespace
{
// The dots go round in so many calls. In the last two of them they grow.
constexpr int PHASES = 7;
constexpr int FIRST_WAITING_PHASE = 5;

std::string Describe(const MixingSnapshot& session, int phase)
{
    const bool fWaiting = phase >= FIRST_WAITING_PHASE;
    const char* const dots = phase == FIRST_WAITING_PHASE ? "." : "..";
    const int nSeats = Params().MixwellMaxPoolTx();
    switch (session.nState) {
        case POOL_STATE_IDLE:
            return _("Mixwell is idle.");
        case POOL_STATE_QUEUE:
            return tinyformat::format(_("Submitted to masternode, waiting in queue %s"),
                                      std::string(1 + (phase >= 4) + (phase >= 6), '.'));
        case POOL_STATE_ACCEPTING_ENTRIES:
            if (session.fEntryAccepted) {
                return _("Mixwell request complete:") + " " +
                       _("Your transaction was accepted into the pool!");
            }
            if (!fWaiting) {
                return tinyformat::format(_("Submitted following entries to masternode: %u / %d"),
                                          session.nEntriesCount, nSeats);
            }
            return tinyformat::format(
                _("Submitted to masternode, waiting for more entries ( %u / %d ) %s"),
                session.nEntriesCount, nSeats, dots);
        case POOL_STATE_SIGNING:
            if (!fWaiting) return _("Found enough users, signing ...");
            return tinyformat::format(_("Found enough users, signing ( waiting %s )"), dots);
        case POOL_STATE_ERROR:
            return _("Mixwell request incomplete:") + " " + session.strLastPoolMessage + " " +
                   _("Will retry...");
        case POOL_STATE_SUCCESS:
            return _("Mixwell request complete:") + " " + session.strLastPoolMessage;
    }
    return tinyformat::format(_("Unknown state: id = %u"), int{session.nState});
}
}  // namespace

std::string CMixwellClient::GetStatus()
{
    const MixingSnapshot session = GetSnapshot();
    int phase;
    {
        LOCK(csStatus);
        phase = nStatusPhase = (nStatusPhase + 1) % PHASES;
        if (MustWaitForBlock()) return strAutoStatus;
        if (session.nState == POOL_STATE_ACCEPTING_ENTRIES && session.nEntriesCount == 0) {
            nStatusPhase = 0;
            return strAutoStatus;
        }
    }
    return Describe(session, phase);
}

bool CMixwellClient::MustWaitForBlock() const
{
    return !IsMasternodeListSynced() ||
           (!fMixwellMultiSession && nCachedBlockHeight - nLastSuccessBlock < nBlocksToWait);
}

void CMixwellClient::SetAutoStatus(const std::string& text)
{
    LOCK(csStatus);
    strAutoStatus = text;
}

bool CMixwellClient::Refuse(const std::string& text)
{
    SetAutoStatus(text);
    return false;
}
