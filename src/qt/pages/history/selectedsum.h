#pragma once

#include <QModelIndexList>
#include <QString>

// The sum of those rows of a table of records that are in the currency of the first, as rich text.
// Empty without rows.
QString FormatSelectedSum(const QModelIndexList& rows, int displayUnit);
