#include "qt/pages/send/sendcoinsentry.h"

#include "payload/limits.h"
#include "qt/dialogs/addressbookpage.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/util/units.h"
#include "qt/widgets/addressvalidators.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/labeledit.h"
#include "qt/widgets/lockedmonthfield.h"
#include "qt/widgets/quenaryamountfield.h"
#include "qt/widgets/qvalidatedlineedit.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QClipboard>
#include <QToolButton>

#include <algorithm>
#include <initializer_list>

using namespace GUIUtil;

static constexpr int COIN_LOCK_MONTHS = 6;
static constexpr int ASSET_LOCK_MONTHS = 1;

static QGridLayout* gridOn(QWidget* page)
{
    auto* grid = new QGridLayout(page);
    grid->setHorizontalSpacing(12);
    grid->setVerticalSpacing(8);
    grid->setColumnStretch(1, 1);
    return grid;
}

SendCoinsEntry::SendCoinsEntry(QWidget* parent) : QStackedWidget(parent)
{
    setObjectName("SendCoinsEntry");
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    addWidget(formPage = buildForm());
    unauthenticated = buildRequestPage("SendCoins_UnauthenticatedPaymentRequest", "_is",
                                       tr("This is an unauthenticated payment request."));
    authenticated = buildRequestPage("SendCoins_AuthenticatedPaymentRequest", "_s",
                                     tr("This is an authenticated payment request."));
    unauthenticated.payTo->setFont(fixedPitchFont());
    clear();
}

QBoxLayout* SendCoinsEntry::buildAddressRow()
{
    payTo = withToolTip(tr("The Kova address to send the payment to"),
                        named<QValidatedLineEdit>("payTo"));
    setupAddressWidget(payTo, this);
    QToolButton* book = addressBookButton("addressBookButton");
    QToolButton* paste = pasteButton("pasteButton");
    addressButtons = {book, paste, makeDeleteButton("deleteButton")};

    connect(payTo, &QLineEdit::textChanged, this, &SendCoinsEntry::updateLabel);
    connect(book, &QToolButton::clicked, this, &SendCoinsEntry::pickAddress);
    connect(paste, &QToolButton::clicked, this,
            [this] { payTo->setText(QApplication::clipboard()->text()); });

    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    row->addWidget(payTo);
    for (QToolButton* button : addressButtons) row->addWidget(button);
    return row;
}

QBoxLayout* SendCoinsEntry::buildAmountRow()
{
    payAmount = withToolTip(tr("The Kova amount to send"), named<QuenaryAmountField>("payAmount"));
    lockedMonth = named<LockedMonthField>("lockedMonth");
    lockedMonthLabel = captionFor(lockedMonth, "lockedMonthLabel", tr("&Locked Month:"));
    lockedMonthCheckBox =
        withToolTip(tr("The recipient can spend the coins only when these months are over. Nothing "
                       "frees them earlier."),
                    named<QCheckBox>("lockedMonthCheckBox", tr("Lo&ck the coins")));
    checkboxSubtractFeeFromAmount = withToolTip(
        tr("The fee will be deducted from the amount being sent. The recipient will receive a "
           "lower amount of Kova than you enter in the amount field. If multiple recipients are "
           "selected, the fee is split equally."),
        named<QCheckBox>("checkboxSubtractFeeFromAmount", tr("S&ubtract fee from amount")));

    connect(payAmount, &QuenaryAmountField::valueChanged, this, &SendCoinsEntry::payAmountChanged);
    connect(lockedMonth, &LockedMonthField::valueChanged, this, [this] {
        if (lockedMonth->fault().isEmpty()) {
            lockedMonth->setToolTip(tr("The locked month of transaction"));
        }
    });
    connect(lockedMonthCheckBox, &QCheckBox::clicked, this, &SendCoinsEntry::lockToggled);
    connect(checkboxSubtractFeeFromAmount, &QCheckBox::toggled, this,
            &SendCoinsEntry::subtractFeeFromAmountChanged);

    auto* row = new QHBoxLayout;
    row->setSpacing(12);
    row->addWidget(payAmount, 1);
    row->addWidget(lockedMonthLabel);
    row->addWidget(lockedMonth);
    row->addWidget(lockedMonthCheckBox);
    row->addWidget(checkboxSubtractFeeFromAmount);
    return row;
}

