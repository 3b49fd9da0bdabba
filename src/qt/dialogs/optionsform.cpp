#include "qt/dialogs/optionsform.h"

#include "consensus/deployment.h"
#include "qt/util/forms.h"
#include "qt/widgets/numberbox.h"
#include "qt/widgets/qvalidatedlineedit.h"
#include "qt/widgets/qvaluecombobox.h"
#include "util/options.h"
#include "util/threads.h"

#include <QCheckBox>
#include <QDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

using GUIUtil::named;

namespace
{
constexpr int GAP = 10;
// Widgets that belong to a check box begin under its text.
constexpr int INDENT = 23;

QCheckBox* CheckBox(const char* name, const QString& text, const QString& toolTip)
{
    auto* const box = named<QCheckBox>(name, text);
    box->setToolTip(toolTip);
    return box;
}

CountBox* NewCountBox(const char* name, qint64 least, qint64 most)
{
    auto* const box = named<CountBox>(name, least, most);
    box->setMinimumWidth(96);
    return box;
}

// With the range of the node's option.
CountBox* NewCountBox(const char* name, OptionOf<int64_t> option)
{
    return NewCountBox(name, (*option).least, (*option).most);
}

QLabel* Label(const QString& name, const QString& text, QWidget* buddy = nullptr)
{
    auto* const label = named<QLabel>(name, text);
    label->setTextFormat(Qt::PlainText);
    label->setBuddy(buddy);
    return label;
}

// A field in the next row of the grid, behind its label.
QLabel* AddRow(QGridLayout* grid, const QString& text, QWidget* field)
{
    QLabel* const label = Label(field->objectName() + "Label", text, field);
    const int row = grid->count() == 0 ? 0 : grid->rowCount();
    grid->addWidget(label, row, 0);
    grid->addWidget(field, row, 1);
    return label;
}

QGridLayout* Grid(int stretchColumn)
{
    auto* const grid = new QGridLayout;
    grid->setHorizontalSpacing(GAP);
    grid->setVerticalSpacing(GAP);
    grid->setColumnStretch(stretchColumn, 1);
    return grid;
}

QVBoxLayout* Page(const char* name)
{
    auto* const layout = new QVBoxLayout(named<QWidget>(name));
    layout->setContentsMargins(0, 18, 0, 0);
    layout->setSpacing(GAP);
    return layout;
}

QWidget* Finished(QVBoxLayout* page)
{
    page->addStretch();
    return page->parentWidget();
}
}  // namespace

OptionsForm::OptionsForm(QDialog* dialog)
{
    dialog->setObjectName("OptionsDialog");
    dialog->setWindowTitle(tr("Options"));
    dialog->setModal(true);

    tabWidget = named<QTabWidget>("tabWidget");
    tabWidget->setMinimumWidth(600);
    tabWidget->addTab(mainTab(), tr("&Main"));
    tabWidget->addTab(tabWallet = walletTab(), tr("W&allet"));
    tabWidget->addTab(networkTab(), tr("&Network"));
    tabWidget->addTab(displayTab(), tr("&Display"));

    auto* const layout = new QVBoxLayout(dialog);
    layout->setContentsMargins(24, 12, 24, 20);
    layout->setSpacing(16);
    layout->addWidget(tabWidget, 1);
    layout->addWidget(overriddenOptions());
    layout->addLayout(buttons());
    okButton->setDefault(true);
}

QWidget* OptionsForm::mainTab()
{
    quenaryAtStartup =
        CheckBox("quenaryAtStartup", tr("&Start Kova Core on system login"),
                 tr("Automatically start Kova Core after logging in to the system."));
    databaseCache = NewCountBox("databaseCache", "-dbcache");
    threadsScriptVerif = NewCountBox("threadsScriptVerif", -GetNumCores(), 16);

    QGridLayout* const grid = Grid(2);
    AddRow(grid, tr("Size of &database cache"), databaseCache);
    grid->addWidget(Label("databaseCacheUnitLabel", tr("MB")), 0, 2);
    AddRow(grid, tr("Number of script &verification threads"), threadsScriptVerif)
        ->setToolTip(tr("(0 = auto, <0 = leave that many cores free)"));

    QVBoxLayout* const page = Page("tabMain");
    page->addWidget(quenaryAtStartup);
    page->addSpacing(4);
    page->addLayout(grid);
    return Finished(page);
}

