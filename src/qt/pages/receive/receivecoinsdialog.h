#pragma once

#include "qt/pages/receive/assetlist.h"

#include <QDialog>

#include <optional>

class AssetSelector;
class QCheckBox;
class QLineEdit;
class QuenaryAmountField;
class RequestHistory;
class SendCoinsRecipient;
class WalletModel;

// The page on which the user asks for a payment, and the list of earlier requests.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class ReceiveCoinsDialog : public QDialog
{
    Q_OBJECT

public:
    explicit ReceiveCoinsDialog(QWidget* parent = nullptr);

    void setModel(WalletModel* model);

public Q_SLOTS:
    // The currency and the wish for Quicklock stay.
    void clear();
    // A page does not close, and Escape deletes nothing that has been entered.
    void reject() override {}
    void accept() override {}

protected:
    // The keyboard does not write behind the name of the currency, which is the first field.
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QWidget* buildForm();
    void buildFields();
    QLayout* buildButtonRow();

    void requestPayment();
    // Nothing when the user has cancelled, or has been told why there is no address.
    std::optional<SendCoinsRecipient> readForm();
    // Empty when there is none; a reused one supplies the label if that is empty.
    QString obtainAddress(QString& label);
    void showRequest(const SendCoinsRecipient& request);

    void updateAssetsInfo(const QMap<std::string, uint256>& ids);
    void updateCurrentAsset();
    void updateDisplayUnit();

    WalletModel* model = nullptr;
    AssetList assetList;
    AssetList::Asset asset;  // the one chosen last, even while the coin is

    AssetSelector* assetSelector;
    QLineEdit* reqLabel;
    QuenaryAmountField* reqAmount;
    QLineEdit* reqMessage;
    QCheckBox* reuseAddress;
    QCheckBox* checkUseQuicklock;
    RequestHistory* history;
};
