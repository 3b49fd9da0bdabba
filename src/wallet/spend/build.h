// The steps that all builders of transactions share.
//
// A builder checks its payments, then makes attempts under cs_main and cs_wallet: each one starts
// from empty inputs and outputs and carries the fee that the one before it was short of. The first
// that carries enough is signed and is the result.
#pragma once

#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "wallet/spend/poolroom.h"
#include "wallet/types.h"
#include "wallet/wallet.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>

class CoinChoice;

class CTransactionBuilder
{
public:
    // The references are those of the caller's operation and outlive the builder.
    CTransactionBuilder(CWallet& wallet, CWalletTx& wtx, CReserveKey& reservekey, CAmount& nFeeRet,
                        int& nChangePosRet, std::string& strFailReason, const CoinWishes& wishes,
                        bool fSign = true);

    // Notes the reason for the user and gives false.
    bool Fail(const std::string& reason);

    // Before the locks are taken: false while the chain is being synchronised.
    bool CheckSynchronized();
    // Adds a payment to the sum of its kind. False when it is negative or the sum is too large.
    bool AddAmount(CAmount& nTotal, CAmount nAmount);

    bool CheckLockMonths(int nLockMonths);
    CAmount GetFee() const { return nFeeRet; }

    // Makes attempts until one succeeds. The caller's function chooses the inputs and outputs of
    // each; it gives false, with the reason noted, when there is no use in going on. The caller
    // holds cs_main and cs_wallet.
    bool Run(const std::function<bool()>& attempt);

    // --- For the attempts ---

    // Of every input: the transaction's lock time counts.
    static constexpr uint32_t SEQUENCE = CTxIn::SEQUENCE_FINAL_VALUE - 1;

    // The height at which an output made now and locked for so many months opens; 0 for 0 months.
    static int64_t UnlockHeight(int nLockMonths);
    // Never true for the units of an asset.
    static bool IsDust(const CTxOut& out);
    // The output that pays a recipient. False when it is dust.
    bool AddPayment(const CRecipient& recipient, const PayloadBytes& payload);
    // Chooses the coins for the payments and the fee, and places their change. An administrator who
    // holds one of them gets it back; empty when there is none.
    bool SpendCoins(const CoinChoice& choice, CAmount nPayments, const std::string& admin,
                    CoinSet& setCoins);
    // Notes why coin selection failed, and gives false.
    bool FailSelection(CAmount nNeeded, CAmount nSelected);
    // The wallet has enough coins, or units of an asset, but some cannot be spent before the next
    // block.
    bool FailWaiting(bool fUnits = false);
    // False when the inputs are worth more than Quicklock locks.
    bool CheckQuicklockLimit(CAmount nSelected);
    // Change goes where the user wants it, back to the administrator when he holds one of the
    // coins, or to a new key, one for the whole transaction. False when the pool of keys is empty.
    bool GetChangeScript(const CoinSet& setCoins, const std::string& admin, CScript& script);
    // Adds the change to the outputs, or to the fee when it is dust.
    void PlaceChange(const CTxOut& change);
    // In their final order.
    void AddInputs(const CoinSet& setCoins);

    CMutableTransaction txNew;
    PoolRoom room{SMALL_PAYMENT};
    // The last inputs of some kinds need no signature.
    size_t nUnsignedInputs = 0;
    // The sum of value times age of the inputs, where a transaction without fee may do.
    double dPriority = 0;

private:
    static constexpr size_t SMALL_PAYMENT = 1000;

    enum class Fee { ENOUGH, TOO_LOW, FAILED };

    void Prepare();
    void SortOutputs();
    bool SignInputs(const std::function<bool(unsigned int, CScript&)>& sign);
    bool Measure();
    Fee CheckFee();
    void ReturnSurplus(CAmount nNeeded);
    bool HasRoom() const;
    // Whether only frozen coins are missing; then it notes that.
    bool NeedsFrozenCoins(CAmount nNeeded);
    bool FailPoorAddress(const CQuenaryAddress& address);
    bool GetNewScript(const CoinSet& setCoins, CScript& script);
    bool Finish();

    CWallet& wallet;
    CWalletTx& wtx;
    CReserveKey& reservekey;
    CAmount& nFeeRet;
    int& nChangePosRet;
    std::string& strFailReason;
    const CoinWishes& wishes;
    const bool fSign;
    const CAmount nStartingFee;
    unsigned int nBytes = 0;
    size_t nReservedBytes = SMALL_PAYMENT;  // what the choice of coins reckons with
    CTxOut txoutChange;
    CScript scriptNewKey;
};
