#pragma once

#include "qt/pages/history/recordview.h"

// The time-locked outputs that the wallet received or paid.
class LockedTransactionView : public RecordView
{
    Q_OBJECT

public:
    explicit LockedTransactionView(const PlatformStyle* style, QWidget* parent = nullptr);

private:
    static RecordViewDescription describe();
};
