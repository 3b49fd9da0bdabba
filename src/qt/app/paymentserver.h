#pragma once

#include "qt/app/handoff.h"
#include "qt/payments/merchantlink.h"
#include "qt/payments/sendcoinsrecipient.h"

#include <QObject>

#include <optional>

class CWallet;
class OptionsModel;
struct RequestRefusal;

// Takes payment URIs and requests from the command line, from later starts of the program, from the
// desktop and from the main window, and tells a merchant of the payment that was made.
//
// Owned by the application, which deletes it before the node stops. Window thread only.
class PaymentServer : public QObject
{
    Q_OBJECT

public:
    // Collects the payments among the arguments, and selects their network.
    static void ipcParseCommandLine(int argc, char* argv[]);
    // True when an instance that is running already took all of them, or shows itself if there are
    // none.
    static bool ipcSendCommandLine();

    // It watches the parent for files and links that the desktop asks it to open.
    PaymentServer(QObject* parent, bool startLocalServer);

    // Before uiReady; not owned.
    void setOptionsModel(OptionsModel* model);
    // Handles the links and files that have arrived so far, and from now on each one at once.
    void uiReady();
    // A text that is neither a payment URI nor the name of a file is ignored.
    void handleURIOrFile(const QString& text);
    // Sends the transaction to the merchant, if the recipient's request asks for that.
    void fetchPaymentACK(CWallet* wallet, const SendCoinsRecipient& recipient,
                         const QByteArray& transaction);

Q_SIGNALS:
    // By a later start without payments, also before uiReady.
    void windowRequested();
    void receivedPaymentRequest(const SendCoinsRecipient& recipient);
    // The merchant's memo, as plain text.
    void receivedPaymentACK(const QString& paymentACKMsg);
    // The text is plain; the style is that of CClientUIInterface.
    void message(const QString& title, const QString& message, unsigned int style);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    // --- paymentserver.cpp: incoming links and payment requests ---

    void handleURI(const QString& text);
    void handleRequestUrl(const QString& text);
    void handleFile(const QString& fileName);
    // The source is a URL or the name of a file.
    void handleRequest(const PaymentRequestPlus& request, const QString& source);
    void refuse(const RequestRefusal& refusal);

    // --- paymentserver_merchant.cpp: the exchange with a merchant ---

    void initNetManager();
    void fetchRequest(const QUrl& url);
    void handleAcknowledgement(const MerchantLink::Answer& answer);
    void handlePaymentACK(const QString& paymentACKMsg);
    // Prepares the link for the next transfer. Gives the reason why there can be none, or nothing.
    QString findWay(const QUrl& url);
    // Says that the payment was sent: a user who reads only of an error pays twice.
    void reportAfterPayment(const QList<RequestRefusal>& failures);

    bool queueIncoming = true;
    OptionsModel* optionsModel = nullptr;
    handoff::Server localServer;
    std::optional<MerchantLink> merchants;  // from uiReady on
};
