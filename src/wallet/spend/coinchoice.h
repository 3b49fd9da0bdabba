// Which of its coins a payment spends.
//
// A wallet can have a hundred thousand of them, so they are listed and put in order once for all
// attempts to build the payment. The caller holds cs_main and cs_wallet as long as this exists, and
// the wishes outlive it.
#pragma once

#include "primitives/amount.h"
#include "util/random.h"
#include "wallet/wallet.h"

#include <cstddef>
#include <cstdint>
#include <set>
#include <vector>

class PoolRoom;

class CoinChoice
{
public:
    CoinChoice(const CWallet& wallet, const CoinWishes& wishes);
    // Only coins that an address holds. The address of a spent coin decides on administrators, and
    // any sender can pay the wallet a coin without one.
    static CoinChoice OfAddresses(const CWallet& wallet, const CoinWishes& wishes);

    // Adds coins that reach the target to an empty set, and their sum to 0. What the user selected
    // comes first; of the others settled coins, an exact match or little change, and mixed coins
    // last. Instead of many coins it takes the largest. False when they do not reach; with
    // Quicklock the sum then says what there would be. The same question gets the same answer.
    //
    // The payment may spend other coins besides: room knows of them, and hears of these.
    bool Select(CAmount nTarget, PoolRoom& room, CoinSet& setCoins, CAmount& nSum) const;

private:
    CoinChoice(const CWallet& wallet, const CoinWishes& wishes, const std::vector<COutput>& listed);

    struct Coin {
        CAmount value;
        const CWalletTx* tx;
        uint32_t n;
        int nDepth;
    };

    bool IsMixed(const Coin& coin) const;
    // The unconfirmed transactions whose coins it can spend all together.
    std::set<const CWalletTx*> FindUsable(PoolRoom room, size_t nMaxChain) const;
    bool SelectMinConf(CAmount nTarget, int nConfMine, int nConfTheirs,
                       const std::set<const CWalletTx*>& usable, const CoinSet& setPreset,
                       CoinSet& setCoins, CAmount& nSum) const;

    const CWallet& wallet;
    const CoinWishes& wishes;
    const InsecureRand random;
    std::vector<Coin> coins;  // the largest first
};
