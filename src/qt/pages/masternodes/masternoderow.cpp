#include "qt/pages/masternodes/masternoderow.h"

#include "keys/address.h"
#include "masternode/list.h"
#include "util/strencodings.h"
#include "util/time.h"

#include <QDateTime>
#include <QStringList>

#include <string>
#include <utility>

namespace
{
MasternodeCell Text(const std::string& text)
{
    return {QString::fromStdString(text)};
}

MasternodeCell Number(int number)
{
    return {QString::number(number), number};
}

MasternodeCell Duration(int64_t seconds)
{
    return {QString::fromStdString(DurationToDHMS(seconds)), seconds};
}

MasternodeCell Time(int64_t time)
{
    return {QString::fromStdString(DateTimeStrFormat("%Y-%m-%d %H:%M", time)), time};
}

int OffsetFromUtc()
{
    return QDateTime::currentDateTime().offsetFromUtc();
}

MasternodeRow Describe(const masternode_info_t& info, int offsetFromUtc)
{
    return {Text(info.addr.ToString()),
            Number(info.nProtocolVersion),
            Text(CMasternode::StateToString(info.nState)),
            Duration(SecondsBetween(info.sigTime, info.nLastPingTime)),
            Time(SecondsBetween(-offsetFromUtc, info.nLastPingTime)),  // a sum that saturates
            Text(CQuenaryAddress(info.collateralKeyID).ToString())};
}

bool Matches(const MasternodeRow& row, const QString& filter)
{
    QStringList texts;
    for (const MasternodeCell& cell : row) texts.append(cell.text);
    return texts.join(' ').contains(filter);
}
}  // namespace

std::vector<MasternodeRow> ListedMasternodeRows(const QString& filter)
{
    // The list is locked for the copy alone.
    std::vector<masternode_info_t> listed;
    mnodeman.ForEachMasternode([&](const CMasternode& mn) { listed.push_back(mn.GetInfo()); });

    const int offset = OffsetFromUtc();
    std::vector<MasternodeRow> rows;
    for (const masternode_info_t& info : listed) {
        MasternodeRow row = Describe(info, offset);
        if (filter.isEmpty() || Matches(row, filter)) rows.push_back(std::move(row));
    }
    return rows;
}

std::vector<CMasternodeConfig::CMasternodeEntry> UsableMasternodeEntries()
{
    std::vector<CMasternodeConfig::CMasternodeEntry> entries = masternodeConfig.entryList();
    std::erase_if(entries, [](const auto& entry) {
        int32_t index;
        return !ParseInt32(entry.strOutputIndex, &index);
    });
    return entries;
}

MasternodeRow OwnMasternodeRow(const CMasternodeConfig::CMasternodeEntry& entry)
{
    MasternodeRow row{
        Text(entry.strAddress), Number(-1), Text("MISSING"), Duration(0), Time(0), {}};
    if (masternode_info_t info; mnodeman.GetMasternodeInfo(entry.GetOutPoint(), info)) {
        row = Describe(info, OffsetFromUtc());
    }
    row.insert(row.begin(), {QString::fromStdString(entry.strAlias), 0,
                             QByteArray::fromStdString(entry.strAlias)});
    return row;
}
