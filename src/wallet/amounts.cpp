#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "util/log.h"
#include "wallet/maturity.h"
#include "wallet/outputs.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <stdexcept>

namespace
{
// The operation's name is the beginning of the text.
void CheckRange(CAmount amount, bool fAsset, const char* operation)
{
    if (amount >= 0 && amount <= (fAsset ? MAX_ASSETS : MAX_MONEY)) return;
    throw std::runtime_error(
        tinyformat::format("%s %s value out of range", operation, fAsset ? "asset" : "kova"));
}

// The remembered amount, computed first where nothing is remembered.
template <typename Compute>
CAmount Cached(bool& known, CAmount& amount, Compute compute)
{
    if (!known) {
        amount = compute();
        known = true;
    }
    return amount;
}

bool IsCounted(const CTxOut& out, bool fAsset, const uint256* pAssetId)
{
    return fAsset ? HoldsAsset(out, *pAssetId) : !IsAssetOutput(out);
}

bool IsTimeLocked(const CWalletTx& wtx, const CTxOut& out)
{
    return IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion);
}

// The sum of the unspent outputs that can be spent, or with fLocked of those that are time-locked.
// final is cleared when the passing of blocks will change the sum.
CAmount UnspentCredit(const CWalletTx& wtx, bool fLocked, isminefilter filter, bool fAsset,
                      const uint256* pAssetId, const CQuenaryAddress* pAddress,
                      const char* operation, bool* final = nullptr)
{
    const AddressFilter toAddress(pAddress);
    CAmount total = 0;
    for (uint32_t i = 0; i < wtx.vout.size(); ++i) {
        boost::this_thread::interruption_point();
        const CTxOut& out = wtx.vout[i];
        if (final && out.nUnlockedHeight > 0) *final = false;
        if (IsTimeLocked(wtx, out) != fLocked || !IsCounted(out, fAsset, pAssetId) ||
            !toAddress.Passes(out) || wtx.pwallet->IsSpent(wtx.GetHash(), i)) {
            continue;
        }
        // Only what was transferred counts as locked.
        if (fLocked && fAsset && GetPayloadClass(out) != PAYLOAD_TRANSFER_ASSET) continue;
        total += wtx.pwallet->GetCredit(out, filter, fAsset);
        CheckRange(total, fAsset, operation);
    }
    return total;
}
}  // namespace

CAmount CWallet::GetDebit(const CTxIn& txin, isminefilter filter, bool fAsset,
                          const uint256* pAssetId, const CQuenaryAddress* pAddress) const
{
    if (fAsset && !pAssetId) return 0;
    LOCK(cs_wallet);
    const auto found = mapWallet.find(txin.prevout.hash);
    if (found == mapWallet.end() || txin.prevout.n >= found->second.vout.size()) return 0;
    const CTxOut& spent = found->second.vout[txin.prevout.n];
    if (!AddressFilter(pAddress).Passes(spent) || !IsCounted(spent, fAsset, pAssetId)) return 0;
    return IsMine(spent) & filter ? spent.nValue : 0;
}

CAmount CWallet::GetCredit(const CTxOut& txout, isminefilter filter, bool fAsset) const
{
    if (IsAssetOutput(txout) != fAsset) return 0;
    CheckRange(txout.nValue, fAsset, "CWallet::GetCredit():");
    return IsMine(txout) & filter ? txout.nValue : 0;
}

bool CWallet::IsChange(const CTxOut& txout) const
{
    if (IsMine(txout) == MINE_NO) return false;
    CTxDestination dest;
    if (!ExtractDestination(txout.scriptPubKey, dest)) return true;
    LOCK(cs_wallet);
    return mapAddressBook.count(dest) == 0;
}

CAmount CWallet::GetChange(const CTxOut& txout, bool fAsset) const
{
    CheckRange(txout.nValue, fAsset, "CWallet::GetChange():");
    return IsChange(txout) ? txout.nValue : 0;
}

CAmount CWallet::GetDebit(const CTransaction& tx, isminefilter filter, bool fAsset,
                          const uint256* pAssetId, const CQuenaryAddress* pAddress) const
{
    CAmount total = 0;
    for (const CTxIn& txin : tx.vin) {
        total += GetDebit(txin, filter, fAsset, pAssetId, pAddress);
        CheckRange(total, fAsset, "CWallet::GetDebit():");
    }
    return total;
}

CAmount CWallet::GetCredit(const CTransaction& tx, isminefilter filter, bool fAsset,
                           const uint256* pAssetId, const CQuenaryAddress* pAddress) const
{
    if (fAsset && !pAssetId) return 0;
    const AddressFilter toAddress(pAddress);
    CAmount total = 0;
    for (const CTxOut& out : tx.vout) {
        boost::this_thread::interruption_point();
        if (!IsCounted(out, fAsset, pAssetId) || !toAddress.Passes(out)) continue;
        total += GetCredit(out, filter, fAsset);
        CheckRange(total, fAsset, "CWallet::GetCredit():");
    }
    return total;
}

