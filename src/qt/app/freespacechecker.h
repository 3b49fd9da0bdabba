#pragma once

#include <QCoreApplication>

// Whether a path can be the data directory, which takes a short-lived file in a directory that is
// there. It may wait long for a slow volume; any thread.
class FreespaceChecker
{
    Q_DECLARE_TR_FUNCTIONS(FreespaceChecker)

public:
    struct Verdict {
        bool usable;
        QString message;  // rich text
        quint64 bytesAvailable = 0;
    };

    static Verdict check(const QString& path);
};
