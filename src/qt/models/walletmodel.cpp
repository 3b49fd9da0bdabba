#include "qt/models/walletmodel.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/balancepoller.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/history/updatetransaction.h"
#include "qt/models/recentrequeststablemodel.h"
#include "util/log.h"
#include "wallet/balances.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <utility>

namespace
{
const std::string REQUEST_KEY_PREFIX = "rr";
}  // namespace

WalletModel::WalletModel(CWallet* wallet, OptionsModel* optionsModel, QObject* parent)
    : QObject(parent), wallet(wallet), optionsModel(optionsModel)
{
    qRegisterMetaType<WalletBalances>();
    qRegisterMetaType<SendCoinsRecipient>();

    poller = std::make_unique<BalancePoller>(
        *wallet,
        BalancePoller::Callbacks{
            .count = [this] { return countBalances(); },
            .counted =
                [this](const WalletBalances& counted) {
                    bridge.post([this, counted] { updateBalances(counted); });
                },
            .confirmationsChanged = [this] { bridge.post([this] { updateConfirmations(); }); },
        });
    {
        // Under the lock, so that no change falls between what is read here and the first notice.
        LOCK(wallet->cs_wallet);
        subscribeToCoreSignals();
        fHaveWatchOnly = wallet->HaveWatchOnly();
        reportedEncryptionStatus = getEncryptionStatus();
        addressTableModel = new AddressTableModel(wallet, this);
    }
    recentRequestsModel = new RecentRequestsTableModel(this);
    createHistory();
}

WalletModel::~WalletModel()
{
    stop();
}

void WalletModel::stop()
{
    // First the listeners, which reach the poller; then the threads, which reach the models.
    bridge.close();
    poller.reset();
    updater.reset();
}

void WalletModel::subscribeToCoreSignals()
{
    bridge.forward(wallet->NotifyStatusChanged, [this](CCryptoKeyStore*) {
        qDebug("NotifyKeyStoreStatusChanged");
        updateStatus();
    });
    bridge.forward(wallet->NotifyAddressBookChanged,
                   [this](CWallet*, const CTxDestination& destination, const std::string& label,
                          bool isMine, const std::string& purpose, ChangeType status) {
                       const std::string address = CQuenaryAddress(destination).ToString();
                       qDebug("NotifyAddressBookChanged: %s %s isMine=%d purpose=%s status=%d",
                              address.c_str(), label.c_str(), isMine, purpose.c_str(), status);
                       addressTableModel->updateEntry(QString::fromStdString(address),
                                                      QString::fromStdString(label), isMine,
                                                      QString::fromStdString(purpose), status);
                   });
    bridge.forward(wallet->ShowProgress, [this](const std::string& title, int progress) {
        Q_EMIT showProgress(QString::fromStdString(title), progress);
    });
    bridge.forward(wallet->NotifyWatchonlyChanged, [this](bool haveWatchOnly) {
        fHaveWatchOnly = haveWatchOnly;
        poller->noteWalletChange();
        Q_EMIT notifyWatchonlyChanged(haveWatchOnly);
    });
    bridge.listen(wallet->NotifyTransactionChanged,
                  [this](const auto&...) { poller->noteWalletChange(); });
    bridge.listen(uiInterface.NotifyBlockTip, [this](const auto&...) { poller->noteNewTip(); });
}

void WalletModel::createHistory()
{
    for (const ModelKind kind :
         {ModelKind::History, ModelKind::Locked, ModelKind::Candy, ModelKind::AssetDistribution,
          ModelKind::ApplicationRegistration}) {
        historyModels.push_back(
            new TransactionTableModel(kind, wallet, optionsModel, addressTableModel, this));
    }
    updater = std::make_unique<CUpdateTransaction>(wallet);

    const int limit = TransactionTableModel::displayLimit();
    connect(updater.get(), &CUpdateTransaction::historyLoaded, this,
            [this, limit](const QList<TransactionRecord>& records) {
                LogPrintMessage("WalletView: loadWalletFinish_slot start refresh page\n");
                for (TransactionTableModel* model : historyModels)
                    model->setRecords(records, limit);
                LogPrintMessage("WalletView: loadWalletFinish_slot end refresh page\n");
                Q_EMIT loadWalletFinish();
            });
    for (TransactionTableModel* model : historyModels) {
        connect(updater.get(), &CUpdateTransaction::updateAllTransaction, model,
                &TransactionTableModel::updateTransactions);
    }
}

TransactionTableModel* WalletModel::getHistoryModel(ModelKind kind) const
{
    return historyModels.at(static_cast<size_t>(kind));
}

TransactionTableModel* WalletModel::getTransactionTableModel() const
{
    return getHistoryModel(ModelKind::History);
}

void WalletModel::ShowHistoryPage()
{
    updater->startMonitor();
}

void WalletModel::startUpdate()
{
    poller->start();
}

void WalletModel::updateConfirmations()
{
    for (TransactionTableModel* model : historyModels) model->updateConfirmations();
}

// --- Balances ---

