#include "mixwell/queues.h"

#include "connections/node.h"
#include "masternode/list.h"
#include "serialize/streams.h"
#include "util/log.h"

#include <algorithm>

namespace
{
int64_t NextTurnOf(const masternode_info_t& masternode)
{
    return masternode.nLastUbq + mnodeman.CountEnabled(MIXING_MIN_PEER_VERSION) / 5;
}
}  // namespace

bool HasAnnouncedTooRecently(const masternode_info_t& masternode)
{
    return masternode.nLastUbq != 0 && NextTurnOf(masternode) > mnodeman.GetUbqCount();
}

std::optional<MixingQueues::Ready> MixingQueues::Receive(CNode& from, CDataStream& payload,
                                                         CConnman& connman, const COutPoint& inUse)
{
    if (from.nVersion < MIXING_MIN_PEER_VERSION) {
        LogPrintCategory("mixwell", "UBQUEUE -- incompatible version! nVersion: %d\n",
                         from.nVersion.load());
        return std::nullopt;
    }
    CUmbrixQueue queue;
    payload >> queue;
    RemoveExpired();
    if (Has(queue)) return std::nullopt;
    LogPrintCategory("mixwell", "UBQUEUE -- %s new\n", queue.ToString());

    const COutPoint& outpoint = queue.masternodeVin.prevout;
    masternode_info_t masternode;
    // The signature covers only the beginning of a script.
    if (queue.IsTimedOut() || queue.IsDatedAhead() || !queue.masternodeVin.scriptSig.empty() ||
        !mnodeman.GetMasternodeInfo(outpoint, masternode)) {
        return std::nullopt;
    }
    if (!queue.CheckSignature(masternode.pubKeyMasternode)) {
        // Our entry may be out of date.
        mnodeman.AskForMN(&from, outpoint, connman);
        return std::nullopt;
    }
    if (queue.fReady) return Ready{queue, masternode.addr};

    if (!MayAnnounce(masternode) || !mnodeman.AllowMixing(outpoint)) return std::nullopt;
    LogPrintCategory("mixwell", "UBQUEUE -- new Mixwell queue (%s) from masternode %s\n",
                     queue.ToString(), masternode.addr.ToString());
    queue.fTried = outpoint == inUse;
    Add(queue);
    queue.Relay(connman);
    return std::nullopt;
}

bool MixingQueues::MayAnnounce(const masternode_info_t& masternode) const
{
    if (HasFrom(masternode.vin.prevout)) {
        LogPrintCategory("mixwell",
                         "UBQUEUE -- Masternode %s is sending WAY too many ubq messages\n",
                         masternode.addr.ToString());
        return false;
    }
    LogPrintCategory("mixwell", "UBQUEUE -- nLastUbq: %d  threshold: %d  nUbqCount: %d\n",
                     masternode.nLastUbq, NextTurnOf(masternode), mnodeman.GetUbqCount());
    if (HasAnnouncedTooRecently(masternode)) {
        LogPrintCategory("mixwell", "UBQUEUE -- Masternode %s is sending too many ubq messages\n",
                         masternode.addr.ToString());
        return false;
    }
    return true;
}

void MixingQueues::Add(const CUmbrixQueue& queue)
{
    std::lock_guard lock(cs_queue);
    vecQueue.push_back(queue);
}

void MixingQueues::RemoveExpired()
{
    std::lock_guard lock(cs_queue);
    std::erase_if(vecQueue, [this](const CUmbrixQueue& queue) {
        if (!queue.IsTimedOut()) return false;
        LogPrintCategory("mixwell", "%s::CheckTimeout -- Removing expired queue (%s)\n", owner,
                         queue.ToString());
        return true;
    });
}

void MixingQueues::Clear()
{
    std::lock_guard lock(cs_queue);
    vecQueue.clear();
}

bool MixingQueues::Has(const CUmbrixQueue& queue) const
{
    std::lock_guard lock(cs_queue);
    return std::ranges::find(vecQueue, queue) != vecQueue.end();
}

bool MixingQueues::HasFrom(const COutPoint& masternode) const
{
    std::lock_guard lock(cs_queue);
    return std::ranges::any_of(vecQueue, [&](const CUmbrixQueue& queue) {
        return queue.masternodeVin.prevout == masternode;
    });
}

int MixingQueues::Count() const
{
    std::lock_guard lock(cs_queue);
    return static_cast<int>(vecQueue.size());
}

std::optional<CUmbrixQueue> MixingQueues::TakeUntried()
{
    std::lock_guard lock(cs_queue);
    const auto found = std::ranges::find(vecQueue, false, &CUmbrixQueue::fTried);
    if (found == vecQueue.end()) return std::nullopt;
    found->fTried = true;
    return *found;
}
