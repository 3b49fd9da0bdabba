#include "qt/util/guiutil.h"

#include "net/protocol.h"
#include "util/options.h"

#include <QDateTime>
#include <QStringList>

#include <algorithm>
#include <limits>

namespace
{
constexpr int MINUTE = 60;
constexpr int HOUR = 60 * MINUTE;
constexpr int DAY = 24 * HOUR;
constexpr int WEEK = 7 * DAY;
constexpr int YEAR = 31556952;  // 365.2425 days

QString ServiceName(quint64 bit)
{
    switch (bit) {
        case NODE_NETWORK:
            return "NETWORK";
        case NODE_GETUTXO:
            return "GETUTXO";
        case NODE_BLOOM:
            return "BLOOM";
        default:
            return QString("UNKNOWN[%1]").arg(bit);
    }
}
}  // namespace

namespace GUIUtil
{
QString dateTimeStr(const QDateTime& dateTime)
{
    return dateTime.toString("yyyy/MM/dd hh:mm:ss");
}

QString dateTimeStr(qint64 unixTime)
{
    return dateTimeStr(QDateTime::fromSecsSinceEpoch(static_cast<quint32>(unixTime)));
}

QString formatDurationStr(int seconds)
{
    QStringList parts;
    if (const int days = seconds / DAY) parts << QObject::tr("%1 d").arg(days);
    if (const int hours = seconds % DAY / HOUR) parts << QObject::tr("%1 h").arg(hours);
    if (const int minutes = seconds % HOUR / MINUTE) parts << QObject::tr("%1 m").arg(minutes);
    if (const int rest = seconds % MINUTE; rest != 0 || parts.isEmpty()) {
        parts << QObject::tr("%1 s").arg(rest);
    }
    return parts.join(' ');
}

QString formatServicesStr(quint64 mask)
{
    QStringList names;
    for (quint64 bit = 1; bit <= 0x80; bit <<= 1) {
        if (mask & bit) names << ServiceName(bit);
    }
    return names.isEmpty() ? QObject::tr("None") : names.join(" & ");
}

QString formatPingTime(double seconds)
{
    constexpr double NO_PING = static_cast<double>(std::numeric_limits<int64_t>::max()) / 1e6;
    if (seconds == 0 || seconds == NO_PING) return QObject::tr("N/A");
    const double millis = std::clamp<double>(seconds * 1000, std::numeric_limits<int>::min(),
                                             std::numeric_limits<int>::max());
    return QObject::tr("%1 ms").arg(static_cast<int>(millis));
}

QString formatTimeOffset(qint64 seconds)
{
    return QObject::tr("%1 s").arg(static_cast<int>(seconds));
}

QString formatNiceTimeOffset(qint64 seconds)
{
    const auto count = [seconds](int unit) { return static_cast<int>(qAbs(seconds / unit)); };
    if (seconds < MINUTE) return QObject::tr("%n second(s)", "", count(1));
    if (seconds < 2 * HOUR) return QObject::tr("%n minute(s)", "", count(MINUTE));
    if (seconds < 2 * DAY) return QObject::tr("%n hour(s)", "", count(HOUR));
    if (seconds < 2 * WEEK) return QObject::tr("%n day(s)", "", count(DAY));
    if (seconds < YEAR) return QObject::tr("%n week(s)", "", count(WEEK));
    return QObject::tr("%1 and %2")
        .arg(QObject::tr("%n year(s)", "", count(YEAR)),
             QObject::tr("%n week(s)", "", static_cast<int>(seconds % YEAR / WEEK)));
}

QString whenSent()
{
    if (!GetBoolOption("-walletbroadcast")) {
        return QObject::tr("after a start without the options -walletbroadcast=0 and -blocksonly");
    }
    return QObject::tr("once a peer takes it");
}
}  // namespace GUIUtil
