#pragma once

#include "consensus/limits.h"
#include "qt/widgets/numberbox.h"

// Takes the months for which a payment is locked.
class LockedMonthField : public CountBox
{
    Q_OBJECT

public:
    explicit LockedMonthField(QWidget* parent = nullptr) : CountBox(1, MAX_LOCK_MONTHS, parent)
    {
        setValue(6);
        setFixedWidth(64);
    }
};
