/*
 * Lists the banned subnets in two columns: takeSnapshot copies the connection manager's list, and
 * describeColumns says how a row is shown and compared.
 */
#include "qt/models/bantablemodel.h"

#include "connections/connman.h"

#include <QDateTime>
#include <QLocale>

namespace
{
using Ban = CCombinedBan;

QVariant EndText(const Ban& ban)
{
    // A ban may be meant for ever; dates are not.
    constexpr int64_t END_OF_YEAR_9999 = 253402214400;
    // Times outside are drawn to the nearest bound: -5 becomes 0, and the largest int64_t becomes
    // 253402214400.
    const qint64 end = std::clamp<int64_t>(ban.banEntry.nBanUntil, 0, END_OF_YEAR_9999);
    return QLocale::system().toString(QDateTime::fromSecsSinceEpoch(end), QLocale::LongFormat);
}
}  // namespace

BanTableModel::BanTableModel(QObject* parent) : SnapshotTable(describeColumns(), parent)
{
    // Called here and not in the base constructor, where takeSnapshot would not yet be this
    // class's override.
    refresh();
}

std::vector<BanTableModel::Column> BanTableModel::describeColumns()
{
    return {
        {tr("IP/Netmask"),
         [](const Ban& ban) { return QVariant(QString::fromStdString(ban.subnetText)); },
         [](const Ban& left, const Ban& right) { return left.subnetText < right.subnetText; }},
        {tr("Banned Until"), EndText,
         [](const Ban& left, const Ban& right) {
             return left.banEntry.nBanUntil < right.banEntry.nBanUntil;
         }},
    };
}

std::vector<CCombinedBan> BanTableModel::takeSnapshot() const
{
    banmap_t banned;
    // Without a connection manager the table is empty.
    if (g_connman) g_connman->GetBanned(banned);
    std::vector<Ban> bans;
    bans.reserve(banned.size());
    for (const auto& [subnet, entry] : banned) bans.push_back({subnet, entry, subnet.ToString()});
    return bans;
}
