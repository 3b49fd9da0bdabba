#include "qt/models/optionsmodel.h"

#include "connections/local.h"
#include "connections/upnp.h"
#include "masternode/config.h"
#include "mixwell/client.h"
#include "net/netbase.h"
#include "qt/platform/desktop.h"
#include "util/args.h"
#include "util/options.h"

#include <QNetworkProxy>
#include <QSettings>

#include <algorithm>

namespace
{
using Row = OptionsModel;

enum Effect { AT_ONCE, AT_ONCE_IF_CHANGED, AFTER_RESTART };

struct Setting {
    OptionsModel::OptionID row;
    const char* key;
    QVariant fallback;  // gives the type as well
    Effect effect;
    const char* nodeOption = nullptr;
};

const QString DEFAULT_PROXY = QStringLiteral("127.0.0.1:9050");

// In the order in which overridden options are listed. Until the user says otherwise, a setting is
// what the node does by itself.
const Setting SETTINGS[] = {
    {Row::HideTrayIcon, "fHideTrayIcon", false, AT_ONCE},
    {Row::MinimizeToTray, "fMinimizeToTray", false, AT_ONCE},
    {Row::MinimizeOnClose, "fMinimizeOnClose", false, AT_ONCE},
    {Row::DisplayUnit, "nDisplayUnit", 0, AT_ONCE},
    {Row::ThirdPartyTxUrls, "strThirdPartyTxUrls", "", AFTER_RESTART},
    {Row::CoinControlFeatures, "fCoinControlFeatures", false, AT_ONCE},
    {Row::Digits, "digits", "2", AFTER_RESTART},
    {Row::Theme, "theme", "", AFTER_RESTART},
    {Row::ShowMasternodesTab, "fShowMasternodesTab", false, AFTER_RESTART},
    {Row::ShowAdvancedMWUI, "fShowAdvancedMWUI", false, AT_ONCE},
    {Row::LowKeysWarning, "fLowKeysWarning", true, AT_ONCE},
    {Row::DatabaseCache, "nDatabaseCache", qint64{DefaultOf<int64_t>("-dbcache")}, AFTER_RESTART,
     "-dbcache"},
    {Row::ThreadsScriptVerif, "nThreadsScriptVerif", int(DefaultOf<int64_t>("-par")), AFTER_RESTART,
     "-par"},
    {Row::SpendZeroConfChange, "bSpendZeroConfChange", DefaultOf<bool>("-spendzeroconfchange"),
     AFTER_RESTART, "-spendzeroconfchange"},
    {Row::MixwellRounds, "nMixwellRounds", int(DefaultOf<int64_t>("-mixwellrounds")),
     AT_ONCE_IF_CHANGED, "-mixwellrounds"},
    {Row::MixwellAmount, "nMixwellAmount", int(DefaultOf<int64_t>("-mixwellamount")),
     AT_ONCE_IF_CHANGED, "-mixwellamount"},
    {Row::MixwellMultiSession, "fMixwellMultiSession", DefaultOf<bool>("-mixwellmultisession"),
     AT_ONCE_IF_CHANGED, "-mixwellmultisession"},
    {Row::UseUPnP, "fUseUPnP", DefaultOf<bool>("-upnp"), AT_ONCE, "-upnp"},
    {Row::Listen, "fListen", DefaultOf<bool>("-listen"), AFTER_RESTART, "-listen"},
    {Row::UseProxy, "fUseProxy", false, AFTER_RESTART},
    {Row::ProxyIP, "addrProxy", DEFAULT_PROXY, AFTER_RESTART, "-proxy"},
    {Row::UseSeparateProxyTor, "fUseSeparateProxyTor", false, AFTER_RESTART},
    {Row::SeparateProxyTorIP, "addrSeparateProxyTor", DEFAULT_PROXY, AFTER_RESTART, "-onion"},
    {Row::Language, "language", "", AFTER_RESTART, "-lang"},
};

// The three rows of a proxy. Host and port share one setting, that of the host's row.
struct ProxyRows {
    OptionsModel::OptionID use, host, port;
};
constexpr ProxyRows PROXIES[] = {
    {Row::UseProxy, Row::ProxyIP, Row::ProxyPort},
    {Row::UseSeparateProxyTor, Row::SeparateProxyTorIP, Row::SeparateProxyTorPort},
};

// Null for a row that is neither host nor port.
const ProxyRows* ProxyOf(int row)
{
    for (const ProxyRows& proxy : PROXIES) {
        if (row == proxy.host || row == proxy.port) return &proxy;
    }
    return nullptr;
}

// Every row has one, but the login item and the ports.
const Setting& SettingOf(int row)
{
    return *std::ranges::find(SETTINGS, row, &Setting::row);
}

// The store may give back as text what it was given as a number.
QVariant Typed(QVariant value, const Setting& setting)
{
    value.convert(setting.fallback.type());
    return value;
}

QVariant Stored(int row)
{
    const Setting& setting = SettingOf(row);
    return Typed(QSettings().value(setting.key, setting.fallback), setting);
}

QVariant FirstValue(const Setting& setting, const QSettings& settings)
{
    if (setting.row == Row::ShowMasternodesTab) return masternodeConfig.entryCount();
    if (setting.row == Row::MixwellAmount) {
        return settings.value("nAnonymizeKovaAmount", setting.fallback).toInt();
    }
    return setting.fallback;
}

std::string NodeValue(const QVariant& value)
{
    if (value.type() == QVariant::Bool) return value.toBool() ? "1" : "0";
    return value.toString().toStdString();
}

// Without a colon all of it is the host.
std::pair<QString, QString> HostAndPort(const QString& address)
{
    const int colon = address.endsWith(']') ? -1 : address.lastIndexOf(':');
    QString host = colon < 0 ? address : address.left(colon);
    if (host.startsWith('[') && host.endsWith(']')) host = host.mid(1, host.size() - 2);
    return {host, colon < 0 ? QString("") : address.mid(colon + 1)};
}
}  // namespace

