// Stands in for the windows that are not built yet: they are empty and do nothing. Each block goes
// with its include when the real folder comes.

#include <QVBoxLayout>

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

// --- pages/assets/ ---
#include "qt/pages/assets/assetspage.h"

AssetsPage::AssetsPage() { setContentsMargins(24, 0, 24, 14); }
void AssetsPage::setClientModel(ClientModel*) {}
void AssetsPage::setWalletModel(WalletModel*) {}
void AssetsPage::setDistributeRecordLayout(QVBoxLayout* layout) { setLayout(layout); }
void AssetsPage::updateAssetsInfo(const QStringList&) {}

// --- pages/candy/ ---
#include "qt/pages/candy/candypage.h"

CandyPage::CandyPage() { setContentsMargins(24, 0, 24, 14); }
void CandyPage::setClientModel(ClientModel*) {}
void CandyPage::setModel(WalletModel*) {}
void CandyPage::setGetHistoryTabLayout(QVBoxLayout* layout) { setLayout(layout); }
void CandyPage::updateAssetsInfo(const QStringList&) {}

// --- pages/applications/ ---
#include "qt/pages/applications/applicationspage.h"

ApplicationsPage::ApplicationsPage() { setContentsMargins(24, 0, 24, 14); }
void ApplicationsPage::setWalletModel(WalletModel*) {}
void ApplicationsPage::setRegistRecordLayout(QVBoxLayout* layout) { setLayout(layout); }
