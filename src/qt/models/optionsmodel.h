#pragma once

#include <QAbstractListModel>
#include <QString>

#include <string>

class QNetworkProxy;

// The user's settings, one row each, kept in the settings store of the selected network.
//
// Made before the node starts and after its options are read: it hands the node the stored settings
// that neither command line nor configuration file have set. Window thread only.
class OptionsModel : public QAbstractListModel
{
    Q_OBJECT

public:
    enum OptionID {
        StartOnSystemStartup,
        HideTrayIcon,
        MinimizeToTray,
        UseUPnP,
        MinimizeOnClose,
        UseProxy,
        ProxyIP,
        ProxyPort,
        UseSeparateProxyTor,
        SeparateProxyTorIP,
        SeparateProxyTorPort,
        DisplayUnit,
        ThirdPartyTxUrls,
        Digits,
        Theme,
        Language,
        CoinControlFeatures,
        ThreadsScriptVerif,
        DatabaseCache,
        SpendZeroConfChange,
        ShowMasternodesTab,
        ShowAdvancedMWUI,
        LowKeysWarning,
        MixwellRounds,
        MixwellAmount,
        MixwellMultiSession,
        Listen,
        OptionRowCount,
    };

    explicit OptionsModel(QObject* parent = nullptr, bool resetSettings = false);

    // Where the data lies. These keys of the store are no options, and a reset keeps them: without
    // them the next start would make a new wallet elsewhere.
    static constexpr char DATA_DIR_KEY[] = "strDataDir";
    static constexpr char DEFAULT_DATA_DIR_KEY[] = "strDataDirDefault";
    static constexpr char MISSING_DATA_DIRS_KEY[] = "missingDataDirs";

    // Empties the store but for those, the keys of other classes too.
    static void clearStore();
    // The same, and removes the login item.
    void Reset();

    // Only the edit role has values. Writing fails only for the login item.
    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;

    // Whether a change of the setting takes effect with the next start.
    static bool needsRestart(OptionID id);

    // A null value is ignored.
    void setDisplayUnit(const QVariant& value);

    bool getHideTrayIcon() const { return fHideTrayIcon; }
    bool getMinimizeToTray() const { return fMinimizeToTray; }
    bool getMinimizeOnClose() const { return fMinimizeOnClose; }
    int getDisplayUnit() const { return nDisplayUnit; }
    QString getThirdPartyTxUrls() const { return strThirdPartyTxUrls; }
    bool getCoinControlFeatures() const { return fCoinControlFeatures; }
    bool getShowAdvancedMWUI() const { return fShowAdvancedMWUI; }
    // "-dbcache=300 -lang=de ": what was set elsewhere and so wins over the store.
    const QString& getOverriddenOptionsText() const { return overriddenOptionsText; }
    // Whether the store was emptied in this run.
    bool isSettingsReset() const { return fSettingsReset; }

    // By which of the ways that the node may take a web site is reached: the proxy that it really
    // uses, or directly, with "no proxy". False when all ways to that host are closed.
    bool getProxySettings(const QString& host, QNetworkProxy& proxy) const;

    // "127.0.0.1:9050" or "[::1]:9050", as it is stored and handed to the node.
    static QString proxyAddress(const QString& host, const QString& port);

    // Whether a stored change waits for the next start.
    void setRestartRequired(bool required);
    bool isRestartRequired() const;

Q_SIGNALS:
    void displayUnitChanged(int unit);
    void mixwellRoundsChanged();
    void mixwellAmountChanged();
    void advancedMWUIChanged(bool shown);
    void coinControlFeaturesChanged(bool enabled);
    void hideTrayIconChanged(bool hidden);

private:
    void Init(bool resetSettings);
    void handToNode(const std::string& option, const std::string& value);
    void addOverriddenOption(const std::string& option);
    void setSetting(OptionID id, const QVariant& value);
    void setProxyPart(OptionID id, const QString& text);
    // Copies a setting to where it is read while the program runs.
    void cache(OptionID id, const QVariant& value);
    void announce(OptionID id);

    bool fSettingsReset = false;
    bool fHideTrayIcon = false;
    bool fMinimizeToTray = false;
    bool fMinimizeOnClose = false;
    int nDisplayUnit = 0;
    QString strThirdPartyTxUrls;
    bool fCoinControlFeatures = false;
    bool fShowAdvancedMWUI = false;
    QString overriddenOptionsText;
};
