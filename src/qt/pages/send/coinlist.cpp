/*
 * Collects the wallet's coins by address, each with the facts that a row shows or sorts by, so
 * that the list can be displayed without going back to the wallet. listCoinGroups holds both locks
 * from start to end, because describe reads the wallet's state and takes no lock itself.
 */
#include "qt/pages/send/coinlist.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/walletmodel.h"
#include "script/standard.h"
#include "wallet/wallet.h"

static ListedCoin describe(const CWallet& wallet, const COutput& output)
{
    const CWalletTx& wtx = *output.tx;
    const CTxOut& out = wtx.vout[output.i];

    ListedCoin coin;
    coin.outpoint = COutPoint(wtx.GetHash(), output.i);
    // A script without a destination leaves the address empty; the coin is listed all the same.
    if (CTxDestination destination; ExtractDestination(out.scriptPubKey, destination)) {
        coin.address = QString::fromStdString(CQuenaryAddress(destination).ToString());
    }
    coin.amount = out.nValue;
    coin.time = wtx.GetTxTime();
    coin.depth = output.nDepth;
    coin.rounds = wallet.mixingRounds.GetOutpointMixwellRounds(coin.outpoint);
    coin.frozen = wallet.setFrozenCoins.contains(coin.outpoint);
    coin.timeLocked = IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion);
    return coin;
}

std::vector<CoinGroup> listCoinGroups(const WalletModel& model)
{
    const CWallet& wallet = *model.getWallet();
    LOCK2(cs_main, wallet.cs_wallet);
    std::map<QString, std::vector<COutput>> byAddress;
    model.listCoins(byAddress);

    std::vector<CoinGroup> groups;
    // The map is ordered by its key, so the groups come out sorted by address.
    for (const auto& [address, outputs] : byAddress) {
        CoinGroup group{address, model.getAddressTableModel()->labelForAddress(address), {}};
        for (const COutput& output : outputs) group.coins.push_back(describe(wallet, output));
        groups.push_back(std::move(group));
    }
    return groups;
}
