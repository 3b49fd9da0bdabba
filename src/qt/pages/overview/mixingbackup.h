#pragma once

#include "qt/util/backgroundjob.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QString>

#include <cstdint>
#include <limits>

class CWallet;

// Backs the wallet up when mixing has used most of the keys that the last backup holds.
//
// The copy is made on a thread of its own and nothing waits for the user, who hears of a failure,
// and of a success if the options say so. Window thread only.
class MixingBackup
{
    Q_DECLARE_TR_FUNCTIONS(MixingBackup)

public:
    // For each status step while mixing is on.
    void makeIfDue(CWallet& wallet);

    // For the status: when the last one was made. Empty before the first.
    QString describeLast() const;
    // Why mixing is off after a backup has failed for good.
    static QString failureText();

private:
    // Gives the keys that are left after it.
    static int64_t make(CWallet& wallet);
    static void tell(const QString& text, unsigned int style);
    static QString mixingIsOff();

    bool busy = false;
    // A small key pool is low even when it is full: only the use of a key makes a new backup due.
    int64_t keysBackedUp = std::numeric_limits<int64_t>::max();
    QDateTime lastMade;
    BackgroundJob job;
};
