#include "validation/payee_feed.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "consensus/subsidy.h"
#include "primitives/block.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/databases.h"
#include "util/log.h"
#include "validation/disk/blockfiles.h"

std::map<std::string, CMasternodePayee_IndexValue> gAllPayeeInfoMap;
std::mutex g_mutexAllPayeeInfo;
std::atomic<int> g_nLocalStartSavePayeeHeight{0};

// False when none is stored.
static bool LoadStartHeight()
{
    int height = 0;
    const bool stored = pblocktree->Read_LocalStartSavePayeeHeight_Index(height);
    g_nLocalStartSavePayeeHeight = stored ? height : 0;
    return stored;
}

void LoadPayeeRecords()
{
    if (LoadStartHeight()) {
        LogPrintMessage("JPOS_Message:read local start save payee height(%d) succ\n",
                        g_nLocalStartSavePayeeHeight.load());
    } else {
        LogPrintMessage("JPOS_Warning:init read local start save payee height fail\n");
    }
    std::map<std::string, CMasternodePayee_IndexValue> payees;
    if (!pblocktree->Read_MasternodePayee_Index(payees)) {
        LogPrintMessage("JPOS_Warning:init read masternode payee fail\n");
    }
    std::lock_guard lock(g_mutexAllPayeeInfo);
    gAllPayeeInfoMap = std::move(payees);
}

void ForgetPayeeRecords()
{
    std::lock_guard lock(g_mutexAllPayeeInfo);
    gAllPayeeInfoMap.clear();
    g_nLocalStartSavePayeeHeight = 0;
}

static const CMasternodePayee_IndexValue& CountPayment(
    std::map<std::string, CMasternodePayee_IndexValue>& payees, const std::string& payee,
    const CBlockIndex& index)
{
    const auto [record, added] = payees.try_emplace(payee);
    const int32_t times = added ? 1 : record->second.nPayeeTimes + 1;
    return record->second = {index.nHeight, index.GetBlockTime(), times};
}

std::string GetPaidMasternode(const CTransaction& coinbase, int height)
{
    if (coinbase.vout.size() < 2 || height < g_nSaveMasternodePayeeHeight) return "";
    const CTxOut& out = coinbase.vout[1];
    if (out.nValue != GetMasternodePayment(height, coinbase.GetValueOut(false))) {
        LogPrintMessage(
            "JPOS_Warning:curr height(%d) no masternode payee,this block may be super "
            "block,tx:%s\n",
            height, coinbase.ToString());
        return "";
    }
    CTxDestination destination;
    if (!ExtractDestination(out.scriptPubKey, destination)) return "";
    const CKeyID* key = std::get_if<CKeyID>(&destination);
    return key ? key->ToString() : "";
}

std::map<std::string, CMasternodePayee_IndexValue> GetPayeesAt(const CBlockIndex& last)
{
    std::map<std::string, CMasternodePayee_IndexValue> payees;
    {
        std::lock_guard lock(g_mutexAllPayeeInfo);
        payees = gAllPayeeInfoMap;
    }
    const CBlockIndex* fork = chainActive.FindFork(&last);
    for (const CBlockIndex* index = chainActive.Tip(); index != fork; index = index->pprev) {
        pblocktree->TakeBackPayee(index->GetBlockHash(), payees);
    }
    for (int height = fork->nHeight + 1; height <= last.nHeight; ++height) {
        const CBlockIndex& index = *last.GetAncestor(height);
        CTransaction coinbase;
        if (!ReadCoinbaseFromDisk(coinbase, index)) continue;
        const std::string payee = GetPaidMasternode(coinbase, height);
        if (!payee.empty()) CountPayment(payees, payee, index);
    }
    return payees;
}

void NotePayee(CBlockIndexBatch& batch, const std::string& payee, const CBlockIndex& index)
{
    if (index.nHeight < g_nSaveMasternodePayeeHeight) return;
    if (g_nLocalStartSavePayeeHeight == 0) {
        batch.Write_LocalStartSavePayeeHeight_Index(index.nHeight);
        g_nLocalStartSavePayeeHeight = index.nHeight;
        LogPrintMessage("JPOS_Message:write local start save payee height:%d\n", index.nHeight);
    }
    if (payee.empty()) return;
    CMasternodePayee_IndexValue value;
    {
        std::lock_guard lock(g_mutexAllPayeeInfo);
        value = CountPayment(gAllPayeeInfoMap, payee, index);
    }
    LogPrintMessage(
        "JPOS_Info:add masternode payee,strPubKeyCollateralAddress:%s,nHeight:%d,nPayeeTimes:%d,"
        "blockTime:%lld\n",
        payee, value.nHeight, value.nPayeeTimes, value.blockTime);
}

CMasternodePayee_IndexValue RefreshPayee(const std::string& payee)
{
    CMasternodePayee_IndexValue value;
    const bool recorded = pblocktree->Read_MasternodePayee_Index(payee, value);
    std::lock_guard lock(g_mutexAllPayeeInfo);
    if (recorded) return gAllPayeeInfoMap[payee] = value;
    gAllPayeeInfoMap.erase(payee);
    return {0, 0, 0};
}
