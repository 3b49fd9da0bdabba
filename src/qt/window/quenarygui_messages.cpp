#include "qt/pages/send/sendcoinsdialog.h"
#include "qt/platform/notificator.h"
#include "qt/util/messagebox.h"
#include "qt/util/questionbox.h"
#include "qt/util/units.h"
#include "qt/window/mainstatusbar.h"
#include "qt/window/quenarygui.h"
#include "qt/window/walletview.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"

#include <QAction>
#include <QApplication>
#include <QDropEvent>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QUrl>

namespace
{
using Hub = CClientUIInterface;

// The end of the node waits for nobody.
bool IsWaitedFor(unsigned int style)
{
    return (style & Hub::STYLE_MODAL) && !(style & Hub::STYLE_QUEUED) && !ShutdownRequested();
}

// Empty for a style that is none of the three kinds.
QString KindText(unsigned int style)
{
    constexpr unsigned int OTHER_BUTTONS = Hub::BUTTON_MASK & ~Hub::BUTTON_OK;
    switch (style & ~(Hub::STYLE_QUEUED | Hub::STYLE_SECURE | OTHER_BUTTONS)) {
        case Hub::STYLE_INFORMATION:
            return QuenaryGUI::tr("Information");
        case Hub::STYLE_WARNING:
            return QuenaryGUI::tr("Warning");
        case Hub::STYLE_ERROR:
            return QuenaryGUI::tr("Error");
        default:
            return {};
    }
}

// The one of a class's three severities that the style asks for.
template <typename Class>
auto Severity(unsigned int style)
{
    if (style & Hub::ICON_ERROR) return Class::Critical;
    return style & Hub::ICON_WARNING ? Class::Warning : Class::Information;
}
}  // namespace

void QuenaryGUI::subscribeToCoreSignals()
{
    using Text = const std::string&;
    const auto tell = [this](Text text, Text caption, unsigned int style) {
        return message(QString::fromStdString(caption), QString::fromStdString(text), style);
    };
    bridge.answer(
        uiInterface.ThreadSafeMessageBox,
        [](Text, Text, unsigned int style) { return IsWaitedFor(style); }, tell);
    bridge.answer(
        uiInterface.ThreadSafeQuestion,
        [](Text, Text, Text, unsigned int style) { return IsWaitedFor(style); },
        [tell](Text text, Text, Text caption, unsigned int style) {
            return tell(text, caption, style);
        });
}

bool QuenaryGUI::message(const QString& title, const QString& message, unsigned int style)
{
    const QString kind = title.isEmpty() ? KindText(style) : title;
    const QString fullTitle = tr("Kova Core") + (kind.isEmpty() ? "" : " - " + kind);
    if (style & Hub::STYLE_MODAL) return showBox(fullTitle, message, style);
    notificator->notify(Severity<Notificator>(style), fullTitle, message);
    return false;
}

bool QuenaryGUI::showBox(const QString& title, const QString& text, unsigned int style)
{
    const bool endsNode = (style & Hub::ICON_ERROR) && ShutdownRequested();
    if (endsNode && errorBox) {
        // One error brings about others, and a box over that which is waited for could not be
        // closed.
        if (!errorBox->text().contains(text)) errorBox->setText(errorBox->text() + "\n\n" + text);
        return false;
    }
    showNormalIfMinimized();
    const QMessageBox::StandardButtons buttons(QFlag(style & Hub::BUTTON_MASK));
    auto* box = new QMessageBox(Severity<QMessageBox>(style), title, text,
                                buttons ? buttons : QMessageBox::Ok, this);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    if (QAbstractButton* ok = box->button(QMessageBox::Ok)) ok->setText(tr("Ok"));
    if (QAbstractButton* abort = box->button(QMessageBox::Abort)) abort->setText(tr("Abort"));
    GUIUtil::keepOnScreen(*box);
    if (IsWaitedFor(style)) return box->exec() == QMessageBox::Ok;

    if (endsNode) errorBox = box;
    box->show();
    return false;
}

void QuenaryGUI::awaitErrorBox()
{
    if (errorBox && errorBox->isVisible()) GUIUtil::awaitReader(*errorBox);
}

void QuenaryGUI::incomingTransaction(const QString& date, int unit, const CAmount& amount,
                                     const QString& type, const QString& address,
                                     const QString& label, bool bKOVATransaction,
                                     const QString& strAssetUnit, const QString& strAssetName)
{
    QString text = tr("Date: %1\n").arg(date);
    if (!bKOVATransaction) text += tr("Asset Name: %1\n").arg(strAssetName);
    text += tr("Amount: %1\n")
                .arg(QuenaryUnits::formatWithUnit(unit, amount, true,
                                                  QuenaryUnits::GroupAboveFourDigits,
                                                  !bKOVATransaction, strAssetUnit));
    text += tr("Type: %1\n").arg(type);
    if (!label.isEmpty()) text += tr("Label: %1\n").arg(label);
    if (!address.isEmpty()) text += tr("Address: %1\n").arg(address);

    // Nothing was sent or received when the wallet has paid itself.
    QString title;
    if (amount != 0) title = amount < 0 ? tr("Outgoing transaction") : tr("Incoming transaction");
    message(title, text, Hub::STYLE_INFORMATION);
}

bool QuenaryGUI::handlePaymentRequest(const SendCoinsRecipient& recipient)
{
    if (!walletView) {
        message({}, tr("The wallet is disabled, so the payment link cannot be used."),
                Hub::STYLE_ERROR);
        return false;
    }
    // First, since the page may have to ask about its form.
    auto* page = walletView->findChild<SendCoinsDialog*>();
    actions.pages[walletView->indexOf(page)]->trigger();
    return page->handlePaymentRequest(recipient);
}

void QuenaryGUI::showProgress(const QString& title, int nProgress)
{
    progress.show(title, nProgress);
}

void QuenaryGUI::detectShutdown()
{
    if (ShutdownRequested()) QApplication::quit();
}

void QuenaryGUI::handleRestart(const QStringList& args)
{
    if (!ShutdownRequested()) Q_EMIT requestedRestart(args);
}

bool QuenaryGUI::event(QEvent* event)
{
    // A menu's tip would take the place of the synchronisation's progress.
    if (event->type() == QEvent::StatusTip && indicators->showsProgress()) return true;
    return QMainWindow::event(event);
}

void QuenaryGUI::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls()) event->acceptProposedAction();
}

void QuenaryGUI::dropEvent(QDropEvent* event)
{
    for (const QUrl& url : event->mimeData()->urls()) Q_EMIT receivedURI(url.toString());
    event->acceptProposedAction();
}
