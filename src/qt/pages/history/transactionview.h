#pragma once

#include "qt/pages/history/recordview.h"

// The wallet's whole history.
class TransactionView : public RecordView
{
    Q_OBJECT

public:
    explicit TransactionView(const PlatformStyle* style, QWidget* parent = nullptr);

private:
    static RecordViewDescription describe();
};