QWidget* OptionsForm::walletTab()
{
    coinControlFeatures = CheckBox("coinControlFeatures", tr("Enable coin &control features"),
                                   tr("Whether to show coin control features or not."));
    showMasternodesTab =
        CheckBox("showMasternodesTab", tr("Show Masternodes Tab"),
                 tr("Show additional tab listing all your masternodes in first sub-tab<br/>and all "
                    "masternodes on the network in second sub-tab."));
    showAdvancedMWUI =
        CheckBox("showAdvancedMWUI", tr("Enable advanced Mixwell interface"),
                 tr("Show additional information and buttons for Mixwell on overview screen."));
    lowKeysWarning = CheckBox("lowKeysWarning", tr("Warn if Mixwell is running out of keys"),
                              tr("Show a notice when Mixwell has used most keys of the last "
                                 "automatic backup and a new one was made."));
    mixwellMultiSession =
        CheckBox("mixwellMultiSession", tr("Enable Mixwell &multi-session"),
                 tr("Whether to use experimental Mixwell mode with multiple mixing sessions per "
                    "block.<br/>Note: You must use this feature carefully.<br/>Make sure you "
                    "always have recent wallet (auto)backup in a safe place!"));
    spendZeroConfChange =
        CheckBox("spendZeroConfChange", tr("&Spend unconfirmed change"),
                 tr("If you disable the spending of unconfirmed change, the change from a "
                    "transaction<br/>cannot be used until that transaction has at least one "
                    "confirmation.<br/>This also affects how your balance is computed."));
    auto* const expert = new QVBoxLayout(named<QGroupBox>("groupBox", tr("Expert")));
    expert->setSpacing(GAP);
    for (QCheckBox* box : {coinControlFeatures, showMasternodesTab, showAdvancedMWUI,
                           lowKeysWarning, mixwellMultiSession, spendZeroConfChange}) {
        expert->addWidget(box);
    }

    mixwellRounds = NewCountBox("mixwellRounds", 2, 8);
    mixwellRounds->setValue(4);
    mixwellAmount = NewCountBox("mixwellAmount", 2, 2000);
    mixwellAmount->setSingleStep(10);
    mixwellAmount->setValue(1000);
    QGridLayout* const grid = Grid(2);
    AddRow(grid, tr("Mixwell rounds to use"), mixwellRounds)
        ->setToolTip(tr("This setting determines the amount of individual masternodes that an "
                        "input will be anonymized through.<br/>More rounds of anonymization gives "
                        "a higher degree of privacy, but also costs more in fees."));
    AddRow(grid, tr("Amount of Kova to keep anonymized"), mixwellAmount)
        ->setToolTip(tr("This amount acts as a threshold to turn off Mixwell once it's reached."));

    QVBoxLayout* const page = Page("tabWallet");
    page->addWidget(expert->parentWidget());
    page->addLayout(grid);
    return Finished(page);
}

QWidget* OptionsForm::networkTab()
{
    mapPortUpnp = CheckBox("mapPortUpnp", tr("Map port using &UPnP"),
                           tr("Automatically open the Kova Core client port on the router. This "
                              "only works when your router supports UPnP and it is enabled."));
    allowIncoming = CheckBox("allowIncoming", tr("Allow incoming connections"),
                             tr("Accept connections from outside"));
    proxy.use = CheckBox("connectSocks", tr("&Connect through SOCKS5 proxy (default proxy):"),
                         tr("Connect to the Kova network through a SOCKS5 proxy."));
    torProxy.use = CheckBox(
        "connectSocksTor", tr("Use separate SOCKS5 proxy to reach peers via Tor hidden services:"),
        tr("Connect to the Kova network through a separate SOCKS5 proxy for Tor hidden services."));

    QVBoxLayout* const page = Page("tabNetwork");
    page->addWidget(mapPortUpnp);
    page->addWidget(allowIncoming);
    page->addSpacing(GAP);
    page->addWidget(proxy.use);
    page->addLayout(proxyFields(proxy, ""));
    page->addLayout(reachIndicators());
    page->addSpacing(GAP);
    page->addWidget(torProxy.use);
    page->addLayout(proxyFields(torProxy, "Tor"));
    return Finished(page);
}

QLayout* OptionsForm::proxyFields(Proxy& fields, const QString& suffix)
{
    fields.host = named<QValidatedLineEdit>("proxyIp" + suffix);
    fields.host->setToolTip(tr("IP address of the proxy (e.g. IPv4: 127.0.0.1 / IPv6: ::1)"));
    fields.host->setFixedWidth(140);
    fields.host->setEnabled(false);
    fields.port = named<QLineEdit>("proxyPort" + suffix);
    fields.port->setToolTip(tr("Port of the proxy (e.g. 9050)"));
    fields.port->setFixedWidth(60);
    fields.port->setEnabled(false);

    auto* const row = new QHBoxLayout;
    row->setContentsMargins(INDENT, 0, 0, 0);
    row->addWidget(Label("proxyIp" + suffix + "Label", tr("Proxy &IP:"), fields.host));
    row->addWidget(fields.host);
    row->addSpacing(GAP);
    row->addWidget(Label("proxyPort" + suffix + "Label", tr("&Port:"), fields.port));
    row->addWidget(fields.port);
    row->addStretch();
    return row;
}

