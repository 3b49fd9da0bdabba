/*
 * Shows coins in a tree or a flat list and turns clicks and keys into changes of the selection it
 * was given. To draw a box, Qt asks CoinRow::data, which asks the tree's tickOf, which looks in
 * the selection. A click takes the way back through CoinRow::setData to toggle or tick, which
 * changes the selection, repaints and sends one ticksChanged. Rows reach the selection and the
 * sort column through their tree, so they can be ticked or sorted only once they are in it.
 */
#include "qt/pages/send/coincontroltreewidget.h"

#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/util/units.h"
#include "qt/widgets/celldelegates.h"
#include "util/log.h"
#include "wallet/types.h"

#include <QDialog>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>

#include <climits>

using Tree = CoinControlTreeWidget;

static const QColor TIME_LOCKED_COLOR(0xff, 0x80, 0x80);

namespace
{
// The style sheet's rules for items hide a row's own background.
template <typename Delegate>
class OnBackground : public Delegate
{
public:
    using Delegate::Delegate;

    // Fills the background first and lets the base delegate draw over it. The option is const, so
    // the text colour is changed in a copy.
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override
    {
        QStyleOptionViewItem shown = option;
        if (const QVariant background = index.data(Qt::BackgroundRole); background.isValid()) {
            painter->fillRect(option.rect, background.value<QBrush>());
            // The grey of a disabled row could not be read on it.
            shown.palette.setColor(QPalette::Text,
                                   option.palette.color(QPalette::Active, QPalette::Text));
        }
        Delegate::paint(painter, shown, index);
    }
};
}  // namespace

static QString labelOf(const CoinGroup& group)
{
    return group.label.isEmpty() ? Tree::tr("(no label)") : OutsideText::line(group.label);
}

static bool isNumeric(int column)
{
    return column == Tree::COLUMN_AMOUNT || column == Tree::COLUMN_MIXWELL_ROUNDS ||
           column == Tree::COLUMN_CONFIRMATIONS;
}

static int alignmentOf(int column)
{
    return static_cast<int>((isNumeric(column) ? Qt::AlignRight : Qt::AlignLeft) |
                            Qt::AlignVCenter);
}

static void setTextAndToolTip(CoinRow* row, int column, const QString& text)
{
    row->setText(column, text);
    row->setToolTip(column, OutsideText::toolTip(text));
}

static CoinRow* makeAddressRow(const CoinGroup& group, int unit)
{
    auto* row = new CoinRow;
    // The total is kept in the row's coin as well as in its text, so that sorting by amount works
    // for addresses too. Coins of 3 and 4 make a row that sorts as 7 and shows (2) beside its box.
    for (const ListedCoin& coin : group.coins) row->coin.amount += coin.amount;
    row->setText(Tree::COLUMN_CHECKBOX, QString("(%1)").arg(group.coins.size()));
    setTextAndToolTip(row, Tree::COLUMN_AMOUNT, QuenaryUnits::format(unit, row->coin.amount));
    setTextAndToolTip(row, Tree::COLUMN_LABEL, labelOf(group));
    setTextAndToolTip(row, Tree::COLUMN_ADDRESS, group.address);
    return row;
}

// Looks one level down, which is as deep as fill builds. The cast requires that every child is a
// CoinRow.
std::vector<const CoinRow*> CoinRow::coinRows() const
{
    if (isCoin()) return {this};
    std::vector<const CoinRow*> rows;
    for (int i = 0; i < childCount(); ++i) rows.push_back(static_cast<const CoinRow*>(child(i)));
    return rows;
}

// Either reason alone disables the row, so thawing a coin that is also time-locked leaves it
// disabled.
void CoinRow::setFrozen(bool frozen)
{
    coin.frozen = frozen;
    setDisabled(coin.frozen || coin.timeLocked);
}

QVariant CoinRow::data(int column, int role) const
{
    if (role == Qt::TextAlignmentRole) return alignmentOf(column);
    if (role == Qt::BackgroundRole && coin.timeLocked) return QBrush(TIME_LOCKED_COLOR);
    if (role == Qt::FontRole && column == Tree::COLUMN_ADDRESS) return GUIUtil::fixedPitchFont();
    if (column == Tree::COLUMN_CHECKBOX) {
        // A row that is still being built has no tree and hence no selection to ask; it falls
        // through to the base class.
        if (role == Qt::CheckStateRole && treeWidget()) {
            return static_cast<const Tree*>(treeWidget())->tickOf(*this);
        }
        if (role == Qt::DecorationRole && isDisabled()) return GUIUtil::themeIcon("lock_closed");
    }
    return QTreeWidgetItem::data(column, role);
}

