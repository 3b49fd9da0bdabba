#pragma once

#include "qt/pages/send/paidasset.h"

#include <QLabel>
#include <QThreadPool>

class WalletModel;

// What the wallet can spend of the chosen currency. An asset is counted on a thread of its own,
// which the label joins; the model must outlive it.
class BalanceLabel : public QLabel
{
    Q_OBJECT

public:
    explicit BalanceLabel(QWidget* parent = nullptr);
    ~BalanceLabel() override;

    void showCoins(CAmount amount, int displayUnit);
    // The figure follows when it is counted.
    void showAsset(const WalletModel& model, const PaidAsset& asset);

private:
    uint256 shownAsset;  // null for the coin
    QThreadPool counter;
};