OptionsModel::OptionsModel(QObject* parent, bool resetSettings) : QAbstractListModel(parent)
{
    Init(resetSettings);
}

void OptionsModel::Init(bool resetSettings)
{
    if (resetSettings) Reset();
    setRestartRequired(false);

    QSettings settings;
    for (const Setting& setting : SETTINGS) {
        if (!settings.contains(setting.key)) {
            settings.setValue(setting.key, FirstValue(setting, settings));
        }
        const QVariant value = Stored(setting.row);
        cache(setting.row, value);
        if (!setting.nodeOption) continue;

        const ProxyRows* const proxy = ProxyOf(setting.row);
        if (!proxy || Stored(proxy->use).toBool()) {
            handToNode(setting.nodeOption, NodeValue(value));
        } else if (!GetArg(setting.nodeOption, "").empty()) {
            addOverriddenOption(setting.nodeOption);
        }
    }
    // Without the icon nothing would bring the window back.
    if (fHideTrayIcon) fMinimizeToTray = false;
}

void OptionsModel::handToNode(const std::string& option, const std::string& value)
{
    if (!SoftSetArg(option, value)) addOverriddenOption(option);
}

void OptionsModel::addOverriddenOption(const std::string& option)
{
    overriddenOptionsText += QString::fromStdString(option + "=" + GetArg(option, "") + " ");
}

void OptionsModel::clearStore()
{
    QSettings settings;
    const QStringList kept{DATA_DIR_KEY, DEFAULT_DATA_DIR_KEY, MISSING_DATA_DIRS_KEY};
    for (const QString& key : settings.allKeys()) {
        if (!kept.contains(key)) settings.remove(key);
    }
}

void OptionsModel::Reset()
{
    clearStore();
    fSettingsReset = true;
    if (GUIUtil::GetStartOnSystemStartup()) GUIUtil::SetStartOnSystemStartup(false);
}

int OptionsModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : OptionRowCount;
}

QVariant OptionsModel::data(const QModelIndex& index, int role) const
{
    const int row = index.row();
    if (role != Qt::EditRole || row < 0 || row >= OptionRowCount) return {};
    if (row == StartOnSystemStartup) return GUIUtil::GetStartOnSystemStartup();
    if (row == MinimizeToTray) return fMinimizeToTray;
    if (const ProxyRows* const proxy = ProxyOf(row)) {
        const auto [host, port] = HostAndPort(Stored(proxy->host).toString());
        return row == proxy->host ? host : port;
    }
    return Stored(row);
}

bool OptionsModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (!index.isValid() || index.row() >= OptionRowCount) return true;
    const auto id = static_cast<OptionID>(index.row());
    bool done = true;
    if (role != Qt::EditRole || !value.isValid()) {
        // A chooser with nothing chosen leaves the setting as it is.
    } else if (id == StartOnSystemStartup) {
        done = GUIUtil::SetStartOnSystemStartup(value.toBool());
    } else if (ProxyOf(id)) {
        setProxyPart(id, value.toString());
    } else {
        setSetting(id, value);
    }
    Q_EMIT dataChanged(index, index);
    return done;
}

