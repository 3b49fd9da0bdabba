// The wallet as the windows see it.
//
// One class, one source file for each of its jobs; the groups of members below name them.
#pragma once

#include "primitives/amount.h"
#include "qt/models/walletbalances.h"
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/util/nodebridge.h"
#include "util/allocators.h"

#include <QObject>

#include <map>
#include <memory>
#include <string>
#include <vector>

class AddressTableModel;
class BalancePoller;
class CCoinControl;
class CKeyID;
class COutPoint;
class COutput;
class CPubKey;
class CQuenaryAddress;
class CUpdateTransaction;
class CWallet;
class OptionsModel;
class RecentRequestsTableModel;
class TransactionTableModel;
class uint256;
class WalletModelTransaction;
enum class ModelKind;

// Made once the node has started; deleted after the views and before the node stops. It owns the
// wallet's table models and joins the threads that feed them.
//
// Window thread only, except where a comment says otherwise; all signals are emitted there, and
// none under a lock. Whatever "waits" takes cs_main or the wallet's lock: a click may call it, a
// timer, a key or a repaint may not.
class WalletModel : public QObject
{
    Q_OBJECT

public:
    enum EncryptionStatus { Unencrypted, Locked, UnlockedForMixingOnly, Unlocked };

    enum SendStatus {
        Ok,
        AssetCreationReported,  // message has given the reason
        AmountNotPositive,
        AddressInvalid,
        AmountAboveBalance,
        TotalWithFeeExceedsBalance,
        AddressRepeated,
        CreationFailed,
        CommitRejected,
        FeeTooHigh,
        RequestExpired,
        WalletUnavailable,
        AssetAddressInvalid,
        AssetIdLookupFailed,
        AssetIdInvalid,
        AssetIdNonexistent,
        AssetAmountOutOfRange,
        AssetAmountInvalid,
        LockedMonthInvalid,
        RemarksInvalid,
        WalletLocked,
        PeerToPeerDisabled,
        InsufficientCoinFunds,
        InsufficientAssetFunds,
        AssetCreationFailed,  // the model never gives it
        AssetCommitRejected,
        AmountSealed,
        NotSynchronized,
        NotStored,
        UnlockRefused,  // by the user, who needs no box
    };
    struct SendCoinsReturn {
        SendCoinsReturn(SendStatus status = Ok) : status(status) {}
        SendStatus status;
    };

    // While a valid one lives, the wallet is unlocked for its purpose; then it returns to what it
    // was. For a longer life than a scope: std::make_unique<UnlockContext>(model->requestUnlock()).
    class UnlockContext
    {
    public:
        UnlockContext(UnlockContext&& other) noexcept;
        ~UnlockContext();

        bool isValid() const { return valid; }

    private:
        friend class WalletModel;
        UnlockContext(CWallet* walletToRelock, bool valid, bool mixingOnlyBefore);

        CWallet* walletToRelock;  // null when there is nothing to undo
        bool valid;
        bool mixingOnlyBefore;
    };

    // --- walletmodel.cpp: what it owns ---

    // Neither is owned.
    WalletModel(CWallet* wallet, OptionsModel* optionsModel, QObject* parent = nullptr);
    ~WalletModel() override;
    // Nothing of it uses the wallet after this, and nothing but its deletion may follow.
    void stop();

    CWallet* getWallet() const { return wallet; }
    OptionsModel* getOptionsModel() const { return optionsModel; }
    AddressTableModel* getAddressTableModel() const { return addressTableModel; }
    RecentRequestsTableModel* getRecentRequestsTableModel() const { return recentRequestsModel; }
    TransactionTableModel* getHistoryModel(ModelKind kind) const;
    TransactionTableModel* getTransactionTableModel() const;
    CUpdateTransaction* getUpdateTransaction() const { return updater.get(); }

    // Starts to load the five history models anew and returns; loadWalletFinish follows. From then
    // on they follow the wallet.
    void ShowHistoryPage();
    // From now on balances and confirmations follow wallet and chain. A second call changes
    // nothing.
    void startUpdate();

    // --- walletmodel.cpp: balances ---

    // What balanceChanged last reported; all 0 before that. Does not wait.
    const WalletBalances& getBalances() const { return balances; }
    bool haveWatchOnly() const { return fHaveWatchOnly; }

    // These count now: they wait, and any thread may call. With a coin control,
    // getBalance gives the coins that it allows.
    CAmount getBalance(const CCoinControl* coinControl = nullptr,
                       const Currency& currency = {}) const;
    WalletBalances countBalances(const Currency& currency = {}) const;

