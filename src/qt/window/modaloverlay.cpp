#include "qt/window/modaloverlay.h"

#include "qt/util/forms.h"
#include "qt/util/guiutil.h"

#include <QApplication>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPropertyAnimation>
#include <QPushButton>

namespace
{
// With fewer headers missing than this, the best one counts as the end of the chain.
constexpr int MISSING_HEADERS = 24;

QLabel* Label(const char* name, const QString& text, const char* role = "")
{
    return GUIUtil::withRole(role, GUIUtil::named<QLabel>(name, text));
}

QString Percent(double fraction)
{
    return QString::number(fraction * 100, 'f', 2) + "%";
}
}  // namespace

ModalOverlay::ModalOverlay(QWidget* parent)
    : QWidget(parent), slide(new QPropertyAnimation(this, "pos", this))
{
    setObjectName("ModalOverlay");
    auto* background = new QWidget;
    background->setObjectName("bgWidget");
    auto* centre = new QHBoxLayout(background);
    centre->setContentsMargins(60, 20, 60, 20);
    centre->addStretch();
    centre->addWidget(buildCard(), 1, Qt::AlignVCenter);
    centre->addStretch();
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(background);

    slide->setDuration(300);
    slide->setEasingCurve(QEasingCurve::OutQuad);
    // Out of sight, its button must not take the keyboard either.
    connect(slide, &QPropertyAnimation::finished, this, [this] {
        setVisible(layerVisible);
        parentWidget()->update();  // on its way the layer may leave a line behind
    });
    parent->installEventFilter(this);
    connect(qApp, &QApplication::focusChanged, this,
            [this](QWidget*, QWidget* focused) { keepFocus(focused); });
    hide();
}

QWidget* ModalOverlay::buildCard()
{
    closeButton = new QPushButton(tr("Hide"));
    closeButton->setObjectName("closeButton");
    closeButton->setProperty("role", "primary");
    connect(closeButton, &QPushButton::clicked, this, &ModalOverlay::closeClicked);
    auto* line = new QFrame;
    line->setFrameShape(QFrame::HLine);

    auto* card = new QWidget;
    card->setObjectName("contentWidget");
    card->setMaximumWidth(660);
    auto* rows = new QVBoxLayout(card);
    rows->setContentsMargins(28, 28, 28, 24);
    rows->setSpacing(20);
    rows->addLayout(buildWarning());
    rows->addWidget(line);
    rows->addLayout(buildFigures());
    rows->addWidget(closeButton, 0, Qt::AlignRight);
    return card;
}

QLayout* ModalOverlay::buildWarning()
{
    QLabel* icon = Label("warningIcon", {});
    icon->setPixmap(QIcon(":/icons/warning").pixmap(48));
    QLabel* info = Label(
        "infoText",
        tr("Recent transactions may not yet be visible, and therefore your wallet's balance might "
           "be incorrect. This information will be correct once your wallet has finished "
           "synchronizing with the Kova network, as detailed below."));
    QLabel* strong = Label("infoTextStrong",
                           tr("Attempting to spend Kova that are affected by not-yet-displayed "
                              "transactions will not be accepted by the network."));
    info->setWordWrap(true);
    strong->setWordWrap(true);

    auto* texts = new QVBoxLayout;
    texts->setSpacing(8);
    texts->addWidget(info);
    texts->addWidget(strong);
    auto* row = new QHBoxLayout;
    row->addWidget(icon, 0, Qt::AlignTop);
    row->addLayout(texts, 1);
    return row;
}

