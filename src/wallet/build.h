// The steps that all builders of transactions share.
//
// A builder checks its payments, then makes attempts under cs_main and cs_wallet: each one starts
// from empty inputs and outputs, carries the fee that the one before it was short of, and the first
// that carries enough is the result.
#pragma once

#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "wallet/types.h"
#include "wallet/wallet.h"

#include <string>
#include <vector>

class CTransactionBuilder
{
public:
    enum class Fee { ENOUGH, TOO_LOW, FAILED };

    // The references are those of the caller's operation and outlive the builder.
    CTransactionBuilder(CWallet& wallet, CWalletTx& wtx, CReserveKey& reservekey, CAmount& nFeeRet,
                        int& nChangePosRet, std::string& strFailReason,
                        const CCoinControl* coinControl, bool fSign, AvailableCoinsType nCoinType,
                        bool fUseQuicklock);

    // Notes the reason for the user, translated, and gives false.
    bool Fail(const char* reason);

    // Before the locks are taken: false while the chain is being synchronised.
    bool CheckSynchronized();
    void Prepare();

    void StartAttempt();
    // The height at which an output made now and locked for so many months opens; 0 for 0 months.
    static int64_t UnlockHeight(int nLockMonths);
    static bool IsDust(const CTxOut& txout);
    // False when the pool of keys is empty.
    bool GetChangeScript(CScript& script);
    // Adds the change to the fee when it is dust, else puts it among the outputs.
    void PlaceChange(const CTxOut& change, CAmount nChange);
    void AddInputs(const CoinSet& setCoins);
    void SortInputs();
    void SortOutputs();
    // The last inputs of some kinds stay unsigned.
    bool SignAndMeasure(size_t nUnsignedInputs = 0);
    // Compares the fee carried with the fee needed and raises it for the next attempt.
    Fee CheckFee();

    CMutableTransaction txNew;
    unsigned int nBytes = 0;

private:
    CWallet& wallet;
    CWalletTx& wtx;
    CReserveKey& reservekey;
    CAmount& nFeeRet;
    int& nChangePosRet;
    std::string& strFailReason;
    const CCoinControl* coinControl;
    bool fSign;
    AvailableCoinsType nCoinType;
    bool fUseQuicklock;
    CAmount nStartingFee = 0;
    CTxOut txoutChange;
};
