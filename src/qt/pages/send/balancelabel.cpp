#include "qt/pages/send/balancelabel.h"

#include "qt/models/walletmodel.h"
#include "qt/util/assettext.h"
#include "qt/util/forms.h"
#include "qt/util/units.h"

BalanceLabel::BalanceLabel(QWidget* parent) : QLabel(parent)
{
    setObjectName("labelBalance");
    GUIUtil::withRole("amount", this);
    setTextFormat(Qt::PlainText);
    setCursor(Qt::IBeamCursor);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
}

void BalanceLabel::showCoins(CAmount amount, int displayUnit)
{
    shownAsset.SetNull();
    setText(QuenaryUnits::formatWithUnit(displayUnit, amount));
}

void BalanceLabel::showAsset(const WalletModel& model, const PaidAsset& asset)
{
    if (std::exchange(shownAsset, asset.id) != asset.id) setText("...");

    counter.start([&model, id = asset.id] { return model.getBalance(nullptr, id); },
                  [this, asset](CAmount amount) {
                      if (shownAsset == asset.id)
                          setText(AssetText::amount(amount, asset.decimals, asset.unit));
                  });
}
