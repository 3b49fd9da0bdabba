#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "util/log.h"
#include "wallet/fees.h"
#include "wallet/maturity.h"
#include "wallet/outputs.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <iterator>
#include <sstream>
#include <stdexcept>
#include <string>

namespace
{
// The operation's name is the beginning of the text.
void CheckRange(CAmount amount, const Currency& currency, const char* operation)
{
    if (amount >= 0 && amount <= (currency.IsAsset() ? MAX_ASSETS : MAX_MONEY)) return;
    throw std::runtime_error(tinyformat::format("%s %s value out of range", operation,
                                                currency.IsAsset() ? "asset" : "kova"));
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

bool IsTimeLocked(const CWalletTx& wtx, const CTxOut& out)
{
    return IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion);
}

// Of an output in that currency.
CAmount OwnValue(const CWallet& wallet, const CTxOut& out, isminefilter filter,
                 const Currency& currency)
{
    CheckRange(out.nValue, currency, "CWallet::GetCredit():");
    return wallet.IsMine(out) & filter ? out.nValue : 0;
}

// The sum of the unspent outputs that can be spent, or with fLocked of those that are time-locked.
// final is cleared when the passing of blocks will change the sum.
CAmount UnspentCredit(const CWalletTx& wtx, bool fLocked, isminefilter filter,
                      const Currency& currency, const CQuenaryAddress* pAddress,
                      const char* operation, bool* final = nullptr)
{
    const AddressFilter toAddress(pAddress);
    CAmount total = 0;
    for (uint32_t i = 0; i < wtx.vout.size(); ++i) {
        boost::this_thread::interruption_point();
        const CTxOut& out = wtx.vout[i];
        if (final && out.nUnlockedHeight > 0) *final = false;
        if (IsTimeLocked(wtx, out) != fLocked || !currency.IsHeldBy(out) ||
            !toAddress.Passes(out) || wtx.pwallet->IsSpent(wtx.GetHash(), i)) {
            continue;
        }
        // Only what was transferred counts as locked.
        if (fLocked && currency.IsAsset() && GetPayloadClass(out) != PAYLOAD_TRANSFER_ASSET)
            continue;
        total += OwnValue(*wtx.pwallet, out, filter, currency);
        CheckRange(total, currency, operation);
    }
    return total;
}
}  // namespace

CAmount CWallet::GetDebit(const CTxIn& txin, isminefilter filter, const Currency& currency,
                          const CQuenaryAddress* pAddress) const
{
    LOCK(cs_wallet);
    const auto found = mapWallet.find(txin.prevout.hash);
    if (found == mapWallet.end() || txin.prevout.n >= found->second.vout.size()) return 0;
    const CTxOut& spent = found->second.vout[txin.prevout.n];
    if (!AddressFilter(pAddress).Passes(spent) || !currency.IsHeldBy(spent)) return 0;
    return IsMine(spent) & filter ? spent.nValue : 0;
}

CAmount CWallet::GetCredit(const CTxOut& txout, isminefilter filter, const Currency& currency) const
{
    return currency.IsHeldBy(txout) ? OwnValue(*this, txout, filter, currency) : 0;
}

bool CWallet::IsUnlabelled(const CTxOut& txout) const
{
    if (IsMine(txout) == MINE_NO) return false;
    CTxDestination dest;
    if (!ExtractDestination(txout.scriptPubKey, dest)) return true;
    LOCK(cs_wallet);
    return !addressBook.Find(dest);
}

CAmount CWallet::GetDebit(const CTransaction& tx, isminefilter filter, const Currency& currency,
                          const CQuenaryAddress* pAddress) const
{
    CAmount total = 0;
    for (const CTxIn& txin : tx.vin) {
        total += GetDebit(txin, filter, currency, pAddress);
        CheckRange(total, currency, "CWallet::GetDebit():");
    }
    return total;
}

