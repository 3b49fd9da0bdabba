#include "validation/disk/load.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "primitives/block.h"
#include "storage/backgroundwriter.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/options.h"
#include "util/time.h"
#include "util/version.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/branches.h"
#include "validation/connect.h"
#include "validation/criticalblock.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/freeplaces.h"
#include "validation/globals.h"
#include "validation/loophooks.h"
#include "validation/objections.h"
#include "validation/payee_feed.h"
#include "validation/reach.h"
#include "validation/room.h"
#include "validation/tip.h"
#include "validation/unknownrules.h"
#include "validation/warnings.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <memory>
#include <set>

namespace
{
// A setting that the stored data was made with.
struct IndexFlag {
    const char* name;
    bool& value;
    const char* description;
    OptionOf<bool> option;
};

const IndexFlag INDEX_FLAGS[] = {
    {"txindex", fTxIndex, "transaction index", "-txindex"},
    {"addressindex", fAddressIndex, "address index", "-addressindex"},
    {"timestampindex", fTimestampIndex, "timestamp index", "-timestampindex"},
    {"spentindex", fSpentIndex, "spent index", "-spentindex"},
};

// Derives from the parents what is not stored with an entry.
void Complete(CBlockIndex* index)
{
    SetChainMeasure(index);
    NoteBranch(index);
    if (index->nTx > 0) {
        if (!index->pprev) {
            index->nChainTx = index->nTx;
        } else if (index->pprev->nChainTx) {
            index->nChainTx = index->pprev->nChainTx + index->nTx;
        } else {
            mapBlocksUnlinked.emplace(index->pprev, index);
        }
    }
    if (index->pprev) index->BuildSkip();
    // Anybody can invent headers, and blocks that fail before they are stored.
    if ((index->nStatus & BLOCK_FAILED_MASK) && index->nChainTx != 0 &&
        (!pindexBestInvalidBlock || HasMoreChain(index, pindexBestInvalidBlock))) {
        pindexBestInvalidBlock = index;
    }
    if (index->IsValid(BLOCK_VALID_TREE) &&
        (!pindexBestHeader || HasMoreChain(index, pindexBestHeader))) {
        pindexBestHeader = index;
    }
}

bool LoadEntries()
{
    if (!pblocktree->LoadBlockIndexGuts()) return false;
    boost::this_thread::interruption_point();
    for (CBlockIndex& index : mapBlockIndex) {
        Complete(&index);
        if (index.nHeight == g_nCriticalHeight && !CheckCriticalBlock(index) &&
            !CheckProofOfWork(index.GetBlockHash(), index.nBits, Params().GetConsensus())) {
            return false;
        }
    }
    return true;
}

void LoadFileInfo()
{
    constexpr const char* NAME = "LoadBlockIndexDB";
    pblocktree->ReadLastBlockFile(nCurrentBlockFile);
    vBlockFileInfo.resize(nCurrentBlockFile + 1);
    LogPrintMessage("%s: last block file = %i\n", NAME, nCurrentBlockFile);
    for (int number = 0; number <= nCurrentBlockFile; ++number) {
        pblocktree->ReadBlockFileInfo(number, vBlockFileInfo[number]);
    }
    LogPrintMessage("%s: last block file info: %s\n", NAME,
                    vBlockFileInfo[nCurrentBlockFile].ToString());
    CBlockFileInfo info;
    while (pblocktree->ReadBlockFileInfo(vBlockFileInfo.size(), info)) {
        vBlockFileInfo.push_back(info);
    }
}

bool HaveBlockFiles()
{
    LogPrintMessage("Checking all blk files are present...\n");
    std::set<int> numbers;
    int last = -1;  // most blocks are in the file of the one before
    for (const CBlockIndex& index : mapBlockIndex) {
        if (!(index.nStatus & BLOCK_HAVE_DATA) || index.nFile == last) continue;
        numbers.insert(last = index.nFile);
    }
    return std::all_of(numbers.begin(), numbers.end(), [](int number) {
        return OpenBlockFile(CDiskBlockPos(number, 0), true) != nullptr;
    });
}

void LoadFlags()
{
    pblocktree->ReadFlag("prunedblockfiles", fHavePruned);
    if (fHavePruned) {
        LogPrintMessage("LoadBlockIndexDB(): Block files have previously been pruned\n");
    }
    LoadSettledHeight();
    bool reindexing = false;
    if (pblocktree->ReadReindexing(reindexing) && reindexing) fReindex = true;
    for (const IndexFlag& flag : INDEX_FLAGS) {
        pblocktree->ReadFlag(flag.name, flag.value);
        LogPrintMessage("%s: %s %s\n", "LoadBlockIndexDB", flag.description,
                        flag.value ? "enabled" : "disabled");
    }
}

// Takes the stored coins back to an ancestor of their block.
bool RewindCoins(CBlockIndex* from, const CBlockIndex* to)
{
    CCoinsViewCache view(pcoinsTip.get());
    for (CBlockIndex* index = from; index != to; index = index->pprev) {
        boost::this_thread::interruption_point();
        CBlock block;
        CValidationState state;
        bool clean = false;
        if (!ReadBlockFromDisk(block, index, Params().GetConsensus()) ||
            !DisconnectBlock(block, state, index, view, &clean) || !clean) {
            return LogPrintError("%s: cannot disconnect block %s", "LoadBlockIndexDB",
                                 index->GetBlockHash().ToString());
        }
    }
    return view.Flush() && pcoinsTip->Flush();
}

// Makes the records of the indexes and the coins end at the same block. Records are stored with
// every block, coins now and then: after an unclean end the records are ahead, or on another branch
// if blocks were disconnected since. What is ahead is taken back, first the records, then the
// coins.
bool AlignRecordsAndCoins()
{
    CBlockIndex* coins = LookupBlockIndex(pcoinsTip->GetBestBlock());
    if (!coins || !coins->pprev) return pblocktree->ClearBlockRecords();

    uint256 hashLast;
    int height;
    while (pblocktree->ReadLastIndexedBlock(hashLast, height)) {
        const CBlockIndex* last = LookupBlockIndex(hashLast);
        if (last == coins) return true;
        if (last && coins->GetAncestor(last->nHeight) == last) return RewindCoins(coins, last);
        boost::this_thread::interruption_point();
        if (!pblocktree->UndoBlockRecords(hashLast)) return false;
    }
    return LogPrintError("%s: the indexes have no records", "LoadBlockIndexDB");
}

// Only off the chain, since there are millions on it.
void FindCandidates()
{
    ForEachOffChain([](CBlockIndex* index) {
        if (index->IsValid(BLOCK_VALID_TRANSACTIONS) && (index->nChainTx || !index->pprev)) {
            setBlockIndexCandidates.insert(index);
        }
    });
    PruneBlockIndexCandidates();
}

bool LoadTip()
{
    const uint256 hashBest = pcoinsTip->GetBestBlock();
    if (!hashBest.IsNull() && !LookupBlockIndex(hashBest)) {
        return LogPrintError("%s: the coins stand at an unknown block %s", "LoadBlockIndexDB",
                             hashBest.ToString());
    }
    if (!AlignRecordsAndCoins()) return false;
    CBlockIndex* tip = LookupBlockIndex(pcoinsTip->GetBestBlock());
    chainActive.SetTip(tip);
    FindCandidates();
    if (!tip) return true;

    LetBestHeaderFollow();
    g_nChainHeight = chainActive.Height();
    LogPrintMessage("%s: hashBestChain=%s height=%d date=%s progress=%f\n", "LoadBlockIndexDB",
                    tip->GetBlockHash().ToString(), chainActive.Height(),
                    DateTimeStrFormat("%Y-%m-%d %H:%M:%S", tip->GetBlockTime()),
                    Checkpoints::GuessVerificationProgress(Params().Checkpoints(), tip));
    return true;
}

bool MakeGenesisBlock(const CChainParams& params)
{
    const auto failed = [](const char* what) {
        return LogPrintError("%s: %s", "InitBlockIndex", what);
    };
    const CBlock& genesis = params.GenesisBlock();
    constexpr unsigned int FRAME_BYTES = 8;
    const unsigned int size = GetSerializeSize(genesis, SER_DISK, CLIENT_VERSION) + FRAME_BYTES;
    CValidationState state;
    CDiskBlockPos pos;
    if (!FindBlockPos(state, pos, size, 0, genesis.nTime)) return failed("FindBlockPos failed");
    if (!WriteBlockToDisk(genesis, pos, params.MessageStart())) {
        return failed("writing genesis block to disk failed");
    }
    CBlockIndex* index = AddToBlockIndex(genesis, params.GetConsensus().hashGenesisBlock);
    if (!ReceivedBlockTransactions(genesis, state, index, pos)) {
        return failed("genesis block not accepted");
    }
    if (!ActivateBestChain(state, params, &genesis)) {
        return failed("genesis block cannot be activated");
    }
    return FlushStateToDisk(state, FLUSH_MODE_ALWAYS);
}
}  // namespace

