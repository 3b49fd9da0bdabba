#pragma once

#include "qt/util/backgroundjob.h"

#include <QCoreApplication>
#include <QString>

#include <cstdint>
#include <limits>
#include <string>

class CWallet;
class QWidget;

// Backs the wallet up when mixing has used most of the keys that the last backup holds, and tells
// the user. The copy is made on a thread of its own. Window thread only.
class MixingBackup
{
    Q_DECLARE_TR_FUNCTIONS(MixingBackup)

public:
    // The parent of its boxes.
    explicit MixingBackup(QWidget* parent) : parent(parent) {}

    // For each status step while mixing is on. The warning is also the tool tip of `status`.
    void makeIfDue(CWallet& wallet, QWidget* status);

    // Markup: why mixing is off after a backup has failed for good.
    static QString failureToolTip();

private:
    struct Result {
        std::string warning;
        std::string error;
        int64_t keysLeft = 0;
    };

    static Result make(CWallet& wallet);
    void announce(QWidget* status);
    void report(const Result& result);
    void warn(const QString& markup);

    QWidget* const parent;
    bool busy = false;
    // A small key pool is low even when it is full: only the use of a key makes a new backup due.
    int64_t keysBackedUp = std::numeric_limits<int64_t>::max();
    BackgroundJob job;
};
