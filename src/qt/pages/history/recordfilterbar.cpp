#include "qt/pages/history/recordfilterbar.h"

#include "qt/models/history/transactionfilterproxy.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/units.h"
#include "qt/widgets/customdoublevalidator.h"
#include "qt/widgets/typednumber.h"

#include <QBoxLayout>
#include <QCalendarWidget>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLabel>
#include <QLineEdit>
#include <QSettings>
#include <QTimer>

namespace
{
using Filter = RecordTable::Filter;
using Proxy = TransactionFilterProxy;

// All views share these.
constexpr char PERIOD_SETTING[] = "transactionDate";
constexpr char FROM_SETTING[] = "transactionDateFrom";
constexpr char TO_SETTING[] = "transactionDateTo";

constexpr int DATE_FILTER_WIDTH = 125;
constexpr int CALENDAR_HEIGHT = 192;  // the toolkit makes it too low for the sixth week

constexpr int LEAST_WIDTH = 70;
constexpr int CLOCK_MILLISECONDS = 1000;

// A filter keeps its width while there is room, and shares the lack of it with the others.
void AddFilter(QHBoxLayout* row, QWidget* filter, int width, int leastWidth = LEAST_WIDTH)
{
    static constexpr int SHARE_OF_THE_REST = 205;
    filter->setMinimumWidth(leastWidth);
    filter->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    if (width != RecordColumn::STRETCH) filter->setMaximumWidth(width);
    row->addWidget(filter, width != RecordColumn::STRETCH ? width : SHARE_OF_THE_REST);
}
}  // namespace

RecordFilterBar::RecordFilterBar(const RecordTable& description, Proxy& proxy, int spacing,
                                 QWidget* parent)
    : QWidget(parent), description(description), proxy(proxy)
{
    auto* row = new QHBoxLayout;
    row->addWidget(createWatchOnlyFilter());
    AddFilter(row, dateWidget = createDateFilter(), DATE_FILTER_WIDTH);
    for (const Filter& filter : description.filters) {
        // An amount must not be cut off.
        AddFilter(row, createFilter(filter.kind), filter.width,
                  filter.kind == Filter::MinAmount ? filter.width : LEAST_WIDTH);
    }

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(spacing);
    layout->addLayout(row);
    layout->addWidget(dateRangeWidget = createDateRangeWidget());
    dateRangeWidget->hide();
    proxy.setFilterType(typeWidget != nullptr);
}

void RecordFilterBar::start(const OptionsModel* optionsModel)
{
    options = optionsModel;
    if (typeWidget) chooseType(typeWidget->currentIndex());
    chooseDate(dateWidget->currentIndex());
    // Midnight moves the periods, and the computer may sleep through it.
    auto* const clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this, &RecordFilterBar::applyPeriod);
    clock->start(CLOCK_MILLISECONDS);
    if (amountWidget) {
        connect(amountWidget, &QLineEdit::textChanged, this, &RecordFilterBar::changedAmount);
        connect(options, &OptionsModel::displayUnitChanged, this, &RecordFilterBar::changedAmount);
    }
}

QComboBox* RecordFilterBar::createWatchOnlyFilter()
{
    auto* box = new QComboBox(this);
    box->setObjectName("watchOnlyWidget");
    box->setFixedWidth(54);
    box->addItem(GUIUtil::themeIcon("eye"), "", Proxy::WatchOnlyFilter_All);
    box->addItem(GUIUtil::themeIcon("eye_plus"), "", Proxy::WatchOnlyFilter_Yes);
    box->addItem(GUIUtil::themeIcon("eye_minus"), "", Proxy::WatchOnlyFilter_No);
    box->setToolTip(tr("Show all rows, only those with a watch-only address, or only the others"));
    connect(box, qOverload<int>(&QComboBox::activated), this, [this, box](int index) {
        proxy.setWatchOnlyFilter(Proxy::WatchOnlyFilter(box->itemData(index).toInt()));
    });
    return box;
}

QComboBox* RecordFilterBar::createDateFilter()
{
    auto* box = new QComboBox(this);
    box->setObjectName("dateWidget");
    box->addItem(tr("All"), All);
    box->addItem(tr("Today"), Today);
    box->addItem(tr("This week"), ThisWeek);
    box->addItem(tr("This month"), ThisMonth);
    box->addItem(tr("Last month"), LastMonth);
    box->addItem(tr("This year"), ThisYear);
    box->addItem(tr("Range..."), Range);
    box->setCurrentIndex(QSettings().value(PERIOD_SETTING).toInt());
    connect(box, qOverload<int>(&QComboBox::activated), this, &RecordFilterBar::chooseDate);
    return box;
}

QWidget* RecordFilterBar::createFilter(Filter::Kind kind)
{
    switch (kind) {
        case Filter::Type:
            return typeWidget = createTypeFilter();
        case Filter::MinAmount:
            return amountWidget = createAmountFilter();
        case Filter::Address:
            return createSearch("addressWidget", tr("Enter address or label to search"),
                                &Proxy::setAddressPrefix);
        case Filter::AssetName:
            return createSearch("assetsNameWidget", tr("Enter assets name to search"),
                                &Proxy::setAssetsNamePrefix);
        case Filter::AppName:
            return createSearch("applicationNameWidget", tr("Enter application name to search"),
                                &Proxy::setApplicationsNamePrefix);
        case Filter::AppId:
            return createSearch("applicationIdWidget", tr("Enter application id to search"),
                                &Proxy::setApplicationsIdPrefix);
        case Filter::ManagerAddress:
            return createSearch("managerAddressWidget", tr("Enter manager address to search"),
                                &Proxy::setAddressPrefix);
    }
    Q_UNREACHABLE();
}