CAmount CWallet::GetChange(const CTransaction& tx, bool fAsset) const
{
    CAmount total = 0;
    for (const CTxOut& out : tx.vout) {
        if (IsAssetOutput(out) != fAsset) continue;
        total += GetChange(out, fAsset);
        CheckRange(total, fAsset, "CWallet::GetChange():");
    }
    return total;
}

CAmount CWalletTx::GetDebit(isminefilter filter, bool fAsset, const uint256* pAssetId,
                            const CQuenaryAddress* pAddress) const
{
    const auto part = [&](isminefilter mine, bool& known, CAmount& amount) {
        if (fAsset) return pwallet->GetDebit(*this, mine, true, pAssetId, pAddress);
        return Cached(known, amount, [&] { return pwallet->GetDebit(*this, mine); });
    };
    CAmount total = 0;
    if (filter & MINE_SPENDABLE) total += part(MINE_SPENDABLE, fDebitCached, nDebitCached);
    if (filter & MINE_WATCH_ONLY) {
        total += part(MINE_WATCH_ONLY, fWatchDebitCached, nWatchDebitCached);
    }
    return total;
}

CAmount CWalletTx::GetCredit(isminefilter filter, bool fAsset, const uint256* pAssetId,
                             const CQuenaryAddress* pAddress) const
{
    if (GetBlocksToMaturity() > 0) return 0;
    const auto part = [&](isminefilter mine, bool& known, CAmount& amount) {
        if (fAsset) return pwallet->GetCredit(*this, mine, true, pAssetId, pAddress);
        return Cached(known, amount, [&] { return pwallet->GetCredit(*this, mine); });
    };
    CAmount total = 0;
    if (filter & MINE_SPENDABLE) total += part(MINE_SPENDABLE, fCreditCached, nCreditCached);
    if (filter & MINE_WATCH_ONLY) {
        total += part(MINE_WATCH_ONLY, fWatchCreditCached, nWatchCreditCached);
    }
    return total;
}

static CAmount ImmatureCredit(const CWalletTx& wtx, isminefilter filter, bool fAsset,
                              const uint256* pAssetId, const CQuenaryAddress* pAddress,
                              bool fUseCache, bool& known, CAmount& amount)
{
    if (wtx.GetBlocksToMaturity() == 0 || wtx.GetDepthInMainChain() <= 0) return 0;
    if (fAsset || pAddress) {
        return wtx.pwallet->GetCredit(wtx, filter, fAsset, pAssetId, pAddress);
    }
    known &= fUseCache;
    return Cached(known, amount, [&] { return wtx.pwallet->GetCredit(wtx, filter); });
}

CAmount CWalletTx::GetImmatureCredit(bool fAsset, const uint256* pAssetId,
                                     const CQuenaryAddress* pAddress, bool fUseCache) const
{
    return ImmatureCredit(*this, MINE_SPENDABLE, fAsset, pAssetId, pAddress, fUseCache,
                          fImmatureCreditCached, nImmatureCreditCached);
}

CAmount CWalletTx::GetImmatureWatchOnlyCredit(bool fAsset, const uint256* pAssetId,
                                              const CQuenaryAddress* pAddress, bool fUseCache) const
{
    return ImmatureCredit(*this, MINE_WATCH_ONLY, fAsset, pAssetId, pAddress, fUseCache,
                          fImmatureWatchCreditCached, nImmatureWatchCreditCached);
}

static CAmount AvailableCredit(const CWalletTx& wtx, isminefilter filter, bool fAsset,
                               const uint256* pAssetId, const CQuenaryAddress* pAddress,
                               bool fUseCache, const char* operation, bool& known, CAmount& amount)
{
    if (!wtx.pwallet || (fAsset && !pAssetId) || wtx.GetBlocksToMaturity() > 0) return 0;
    const bool fCacheable = !fAsset && !pAddress;
    if (fCacheable && fUseCache && known) return amount;
    bool final = true;
    const CAmount total =
        UnspentCredit(wtx, false, filter, fAsset, pAssetId, pAddress, operation, &final);
    if (fCacheable) {
        amount = total;
        known = final;
    }
    return total;
}

CAmount CWalletTx::GetAvailableCredit(bool fAsset, const uint256* pAssetId,
                                      const CQuenaryAddress* pAddress, bool fUseCache) const
{
    return AvailableCredit(*this, MINE_SPENDABLE, fAsset, pAssetId, pAddress, fUseCache,
                           "CWalletTx::GetAvailableCredit() :", fAvailableCreditCached,
                           nAvailableCreditCached);
}

CAmount CWalletTx::GetAvailableWatchOnlyCredit(bool fAsset, const uint256* pAssetId,
                                               const CQuenaryAddress* pAddress,
                                               bool fUseCache) const
{
    return AvailableCredit(*this, MINE_WATCH_ONLY, fAsset, pAssetId, pAddress, fUseCache,
                           "CWalletTx::GetAvailableWatchOnlyCredit() :",
                           fAvailableWatchCreditCached, nAvailableWatchCreditCached);
}

