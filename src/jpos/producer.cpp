#include "jpos/producer.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "jpos/assembler.h"
#include "jpos/signature.h"
#include "jpos/turns.h"
#include "jpos/workers.h"
#include "keys/address.h"
#include "masternode/local.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "validation/accept.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
// A masternode that is later than this leaves its slot unused, except for its first in a loop.
constexpr int64_t WINDOW_MILLIS = 500;
constexpr int64_t CLOCK_WARNING_MILLIS = 10000;

WorkerGroup producers;

std::string DateText(int64_t seconds)
{
    return DateTimeStrFormat("%Y-%m-%d %H:%M:%S", seconds);
}

// The slot that is running.
struct Turn {
    JposLoop loop;
    int64_t nowMS;
    int64_t slot;
    int64_t blockTime;

    int Seat() const { return loop.SeatOf(slot); }
    const JposProducer& Owner() const { return loop.producers[Seat()]; }
    int64_t Now() const { return nowMS / 1000; }
    int64_t StartMS() const { return loop.SlotStartMS(slot); }
    // Seconds since the slot before the loop's start.
    int64_t Interval() const { return Now() - loop.SlotStartMS(-2) / 1000; }
};

class Producer
{
public:
    Producer(const CChainParams& params, CConnman& connman) : params(params), connman(connman) {}

    // One look at the clock, and the block if it is time for one. False when there is no chain.
    bool TakeTurn();

private:
    // These hold cs_main, so that tip and loop stand still from the look to the validated block.
    std::optional<Turn> FindOwnTurn(const CBlockIndex& tip);
    bool HasCollateral();
    bool HasSeats(const JposLoop& loop, int height);
    bool IsClockSound(const CBlockIndex& tip, int64_t nowMS);
    bool IsOwn(const Turn& turn, int height);
    bool IsTimeToProduce(const Turn& turn, int height);
    std::optional<CBlock> MakeBlock(const Turn& turn, CBlockIndex& tip);

    void Publish(const CBlock& block);

    const CChainParams& params;
    CConnman& connman;
    const CKeyID ownKey = activeMasternode.pubKeyMasternode.GetID();
    const std::string ownKeyText = ownKey.ToString();
    // The start of the last slot that was used or given up.
    int64_t spentSlotMS = 0;
    // The loop of its last block.
    JposLoop servedLoop;

    // What was logged last, so that no message repeats.
    bool warnedOfCollateral = false;
    size_t lastSeats = 0;
    int sizeWarningHeight = 0;
    int waitHeight = 0;
    int64_t waitSecond = 0;
    int64_t clockWarningMS = 0;
    int64_t lateWarningSlotMS = 0;
};

bool Producer::TakeTurn()
{
    MilliSleep(nJposSleeptime);
    WaitForNetwork(params, connman, nJposSleeptime);
    std::optional<CBlock> block;
    {
        LOCK(cs_main);
        CBlockIndex* tip = chainActive.Tip();
        if (!tip) {
            LogPrintMessage("JPOS_Warning:JposMiner pindexPrev is NULL,size:%d\n",
                            chainActive.Height());
            LogPrintMessage("JPOS_Warning:jpos miner thread is exit\n");
            return false;
        }
        const std::optional<Turn> turn = FindOwnTurn(*tip);
        if (!turn) return true;
        spentSlotMS = turn->StartMS();
        block = MakeBlock(*turn, *tip);
    }
    if (block) Publish(*block);
    return true;
}

std::optional<Turn> Producer::FindOwnTurn(const CBlockIndex& tip)
{
    const int height = tip.nHeight + 1;
    if (height < g_nStartJPOSHeight || !HasCollateral()) return std::nullopt;
    // The log's clock is the one that counts milliseconds and follows mock time.
    const int64_t nowMS = GetLogTimeMicros() / 1000;
    Turn turn{jposTurns.GetLoop(tip, nowMS / 1000), nowMS, 0, 0};
    if (!HasSeats(turn.loop, height) || !IsClockSound(tip, nowMS)) return std::nullopt;
    turn.slot = turn.loop.SlotAt(turn.Now());
    if (turn.slot < 0 || !IsOwn(turn, height)) return std::nullopt;
    turn.blockTime = jposTurns.FindBlockTime(tip, turn.Now());
    return IsTimeToProduce(turn, height) ? std::optional(turn) : std::nullopt;
}

