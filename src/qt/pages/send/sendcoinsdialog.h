#pragma once

#include "qt/models/walletmodel.h"
#include "qt/pages/send/paidasset.h"
#include "qt/util/backgroundjob.h"

#include <QDialog>
#include <QList>

#include <optional>

class AssetSelector;
class ClientModel;
class CoinControlPanel;
class FeeSection;
class QBoxLayout;
class QCheckBox;
class QLabel;
class QPushButton;
class QScrollArea;
class SendCoinsEntry;
struct AssetsDisplayInfo;

// The page on which the user pays, in coins or in one asset.
//
// Owned by the wallet view, which deletes it before the models; window thread only. It follows the
// wallet's balances itself. Only Send and the coin list wait for the wallet.
class SendCoinsDialog : public QDialog
{
    Q_OBJECT

public:
    explicit SendCoinsDialog(QWidget* parent = nullptr);
    ~SendCoinsDialog() override;

    void setClientModel(ClientModel* clientModel);
    // Once. The page has no row before.
    void setModel(WalletModel* model);

    // Adds a recipient from a link or a request. What has been entered stays as it is, unless the
    // user agrees. While any dialog is open, the recipient waits.
    void pasteEntry(const SendCoinsRecipient& recipient);
    bool handlePaymentRequest(const SendCoinsRecipient& recipient);

public Q_SLOTS:
    // Leaves the focus on the first field.
    void clear();
    // A page does not close, and Escape deletes nothing that has been entered.
    void reject() override {}
    void accept() override {}
    SendCoinsEntry* addEntry();
    void setBalance(const WalletBalances& balances);
    // The wallet's assets; the confirmed ones are offered from now on.
    void updateAssetDisplayInfo_slot(const QList<AssetsDisplayInfo>& listAssetDisplay);

Q_SIGNALS:
    // For the main window. The text is plain; the style is one of CClientUIInterface.
    void message(const QString& title, const QString& message, unsigned int style);

protected:
    // The keyboard writes into the first field, or where the user left an unfinished payment.
    void showEvent(QShowEvent* event) override;

private:
    // --- sendcoinsdialog.cpp: the form ---

    QBoxLayout* buildAssetRow();
    QWidget* buildForm();
    QBoxLayout* buildButtonRow();
    void restoreOptions();

    int displayUnit() const;
    QList<SendCoinsEntry*> rows() const;
    void removeEntry(SendCoinsEntry* entry);
    void updateTabsAndLabels();
    // Scrolls to it, also when it has only just been shown.
    void bringIntoView(QWidget* part);

    // Follows the selector and the asset's record. True when that has emptied the amounts.
    bool updateCurrentAsset();
    // Shows what belongs to the currency, and to what node and network can do. The boxes Mixwell
    // and Quicklock stay as they were left, and count only while they are shown.
    void updateOptions();
    void updateBalance();
    void coinControlFeatureChanged(bool enabled);
    void coinControlUpdateLabels();

    // --- sendcoinsdialog_incoming.cpp: recipients from elsewhere ---

    // The row that a link or request has already; null for a new one.
    SendCoinsEntry* entryOf(const SendCoinsRecipient& request) const;
    // The only row while nothing has been entered there, else a new one.
    SendCoinsEntry* freeEntry();
    void takeIncoming();
    bool isClear() const;
    // False when the user keeps a form in another currency.
    bool settleCurrency(const SendCoinsRecipient& recipient);

    // --- sendcoinsdialog_send.cpp: from the click on Send to the commit ---

    void sendClicked();
    // Nothing after marking what is wrong.
    std::optional<QList<SendCoinsRecipient>> readForm();
    void send(const QList<SendCoinsRecipient>& recipients);
    // True for success; otherwise the user learns why not.
    bool processSendCoinsReturn(WalletModel::SendCoinsReturn result, CAmount fee);

    ClientModel* clientModel = nullptr;
    WalletModel* model = nullptr;
    WalletBalances balances;
    std::optional<PaidAsset> asset;  // nothing while the page pays in coins
    bool sending = false;
    QList<SendCoinsRecipient> incoming;  // the first is being taken

    CoinControlPanel* coinControlPanel;
    AssetSelector* assetSelector;
    QScrollArea* scrollArea;
    QBoxLayout* entries;
    FeeSection* feeSection;
    QList<QPushButton*> buttons;
    QCheckBox* checkUseMixwell;
    QCheckBox* checkUseQuicklock;
    QLabel* labelBalance;
    BackgroundJob counter;  // of the asset's balance
};
