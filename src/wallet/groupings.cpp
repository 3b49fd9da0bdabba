#include "wallet/groupings.h"

#include "mempool/locktime.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <cstddef>
#include <vector>

std::map<CTxDestination, CAmount> GetAddressBalances(const CWallet& wallet)
{
    std::map<CTxDestination, CAmount> balances;
    for (const auto& [hash, wtx] : wallet.mapWallet) {
        if (!CheckFinalTx(wtx) || !wtx.IsTrusted()) continue;
        if (wtx.GetBlocksToMaturity() > 0) continue;
        const int depth = wtx.GetDepthInMainChain();
        if (depth < 0 || (depth == 0 && wtx.GetDebit(MINE_ALL) <= 0)) continue;

        for (uint32_t i = 0; i < wtx.vout.size(); ++i) {
            const CTxOut& out = wtx.vout[i];
            CTxDestination address;
            if (IsAssetOutput(out) || wallet.IsMine(out) == MINE_NO ||
                !ExtractDestination(out.scriptPubKey, address)) {
                continue;
            }
            // An address whose outputs are all spent is listed with nothing.
            balances[address] += wallet.IsSpent(hash, i) ? 0 : out.nValue;
        }
    }
    return balances;
}

namespace
{
// Sets of addresses that merge (a disjoint-set forest).
class AddressGroups
{
public:
    size_t Add(const CTxDestination& address)
    {
        const auto [found, added] = members.try_emplace(address, parents.size());
        if (added) parents.push_back(found->second);
        return found->second;
    }

    void Join(size_t a, size_t b) { parents[Root(a)] = Root(b); }

    std::set<std::set<CTxDestination>> Result()
    {
        std::map<size_t, std::set<CTxDestination>> groups;
        for (const auto& [address, member] : members) groups[Root(member)].insert(address);
        std::set<std::set<CTxDestination>> result;
        for (auto& [root, group] : groups) result.insert(std::move(group));
        return result;
    }

private:
    size_t Root(size_t member)
    {
        while (parents[member] != member) {
            member = parents[member] = parents[parents[member]];
        }
        return member;
    }

    std::map<CTxDestination, size_t> members;
    std::vector<size_t> parents;
};
}  // namespace

std::set<std::set<CTxDestination>> GetAddressGroupings(const CWallet& wallet)
{
    AddressGroups groups;
    for (const auto& [hash, wtx] : wallet.mapWallet) {
        // Inputs of one transaction have one owner, who also gets its change.
        const size_t NONE = SIZE_MAX;
        size_t spender = NONE;
        const auto add = [&](const CTxOut& out, bool linked) {
            CTxDestination address;
            if (IsAssetOutput(out) || !ExtractDestination(out.scriptPubKey, address)) return;
            const size_t member = groups.Add(address);
            if (!linked) return;
            if (spender != NONE) groups.Join(member, spender);
            spender = member;
        };
        for (const CTxIn& txin : wtx.vin) {
            if (wallet.IsMine(txin) == MINE_NO) continue;
            add(wallet.mapWallet.at(txin.prevout.hash).vout[txin.prevout.n], true);
        }
        const bool spends = spender != NONE;
        for (uint32_t n = 0; n < wtx.vout.size(); ++n) {
            const CTxOut& out = wtx.vout[n];
            if (wallet.IsMine(out) != MINE_NO) add(out, spends && wtx.IsChange(n));
        }
    }
    return groups.Result();
}
