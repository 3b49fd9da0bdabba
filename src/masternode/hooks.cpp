// The masternodes' answers: how far this node has caught up, what a coinbase may pay and to whom,
// and single entries of the list.
#include "chain/synchooks.h"
#include "connections/servicehooks.h"
#include "masternode/coinbase.h"
#include "masternode/config.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "messages/mixinghooks.h"
#include "validation/payeehooks.h"
#include "wallet/servicehooks.h"

#include <algorithm>
#include <tuple>

bool IsBlockchainSynced()
{
    return masternodeSync.IsBlockchainSynced();
}

bool IsMasternodeListSynced()
{
    return masternodeSync.IsMasternodeListSynced();
}

bool IsWinnersListSynced()
{
    return masternodeSync.IsWinnersListSynced();
}

bool IsFullySynced()
{
    return masternodeSync.IsSynced();
}

// --- Coinbases ---

bool IsBlockValueValid(const CTransaction& coinbase, int height, CAmount blockReward,
                       std::string& error)
{
    return CoinbaseRules::IsValueValid(coinbase, height, blockReward, error);
}

bool IsBlockValueExpected(const CTransaction& coinbase, int height, CAmount blockReward)
{
    return CoinbaseRules::IsValueExpected(coinbase, height, blockReward);
}

bool IsBlockPayeeValid(const CTransaction& coinbase, int height, CAmount blockReward)
{
    return CoinbaseRules::IsPayeeValid(coinbase, height, blockReward);
}

void FillBlockPayments(CMutableTransaction& coinbase, int height, CAmount blockReward,
                       CTxOut& masternodePayment, std::vector<CTxOut>& superblockPayments)
{
    CoinbaseRules::FillPayments(coinbase, height, blockReward, masternodePayment,
                                superblockPayments);
}

bool GetBlockPayee(int height, CScript& payee)
{
    return mnpayments.GetBlockPayee(height, payee);
}

// --- The list ---

bool GetPayeeProtocolVersion(const CScript& payee, int& version)
{
    masternode_info_t info;
    if (!mnodeman.GetMasternodeInfo(payee, info)) return false;
    version = info.nProtocolVersion;
    return true;
}

bool GetOwnCollateral(COutPoint& collateral, CKeyID& owner)
{
    collateral = activeMasternode.GetCollateralOutpoint();
    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(collateral, listed)) return false;
    owner = listed.collateralKeyID;
    return true;
}

bool GetMixingPermission(const COutPoint& collateral, CPubKey& key, bool& fAllowed)
{
    LOCK(mnodeman.cs);
    const CMasternode* pmn = mnodeman.Find(collateral);
    if (!pmn) return false;
    key = pmn->pubKeyMasternode;
    fAllowed = pmn->fMixingAllowed;
    return true;
}

void DisallowMixing(const COutPoint& collateral)
{
    mnodeman.DisallowMixing(collateral);
}

bool PopScheduledMnbRequestConnection(CService& address, std::set<uint256>& hashes)
{
    std::tie(address, hashes) = mnodeman.PopScheduledMnbRequestConnection();
    return address != CService() && !hashes.empty();
}

std::string GetMasternodeAlias(const COutPoint& collateral)
{
    const auto& entries = masternodeConfig.entryList();
    const auto entry =
        std::ranges::find(entries, collateral, &CMasternodeConfig::CMasternodeEntry::GetOutPoint);
    return entry == entries.end() ? "" : entry->strAlias;
}