bool LoadBlockIndex()
{
    LOCK(cs_main);
    // A rebuilding starts from empty databases.
    if (!fReindex) {
        if (!LoadEntries()) return false;
        LoadFileInfo();
        if (!HaveBlockFiles()) return false;
        LoadFreePlaces();
        LoadFlags();
        if (!LoadTip()) return false;
        // A node that ended in order has none. While the index is rebuilt it would not be loaded
        // anew, so they wait for the next start.
        if (!fReindex && EraseLostBranches()) {
            UnloadBlockIndex();
            return LoadBlockIndex();
        }
    }
    LoadPayeeRecords();
    return true;
}

bool InitBlockIndex(const CChainParams& params)
{
    LOCK(cs_main);
    if (chainActive.Genesis()) return true;

    for (const IndexFlag& flag : INDEX_FLAGS) {
        flag.value = GetBoolOption(flag.option);
        pblocktree->WriteFlag(flag.name, flag.value);
    }
    LogPrintMessage("Initializing databases...\n");
    // The genesis block is in the first block file already.
    if (fReindex) return true;
    try {
        return MakeGenesisBlock(params);
    } catch (const std::runtime_error& e) {
        return LogPrintError("%s: failed to initialize block database: %s", "InitBlockIndex",
                             e.what());
    }
}

void UnloadBlockIndex()
{
    LOCK(cs_main);
    indexWriter.Renew();
    setBlockIndexCandidates.clear();
    chainActive.SetTip(nullptr);
    pindexBestInvalidBlock = nullptr;
    pindexBestHeader = nullptr;
    mempool.clear();
    mapBlocksUnlinked.clear();
    vBlockFileInfo.clear();
    nCurrentBlockFile = 0;
    fBlockFilesFailed = false;
    nNextSequenceId = 1;
    setChangedBlockIndex.clear();
    setChangedFileInfo.clear();
    versionbitscache.Clear();
    ForgetForks();
    ForgetBlockVersions();
    ForgetBranches();
    blockRoom.Clear();
    ForgetFreePlaces();
    ForgetLoops();
    ForgetObjections();
    ForgetPayeeRecords();
    ForgetProgress();
    ForgetSettledHeight();
    mapBlockIndex.clear();
    fHavePruned = false;
}