CAmount WalletModel::getBalance(const CCoinControl* coinControl, const Currency& currency) const
{
    if (!coinControl) return GetBalance(*wallet, currency);

    LOCK2(cs_main, wallet->cs_wallet);
    std::vector<COutput> coins;
    wallet->AvailableCoins(coins, {.control = coinControl});
    CAmount total = 0;
    for (const COutput& coin : coins) {
        if (coin.fSpendable) total += coin.tx->vout[coin.i].nValue;
    }
    return total;
}

WalletBalances WalletModel::countBalances(const Currency& currency) const
{
    return CountBalances(*wallet, currency);
}

void WalletModel::updateBalances(const WalletBalances& counted)
{
    if (std::exchange(balances, counted) != counted) Q_EMIT balanceChanged(counted);
}

// --- Keys ---

WalletModel::EncryptionStatus WalletModel::getEncryptionStatus() const
{
    if (!wallet->IsCrypted()) return Unencrypted;
    if (wallet->IsLocked(true)) return Locked;
    return wallet->IsLocked() ? UnlockedForMixingOnly : Unlocked;
}

void WalletModel::updateStatus()
{
    const EncryptionStatus status = getEncryptionStatus();
    if (std::exchange(reportedEncryptionStatus, status) != status) {
        Q_EMIT encryptionStatusChanged(status);
    }
}

bool WalletModel::validateAddress(const QString& address) const
{
    return CQuenaryAddress(address.toStdString()).IsValid();
}

bool WalletModel::setWalletEncrypted(bool encrypt, const SecureString& passphrase)
{
    return encrypt && wallet->EncryptWallet(passphrase);
}

bool WalletModel::setWalletLocked(bool lock, const SecureString& passphrase, bool mixingOnly)
{
    return lock ? wallet->Lock(mixingOnly) : wallet->Unlock(passphrase, mixingOnly);
}

bool WalletModel::changePassphrase(const SecureString& oldPassphrase,
                                   const SecureString& newPassphrase)
{
    return wallet->ChangeWalletPassphrase(oldPassphrase, newPassphrase);
}

WalletModel::UnlockContext WalletModel::requestUnlock(bool mixingOnly)
{
    const EncryptionStatus before = getEncryptionStatus();
    const bool widened = before == UnlockedForMixingOnly && !mixingOnly;
    if (before == Locked || widened) Q_EMIT requireUnlock(mixingOnly);

    const EncryptionStatus after = getEncryptionStatus();
    bool valid = after != Locked;
    if (mixingOnly) valid = after == UnlockedForMixingOnly;
    if (widened) valid = after == Unlocked;
    // Mixing goes on after the request.
    const bool relock = valid && !mixingOnly && (before == Locked || widened);
    return UnlockContext(relock ? wallet : nullptr, valid, widened);
}

WalletModel::UnlockContext::UnlockContext(CWallet* walletToRelock, bool valid,
                                          bool mixingOnlyBefore)
    : walletToRelock(walletToRelock), valid(valid), mixingOnlyBefore(mixingOnlyBefore)
{
}

WalletModel::UnlockContext::UnlockContext(UnlockContext&& other) noexcept
    : UnlockContext(std::exchange(other.walletToRelock, nullptr), other.valid,
                    other.mixingOnlyBefore)
{
}

WalletModel::UnlockContext::~UnlockContext()
{
    if (walletToRelock) walletToRelock->Lock(mixingOnlyBefore);
}

bool WalletModel::backupWallet(const QString& fileName, std::string& refusal)
{
    return BackupWallet(*wallet, fileName.toStdString(), &refusal);
}

bool WalletModel::getPubKey(const CKeyID& address, CPubKey& pubKey) const
{
    return wallet->GetPubKey(address, pubKey);
}

bool WalletModel::havePrivKey(const CKeyID& address) const
{
    return wallet->HaveKey(address);
}

bool WalletModel::hdEnabled() const
{
    return wallet->IsHDEnabled();
}

// --- Stored requests and abandoning ---

void WalletModel::loadReceiveRequests(std::vector<std::string>& requests) const
{
    LOCK(wallet->cs_wallet);
    for (const auto& [destination, entry] : wallet->addressBook) {
        for (const auto& [key, value] : entry.destdata) {
            if (key.starts_with(REQUEST_KEY_PREFIX) && key != REQUEST_KEY_PREFIX) {
                requests.push_back(value);
            }
        }
    }
}

bool WalletModel::saveReceiveRequest(const std::string& address, int64_t id,
                                     const std::string& request)
{
    const CTxDestination destination = CQuenaryAddress(address).Get();
    const std::string key = REQUEST_KEY_PREFIX + std::to_string(id);
    LOCK(wallet->cs_wallet);
    return request.empty() ? wallet->addressBook.EraseDestData(destination, key)
                           : wallet->addressBook.AddDestData(destination, key, request);
}

bool WalletModel::transactionCanBeAbandoned(const uint256& hash) const
{
    LOCK2(cs_main, wallet->cs_wallet);
    const CWalletTx* const wtx = wallet->GetWalletTx(hash);
    return wtx && !wtx->IsAbandoned() && wtx->GetDepthInMainChain() < 1 && !wtx->InMempool();
}

bool WalletModel::abandonTransaction(const uint256& hash)
{
    LOCK2(cs_main, wallet->cs_wallet);
    return wallet->AbandonTransaction(hash);
}
