#pragma once

#include "qt/pages/send/paidasset.h"
#include "qt/payments/sendcoinsrecipient.h"

#include <QStackedWidget>

#include <optional>

class LockedMonthField;
class QBoxLayout;
class QCheckBox;
class QLabel;
class QLineEdit;
class QToolButton;
class QuenaryAmountField;
class QValidatedLineEdit;
class WalletModel;

// One recipient of the send page: a form, or a merchant's request, which cannot be edited.
//
// Owned by the page. It reports nothing itself, it only marks the fields that are wrong.
class SendCoinsEntry : public QStackedWidget
{
    Q_OBJECT

public:
    explicit SendCoinsEntry(QWidget* parent = nullptr);

    // Both empty the amount; the first the whole row.
    void setModel(WalletModel* model);
    void updateAssetUnit(const std::optional<PaidAsset>& asset);

    // Marks what is wrong. Gives the first such field, or null.
    QWidget* findFault();
    SendCoinsRecipient getValue() const;
    // The row must be clear, and already in the recipient's currency.
    void setValue(const SendCoinsRecipient& value);
    void setAddress(const QString& address);
    // Whether it was filled from the same link or request, and still pays the same address.
    bool holds(const SendCoinsRecipient& request) const;
    // Whether nothing has been entered.
    bool isClear() const;
    void clear();

    void setFocus();
    // Gives the last widget of the row.
    QWidget* setupTabChain(QWidget* prev);

Q_SIGNALS:
    void removeEntry(SendCoinsEntry* entry);
    void payAmountChanged();
    void subtractFeeFromAmountChanged();

private:
    struct RequestPage {
        QWidget* page;
        QLabel* payTo;
        QLabel* memo;
        QuenaryAmountField* amount;
        QToolButton* remove;
    };

    QWidget* buildForm();
    QBoxLayout* buildAddressRow();
    QBoxLayout* buildAmountRow();
    RequestPage buildRequestPage(const QString& name, const QString& suffix,
                                 const QString& toolTip);
    QToolButton* makeDeleteButton(const QString& objectName);

    void showAmount(const SendCoinsRecipient& value);
    void showMessage(const QString& message);
    void lockToggled();
    void updateLabel(const QString& address);
    void fillLabel(const QString& label);
    // Shows a contact's new name, unless the user has entered another.
    void followBook();
    void pickAddress();
    void updateDisplayUnit();

    WalletModel* model = nullptr;
    std::optional<PaidAsset> asset;
    SendCoinsRecipient recipient;  // as it was last set
    QString filledLabel;           // not by the user; as the field shows it

    QWidget* formPage;
    QValidatedLineEdit* payTo;
    QList<QToolButton*> addressButtons;
    QLineEdit* addAsLabel;
    QuenaryAmountField* payAmount;
    QLabel* lockedMonthLabel;
    LockedMonthField* lockedMonth;
    QCheckBox* lockedMonthCheckBox;
    QCheckBox* checkboxSubtractFeeFromAmount;
    QLineEdit* memoLineEdit;
    QLabel* messageLabel;
    QLineEdit* messageLineEdit;

    RequestPage unauthenticated;
    RequestPage authenticated;
};