    // --- walletmodel.cpp: keys. All but the first two wait. ---

    EncryptionStatus getEncryptionStatus() const;
    bool validateAddress(const QString& address) const;
    // A wallet cannot be decrypted: false for that.
    bool setWalletEncrypted(bool encrypt, const SecureString& passphrase);
    // With mixingOnly, locking leaves the keys to mixing and unlocking gives them to mixing alone.
    bool setWalletLocked(bool lock, const SecureString& passphrase = {}, bool mixingOnly = false);
    // Leaves the wallet as locked as it was.
    bool changePassphrase(const SecureString& oldPassphrase, const SecureString& newPassphrase);
    // Emits requireUnlock when that is needed. For mixing only, the context is valid only when the
    // wallet is then unlocked for nothing else.
    [[nodiscard]] UnlockContext requestUnlock(bool mixingOnly = false);
    bool backupWallet(const QString& fileName, std::string& refusal);
    bool getPubKey(const CKeyID& address, CPubKey& pubKey) const;
    bool havePrivKey(const CKeyID& address) const;
    bool hdEnabled() const;

    // --- walletmodel.cpp: stored requests and abandoning. All wait. ---

    void loadReceiveRequests(std::vector<std::string>& requests) const;
    // An empty request erases the stored one.
    bool saveReceiveRequest(const std::string& address, int64_t id, const std::string& request);
    bool transactionCanBeAbandoned(const uint256& hash) const;
    bool abandonTransaction(const uint256& hash);

    // --- walletmodel_coins.cpp: for coin control. All wait. ---

    // A COutput points into the wallet: read it under the wallet's lock, and do not keep it.
    void getOutputs(const std::vector<COutPoint>& outpoints, std::vector<COutput>& outputs) const;
    // Spendable coins, locked and frozen ones too, by address; change under the address that it
    // came from.
    void listCoins(std::map<QString, std::vector<COutput>>& coins) const;
    bool isSpent(const COutPoint& outpoint) const;
    bool isFrozenCoin(const uint256& hash, unsigned int n) const;
    void freezeCoin(const COutPoint& outpoint);
    void unfreezeCoin(const COutPoint& outpoint);
    void listFrozenCoins(std::vector<COutPoint>& outpoints) const;

    // --- walletmodel_send.cpp. All wait; none throws. ---

    // Checks the recipients and builds the signed transaction, for which it may ask for the
    // passphrase; then the wallet is as locked as it was. An asset is named exactly, and leaves the
    // choice of coins to the wallet.
    SendCoinsReturn prepareTransaction(WalletModelTransaction& transaction, bool asset = false,
                                       const std::string& assetName = {});
    // Send what was prepared, and enter the recipients' labels in the address book.
    SendCoinsReturn sendCoins(WalletModelTransaction& transaction);
    SendCoinsReturn sendAssets(WalletModelTransaction& transaction);

Q_SIGNALS:
    // Within a second of a change.
    void balanceChanged(const WalletBalances& balances);
    void encryptionStatusChanged(int status);
    // The receiver asks for the passphrase before it returns.
    void requireUnlock(bool mixingOnly);
    // The text is plain; the style is that of CClientUIInterface.
    void message(const QString& title, const QString& message, unsigned int style);
    // Once for each recipient.
    void coinsSent(CWallet* wallet, const SendCoinsRecipient& recipient,
                   const QByteArray& transaction);
    void showProgress(const QString& title, int nProgress);
    void notifyWatchonlyChanged(bool haveWatchOnly);
    void loadWalletFinish();

private:
    void subscribeToCoreSignals();
    void createHistory();
    void updateConfirmations();
    void updateStatus();
    void updateBalances(const WalletBalances& counted);
    SendStatus commit(WalletModelTransaction& transaction, bool asset);

    CWallet* const wallet;
    OptionsModel* const optionsModel;
    AddressTableModel* addressTableModel = nullptr;
    RecentRequestsTableModel* recentRequestsModel = nullptr;
    std::vector<TransactionTableModel*> historyModels;  // by kind

    bool fHaveWatchOnly = false;
    EncryptionStatus reportedEncryptionStatus = Unencrypted;
    WalletBalances balances;

    std::unique_ptr<CUpdateTransaction> updater;
    std::unique_ptr<BalancePoller> poller;
    NodeBridge bridge;
};