QWidget* SendCoinsEntry::buildForm()
{
    addAsLabel =
        withToolTip(tr("Enter a label for this address to add it to the list of used addresses"),
                    named<LabelEdit>("addAsLabel", LabelEdit::ADDRESS_LABEL_BYTES));
    addAsLabel->setPlaceholderText(
        tr("Enter a label for this address to add it to your address book"));

    const QString memoHint =
        tr("The memo content will be written into the block chain, which everyone can see");
    memoLineEdit = withToolTip(memoHint, named<QLineEdit>("memoLineEdit"));
    memoLineEdit->setPlaceholderText(memoHint);
    limitUtf8Bytes(memoLineEdit, MAX_REMARKS_BYTES);
    messageLineEdit = withToolTip(memoHint, named<QLineEdit>("messageLineEdit"));
    messageLineEdit->setEnabled(false);
    messageLabel = captionFor(messageLineEdit, "messageLabel", tr("&Message:"));

    auto* line = named<QFrame>("line");
    line->setFrameShape(QFrame::HLine);

    auto* page = named<QFrame>("SendCoins");
    QGridLayout* grid = gridOn(page);
    grid->setContentsMargins(0, 4, 0, 0);
    grid->addLayout(buildAddressRow(), 0, 1);
    grid->addWidget(captionFor(payTo, "payToLabel", tr("Pay &To:")), 0, 0);
    grid->addWidget(captionFor(addAsLabel, "labellLabel", tr("&Label:")), 1, 0);
    grid->addWidget(addAsLabel, 1, 1);
    grid->addLayout(buildAmountRow(), 2, 1);
    grid->addWidget(captionFor(payAmount, "amountLabel", tr("A&mount:")), 2, 0);
    grid->addWidget(captionFor(memoLineEdit, "memoLabel", tr("Memo:")), 3, 0);
    grid->addWidget(memoLineEdit, 3, 1);
    grid->addWidget(messageLabel, 4, 0);
    grid->addWidget(messageLineEdit, 4, 1);
    grid->addWidget(line, 5, 0, 1, 2, Qt::AlignBottom);
    grid->setRowMinimumHeight(5, 5);
    return page;
}

SendCoinsEntry::RequestPage SendCoinsEntry::buildRequestPage(const QString& name,
                                                             const QString& suffix,
                                                             const QString& toolTip)
{
    const RequestPage request{withToolTip(toolTip, named<QFrame>(name)),
                              plainLabel("payTo" + suffix), plainLabel("memoTextLabel" + suffix),
                              named<QuenaryAmountField>("payAmount" + suffix),
                              makeDeleteButton("deleteButton" + suffix)};
    // A merchant's texts must not push the buttons out of the window.
    for (QLabel* label : {request.payTo, request.memo}) {
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    }
    request.memo->setWordWrap(true);
    request.amount->setAcceptDrops(false);
    request.amount->setReadOnly(true);

    QGridLayout* grid = gridOn(request.page);
    grid->setContentsMargins(0, 12, 12, 12);
    grid->addWidget(captionFor(nullptr, "payToLabel" + suffix, tr("Pay To:")), 0, 0);
    grid->addWidget(request.payTo, 0, 1);
    grid->addWidget(request.remove, 0, 2);
    grid->addWidget(captionFor(nullptr, "memoLabel" + suffix, tr("Memo:")), 1, 0);
    grid->addWidget(request.memo, 1, 1);
    grid->addWidget(captionFor(request.amount, "amountLabel" + suffix, tr("A&mount:")), 2, 0);
    grid->addWidget(request.amount, 2, 1);
    addWidget(request.page);
    return request;
}

