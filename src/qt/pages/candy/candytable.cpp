// The list of candy that the wallet can claim, page by page.
#include "qt/pages/candy/candypage.h"

#include "assets/candyqueries.h"
#include "chain/chain.h"
#include "qt/util/assettext.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/celldelegates.h"
#include "qt/widgets/columnfitter.h"
#include "wallet/candylist.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QPushButton>
#include <QSpinBox>
#include <QTableWidget>

#include <algorithm>
#include <iterator>
#include <limits>

using GUIUtil::named;

namespace
{
constexpr int PAGE_SIZE = nCandyPageCount;
constexpr int DATE_COLUMN = 0;
constexpr int NAME_COLUMN = 1;
constexpr int AMOUNT_COLUMN = 2;
constexpr int OPERATE_COLUMN = 4;

// Works on a copy, so that g_mutexAllCandyInfo is held only for the filtering and not while the
// table is filled. The chain height is read once, so that all entries are judged by the same
// height.
CCandy_BlockTime_InfoVec GetListedCandy()
{
    const int height = g_nChainHeight;
    CCandy_BlockTime_InfoVec listed;
    std::lock_guard lock(g_mutexAllCandyInfo);
    std::ranges::copy_if(gAllCandyInfoVec, std::back_inserter(listed), [&](const auto& candy) {
        // Both bounds are strict. Candy from block 100 is left out at chain height 100 and listed
        // from 101; if its claim heights end at 500, it is listed at 499 and gone at 500.
        return candy.nHeight < height &&
               height < GetClaimHeights(candy.nHeight, candy.candyInfo.nExpired).second;
    });
    return listed;
}

// The block time counts as well as the outpoint, because the row shows it: the same transaction in
// a block with another time needs a new row.
bool IsSame(const CCandy_BlockTime_Info& a, const CCandy_BlockTime_Info& b)
{
    return a.outpoint == b.outpoint && a.nBlockTime == b.nBlockTime;
}
}  // namespace

QWidget* CandyPage::createGetTab()
{
    QTableWidget* table = tableWidgetGetCandy = named<QTableWidget>("tableWidgetGetCandy", 0, 5);
    table->setHorizontalHeaderLabels({tr("Release time"), tr("Assets name"), tr("Total candies"),
                                      tr("Expire time"), tr("Operate")});
    table->setItemDelegateForColumn(DATE_COLUMN, new DateDelegate(table));
    table->setItemDelegateForColumn(NAME_COLUMN, new AssetDelegate(table));
    table->setItemDelegateForColumn(AMOUNT_COLUMN, new AmountDelegate(table));
    columnFitter = new ColumnFitter(
        table, {{140, 90}, {200, 140}, {180, 110}, {130, 110}, {110, 110}}, NAME_COLUMN);
    table->horizontalHeader()->setHighlightSections(false);
    table->verticalHeader()->hide();
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table->setAlternatingRowColors(true);
    table->setSelectionMode(QAbstractItemView::SingleSelection);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);

    auto* tab = named<QWidget>("tabGetCandy");
    auto* layout = new QVBoxLayout(tab);
    layout->setContentsMargins(0, 16, 0, 0);
    layout->setSpacing(14);
    layout->addWidget(table, 1);
    layout->addWidget(createPagingRow());
    return tab;
}

QWidget* CandyPage::createPagingRow()
{
    auto* frame = named<QFrame>("frame");
    auto* row = new QHBoxLayout(frame);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(8);
    // The target is a function and is asked at the click, since currentPage changes after the row
    // is built. The spin box is set again after showPage, which touches it only when the page
    // changes: with 3 pages and page 3 shown, a typed 50 is clamped to 3, and only this line puts
    // the 3 in place of the 50.
    const auto addButton = [&](const char* name, const QString& text, auto target) {
        QPushButton* button = GUIUtil::pushButton(name, text);
        connect(button, &QPushButton::clicked, this, [this, target] {
            showPage(target());
            spinBox->setValue(currentPage);
        });
        row->addWidget(button);
        return button;
    };
    labelTotal = GUIUtil::withRole("caption", named<QLabel>("labelTotal", frame));
    labelTotal->hide();
    spinBox = named<QSpinBox>("spinBox");
    spinBox->setRange(1, 99999);

    row->addStretch();
    toEarlierPages = {addButton("firstBtn", tr("First"), [] { return 1; }),
                      addButton("priorBtn", tr("Previous"), [this] { return currentPage - 1; })};
    // The last page is asked for as the largest int, which showPage clamps to the number of pages
    // at that moment. So no page count has to be kept between calls.
    toLaterPages = {
        addButton("nextBtn", tr("Next"), [this] { return currentPage + 1; }),
        addButton("lastBtn", tr("Last"), [] { return std::numeric_limits<int>::max(); })};
    row->addSpacing(30);
    row->addWidget(labelTotal);
    row->addWidget(spinBox);
    QPushButton* skip = addButton("skipBtn", tr("Skip"), [this] { return spinBox->value(); });
    row->addStretch();
    // Enter, or leaving the box, takes the same path as a click on the button, including the
    // correction of the number.
    connect(spinBox, &QSpinBox::editingFinished, skip, [skip] { Q_EMIT skip->clicked(); });
    return frame;
}

