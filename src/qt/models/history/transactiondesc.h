#pragma once

#include "keys/destination.h"
#include "qt/models/history/transactionrecord.h"
#include "qt/util/units.h"

#include <QCoreApplication>

// The details of a transaction in words. The caller holds cs_main and the wallet's lock.
class TransactionDesc
{
    Q_DECLARE_TR_FUNCTIONS(TransactionDesc)

public:
    // Plain text.
    static QString FormatTxStatus(const CWalletTx& wtx);
    // The document about one row of a table of that kind, with every outside text escaped. Window
    // thread only. Throws when the wallet's sums do.
    static QString toHTML(const CWallet& wallet, const CWalletTx& wtx,
                          const TransactionRecord& record, int unit, ModelKind kind);

private:
    using Record = TransactionRecord;

    TransactionDesc(const CWallet& wallet, const CWalletTx& wtx, const Record& record, int unit,
                    ModelKind kind);

    // The sections, in their order.
    void statusAndDate();
    void origin();
    void recipient();
    void amounts();
    void lockOrNetAmount();
    void messageAndComment();
    void application();
    void firstIssue();
    void additionalIssue();
    void candy();
    void identity();
    void orderForm();
    void maturityNote();
    void debugInformation();

    void immatureCredit();
    void ownPayment(bool fromSpendable, bool toMe);
    void payments(bool fromSpendable, bool toMe);
    void ownUnits();
    void outputRecipient(const CTxOut& out);
    void foreignPayment();
    void ownDebits();
    void debugInputs();

    // The value is markup, and no outside text.
    void field(const QString& label, const QString& value);
    // These are for outside text, which the user can tell from the rest: of one line, and of many.
    void quote(const QString& label, const std::string& value);
    void box(const QString& label, const std::string& value);

    // All markup.
    QString coins(CAmount amount, bool plusSign = false) const;
    QString units(CAmount amount, bool plusSign = false,
                  QuenaryUnits::SeparatorStyle separators = QuenaryUnits::GroupAlways) const;
    QString labelled(const CTxDestination& dest, const std::string& address) const;

    std::string note(const std::string& key) const { return Record::noteOf(wtx, key); }
    bool isListOfPayments() const { return kind == ModelKind::History || listsLocks(); }
    // There the row is about the lock, not about what the transaction moved.
    bool listsLocks() const { return kind == ModelKind::Locked; }
    // To others, who may be several.
    bool paysUnits() const { return isAsset && record.netAmount() < 0 && !record.address.empty(); }
    CAmount netUnits() const;

    const CWallet& wallet;
    const CWalletTx& wtx;
    const Record& record;
    const int unit;
    const ModelKind kind;
    const bool isAsset;  // the row counts units of an asset
    const CAmount credit;
    const CAmount debit;
    QString html;
};
