#pragma once

#include "qt/payments/sendcoinsrecipient.h"
#include "wallet/coinwishes.h"

#include <QList>

#include <memory>

class CReserveKey;
class CWallet;
class CWalletTx;

// One attempt to send: made from the recipients, prepared by the wallet model, shown to the user,
// then sent or dropped. Dropping it gives the change key back to the pool.
class WalletModelTransaction
{
public:
    // The coin control that the wishes name outlives it.
    explicit WalletModelTransaction(const QList<SendCoinsRecipient>& recipients,
                                    const CoinWishes& wishes = {});
    ~WalletModelTransaction();

    // Once prepared, with the amounts that they will really get.
    const QList<SendCoinsRecipient>& getRecipients() const { return recipients; }
    const CoinWishes& getWishes() const { return wishes; }
    CWalletTx* getTransaction() const { return walletTransaction.get(); }
    // In bytes, as it travels.
    unsigned int getTransactionSize() const;
    CAmount getTransactionFee() const { return fee; }
    void setTransactionFee(CAmount newFee) { fee = newFee; }
    // Without the fee. For an asset the sum of the amount texts, read with its decimals.
    CAmount getTotalTransactionAmount(bool asset = false, int decimals = 0) const;

    void newPossibleKeyChange(CWallet* wallet);
    // Null before newPossibleKeyChange.
    CReserveKey* getPossibleKeyChange() const { return keyChange.get(); }

    // After the fee was taken from the amounts: reads back what each recipient's outputs hold.
    void reassignAmounts(int changePosition);

private:
    QList<SendCoinsRecipient> recipients;
    const CoinWishes wishes;
    std::unique_ptr<CWalletTx> walletTransaction;
    std::unique_ptr<CReserveKey> keyChange;
    CAmount fee = 0;
};
