#pragma once

#include <QDialog>

class QModelIndex;

// The details of one row of a table of records, as they were when it was made. Making it waits for
// cs_main and the wallet.
class TransactionDescDialog : public QDialog
{
    Q_OBJECT

public:
    explicit TransactionDescDialog(const QModelIndex& row, QWidget* parent = nullptr);
};
