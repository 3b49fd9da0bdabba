#pragma once

#include <QFrame>
#include <QModelIndexList>
#include <QPersistentModelIndex>

class QPushButton;
class QTableView;
class RecentRequestsTableModel;
class SendCoinsRecipient;

// The lower half of the receive page: the stored requests, to show, copy and remove.
class RequestHistory : public QFrame
{
    Q_OBJECT

public:
    explicit RequestHistory(QWidget* parent = nullptr);

    // Once; not owned.
    void setModel(RecentRequestsTableModel* model);

Q_SIGNALS:
    void showRequest(const SendCoinsRecipient& request);

private:
    void buildTable();
    void buildMenu();
    // From the top. After sorting they need not be neighbours.
    QModelIndexList selectedRows() const;

    // Nothing, and the user is told, when its address is a stranger's.
    const SendCoinsRecipient* requestAt(const QModelIndex& index);
    void showRow(const QModelIndex& index);
    void showSelected();
    void removeSelected();
    void copyURI();
    void selectionChanged();

    RecentRequestsTableModel* model = nullptr;
    QTableView* view;
    QPersistentModelIndex menuRow;  // on which the menu was opened
    QPushButton* showButton;
    QPushButton* removeButton;
};
