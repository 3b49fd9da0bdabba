// Stands in for the windows that are not built yet: they are empty and do nothing. Each block goes
// with its include when the real folder comes.

// --- pages/receive/ ---
#include "qt/pages/receive/receivecoinsdialog.h"

ReceiveCoinsDialog::ReceiveCoinsDialog(const PlatformStyle*, QWidget* parent) : QDialog(parent) {}
void ReceiveCoinsDialog::setClientModel(ClientModel*) {}
void ReceiveCoinsDialog::setModel(WalletModel*) {}

// --- dialogs/ ---
#include "qt/dialogs/openuridialog.h"

OpenURIDialog::OpenURIDialog(QWidget* parent) : QDialog(parent) {}
QString OpenURIDialog::getURI() const { return {}; }

// --- app/ ---
#include "qt/app/paymentserver.h"

void PaymentServer::ipcParseCommandLine(int, char*[]) {}
bool PaymentServer::ipcSendCommandLine() { return false; }
PaymentServer::PaymentServer(QObject* parent, bool) : QObject(parent) {}
void PaymentServer::setOptionsModel(OptionsModel*) {}
void PaymentServer::uiReady() {}
void PaymentServer::handleURIOrFile(const QString&) {}
void PaymentServer::fetchPaymentACK(CWallet*, const SendCoinsRecipient&, const QByteArray&) {}
