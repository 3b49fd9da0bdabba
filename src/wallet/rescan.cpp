#include "wallet/wallet.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <deque>
#include <future>
#include <optional>

namespace
{

// The blocks of the active chain from one on, read ahead on other threads. The caller holds cs_main
// all the while: the threads must not ask for it.
class BlockReader
{
public:
    explicit BlockReader(const CBlockIndex* start) : next(start) { Fill(); }

    const CBlockIndex* Current() const { return blocks.empty() ? nullptr : blocks.front().index; }
    // Nothing when it cannot be read. Goes on to the next block.
    std::optional<CBlock> Take()
    {
        std::optional<CBlock> block = blocks.front().read.get();
        blocks.pop_front();
        Fill();
        return block;
    }

private:
    static constexpr size_t AHEAD = 8;

    struct Pending {
        const CBlockIndex* index;
        std::future<std::optional<CBlock>> read;
    };

    static std::optional<CBlock> Read(const CDiskBlockPos& pos, const uint256& hash)
    {
        CAutoFile file(OpenBlockFile(pos, true).release(), SER_DISK, CLIENT_VERSION);
        std::optional<CBlock> block(std::in_place);
        try {
            file >> *block;
        } catch (const std::exception& e) {
            LogPrintError("Block %s cannot be read: %s", hash.ToString(), e.what());
            return std::nullopt;
        }
        if (block->GetHash() == hash) return block;
        LogPrintError("Block %s is damaged on disk", hash.ToString());
        return std::nullopt;
    }

    void Fill()
    {
        for (; next && blocks.size() < AHEAD; next = chainActive.Next(next)) {
            CDiskBlockPos pos;
            if (next->nStatus & BLOCK_HAVE_DATA) {
                pos = CDiskBlockPos(next->nFile, next->nBlockFilePos);
            }
            blocks.push_back(
                {next, std::async(std::launch::async, Read, pos, next->GetBlockHash())});
        }
    }

    const CBlockIndex* next;
    std::deque<Pending> blocks;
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

    LOCK2(cs_main, cs_wallet);
    const int nStartHeight = pindexStart ? pindexStart->nHeight : 0;

    // Whoever kills the program now gets the rest of the scan at the next start.
    const bool fNoted = pindexStart != nullptr;
    if (fNoted) NoteUnscanned(nStartHeight);

    const std::string title = _("Rescanning...");
    const auto verified = [](const CBlockIndex* index, bool weighted) {
        return Checkpoints::GuessVerificationProgress(Params().Checkpoints(), index, weighted);
    };
    ShowProgress(title, 0);
    const double first = verified(pindexStart, false);
    const double last = verified(chainActive.Tip(), false);
    int64_t nLogged = GetTime();
    int nFound = 0;
    int nFailedAt = -1;

    BlockReader reader(pindexStart);
    while (const CBlockIndex* index = reader.Current()) {
        if (index->nHeight % 100 == 0 && last > first) {
            const double part = (verified(index, false) - first) / (last - first);
            ShowProgress(title, std::clamp(static_cast<int>(part * 100), 1, 99));
        }
        const std::optional<CBlock> block = reader.Take();
        if (!block || ShutdownRequested()) {
            nFailedAt = index->nHeight;
            break;
        }
        for (const CTransaction& tx : block->vtx) {
            if (AddToWalletIfInvolvingMe(tx, &*block, fUpdate)) ++nFound;
        }
        if (reader.Current() && GetTime() >= nLogged + LOG_INTERVAL) {
            nLogged = GetTime();
            LogPrintMessage("Still rescanning. At block %d. Progress=%f\n",
                            reader.Current()->nHeight, verified(reader.Current(), true));
        }
    }

    if (nFailedAt != -1) LogPrintError("The rescan stopped at block %d", nFailedAt);
    if (fNoted && nStartHeight <= nUnscannedFrom) {
        nUnscannedFrom = -1;
        if (nFailedAt > 0) SetBestChain(chainActive.GetLocator(chainActive[nFailedAt - 1]));
        if (nFailedAt != -1) NoteUnscanned(nFailedAt);
    }
    if (pfComplete) *pfComplete = nFailedAt == -1;
    ShowProgress(title, 100);
    return nFound;
}
