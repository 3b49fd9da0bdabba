#include "wallet/wallet.h"

#include "script/standard.h"

#include <algorithm>

static CTxDestination PayeeOf(const CScript& script)
{
    CTxDestination payee;
    ExtractDestination(script, payee);
    return payee;
}

void CWallet::AddPayees(const CWalletTx& wtx) const
{
    if (!payees) return;
    for (uint32_t i = 0; i < wtx.vout.size(); ++i) {
        payees->emplace(PayeeOf(wtx.vout[i].scriptPubKey), std::pair(&wtx, i));
    }
}

void CWallet::RemovePayees(const CWalletTx& wtx) const
{
    if (!payees) return;
    for (const CTxOut& out : wtx.vout) {
        const auto [begin, end] = payees->equal_range(PayeeOf(out.scriptPubKey));
        for (auto output = begin; output != end;) {
            output = output->second.first == &wtx ? payees->erase(output) : std::next(output);
        }
    }
}

std::set<COutPoint> CWallet::OutputsTo(const CTxDestination& payee) const
{
    if (!payees) {
        payees.emplace();
        for (const auto& [hash, wtx] : mapWallet) AddPayees(wtx);
    }
    std::set<COutPoint> outputs;
    const auto [begin, end] = payees->equal_range(payee);
    for (auto output = begin; output != end; ++output) {
        const auto& [wtx, n] = output->second;
        outputs.emplace(wtx->GetHash(), n);
    }
    return outputs;
}

void CWallet::UpdateOwnership(const std::set<CTxDestination>& changed)
{
    for (const CTxDestination& payee : changed) {
        for (const COutPoint& outpoint : OutputsTo(payee)) {
            accountSums.Forget();
            mixingRounds.Forget();
            UpdateUnspent(outpoint);
            const auto [begin, end] = mapTxSpends.equal_range(outpoint);
            for (auto spend = begin; spend != end; ++spend) spend->second->MarkDirty();
        }
    }
}

void CWallet::UpdateOwnership(const CScript& changed)
{
    UpdateOwnership(std::set{PayeeOf(changed)});
}

std::set<CTxDestination> CWallet::PayeesWith(const std::vector<CKeyID>& keys) const
{
    std::set<CTxDestination> result(keys.begin(), keys.end());
    result.insert(CNoDestination());  // several keys together
    LOCK(cs_KeyStore);
    for (const auto& [id, script] : mapScripts) {
        txnouttype type;
        std::vector<CTxDestination> owners;
        int nRequired;
        if (ExtractDestinations(script, type, owners, nRequired) &&
            std::ranges::any_of(owners,
                                [&](const auto& owner) { return result.contains(owner); })) {
            result.insert(id);
        }
    }
    return result;
}
