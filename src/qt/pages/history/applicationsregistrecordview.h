#pragma once

#include "qt/pages/history/recordview.h"

// The applications that the wallet registered.
class ApplicationsRegistRecordView : public RecordView
{
    Q_OBJECT

public:
    explicit ApplicationsRegistRecordView(const PlatformStyle* style, QWidget* parent = nullptr);

private:
    static RecordViewDescription describe();
};
