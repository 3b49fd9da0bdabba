#include "wallet/mixing/rounds.h"

#include "util/log.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/mixable.h"
#include "wallet/servicehooks.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <limits>
#include <vector>

int MixingRounds::GetRealOutpointMixwellRounds(const COutPoint& outpoint)
{
    static constexpr int NOT_IN_WALLET = -1;
    static constexpr int NOT_DENOMINATED = -2;
    static constexpr int COLLATERAL = -3;
    static constexpr int NO_SUCH_OUTPUT = -4;

    const CWalletTx* wtx = wallet.GetWalletTx(outpoint.hash);
    if (!wtx) return NOT_IN_WALLET;
    if (outpoint.n >= wtx->vout.size()) return NO_SUCH_OUTPUT;

    // Ancestors first: histories are longer than a recursion may be deep.
    std::vector<COutPoint> todo = {outpoint};
    while (!todo.empty()) {
        boost::this_thread::interruption_point();
        const COutPoint now = todo.back();
        const CWalletTx& tx = wallet.mapWallet.at(now.hash);
        const CAmount value = tx.vout[now.n].nValue;
        int rounds = 0;
        if (IsCollateralAmount(value)) {
            rounds = COLLATERAL;
        } else if (!IsDenominatedAmount(value)) {
            rounds = NOT_DENOMINATED;
        } else if (std::all_of(tx.vout.begin(), tx.vout.end(),
                               [](const CTxOut& out) { return IsDenominatedAmount(out.nValue); })) {
            int fewest = std::numeric_limits<int>::max();
            for (const CTxIn& txin : tx.vin) {
                if (wallet.IsMine(txin) == MINE_NO) continue;
                const auto source = known.find(txin.prevout);
                if (source == known.end()) {
                    todo.push_back(txin.prevout);
                } else if (source->second >= 0) {
                    fewest = std::min(fewest, source->second);
                }
            }
            if (todo.back() != now) continue;
            if (fewest < MAX_COUNTED_ROUNDS) rounds = fewest + 1;
            if (fewest == MAX_COUNTED_ROUNDS) rounds = MAX_COUNTED_ROUNDS;
        }
        known[now] = rounds;
        LogPrintCategory("mixwell", "GetRealOutpointMixwellRounds UPDATED   %s %3d %3d\n",
                         now.hash.ToString(), now.n, rounds);
        todo.pop_back();
    }
    return known.at(outpoint);
}

int MixingRounds::GetOutpointMixwellRounds(const COutPoint& outpoint)
{
    LOCK(wallet.cs_wallet);
    return std::min<int>(GetRealOutpointMixwellRounds(outpoint), GetWantedMixwellRounds());
}
