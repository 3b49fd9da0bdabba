#include "qt/pages/send/feesection.h"

#include "mempool/txmempool.h"
#include "qt/models/optionsmodel.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/util/forms.h"
#include "qt/util/units.h"
#include "qt/widgets/quenaryamountfield.h"
#include "wallet/fees.h"
#include "wallet/types.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSettings>
#include <QSlider>

using namespace GUIUtil;

namespace
{

constexpr char MINIMIZED_KEY[] = "fFeeSectionMinimized";
constexpr char FEE_RADIO_KEY[] = "nFeeRadio";
constexpr char CUSTOM_RADIO_KEY[] = "nCustomFeeRadio";
constexpr char SLIDER_KEY[] = "nSmartFeeSliderPosition";
constexpr char CUSTOM_FEE_KEY[] = "nTransactionFee";
constexpr char MINIMUM_FEE_KEY[] = "fPayOnlyMinFee";
constexpr char FREE_KEY[] = "fSendFreeTransactions";

// In blocks, with the slider at "normal"; each step towards "fast" is one fewer.
constexpr int SLOWEST_TARGET = 25;

QHBoxLayout* rowOf(std::initializer_list<QWidget*> widgets)
{
    auto* row = new QHBoxLayout;
    row->setSpacing(12);
    for (QWidget* widget : widgets) row->addWidget(widget);
    row->addStretch();
    return row;
}

QLabel* caption(const QString& objectName, const QString& text = {})
{
    return withRole("caption", named<QLabel>(objectName, text));
}

QButtonGroup* groupOf(const QString& objectName, QRadioButton* first, QRadioButton* second,
                      QObject* parent)
{
    auto* group = named<QButtonGroup>(objectName, parent);
    group->addButton(first, 0);
    group->addButton(second, 1);
    return group;
}

}  // namespace

FeeSection::FeeSection(QWidget* parent) : QFrame(parent)
{
    setObjectName("frameFee");
    withRole("card", this);
    buildSelection();

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(16, 10, 16, 10);
    layout->setSpacing(6);
    layout->addLayout(buildHeadline());
    layout->addWidget(frameFeeSelection);
    restoreSettings();
}

FeeSection::~FeeSection()
{
    QSettings settings;
    settings.setValue(MINIMIZED_KEY, fFeeSectionMinimized);
    settings.setValue(FEE_RADIO_KEY, groupFee->checkedId());
    settings.setValue(CUSTOM_RADIO_KEY, groupCustomFee->checkedId());
    settings.setValue(SLIDER_KEY, sliderSmartFee->value());
    settings.setValue(CUSTOM_FEE_KEY, static_cast<qint64>(customFee->value()));
    settings.setValue(MINIMUM_FEE_KEY, checkBoxMinimumFee->isChecked());
    settings.setValue(FREE_KEY, checkBoxFreeTx->isChecked());
}

QBoxLayout* FeeSection::buildHeadline()
{
    labelFeeMinimized = named<QLabel>("labelFeeMinimized");
    buttonChooseFee = named<QPushButton>("buttonChooseFee", tr("Choose..."));
    buttonMinimizeFee = withToolTip(tr("collapse fee-settings"),
                                    named<QPushButton>("buttonMinimizeFee", tr("Hide")));
    connect(buttonChooseFee, &QPushButton::clicked, this,
            [this] { showFeeSectionMinimized(false); });
    connect(buttonMinimizeFee, &QPushButton::clicked, this,
            [this] { showFeeSectionMinimized(true); });

    QHBoxLayout* row =
        rowOf({withRole("heading", named<QLabel>("labelFeeHeadline", tr("Transaction Fee:"))),
               labelFeeMinimized, buttonChooseFee});
    row->addWidget(buttonMinimizeFee);
    return row;
}

QWidget* FeeSection::buildSmartFee()
{
    labelSmartFee = withRole("amount", named<QLabel>("labelSmartFee"));
    labelFeeEstimation = caption("labelFeeEstimation");
    labelNoEstimate =
        caption("labelSmartFee2",
                tr("(Smart fee not initialized yet. This usually takes a few blocks...)"));
    sliderSmartFee = named<QSlider>("sliderSmartFee", Qt::Horizontal);
    sliderSmartFee->setRange(0, SLOWEST_TARGET - 1);
    sliderSmartFee->setPageStep(1);
    sliderSmartFee->setFixedWidth(260);

    smartFeeControls = new QWidget;
    auto* layout = new QVBoxLayout(smartFeeControls);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(6);
    layout->addLayout(rowOf({labelSmartFee, labelFeeEstimation, labelNoEstimate}));
    layout->addLayout(rowOf({named<QLabel>("labelSmartFee3", tr("Confirmation time:")),
                             caption("labelSmartFeeNormal", tr("normal")), sliderSmartFee,
                             caption("labelSmartFeeFast", tr("fast"))}));
    return smartFeeControls;
}

