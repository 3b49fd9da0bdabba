#include "validation/connect.h"

#include "assets/chainhooks.h"
#include "assets/txcheck.h"
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/pow.h"
#include "consensus/validation_state.h"
#include "mempool/locktime.h"
#include "primitives/block.h"
#include "primitives/payload_class.h"
#include "script/interpreter.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/ahead.h"
#include "validation/balance_changes.h"
#include "validation/block_check.h"
#include "validation/block_records.h"
#include "validation/checkqueue.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/record.h"
#include "validation/disk/undo.h"
#include "validation/globals.h"
#include "validation/inputs.h"
#include "validation/objections.h"
#include "validation/payee_feed.h"
#include "validation/payeehooks.h"
#include "validation/signals.h"
#include "validation/tip.h"
#include "validation/tx_check.h"

#include <algorithm>
#include <cassert>
#include <memory>
#include <optional>
#include <system_error>
#include <utility>

namespace
{
constexpr int64_t SCRIPT_HASH_TIME = 1333238400;
// Scripts run for the blocks of the last two weeks in any case.
constexpr int64_t ALWAYS_CHECKED_SECONDS = 1209600;
// Start bytes, length and checksum around the undo data.
constexpr unsigned int UNDO_FRAME_BYTES = 40;
// Waking a thread costs as much as a few signatures.
constexpr size_t CHECKS_AT_A_TIME = 32;
// The records of a block with fewer transactions are written before a thread could begin.
constexpr size_t STORED_BEHIND = 50;

// Microseconds spent since the program began. Guarded by cs_main.
struct {
    int64_t checks, forks, transactions, scripts, records, callbacks;
} totals;

// Adds the time since `since`, which moves to now, to a total; gives it in milliseconds.
double TakeTime(int64_t& since, int64_t& total)
{
    const int64_t now = GetSteadyMicros();
    const int64_t spent = now - since;
    since = now;
    total += spent;
    return spent * 0.001;
}

double Seconds(int64_t micros)
{
    return micros * 0.000001;
}

bool Reject(CValidationState& state, int score, const char* reason)
{
    return state.DoS(score, false, REJECT_INVALID, reason);
}

// Two old blocks repeat a coinbase, and stay valid.
bool MayOverwriteTransactions(const CBlockIndex& index, const Consensus::Params& params)
{
    static const uint256 first =
        uint256S("0x00000000000a4d0a398161ffc163c503763b1f4360639393e0e4c8e300e0caec");
    static const uint256 second =
        uint256S("0x00000000000743f190a18c5577a3c2d2a1f610ae9601ac046a38084ccb7cd721");
    if ((index.nHeight == 91842 && index.GetBlockHash() == first) ||
        (index.nHeight == 91880 && index.GetBlockHash() == second)) {
        return true;
    }
    // With heights in the coinbases no transaction can repeat.
    const CBlockIndex* bip34 = index.pprev->GetAncestor(params.nHeightBIP34);
    return bip34 && bip34->GetBlockHash() == params.hashBlockBIP34;
}

bool IsDeployed(const CBlockIndex& index, const Consensus::Params& params,
                Consensus::DeploymentPos pos)
{
    return VersionBitsState(index.pprev, params, pos, versionbitscache) == THRESHOLD_ACTIVE;
}

unsigned int GetScriptFlags(const CBlock& block, const CBlockIndex& index,
                            const Consensus::Params& params)
{
    const auto enforced = [&](int version) {
        return block.nVersion >= version &&
               IsSuperMajority(version, index.pprev, params.nVersionEnforceCount, params);
    };
    unsigned int flags = SCRIPT_VERIFY_NONE;
    if (index.GetBlockTime() >= SCRIPT_HASH_TIME) flags |= SCRIPT_VERIFY_P2SH;
    // The count walks over many blocks, and what holds for version 4 holds for version 3.
    if (enforced(4)) {
        flags |= SCRIPT_VERIFY_STRICT_DER | SCRIPT_VERIFY_LOCK_TIME;
    } else if (enforced(3)) {
        flags |= SCRIPT_VERIFY_STRICT_DER;
    }
    if (IsDeployed(index, params, Consensus::DEPLOY_CSV)) flags |= SCRIPT_VERIFY_SEQUENCE;
    return flags;
}

// One block on its way onto the view.
class Connection
{
public:
    Connection(const CBlock& block, CValidationState& state, CBlockIndex& index,
               CCoinsViewCache& view, bool checkOnly)
        : block(block),
          state(state),
          index(index),
          view(view),
          checkOnly(checkOnly),
          balances(index.nHeight)
    {
    }