bool Producer::HasCollateral()
{
    const bool missing = activeMasternode.GetCollateralOutpoint().IsNull();
    if (std::exchange(warnedOfCollateral, missing) != missing) {
        LogPrintMessage(missing ? "JPOS_Warning:self masternode outpoint is empty,if self is "
                                  "masternode maybe need to wait sync or reindex or start alias\n"
                                : "JPOS_Warning:self masternode empty outpoint is normal,start "
                                  "miner\n");
    }
    return !missing;
}

bool Producer::HasSeats(const JposLoop& loop, int height)
{
    const int seats = loop.producers.size();
    const size_t before = std::exchange(lastSeats, seats);
    if (seats == 0 && before != 0) {
        LogPrintMessage("JPOS_Error:vec_masternodes is empty,nLastMasternodeCount:%d\n", before);
    }
    if (seats != 0 && seats != g_nMasternodeJPosCount &&
        std::exchange(sizeWarningHeight, height) != height) {
        LogPrintMessage(
            "JPOS_Warning:system g_nMasternodeJPosCount:%d,curr vecMasternodes size:%d\n",
            g_nMasternodeJPosCount, seats);
    }
    return seats != 0;
}

bool Producer::IsClockSound(const CBlockIndex& tip, int64_t nowMS)
{
    const int64_t now = nowMS / 1000;
    if (now + g_nAllowableErrorTime >= tip.GetBlockTime()) return true;
    if (nowMS - clockWarningMS > CLOCK_WARNING_MILLIS) {
        clockWarningMS = nowMS;
        LogPrintMessage(
            "JPOS_Warning:current time(%lld,%s) add allowable err time %d less than new block "
            "time(%lld,%s)\n",
            now, DateText(now), g_nAllowableErrorTime, tip.GetBlockTime(),
            DateText(tip.GetBlockTime()));
    }
    return false;
}

bool Producer::IsOwn(const Turn& turn, int height)
{
    const JposProducer& owner = turn.Owner();
    if (owner.strKeyID == ownKeyText) return true;
    if (height != waitHeight && turn.Now() != waitSecond) {
        waitHeight = height;
        waitSecond = turn.Now();
        LogPrintMessage(
            "JPOS_Message:Wait MastnodeIP[%d]:%s to generate pos block,current block:%d."
            "blockTime:%lld,g_nStartNewLoopTime:%lld,local collateral address:%s,masternode "
            "collateral address:%s,nTimeInerval:%d\n",
            turn.Seat(), owner.strAddress, height - 1, turn.Now(), turn.loop.nStartTimeMS,
            CQuenaryAddress(ownKey).ToString(), CQuenaryAddress(owner.GetKeyID()).ToString(),
            turn.Interval());
    }
    return false;
}

bool Producer::IsTimeToProduce(const Turn& turn, int height)
{
    if (turn.StartMS() == spentSlotMS || turn.Now() < turn.blockTime) return false;
    const int64_t delay = turn.nowMS - turn.blockTime * 1000;
    if (delay <= WINDOW_MILLIS || turn.loop != servedLoop) return true;
    if (std::exchange(lateWarningSlotMS, turn.StartMS()) != turn.StartMS()) {
        LogPrintMessage(
            "JPOS_Warning:nActualTimeMillisInterval(%d) big than nIntervalMS(%d),currblock:%d,"
            "jposIndex:%d\n",
            delay, WINDOW_MILLIS, height - 1, turn.Seat());
    }
    return false;
}

