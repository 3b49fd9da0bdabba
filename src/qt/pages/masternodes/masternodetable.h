#pragma once

#include "qt/pages/masternodes/masternoderow.h"

#include <QTableWidget>

#include <vector>

// A table of masternodes that the user can sort but not edit.
class MasternodeTable : public QTableWidget
{
public:
    struct Column {
        QString title;
        int width = 0;  // the last one takes what is left
    };

    static constexpr int KeyRole = Qt::UserRole;  // of the first column

    explicit MasternodeTable(const std::vector<Column>& columns, QWidget* parent = nullptr);

    // Replaces all rows; the table stays scrolled as it is.
    void setRows(const std::vector<MasternodeRow>& rows);
    // Each replaces the row with the same key, which stays selected, or is added.
    void updateRows(const std::vector<MasternodeRow>& rows);

private:
    void fill(int index, const MasternodeRow& row);
};
