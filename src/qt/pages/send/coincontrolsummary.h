// What the coins that the user chose add up to, and what paying with them would cost. These are
// estimates: the wallet prices the real transaction when it builds it.
#pragma once

#include "primitives/amount.h"

#include <QList>

class CCoinControl;
class WalletModel;

// The chosen coins that can still be spent.
struct SelectedInputs {
    unsigned int quantity = 0;
    CAmount amount = 0;
    unsigned int bytes = 0;
    unsigned int uncompressedKeys = 0;
    double priority = 0;  // the sum of value times age
};

// Takes the spent ones out of the selection. Waits for cs_main and the wallet.
SelectedInputs countSelectedInputs(const WalletModel& model, CCoinControl& coinControl);

struct CoinControlSummary {
    unsigned int quantity = 0;
    CAmount amount = 0;
    unsigned int bytes = 0;
    CAmount fee = 0;
    CAmount afterFee = 0;
    CAmount change = 0;  // negative when the coins do not suffice
    bool paysSomething = false;
    bool dust = false;  // some recipient would get dust
    bool feeIsEstimate = false;
    bool changeIsEstimate = false;
    double feeVariation = 0;  // base units for each input
};

// By the fee settings in force. Waits for neither of the two locks.
CoinControlSummary summarizePayment(const SelectedInputs& inputs, const CCoinControl& coinControl,
                                    const QList<CAmount>& payAmounts, bool subtractFee);
