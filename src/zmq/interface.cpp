#include "zmq/interface.h"

#include <zmq.h>

#include <cerrno>
#include <stdexcept>

#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "util/args.h"
#include "util/log.h"
#include "util/sync.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/globals.h"
#include "zmq/notifier.h"

namespace
{
// By the option's name without "-zmq". Events reach the publishers in this order.
const struct {
    const char* type;
    std::unique_ptr<CZMQAbstractNotifier> (*create)();
} factories[] = {
    {"pubhashblock", &CZMQAbstractNotifier::Create<CZMQPublishHashBlockNotifier>},
    {"pubhashtx", &CZMQAbstractNotifier::Create<CZMQPublishHashTransactionNotifier>},
    {"pubhashtxlock", &CZMQAbstractNotifier::Create<CZMQPublishHashTransactionLockNotifier>},
    {"pubrawblock", &CZMQAbstractNotifier::Create<CZMQPublishRawBlockNotifier>},
    {"pubrawtx", &CZMQAbstractNotifier::Create<CZMQPublishRawTransactionNotifier>},
    {"pubrawtxlock", &CZMQAbstractNotifier::Create<CZMQPublishRawTransactionLockNotifier>},
};
}  // namespace

CZMQNotificationInterface::CZMQNotificationInterface() = default;

CZMQNotificationInterface::~CZMQNotificationInterface()
{
    Shutdown();
}

std::unique_ptr<CZMQNotificationInterface> CZMQNotificationInterface::CreateWithArguments()
{
    std::unique_ptr<CZMQNotificationInterface> interface(new CZMQNotificationInterface);
    for (const auto& [type, create] : factories) {
        const std::string option = std::string("-zmq") + type;
        if (!IsArgSet(option)) continue;
        interface->notifiers.push_back(create());
        interface->notifiers.back()->SetType(type);
        interface->notifiers.back()->SetAddress(GetArg(option, ""));
    }
    if (interface->notifiers.empty() || !interface->Initialize()) return nullptr;
    return interface;
}

bool CZMQNotificationInterface::Initialize()
{
    LogPrintCategory("zmq", "zmq: Initialize notification interface\n");
    pcontext = zmq_init(1);
    if (!pcontext) {
        zmqError("Unable to initialize context");
        return false;
    }
    for (const auto& notifier : notifiers) {
        const bool ready = notifier->Initialize(pcontext);
        const bool taken = !ready && errno == EADDRINUSE;
        LogPrintCategory("zmq", "  Notifier %s %s (address = %s)\n", notifier->GetType(),
                         ready ? "ready" : "failed", notifier->GetAddress());
        if (ready) continue;
        if (taken) {
            throw std::runtime_error(tinyformat::format(
                _("ZeroMQ cannot publish at %s: another program listens there already"),
                notifier->GetAddress()));
        }
        uiInterface.ThreadSafeMessageBox(
            tinyformat::format(_("ZeroMQ cannot publish at %s, so nothing is published"),
                               notifier->GetAddress()),
            "", CClientUIInterface::STYLE_WARNING);
        return false;
    }
    return true;
}

void CZMQNotificationInterface::Shutdown()
{
    if (!pcontext) return;
    LogPrintCategory("zmq", "zmq: Shutdown notification interface\n");
    for (const auto& notifier : notifiers) {
        LogPrintCategory("zmq", "   Shutdown notifier %s at %s\n", notifier->GetType(),
                         notifier->GetAddress());
        notifier->Shutdown();
    }
    zmq_ctx_term(pcontext);
    pcontext = nullptr;
}

template <typename Notify>
void CZMQNotificationInterface::NotifyAll(const Notify& notify)
{
    std::lock_guard lock(mutex);
    std::erase_if(notifiers, [&](const auto& notifier) {
        if (notify(*notifier)) return false;
        notifier->Shutdown();
        return true;
    });
}

void CZMQNotificationInterface::UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                                                bool initialDownload)
{
    if (initialDownload || tip == fork) return;
    // Before the publishers' lock, as where transactions are announced: one of them reads the
    // block.
    LOCK(cs_main);
    NotifyAll([&](CZMQAbstractNotifier& notifier) { return notifier.NotifyBlock(tip); });
}

void CZMQNotificationInterface::SyncTransaction(const CTransaction& tx, const CBlock* block)
{
    // What was thrown out would look like a payment that comes in.
    if (!block && !mempool.exists(tx.GetHash())) return;
    NotifyAll([&](CZMQAbstractNotifier& notifier) { return notifier.NotifyTransaction(tx); });
}

void CZMQNotificationInterface::NotifyTransactionLock(const CTransaction& tx)
{
    NotifyAll([&](CZMQAbstractNotifier& notifier) { return notifier.NotifyTransactionLock(tx); });
}
