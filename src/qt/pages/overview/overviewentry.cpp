/*
 * Builds the row of one asset: logo, name and mark, then the total, then the three parts it is
 * made of, with a line below. The constructor creates the labels and then calls setAssetsInfo(),
 * which can be called again for new amounts, while name and mark are set once. fetchLogo() is a
 * separate, optional step: it starts a download and returns, and replyFinished() puts the picture
 * in when the answer comes.
 */
#include "qt/pages/overview/overviewentry.h"

#include "qt/models/history/updatetransaction.h"
#include "qt/util/assettext.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/widgets/elidedlabel.h"
#include "util/log.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QIcon>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>

using namespace GUIUtil;

namespace
{
constexpr int LOGO_SIZE = 40;
constexpr int THEME_ICON_SIZE = 20;
constexpr int CAPTION_GAP = 12;

template <typename Label = QLabel>
Label* Selectable(const QString& name)
{
    auto* label = named<Label>(name);
    // An asset's name is shown through such a label. Left to detect the format, the label would
    // render a name that looks like markup.
    label->setTextFormat(Qt::PlainText);
    label->setCursor(Qt::IBeamCursor);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    return label;
}

// A new row of the grid; gives the label of the amount.
QLabel* AddAmount(QGridLayout* grid, int row, const QString& name, const QString& caption)
{
    QLabel* amount = withRole("amount", Selectable<AmountLabel>(name));
    amount->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(withRole("caption", named<QLabel>(name + "Text", caption)), row, 0);
    grid->addWidget(amount, row, 1);
    return amount;
}
}  // namespace

OverViewEntry::OverViewEntry(const AssetBalance& balance, QWidget* parent) : QWidget(parent)
{
    setObjectName("OverViewEntry");

    auto* columns = new QHBoxLayout;
    columns->setContentsMargins(14, 0, 20, 0);
    columns->setSpacing(0);
    // The columns share the width as 7, 6, 2 and 7, whatever the amounts are, so that rows below
    // each other line up as far as their contents allow.
    columns->addLayout(createName(balance), 7);
    columns->addSpacing(CAPTION_GAP);
    columns->addLayout(createTotal(), 6);
    columns->addStretch(2);
    columns->addLayout(createParts(), 7);

    auto* line = named<QFrame>("lineSpendOther");
    line->setFrameShape(QFrame::HLine);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 6, 0, 0);
    rows->setSpacing(12);
    rows->addLayout(columns);
    rows->addWidget(line);

    // Comes last, since it writes to labels that createTotal() and createParts() have made.
    setAssetsInfo(balance);
}

QLayout* OverViewEntry::createName(const AssetBalance& balance)
{
    iconLabel = named<QLabel>("iconLabel");
    // The fixed size keeps the name in place while the logo is small, missing or still loading.
    iconLabel->setFixedSize(LOGO_SIZE, LOGO_SIZE);
    iconLabel->setAlignment(Qt::AlignCenter);
    iconLabel->setPixmap(themeIcon("about").pixmap(THEME_ICON_SIZE));

    QLabel* name = Selectable<ElidedLabel>("assetsLabel");
    name->setText(OutsideText::line(QString::fromStdString(balance.assetName)));
    QLabel* mark = withRole("caption", Selectable("assetMarkLabel"));
    mark->setText(AssetText::name(QString(), balance.id));

    auto* lines = new QVBoxLayout;
    lines->setSpacing(2);
    // With its partner below, this stretch keeps the two lines together at mid-height beside the
    // logo.
    lines->addStretch();
    lines->addWidget(name);
    lines->addWidget(mark);
    lines->addStretch();

    auto* row = new QHBoxLayout;
    row->setSpacing(14);
    row->addWidget(iconLabel);
    row->addLayout(lines, 1);
    return row;
}

QLayout* OverViewEntry::createTotal()
{
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(CAPTION_GAP);
    total = AddAmount(grid, 0, "labelOtherTotal", tr("total:"));
    return grid;
}

QLayout* OverViewEntry::createParts()
{
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(CAPTION_GAP);
    grid->setVerticalSpacing(4);
    available = AddAmount(grid, 0, "labelOtherAvailable", tr("Available:"));
    pending = AddAmount(grid, 1, "labelOtherPending", tr("Pending:"));
    locked = AddAmount(grid, 2, "labelOtherLocked", tr("Locked:"));
    return grid;
}

void OverViewEntry::setAssetsInfo(const AssetBalance& balance)
{
    const auto format = [&](CAmount amount) {
        return AssetText::amount(amount, balance.decimals, balance.unit);
    };
    available->setText(format(balance.amount));
    pending->setText(format(balance.unconfirmedAmount));
    locked->setText(format(balance.lockedAmount));
    // Summed here and not taken from the balance, so the total matches the parts beside it: 100,
    // 20 and 5 give 125.
    total->setText(format(balance.amount + balance.unconfirmedAmount + balance.lockedAmount));
}

void OverViewEntry::fetchLogo(const QString& address, const QNetworkProxy& proxy)
{
    const QUrl url(address, QUrl::TolerantMode);
    // Qt can also open other schemes, such as local files. Those are ignored, and so is an address
    // without a scheme; the theme icon then stays.
    if (url.scheme() != "http" && url.scheme() != "https") return;

    // From here on the place is blank until a logo arrives, and stays blank if the download fails.
    iconLabel->clear();
    // Each call has its own manager, owned by the row: if the row is deleted first, the download
    // ends with it and no reply reaches a dead widget.
    auto* manager = new QNetworkAccessManager(this);
    // Has to be set before get(), or the request would not go through this proxy.
    manager->setProxy(proxy);
    connect(manager, &QNetworkAccessManager::finished, this, &OverViewEntry::replyFinished);
    manager->get(QNetworkRequest(url));
}

void OverViewEntry::replyFinished(QNetworkReply* reply)
{
    // The reply is a child of its manager and goes with it. The deletion waits for the event loop,
    // so the reply can still be read below.
    reply->manager()->deleteLater();
    if (reply->error() != QNetworkReply::NoError) {
        LogPrintMessage("OverViewEntry:reply error: %s\n", reply->errorString().toStdString());
        return;
    }
    QPixmap logo;
    logo.loadFromData(reply->readAll());  // the data tells its format better than the address
    // QIcon shrinks a picture and keeps its shape but does not enlarge it: 200 by 100 becomes 40
    // by 20, and 16 by 16 stays as it is. Data that is no picture gives an empty pixmap and a
    // blank place.
    iconLabel->setPixmap(QIcon(logo).pixmap(LOGO_SIZE));
}
