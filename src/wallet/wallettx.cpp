#include "wallet/wallettx.h"

#include "chain/chain.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "wallet/servicehooks.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace
{
// Keys under which the stored map holds fields of the transaction, or once held them.
constexpr std::string_view RESERVED_VALUES[] = {"fromaccount", "version",   "spent",
                                                "n",           "timesmart", "unsent"};
}  // namespace

const uint256 CMerkleTx::ABANDON_HASH =
    uint256S("0000000000000000000000000000000000000000000000000000000000000001");

int CMerkleTx::GetDepthInMainChain(const CBlockIndex*& pindexRet, bool fQuicklock) const
{
    // Deeper transactions need no lock to be settled.
    static constexpr int LAST_DEPTH_WITH_LOCK = 5;

    int depth = 0;
    const CBlockIndex* index = HasBlock() ? LookupBlockIndex(hashBlock) : nullptr;
    if (index && chainActive.Contains(index)) {
        pindexRet = index;
        depth = chainActive.Height() - index->nHeight + 1;
        if (nIndex == -1) return -depth;
    }
    if (!fQuicklock || depth > LAST_DEPTH_WITH_LOCK || IsAbandoned()) return depth;
    return depth + GetLockConfirmations(GetHash());
}

int CMerkleTx::GetDepthInMainChain(bool fQuicklock) const
{
    const CBlockIndex* index = nullptr;
    return GetDepthInMainChain(index, fQuicklock);
}

void CWalletTx::Init(const CWallet* pwalletIn)
{
    pwallet = pwalletIn;
    mapValue.clear();
    vOrderForm.clear();
    fTimeReceivedIsTxTime = 0;
    nTimeReceived = 0;
    nTimeSmart = 0;
    fFromMe = 0;
    fUnsent = false;
    strFromAccount.clear();
    nOrderPos = -1;
    nCachedHeight = 0;
    nDebitCached = nCreditCached = nImmatureCreditCached = nAvailableCreditCached = 0;
    nAnonymizedCreditCached = nDenomUnconfCreditCached = nDenomConfCreditCached = 0;
    nWatchDebitCached = nWatchCreditCached = nImmatureWatchCreditCached = 0;
    nAvailableWatchCreditCached = 0;
    MarkDirty();
}

void CWalletTx::MarkDirty() const
{
    fDebitCached = fCreditCached = fImmatureCreditCached = fAvailableCreditCached = false;
    fAnonymizedCreditCached = fDenomUnconfCreditCached = fDenomConfCreditCached = false;
    fWatchDebitCached = fWatchCreditCached = fImmatureWatchCreditCached = false;
    fAvailableWatchCreditCached = false;
}

bool CWalletTx::IsEquivalentTo(const CWalletTx& other) const
{
    const auto bareHash = [](const CTransaction& tx) {
        CMutableTransaction bare(tx);
        for (CTxIn& in : bare.vin) in.scriptSig = CScript();
        return bare.GetHash();
    };
    return bareHash(*this) == bareHash(other);
}

std::map<std::string, std::string> CWalletTx::StoredValues() const
{
    std::map<std::string, std::string> values = mapValue;
    for (const std::string_view name : RESERVED_VALUES) values.erase(std::string(name));
    values["fromaccount"] = strFromAccount;
    if (nOrderPos != -1) values["n"] = i64tostr(nOrderPos);
    if (nTimeSmart != 0) values["timesmart"] = tinyformat::format("%u", nTimeSmart);
    if (fUnsent) values.emplace("unsent", "1");
    return values;
}

void CWalletTx::TakeStoredValues(std::vector<std::pair<std::string, std::string>> values)
{
    for (auto& [name, value] : values) {
        if (name == "fromaccount") {
            strFromAccount = std::move(value);
        } else if (name == "n") {
            nOrderPos = atoi64(value);
        } else if (name == "timesmart") {
            nTimeSmart = static_cast<uint32_t>(atoi64(value));
        } else if (name == "unsent") {
            fUnsent = true;
        } else if (std::ranges::find(RESERVED_VALUES, name) == std::end(RESERVED_VALUES)) {
            mapValue.emplace(std::move(name), std::move(value));
        }
    }
}