QComboBox* RecordFilterBar::createTypeFilter()
{
    auto* box = new QComboBox(this);
    box->setObjectName("typeWidget");
    for (const auto& [text, mask] : description.types) box->addItem(text, mask);
    box->setMaxVisibleItems(box->count());
    box->setCurrentIndex(QSettings().value(description.typeSetting).toInt());
    connect(box, qOverload<int>(&QComboBox::activated), this, &RecordFilterBar::chooseType);
    return box;
}

QLineEdit* RecordFilterBar::createSearch(const char* name, const QString& placeholder,
                                         void (Proxy::*setText)(const QString&))
{
    auto* edit = new QLineEdit(this);
    edit->setObjectName(name);
    edit->setPlaceholderText(placeholder);
    connect(edit, &QLineEdit::textChanged, &proxy, setText);
    return edit;
}

QLineEdit* RecordFilterBar::createAmountFilter()
{
    auto* edit = new QLineEdit(this);
    edit->setObjectName("amountWidget");
    edit->setPlaceholderText(tr("Min amount"));
    edit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    new CustomDoubleValidator(0, 99'999'999'999'999, 8, edit);
    return edit;
}

QWidget* RecordFilterBar::createDateRangeWidget()
{
    auto* frame = new QFrame(this);
    frame->setObjectName("dateRangeWidget");
    frame->setProperty("role", "card");
    auto* layout = new QHBoxLayout(frame);
    layout->setContentsMargins(description.rangeIndent, 6, 6, 6);
    layout->addWidget(new QLabel(tr("Range:"), frame));
    layout->addWidget(dateFrom = createDateEdit("dateFrom", QDate::currentDate()));
    layout->addWidget(new QLabel(tr("to"), frame));
    layout->addWidget(dateTo = createDateEdit("dateTo", QDate::currentDate().addDays(1)));
    layout->addStretch();
    return frame;
}

QDateTimeEdit* RecordFilterBar::createDateEdit(const char* name, const QDate& date)
{
    auto* edit = new QDateTimeEdit(date, this);
    edit->setObjectName(name);
    edit->setCalendarPopup(true);
    // Without these the calendar has no border over the table.
    QCalendarWidget* const calendar = edit->calendarWidget();
    calendar->setAttribute(Qt::WA_StyledBackground);
    calendar->layout()->setContentsMargins(1, 1, 1, 1);
    calendar->setMinimumHeight(CALENDAR_HEIGHT);
    edit->setMinimumWidth(120);
    edit->setKeyboardTracking(false);  // half a date is no reason for a warning
    connect(edit, &QDateTimeEdit::dateChanged, this, [this, edit] { dateRangeChanged(edit); });
    return edit;
}

void RecordFilterBar::chooseType(int index)
{
    proxy.setTypeFilter(typeWidget->itemData(index).toUInt());
    QSettings().setValue(description.typeSetting, index);
}

void RecordFilterBar::chooseDate(int index)
{
    const int period = dateWidget->itemData(index).toInt();
    dateRangeWidget->setVisible(period == Range);
    if (period == Range) dateRangeChanged(dateFrom);
    applyPeriod();
    QSettings().setValue(PERIOD_SETTING, index);
}

void RecordFilterBar::applyPeriod()
{
    const int period = dateWidget->currentData().toInt();
    if (period == Range) return;
    const auto [from, to] = periodBounds(period, QDate::currentDate());
    proxy.setDateRange(from, to);
}

std::pair<QDateTime, QDateTime> RecordFilterBar::periodBounds(int period, const QDate& today)
{
    const auto since = [](const QDate& day) {
        return std::pair(day.startOfDay(), Proxy::MAX_DATE);
    };
    const QDate firstOfMonth(today.year(), today.month(), 1);
    switch (period) {
        case Today:
            return since(today);
        case ThisWeek:
            return since(today.addDays(Qt::Monday - today.dayOfWeek()));
        case ThisMonth:
            return since(firstOfMonth);
        case LastMonth:
            return {firstOfMonth.addMonths(-1).startOfDay(), firstOfMonth.addDays(-1).endOfDay()};
        case ThisYear:
            return since(QDate(today.year(), 1, 1));
        default:
            return {Proxy::MIN_DATE, Proxy::MAX_DATE};
    }
}

void RecordFilterBar::dateRangeChanged(QDateTimeEdit* edited)
{
    const QDate from = dateFrom->date();
    const QDate to = dateTo->date();
    if (from <= to) {
        QSettings settings;
        settings.setValue(FROM_SETTING, from.toString(Qt::ISODate));
        settings.setValue(TO_SETTING, to.toString(Qt::ISODate));
        proxy.setDateRange(from.startOfDay(), to.endOfDay());
        return;
    }

    const bool isStart = edited == dateFrom;
    const bool byUser = edited->hasFocus();
    edited->setDate(isStart ? to.addDays(-1) : from.addDays(1));  // comes back here
    edited->setFocus();
    if (!byUser) return;
    GUIUtil::showMessage(this, QMessageBox::Warning, tr("unreasonable date range"),
                         isStart ? tr("Start date cannot be later than the end date.")
                                 : tr("End date cannot be earlier than start date."));
}

void RecordFilterBar::changedAmount()
{
    const QString text =
        amountWidget->hasAcceptableInput() ? *TypedNumber::amount(amountWidget->text()) : QString();
    CAmount coins = 0;
    if (!QuenaryUnits::parse(options->getDisplayUnit(), text, &coins)) {
        // An amount too small for the unit counts as 0, any other that does not parse as too large.
        coins = text.isEmpty() || text.startsWith('0') ? 0 : MAX_MONEY;
    }
    proxy.setMinAmount(coins, text);
}
