#pragma once

#include "qt/pages/send/paidasset.h"
#include "qt/util/backgroundjob.h"

#include <QLabel>

class WalletModel;

// What the wallet can spend of the chosen currency. An asset is counted on a thread of its own,
// which the label joins; the model must outlive it.
class BalanceLabel : public QLabel
{
    Q_OBJECT

public:
    explicit BalanceLabel(QWidget* parent = nullptr);

    void showCoins(CAmount amount, int displayUnit);
    // The figure follows when it is counted.
    void showAsset(const WalletModel& model, const PaidAsset& asset);

private:
    uint256 shownAsset;  // null for the coin
    BackgroundJob counter;
};
