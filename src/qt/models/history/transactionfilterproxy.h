#pragma once

#include "primitives/amount.h"

#include <QDateTime>
#include <QSortFilterProxyModel>

#include <utility>
#include <vector>

// Filters and sorts the rows of a TransactionTableModel. Window thread only.
//
// Searches find their text anywhere, whatever its case. Columns sort by value; the status column,
// and rows of equal value, by age.
class TransactionFilterProxy : public QSortFilterProxyModel
{
    Q_OBJECT

public:
    static const QDateTime MIN_DATE;
    static const QDateTime MAX_DATE;

    // Masks have a bit for each TransactionRecord::Type, as the model's TypeRole reports it.
    static constexpr quint32 typeBit(int type) { return 1u << type; }
    static constexpr quint32 ALL_TYPES = 0xFFFFFFFF;
    static constexpr quint32 COMMON_TYPES = 4223;

    enum WatchOnlyFilter { WatchOnlyFilter_All, WatchOnlyFilter_Yes, WatchOnlyFilter_No };

    explicit TransactionFilterProxy(QObject* parent = nullptr);

    // Both ends are included.
    void setDateRange(const QDateTime& from, const QDateTime& to);
    void setAssetsNamePrefix(const QString& text);
    // These three search the label as well.
    void setAddressPrefix(const QString& text);
    void setApplicationsNamePrefix(const QString& text);
    void setApplicationsIdPrefix(const QString& text);
    void setTypeFilter(quint32 modes);
    // Signs do not count. The text is read with the decimals of each row's asset.
    void setMinAmount(CAmount coins, const QString& assetsAmountText);
    void setWatchOnlyFilter(WatchOnlyFilter filter);
    // Whether conflicted transactions pass.
    void setShowInactive(bool show);
    // These two are called before there is a source.
    void setFilterType(bool enabled) { filterType = enabled; }
    void setLimit(int rows) { limit = rows; }

    int rowCount(const QModelIndex& parent = {}) const override;

protected:
    bool filterAcceptsRow(int sourceRow, const QModelIndex& sourceParent) const override;
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override;

private:
    struct Minimum {
        CAmount coins = 0;
        QString assetText;
        bool operator==(const Minimum&) const = default;
    };

    template <typename Value>
    void setFilter(Value& filter, const Value& value);
    bool reachesMinimum(const QModelIndex& row) const;
    QVariant sortKey(const QModelIndex& cell) const;

    std::pair<qint64, qint64> range;  // in seconds
    QString addressPrefix;
    QString assetsNamePrefix;
    QString applicationsNamePrefix;
    QString applicationsIdPrefix;
    quint32 typeFilter = COMMON_TYPES;
    WatchOnlyFilter watchOnlyFilter = WatchOnlyFilter_All;
    Minimum minimum;
    int limit = -1;
    bool showInactive = true;
    bool filterType = true;
    // By source row, and only while a new filter has all rows sorted again.
    mutable std::vector<QVariant> sortKeys;
};