// Qt calls this with the new state when a box is clicked. Other roles are stored as usual; a tick
// is passed to the tree and never stored in the item.
void CoinRow::setData(int column, int role, const QVariant& value)
{
    if (role != Qt::CheckStateRole) return QTreeWidgetItem::setData(column, role, value);
    auto* tree = static_cast<Tree*>(treeWidget());
    if (value == Qt::Unchecked) {
        tree->tick(coinRows(), false);
    } else if (tree->tickOf(*this) != Qt::Checked) {
        // Uses toggle because ticking may be impossible. Take an address with two ticked coins and
        // a frozen third: it shows a partial tick, so the click asks for a full one. toggle finds
        // nothing left to tick and unticks the two, where tick would change nothing and the box
        // would seem stuck.
        tree->toggle(*this);
    }
}

bool CoinRow::operator<(const QTreeWidgetItem& other) const
{
    const ListedCoin& theirs = static_cast<const CoinRow&>(other).coin;
    // Numbers and dates are compared by value, since as text "10" would come before "9". The
    // remaining columns are compared as text by the rules of the user's language.
    switch (const int column = static_cast<const Tree*>(treeWidget())->sortedColumn()) {
        case Tree::COLUMN_AMOUNT:
            return coin.amount < theirs.amount;
        case Tree::COLUMN_MIXWELL_ROUNDS:
            return coin.rounds < theirs.rounds;
        case Tree::COLUMN_DATE:
            return coin.time < theirs.time;
        case Tree::COLUMN_CONFIRMATIONS:
            return coin.depth < theirs.depth;
        default:
            return text(column).localeAwareCompare(other.text(column)) < 0;
    }
}

CoinControlTreeWidget::CoinControlTreeWidget(CCoinControl& selection, QWidget* parent)
    : QTreeWidget(parent), selection(selection)
{
    setObjectName("treeWidget");
    setHeaderLabels({"", tr("Amount"), tr("Received with label"), tr("Received with address"),
                     tr("MW Rounds"), tr("Date"), tr("Confirmations")});
    headerItem()->setToolTip(COLUMN_CONFIRMATIONS, tr("Confirmed"));
    constexpr int widths[COLUMN_COUNT] = {100, 140, 160, 280, 96, 144, 110};
    for (int i = 0; i < COLUMN_COUNT; ++i) {
        setColumnWidth(i, widths[i]);
        headerItem()->setTextAlignment(i, alignmentOf(i));
    }
    setItemDelegate(new OnBackground<QStyledItemDelegate>(this));
    setItemDelegateForColumn(COLUMN_AMOUNT, new OnBackground<AmountDelegate>(this));
    setUniformRowHeights(true);
    setContextMenuPolicy(Qt::CustomContextMenu);
    header()->setStretchLastSection(false);
    // Qt's own sorting is left off, so the header only reports clicks and rows move only when
    // sortView is called.
    header()->setSectionsClickable(true);
    header()->setSortIndicatorShown(true);
    connect(header(), &QHeaderView::sectionClicked, this, &Tree::headerSectionClicked);
    sortView(column, order);
}

CoinRow* CoinControlTreeWidget::makeCoinRow(const ListedCoin& coin, const CoinGroup& group,
                                            bool treeMode, int unit)
{
    auto* row = new CoinRow;
    row->coin = coin;
    // Has to follow the assignment of the coin, because setFrozen also reads timeLocked from it.
    row->setFrozen(coin.frozen);
    if (row->isDisabled()) selection.UnSelect(coin.outpoint);

    setTextAndToolTip(row, COLUMN_AMOUNT, QuenaryUnits::format(unit, coin.amount));
    // A coin whose own address differs from its group's is change and is listed with the address
    // it came from. In the tree, only such a coin shows its address, as the parent row shows it
    // for the others; the tooltip has it in both views.
    const bool change = coin.address != group.address;
    if (change) {
        row->setText(COLUMN_LABEL, tr("(change)"));
        row->setToolTip(
            COLUMN_LABEL,
            OutsideText::toolTip(tr("change from %1 (%2)").arg(labelOf(group), group.address)));
    } else if (!treeMode) {
        setTextAndToolTip(row, COLUMN_LABEL, labelOf(group));
    }
    if (change || !treeMode) row->setText(COLUMN_ADDRESS, coin.address);
    row->setToolTip(COLUMN_ADDRESS, coin.address);
    // A negative count stands for no number of rounds and is shown as it is only in debug mode.
    row->setText(COLUMN_MIXWELL_ROUNDS,
                 coin.rounds >= 0 || fDebug ? QString::number(coin.rounds) : tr("n/a"));
    setTextAndToolTip(row, COLUMN_DATE, GUIUtil::dateTimeStr(coin.time));
    row->setText(COLUMN_CONFIRMATIONS, QString::number(coin.depth));
    return row;
}