bool OptionsModel::needsRestart(OptionID id)
{
    if (id == StartOnSystemStartup) return false;
    const ProxyRows* const proxy = ProxyOf(id);
    return SettingOf(proxy ? proxy->host : id).effect == AFTER_RESTART;
}

void OptionsModel::setDisplayUnit(const QVariant& value)
{
    if (!value.isNull()) setData(index(DisplayUnit), value);
}

void OptionsModel::setSetting(OptionID id, const QVariant& given)
{
    const Setting& setting = SettingOf(id);
    const QVariant value = Typed(given, setting);
    if (setting.effect != AT_ONCE && value == Stored(id)) return;

    QSettings().setValue(setting.key, value);
    if (setting.effect == AFTER_RESTART) setRestartRequired(true);
    cache(id, value);
    announce(id);
}

void OptionsModel::setProxyPart(OptionID id, const QString& text)
{
    const OptionID hostRow = ProxyOf(id)->host;
    auto [host, port] = HostAndPort(Stored(hostRow).toString());
    (id == hostRow ? host : port) = text;
    setSetting(hostRow, proxyAddress(host, port));
}

void OptionsModel::cache(OptionID id, const QVariant& value)
{
    if (id == HideTrayIcon) fHideTrayIcon = value.toBool();
    if (id == MinimizeToTray) fMinimizeToTray = value.toBool();
    if (id == MinimizeOnClose) fMinimizeOnClose = value.toBool();
    if (id == DisplayUnit) nDisplayUnit = value.toInt();
    if (id == ThirdPartyTxUrls) strThirdPartyTxUrls = value.toString();
    if (id == CoinControlFeatures) fCoinControlFeatures = value.toBool();
    if (id == ShowAdvancedMWUI) fShowAdvancedMWUI = value.toBool();
    if (id == MixwellRounds) mixwellClient.nMixwellRounds = value.toInt();
    if (id == MixwellAmount) mixwellClient.nMixwellAmount = value.toInt();
    if (id == MixwellMultiSession) mixwellClient.fMixwellMultiSession = value.toBool();
}

void OptionsModel::announce(OptionID id)
{
    if (id == HideTrayIcon) Q_EMIT hideTrayIconChanged(fHideTrayIcon);
    if (id == DisplayUnit) Q_EMIT displayUnitChanged(nDisplayUnit);
    if (id == CoinControlFeatures) Q_EMIT coinControlFeaturesChanged(fCoinControlFeatures);
    if (id == ShowAdvancedMWUI) Q_EMIT advancedMWUIChanged(fShowAdvancedMWUI);
    if (id == MixwellRounds) Q_EMIT mixwellRoundsChanged();
    if (id == MixwellAmount) Q_EMIT mixwellAmountChanged();
    if (id == UseUPnP) MapPort(Stored(UseUPnP).toBool());
}

bool OptionsModel::getProxySettings(const QString& host, QNetworkProxy& proxy) const
{
    std::vector<Network> ways{NET_IPV4, NET_IPV6, NET_TOR};
    if (host.endsWith(".onion", Qt::CaseInsensitive)) {
        ways = {NET_TOR};
    } else if (CNetAddr address; LookupHost(host.toUtf8(), address, false)) {
        ways = {address.IsIPv4() ? NET_IPV4 : NET_IPV6, NET_TOR};
    }
    for (const Network way : ways) {
        if (IsLimited(way)) continue;
        proxyType used;
        if (GetProxy(way, used)) {
            proxy = QNetworkProxy(QNetworkProxy::Socks5Proxy,
                                  QString::fromStdString(used.proxy.ToStringIP()),
                                  used.proxy.GetPort());
            return true;
        }
        // Tor has no way without a proxy.
        if (way == NET_TOR) continue;
        proxy = QNetworkProxy(QNetworkProxy::NoProxy);
        return true;
    }
    return false;
}

QString OptionsModel::proxyAddress(const QString& host, const QString& port)
{
    return (host.contains(':') ? '[' + host + ']' : host) + ':' + port;
}

void OptionsModel::setRestartRequired(bool required)
{
    QSettings().setValue("fRestartRequired", required);
}

bool OptionsModel::isRestartRequired() const
{
    return QSettings().value("fRestartRequired", false).toBool();
}
