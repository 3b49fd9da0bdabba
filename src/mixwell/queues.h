// The announcements of open sessions that a node knows, at most one for each masternode.
#pragma once

#include "mixwell/records.h"

#include <mutex>
#include <optional>
#include <vector>

class CConnman;
class CDataStream;
class CNode;
struct masternode_info_t;

// Any thread may call. Its lock is a leaf.
class MixingQueues
{
public:
    // A signed announcement that a session is full, and where its masternode is.
    struct Ready {
        CUmbrixQueue queue;
        CService addr;
    };

    // The name is the owner's, for the log.
    explicit MixingQueues(const char* owner) : owner(owner) {}

    // Handles "ubq" on the message thread: lists and relays a good announcement, or gives it when
    // it is a ready one. That of the masternode in use counts as tried.
    std::optional<Ready> Receive(CNode& from, CDataStream& payload, CConnman& connman,
                                 const COutPoint& inUse = COutPoint());
    void Add(const CUmbrixQueue& queue);
    void RemoveExpired();
    void Clear();

    bool HasFrom(const COutPoint& masternode) const;
    int Count() const;
    // The oldest that was not tried; it counts as tried from now on.
    std::optional<CUmbrixQueue> TakeUntried();

private:
    bool Has(const CUmbrixQueue& queue) const;
    bool MayAnnounce(const masternode_info_t& masternode) const;

    const char* const owner;
    mutable std::mutex cs_queue;
    std::vector<CUmbrixQueue> vecQueue;
};

// Masternodes take turns: a fifth of them announce a session before the same one may again.
bool HasAnnouncedTooRecently(const masternode_info_t& masternode);