CAmount CWallet::GetCredit(const CTransaction& tx, isminefilter filter, const Currency& currency,
                           const CQuenaryAddress* pAddress) const
{
    const AddressFilter toAddress(pAddress);
    CAmount total = 0;
    for (const CTxOut& out : tx.vout) {
        boost::this_thread::interruption_point();
        if (!currency.IsHeldBy(out) || !toAddress.Passes(out)) continue;
        total += OwnValue(*this, out, filter, currency);
        CheckRange(total, currency, "CWallet::GetCredit():");
    }
    return total;
}

CAmount CWalletTx::GetDebit(isminefilter filter, const Currency& currency,
                            const CQuenaryAddress* pAddress) const
{
    const auto part = [&](isminefilter mine, bool& known, CAmount& amount) {
        if (currency.IsAsset()) return pwallet->GetDebit(*this, mine, currency, pAddress);
        return Cached(known, amount, [&] { return pwallet->GetDebit(*this, mine); });
    };
    CAmount total = 0;
    if (filter & MINE_SPENDABLE) total += part(MINE_SPENDABLE, fDebitCached, nDebitCached);
    if (filter & MINE_WATCH_ONLY) {
        total += part(MINE_WATCH_ONLY, fWatchDebitCached, nWatchDebitCached);
    }
    return total;
}

CAmount CWalletTx::GetCredit(isminefilter filter, const Currency& currency,
                             const CQuenaryAddress* pAddress) const
{
    if (GetBlocksToMaturity() > 0) return 0;
    const auto part = [&](isminefilter mine, bool& known, CAmount& amount) {
        if (currency.IsAsset()) return pwallet->GetCredit(*this, mine, currency, pAddress);
        return Cached(known, amount, [&] { return pwallet->GetCredit(*this, mine); });
    };
    CAmount total = 0;
    if (filter & MINE_SPENDABLE) total += part(MINE_SPENDABLE, fCreditCached, nCreditCached);
    if (filter & MINE_WATCH_ONLY) {
        total += part(MINE_WATCH_ONLY, fWatchCreditCached, nWatchCreditCached);
    }
    return total;
}

static CAmount ImmatureCredit(const CWalletTx& wtx, isminefilter filter, const Currency& currency,
                              const CQuenaryAddress* pAddress, bool& known, CAmount& amount)
{
    if (wtx.GetBlocksToMaturity() == 0 || wtx.GetDepthInMainChain() <= 0) return 0;
    if (currency.IsAsset() || pAddress) {
        return wtx.pwallet->GetCredit(wtx, filter, currency, pAddress);
    }
    return Cached(known, amount, [&] { return wtx.pwallet->GetCredit(wtx, filter); });
}

CAmount CWalletTx::GetImmatureCredit(const Currency& currency,
                                     const CQuenaryAddress* pAddress) const
{
    return ImmatureCredit(*this, MINE_SPENDABLE, currency, pAddress, fImmatureCreditCached,
                          nImmatureCreditCached);
}

CAmount CWalletTx::GetImmatureWatchOnlyCredit(const Currency& currency,
                                              const CQuenaryAddress* pAddress) const
{
    return ImmatureCredit(*this, MINE_WATCH_ONLY, currency, pAddress, fImmatureWatchCreditCached,
                          nImmatureWatchCreditCached);
}

static CAmount AvailableCredit(const CWalletTx& wtx, isminefilter filter, const Currency& currency,
                               const CQuenaryAddress* pAddress, const char* operation, bool& known,
                               CAmount& amount)
{
    if (!wtx.pwallet || wtx.GetBlocksToMaturity() > 0) return 0;
    const bool fCacheable = !currency.IsAsset() && !pAddress;
    if (fCacheable && known) return amount;
    bool final = true;
    const CAmount total = UnspentCredit(wtx, false, filter, currency, pAddress, operation, &final);
    if (fCacheable) {
        amount = total;
        known = final;
    }
    return total;
}

