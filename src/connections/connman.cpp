// The life of the connection manager, its message thread and its address book.
#include "connections/connman.h"

#include <algorithm>
#include <cassert>

#include "net/addrdb.h"
#include "net/addrman.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/options.h"
#include "util/scheduler.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"

std::unique_ptr<CConnman> g_connman;

namespace
{
constexpr int MAX_OUTBOUND_MASTERNODE_CONNECTIONS = 20;
constexpr int64_t DUMP_INTERVAL = 900;  // seconds
constexpr std::chrono::milliseconds MESSAGE_WAIT{100};

// Begins each round with another peer, so that none is always first where not all get a share.
std::vector<CNodeRef> Rotate(std::vector<CNodeRef> nodes, size_t nRound)
{
    if (!nodes.empty()) std::ranges::rotate(nodes, nodes.begin() + nRound % nodes.size());
    return nodes;
}
}  // namespace

CConnman::CConnman() : addrman(std::make_unique<CAddrMan>()) {}

CConnman::~CConnman()
{
    Interrupt();
    Stop();
}

bool CConnman::Start(CScheduler& scheduler, std::string& /*strNodeError*/, Options options)
{
    {
        LOCK2(cs_bytesRecv, cs_bytesSent);
        nBytesRecvTotal = nBytesSentTotal = 0;
        nUploadCycleBytes = nUploadCycleStart = 0;
    }
    nLocalServices = options.nLocalServices;
    nRelevantServices = options.nRelevantServices;
    nMaxConnections = options.nMaxConnections;
    nMaxOutbound = std::min(options.nMaxOutbound, nMaxConnections);
    nMaxFeeler = options.nMaxFeeler;
    nBestHeight = options.nBestHeight;
    clientInterface = options.uiInterface;
    nSendBufferMaxSize = options.nSendBufferMaxSize;
    nReceiveFloodSize = options.nReceiveFloodSize;
    nMaxWaitingBytes = options.nMaxWaitingBytes;

    if (clientInterface) clientInterface->InitMessage(_("Loading addresses..."));
    LoadAddresses();
    if (clientInterface) clientInterface->InitMessage(_("Loading banlist..."));
    LoadBanlist();
    fAddressesInitialized = true;

    if (!semOutbound) {
        semOutbound =
            std::make_unique<CSemaphore>(std::min(nMaxOutbound + nMaxFeeler, nMaxConnections));
    }
    if (!semMasternodeOutbound) {
        semMasternodeOutbound = std::make_unique<CSemaphore>(MAX_OUTBOUND_MASTERNODE_CONNECTIONS);
    }
    if (!pnodeLocalHost) {
        pnodeLocalHost =
            std::make_unique<CNode>(nLastNodeId++, nLocalServices, nBestHeight, INVALID_SOCKET,
                                    CAddress(LookupNumeric("127.0.0.1"), nLocalServices));
        GetNodeSignals().InitializeNode(pnodeLocalHost.get(), *this);
        pnodeLocalHost->fInitialized = true;
    }

    InterruptSocks5(false);
    interruptNet.reset();
    flagInterruptMsgProc = false;
    {
        std::lock_guard lock(mutexMsgProc);
        fMsgProcWake = false;
    }
    const auto startThread = [this](const char* name, void (CConnman::*body)()) {
        threads.emplace_back([=, this] { TraceThread(name, [=, this] { (this->*body)(); }); });
    };
    startThread("net", &CConnman::ThreadSocketHandler);
    if (GetBoolOption("-dnsseed")) {
        startThread("dnsseed", &CConnman::ThreadDNSAddressSeed);
    } else {
        LogPrintMessage("DNS seeding disabled\n");
    }
    startThread("addcon", &CConnman::ThreadOpenAddedConnections);
    startThread("opencon", &CConnman::ThreadOpenConnections);
    startThread("mnbcon", &CConnman::ThreadMnbRequestConnections);
    startThread("msghand", &CConnman::ThreadMessageHandler);

    scheduler.scheduleEvery([this] { DumpData(); }, DUMP_INTERVAL);
    return true;
}

void CConnman::Interrupt()
{
    {
        std::lock_guard lock(mutexMsgProc);
        flagInterruptMsgProc = true;
    }
    condMsgProc.notify_all();
    interruptNet();
    InterruptSocks5(true);

    // The connection threads wait for slots without being interruptible.
    if (semOutbound) {
        for (int i = 0; i < nMaxOutbound + nMaxFeeler; ++i) semOutbound->post();
    }
    if (semMasternodeOutbound) {
        for (int i = 0; i < MAX_OUTBOUND_MASTERNODE_CONNECTIONS; ++i) semMasternodeOutbound->post();
    }
}

