#include "qt/pages/receive/receiverequestdialog.h"

#include "qt/models/addresstablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/pages/receive/qrimagewidget.h"
#include "qt/payments/uri.h"
#include "qt/util/assettext.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/util/units.h"
#include "qt/widgets/buttons.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTextEdit>

using namespace GUIUtil;

ReceiveRequestDialog::ReceiveRequestDialog(QWidget* parent) : QDialog(parent)
{
    setObjectName("ReceiveRequestDialog");
    lblQRCode = withToolTip(tr("QR Code"), named<QRImageWidget>("lblQRCode"));

    outUri = named<QTextEdit>("outUri");
    outUri->setFrameShape(QFrame::NoFrame);
    outUri->setMinimumHeight(50);
    outUri->setTabChangesFocus(true);
    outUri->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 12, 24, 20);
    layout->setSpacing(12);
    layout->addWidget(lblQRCode);
    layout->addWidget(outUri, 1);
    layout->addLayout(buildButtonRow());
    // Or the text would open with a caret, as if it could be edited.
    findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Close)->setFocus();
    resize(560, 580);
}

QLayout* ReceiveRequestDialog::buildButtonRow()
{
    auto* const copyURI = withRole("primary", pushButton("btnCopyURI", tr("Copy &URI")));
    auto* const copyAddress = pushButton("btnCopyAddress", tr("Copy &Address"));
    btnSaveAs = pushButton("btnSaveAs", tr("&Save Image..."));
    btnSaveAs->setEnabled(false);
    auto* const box = named<QDialogButtonBox>("buttonBox", QDialogButtonBox::Close);
    box->button(QDialogButtonBox::Close)->setText(tr("Close"));
    box->button(QDialogButtonBox::Close)->setFixedWidth(110);

    connect(copyURI, &QPushButton::clicked, this, [this] { setClipboard(formatQuenaryURI(info)); });
    connect(copyAddress, &QPushButton::clicked, this, [this] { setClipboard(info.address); });
    connect(btnSaveAs, &QPushButton::clicked, lblQRCode, &QRImageWidget::saveImage);
    connect(box, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    for (QPushButton* button : {copyURI, copyAddress, btnSaveAs}) row->addWidget(button);
    row->addWidget(box, 1);
    return row;
}

void ReceiveRequestDialog::setWatched(bool isWatched)
{
    watched = isWatched;
    showRequest();
}

void ReceiveRequestDialog::setModel(OptionsModel* newModel)
{
    model = newModel;
    if (!model) return;
    connect(model, &OptionsModel::displayUnitChanged, this, &ReceiveRequestDialog::showRequest);
    showRequest();
}

void ReceiveRequestDialog::setInfo(const SendCoinsRecipient& request, const uint256& asset)
{
    info = request;
    assetId = asset;
    showRequest();
}

void ReceiveRequestDialog::showRequest()
{
    if (!model) return;
    setWindowTitle(tr("Request payment to %1")
                       .arg(info.label.isEmpty() ? info.address : OutsideText::line(info.label)));
    const QString uri = formatQuenaryURI(info);
    outUri->setHtml(summary(uri));
    btnSaveAs->setEnabled(lblQRCode->showCode(uri));
}

QString ReceiveRequestDialog::summary(const QString& uri) const
{
    QString html = "<html><b>" + tr("Payment information") + "</b><br>";
    const auto add = [&html](const QString& name, const QString& markup) {
        html += "<b>" + name + "</b>: " + markup + "<br>";
    };

    add(tr("URI"), "<a href=\"" + HtmlEscape2(uri) + "\">" + HtmlEscape(uri) + "</a>");
    add(tr("Address"), HtmlEscape(info.address));
    if (info.fIsAsset) add(tr("Currency"), HtmlEscape(AssetText::name(info.assetName, assetId)));
    if (info.amount != 0) {
        add(tr("Amount"),
            info.fIsAsset ? QuenaryUnits::formatHtmlWithUnit(info.nAssetDecimals, info.amount,
                                                             false, QuenaryUnits::GroupNever, true,
                                                             AssetText::unit(info.assetUnit))
                          : QuenaryUnits::formatHtmlWithUnit(model->getDisplayUnit(), info.amount));
    }
    if (!info.label.isEmpty()) add(tr("Label"), HtmlEscape(OutsideText::line(info.label)));
    if (!info.message.isEmpty())
        add(tr("Message"), HtmlEscape(OutsideText::line(info.message, info.message.size())));
    if (!info.fIsAsset) add(tr("Quicklock"), info.fUseQuicklock ? tr("Yes") : tr("No"));
    if (watched) html += "<br>" + HtmlEscape(AddressTableModel::watchedNote());
    return html;
}
