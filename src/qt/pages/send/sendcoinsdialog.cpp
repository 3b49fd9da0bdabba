#include "qt/pages/send/sendcoinsdialog.h"

#include "connections/role.h"
#include "qt/models/clientmodel.h"
#include "qt/models/history/transactionrecord.h"
#include "qt/models/optionsmodel.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/pages/send/coincontrolpanel.h"
#include "qt/pages/send/feesection.h"
#include "qt/pages/send/sendcoinsentry.h"
#include "qt/util/assettext.h"
#include "qt/util/forms.h"
#include "qt/util/units.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/buttons.h"
#include "quicklock/quicklock.h"
#include "util/shutdown.h"
#include "wallet/types.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QPushButton>
#include <QScrollArea>
#include <QSettings>
#include <QShowEvent>

using namespace GUIUtil;

static constexpr char MIXWELL_KEY[] = "bUseUmbrix";
static constexpr char QUICKLOCK_KEY[] = "bUseRapidex";

SendCoinsDialog::SendCoinsDialog(QWidget* parent) : QDialog(parent)
{
    setObjectName("SendCoinsDialog");
    setWindowTitle(tr("Send Coins"));

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 16);
    layout->setSpacing(10);
    layout->addWidget(buildForm(), 1);
    layout->addLayout(buildButtonRow());
    buttons.front()->setDefault(true);
    // The Send button comes after all widgets that change the payment.
    QWidget* last = checkUseQuicklock;
    for (QPushButton* button : buttons) {
        setTabOrder(last, button);
        last = button;
    }
    restoreOptions();

    connect(assetSelector, &AssetSelector::currencyChanged, this,
            &SendCoinsDialog::updateCurrentAsset);
    connect(feeSection, &FeeSection::feeSettingsChanged, this,
            &SendCoinsDialog::coinControlUpdateLabels);
    connect(coinControlPanel, &CoinControlPanel::recounted, this,
            &SendCoinsDialog::coinControlUpdateLabels);
    connect(coinControlPanel, &CoinControlPanel::unmixedCoinChosen, this,
            [this] { checkUseMixwell->setChecked(false); });
}

SendCoinsDialog::~SendCoinsDialog()
{
    // A field that loses the focus as the page goes would still announce its text.
    for (const QObject* child : findChildren<QObject*>()) child->disconnect(this);
}

QBoxLayout* SendCoinsDialog::buildAssetRow()
{
    assetSelector = new AssetSelector(AssetSelector::Completion::WithCoin);
    auto* row = new QHBoxLayout;
    row->setSpacing(12);
    row->addWidget(captionFor(assetSelector, "assetsLabel", tr("Assets")));
    row->addWidget(assetSelector);
    row->addStretch();
    return row;
}

// All but the buttons scrolls, since a low screen has no room for the sections around the
// recipients.
QWidget* SendCoinsDialog::buildForm()
{
    coinControlPanel = new CoinControlPanel;
    feeSection = new FeeSection;
    entries = named<QVBoxLayout>("entries");
    entries->setSpacing(8);

    auto* contents = named<QWidget>("scrollAreaWidgetContents");
    auto* layout = new QVBoxLayout(contents);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(10);
    layout->addWidget(coinControlPanel);
    layout->addLayout(buildAssetRow());
    layout->addLayout(entries);
    layout->addStretch();
    layout->addWidget(feeSection);

    scrollArea = named<QScrollArea>("scrollArea");
    scrollArea->setWidgetResizable(true);
    scrollArea->setFocusPolicy(Qt::NoFocus);
    scrollArea->setWidget(contents);
    return scrollArea;
}

