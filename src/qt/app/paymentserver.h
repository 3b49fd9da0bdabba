#pragma once

#include "qt/payments/sendcoinsrecipient.h"

#include <QObject>

class CWallet;
class OptionsModel;

// Takes payment URIs and requests from the command line, from later starts of the program and from
// the main window.
//
// Owned by the application, which deletes it before the node stops. Window thread only.
class PaymentServer : public QObject
{
    Q_OBJECT

public:
    // Collects the payments among the arguments, and selects their network.
    static void ipcParseCommandLine(int argc, char* argv[]);
    // True when an instance that is running already took all of them.
    static bool ipcSendCommandLine();

    PaymentServer(QObject* parent, bool startLocalServer);

    void setOptionsModel(OptionsModel* model);
    // What has arrived so far is handled now.
    void uiReady();
    void handleURIOrFile(const QString& text);
    void fetchPaymentACK(CWallet* wallet, const SendCoinsRecipient& recipient,
                         const QByteArray& transaction);

Q_SIGNALS:
    void receivedPaymentRequest(const SendCoinsRecipient& recipient);
    // The text is plain; the style is that of CClientUIInterface.
    void message(const QString& title, const QString& message, unsigned int style);
};
