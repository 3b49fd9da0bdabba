#pragma once

#include "primitives/amount.h"

#include <QMetaType>

// The wallet's coins, counted at one moment.
struct WalletBalances {
    CAmount balance = 0;  // spendable
    CAmount unconfirmed = 0;
    CAmount immature = 0;
    CAmount locked = 0;
    CAmount anonymized = 0;
    CAmount watchOnly = 0;
    CAmount watchUnconfirmed = 0;
    CAmount watchImmature = 0;
    CAmount watchLocked = 0;

    bool operator==(const WalletBalances&) const = default;
};

Q_DECLARE_METATYPE(WalletBalances)