// Takes a fresh copy of the list at each call, brings the wanted page into range, updates the
// paging row, and rebuilds the table only if its rows would differ. Callers may therefore pass a
// page that does not exist, such as 0 from the Previous button's arithmetic.
void CandyPage::showPage(int page)
{
    const CCandy_BlockTime_InfoVec listed = GetListedCandy();
    const int count = static_cast<int>(listed.size());
    // Rounds up, so that one entry more than a full page makes 2 pages. An empty list still counts
    // as 1 page, which keeps the range for the clamp below valid.
    const int pages = std::max(1, (count + PAGE_SIZE - 1) / PAGE_SIZE);
    page = std::clamp(page, 1, pages);
    // A new block must not disturb a number that is being typed, nor the selection.
    if (page != currentPage) spinBox->setValue(page);
    currentPage = page;
    for (QWidget* button : toEarlierPages) button->setEnabled(page > 1);
    for (QWidget* button : toLaterPages) button->setEnabled(page < pages);
    labelTotal->setText(tr("Total %1").arg(pages));
    // Hidden until there is candy for the first time; nothing hides it again afterwards.
    if (count > 0) labelTotal->show();

    // The end is cut to the number of entries. If PAGE_SIZE were 10, page 3 of 23 entries would
    // take those from 20 up to, but not including, 23. An empty list gives an empty range.
    const CCandy_BlockTime_InfoVec onPage(listed.begin() + (page - 1) * PAGE_SIZE,
                                          listed.begin() + std::min(page * PAGE_SIZE, count));
    // Most of the calls come from new blocks that change nothing here. Returning now keeps the
    // selection and the buttons of the rows.
    if (std::ranges::equal(onPage, shownCandy, IsSame)) return;
    shownCandy = onPage;
    // The rows go together with their buttons. Each writeRow then appends at the current row
    // count, so the order of shownCandy is the order on the screen.
    tableWidgetGetCandy->setRowCount(0);
    for (const Candy& candy : shownCandy) writeRow(tableWidgetGetCandy->rowCount(), candy);
}

void CandyPage::writeRow(int row, const Candy& candy)
{
    tableWidgetGetCandy->insertRow(row);
    const QString amount = FormatBareAmount(candy.candyInfo.nAmount, candy.assetData.decimals);
    const int width = WidthFor(amount, tableWidgetGetCandy);
    columnFitter->widen(AMOUNT_COLUMN, {width, width});
    int column = 0;
    // Four texts for columns 0 to 3, in the order of the header labels. The last column gets no
    // item, but the button below.
    for (const QString& text : {GUIUtil::dateTimeStr(candy.nBlockTime),
                                AssetText::name(candy.assetData.assetName, candy.assetId), amount,
                                QString::number(candy.candyInfo.nExpired)}) {
        auto* item = new QTableWidgetItem(text);
        item->setToolTip(OutsideText::toolTip(text));
        item->setTextAlignment(Qt::AlignCenter);
        tableWidgetGetCandy->setItem(row, column++, item);
    }

    QPushButton* button = GUIUtil::pushButton("getButton", tr("Get"));
    // The lambda holds its own copy of the candy, because shownCandy is replaced whenever the page
    // changes.
    connect(button, &QPushButton::clicked, this, [this, candy] { getCandy(candy); });
    // A cell widget is stretched over its whole cell. The plain widget around the button takes
    // that stretching, and the button keeps its size in the middle.
    auto* cell = new QWidget;
    auto* layout = new QHBoxLayout(cell);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(button, 0, Qt::AlignCenter);
    tableWidgetGetCandy->setCellWidget(row, OPERATE_COLUMN, cell);
}
