// The tab on which the administrator of an asset puts candy out.
#include "qt/pages/candy/candypage.h"

#include "payload/limits.h"
#include "qt/util/forms.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/assetnamebox.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/customslider.h"
#include "qt/widgets/payloadfields.h"
#include "wallet/balances.h"

#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QTextEdit>

using GUIUtil::named;

// An asset that was not found counts as not used up. True therefore implies that the optional
// holds a value, which putCandy relies on when it reads the asset's name.
static bool IsUsedUp(const std::optional<NamedAsset>& asset)
{
    return asset && CountCandyPuts(asset->id) >= MAX_CANDY_PUTS;
}

QWidget* CandyPage::createPutTab()
{
    assetsComboBox = named<AssetNameBox>("assetsComboBox");
    expireLineEdit = PayloadFields::monthsEdit();
    candyRatioSlider = named<CustomSlider>("candyRatioSlider");
    candyValueLabel = GUIUtil::plainLabel("candyValueLabel");
    commentTextEdit = named<QTextEdit>("commentTextEdit");
    // Only plain text is sent as remarks, so pasted formatting is not taken in.
    commentTextEdit->setAcceptRichText(false);
    // Tab moves on to the next field instead of becoming a character of the remarks.
    commentTextEdit->setTabChangesFocus(true);
    commentTextEdit->setFixedHeight(140);
    QPushButton* okButton = GUIUtil::pushButton("okButton", tr("ok"));

    auto* fields = new QWidget;
    QGridLayout* grid = PayloadFields::grid(fields);
    // Without an alignment the caption fills its cell. The tall fields pass AlignTop, so that
    // their captions stand beside the first line and not halfway down.
    const auto add = [&](int row, const char* name, const QString& text, QWidget* field,
                         Qt::Alignment captionAt = {}) {
        grid->addWidget(GUIUtil::captionFor(field, name, text), row, 0, captionAt);
        grid->addWidget(field, row, 1);
    };
    add(0, "assetsLabel", tr("assets"), assetsComboBox);
    add(1, "expireLabel", tr("candy expire time:"), expireLineEdit);
    add(2, "candyRatioLabel", tr("Asset candy ratio:"),
        PayloadFields::ratioRow(candyRatioSlider, candyValueLabel), Qt::AlignTop);
    add(3, "commentLabel", tr("Comment:"), commentTextEdit, Qt::AlignTop);
    PayloadFields::addButton(fields, okButton);

    // The shown amount depends on both the asset and the ratio, so a change of either one
    // recalculates it.
    connect(assetsComboBox, &QComboBox::currentTextChanged, this, &CandyPage::updateCandyValue);
    connect(candyRatioSlider, &QSlider::valueChanged, this, &CandyPage::updateCandyValue);
    connect(okButton, &QPushButton::clicked, this, &CandyPage::putCandy);
    return PayloadFields::formTab("tabSendCandy", "sendCandyFrame", fields, 960);
}

// Offers only assets that still have a put left. A name that the lookup does not find is kept, and
// is checked again when candy is put.
void CandyPage::updateAssetsInfo(const QByteArrayList& names)
{
    // The last candy may have been put while the names were on their way.
    QByteArrayList open;
    for (const QByteArray& name : names) {
        if (!IsUsedUp(FindAssetByName(name.toStdString(), false))) open.append(name);
    }
    assetsComboBox->addNames(open);
    // Called outright, because the combo box emits no currentTextChanged when its text stays the
    // same.
    updateCandyValue();
}

// Uses the same GetCandyAmount and slider value as proposePut, so the label shows the amount that
// will be proposed as long as the asset's total stays the same. The label is emptied when the name
// belongs to no known asset.
void CandyPage::updateCandyValue()
{
    QString text;
    if (const auto asset = FindAssetByName(assetsComboBox->name(), true)) {
        text = FormatAssetAmount(GetCandyAmount(asset->data.totalAmount, candyRatioSlider->value()),
                                 asset->data);
    }
    candyValueLabel->setText(text);
}

