#pragma once

#include "qt/pages/history/recordview.h"

// The wallet's issues of assets, and its additions to them.
class AssetsDistributeRecordView : public RecordView
{
    Q_OBJECT

public:
    explicit AssetsDistributeRecordView(const PlatformStyle* style, QWidget* parent = nullptr);

private:
    static RecordViewDescription describe();
};
