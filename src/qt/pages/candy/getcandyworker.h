#pragma once

#include <QCoreApplication>
#include <QString>

class CWallet;
struct CandyClaim;

// The part of a claim that runs away from the window thread: a wallet may have very many addresses
// to look up.
class GetCandyWorker
{
    Q_DECLARE_TR_FUNCTIONS(GetCandyWorker)

public:
    struct Result {
        QString error;          // empty when every share was sent
        bool finished = false;  // nothing more can come of this candy
    };

    // Throws nothing. The wallet must stay unlocked meanwhile. Transactions that were sent before a
    // failure stay; the next claim sends the rest.
    static Result doGetCandy(CWallet& wallet, const CandyClaim& claim);

private:
    static Result claimShares(CWallet& wallet, const CandyClaim& claim);
    static QString failure();
};