QToolButton* SendCoinsEntry::makeDeleteButton(const QString& objectName)
{
    QToolButton* button = iconButton(objectName, "remove", tr("Remove this entry"));
    connect(button, &QToolButton::clicked, this, [this] { Q_EMIT removeEntry(this); });
    return button;
}

void SendCoinsEntry::setModel(WalletModel* newModel)
{
    model = newModel;
    if (model) {
        connect(model->getOptionsModel(), &OptionsModel::displayUnitChanged, this,
                &SendCoinsEntry::updateDisplayUnit);
        const AddressTableModel* book = model->getAddressTableModel();
        connect(book, &AddressTableModel::dataChanged, this, &SendCoinsEntry::followBook);
        connect(book, &AddressTableModel::rowsInserted, this, &SendCoinsEntry::followBook);
    }
    clear();
}

void SendCoinsEntry::updateAssetUnit(const std::optional<PaidAsset>& newAsset)
{
    asset = newAsset;
    const PaidAsset shown = asset.value_or(PaidAsset());
    payAmount->updateAssetUnit(shown.unit, asset.has_value(), shown.decimals);
    checkboxSubtractFeeFromAmount->setVisible(!asset);
}

void SendCoinsEntry::updateDisplayUnit()
{
    if (!model) return;
    for (QuenaryAmountField* field : {payAmount, unauthenticated.amount, authenticated.amount}) {
        field->setDisplayUnit(model->getOptionsModel()->getDisplayUnit());
    }
}

void SendCoinsEntry::clear()
{
    recipient = {};
    payTo->clear();
    fillLabel({});
    payAmount->clear();
    lockedMonthCheckBox->setChecked(false);
    lockToggled();
    checkboxSubtractFeeFromAmount->setChecked(false);
    memoLineEdit->clear();
    showMessage({});
    for (const RequestPage& request : {unauthenticated, authenticated}) {
        request.payTo->clear();
        request.memo->clear();
        request.amount->clear();
    }
    updateDisplayUnit();
    setCurrentWidget(formPage);
}

bool SendCoinsEntry::isClear() const
{
    return !recipient.paymentRequest.IsInitialized() && payAmount->textValue().isEmpty() &&
           !lockedMonthCheckBox->isChecked() && !checkboxSubtractFeeFromAmount->isChecked() &&
           std::ranges::all_of(
               std::initializer_list<const QLineEdit*>{payTo, addAsLabel, memoLineEdit,
                                                       messageLineEdit},
               [](const QLineEdit* field) { return field->text().isEmpty(); });
}

QWidget* SendCoinsEntry::findFault()
{
    if (recipient.paymentRequest.IsInitialized()) return nullptr;

    const bool addressValid = model->validateAddress(payTo->text());
    if (!addressValid) payTo->setValid(false);

    const CAmount amount = payAmount->value();
    const bool tooSmall = amount > 0 && !asset && addressValid && isDust(payTo->text(), amount);
    QString amountFault;
    if (amount <= 0) amountFault = tr("Enter the amount that you want to pay.");
    if (tooSmall) amountFault = tr("The network passes on no amount as small as this.");
    payAmount->setFault(amountFault);

    if (!addressValid) return payTo;
    if (!amountFault.isEmpty()) return payAmount;
    return lockedMonthCheckBox->isChecked() && lockedMonth->value() == 0 ? lockedMonth : nullptr;
}

SendCoinsRecipient SendCoinsEntry::getValue() const
{
    SendCoinsRecipient value = recipient;
    if (value.paymentRequest.IsInitialized()) return value;

    value.address = payTo->text();
    value.label = addAsLabel->text();
    value.fLabelFilledIn = value.label == filledLabel;
    value.amount = payAmount->value();
    // Written out: until it loses the focus, the field may hold ".5", which the wallet refuses.
    if (asset) value.assetAmount = asset->format(value.amount).remove(QuenaryUnits::THIN_SPACE);
    value.nLockedMonths =
        lockedMonthCheckBox->isChecked() ? static_cast<int>(lockedMonth->value()) : 0;
    value.message = messageLineEdit->text();
    value.remarks = memoLineEdit->text();
    value.fSubtractFee = checkboxSubtractFeeFromAmount->isChecked();
    return value;
}

