#include "wallet/wallet.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/translation.h"
#include "validation/disk/blockfiles.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <future>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace
{
struct ReadBlock {
    const CBlockIndex* index;
    std::optional<CBlock> block;  // nothing when it cannot be read
};

// The blocks of the active chain from one on, in runs that are read ahead on other threads. One
// that leaves the chain meanwhile may still come; those in its place come after it.
class BlockReader
{
public:
    explicit BlockReader(const CBlockIndex* start) : next(start) {}

    // Empty at the tip. Waits for the disk, so the caller holds no lock.
    std::vector<ReadBlock> Take()
    {
        Plan();
        if (runs.empty()) return {};
        std::vector<ReadBlock> run = runs.front().get();
        runs.pop_front();
        return run;
    }

private:
    static constexpr size_t AHEAD = 4;
    // For each run, whichever comes first.
    static constexpr size_t MAX_BLOCKS = 100;
    static constexpr size_t MAX_TXS = 4000;

    struct Place {
        const CBlockIndex* index;
        CDiskBlockPos pos;
        uint256 hash;
    };

    static std::optional<CBlock> Read(const Place& place)
    {
        std::optional<CBlock> block(std::in_place);
        if (!ReadBlockData(*block, place.pos) || !IsBlock(*block, place.hash)) block.reset();
        return block;
    }

    static std::vector<ReadBlock> ReadRun(const std::vector<Place>& places)
    {
        std::vector<ReadBlock> run;
        for (const Place& place : places) {
            run.push_back({place.index, Read(place)});
            if (!run.back().block) break;
        }
        return run;
    }

    void Plan()
    {
        LOCK(cs_main);
        if (last) next = chainActive.Next(chainActive.FindFork(last));
        while (next && runs.size() < AHEAD) {
            std::vector<Place> places;
            for (size_t txs = 0; next && places.size() < MAX_BLOCKS && txs < MAX_TXS;
                 next = chainActive.Next(next)) {
                const bool stored = next->nStatus & BLOCK_HAVE_DATA;
                places.push_back(
                    {next,
                     stored ? CDiskBlockPos(next->nFile, next->nBlockFilePos) : CDiskBlockPos(),
                     next->GetBlockHash()});
                txs += next->nTx;
                last = next;
            }
            runs.push_back(std::async(std::launch::async, ReadRun, std::move(places)));
        }
    }

    const CBlockIndex* next;
    const CBlockIndex* last = nullptr;  // that was planned
    std::deque<std::future<std::vector<ReadBlock>>> runs;
};

// Scans blocks, and releases both locks for other threads in between.
class BlockScan
{
public:
    BlockScan(CWallet& wallet, bool fUpdate) : wallet(wallet), fUpdate(fUpdate) {}

    // False at a block that cannot be read, and at the shutdown: nFailedAt is its height.
    bool Scan(const std::vector<ReadBlock>& run)
    {
        for (auto block = run.begin(); block != run.end();) {
            {
                LOCK2(cs_main, wallet.cs_wallet);
                const size_t nKeys = wallet.mapHdPubKeys.size();
                // While this thread waited for the locks, other threads had them.
                if (Clock::now() >= pause) pause = Clock::now() + SLICE;
                for (; block != run.end() && Clock::now() < pause; ++block) {
                    if (!chainActive.Contains(block->index)) continue;
                    if (!block->block || ShutdownRequested()) {
                        nFailedAt = block->index->nHeight;
                        return false;
                    }
                    for (const CTransaction& tx : block->block->vtx) {
                        if (wallet.AddToWalletIfInvolvingMe(tx, &*block->block, fUpdate)) ++nFound;
                    }
                }
                fNewKeys |= wallet.mapHdPubKeys.size() > nKeys;
            }
            // A waiting thread does not get a lock from one that takes it again at once.
            if (Clock::now() >= pause) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }

    int nFound = 0;
    int nFailedAt = -1;
    bool fNewKeys = false;  // payments showed that later keys of the HD chain are in use as well

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds SLICE{50};

    CWallet& wallet;
    const bool fUpdate;
    Clock::time_point pause = Clock::now() + SLICE;
};
}  // namespace

void CWallet::NoteUnscanned(int nHeight)
{
    nUnscannedFrom = nUnscannedFrom == -1 ? nHeight : std::min(nUnscannedFrom, nHeight);
    Store([=](CWalletDB& walletdb) {
        CBlockLocator known;
        if (!walletdb.ReadBestBlock(known)) return true;
        // The next start begins with the known block itself, unless that is the tip.
        const int nKnown = FindForkInGlobalIndex(chainActive, known)->nHeight;
        if (nKnown < nHeight || (nKnown == nHeight && nHeight < chainActive.Height())) return true;
        return walletdb.WriteBestBlock(
            nHeight > 0 ? chainActive.GetLocator(chainActive[nHeight - 1]) : CBlockLocator());
    });
}

int CWallet::ScanForWalletTransactions(const CBlockIndex* pindexStart, bool fUpdate,
                                       bool* pfComplete)
{
    static constexpr int64_t LOG_INTERVAL = 60;
    if (pfComplete) *pfComplete = true;
    if (!pindexStart) return 0;

    const int nStartHeight = pindexStart->nHeight;
    {
        LOCK2(cs_main, cs_wallet);
        // If the program is killed now, the next start goes on with the scan.
        NoteUnscanned(nStartHeight);
        if (nStartHeight <= nUnscannedFrom) nUnscannedFrom = -1;
        setScansFrom.insert(nStartHeight);
    }
    const std::string title = _("Rescanning...");
    ShowProgress(title, 0);

    BlockScan scan(*this, fUpdate);
    int64_t nLogged = GetSteadyTime();
    do {
        scan.fNewKeys = false;  // blocks before these may have paid them, too
        BlockReader reader(pindexStart);
        for (auto run = reader.Take(); !run.empty() && scan.Scan(run); run = reader.Take()) {
            const CBlockIndex* const index = run.back().index;
            int percent;
            {
                LOCK(cs_main);
                const double done = index->nChainTx - pindexStart->nChainTx;
                const double all = chainActive.Tip()->nChainTx - pindexStart->nChainTx;
                percent = std::clamp(static_cast<int>(done / std::max(all, 1.0) * 100), 1, 99);
                if (GetSteadyTime() >= nLogged + LOG_INTERVAL) {
                    nLogged = GetSteadyTime();
                    LogPrintMessage(
                        "Still rescanning. At block %d. Progress=%f\n", index->nHeight,
                        Checkpoints::GuessVerificationProgress(Params().Checkpoints(), index));
                }
            }
            ShowProgress(title, percent);
        }
    } while (scan.fNewKeys && scan.nFailedAt == -1);
    const int nFailedAt = scan.nFailedAt;
    if (nFailedAt != -1) LogPrintError("The rescan stopped at block %d", nFailedAt);
    {
        LOCK2(cs_main, cs_wallet);
        setScansFrom.erase(setScansFrom.find(nStartHeight));
        if (nFailedAt > 0) SetBestChain(chainActive.GetLocator(chainActive[nFailedAt - 1]));
        if (nFailedAt != -1) NoteUnscanned(nFailedAt);
    }
    if (pfComplete) *pfComplete = nFailedAt == -1;
    ShowProgress(title, 100);
    return scan.nFound;
}
