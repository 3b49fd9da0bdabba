#pragma once

#include "qt/models/history/recordtable.h"

#include <QDateTime>
#include <QWidget>

#include <utility>

class OptionsModel;
class QComboBox;
class QDateTimeEdit;
class QLineEdit;
class TransactionFilterProxy;

// The filters above a table of records, and below them the bar for a range of dates. The chosen
// period and type are kept in the settings.
//
// Owned by its view, whose description and proxy outlive it; window thread only.
class RecordFilterBar : public QWidget
{
    Q_OBJECT

public:
    enum Period { All, Today, ThisWeek, ThisMonth, LastMonth, ThisYear, Range };

    RecordFilterBar(const RecordTable& description, TransactionFilterProxy& proxy, int spacing,
                    QWidget* parent);

    // Applies the stored choices. The options give the unit in which amounts are typed.
    void start(const OptionsModel* options);

    // The first and the last moment of any period but Range.
    static std::pair<QDateTime, QDateTime> periodBounds(int period, const QDate& today);

private:
    QComboBox* createWatchOnlyFilter();
    QComboBox* createDateFilter();
    QWidget* createFilter(RecordTable::Filter::Kind kind);
    QComboBox* createTypeFilter();
    QLineEdit* createSearch(const char* name, const QString& placeholder,
                            void (TransactionFilterProxy::*setText)(const QString&));
    QLineEdit* createAmountFilter();
    QWidget* createDateRangeWidget();
    QDateTimeEdit* createDateEdit(const char* name, const QDate& date);

    void chooseType(int index);
    void chooseDate(int index);
    void applyPeriod();
    void dateRangeChanged(QDateTimeEdit* edited);
    void changedAmount();

    const RecordTable& description;
    TransactionFilterProxy& proxy;
    const OptionsModel* options = nullptr;

    QComboBox* dateWidget = nullptr;
    QComboBox* typeWidget = nullptr;    // not in every view
    QLineEdit* amountWidget = nullptr;  // not in every view
    QWidget* dateRangeWidget = nullptr;
    QDateTimeEdit* dateFrom = nullptr;
    QDateTimeEdit* dateTo = nullptr;
};