void SendCoinsEntry::setValue(const SendCoinsRecipient& value)
{
    recipient = value;
    if (value.paymentRequest.IsInitialized()) {
        const bool proven = !value.merchant.isEmpty();
        const RequestPage& request = proven ? authenticated : unauthenticated;
        request.payTo->setText(proven ? OutsideText::line(value.merchant)
                                      : QString(value.address).replace("<br />", "\n"));
        request.memo->setText(value.message);
        request.amount->setValue(value.amount);
        setCurrentWidget(request.page);
        return;
    }
    showMessage(value.message);
    payTo->setText(value.address);
    showAmount(value);
}

bool SendCoinsEntry::holds(const SendCoinsRecipient& request) const
{
    return recipient.isSameRequest(request) &&
           (request.paymentRequest.IsInitialized() || payTo->text() == request.address);
}

void SendCoinsEntry::showAmount(const SendCoinsRecipient& value)
{
    if (!asset) return payAmount->setValue(value.amount);

    // A link's amount counts in the decimals of its own text, which need not be the asset's.
    const QString text = !value.assetAmount.isEmpty() || value.amount == 0
                             ? value.assetAmount
                             : PaidAsset{{}, value.nAssetDecimals, {}}.format(value.amount);
    if (const std::optional<CAmount> amount = asset->parse(text)) {
        payAmount->setValue(*amount);
    } else {
        payAmount->clear();
        updateDisplayUnit();
    }
}

void SendCoinsEntry::showMessage(const QString& message)
{
    messageLineEdit->setText(message);
    messageLineEdit->setCursorPosition(0);
    messageLineEdit->setVisible(!message.isEmpty());
    messageLabel->setVisible(!message.isEmpty());
}

void SendCoinsEntry::setAddress(const QString& address)
{
    payTo->setText(address);
    payAmount->setFocus();
}

void SendCoinsEntry::setFocus()
{
    payTo->setFocus();
}

void SendCoinsEntry::lockToggled()
{
    lockedMonthLabel->setVisible(lockedMonthCheckBox->isChecked());
    lockedMonth->setVisible(lockedMonthCheckBox->isChecked());
    lockedMonth->setValue(asset ? ASSET_LOCK_MONTHS : COIN_LOCK_MONTHS);
}

void SendCoinsEntry::updateLabel(const QString& address)
{
    if (!model) return;
    const QString known = model->getAddressTableModel()->labelForAddress(address);
    // A link renames no address to which the book gives a name.
    fillLabel(known.isEmpty() && address == recipient.address ? recipient.label : known);
}

void SendCoinsEntry::fillLabel(const QString& label)
{
    addAsLabel->setText(label);
    filledLabel = addAsLabel->text();
}

void SendCoinsEntry::followBook()
{
    const QString address = payTo->text();
    const bool known = model->getAddressTableModel()->lookupAddress(address) >= 0;
    if (known && addAsLabel->text() == filledLabel) updateLabel(address);
}

void SendCoinsEntry::pickAddress()
{
    if (!model) return;
    const QString address =
        AddressBookPage::pick(model->getAddressTableModel(), AddressBookPage::SendTab, this);
    if (!address.isEmpty()) setAddress(address);
}

QWidget* SendCoinsEntry::setupTabChain(QWidget* prev)
{
    const auto follow = [&prev](QWidget* next) {
        if (prev) setTabOrder(prev, next);
        prev = next;
    };
    follow(payTo);
    follow(addAsLabel);
    follow(payAmount);
    follow(lockedMonth);
    follow(lockedMonthCheckBox);
    follow(checkboxSubtractFeeFromAmount);
    follow(memoLineEdit);
    for (QToolButton* button : addressButtons) follow(button);
    follow(unauthenticated.remove);
    follow(authenticated.remove);
    return prev;
}