QBoxLayout* SendCoinsDialog::buildButtonRow()
{
    auto* send = withRole(
        "primary", pushButton("sendButton", tr("S&end"), tr("Confirm the send action"), "send"));
    auto* clearAll =
        pushButton("clearButton", tr("Clear &All"), tr("Clear all fields of the form."), "remove");
    auto* add = pushButton("addButton", tr("Add &Recipient"),
                           tr("Send to multiple recipients at once"), "add");
    connect(send, &QPushButton::clicked, this, &SendCoinsDialog::sendClicked);
    connect(clearAll, &QPushButton::clicked, this, &SendCoinsDialog::clear);
    connect(add, &QPushButton::clicked, this, [this] { addEntry()->setFocus(); });
    buttons = {send, clearAll, add};

    checkUseMixwell = named<QCheckBox>("checkUseMixwell", tr("Mixwell"));
    checkUseQuicklock = named<QCheckBox>("checkUseQuicklock", tr("Quicklock"));
    checkUseMixwell->setMinimumWidth(95);
    checkUseQuicklock->setMinimumWidth(95);
    labelBalance = withRole("amount", plainLabel("labelBalance"));
    labelBalance->setCursor(Qt::IBeamCursor);
    labelBalance->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);

    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    for (QPushButton* button : buttons) row->addWidget(button);
    row->addStretch();
    row->addWidget(checkUseMixwell);
    row->addWidget(checkUseQuicklock);
    row->addWidget(withRole("caption", named<QLabel>("label", tr("Balance:"))));
    row->addWidget(labelBalance);
    return row;
}

void SendCoinsDialog::restoreOptions()
{
    QSettings settings;
    for (const auto& [box, key] :
         {std::pair{checkUseMixwell, MIXWELL_KEY}, std::pair{checkUseQuicklock, QUICKLOCK_KEY}}) {
        if (!settings.contains(key)) settings.setValue(key, false);
        box->setChecked(settings.value(key).toBool());
        connect(box, &QCheckBox::toggled, this, [this, key = key](bool checked) {
            QSettings().setValue(key, checked);
            updateOptions();
        });
    }
    updateOptions();
}

void SendCoinsDialog::setClientModel(ClientModel* newModel)
{
    clientModel = newModel;
    if (!clientModel) return;
    connect(clientModel, &ClientModel::numBlocksChanged, this, [this] {
        feeSection->updateLabels();
        // A block can end the lock on an asset, and the balances of the coin would not tell.
        updateOptions();
    });
}

void SendCoinsDialog::setModel(WalletModel* newModel)
{
    model = newModel;
    if (!model) return;
    OptionsModel* options = model->getOptionsModel();
    feeSection->setOptionsModel(options);
    coinControlPanel->setModel(model);
    addEntry();

    connect(model, &WalletModel::balanceChanged, this, &SendCoinsDialog::setBalance);
    connect(options, &OptionsModel::displayUnitChanged, this,
            &SendCoinsDialog::coinControlUpdateLabels);
    connect(options, &OptionsModel::displayUnitChanged, this, &SendCoinsDialog::updateBalance);
    connect(options, &OptionsModel::coinControlFeaturesChanged, this,
            &SendCoinsDialog::coinControlFeatureChanged);
    updateOptions();
    setBalance(model->getBalances());
}

int SendCoinsDialog::displayUnit() const
{
    return model->getOptionsModel()->getDisplayUnit();
}

QList<SendCoinsEntry*> SendCoinsDialog::rows() const
{
    QList<SendCoinsEntry*> list;
    for (int i = 0; i < entries->count(); ++i) {
        list.append(static_cast<SendCoinsEntry*>(entries->itemAt(i)->widget()));
    }
    return list;
}

SendCoinsEntry* SendCoinsDialog::addEntry()
{
    auto* entry = new SendCoinsEntry;
    entries->addWidget(entry);
    entry->updateAssetUnit(asset);
    entry->setModel(model);
    connect(entry, &SendCoinsEntry::removeEntry, this, &SendCoinsDialog::removeEntry);
    connect(entry, &SendCoinsEntry::payAmountChanged, this,
            &SendCoinsDialog::coinControlUpdateLabels);
    connect(entry, &SendCoinsEntry::subtractFeeFromAmountChanged, this,
            &SendCoinsDialog::coinControlUpdateLabels);

    entry->show();
    bringIntoView(entry);
    updateTabsAndLabels();
    return entry;
}

void SendCoinsDialog::bringIntoView(QWidget* part)
{
    QWidget* const contents = scrollArea->widget();
    contents->resize(contents->width(),
                     std::max(contents->height(), contents->sizeHint().height()));
    contents->layout()->activate();
    scrollArea->ensureWidgetVisible(part);
}

void SendCoinsDialog::removeEntry(SendCoinsEntry* entry)
{
    entries->removeWidget(entry);
    entry->hide();
    entry->deleteLater();
    if (entries->isEmpty()) addEntry()->setFocus();
    updateTabsAndLabels();
}

