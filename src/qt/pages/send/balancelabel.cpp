#include "qt/pages/send/balancelabel.h"

#include "qt/models/walletmodel.h"
#include "qt/util/forms.h"
#include "qt/util/units.h"
#include "util/log.h"

BalanceLabel::BalanceLabel(QWidget* parent) : QLabel(parent)
{
    setObjectName("labelBalance");
    GUIUtil::withRole("amount", this);
    setTextFormat(Qt::PlainText);
    setCursor(Qt::IBeamCursor);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    counter.setMaxThreadCount(1);
}

BalanceLabel::~BalanceLabel()
{
    counter.clear();
    counter.waitForDone();
}

void BalanceLabel::showCoins(CAmount amount, int displayUnit)
{
    shownAsset.SetNull();
    setText(QuenaryUnits::formatWithUnit(displayUnit, amount));
}

void BalanceLabel::showAsset(const WalletModel& model, const PaidAsset& asset)
{
    if (std::exchange(shownAsset, asset.id) != asset.id) setText("...");

    counter.clear();  // a count that has not begun would find the same
    counter.start([this, &model, asset] {
        try {
            const CAmount amount = model.getBalance(nullptr, true, &asset.id);
            QMetaObject::invokeMethod(this, [this, asset, amount] {
                if (shownAsset == asset.id) setText(asset.format(amount) + " " + asset.unit);
            });
        } catch (const std::exception& e) {
            LogPrintMessage("Counting an asset: %s\n", e.what());
        }
    });
}
