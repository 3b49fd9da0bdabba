// Publishes new blocks and transactions to outside programs over ZeroMQ.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "validation/signals.h"
#include "zmq/publisher.h"
#include "zmq/thread.h"

// Listens to validation and hands every event to its publishers. One lock guards them: sockets are
// shared between publishers and no socket may be used by two threads at once. cs_main comes first.
class CZMQNotificationInterface final : public CValidationInterface
{
public:
    // Opens what the options -zmqpub... ask for. Null when there is none, and after a failure,
    // which the user is told: the node runs without publishers then.
    static std::unique_ptr<CZMQNotificationInterface> CreateWithArguments();

    // Closes all sockets. The interface is no longer registered then.
    ~CZMQNotificationInterface();

    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                         bool initialDownload) override;
    void SyncTransaction(const CTransaction& tx, const CBlock* block) override;
    void NotifyTransactionLock(const CTransaction& tx) override;

private:
    CZMQNotificationInterface();
    bool Initialize();
    void Shutdown();

    void Publish(ZMQEvent event, const uint256& hash, const CZMQPublisher::Serialize& serialize);

    std::mutex mutex;
    CZMQThread thread;
    void* pcontext = nullptr;
    std::vector<std::unique_ptr<CZMQPublisher>> publishers;
};
