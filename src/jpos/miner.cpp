#include "jpos/miner.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "crypto/x11/x11.h"
#include "jpos/assembler.h"
#include "jpos/workers.h"
#include "mempool/txmempool.h"
#include "serialize/streams.h"
#include "util/arith_uint256.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "validation/reservescript.h"

#include <boost/thread/thread.hpp>

namespace
{
constexpr int NORMAL_PRIORITY = 0;
constexpr int LOWEST_PRIORITY = 20;
constexpr int NETWORK_WAIT_MILLIS = 1000;
constexpr uint32_t LAST_NONCES = 0xFFFF0000;
// A changed pool is worth a new block only after so many seconds.
constexpr int64_t POOL_REFRESH_SECONDS = 60;

WorkerGroup miners;

class Miner
{
public:
    Miner(const CChainParams& params, CConnman& connman) : params(params), connman(connman) {}

    // Mines a block, unless it goes out of date first. False when there is nothing left to mine.
    bool MineBlock();

private:
    // Null when there is nothing left to mine.
    std::unique_ptr<CNewBlockTemplate> Assemble();
    // False when the block went out of date first.
    bool Search(CBlock& block) const;
    bool IsOutOfDate(const CBlock& block, int64_t start) const;

    const CChainParams& params;
    CConnman& connman;
    const std::shared_ptr<CReserveScript> coinbase = ReserveCoinbaseScript();
    unsigned int extraNonce = 0;
    // What the block was assembled from.
    const CBlockIndex* prev = nullptr;
    unsigned int poolUpdates = 0;
};

bool Miner::MineBlock()
{
    const auto assembled = Assemble();
    if (!assembled) return false;
    CBlock& block = assembled->block;
    LogPrintMessage("KovaMiner -- Running miner with %u transactions in block (%u bytes)\n",
                    block.vtx.size(), GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION));
    if (!Search(block)) return true;

    SetThreadPriority(NORMAL_PRIORITY);
    block.UpdateHash();
    LogPrintMessage("KovaMiner:\n  proof-of-work found\n  hash: %s\n  target: %s\n",
                    block.GetHash().GetHex(), arith_uint256().SetCompact(block.nBits).GetHex());
    coinbase->KeepScript();
    ProcessBlockFound(block, params);
    SetThreadPriority(LOWEST_PRIORITY);
    if (params.MineOnDemand()) throw boost::thread_interrupted();
    return true;
}

std::unique_ptr<CNewBlockTemplate> Miner::Assemble()
{
    WaitForNetwork(params, connman, NETWORK_WAIT_MILLIS);
    poolUpdates = mempool.GetTransactionsUpdated();
    LOCK(cs_main);
    prev = chainActive.Tip();
    if (!prev || prev->nHeight + 1 >= g_nStartJPOSHeight) return nullptr;
    auto assembled = CreateNewBlock(params, coinbase->reserveScript);
    if (assembled) {
        IncrementExtraNonce(&assembled->block, prev, extraNonce);
    } else {
        LogPrintMessage(
            "JPOS_Warning:Keypool ran out, please call keypoolrefill before restarting the mining "
            "thread\n");
    }
    return assembled;
}

bool Miner::Search(CBlock& block) const
{
    const int64_t start = GetSteadyTime();
    // The target follows the time where the difficulty may fall to the least.
    while (!ScanNonces(block, arith_uint256().SetCompact(block.nBits))) {
        boost::this_thread::interruption_point();
        if (IsOutOfDate(block, start)) return false;
        LOCK(cs_main);
        if (prev != chainActive.Tip() || UpdateTime(&block, params.GetConsensus(), prev) < 0) {
            return false;
        }
    }
    return true;
}

bool Miner::IsOutOfDate(const CBlock& block, int64_t start) const
{
    return block.nNonce >= LAST_NONCES ||
           (params.MiningNeedsPeers() && connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0) ||
           (GetSteadyTime() - start > POOL_REFRESH_SECONDS &&
            mempool.GetTransactionsUpdated() != poolUpdates);
}

void KovaMiner(const CChainParams& params, CConnman& connman)
{
    LogPrintMessage("KovaMiner -- started\n");
    SetThreadPriority(LOWEST_PRIORITY);
    RenameThread("kova-miner");
    RunUntilInterrupted("KovaMiner", [&] {
        Miner miner(params, connman);
        RunRounds("KovaMiner", [&] { return miner.MineBlock(); });
    });
}
}  // namespace

bool ScanNonces(CBlockHeader& header, const arith_uint256& target)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << header;
    std::vector<unsigned char> bytes(stream.begin(), stream.end());
    unsigned char* const nonce = &*(bytes.end() - sizeof(header.nNonce));
    do {
        WriteLE(nonce, header.nNonce);
        if (UintToArith256(HashX11(bytes.begin(), bytes.end())) <= target) return true;
    } while ((++header.nNonce & 0xFF) != 0);
    return false;
}

void GenerateQuenarys(bool start, int threads, const CChainParams& params, CConnman& connman)
{
    if (threads < 0) threads = GetNumCores();
    miners.Restart(start ? threads : 0, [&params, &connman] { KovaMiner(params, connman); });
}