QBoxLayout* FeeSection::buildCustomFee()
{
    radioCustomPerKilobyte = withToolTip(
        tr("If the custom fee is set to 1000 vunds and the transaction is only 250 bytes, then "
           "\"per kilobyte\" only pays 250 vunds in fee,<br />while \"at least\" pays 1000 vunds. "
           "For transactions bigger than a kilobyte both pay by kilobyte."),
        named<QRadioButton>("radioCustomPerKilobyte", tr("per kilobyte")));
    radioCustomAtLeast = withToolTip(
        tr("If the custom fee is set to 1000 vunds and the transaction is only 250 bytes, then "
           "\"per kilobyte\" only pays 250 vunds in fee,<br />while \"total at least\" pays 1000 "
           "vunds. For transactions bigger than a kilobyte both pay by kilobyte."),
        named<QRadioButton>("radioCustomAtLeast", tr("total at least")));
    groupCustomFee = groupOf("groupCustomFee", radioCustomPerKilobyte, radioCustomAtLeast, this);
    labelPerKilobyte = named<QLabel>("labelPerKilobyte", radioCustomPerKilobyte->text());
    customFee = named<QuenaryAmountField>("customFee");
    return rowOf({radioCustomPerKilobyte, radioCustomAtLeast, labelPerKilobyte, customFee});
}

void FeeSection::buildSelection()
{
    auto* radioSmartFee = named<QRadioButton>("radioSmartFee", tr("Recommended:"));
    radioCustomFee = named<QRadioButton>("radioCustomFee", tr("Custom:"));
    groupFee = groupOf("groupFee", radioSmartFee, radioCustomFee, this);

    const QString warning =
        tr("Paying only the minimum fee is just fine as long as there is less transaction volume "
           "than space in the blocks.<br />But be aware that this can end up in a never confirming "
           "transaction once there is more demand for kova transactions than the network can "
           "process.");
    checkBoxMinimumFee = withToolTip(warning, named<QCheckBox>("checkBoxMinimumFee"));
    labelMinFeeWarning =
        withToolTip(warning, caption("labelMinFeeWarning", tr("(read the tooltip)")));
    checkBoxFreeTx =
        named<QCheckBox>("checkBoxFreeTx", tr("Send as zero-fee transaction if possible"));
    labelFreeTx = caption("labelFreeTx", tr("(confirmation may take longer)"));

    frameFeeSelection = named<QFrame>("frameFeeSelection");
    auto* grid = new QGridLayout(frameFeeSelection);
    grid->setContentsMargins(0, 0, 0, 2);
    grid->setHorizontalSpacing(20);
    grid->setVerticalSpacing(8);
    grid->setColumnStretch(1, 1);
    grid->addWidget(radioSmartFee, 0, 0, Qt::AlignTop);
    grid->addWidget(buildSmartFee(), 0, 1);
    grid->addWidget(radioCustomFee, 1, 0);
    grid->addLayout(buildCustomFee(), 1, 1);
    grid->addLayout(rowOf({checkBoxMinimumFee, labelMinFeeWarning}), 2, 1);
    grid->addLayout(rowOf({checkBoxFreeTx, labelFreeTx}), 3, 0, 1, 2);
}

void FeeSection::restoreSettings()
{
    QSettings settings;
    const auto stored = [&](const char* key, const QVariant& initial) {
        if (!settings.contains(key)) settings.setValue(key, initial);
        return settings.value(key);
    };
    // Older versions stored nothing but a total fee.
    const int initialRadio = settings.value(CUSTOM_FEE_KEY).toLongLong() > 0 ? 1 : 0;
    const auto restoreGroup = [&](QButtonGroup* group, const char* key) {
        group->button(std::clamp(stored(key, initialRadio).toInt(), 0, 1))->setChecked(true);
    };
    restoreGroup(groupFee, FEE_RADIO_KEY);
    restoreGroup(groupCustomFee, CUSTOM_RADIO_KEY);
    sliderSmartFee->setValue(stored(SLIDER_KEY, 0).toInt());
    customFee->setValue(stored(CUSTOM_FEE_KEY, qint64{0}).toLongLong());
    checkBoxMinimumFee->setChecked(stored(MINIMUM_FEE_KEY, false).toBool());
    checkBoxFreeTx->setChecked(stored(FREE_KEY, false).toBool());
    showFeeSectionMinimized(stored(MINIMIZED_KEY, true).toBool());
}