static CAmount LockedCredit(const CWalletTx& wtx, isminefilter filter, bool fAsset,
                            const uint256* pAssetId, const CQuenaryAddress* pAddress,
                            const char* operation)
{
    if (!wtx.pwallet || (fAsset && !pAssetId) || wtx.GetBlocksToMaturity() > 0) return 0;
    return UnspentCredit(wtx, true, filter, fAsset, pAssetId, pAddress, operation);
}

CAmount CWalletTx::GetLockedCredit(bool fAsset, const uint256* pAssetId,
                                   const CQuenaryAddress* pAddress) const
{
    return LockedCredit(*this, MINE_SPENDABLE, fAsset, pAssetId, pAddress,
                        "CWalletTx::GetLockedCredit() :");
}

CAmount CWalletTx::GetLockedWatchOnlyCredit(bool fAsset, const uint256* pAssetId,
                                            const CQuenaryAddress* pAddress) const
{
    return LockedCredit(*this, MINE_WATCH_ONLY, fAsset, pAssetId, pAddress,
                        "CWalletTx::GetLockedWatchOnlyCredit() :");
}

CAmount CWalletTx::GetChange(bool fAsset) const
{
    if (fAsset) return pwallet->GetChange(*this, true);
    return Cached(fChangeCached, nChangeCached, [this] { return pwallet->GetChange(*this); });
}

int CMerkleTx::GetBlocksToMaturity() const
{
    if (!IsCoinBase()) return 0;
    const CBlockIndex* index = nullptr;
    const int depth = GetDepthInMainChain(index);
    if (depth <= 0 || !index) return std::max(0, MINED_REWARD_DEPTH - depth);
    // One more than the chain asks for.
    return std::max(0, GetMaturityHeight(index->nHeight) - index->nHeight + 1 - depth);
}

bool CWalletTx::IsTrusted() const
{
    if (!CheckFinalTx(*this)) return false;
    const int depth = GetDepthInMainChain();
    if (depth != 0) return depth > 0;
    if (!bSpendZeroConfChange || GetDebit(MINE_ALL) <= 0 || !InMempool()) return false;
    return std::all_of(vin.begin(), vin.end(), [this](const CTxIn& txin) {
        return pwallet->IsMine(txin) == MINE_SPENDABLE || IsCandyClaimInput(txin);
    });
}

bool CWalletTx::IsForbid() const
{
    if (g_nChainHeight < g_nProtocolV2Height) return false;
    const int64_t height =
        nCachedHeight > 0 ? nCachedHeight : g_nChainHeight - GetDepthInMainChain(false) + 1;
    return height < g_nCriticalHeight;
}

void CWalletTx::GetAmounts(std::list<COutputEntry>& listReceived, std::list<COutputEntry>& listSent,
                           CAmount& nFee, std::string& strSentAccount, isminefilter filter) const
{
    listReceived.clear();
    listSent.clear();
    strSentAccount = strFromAccount;
    const CAmount debit = GetDebit(filter);
    nFee = debit > 0 ? debit - GetValueOut(false) : 0;

    for (uint32_t i = 0; i < vout.size(); ++i) {
        const CTxOut& out = vout[i];
        if (IsAssetOutput(out)) continue;
        const bool fMine = pwallet->IsMine(out) & filter;
        if (debit > 0 ? pwallet->IsChange(out) : !fMine) continue;

        CTxDestination dest;
        const CScript& script = out.scriptPubKey;
        if (!ExtractDestination(script, dest) && (script.empty() || script[0] != OP_RETURN)) {
            LogPrintMessage("CWalletTx::GetAmounts: Unknown transaction type found, txid %s\n",
                            GetHash().ToString());
        }
        const COutputEntry entry = {dest, out.nValue, static_cast<int>(i)};
        if (debit > 0) listSent.push_back(entry);
        if (fMine) listReceived.push_back(entry);
    }
}

void CWalletTx::GetAccountAmounts(const std::string& strAccount, CAmount& nReceived, CAmount& nSent,
                                  CAmount& nFee, isminefilter filter) const
{
    nReceived = nSent = nFee = 0;
    std::list<COutputEntry> received;
    std::list<COutputEntry> sent;
    CAmount fee;
    std::string sentAccount;
    GetAmounts(received, sent, fee, sentAccount, filter);
    if (strAccount == sentAccount) {
        for (const COutputEntry& entry : sent) nSent += entry.amount;
        nFee = fee;
    }
    LOCK(pwallet->cs_wallet);
    for (const COutputEntry& entry : received) {
        const auto found = pwallet->mapAddressBook.find(entry.destination);
        const bool fKnown = found != pwallet->mapAddressBook.end();
        if (fKnown ? found->second.name == strAccount : strAccount.empty()) {
            nReceived += entry.amount;
        }
    }
}