QLayout* ModalOverlay::buildFigures()
{
    numberOfBlocksLeft = Label("numberOfBlocksLeft", tr("Unknown..."));
    newestBlockDate = Label("newestBlockDate", tr("Unknown..."));
    percentageProgress = Label("percentageProgress", tr("~"));
    progressIncreasePerH = Label("progressIncreasePerH", tr("calculating..."));
    expectedTimeLeft = Label("expectedTimeLeft", tr("calculating..."));
    progressBar = new QProgressBar;
    progressBar->setObjectName("progressBar");
    progressBar->setTextVisible(false);
    auto* progress = new QHBoxLayout;
    progress->setSpacing(12);
    progress->addWidget(percentageProgress);
    progress->addWidget(progressBar, 1);

    auto* form = new QFormLayout;
    form->setHorizontalSpacing(28);
    form->setVerticalSpacing(10);
    const auto add = [form](const char* name, const QString& caption, auto* field) {
        form->addRow(Label(name, caption, "amount"), field);
    };
    add("labelNumberOfBlocksLeft", tr("Number of blocks left"), numberOfBlocksLeft);
    add("labelLastBlockTime", tr("Last block time"), newestBlockDate);
    add("labelSyncDone", tr("Progress"), progress);
    add("labelProgressIncrease", tr("Progress increase per hour"), progressIncreasePerH);
    add("labelEstimatedTimeLeft", tr("Estimated time left until synced"), expectedTimeLeft);
    return form;
}

bool ModalOverlay::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Resize) resize(parentWidget()->size());
    if (event->type() == QEvent::ChildAdded) raise();
    return QWidget::eventFilter(object, event);
}

void ModalOverlay::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Escape:
            return closeClicked();
        default:
            QWidget::keyPressEvent(event);
    }
}

void ModalOverlay::keepFocus(QWidget* focused)
{
    if (!layerVisible || !parentWidget()->isAncestorOf(focused) || isAncestorOf(focused)) return;
    covered = focused;
    closeButton->setFocus();
}

void ModalOverlay::setKnownBestHeight(int count, const QDateTime& blockDate)
{
    if (count <= bestHeaderHeight) return;
    bestHeaderHeight = count;
    bestHeaderDate = blockDate;
}

void ModalOverlay::tipUpdate(int count, const QDateTime& blockDate, double nVerificationProgress)
{
    if (const auto rate =
            estimate.add(QDateTime::currentMSecsSinceEpoch(), nVerificationProgress)) {
        progressIncreasePerH->setText(Percent(rate->progressPerHour));
        expectedTimeLeft->setText(rate->secondsLeft
                                      ? GUIUtil::formatNiceTimeOffset(*rate->secondsLeft)
                                      : QObject::tr("unknown"));
    }
    newestBlockDate->setText(GUIUtil::dateTimeStr(blockDate));
    percentageProgress->setText(Percent(nVerificationProgress));
    progressBar->setValue(static_cast<int>(nVerificationProgress * 100));
    if (bestHeaderDate.isValid()) showBlocksLeft(count);
}

void ModalOverlay::showBlocksLeft(int count)
{
    const qint64 age = bestHeaderDate.secsTo(QDateTime::currentDateTime());
    if (BlocksExpectedIn(age, count) < MISSING_HEADERS && bestHeaderHeight >= count) {
        numberOfBlocksLeft->setText(QString::number(bestHeaderHeight - count));
    } else {
        numberOfBlocksLeft->setText(tr("Unknown. Syncing Headers (%1)...").arg(bestHeaderHeight));
        expectedTimeLeft->setText(tr("Unknown..."));
    }
}

void ModalOverlay::showHide(bool hide, bool userRequested)
{
    if (layerVisible != hide) return;
    if (!hide && (hiddenForGood || (closedByUser && !userRequested))) return;
    layerVisible = !hide;

    resize(parentWidget()->size());
    const QPoint below(0, height());
    slide->stop();
    slide->setStartValue(hide ? QPoint() : below);
    slide->setEndValue(hide ? below : QPoint());
    slide->start();
    raise();
    show();
    if (!hide) {
        keepFocus(QApplication::focusWidget());
        closeButton->setFocus();
    } else if (covered) {
        covered->setFocus();
    } else {
        closeButton->clearFocus();
    }
}

void ModalOverlay::toggleVisibility()
{
    showHide(layerVisible, true);
    if (!layerVisible) closedByUser = true;
}

void ModalOverlay::closeClicked()
{
    showHide(true);
    closedByUser = true;
}