void CConnman::Stop()
{
    // The message thread first: it takes messages from the other threads.
    for (; !threads.empty(); threads.pop_back()) threads.back().join();
    if (fAddressesInitialized) {
        DumpData();
        fAddressesInitialized = false;
    }

    for (ListenSocket& listening : vhListenSocket) {
        if (!CloseSocket(listening.socket)) {
            LogPrintMessage("CloseSocket(hListenSocket) failed with error %s\n",
                            NetworkErrorString(errno));
        }
    }
    vhListenSocket.clear();

    std::list<CNode*> nodes;
    {
        LOCK(cs_vNodes);
        nodes.assign(vNodes.begin(), vNodes.end());
        nodes.splice(nodes.end(), vNodesDisconnected);
        vNodes.clear();
    }
    for (CNode* node : nodes) DeleteNode(node);
    semOutbound.reset();
    semMasternodeOutbound.reset();
    if (pnodeLocalHost) DeleteNode(pnodeLocalHost.release());
}

void CConnman::LoadAddresses()
{
    const int64_t nStart = GetSteadyMillis();
    if (CAddrDB().Read(*addrman)) {
        LogPrintMessage("Loaded %i addresses from peers.dat  %dms\n", addrman->size(),
                        GetSteadyMillis() - nStart);
        return;
    }
    LogPrintMessage("Invalid or missing peers.dat; recreating\n");
    DumpAddresses();
}

void CConnman::DumpAddresses()
{
    const int64_t nStart = GetSteadyMillis();
    CAddrDB().Write(*addrman);
    LogPrintCategory("net", "Flushed %d addresses to peers.dat  %dms\n", addrman->size(),
                     GetSteadyMillis() - nStart);
}

void CConnman::DumpData()
{
    DumpAddresses();
    DumpBanlist();
}

void CConnman::WakeMessageHandler()
{
    {
        std::lock_guard lock(mutexMsgProc);
        fMsgProcWake = true;
    }
    condMsgProc.notify_one();
}

void CConnman::ThreadMessageHandler()
{
    SetThreadPriority(2);
    const CNodeSignals& signals = GetNodeSignals();
    for (size_t nRound = 0; !flagInterruptMsgProc; ++nRound) {
        bool fMoreWork = false;
        for (const CNodeRef& node : Rotate(CopyNodeVector(), nRound)) {
            if (node->fDisconnect) continue;
            // Inbound peers come from the socket thread, which must not wait for locks of the
            // services.
            if (!node->fInitialized) {
                signals.InitializeNode(node.get(), *this);
                node->fInitialized = true;
            }
            if (signals.ProcessMessages(node.get(), *this, flagInterruptMsgProc) &&
                !node->fPauseSend) {
                fMoreWork = true;
            }
            if (flagInterruptMsgProc) return;
            signals.SendMessages(node.get(), *this, flagInterruptMsgProc);
            if (flagInterruptMsgProc) return;
        }
        DeleteDisconnectedNodes();

        std::unique_lock lock(mutexMsgProc);
        if (!fMoreWork) {
            condMsgProc.wait_for(lock, MESSAGE_WAIT,
                                 [this] { return fMsgProcWake || flagInterruptMsgProc; });
        }
        fMsgProcWake = false;
    }
}

void CConnman::DeleteDisconnectedNodes()
{
    std::vector<CNode*> unused;
    {
        LOCK(cs_vNodes);
        std::erase_if(vNodesDisconnected, [&](CNode* node) {
            // References come from the node list only, so this one stays unused.
            if (node->GetRefCount() > 0) return false;
            unused.push_back(node);
            return true;
        });
    }
    for (CNode* node : unused) DeleteNode(node);
}

void CConnman::DeleteNode(CNode* node)
{
    assert(node);
    if (node->fInitialized) {
        bool fUpdateConnectionTime = false;
        GetNodeSignals().FinalizeNode(node->id, fUpdateConnectionTime);
        if (fUpdateConnectionTime) addrman->Connected(node->addr, GetAdjustedTime());
    }
    delete node;
}

size_t CConnman::GetAddressCount() const
{
    return addrman->size();
}

void CConnman::SetServices(const CService& addr, ServiceFlags nServices)
{
    addrman->SetServices(addr, nServices);
}

void CConnman::MarkAddressGood(const CAddress& addr)
{
    addrman->Good(addr, GetAdjustedTime());
}

void CConnman::AddNewAddress(const CAddress& addr, const CAddress& addrFrom, int64_t nTimePenalty)
{
    addrman->Add(addr, addrFrom, nTimePenalty);
}

void CConnman::AddNewAddresses(const std::vector<CAddress>& addrs, const CAddress& addrFrom,
                               int64_t nTimePenalty)
{
    addrman->Add(addrs, addrFrom, nTimePenalty);
}

std::vector<CAddress> CConnman::GetAddresses()
{
    return addrman->GetAddr();
}