// Runs from quick checks of the form, through proposePut inside putForm.send, to clearing the
// fields. Each early return leaves the input in place, so that the user can correct it and try
// again.
void CandyPage::putCandy()
{
    // This counts UTF-16 units, not bytes, and so catches only the plainly too long text early.
    // 200 characters of three bytes each count as 200 here but as 600 in proposePut, which has the
    // exact check.
    if (commentTextEdit->toPlainText().size() > int{MAX_REMARKS_BYTES}) {
        GUIUtil::showMessage(this, QMessageBox::Critical, tr("Send candy failed"),
                             tr("Remark maximum 500 character."));
        return;
    }
    // Done first only when an unlock is needed, so that nobody unlocks the wallet for a form that
    // would be refused anyway. Otherwise proposePut alone finds the same mistakes.
    if (putForm.needsUnlock() && !putForm.passes([this] { checkBeforeUnlock(); })) return;
    if (!putForm.send([this](const CWallet& wallet) { return proposePut(wallet); },
                      tr("Put candy failed, please check your wallet and try again later!"))) {
        return;
    }
    // Looked up and counted again after the sending, since this put may have been the last one
    // that the asset allows.
    const auto asset = FindAssetByName(assetsComboBox->name(), false);
    if (IsUsedUp(asset)) {
        assetsComboBox->removeName(asset->data.assetName);
    }
    putForm.informOfSending();
    commentTextEdit->clear();
    expireLineEdit->clear();
    candyRatioSlider->setValue(CustomSlider::USUAL_RATIO);
}

// Needs neither the wallet nor its balances, only the form itself. proposePut does not rely on it,
// as it is skipped when no unlock is needed.
void CandyPage::checkBeforeUnlock() const
{
    const QString name = assetsComboBox->currentText();
    Refusal::unless(!name.isEmpty(), tr("Please select asset name"));
    // findText gives -1 for a text that is not among the entries, so only an offered name passes,
    // apart from spaces around it.
    Refusal::unless(assetsComboBox->findText(name.trimmed()) >= 0, tr("Invalid asset name"));
    PayloadForm::requireCandyMonths(expireLineEdit);
}

// Reads the form anew and makes the complete set of checks, then returns the payment together with
// the question for the user. The checks of the asset come before those of the funds, so the first
// refusal names the most basic problem.
Proposal CandyPage::proposePut(const CWallet& wallet) const
{
    Refusal::unless(!assetsComboBox->currentText().isEmpty(), tr("Please select asset name"));
    CPutCandyData put;
    put.assetId = PayloadForm::requireAssetId(assetsComboBox->name());
    // This put is not yet subtracted. With a limit of 10 and 9 puts made, 1 is left, and the
    // question below says 1 of 10, this one included.
    const int putsLeft = MAX_CANDY_PUTS - CountCandyPuts(put.assetId);
    Refusal::unless(putsLeft > 0, tr("Put candy times used up"));
    const auto [admin, asset, height] = PayloadForm::requireOwnAsset(wallet, put.assetId);
    put.amount = GetCandyAmount(asset.totalAmount, candyRatioSlider->value());
    Refusal::unless(put.amount > 0, tr("Invalid asset candy amount"));
    put.expired = PayloadForm::requireCandyMonths(expireLineEdit);
    // toStdString gives UTF-8, so the size checked below is in bytes, after the spaces at both
    // ends are gone.
    put.remarks = commentTextEdit->toPlainText().trimmed().toStdString();
    Refusal::unless(put.remarks.size() <= MAX_REMARKS_BYTES, tr("Invalid remarks"));

    Refusal::unless(!LacksNetwork(wallet), tr("Peer-to-peer functionality missing or disabled."));
    Refusal::unless(GetBalance(wallet) > 0, tr("Insufficient kova funds"));
    // The balance is asked for with the admin's address, the same one that MakeCandyPut is given,
    // and not for the wallet as a whole.
    const CQuenaryAddress holder(admin);
    const CAmount available = GetBalance(wallet, put.assetId, &holder);
    Refusal::unless(available != 0, tr("All distribute assets have been used, can not put candy"));

    // Filled in one pass: the asset's unit may look like a place holder.
    const QString amountText = FormatAssetAmount(put.amount, asset);
    const QString availableText = FormatAssetAmount(available, asset);
    // An amount equal to the whole available balance is still allowed.
    Refusal::unless(available >= put.amount,
                    tr("You are going put candy:%1,current available assets:%2,can not put candy")
                        .arg(amountText, availableText));
    return {
        MakeCandyPut(put, admin),
        tr("Are you sure you want to give this candy?\n\nAsset: %1\nCandy: %2\nAvailable: %3\n"
           "To be claimed within: %4\nTimes left, this one included: %5 of %6\n\nCandy cannot be "
           "taken back, not even what nobody claims.")
            .arg(QString::fromStdString(asset.assetName), amountText, availableText,
                 tr("%n month(s)", "", put.expired), QString::number(putsLeft),
                 QString::number(MAX_CANDY_PUTS))};
}
