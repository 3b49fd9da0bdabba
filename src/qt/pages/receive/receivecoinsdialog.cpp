#include "qt/pages/receive/receivecoinsdialog.h"

#include "qt/dialogs/addressbookpage.h"
#include "qt/dialogs/editaddressdialog.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/recentrequeststablemodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/receive/receiverequestdialog.h"
#include "qt/pages/receive/requesthistory.h"
#include "qt/util/forms.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/labeledit.h"
#include "qt/widgets/quenaryamountfield.h"
#include "qt/widgets/typednumber.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QPushButton>

using namespace GUIUtil;

static constexpr int MAX_LABEL_BYTES = 30;
static constexpr int MAX_MESSAGE_BYTES = 150;

static QLineEdit* textField(const QString& name, int maxBytes, const QString& placeholder)
{
    auto* const field = named<LabelEdit>(name, maxBytes, OuterSpace::IsFree);
    field->setMaxLength(maxBytes);
    field->setPlaceholderText(placeholder);
    return field;
}

ReceiveCoinsDialog::ReceiveCoinsDialog(QWidget* parent) : QDialog(parent)
{
    setObjectName("ReceiveCoinsDialog");
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 16);
    layout->setSpacing(16);
    layout->addWidget(buildForm());
    history = new RequestHistory;
    layout->addWidget(history, 1);

    connect(history, &RequestHistory::showRequest, this, &ReceiveCoinsDialog::showRequest);
    connect(&assetList, &AssetList::refreshAssetsInfo, this, &ReceiveCoinsDialog::updateAssetsInfo);
    connect(assetSelector, &AssetSelector::currencyChanged, this,
            &ReceiveCoinsDialog::updateCurrentAsset);
}

void ReceiveCoinsDialog::buildFields()
{
    assetSelector = new AssetSelector(AssetSelector::Completion::AssetsOnly);
    reqLabel = withToolTip(tr("An optional label to associate with the new receiving address."),
                           textField("reqLabel", MAX_LABEL_BYTES, tr("Maximum 30 characters")));
    reqAmount = withToolTip(tr("An optional amount to request. Leave this empty or zero to not "
                               "request a specific amount."),
                            named<QuenaryAmountField>("reqAmount"));
    reqMessage = withToolTip(
        tr("An optional message to attach to the payment request, which will be displayed when the "
           "request is opened.<br>Note: The message will not be sent with the payment over the "
           "Kova network."),
        textField("reqMessage", MAX_MESSAGE_BYTES, tr("Maximum 150 characters")));
    reuseAddress = withToolTip(
        tr("Reuse one of the previously used receiving addresses.<br>Reusing addresses has "
           "security and privacy issues.<br>Do not use this unless re-generating a payment request "
           "made before."),
        named<QCheckBox>("reuseAddress",
                         tr("R&euse an existing receiving address (not recommended)")));
    checkUseQuicklock = named<QCheckBox>("checkUseQuicklock", tr("Request Quicklock"));
    checkUseQuicklock->setChecked(true);
}

QWidget* ReceiveCoinsDialog::buildForm()
{
    buildFields();
    auto* const form = withRole("card", named<QFrame>("frame2"));
    auto* const grid = new QGridLayout(form);
    grid->setContentsMargins(16, 14, 16, 14);
    grid->setHorizontalSpacing(12);
    grid->setVerticalSpacing(10);
    grid->setColumnMinimumWidth(1, 270);
    grid->setColumnMinimumWidth(2, 70);
    grid->setColumnStretch(3, 1);

    const QString introduction =
        tr("Use this form to request payments. All fields are <b>optional</b>.");
    grid->addWidget(named<QLabel>("label_5", introduction), 0, 0, 1, 4);
    // In the order of the Tab key.
    const auto add = [grid](int row, int column, QWidget* field, const QString& name,
                            const QString& caption) {
        QLabel* const label = withToolTip(field->toolTip(), captionFor(field, name, caption));
        grid->addWidget(label, row, column);
        grid->addWidget(field, row, column + 1);
        return label;
    };
    add(1, 0, assetSelector, "assetsLabel", tr("Assets"));
    add(1, 2, reqLabel, "labelLabel", tr("&Label:"));
    add(2, 0, reqAmount, "amountLabel", tr("&Amount:"));
    add(2, 2, reqMessage, "messageLabel", tr("&Message:"))
        ->setToolTip(tr("An optional message to attach to the payment request, which will be "
                        "displayed when the request is opened. Note: The message will not be sent "
                        "with the payment over the Kova network."));
    grid->addWidget(checkUseQuicklock, 3, 1);
    grid->addWidget(reuseAddress, 3, 3);
    grid->addLayout(buildButtonRow(), 4, 1, 1, 3);
    return form;
}