void SendCoinsDialog::clear()
{
    while (entries->count() > 1) removeEntry(rows().front());
    rows().front()->clear();
    updateTabsAndLabels();
    rows().front()->setFocus();
}

void SendCoinsDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    if (event->spontaneous() || entries->isEmpty()) return;
    QWidget* const left = focusWidget();
    if (isClear() || !left || !left->isVisible()) {
        rows().front()->setFocus();
    } else {
        left->setFocus();
    }
}

void SendCoinsDialog::updateTabsAndLabels()
{
    QWidget* last = assetSelector;
    for (SendCoinsEntry* entry : rows()) last = entry->setupTabChain(last);
    coinControlUpdateLabels();
}

void SendCoinsDialog::updateAssetDisplayInfo_slot(const QList<AssetsDisplayInfo>& listAssetDisplay)
{
    QMap<std::string, uint256> confirmed;
    for (const AssetsDisplayInfo& info : listAssetDisplay) {
        if (info.bInMainChain) confirmed.insert(info.strAssetName, info.id);
    }
    assetSelector->addAssets(confirmed);
    if (asset) updateBalance();
}

bool SendCoinsDialog::updateCurrentAsset()
{
    const AssetSelector::Currency& currency = assetSelector->currency();
    const std::optional<PaidAsset> chosen =
        currency.isAsset ? std::optional(PaidAsset::find(currency.name)) : std::nullopt;
    if (chosen == asset) return false;

    asset = chosen;
    for (SendCoinsEntry* entry : rows()) entry->updateAssetUnit(asset);
    if (asset && !asset->id.IsNull()) labelBalance->setText("...");
    updateOptions();
    return true;
}

void SendCoinsDialog::updateOptions()
{
    feeSection->setVisible(!asset);
    coinControlPanel->setVisible(!asset && model &&
                                 model->getOptionsModel()->getCoinControlFeatures());
    checkUseMixwell->setVisible(!asset && !fLiteMode);
    checkUseQuicklock->setVisible(!asset && !fLiteMode && quicklock.IsAvailable());

    CCoinControl& coinControl = *CoinControlDialog::coinControl;
    coinControl.fUseMixwell = checkUseMixwell->isChecked() && !checkUseMixwell->isHidden();
    coinControl.fUseQuicklock = checkUseQuicklock->isChecked() && !checkUseQuicklock->isHidden();
    feeSection->allowFreeTransactions(!coinControl.fUseMixwell && !coinControl.fUseQuicklock);
    updateBalance();
    coinControlUpdateLabels();
}

void SendCoinsDialog::setBalance(const WalletBalances& newBalances)
{
    if (ShutdownRequested()) return;
    balances = newBalances;
    updateBalance();
    coinControlPanel->recount();  // a chosen coin may have been spent
}

void SendCoinsDialog::updateBalance()
{
    if (!model) return;
    if (!asset) {
        labelBalance->setText(QuenaryUnits::formatWithUnit(
            displayUnit(),
            CoinControlDialog::coinControl->fUseMixwell ? balances.anonymized : balances.balance));
    } else if (!asset->id.IsNull()) {
        counter.start(
            [model = model, id = asset->id] { return model->getBalance(nullptr, id); },
            [this, counted = *asset](CAmount amount) {
                if (asset != counted) return;
                labelBalance->setText(AssetText::amount(amount, counted.decimals, counted.unit));
            });
    }
}

void SendCoinsDialog::coinControlFeatureChanged(bool enabled)
{
    // The other choices of the coin control mirror widgets, which keep what they show.
    if (!enabled) coinControlPanel->clearSelection();
    updateOptions();
}

void SendCoinsDialog::coinControlUpdateLabels()
{
    feeSection->updateFeeSectionControls();
    if (!model || asset || !model->getOptionsModel()->getCoinControlFeatures()) return;

    CoinControlDialog::payAmounts.clear();
    CoinControlDialog::fSubtractFeeFromAmount = false;
    for (const SendCoinsEntry* entry : rows()) {
        const SendCoinsRecipient recipient = entry->getValue();
        CoinControlDialog::payAmounts.append(recipient.amount);
        if (recipient.fSubtractFee) CoinControlDialog::fSubtractFeeFromAmount = true;
    }
    coinControlPanel->updateLabels();
}