    bool Run();

private:
    bool CheckOverwrites();
    bool ConnectTransactions(bool runScripts, CCheckQueueControl<CScriptCheck>& control);
    bool ConnectTransaction(const CTransaction& tx, bool runScripts);
    bool CountSigOps(unsigned int count);
    bool CheckPayments();
    bool StoreUndo();
    void StoreRecords();

    const CBlock& block;
    CValidationState& state;
    CBlockIndex& index;
    CCoinsViewCache& view;
    const bool checkOnly;
    const Consensus::Params& params = Params().GetConsensus();

    unsigned int scriptFlags = 0;
    unsigned int maxSigOps = 0;
    unsigned int sigOps = 0;
    unsigned int inputs = 0;
    CAmount fees = 0;
    CAmount created = 0;
    std::string payee;
    CPayloadsSoFar payloads;
    CBlockUndo undo;
    std::vector<SpentOutput> spent;
    std::vector<int> prevHeights;
    std::shared_ptr<BlockAhead> ahead;  // what other threads have done for this block, or null
    std::vector<CScriptCheck> checks;   // not handed over yet

    // What is stored; without it the block is only checked.
    std::shared_ptr<CBlockIndexBatch> batch;
    std::optional<BlockRecords> records;
    BalanceChanges balances;
};

bool Connection::Run()
{
    int64_t time = GetSteadyMicros();
    if (!CheckBlock(block, index.nHeight, state, !checkOnly, !checkOnly)) return false;

    const uint256 hashPrevBlock = index.pprev ? index.pprev->GetBlockHash() : uint256();
    assert(hashPrevBlock == view.GetBestBlock());
    if (!index.pprev) {
        // The outputs of the genesis block cannot be spent.
        if (!checkOnly) view.SetBestBlock(index.GetBlockHash());
        return true;
    }
    // A late update finds blocks that came by older rules.
    if (block.nTime < GetEarliestTime(*index.pprev)) {
        return state.Invalid(false, REJECT_INVALID, "time-too-old");
    }
    if (!CheckLocks(block, state, index)) return false;

    const bool runScripts = !MaySkipScripts(index);
    const double checkTime = TakeTime(time, totals.checks);
    LogPrintCategory("bench", "    - Sanity checks: %.2fms [%.2fs]\n", checkTime,
                     Seconds(totals.checks));

    if (!MayOverwriteTransactions(index, params) && !CheckOverwrites()) return false;
    scriptFlags = GetScriptFlags(block, index, params);
    maxSigOps = MaxBlockSigOps(IsDeployed(index, params, Consensus::DEPLOY_VIP0001));
    const double forkTime = TakeTime(time, totals.forks);
    LogPrintCategory("bench", "    - Fork checks: %.2fms [%.2fs]\n", forkTime,
                     Seconds(totals.forks));

    if (!checkOnly) {
        batch = std::make_shared<CBlockIndexBatch>(*pblocktree, index.GetBlockHash(), index.nHeight,
                                                   hashPrevBlock);
        records.emplace(*pblocktree, *batch, index, block.vtx.size());
    }
    // Goes before the block: no check outlives it.
    CCheckQueueControl<CScriptCheck> control(runScripts && nScriptCheckThreads ? &scriptCheckQueue
                                                                               : nullptr);
    if (runScripts) ahead = BlockAhead::Find(index.GetBlockHash());
    const int64_t start = time;
    if (!ConnectTransactions(runScripts, control)) return false;
    const double connectTime = TakeTime(time, totals.transactions);
    const unsigned int spends = inputs - 1;
    const auto perInput = [&](double millis) { return spends ? millis / spends : 0; };
    LogPrintCategory("bench",
                     "      - Connect %u transactions: %.2fms (%.3fms/tx, %.3fms/txin) [%.2fs]\n",
                     block.vtx.size(), connectTime, connectTime / block.vtx.size(),
                     perInput(connectTime), Seconds(totals.transactions));

    if (!CheckPayments()) return false;
    if (!control.Wait()) return state.DoS(100, false);
    time = start;
    const double verifyTime = TakeTime(time, totals.scripts);
    LogPrintCategory("bench", "    - Verify %u txins: %.2fms (%.3fms/txin) [%.2fs]\n", spends,
                     verifyTime, perInput(verifyTime), Seconds(totals.scripts));
    if (checkOnly) return true;

    if (!StoreUndo()) return false;
    StoreRecords();
    view.SetBestBlock(index.GetBlockHash());
    const std::vector<uint256>& assets = records->GetIssuedAssets();
    if (IsBlockchainSynced() && !assets.empty()) uiInterface.NotifyAssetsFound(assets);
    const double recordTime = TakeTime(time, totals.records);
    LogPrintCategory("bench", "    - Index writing: %.2fms [%.2fs]\n", recordTime,
                     Seconds(totals.records));

    // The one before can be spent a block earlier now.
    static uint256 lastCoinbase;
    GetMainSignals().UpdatedTransaction(lastCoinbase);
    lastCoinbase = block.vtx[0].GetHash();
    const double callbackTime = TakeTime(time, totals.callbacks);
    LogPrintCategory("bench", "    - Callbacks: %.2fms [%.2fs]\n", callbackTime,
                     Seconds(totals.callbacks));
    LogPrintMessage("JPOS_Message:connect new block:%d\n", index.nHeight);
    return true;
}

bool Connection::CheckOverwrites()
{
    for (const CTransaction& tx : block.vtx) {
        const CCoins* coins = view.AccessCoins(tx.GetHash());
        if (!coins || coins->IsFullySpent()) continue;
        LogPrintError("ConnectBlock(): tried to overwrite transaction");
        return Reject(state, 100, "bad-txns-BIP30");
    }
    return true;
}

bool Connection::ConnectTransactions(bool runScripts, CCheckQueueControl<CScriptCheck>& control)
{
    const auto handOver = [&] {
        control.Add(checks);
        checks.clear();
    };
    undo.vtxundo.reserve(block.vtx.size() - 1);
    for (const CTransaction& tx : block.vtx) {
        if (!ConnectTransaction(tx, runScripts)) return false;
        if (checks.size() >= CHECKS_AT_A_TIME) handOver();
        if (!checkOnly) {
            records->AddTransaction(tx, spent);
            balances.AddTransaction(tx, spent);
        }
        if (tx.IsCoinBase()) {
            UpdateCoins(tx, view, index.nHeight);
        } else {
            UpdateCoins(tx, view, undo.vtxundo.emplace_back(), index.nHeight);
        }
    }
    handOver();
    return true;
}

bool Connection::ConnectTransaction(const CTransaction& tx, bool runScripts)
{
    const auto failed = [&](const char* check) {
        return LogPrintError("ConnectBlock(): %s on %s failed with %s", check,
                             tx.GetHash().ToString(), FormatStateMessage(state));
    };
    if (!CheckAssetTxInputAndOutput(tx, state, view)) return failed("CheckAssetTxInputAndOutput");
    if (!FindSpentOutputs(tx, view, spent)) {
        LogPrintError("ConnectBlock(): inputs missing/spent");
        return Reject(state, 100, "bad-txns-inputs-missingorspent");
    }
    if (!checkOnly && !CheckAppTransaction(tx, state, view, payloads, index.nHeight, false)) {
        return failed("CheckAppTransaction");
    }
    if (!CountSigOps(GetLegacySigOpCount(tx))) return false;
    inputs += tx.vin.size();
    if (tx.IsCoinBase()) return true;

    if (SpendsLockedOutput(tx, view, index.nHeight - 1)) {
        LogPrintError("ConnectBlock(): %s spends a locked output", tx.GetHash().ToString());
        state.SetHeightDependent();
        return Reject(state, 100, "invalid-txin-locked");
    }
    prevHeights.clear();
    for (const SpentOutput& input : spent) prevHeights.push_back(input.nHeight);
    if (!checkOnly && ExistForbidTxin(g_nChainHeight, prevHeights)) {
        LogPrintError("%s: contain forbidden transaction(%s) txin", "ConnectBlock",
                      tx.GetHash().ToString());
        return Reject(state, 100, "bad-txns-forbid");
    }
    const int lockFlags = scriptFlags & SCRIPT_VERIFY_SEQUENCE ? LOCKTIME_VERIFY_SEQUENCE : 0;
    if (!SequenceLocks(tx, lockFlags, prevHeights, index)) {
        LogPrintError("%s: contains a non-BIP68-final transaction", "ConnectBlock");
        return Reject(state, 100, "bad-txns-nonfinal");
    }
    if ((scriptFlags & SCRIPT_VERIFY_P2SH) && !CountSigOps(GetP2SHSigOpCount(tx, view))) {
        return false;
    }

    for (const SpentOutput& input : spent) {
        if (!IsAssetOutput(*input.out)) fees += input.out->nValue;
    }
    fees -= tx.GetValueOut(false);

    const size_t place = &tx - block.vtx.data();
    const bool verified = ahead && ahead->IsVerified(place, tx, spent, scriptFlags);
    if (ahead && !verified) ahead->Skip(place);
    if (!CheckInputs(tx, state, view, runScripts && !verified, scriptFlags, checkOnly,
                     nScriptCheckThreads ? &checks : nullptr)) {
        return failed("CheckInputs");
    }
    return true;
}

bool Connection::CountSigOps(unsigned int count)
{
    sigOps += count;
    if (sigOps <= maxSigOps) return true;
    LogPrintError("ConnectBlock(): too many sigops");
    return Reject(state, 100, "bad-blk-sigops");
}

bool Connection::CheckPayments()
{
    created = GetCreatedCoins(index);
    const CAmount reward = fees + created;
    std::string error;
    if (!IsBlockValueValid(block.vtx[0], index.nHeight, reward, error)) {
        LogPrintError("ConnectBlock(KOVA): %s", error);
        return Reject(state, 0, "bad-cb-amount");
    }
    if (!::CheckPayments(block, state, index, reward)) return false;
    payee = GetPaidMasternode(block.vtx[0], index.nHeight);
    return true;
}

bool Connection::StoreUndo()
{
    const bool stored = index.nStatus & BLOCK_HAVE_UNDO_DATA;
    if (stored && index.IsValid(BLOCK_VALID_SCRIPTS)) return true;
    if (!stored) {
        CDiskBlockPos pos;
        const CDataStream data = SerializeForDisk(undo);
        if (!FindUndoPos(state, index.nFile, pos, data.size() + UNDO_FRAME_BYTES)) {
            return LogPrintError("ConnectBlock(): FindUndoPos failed");
        }
        if (!UndoWriteToDisk(data, pos, index.pprev->GetBlockHash(), Params().MessageStart(),
                             IsInitialBlockDownload())) {
            return AbortWithFatalError(state, "Failed to write undo data");
        }
        pblocktree->KeepUndoPos(index, pos.nPos);
        index.nStatus |= BLOCK_HAVE_UNDO_DATA;
    }
    index.RaiseValidityLevel(BLOCK_VALID_SCRIPTS);
    setChangedBlockIndex.insert(&index);
    return true;
}

void Connection::StoreRecords()
{
    records->Finish();
    NotePayee(*batch, payee, index);
    auto store = [batch = std::move(batch), balances = std::move(balances), created = created,
                  putsCandy = records->PutsCandy(), payee = payee, height = index.nHeight,
                  time = index.GetBlockTime()]() mutable {
        if (!payee.empty()) batch->AddMasternodePayee(payee, height, time);
        if (balances.IsNeeded()) {
            PutChangeInfoToList(*batch, balances.GetInfo(created, putsCandy));
        }
        if (!batch->Commit()) throw dbwrapper_error("a block does not follow the last one");
    };
    // For a full block it takes as long as all the rest. Nothing of the block reaches the disk
    // before, since every writer waits for it.
    if (block.vtx.size() < STORED_BEHIND) return store();
    pblocktree->WorkBehind(std::move(store));
}
}  // namespace

