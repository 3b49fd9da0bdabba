#include "qt/pages/send/paidasset.h"

#include "assets/queries.h"
#include "qt/util/units.h"
#include "storage/indexrecords.h"
#include "util/log.h"

PaidAsset PaidAsset::find(const std::string& name)
{
    try {
        uint256 id;
        CAssetId_AssetInfo_IndexValue record;
        if (GetAssetIdByAssetName(name, id, true) && GetAssetInfoByAssetId(id, record, true)) {
            return {id, record.assetData.decimals,
                    QString::fromStdString(record.assetData.assetUnit),
                    QString::fromStdString(record.assetData.assetName)};
        }
    } catch (const std::exception& e) {
        LogPrintMessage("Looking up the asset to send: %s\n", e.what());
    }
    return {};
}

std::optional<CAmount> PaidAsset::parse(QString text) const
{
    const int point = text.indexOf('.');
    while (point >= 0 && text.size() - point - 1 > decimals && text.endsWith('0')) text.chop(1);

    CAmount amount = 0;
    if (text.isEmpty() || !QuenaryUnits::parse(decimals, text, &amount, true) || amount < 0 ||
        amount > QuenaryUnits::maxAssets()) {
        return std::nullopt;
    }
    return amount;
}

QString PaidAsset::format(CAmount amount) const
{
    return QuenaryUnits::format(decimals, amount, false, QuenaryUnits::GroupAlways, true);
}