QLayout* ReceiveCoinsDialog::buildButtonRow()
{
    auto* const request = withRole(
        "primary", pushButton("receiveButton", tr("&Request payment"), {}, "receiving_addresses"));
    request->setAutoDefault(true);
    // A click that took the focus from the name of an asset would choose that, empty the amount and
    // ask for any.
    request->setFocusPolicy(Qt::TabFocus);
    auto* const clearAll =
        pushButton("clearButton", tr("Clear"), tr("Clear all fields of the form."), "remove");
    connect(request, &QPushButton::clicked, this, &ReceiveCoinsDialog::requestPayment);
    connect(clearAll, &QPushButton::clicked, this, &ReceiveCoinsDialog::clear);

    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    row->addWidget(request);
    row->addWidget(clearAll);
    row->addStretch();
    return row;
}

void ReceiveCoinsDialog::setModel(WalletModel* newModel)
{
    model = newModel;
    if (!model) return;
    history->setModel(model->getRecentRequestsTableModel());
    connect(model->getOptionsModel(), &OptionsModel::displayUnitChanged, this,
            &ReceiveCoinsDialog::updateDisplayUnit);
    updateDisplayUnit();
}

void ReceiveCoinsDialog::clear()
{
    reqAmount->clear();
    reqLabel->clear();
    reqMessage->clear();
    reuseAddress->setChecked(false);
    updateDisplayUnit();
}

void ReceiveCoinsDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    if (!focusWidget()) reqLabel->setFocus();
}

void ReceiveCoinsDialog::keyPressEvent(QKeyEvent* event)
{
    const bool inField = reqLabel->hasFocus() || reqAmount->hasFocus() || reqMessage->hasFocus();
    if (event->key() == Qt::Key_Return && inField) return requestPayment();
    QDialog::keyPressEvent(event);
}

void ReceiveCoinsDialog::requestPayment()
{
    if (!model) return;
    const std::optional<SendCoinsRecipient> request = readForm();
    if (!request) return;
    showRequest(*request);
    clear();
    model->getRecentRequestsTableModel()->addNewRequest(*request);
}

std::optional<SendCoinsRecipient> ReceiveCoinsDialog::readForm()
{
    // An amount that was entered for another currency is never asked for.
    if (!assetSelector->confirmChoice(tr("Receive"))) return std::nullopt;
    if (!reqAmount->fault().isEmpty()) {
        reqAmount->setFocus();
        TypedNumber::tellFault(reqAmount);
        return std::nullopt;
    }

    const AssetSelector::Currency& currency = assetSelector->currency();
    SendCoinsRecipient request({}, reqLabel->text(), reqAmount->value(), 0, reqMessage->text(), {},
                               currency.isAsset, currency.name, asset.decimals, asset.unit);
    request.fUseQuicklock = !currency.isAsset && checkUseQuicklock->isChecked();
    request.address = obtainAddress(request.label);
    if (request.address.isEmpty()) return std::nullopt;
    return request;
}

QString ReceiveCoinsDialog::obtainAddress(QString& label)
{
    AddressTableModel* const book = model->getAddressTableModel();
    if (reuseAddress->isChecked()) {
        const QString address = AddressBookPage::pick(book, AddressBookPage::ReceiveTab, this);
        if (label.isEmpty()) label = book->labelForAddress(address);
        return address;
    }
    const QString address = book->addRow(AddressTableModel::Receive, label, {});
    if (address.isEmpty()) EditAddressDialog::reportRefusal(*book, {}, tr("Receive"), this);
    return address;
}

void ReceiveCoinsDialog::showRequest(const SendCoinsRecipient& request)
{
    auto* const dialog = new ReceiveRequestDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setInfo(request, assetList.assets().value(request.assetName).id);
    dialog->setModel(model->getOptionsModel());
    dialog->setWatched(model->getAddressTableModel()->isWatched(request.address));
    dialog->show();
}

void ReceiveCoinsDialog::updateAssetsInfo(const QMap<std::string, uint256>& ids)
{
    assetSelector->addAssets(ids);
    if (model) model->getRecentRequestsTableModel()->setAssetIds(ids);
    const AssetSelector::Currency& currency = assetSelector->currency();
    if (!currency.isAsset) return;
    const AssetList::Asset latest = assetList.assets().value(currency.name);
    if (latest.decimals != asset.decimals || latest.unit != asset.unit) updateCurrentAsset();
}

void ReceiveCoinsDialog::updateCurrentAsset()
{
    const AssetSelector::Currency& currency = assetSelector->currency();
    if (currency.isAsset) asset = assetList.assets().value(currency.name);
    checkUseQuicklock->setVisible(!currency.isAsset);
    reqAmount->updateAssetUnit(asset.unit, currency.isAsset, asset.decimals);
}

void ReceiveCoinsDialog::updateDisplayUnit()
{
    if (model) reqAmount->setDisplayUnit(model->getOptionsModel()->getDisplayUnit());
}
