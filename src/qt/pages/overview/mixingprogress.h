// How far mixing has got, and the words for it. No widgets; any thread.
#pragma once

#include "primitives/amount.h"

#include <QCoreApplication>
#include <QString>

class CWallet;

struct MixingProgress {
    Q_DECLARE_TR_FUNCTIONS(MixingProgress)

public:
    // Both are markup.
    struct Label {
        QString text;
        QString toolTip;
    };
    // Each from 0 to 100.
    struct Percentages {
        float overall, denominated, mixed, anonymized;
    };

    // The user's settings.
    CAmount wanted = 0;
    int rounds = 0;

    // The wallet's coins. The last three matter only for the percentages.
    CAmount spendable = 0;
    CAmount anonymized = 0;
    CAmount anonymizable = 0;
    CAmount denominated = 0;  // confirmed or not
    CAmount normalized = 0;   // each coin by its share of the rounds
    float averageRounds = 0;

    // Fills in the last four, or without the percentages only one. Waits for cs_main and the
    // wallet.
    void count(const CWallet& wallet, bool forPercentages);

    // What can be mixed of the wanted amount.
    CAmount maximum() const;
    // "1 000 KOVA / 2 Rounds"
    QString withRounds(int unit, CAmount amount) const;
    // The same of what is wanted, or in red of the less that the wallet has.
    Label amountAndRounds(int unit) const;

    // These two need a maximum above 0.
    Percentages percentages() const;
    QString details() const;

    static QString noInputs() { return tr("No inputs detected"); }
};

// Markup in the colour of warnings.
QString InRed(const QString& markup);
