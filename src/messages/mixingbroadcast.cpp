#include "messages/mixingbroadcast.h"

#include "chain/chain.h"
#include "keys/message_signer.h"
#include "mempool/txmempool.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/pool/accept.h"

#include <map>
#include <mutex>
#include <optional>

namespace
{
constexpr int STALE_DEPTH = 24;
constexpr int64_t UNMINED_SECONDS = 60 * 60;

struct StoredBroadcast {
    CUmbrixBroadcastTx record;
    int64_t nTimeAdded;
};

std::mutex cs_mapubtx;
std::map<uint256, StoredBroadcast> mapUBTX;

std::vector<uint256> ListLongUnmined()
{
    const int64_t nBefore = GetSteadyTime() - UNMINED_SECONDS;
    std::vector<uint256> txids;
    LOCK(cs_mapubtx);
    for (const auto& [txid, stored] : mapUBTX) {
        if (stored.record.nMinedHeight == -1 && stored.nTimeAdded < nBefore) txids.push_back(txid);
    }
    return txids;
}
}  // namespace

std::string CUmbrixBroadcastTx::GetSignedText() const
{
    return tx.GetHash().ToString() + std::to_string(sigTime);
}

bool CUmbrixBroadcastTx::CheckSignature(const CPubKey& pubKeyMasternode) const
{
    std::string error;
    if (CMessageSigner::VerifyMessage(pubKeyMasternode, vchSig, GetSignedText(), error))
        return true;
    LogPrintMessage("CUmbrixBroadcastTx::CheckSignature -- Got bad ubtx signature, error: %s\n",
                    error);
    return false;
}

bool CUmbrixBroadcastTx::IsStale(int nHeight) const
{
    return nMinedHeight != -1 && nHeight - nMinedHeight > STALE_DEPTH;
}

bool AcceptMixingTransaction(CValidationState& state, const CTransaction& tx, MixingOffer offer,
                             bool* missingInputs)
{
    constexpr double PRIORITY_CREDIT = 1000.0;
    constexpr CAmount FEE_CREDIT = COIN / 10;

    const uint256& txid = tx.GetHash();
    // From an entry of the pool the credit could not be taken back.
    const bool fCredited = !mempool.exists(txid);
    if (fCredited)
        mempool.PrioritiseTransaction(txid, txid.ToString(), PRIORITY_CREDIT, FEE_CREDIT);
    const bool fFromPeer = offer == MixingOffer::FROM_PEER;
    const bool fAccepted = AcceptToMemoryPool(mempool, state, tx, fFromPeer, missingInputs, false,
                                              !fFromPeer, offer == MixingOffer::DRY_RUN);
    if (fCredited && !mempool.exists(txid)) mempool.ClearPrioritisation(txid);
    return fAccepted;
}

bool HaveMixingBroadcast(const uint256& txid)
{
    LOCK(cs_mapubtx);
    return mapUBTX.contains(txid);
}

std::optional<CUmbrixBroadcastTx> FindMixingBroadcast(const uint256& txid)
{
    LOCK(cs_mapubtx);
    const auto found = mapUBTX.find(txid);
    return found == mapUBTX.end() ? std::nullopt : std::optional(found->second.record);
}

void AddMixingBroadcast(const CUmbrixBroadcastTx& record)
{
    StoredBroadcast stored{record, GetSteadyTime()};
    // The signature does not cover that script: a peer that passes the record on could fill it with
    // megabytes.
    stored.record.masternodeVin = CTxIn(record.masternodeVin.prevout);
    LOCK(cs_mapubtx);
    mapUBTX.try_emplace(record.tx.GetHash(), std::move(stored));
}

void SyncMixingBroadcast(const CTransaction& tx, const CBlock* block)
{
    const uint256& txid = tx.GetHash();
    if (!HaveMixingBroadcast(txid)) return;

    LOCK(cs_main);
    const CBlockIndex* index = block ? LookupBlockIndex(block->GetHash()) : nullptr;
    if (block && !index) {
        LogPrintCategory("mixwell", "CMixwellClient::SyncTransaction -- Failed to find block %s\n",
                         block->GetHash().ToString());
        return;
    }
    LogPrintCategory("mixwell", "CMixwellClient::SyncTransaction -- txid=%s\n", txid.ToString());
    LOCK(cs_mapubtx);
    const auto found = mapUBTX.find(txid);
    if (found != mapUBTX.end()) found->second.record.nMinedHeight = index ? index->nHeight : -1;
}

void CheckMixingBroadcasts(int nHeight)
{
    LOCK(cs_main);
    std::vector<uint256> lost = ListLongUnmined();
    std::erase_if(lost, [](const uint256& txid) { return mempool.exists(txid); });
    for (const uint256& txid : lost) mempool.ClearPrioritisation(txid);

    LOCK(cs_mapubtx);
    for (const uint256& txid : lost) mapUBTX.erase(txid);
    std::erase_if(mapUBTX, [=](const auto& item) { return item.second.record.IsStale(nHeight); });
    LogPrintCategory("mixwell", "CMixwell::CheckUBTXes -- mapUBTX.size()=%llu\n", mapUBTX.size());
}