std::optional<CBlock> Producer::MakeBlock(const Turn& turn, CBlockIndex& tip)
{
    const JposProducer& self = turn.Owner();
    const int height = tip.nHeight + 1;
    LogPrintMessage(
        "JPOS_Info:Self mastnodeIP[%d]:%s generate pos block:%d.nActualTimeMillisInterval:%d,"
        "keyid:%s,nCurrTime:%lld,g_nStartNewLoopTime:%lld,blockTime:%lld,g_nJposIndex:%d,"
        "nTimeInerval:%d,g_nPushForwardTime:%d\n",
        turn.Seat(), self.strAddress, height, turn.nowMS - turn.StartMS(), self.strKeyID,
        turn.nowMS, turn.loop.nStartTimeMS, turn.blockTime, turn.Seat(), turn.Interval(),
        turn.loop.nPushForwardTime);
    const uint32_t activeTime = getCanbeSelectTime(self, height);
    if (activeTime <= uint32_t(g_nMasternodeCanBeSelectedTime)) {
        LogPrintMessage(
            "JPOS_Warning:the activation time of the selected master node is less than or equal to "
            "the master node can be selected time of the limit. pblock->nNonce:%d, "
            "g_nMasternodeCanBeSelectedTime:%d\n",
            activeTime, g_nMasternodeCanBeSelectedTime);
        return std::nullopt;
    }

    // The block pays the collateral's address, so the script does not matter.
    const auto assembled = CreateNewBlock(params, CScript());
    if (!assembled) return std::nullopt;
    CBlock& block = assembled->block;
    block.nTime = turn.blockTime;
    block.nNonce = activeTime;
    if (!CoinBaseAddJPosExtraData(block, tip, self, activeMasternode.privKeyMasternode)) {
        return std::nullopt;
    }

    CValidationState state;
    if (!TestBlockValidity(state, params, block, &tip, false, false)) {
        LogPrintError("%s: TestBlockValidity failed: %s", "ConsensusUseJPos",
                      FormatStateMessage(state));
        return std::nullopt;
    }
    LogPrintMessage("JPOS_Message:test self block validate success\n");
    servedLoop = turn.loop;
    return std::move(block);
}

void Producer::Publish(const CBlock& block)
{
    if (ProcessBlockFound(block, params)) LogPrintMessage("JPOS_Message:generate block finished\n");
    if (params.MineOnDemand() && g_fProduceOnceOnDemand) {
        LogPrintMessage("JPOS_Warning:MineBlocksOnDemand\n");
        throw boost::thread_interrupted();
    }
    if (params.MiningNeedsPeers() && connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0) {
        LogPrintMessage("JPOS_Warning:GetNodeCount fail\n");
    }
}

// It keeps its normal priority: it sleeps nearly always, must be on time, and a thread that has
// lowered its priority is not allowed to raise it again.
void KovaJposMiner(const CChainParams& params, CConnman& connman)
{
    LogPrintMessage("JPOS_Message:KovaJposMiner is -- started\n");
    RenameThread("kova-jpos-miner");
    static constexpr const char* PREFIX = "JPOS_Warning:KovaMiner";
    Producer producer(params, connman);
    RunUntilInterrupted(PREFIX, [&] { RunRounds(PREFIX, [&] { return producer.TakeTurn(); }); });
}
}  // namespace

void GenerateQuenarysByJPOS(bool start, int threads, const CChainParams& params, CConnman& connman)
{
    if (start) {
        if (!activeMasternode.pubKeyMasternode.IsValid()) {
            LogPrintMessage("JPOS_Warning:only the master node needs to open JPOS mining\n");
            return;
        }
        if ((g_nStartJPOSHeight - 1) % g_nMasternodeJPosCount != 0) {
            LogPrintMessage("JPOS_Warning:invalid jpos height or jpos count config\n");
        }
        LogPrintMessage(
            "JPOS_Message:GenerateQuenarysByJPOS,start_jpos_height:%d,masternode_jpos_count:%d,"
            "masternode_can_be_selected_time:%d\n",
            g_nStartJPOSHeight, g_nMasternodeJPosCount, g_nMasternodeCanBeSelectedTime);
    }
    producers.Restart(start && threads != 0 ? 1 : 0,
                      [&params, &connman] { KovaJposMiner(params, connman); });
}
