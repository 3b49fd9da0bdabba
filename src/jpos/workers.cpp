#include "jpos/workers.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/money.h"
#include "util/time.h"
#include "validation/accept.h"
#include "validation/reservescript.h"
#include "validation/signals.h"
#include "validation/tip.h"

#include <boost/thread/thread.hpp>

#include <stdexcept>

WorkerGroup::WorkerGroup() = default;
WorkerGroup::~WorkerGroup() = default;

void WorkerGroup::Restart(int count, const std::function<void()>& body)
{
    // The threads must be gone when this returns, even if the caller is being interrupted.
    const boost::this_thread::disable_interruption uninterrupted;
    LOCK(mutex);
    if (threads) {
        threads->interrupt_all();
        threads->join_all();
    }
    threads = count > 0 ? std::make_unique<boost::thread_group>() : nullptr;
    for (int i = 0; i < count; ++i) threads->create_thread(body);
}

void RunUntilInterrupted(const char* logPrefix, const std::function<void()>& body)
{
    try {
        body();
    } catch (const boost::thread_interrupted&) {
        LogPrintMessage("%s -- terminated\n", logPrefix);
    } catch (const std::exception& e) {
        LogPrintMessage("%s -- runtime error: %s\n", logPrefix, e.what());
    }
}

void RunRounds(const char* logPrefix, const std::function<bool()>& round)
{
    static constexpr int PAUSE_MILLIS = 1000;
    for (bool more = true; more;) {
        try {
            more = round();
        } catch (const std::exception& e) {
            LogPrintMessage("%s -- runtime error: %s\n", logPrefix, e.what());
            MilliSleep(PAUSE_MILLIS);
        }
    }
}

void WaitForNetwork(const CChainParams& params, const CConnman& connman, int stepMillis)
{
    boost::this_thread::interruption_point();
    if (!params.MiningNeedsPeers()) return;
    while (connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0 || !IsFullySynced() ||
           IsInitialBlockDownload()) {
        MilliSleep(stepMillis);
    }
}

std::shared_ptr<CReserveScript> ReserveCoinbaseScript()
{
    std::shared_ptr<CReserveScript> script;
    GetMainSignals().GetScriptForMining(script);
    if (!script || script->reserveScript.empty()) {
        throw std::runtime_error("No coinbase script available (mining requires a wallet)");
    }
    return script;
}

bool ProcessBlockFound(const CBlock& block, const CChainParams& params)
{
    LogPrintMessage("%s\n", block.ToString());
    LogPrintMessage("generated %s\n", FormatMoney(block.vtx[0].vout[0].nValue));
    {
        LOCK(cs_main);
        if (block.hashPrevBlock != chainActive.Tip()->GetBlockHash()) {
            return LogPrintError("ProcessBlockFound -- generated block is stale");
        }
    }
    GetMainSignals().ResetRequestCount(block.GetHash());
    // A block that is stored gets connected too.
    const boost::this_thread::disable_interruption uninterrupted;
    return ProcessNewBlock(params, block, true, nullptr) ||
           LogPrintError("ProcessBlockFound -- ProcessNewBlock() failed, block not accepted");
}