void CoinControlTreeWidget::fill(const std::vector<CoinGroup>& groups, bool treeMode,
                                 int displayUnit)
{
    QList<QTreeWidgetItem*> rows;
    for (const CoinGroup& group : groups) {
        QList<QTreeWidgetItem*> coins;
        for (const ListedCoin& coin : group.coins) {
            coins.append(makeCoinRow(coin, group, treeMode, displayUnit));
        }
        if (!treeMode) {
            rows.append(coins);
        } else if (!coins.isEmpty()) {
            // A group without coins gets no row. An address row without children would pass for a
            // coin, as isCoin goes by the children.
            rows.append(makeAddressRow(group, displayUnit));
            rows.back()->addChildren(coins);
        }
    }

    // Deletes the old rows, so a CoinRow pointer from before this call must not be used
    // afterwards.
    clear();
    setAlternatingRowColors(!treeMode);
    setRootIsDecorated(treeMode);
    addTopLevelItems(rows);
    // New rows arrive in the order of the groups; this restores the column and direction that the
    // user last chose.
    sortView(column, order);
    for (int i = 0; treeMode && i < topLevelItemCount(); ++i) {
        // Opens the addresses with only some coins ticked, since their box does not tell which
        // ones.
        if (tickOf(*row(i)) == Qt::PartiallyChecked) row(i)->setExpanded(true);
    }
}

// With one of two coins selected, some is true and all is false, which ends the loop early as
// partial. coinRows returns at least the row itself, so all cannot stay true for want of coins.
Qt::CheckState CoinControlTreeWidget::tickOf(const CoinRow& row) const
{
    bool some = false;
    bool all = true;
    for (const CoinRow* coinRow : row.coinRows()) {
        if (selection.IsSelected(coinRow->coin.outpoint)) {
            some = true;
        } else {
            all = false;
        }
        if (some && !all) return Qt::PartiallyChecked;
    }
    return all ? Qt::Checked : Qt::Unchecked;
}

void CoinControlTreeWidget::tick(const std::vector<const CoinRow*>& coinRows, bool ticked)
{
    int fewestRounds = INT_MAX;
    for (const CoinRow* row : coinRows) {
        // Unticking applies to disabled coins too; only ticking passes them over.
        if (!ticked) {
            selection.UnSelect(row->coin.outpoint);
        } else if (!row->isDisabled()) {
            selection.Select(row->coin.outpoint);
            fewestRounds = std::min(fewestRounds, row->coin.rounds);
        }
    }
    // The items store no tick, so Qt does not notice the change. Repainting the whole view also
    // refreshes the boxes of the parent and the children.
    viewport()->update();
    Q_EMIT ticksChanged(fewestRounds);
}

void CoinControlTreeWidget::toggle(const CoinRow& row)
{
    const std::vector<const CoinRow*> coinRows = row.coinRows();
    // tick gets all the row's coins, those already ticked included, so the fewest rounds are taken
    // over every enabled coin of the row.
    tick(coinRows, std::ranges::any_of(coinRows, [this](const CoinRow* coinRow) {
             return !coinRow->isDisabled() && !selection.IsSelected(coinRow->coin.outpoint);
         }));
}

void CoinControlTreeWidget::toggleAll()
{
    std::vector<const CoinRow*> coinRows;
    bool anyTicked = false;
    for (int i = 0; i < topLevelItemCount(); ++i) {
        std::ranges::copy(row(i)->coinRows(), std::back_inserter(coinRows));
        anyTicked = anyTicked || tickOf(*row(i)) != Qt::Unchecked;
    }
    // The selection may also hold coins that are no longer listed.
    if (anyTicked) selection.UnSelectAll();
    // Also runs after UnSelectAll, for the repaint and the signal.
    tick(coinRows, !anyTicked);
}

// Stores the column before sorting, because CoinRow's comparison asks the tree for it while
// sortItems runs.
void CoinControlTreeWidget::sortView(int newColumn, Qt::SortOrder newOrder)
{
    column = newColumn;
    order = newOrder;
    sortItems(column, order);
}

void CoinControlTreeWidget::headerSectionClicked(int section)
{
    if (section == COLUMN_CHECKBOX) {
        // The header has already moved its arrow to the clicked section. Boxes are no sort key, so
        // the arrow goes back to the column in use.
        header()->setSortIndicator(column, order);
    } else if (section == column) {
        sortView(column, order == Qt::AscendingOrder ? Qt::DescendingOrder : Qt::AscendingOrder);
    } else {
        const bool text = section == COLUMN_LABEL || section == COLUMN_ADDRESS;
        // A newly chosen column starts with the letter A for text, and with the largest or latest
        // for numbers and dates.
        sortView(section, text ? Qt::AscendingOrder : Qt::DescendingOrder);
    }
}

void CoinControlTreeWidget::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Space) {
        if (currentItem()) toggle(*static_cast<CoinRow*>(currentItem()));
    } else if (event->key() == Qt::Key_Escape) {
        // Ticks take effect at once, so there is nothing to cancel and Escape accepts. It works
        // only if the dialog is the tree's direct parent; otherwise the key does nothing.
        if (auto* dialog = qobject_cast<QDialog*>(parentWidget())) dialog->accept();
    } else {
        QTreeWidget::keyPressEvent(event);
    }
}
