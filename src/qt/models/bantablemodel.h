#pragma once

#include "net/banentry.h"
#include "qt/models/snapshottable.h"

#include <string>

struct CCombinedBan {
    CSubNet subnet;
    CBanEntry banEntry;
    std::string subnetText;  // made once, since sorting compares it

    const CSubNet& key() const { return subnet; }
};

// The banned subnets. Owned by the client model, which refreshes it when the node's list changes.
class BanTableModel : public SnapshotTable<CCombinedBan>
{
    Q_OBJECT

public:
    enum ColumnIndex { Address, Bantime };

    explicit BanTableModel(QObject* parent = nullptr);

    bool shouldShow() const { return rowCount() > 0; }

protected:
    std::vector<CCombinedBan> takeSnapshot() const override;

private:
    static std::vector<Column> describeColumns();
};
