// The texts, icons and colours of a record.
#pragma once

#include "qt/models/history/transactionrecord.h"

#include <QColor>
#include <QCoreApplication>
#include <QHash>
#include <QIcon>
#include <QVariant>

class AddressTableModel;
class OptionsModel;

inline const QColor COLOR_ABANDONED(200, 100, 100);
inline const QColor COLOR_UNCONFIRMED(128, 128, 128);
inline const QColor COLOR_BARE_ADDRESS(140, 140, 140);
inline const QColor COLOR_NEGATIVE(255, 0, 0);
inline const QColor COLOR_UNLOCKED(0, 128, 0);

// All texts are plain, and what strangers wrote is made fit to stand in them. Takes no lock; window
// thread only.
class RecordFormat
{
    Q_DECLARE_TR_FUNCTIONS(TransactionTableModel)

public:
    using Record = TransactionRecord;

    enum AmountStyle { Shown, Copied };

    RecordFormat(const OptionsModel& options, const AddressTableModel& addresses)
        : options(options), addresses(addresses)
    {
    }

    int displayUnit() const;

    QString formatTxStatus(const Record& record) const;
    QString formatTxDate(const Record& record) const;
    QString formatTxType(const Record& record) const;
    // The same of every state of the record.
    static QString typeName(const Record& record);
    // For tables that have no columns for a lock, which may last for years.
    QString formatTxTypeAndLock(const Record& record) const;
    // As the chain has it, for filters and commands; "KOVA" for coins.
    QString formatAssetsName(const Record& record) const;
    // For the user: an asset is told from the coin and from every other asset.
    QString formatCurrency(const Record& record) const;
    QString formatTooltip(const Record& record) const;
    // One line that ends with the given amount and the asset that it counts.
    QString formatSummary(const Record& record, const QString& amount) const;

    QString label(const Record& record) const;
    QString formatAssetsAddress(const Record& record) const;
    // The label, or the address where there is none.
    QString formatTxToAddress(const Record& record) const;
    // Both, and whether it is only watched.
    QString formatFullAddress(const Record& record) const;

    // In coins or in units of the record's asset. Shown ones have their digits in groups, and stand
    // in brackets while they do not count for the balance.
    QString formatAmount(const Record& record, CAmount amount, AmountStyle style) const;
    // The same of an issue, with the brackets round the unit as well, and also when copied.
    QString formatAssetsAmount(const Record& record, CAmount amount, AmountStyle style) const;

    QString formatLockedMonth(const Record& record) const;
    QString formatUnlockedHeight(const Record& record) const;
    QString formatLockedStatus(const Record& record) const;

    // Invalid for the usual colour.
    QVariant addressColor(const Record& record) const;
    QVariant txAddressDecoration(const Record& record) const;
    QVariant txStatusDecoration(const Record& record) const;
    QVariant txWatchonlyDecoration(const Record& record) const;

private:
    QString formatAddress(const Record& record, bool full) const;
    QIcon icon(const QString& name) const;

    const OptionsModel& options;
    const AddressTableModel& addresses;
    mutable QHash<QString, QIcon> icons;  // each is read and scaled once
};
