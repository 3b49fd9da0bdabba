#include "qt/app/paymentserver.h"

#include "consensus/chainparams.h"
#include "keys/address.h"
#include "paymentrequest.pb.h"
#include "qt/models/optionsmodel.h"
#include "qt/payments/requestchecks.h"
#include "qt/payments/uri.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/outsidetext.h"
#include "util/paths.h"
#include "util/ui_interface.h"

#include <QDebug>
#include <QFileInfo>
#include <QFileOpenEvent>

#include <algorithm>
#include <utility>

namespace
{
// Without the modal bit, the main window makes a desktop notification of it.
constexpr unsigned int STYLE_NOTICE = CClientUIInterface::ICON_WARNING;

// Links and files that arrive before the main window is ready. Outside the server, since those of
// the command line are read before it exists.
QStringList pending;

bool IsURI(const QString& text)
{
    return text.startsWith("kova:", Qt::CaseInsensitive);
}

QString ServerName()
{
    return handoff::localServerName(GUIUtil::boostPathToQString(GetDataDir(true)));
}

void SelectNetwork(const std::string& name)
{
    if (name == Params().NetworkName()) return;
    SelectParams(name);
    ClearDatadirCache();
}

void SelectNetworkOfURI(const QString& uri)
{
    SendCoinsRecipient recipient;
    if (!GUIUtil::parseQuenaryURI(uri, &recipient)) return;
    const CQuenaryAddress address(recipient.address.toStdString());
    // The regression-test network has the addresses of the test network.
    if (address.IsValid()) return;
    for (const char* name : {"main", "test"}) {
        if (address.IsValid(&Params(name))) return SelectNetwork(name);
    }
}

void SelectNetworkOfFile(const QString& fileName)
{
    PaymentRequestPlus request;
    if (!readPaymentRequestFromFile(fileName, request)) return;
    const std::string& name = request.getDetails().network();
    if (name == "main" || name == "test") SelectNetwork(name);
}
}  // namespace

void PaymentServer::ipcParseCommandLine(int argc, char* argv[])
{
    for (int i = 1; i < argc; ++i) {
        const QString argument = QString::fromUtf8(argv[i]);
        if (argument.startsWith('-')) continue;
        if (IsURI(argument)) {
            pending.append(argument);
            SelectNetworkOfURI(argument);
        } else if (const QFileInfo file(argument); file.exists()) {
            // The instance that takes it has another working directory.
            pending.append(file.absoluteFilePath());
            SelectNetworkOfFile(argument);
        } else {
            qWarning() << "PaymentServer::ipcSendCommandLine: Payment request file does not exist:"
                       << argument;
        }
    }
}

bool PaymentServer::ipcSendCommandLine()
{
    const QStringList texts = pending.isEmpty() ? QStringList("") : pending;
    return std::ranges::all_of(
        texts, [](const QString& text) { return handoff::send(ServerName(), text); });
}

PaymentServer::PaymentServer(QObject* parent, bool startLocalServer) : QObject(parent)
{
    GOOGLE_PROTOBUF_VERIFY_VERSION;
    if (parent) parent->installEventFilter(this);
    connect(this, &PaymentServer::receivedPaymentACK, this, &PaymentServer::handlePaymentACK);
    connect(&localServer, &handoff::Server::received, this, &PaymentServer::handleURIOrFile);

    // Of a running instance the user hears soon enough: it holds the data directory.
    if (startLocalServer && localServer.listen(ServerName()) == handoff::Server::Start::Failed) {
        GUIUtil::showMessage(nullptr, QMessageBox::Critical, tr("Payment request error"),
                             tr("Cannot start kova: click-to-pay handler"));
    }
}

void PaymentServer::setOptionsModel(OptionsModel* model)
{
    optionsModel = model;
}

void PaymentServer::uiReady()
{
    initNetManager();
    queueIncoming = false;
    for (const QString& text : std::exchange(pending, {})) handleURIOrFile(text);
}

bool PaymentServer::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() != QEvent::FileOpen) return QObject::eventFilter(object, event);
    const auto* const opening = static_cast<QFileOpenEvent*>(event);
    if (!opening->file().isEmpty()) {
        handleURIOrFile(opening->file());
    } else if (!opening->url().isEmpty()) {
        handleURIOrFile(opening->url().toString());
    }
    return true;
}

void PaymentServer::handleURIOrFile(const QString& text)
{
    if (text.isEmpty()) {
        Q_EMIT windowRequested();
    } else if (queueIncoming) {
        pending.append(text);
    } else if (IsURI(text)) {
        handleURI(text);
    } else if (QFileInfo::exists(text)) {
        handleFile(text);
    }
}

void PaymentServer::handleURI(const QString& text)
{
    if (const std::optional<QString> url = GUIUtil::requestUrlOfURI(text)) {
        return handleRequestUrl(*url);
    }
    SendCoinsRecipient recipient;
    if (!GUIUtil::parseQuenaryURI(text, &recipient)) {
        Q_EMIT message(tr("URI handling"),
                       tr("URI cannot be parsed! This can be caused by an invalid Kova address or "
                          "malformed URI parameters."),
                       STYLE_NOTICE);
    } else if (!CQuenaryAddress(recipient.address.toStdString()).IsValid()) {
        Q_EMIT message(tr("URI handling"),
                       tr("Invalid payment address %1").arg(OutsideText::line(recipient.address)),
                       CClientUIInterface::STYLE_ERROR);
    } else {
        Q_EMIT receivedPaymentRequest(recipient);
    }
}

void PaymentServer::handleRequestUrl(const QString& text)
{
    // Not strictly: the name of a chosen file may have spaces.
    if (const QUrl file(text); file.isValid() && file.isLocalFile() && file.host().isEmpty()) {
        return handleFile(file.toLocalFile());
    }
    if (const QUrl url(text, QUrl::StrictMode); MerchantLink::canReach(url)) {
        qDebug().nospace() << "PaymentServer::handleURIOrFile: fetchRequest("
                           << url.toDisplayString() << ")";
        return fetchRequest(url);
    }
    qWarning() << "PaymentServer::handleURIOrFile: Invalid URL:" << text;
    Q_EMIT message(tr("URI handling"),
                   tr("Payment request fetch URL is invalid: %1").arg(OutsideText::line(text)),
                   STYLE_NOTICE);
}

void PaymentServer::handleFile(const QString& fileName)
{
    if (PaymentRequestPlus request; readPaymentRequestFromFile(fileName, request)) {
        return handleRequest(request, fileName);
    }
    Q_EMIT message(tr("Payment request file handling"),
                   tr("Payment request file cannot be read! This can be caused by an invalid "
                      "payment request file."),
                   STYLE_NOTICE);
}

void PaymentServer::handleRequest(const PaymentRequestPlus& request, const QString& source)
{
    if (!optionsModel) return;
    SendCoinsRecipient recipient;
    if (const auto refusal =
            processPaymentRequest(request, recipient, optionsModel->getDisplayUnit())) {
        refuse(*refusal);
    } else {
        recipient.requestSource = source;
        Q_EMIT receivedPaymentRequest(recipient);
    }
}
