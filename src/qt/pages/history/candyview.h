#pragma once

#include "qt/pages/history/recordview.h"

// The candy that the wallet claimed.
class CandyView : public RecordView
{
    Q_OBJECT

public:
    explicit CandyView(const PlatformStyle* style, QWidget* parent = nullptr);

private:
    static RecordViewDescription describe();
};
