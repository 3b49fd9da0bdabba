#pragma once

#include <QObject>
#include <QString>

class CWallet;
struct CandyClaim;

// Claims candy away from the window thread: a wallet may have very many addresses to look up.
//
// Lives on the candy page's thread. The page keeps the wallet unlocked until the result is there.
class GetCandyWorker : public QObject
{
    Q_OBJECT

public:
    struct Result {
        QString error;          // empty when every share was sent
        bool finished = false;  // nothing more can come of this candy
    };

    // Emits resultReady once, whatever happens. Transactions that were sent before a failure stay;
    // the next claim sends the rest.
    void doGetCandy(CWallet& wallet, const CandyClaim& claim);

Q_SIGNALS:
    void resultReady(const QString& error, bool finished);

private:
    static Result claimShares(CWallet& wallet, const CandyClaim& claim);
    static QString failure();
};
