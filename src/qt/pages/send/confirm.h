// The words in which a payment is put to the user, and in which its outcome is told.
#pragma once

#include "qt/models/walletmodel.h"
#include "qt/pages/send/paidasset.h"
#include "wallet/coinwishes.h"

#include <QCoreApplication>
#include <QList>
#include <QMap>

#include <optional>

// A transaction that is built, but not yet sent.
struct PreparedPayment {
    // With the amounts that they will get.
    QList<SendCoinsRecipient> recipients;
    CAmount total = 0;  // without the fee
    CAmount fee = 0;
    unsigned int bytes = 0;
    std::optional<PaidAsset> asset;
    // Addresses that get the name of another address by a link, and that other address.
    QMap<QString, QString> namesakes;
    CoinWishes wishes = {};
};

class SendTexts
{
    Q_DECLARE_TR_FUNCTIONS(SendTexts)

public:
    struct Refusal {
        QString text;        // plain
        unsigned int style;  // of CClientUIInterface
    };

    // Markup, in which every outside text is escaped.
    struct Question {
        QString recipients;
        QString totals;  // in sight, however long the recipients are
    };
    static Question confirmation(const PreparedPayment& payment, int displayUnit);
    // Nothing for success, and for what the wallet model has told the user itself.
    static std::optional<Refusal> refusal(WalletModel::SendStatus status, CAmount fee,
                                          int displayUnit);
};