CAmount CWalletTx::GetAvailableCredit(const Currency& currency,
                                      const CQuenaryAddress* pAddress) const
{
    return AvailableCredit(*this, MINE_SPENDABLE, currency, pAddress,
                           "CWalletTx::GetAvailableCredit() :", fAvailableCreditCached,
                           nAvailableCreditCached);
}

CAmount CWalletTx::GetAvailableWatchOnlyCredit(const Currency& currency,
                                               const CQuenaryAddress* pAddress) const
{
    return AvailableCredit(*this, MINE_WATCH_ONLY, currency, pAddress,
                           "CWalletTx::GetAvailableWatchOnlyCredit() :",
                           fAvailableWatchCreditCached, nAvailableWatchCreditCached);
}

static CAmount LockedCredit(const CWalletTx& wtx, isminefilter filter, const Currency& currency,
                            const CQuenaryAddress* pAddress, const char* operation)
{
    if (!wtx.pwallet || wtx.GetBlocksToMaturity() > 0) return 0;
    return UnspentCredit(wtx, true, filter, currency, pAddress, operation);
}

CAmount CWalletTx::GetLockedCredit(const Currency& currency, const CQuenaryAddress* pAddress) const
{
    return LockedCredit(*this, MINE_SPENDABLE, currency, pAddress,
                        "CWalletTx::GetLockedCredit() :");
}

CAmount CWalletTx::GetLockedWatchOnlyCredit(const Currency& currency,
                                            const CQuenaryAddress* pAddress) const
{
    return LockedCredit(*this, MINE_WATCH_ONLY, currency, pAddress,
                        "CWalletTx::GetLockedWatchOnlyCredit() :");
}

bool CWalletTx::GivesBack(uint32_t n) const
{
    CTxDestination payee;
    if (GetDebit(MINE_ALL) <= 0 || !ExtractDestination(vout[n].scriptPubKey, payee)) return false;
    const bool fSpender = std::ranges::any_of(vin, [&](const CTxIn& txin) {
        const CWalletTx* const source = pwallet->GetWalletTx(txin.prevout.hash);
        if (!source || txin.prevout.n >= source->vout.size()) return false;
        const CTxOut& spent = source->vout[txin.prevout.n];
        CTxDestination holder;
        return !IsAssetOutput(spent) && ExtractDestination(spent.scriptPubKey, holder) &&
               holder == payee;
    });
    if (!fSpender) return false;
    const auto note = mapValue.find(PAYMENTS_NOTE);
    if (note == mapValue.end()) {
        // Without one are operations on assets and applications, what others built, and the plain
        // payments of older files. The change of these went to new keys.
        return !fFromMe || std::ranges::any_of(vout, [](const CTxOut& out) {
            const PayloadClass code = GetPayloadClass(out).value_or(PAYLOAD_COIN_REMARK);
            return code != PAYLOAD_COIN_REMARK;
        });
    }
    std::istringstream payments(note->second);
    return std::find(std::istream_iterator<uint32_t>(payments), {}, n) ==
           std::istream_iterator<uint32_t>();
}

void CWalletTx::NotePayments(int nChangePos)
{
    std::string& note = mapValue[PAYMENTS_NOTE] = "";
    for (uint32_t n = 0; n < vout.size(); ++n) {
        if (static_cast<int>(n) != nChangePos && GivesBack(n)) note += std::to_string(n) + ' ';
    }
}

bool CWalletTx::IsChange(uint32_t n) const
{
    return pwallet->IsUnlabelled(vout[n]) || (pwallet->IsMine(vout[n]) != MINE_NO && GivesBack(n));
}

CAmount CWalletTx::GetChange() const
{
    CAmount total = 0;
    for (uint32_t n = 0; n < vout.size(); ++n) {
        if (IsAssetOutput(vout[n])) continue;
        CheckRange(vout[n].nValue, {}, "CWallet::GetChange():");
        if (IsChange(n)) total += vout[n].nValue;
        CheckRange(total, {}, "CWallet::GetChange():");
    }
    return total;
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
        if (debit > 0 ? IsChange(i) : !fMine) continue;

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
