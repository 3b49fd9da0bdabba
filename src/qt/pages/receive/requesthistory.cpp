#include "qt/pages/receive/requesthistory.h"

#include "qt/models/recentrequeststablemodel.h"
#include "qt/payments/uri.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/celldelegates.h"
#include "qt/widgets/columnfitter.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QMenu>
#include <QPushButton>
#include <QTableView>

#include <algorithm>

using namespace GUIUtil;
using Requests = RecentRequestsTableModel;

static constexpr int DATE_WIDTH = 150;
static constexpr int TEXT_WIDTH = 200;
static constexpr int AMOUNT_WIDTH = 120;
static constexpr int LEAST_WIDTH = 80;

RequestHistory::RequestHistory(QWidget* parent) : QFrame(parent)
{
    setObjectName("frame");
    buildTable();
    buildMenu();
    showButton = pushButton(
        "showRequestButton", tr("Show"),
        tr("Show the selected request (does the same as double clicking an entry)"), "edit");
    removeButton = pushButton("removeRequestButton", tr("Remove"),
                              tr("Remove the selected entries from the list"), "remove");
    connect(showButton, &QPushButton::clicked, this, &RequestHistory::showSelected);
    connect(removeButton, &QPushButton::clicked, this, &RequestHistory::removeSelected);
    selectionChanged();

    auto* const head = new QHBoxLayout;
    head->setSpacing(8);
    head->addWidget(
        withRole("heading", named<QLabel>("label_6", tr("Requested payments history"))));
    head->addStretch();
    head->addWidget(showButton);
    head->addWidget(removeButton);

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(8);
    layout->addLayout(head);
    layout->addWidget(view);
}

void RequestHistory::buildTable()
{
    view = named<QTableView>("recentRequestsView");
    view->verticalHeader()->hide();
    view->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    view->setAlternatingRowColors(true);
    view->setSelectionBehavior(QAbstractItemView::SelectRows);
    view->setSelectionMode(QAbstractItemView::ContiguousSelection);
    view->setTabKeyNavigation(false);
    view->setWordWrap(false);
    connect(view, &QTableView::doubleClicked, this, &RequestHistory::showRow);
}

void RequestHistory::buildMenu()
{
    auto* const menu = named<QMenu>("requestMenu", this);
    const auto addCopy = [&](const QString& text, int column) {
        menu->addAction(text, this, [this, column] {
            const QModelIndex row = menuRow;
            setClipboard(row.siblingAtColumn(column).data(Qt::EditRole).toString());
        });
    };
    menu->addAction(tr("Copy URI"), this, &RequestHistory::copyURI);
    addCopy(tr("Copy label"), Requests::Label);
    addCopy(tr("Copy message"), Requests::Message);
    addCopy(tr("Copy amount"), Requests::Amount);

    view->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(view, &QTableView::customContextMenuRequested, this, [this, menu](const QPoint& point) {
        menuRow = view->indexAt(point);
        if (menuRow.isValid()) menu->popup(view->viewport()->mapToGlobal(point));
    });
}

void RequestHistory::setModel(RecentRequestsTableModel* newModel)
{
    model = newModel;
    view->setModel(model);
    view->horizontalHeader()->setSortIndicator(Requests::Date, Qt::DescendingOrder);
    view->setSortingEnabled(true);
    view->setItemDelegateForColumn(Requests::Date, new DateDelegate(view));
    view->setItemDelegateForColumn(Requests::Amount, new AmountDelegate(view));
    auto* const fitter = new ColumnFitter(view,
                                          {{DATE_WIDTH, LEAST_WIDTH},
                                           {TEXT_WIDTH, LEAST_WIDTH},
                                           {TEXT_WIDTH, LEAST_WIDTH},
                                           {AMOUNT_WIDTH, AMOUNT_WIDTH}},
                                          Requests::Message);
    const auto makeRoomForAmounts = [this, fitter] {
        const QAbstractItemView* const table = view;
        const int width = table->sizeHintForColumn(Requests::Amount);
        fitter->widen(Requests::Amount, {width, width});
    };
    connect(model, &QAbstractItemModel::rowsInserted, fitter, makeRoomForAmounts);
    connect(model, &QAbstractItemModel::dataChanged, fitter, makeRoomForAmounts);
    makeRoomForAmounts();
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &RequestHistory::selectionChanged);
}

QModelIndexList RequestHistory::selectedRows() const
{
    QModelIndexList rows = getEntryData(view, Requests::Date);
    std::sort(rows.begin(), rows.end());
    return rows;
}

const SendCoinsRecipient* RequestHistory::requestAt(const QModelIndex& index)
{
    if (model->mayBePaid(index.row())) return &model->entry(index.row()).recipient;
    showMessage(this, QMessageBox::Critical, tr("Requested payments history"),
                tr("This wallet cannot spend what is paid to the address of the request. Remove "
                   "it, and make a new one."));
    return nullptr;
}

void RequestHistory::showRow(const QModelIndex& index)
{
    if (const SendCoinsRecipient* const request = requestAt(index)) Q_EMIT showRequest(*request);
}

void RequestHistory::showSelected()
{
    for (const QModelIndex& index : selectedRows()) showRow(index);
}

void RequestHistory::removeSelected()
{
    const QString question =
        tr("Remove %n request(s) from the list? What is paid for them still arrives.", "",
           selectedRows().size());
    if (!askQuestion(this, QMessageBox::Question, tr("Remove requests"), question, tr("Remove"),
                     tr("Cancel"))) {
        return;
    }
    // From the bottom, so that the rows still to go keep their numbers.
    QModelIndexList rows = selectedRows();
    while (!rows.isEmpty() && model->removeRow(rows.last().row())) rows.removeLast();
}

void RequestHistory::copyURI()
{
    if (!menuRow.isValid()) return;
    if (const auto* const request = requestAt(menuRow)) setClipboard(formatQuenaryURI(*request));
}

void RequestHistory::selectionChanged()
{
    const bool any = !selectedRows().isEmpty();
    showButton->setEnabled(any);
    removeButton->setEnabled(any);
}