QLayout* OptionsForm::reachIndicators()
{
    QLabel* const label = Label("proxyActiveNets", tr("Used for reaching peers via:"));
    label->setProperty("role", "caption");
    auto* const row = new QHBoxLayout;
    row->setContentsMargins(INDENT, 0, 0, 0);
    row->addWidget(label);

    const auto indicator = [row](const char* name, const QString& text) {
        QCheckBox* const box = CheckBox(name, text,
                                        tr("Shows, if the supplied default SOCKS5 proxy is used to "
                                           "reach peers via this network type."));
        box->setEnabled(false);
        row->addWidget(box);
        return box;
    };
    proxyReachIPv4 = indicator("proxyReachIPv4", tr("IPv4"));
    proxyReachIPv6 = indicator("proxyReachIPv6", tr("IPv6"));
    proxyReachTor = indicator("proxyReachTor", tr("Tor"));
    row->addStretch();
    return row;
}

QWidget* OptionsForm::displayTab()
{
    lang = named<QValueComboBox>("lang");
    lang->setToolTip(
        tr("The user interface language can be set here. This setting will take "
           "effect after restarting Kova Core."));
    QLabel* const help = GUIUtil::noteWithLink(
        "translationHelpLabel",
        tr("Language missing or translation incomplete? Help with the translations at %1"),
        deployment::TRANSLATION_SITE);
    theme = named<QValueComboBox>("theme");
    unit = named<QValueComboBox>("unit");
    unit->setToolTip(
        tr("Choose the default subdivision unit to show in the interface and when sending coins."));
    digits = named<QValueComboBox>("digits");
    thirdPartyTxUrls = named<QLineEdit>("thirdPartyTxUrls");
    thirdPartyTxUrls->setPlaceholderText("https://example.org/tx/%s");
    thirdPartyTxUrls->setToolTip(
        tr("Third party URLs (e.g. a block explorer) that appear in the transactions tab as "
           "context menu items.<br/>%s in the URL is replaced by transaction hash. Multiple URLs "
           "are separated by vertical bar |."));

    QGridLayout* const grid = Grid(1);
    QVBoxLayout* const page = Page("tabDisplay");
    page->addLayout(grid);
    AddRow(grid, tr("User Interface &language:"), lang);
    grid->addWidget(help, 1, 1);
    // There is one theme, so nothing to choose.
    AddRow(grid, tr("User Interface Theme:"), theme)->hide();
    theme->hide();
    AddRow(grid, tr("&Unit to show amounts in:"), unit);
    digitsLabel = AddRow(grid, tr("Decimal digits"), digits);
    AddRow(grid, tr("Third party transaction URLs"), thirdPartyTxUrls)
        ->setToolTip(thirdPartyTxUrls->toolTip());
    return Finished(page);
}

QWidget* OptionsForm::overriddenOptions()
{
    QLabel* const caption = Label("overriddenByCommandLineInfoLabel",
                                  tr("Active command-line options that override above options:"));
    caption->setProperty("role", "caption");
    overriddenByCommandLineLabel = Label("overriddenByCommandLineLabel", {});
    overriddenByCommandLineLabel->setWordWrap(true);

    auto* const card = new QFrame;
    card->setProperty("role", "card");
    auto* const layout = new QVBoxLayout(card);
    layout->setContentsMargins(14, GAP, 14, GAP);
    layout->setSpacing(4);
    layout->addWidget(caption);
    layout->addWidget(overriddenByCommandLineLabel);
    return card;
}

QLayout* OptionsForm::buttons()
{
    resetButton = named<QPushButton>("resetButton", tr("&Reset Options"));
    resetButton->setToolTip(tr("Reset all client options to default."));
    resetButton->setAutoDefault(false);
    statusLabel = Label("statusLabel", {});
    statusLabel->setProperty("role", "warning");
    statusLabel->setMinimumWidth(200);
    statusLabel->setWordWrap(true);
    okButton = named<QPushButton>("okButton", tr("&OK"));
    okButton->setProperty("role", "primary");
    cancelButton = named<QPushButton>("cancelButton", tr("&Cancel"));
    cancelButton->setAutoDefault(false);

    auto* const row = new QHBoxLayout;
    row->setSpacing(GAP);
    row->addWidget(resetButton);
    row->addWidget(statusLabel, 1);
    row->addWidget(okButton);
    row->addWidget(cancelButton);
    return row;
}
