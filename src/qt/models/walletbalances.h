// Lets the wallet's balances travel in signals.
#pragma once

#include "wallet/balances.h"

#include <QMetaType>

Q_DECLARE_METATYPE(WalletBalances)
