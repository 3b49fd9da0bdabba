#include "wallet/wallet.h"

int COutput::Priority() const
{
    static constexpr int DENOMINATION = 10000;
    static constexpr int SMALL = 20000;
    const CAmount value = tx->vout[i].nValue;
    if (CWallet::IsDenominatedAmount(value)) return DENOMINATION;
    return value < COIN ? SMALL : -static_cast<int>(value / COIN);
}
