#pragma once

#include <QCoreApplication>

class CountBox;
class QCheckBox;
class QDialog;
class QLabel;
class QLayout;
class QLineEdit;
class QPushButton;
class QTabWidget;
class QValidatedLineEdit;
class QValueComboBox;
class QWidget;

// The widgets of the options dialog, with their texts and limits. The dialog owns them.
struct OptionsForm {
    Q_DECLARE_TR_FUNCTIONS(OptionsDialog)

public:
    explicit OptionsForm(QDialog* dialog);

    struct Proxy {
        QCheckBox* use;
        QValidatedLineEdit* host;
        QLineEdit* port;
    };

    QTabWidget* tabWidget;
    QWidget* tabWallet;

    QCheckBox* quenaryAtStartup;
    CountBox* databaseCache;
    CountBox* threadsScriptVerif;

    QCheckBox* coinControlFeatures;
    QCheckBox* showMasternodesTab;
    QCheckBox* showAdvancedMWUI;
    QCheckBox* lowKeysWarning;
    QCheckBox* mixwellMultiSession;
    QCheckBox* spendZeroConfChange;
    CountBox* mixwellRounds;
    CountBox* mixwellAmount;

    QCheckBox* mapPortUpnp;
    QCheckBox* allowIncoming;
    Proxy proxy;
    Proxy torProxy;
    QCheckBox* proxyReachIPv4;
    QCheckBox* proxyReachIPv6;
    QCheckBox* proxyReachTor;

    QValueComboBox* lang;
    QValueComboBox* theme;
    QValueComboBox* unit;
    QLabel* digitsLabel;
    QValueComboBox* digits;
    QLineEdit* thirdPartyTxUrls;

    QLabel* overriddenByCommandLineLabel;
    QLabel* statusLabel;
    QPushButton* resetButton;
    QPushButton* okButton;
    QPushButton* cancelButton;

private:
    QWidget* mainTab();
    QWidget* walletTab();
    QWidget* networkTab();
    QWidget* displayTab();
    // The suffix ends the object names of the two fields.
    QLayout* proxyFields(Proxy& fields, const QString& suffix);
    QLayout* reachIndicators();
    QWidget* overriddenOptions();
    QLayout* buttons();
};
