#include "wallet/accounts.h"

#include "chain/chain.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <iterator>

bool CountsForAccounts(const CWalletTx& wtx)
{
    return !wtx.IsAbandoned() && wtx.GetBlocksToMaturity() <= 0 && wtx.GetDepthInMainChain() >= 0;
}

bool HasArrived(const CWalletTx& wtx, int nMinDepth, bool fAddLocked)
{
    return IsInChainOrPool(wtx) && wtx.GetDepthInMainChain(fAddLocked) >= nMinDepth;
}

void AccountSums::Sums::Add(const CWalletTx& wtx, bool fArrived, isminefilter filter)
{
    const CAmount nDebit = wtx.GetDebit(filter);
    spent[wtx.strFromAccount] -= nDebit;
    for (uint32_t n = 0; n < wtx.vout.size(); ++n) {
        const CTxOut& out = wtx.vout[n];
        const isminetype mine = wtx.pwallet->IsMine(out);
        if (mine == MINE_NO || IsAssetOutput(out)) continue;
        if (nDebit > 0 && wtx.GivesBack(n)) {
            if (mine & filter) spent[wtx.strFromAccount] += out.nValue;
            continue;
        }
        CTxDestination payee;
        ExtractDestination(out.scriptPubKey, payee);
        const CAmount nReceived = fArrived && (mine & filter) ? out.nValue : 0;
        if (nDebit > 0) {
            Returned& sums = returned[{wtx.strFromAccount, payee}];
            sums.change += out.nValue;
            sums.received += nReceived;
        } else if (nReceived > 0) {
            received[payee] += nReceived;
        }
    }
}

void AccountSums::Sums::AddTo(AccountBalances& balances, const CWallet& wallet) const
{
    const AddressBook& book = wallet.addressBook;
    for (const auto& [account, amount] : spent) balances[account] += amount;
    for (const auto& [payee, amount] : received) balances[book.AccountOf(payee)] += amount;
    for (const auto& [key, amounts] : returned) {
        const auto& [account, payee] = key;
        const CAddressBookData* entry = book.Find(payee);
        if (!entry || std::holds_alternative<CNoDestination>(payee)) {
            balances[account] += amounts.change;
        } else if (amounts.received > 0) {
            balances[entry->name] += amounts.received;
        }
    }
}

AccountBalances AccountSums::Count(const CWallet& wallet, int nMinDepth, bool fAddLocked,
                                   isminefilter filter)
{
    // No chain that replaces the present one reaches so far back, as a rule.
    static constexpr int SETTLED_DEPTH = 100;

    wallet.OwnUnspent();  // learns of new keys, which makes this forget
    const auto depthOf = [](const CBlockIndex& index) {
        return chainActive.Height() - index.nHeight + 1;
    };
    // An amount out of range ends the count, which then leaves nothing behind.
    auto found = known.extract(filter);
    if (found && found.mapped().newest && !chainActive.Contains(found.mapped().newest)) found = {};
    Known sums;
    if (found) {
        sums = std::move(found.mapped());
    } else {
        for (const auto& [txid, wtx] : wallet.mapWallet) sums.open.insert(txid);
    }

    Sums recent;
    AccountBalances balances;
    const auto addRecent = [&](const CWalletTx& wtx) {
        if (CountsForAccounts(wtx)) recent.Add(wtx, HasArrived(wtx, nMinDepth, fAddLocked), filter);
    };
    if (nMinDepth > SETTLED_DEPTH || (sums.newest && depthOf(*sums.newest) < nMinDepth)) {
        for (const auto& [txid, wtx] : wallet.mapWallet) addRecent(wtx);
    } else {
        std::erase_if(sums.open, [&](const uint256& txid) {
            const CWalletTx& wtx = wallet.mapWallet.at(txid);
            const CBlockIndex* index = nullptr;
            if (wtx.GetDepthInMainChain(index, false) < SETTLED_DEPTH || !CountsForAccounts(wtx)) {
                addRecent(wtx);
                return false;
            }
            sums.settled.Add(wtx, true, filter);
            if (!sums.newest || sums.newest->nHeight < index->nHeight) sums.newest = index;
            return true;
        });
        sums.settled.AddTo(balances, wallet);
    }
    recent.AddTo(balances, wallet);
    known.emplace(filter, std::move(sums));
    return balances;
}

void AccountSums::Add(const uint256& txid)
{
    for (auto& [filter, sums] : known) sums.open.insert(txid);
}

void AccountSums::Change(const uint256& txid)
{
    std::erase_if(known, [&](const auto& item) { return !item.second.open.contains(txid); });
}

void AccountSums::Remove(const uint256& txid)
{
    for (auto sums = known.begin(); sums != known.end();) {
        sums = sums->second.open.erase(txid) > 0 ? std::next(sums) : known.erase(sums);
    }
}
