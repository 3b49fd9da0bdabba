#include "zmq/interface.h"

#include <zmq.h>

#include <algorithm>
#include <ranges>

#include "chain/blockindex.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "mempool/txmempool.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "util/args.h"
#include "util/log.h"
#include "util/sync.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/disk/blockfiles.h"

namespace
{
template <typename T>
CDataStream Serialized(const T& value)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << value;
    return stream;
}
}  // namespace

CZMQNotificationInterface::CZMQNotificationInterface() = default;

CZMQNotificationInterface::~CZMQNotificationInterface()
{
    Shutdown();
}

std::unique_ptr<CZMQNotificationInterface> CZMQNotificationInterface::CreateWithArguments()
{
    const auto isWanted = [](const ZMQTopic& topic) {
        return IsArgSet(std::string((*topic.option).name));
    };
    if (std::ranges::none_of(zmqTopics, isWanted)) return nullptr;
    std::unique_ptr<CZMQNotificationInterface> interface(new CZMQNotificationInterface);
    for (const ZMQTopic& topic : zmqTopics | std::views::filter(isWanted)) {
        interface->publishers.push_back(std::make_unique<CZMQPublisher>(topic, interface->thread));
    }
    if (!interface->Initialize()) return nullptr;
    return interface;
}

bool CZMQNotificationInterface::Initialize()
{
    LogPrintCategory("zmq", "zmq: Initialize notification interface\n");
    thread.Run([this] { pcontext = zmq_init(1); });
    if (!pcontext) {
        zmqError("Unable to initialize context");
        return false;
    }
    for (const auto& publisher : publishers) {
        const bool ready = publisher->Initialize(pcontext);
        LogPrintCategory("zmq", "  Notifier %s %s (address = %s)\n", publisher->GetType(),
                         ready ? "ready" : "failed", publisher->GetAddress());
        if (ready) continue;
        QueueMessageBox(
            tinyformat::format(_("ZeroMQ cannot publish at %s, so nothing is published"),
                               publisher->GetAddress()),
            "", CClientUIInterface::STYLE_WARNING);
        return false;
    }
    return true;
}

void CZMQNotificationInterface::Shutdown()
{
    if (!pcontext) return;
    LogPrintCategory("zmq", "zmq: Shutdown notification interface\n");
    for (const auto& publisher : publishers) {
        LogPrintCategory("zmq", "   Shutdown notifier %s at %s\n", publisher->GetType(),
                         publisher->GetAddress());
        publisher->Shutdown();
    }
    thread.Run([this] { zmq_ctx_term(pcontext); });
    pcontext = nullptr;
}

void CZMQNotificationInterface::Publish(ZMQEvent event, const uint256& hash,
                                        const CZMQPublisher::Serialize& serialize)
{
    std::lock_guard lock(mutex);
    for (const auto& publisher : publishers) {
        if (publisher->GetEvent() == event) publisher->Publish(hash, serialize);
    }
}

void CZMQNotificationInterface::UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                                                bool initialDownload)
{
    if (initialDownload || tip == fork) return;
    // Before the publishers' lock, as where transactions are announced: one of them reads the
    // block.
    LOCK(cs_main);
    Publish(ZMQEvent::block, tip->GetBlockHash(), [tip]() -> std::optional<CDataStream> {
        CBlock block;
        if (ReadBlockFromDisk(block, tip, Params().GetConsensus())) return Serialized(block);
        zmqError("Can't read block from disk");
        return std::nullopt;
    });
}

void CZMQNotificationInterface::SyncTransaction(const CTransaction& tx, const CBlock* block)
{
    // A transaction that the pool has dropped would look like an incoming payment.
    if (!block && !mempool.exists(tx.GetHash())) return;
    Publish(ZMQEvent::transaction, tx.GetHash(), [&tx] { return Serialized(tx); });
}

void CZMQNotificationInterface::NotifyTransactionLock(const CTransaction& tx)
{
    Publish(ZMQEvent::transactionLock, tx.GetHash(), [&tx] { return Serialized(tx); });
}