bool MaySkipScripts(const CBlockIndex& index)
{
    const Consensus::Params& params = Params().GetConsensus();
    const CBlockIndex* assumed = LookupBlockIndex(hashAssumeValid);
    if (!assumed || assumed->GetAncestor(index.nHeight) != &index ||
        pindexBestHeader->GetAncestor(index.nHeight) != &index) {
        return false;
    }
    if (index.nHeight >= g_nStartJPOSHeight) {
        return GetBlockJPOSEquivalentTime(*pindexBestHeader, index) > ALWAYS_CHECKED_SECONDS;
    }
    // Produced blocks carry no work: what was mined before them counts.
    const CBlockIndex& mined =
        *pindexBestHeader->GetAncestor(std::min(pindexBestHeader->nHeight, g_nStartJPOSHeight - 1));
    return mined.GetMinedWork() >= UintToArith256(params.nMinChainWork) &&
           GetBlockProofEquivalentTime(mined, index, mined, params) > ALWAYS_CHECKED_SECONDS;
}

bool ConnectBlock(const CBlock& block, CValidationState& state, CBlockIndex* index,
                  CCoinsViewCache& view, bool checkOnly)
{
    // Only the storage fails like this; what a block holds never does.
    const auto abort = [&](const std::exception& e) {
        return AbortWithFatalError(state, std::string("Failed to connect block: ") + e.what());
    };
    try {
        return Connection(block, state, *index, view, checkOnly).Run();
    } catch (const dbwrapper_error& e) {
        return abort(e);
    } catch (const std::system_error& e) {
        return abort(e);
    }
}