void FeeSection::setOptionsModel(OptionsModel* newOptionsModel)
{
    optionsModel = newOptionsModel;
    const auto updateDisplayUnit = [this] {
        customFee->setDisplayUnit(optionsModel->getDisplayUnit());
        updateLabels();
    };
    updateDisplayUnit();
    customFee->setSingleStep(GetRequiredFee(1000));

    connect(optionsModel, &OptionsModel::displayUnitChanged, this, updateDisplayUnit);
    connect(sliderSmartFee, &QSlider::valueChanged, this, &FeeSection::applyChoices);
    connect(groupFee, &QButtonGroup::idClicked, this, &FeeSection::applyChoices);
    connect(groupCustomFee, &QButtonGroup::idClicked, this, &FeeSection::applyChoices);
    connect(customFee, &QuenaryAmountField::valueChanged, this, &FeeSection::applyChoices);
    connect(checkBoxMinimumFee, &QCheckBox::toggled, this, &FeeSection::setMinimumFee);
    connect(checkBoxFreeTx, &QCheckBox::toggled, this, &FeeSection::applyChoices);
    connect(optionsModel, &OptionsModel::coinControlFeaturesChanged, this,
            &FeeSection::offerTotalFee);
    offerTotalFee(optionsModel->getCoinControlFeatures());
}

QWidget* FeeSection::findFault()
{
    if (!radioCustomFee->isChecked() || customFee->value() > 0) return nullptr;
    customFee->setFault(tr("Enter the fee that you want to pay."));
    showFeeSectionMinimized(false);  // or the mark would be hidden
    return customFee;
}

void FeeSection::allowFreeTransactions(bool allowed)
{
    if (!allowed) checkBoxFreeTx->setChecked(false);
    checkBoxFreeTx->setVisible(allowed);
    labelFreeTx->setVisible(allowed);
}

void FeeSection::showFeeSectionMinimized(bool minimized)
{
    fFeeSectionMinimized = minimized;
    labelFeeMinimized->setVisible(minimized);
    buttonChooseFee->setVisible(minimized);
    buttonMinimizeFee->setVisible(!minimized);
    frameFeeSelection->setVisible(!minimized);
}

void FeeSection::setMinimumFee()
{
    radioCustomPerKilobyte->setChecked(true);
    customFee->setValue(GetRequiredFee(1000));
    applyChoices();
}

void FeeSection::applyChoices()
{
    updateFeeSectionControls();
    updateLabels();
    updateGlobalFeeVariables();
    Q_EMIT feeSettingsChanged();
}

int FeeSection::confirmTarget() const
{
    return SLOWEST_TARGET - sliderSmartFee->value();
}

void FeeSection::updateGlobalFeeVariables()
{
    const bool custom = radioCustomFee->isChecked();
    const CAmount fee = custom ? customFee->value() : 0;
    nTxConfirmTarget = custom ? SLOWEST_TARGET : confirmTarget();
    payTxFee = CFeeRate(fee);
    CoinControlDialog::coinControl->nMinimumTotalFee = setsTotalFee() ? fee : 0;
    fSendFreeTransactions = checkBoxFreeTx->isChecked();
}

void FeeSection::updateFeeSectionControls()
{
    const bool custom = radioCustomFee->isChecked();
    const bool ownAmount = custom && !checkBoxMinimumFee->isChecked();
    smartFeeControls->setEnabled(!custom);
    checkBoxMinimumFee->setEnabled(custom);
    labelMinFeeWarning->setEnabled(custom);
    radioCustomPerKilobyte->setEnabled(ownAmount);
    customFee->setEnabled(ownAmount);
    labelPerKilobyte->setEnabled(ownAmount);
    radioCustomAtLeast->setEnabled(ownAmount && CoinControlDialog::coinControl->HasSelected());
}

void FeeSection::offerTotalFee(bool offered)
{
    radioCustomPerKilobyte->setVisible(offered);
    radioCustomAtLeast->setVisible(offered);
    labelPerKilobyte->setVisible(!offered);
    applyChoices();
}

// The choice of a total fee outlasts coin control, but is in force with it only.
bool FeeSection::setsTotalFee() const
{
    return optionsModel->getCoinControlFeatures() && radioCustomAtLeast->isChecked();
}

QString FeeSection::formatRate(qint64 feePerKilobyte) const
{
    return QuenaryUnits::formatWithUnit(optionsModel->getDisplayUnit(), feePerKilobyte) + "/KB";
}

void FeeSection::updateLabels()
{
    if (!optionsModel) return;
    checkBoxMinimumFee->setText(
        tr("Pay only the required fee of %1").arg(formatRate(GetRequiredFee(1000))));

    int blocks = confirmTarget();
    labelSmartFee->setText(formatRate(GetProposedFee(1000, blocks, mempool)));
    const bool estimated = mempool.estimateSmartFee(blocks, &blocks).GetFeePerK() > 0;
    labelNoEstimate->setVisible(!estimated);
    labelFeeEstimation->setText(
        estimated ? tr("Estimated to begin confirmation within %n block(s).", "", blocks) : "");

    if (!radioCustomFee->isChecked()) {
        labelFeeMinimized->setText(labelSmartFee->text());
    } else if (setsTotalFee()) {
        labelFeeMinimized->setText(
            QuenaryUnits::formatWithUnit(optionsModel->getDisplayUnit(), customFee->value()));
    } else {
        labelFeeMinimized->setText(formatRate(customFee->value()));
    }
}
