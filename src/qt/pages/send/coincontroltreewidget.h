#pragma once

#include "qt/pages/send/coinlist.h"

#include <QTreeWidget>

class CCoinControl;

// A row of the coin tree: one coin, or an address whose children are its coins.
//
// It stores no tick. It shows what the tree's selection holds, so the two cannot disagree, and
// ticking an address is one change however many coins it has.
class CoinRow : public QTreeWidgetItem
{
public:
    // Of an address row only the amount is set.
    ListedCoin coin;

    bool isCoin() const { return childCount() == 0; }
    // Itself, or its children.
    std::vector<const CoinRow*> coinRows() const;
    // A coin that cannot be spent is disabled and shows a lock.
    void setFrozen(bool frozen);

    QVariant data(int column, int role) const override;
    void setData(int column, int role, const QVariant& value) override;
    bool operator<(const QTreeWidgetItem& other) const override;
};

// The wallet's coins with a check box each, flat or under their addresses.
class CoinControlTreeWidget : public QTreeWidget
{
    Q_OBJECT

public:
    enum Column {
        COLUMN_CHECKBOX,
        COLUMN_AMOUNT,
        COLUMN_LABEL,
        COLUMN_ADDRESS,
        COLUMN_MIXWELL_ROUNDS,
        COLUMN_DATE,
        COLUMN_CONFIRMATIONS,
        COLUMN_COUNT,
    };

    // The selection outlives the tree.
    explicit CoinControlTreeWidget(CCoinControl& selection, QWidget* parent = nullptr);

    // Coins that cannot be spent leave the selection.
    void fill(const std::vector<CoinGroup>& groups, bool treeMode, int displayUnit);
    CoinRow* row(int index) const { return static_cast<CoinRow*>(topLevelItem(index)); }

    Qt::CheckState tickOf(const CoinRow& row) const;
    // Disabled coins are never ticked.
    void tick(const std::vector<const CoinRow*>& coinRows, bool ticked);
    // Ticks what the row still lacks; when it lacks nothing that could be ticked, unticks it.
    void toggle(const CoinRow& row);
    // Ticks all when none is ticked, else none.
    void toggleAll();

    void sortView(int column, Qt::SortOrder order);
    int sortedColumn() const { return column; }
    Qt::SortOrder sortOrder() const { return order; }

Q_SIGNALS:
    // Once for each action. Of the coins that it ticked, the fewest rounds of mixing; INT_MAX when
    // it ticked none.
    void ticksChanged(int fewestRounds);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    CoinRow* makeCoinRow(const ListedCoin& coin, const CoinGroup& group, bool treeMode, int unit);
    void headerSectionClicked(int section);

    CCoinControl& selection;
    int column = COLUMN_AMOUNT;
    Qt::SortOrder order = Qt::DescendingOrder;
};
