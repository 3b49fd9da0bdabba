#include "jpos/assembler.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/pow.h"
#include "consensus/subsidy.h"
#include "consensus/validation_state.h"
#include "consensus/versionbits.h"
#include "jpos/blockfill.h"
#include "mempool/txmempool.h"
#include "net/timedata.h"
#include "primitives/merkle.h"
#include "script/standard.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "validation/accept.h"
#include "validation/inputs.h"
#include "validation/payeehooks.h"
#include "validation/tip.h"

#include <algorithm>
#include <cassert>
#include <stdexcept>

CScript COINBASE_FLAGS;
std::atomic<uint64_t> nLastBlockTx{0};
std::atomic<uint64_t> nLastBlockSize{0};

namespace
{
// A block leaves that much room below the limit of the rules.
constexpr int64_t SPARE_BYTES = 1000;
constexpr size_t MAX_COINBASE_SCRIPT_BYTES = 100;

bool IsProduced(const CBlockIndex& prev)
{
    return prev.nHeight + 1 >= g_nStartJPOSHeight;
}

BlockLimits GetLimits(const CBlockIndex& prev, const Consensus::Params& params,
                      const CTransaction& coinbase)
{
    const bool vip0001 = VersionBitsTipState(params, Consensus::DEPLOY_VIP0001) == THRESHOLD_ACTIVE;
    const int64_t most = MaxBlockBytes(vip0001) - SPARE_BYTES;
    const int64_t maxBytes = std::clamp(GetNumberOption("-blockmaxsize"), SPARE_BYTES, most);
    const auto upToMax = [maxBytes](OptionOf<int64_t> option) {
        return uint64_t(std::clamp<int64_t>(GetNumberOption(option), 0, maxBytes));
    };
    return {
        .height = prev.nHeight + 1,
        .lockTimeCutoff = prev.GetPastMedianTime(),
        .maxBytes = uint64_t(maxBytes),
        .priorityBytes = upToMax("-blockprioritysize"),
        .minBytes = upToMax("-blockminsize"),
        .maxSigOps = MaxBlockSigOps(vip0001),
        .coinbaseBytes = coinbase.GetTotalSize(),
        .coinbaseSigOps = GetLegacySigOpCount(coinbase),
    };
}

// Produced blocks pay the collateral address of this node's masternode, whatever the caller wants.
bool GetProducerScript(CScript& script)
{
    COutPoint collateral;
    CKeyID owner;
    if (!GetOwnCollateral(collateral, owner)) {
        LogPrintMessage(
            "JPOS_Warning:create block not find the outpoint(%s),maybe need to start alias or "
            "check the masternode list\n",
            collateral.ToStringShort());
        return false;
    }
    script = GetScriptForDestination(owner);
    return true;
}

void SetInputScript(CMutableTransaction& coinbase, const CScript& script)
{
    assert(script.size() <= MAX_COINBASE_SCRIPT_BYTES);
    coinbase.vin[0].scriptSig = script;
}
}  // namespace

std::unique_ptr<CNewBlockTemplate> CreateNewBlock(const CChainParams& params,
                                                  const CScript& scriptPubKeyIn)
{
    const Consensus::Params& consensus = params.GetConsensus();
    auto result = std::make_unique<CNewBlockTemplate>();
    CBlock& block = result->block;

    LOCK(cs_main);
    CBlockIndex* prev = chainActive.Tip();
    const int height = prev->nHeight + 1;
    const bool produced = IsProduced(*prev);
    CScript payee = scriptPubKeyIn;
    if (produced && !GetProducerScript(payee)) return nullptr;

    block.nTime = GetAdjustedTime();
    block.nVersion = ComputeBlockVersion(prev, consensus);
    if (params.MineOnDemand()) block.nVersion = GetArg("-blockversion", block.nVersion);

    const CAmount subsidy = produced ? GetJPOSBlockSubsidy(prev->nHeight, consensus)
                                     : GetBlockSubsidy(prev->nBits, prev->nHeight, consensus);
    const auto makeCoinbase = [&](CAmount reward) {
        CMutableTransaction coinbase;
        coinbase.vin.resize(1);
        SetInputScript(coinbase, CScript() << int64_t{height} << OP_0);
        coinbase.vout.emplace_back(reward, payee);
        FillBlockPayments(coinbase, height, reward, block.txoutMasternodePayment,
                          block.voutSuperblockPayments);
        return CTransaction(coinbase);
    };
    // Whom it pays decides how much room it leaves; the fees only change the amounts.
    const std::vector<ChosenTransaction> chosen =
        ChooseTransactions(mempool, GetLimits(*prev, consensus, makeCoinbase(subsidy)));
    block.vtx.resize(1);
    result->vTxFees.resize(1);
    result->vTxSigOps.resize(1);
    CAmount fees = 0;
    for (const ChosenTransaction& choice : chosen) {
        block.vtx.push_back(*choice.tx);
        result->vTxFees.push_back(choice.fee);
        result->vTxSigOps.push_back(choice.sigOps);
        fees += choice.fee;
    }

    block.vtx[0] = makeCoinbase(subsidy + fees);
    result->vTxFees[0] = -fees;
    result->vTxSigOps[0] = GetLegacySigOpCount(block.vtx[0]);

    block.hashPrevBlock = prev->GetBlockHash();
    UpdateTime(&block, consensus, prev);
    block.nBits = produced ? 0 : GetNextWorkRequired(prev, &block, consensus);
    nLastBlockTx = block.vtx.size() - 1;
    nLastBlockSize = GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION);

    CValidationState state;
    if (!produced && !TestBlockValidity(state, params, block, prev, false, false)) {
        throw std::runtime_error(tinyformat::format("%s: TestBlockValidity failed: %s",
                                                    "CreateNewBlock", FormatStateMessage(state)));
    }
    return result;
}

int64_t UpdateTime(CBlockHeader* block, const Consensus::Params& params, const CBlockIndex* prev)
{
    const int64_t before = block->nTime;
    const int64_t now = std::max(GetEarliestTime(*prev), GetAdjustedTime());
    if (!IsProduced(*prev)) {
        if (before < now) block->nTime = now;
        if (params.fAllowMinDifficulty) block->nBits = GetNextWorkRequired(prev, block, params);
    }
    return now - before;
}

void IncrementExtraNonce(CBlock* block, const CBlockIndex* prev, unsigned int& nExtraNonceCount)
{
    thread_local uint256 hashPrevBlock;
    if (hashPrevBlock != block->hashPrevBlock) {
        nExtraNonceCount = 0;
        hashPrevBlock = block->hashPrevBlock;
    }
    if (IsProduced(*prev)) {
        // The producer writes the input script when it signs.
        nExtraNonceCount = 0;
        return;
    }
    ++nExtraNonceCount;
    CScript script = CScript() << int64_t{prev->nHeight + 1} << CScriptNum(nExtraNonceCount);
    script.insert(script.end(), COINBASE_FLAGS.begin(), COINBASE_FLAGS.end());
    CMutableTransaction coinbase(block->vtx[0]);
    SetInputScript(coinbase, script);
    block->vtx[0] = coinbase;
    block->hashMerkleRoot = BlockMerkleRoot(*block);
}
