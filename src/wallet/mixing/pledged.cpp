#include "wallet/mixing/pledged.h"

#include "chain/chain.h"
#include "util/log.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <exception>
#include <map>
#include <set>
#include <sstream>

namespace
{
// The outputs that are pledged now, each with the height that frees it.
std::map<uint32_t, int> ReadNote(const CWalletTx& wtx)
{
    std::map<uint32_t, int> pledged;
    const auto note = wtx.mapValue.find(PLEDGE_NOTE);
    if (note == wtx.mapValue.end()) return pledged;
    std::istringstream text(note->second);
    uint32_t n;
    for (int nHeight; text >> n >> nHeight;) {
        if (nHeight > chainActive.Height()) pledged[n] = nHeight;
    }
    return pledged;
}

void WriteNote(CWalletTx& wtx, const std::map<uint32_t, int>& pledged)
{
    std::ostringstream text;
    for (const auto& [n, nHeight] : pledged) text << n << ' ' << nHeight << ' ';
    wtx.mapValue[PLEDGE_NOTE] = text.str();
}
}  // namespace

bool PledgeCoins(CWallet& wallet, const std::vector<COutPoint>& coins)
{
    std::set<uint256> changed;
    for (const COutPoint& coin : coins) {
        const auto found = wallet.mapWallet.find(coin.hash);
        if (found == wallet.mapWallet.end()) return false;
        std::map<uint32_t, int> pledged = ReadNote(found->second);
        pledged[coin.n] = chainActive.Height() + PLEDGE_BLOCKS;
        WriteNote(found->second, pledged);
        changed.insert(coin.hash);
    }
    if (!wallet.fFileBacked) return true;
    try {
        CWalletDB file(wallet.strWalletFile);
        for (const uint256& txid : changed) {
            if (!wallet.mapWallet.at(txid).WriteToDisk(file)) return false;
        }
        return true;
    } catch (const std::exception& e) {
        return LogPrintError("PledgeCoins: %s", e.what());
    }
}

bool IsPledged(const CWalletTx& wtx, uint32_t n)
{
    return wtx.mapValue.contains(PLEDGE_NOTE) && ReadNote(wtx).contains(n);
}

CAmount GetPledgedBalance(const CWallet& wallet)
{
    CAmount total = 0;
    for (const auto& own : wallet.OwnUnspent()) {
        const auto& [outpoint, coin] = own;
        if (IsPledged(*coin.tx, outpoint.n) && !wallet.IsSpent(own)) total += coin.value;
    }
    return total;
}
