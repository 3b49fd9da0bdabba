#include "qt/models/optionsmodel.h"

#include "connections/local.h"
#include "consensus/chainparams.h"
#include "mixwell/client.h"
#include "net/netbase.h"
#include "qt/dialogs/optionsdialog.h"
#include "qt/platform/desktop.h"
#include "qt/widgets/numberbox.h"
#include "qt/widgets/qvaluecombobox.h"
#include "unit/qt/helpers.h"
#include "util/args.h"

#include <QAbstractItemModelTester>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QNetworkProxy>
#include <QPushButton>
#include <QSettings>
#include <QTabWidget>

namespace
{
using O = OptionsModel;

class Options : public testing::Test
{
protected:
    Options()
    {
        SelectParams("main");
        settings.clear();
    }
    ~Options() override
    {
        settings.clear();
        Start();
        ParseParameters(0, nullptr);
    }

    // As the program starts, with that command line.
    void Start(std::vector<const char*> arguments = {})
    {
        dialog.reset();
        arguments.insert(arguments.begin(), "kova-qt");
        ParseParameters(static_cast<int>(arguments.size()), arguments.data());
        model = std::make_unique<OptionsModel>();
    }
    QString Get(O::OptionID row) { return model->index(row).data(Qt::EditRole).toString(); }
    void Set(O::OptionID row, const QVariant& value) { model->setData(model->index(row), value); }

    void Open(bool wallet = true)
    {
        if (!model) Start();
        dialog = std::make_unique<OptionsDialog>(nullptr, wallet);
        dialog->setModel(model.get());
        dialog->show();
    }
    template <typename Widget>
    Widget* Find(const char* name)
    {
        return dialog->findChild<Widget*>(name);
    }
    QString Status() { return Find<QLabel>("statusLabel")->text(); }
    void Ok() { Find<QPushButton>("okButton")->click(); }

    QSettings settings;
    std::unique_ptr<OptionsModel> model;
    std::unique_ptr<OptionsDialog> dialog;
};

TEST_F(Options, AFirstStartWritesTheDefaultsAndHandsThemToTheNode)
{
    settings.setValue("nAnonymizeKovaAmount", 50);
    Start();
    QAbstractItemModelTester tester(model.get(),
                                    QAbstractItemModelTester::FailureReportingMode::Fatal);
    EXPECT_EQ(settings.allKeys().size(), 26);
    EXPECT_EQ(GetArg("-dbcache", ""), "100");
    EXPECT_EQ(GetArg("-listen", ""), "1");
    EXPECT_EQ(GetArg("-mixwellamount", ""), "50");
    EXPECT_EQ(mixwellClient.nMixwellAmount, 50);
    EXPECT_FALSE(IsArgSet("-proxy"));
    EXPECT_EQ(model->getOverriddenOptionsText(), "");
}

TEST_F(Options, TheCommandLineWinsAndIsListed)
{
    Start({"-lang=de", "-proxy=1.2.3.4", "-dbcache=300"});
    EXPECT_EQ(GetArg("-dbcache", ""), "300");
    EXPECT_EQ(Get(O::DatabaseCache), "100");
    Open();
    EXPECT_EQ(Find<QLabel>("overriddenByCommandLineLabel")->text(),
              "-dbcache=300 -proxy=1.2.3.4 -lang=de ");
}

TEST_F(Options, OnlySomeChangesNeedARestart)
{
    settings.setValue("fShowMasternodesTab", 3);
    const std::tuple<O::OptionID, QVariant, bool> cases[] = {
        {O::ProxyPort, "9050", false},
        {O::ProxyPort, "9150", true},
        {O::Digits, 2, false},
        {O::Digits, "5", true},
        {O::LowKeysWarning, false, false},
        {O::MixwellRounds, 4, false},
        {O::ShowMasternodesTab, true, false},
        {O::ThirdPartyTxUrls, "https://example.org/%s", true},
    };
    for (const auto& [row, value, restart] : cases) {
        Start();
        Set(row, value);
        EXPECT_EQ(Get(row), value.toString());
        EXPECT_EQ(model->isRestartRequired(), restart) << row;
    }
    const QSignalSpy rounds(model.get(), &O::mixwellRoundsChanged);
    Set(O::MixwellRounds, 4);
    Set(O::MixwellRounds, 6);
    EXPECT_EQ(rounds.size(), 1);
    EXPECT_EQ(mixwellClient.nMixwellRounds, 6);
}

TEST_F(Options, AHiddenTrayIconTakesNoWindow)
{
    settings.setValue("fHideTrayIcon", true);
    settings.setValue("fMinimizeToTray", true);
    Start();
    EXPECT_FALSE(model->getMinimizeToTray());
    EXPECT_EQ(Get(O::MinimizeToTray), "false");
}

TEST_F(Options, TheDialogStoresOnlyOnOk)
{
    Open();
    EXPECT_EQ(Status(), "");
    Ok();
    EXPECT_FALSE(model->isRestartRequired());

    Open();
    Find<CountBox>("databaseCache")->setValue(300);
    EXPECT_EQ(Status(), "This change would require a client restart.");
    QTest::keyClick(Find<CountBox>("databaseCache"), Qt::Key_Escape);
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(Get(O::DatabaseCache), "100");

    Open();
    Find<CountBox>("databaseCache")->setValue(300);
    Find<QCheckBox>("coinControlFeatures")->click();
    Find<QCheckBox>("quenaryAtStartup")->click();
    Find<QValueComboBox>("lang")->setValue("zh_TW");
    Ok();
    EXPECT_TRUE(model->getCoinControlFeatures());
    EXPECT_TRUE(GUIUtil::GetStartOnSystemStartup());
    Open(false);
    EXPECT_EQ(Find<QTabWidget>("tabWidget")->count(), 3);
    EXPECT_EQ(Status(), "Client restart required to activate changes.");
    Start();
    EXPECT_EQ(GetArg("-dbcache", "") + GetArg("-lang", ""), "300zh_TW");

    settings.setValue("strDataDir", "/mine");
    settings.setValue("fUseProxy", true);
    settings.setValue("addrProxy", "127.0.0.1:9150");
    QString answer = "Cancel";
    const Answering<QMessageBox> answering([&](QMessageBox& box) {
        EXPECT_TRUE(box.text().contains("no longer uses the proxy 127.0.0.1:9150"));
        Press(box, answer);
    });
    Open();
    Find<QPushButton>("resetButton")->click();
    EXPECT_FALSE(model->isSettingsReset());
    answer = "Yes";
    // Inside a loop of the application's, which the reset ends.
    QTimer::singleShot(0, Find<QPushButton>("resetButton"), &QPushButton::click);
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_TRUE(model->isSettingsReset());
    EXPECT_EQ(settings.allKeys(), QStringList("strDataDir"));
    EXPECT_FALSE(GUIUtil::GetStartOnSystemStartup());
}

TEST_F(Options, ANumberThatDoesNotFitIsNotStored)
{
    Open();
    auto* const amount = Find<CountBox>("mixwellAmount");
    for (const auto& [keys, fits] : {std::pair{"5000", false}, {"1,5", false}, {"500", true}}) {
        amount->selectAll();
        QTest::keyClicks(amount, keys);
        EXPECT_EQ(amount->text(), keys);
        EXPECT_EQ(Find<QPushButton>("okButton")->isEnabled(), fits);
        EXPECT_EQ(Status() == "Wallet: Enter a whole number from 2 to 2000.", !fits);
    }
    Ok();
    EXPECT_EQ(Get(O::MixwellAmount), "500");
}

TEST_F(Options, AProxyThatIsAcceptedLetsTheNodeStart)
{
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"127.0.0.1", "9150", "127.0.0.1:9150", "restart"},
        {"::1", "9050", "[::1]:9050", "restart"},
        {"", "9050", nullptr, "address"},
        {"localhost", "9050", nullptr, "address"},
        {"0.0.0.0", "9050", nullptr, "address"},
        {"127.0.0.1:80", "9050", nullptr, "address"},
        {"127.0.0.1", "70000", nullptr, "port"},
        {"127.0.0.1", "1,080", nullptr, "port"},
        {"127.0.0.1", "", nullptr, "port"},
    };
    for (const auto& [suffix, option] : {std::pair("", "-proxy"), {"Tor", "-onion"}}) {
        for (const auto& [host, port, stored, said] : cases) {
            SCOPED_TRACE(std::string(option) + " " + host + " " + port);
            settings.clear();
            Start();
            Open();
            auto* const use = Find<QCheckBox>(QByteArray("connectSocks") + suffix);
            use->click();
            Find<QLineEdit>(QByteArray("proxyIp") + suffix)->setText(host);
            auto* const portField = Find<QLineEdit>(QByteArray("proxyPort") + suffix);
            portField->setText(port);
            EXPECT_TRUE(Status().contains(said)) << Status().toStdString();
            EXPECT_EQ(portField->styleSheet() != "", QString(said) == "port");
            EXPECT_EQ(Find<QPushButton>("okButton")->isEnabled(), stored != nullptr);
            if (!stored) use->click();
            EXPECT_EQ(portField->styleSheet(), "");
            Ok();
            EXPECT_EQ(dialog->result(), QDialog::Accepted);

            Start();
            EXPECT_EQ(GetArg(option, ""), stored ? stored : "");
            EXPECT_EQ(Get(*suffix ? O::SeparateProxyTorIP : O::ProxyIP), host);
        }
    }
}

// Proxies stay for the whole process, so this comes before they are set.
TEST_F(Options, AWebSiteIsReachedOnlyByWaysThatAreOpenToTheNode)
{
    Start();
    const auto wayTo = [&](const char* host, const std::set<Network>& closed) {
        for (const Network network : {NET_IPV4, NET_IPV6, NET_TOR}) {
            SetLimited(network, closed.contains(network));
        }
        QNetworkProxy proxy;
        if (!model->getProxySettings(host, proxy)) return QString("none");
        return proxy.type() == QNetworkProxy::NoProxy ? "direct" : QString::number(proxy.port());
    };
    const std::set<Network> onlyTor{NET_IPV4, NET_IPV6};
    EXPECT_EQ(wayTo("shop.example", {}), "direct");
    EXPECT_EQ(wayTo("127.0.0.1", {NET_IPV6}), "direct");
    EXPECT_EQ(wayTo("127.0.0.1", {NET_IPV4}), "none");
    EXPECT_EQ(wayTo("::1", {NET_IPV4}), "direct");
    EXPECT_EQ(wayTo("shop.onion", {}), "none");
    EXPECT_EQ(wayTo("shop.example", onlyTor), "none");

    SetProxy(NET_TOR, proxyType(LookupNumeric("127.0.0.1:9150")));
    EXPECT_EQ(wayTo("shop.example", {}), "direct");
    EXPECT_EQ(wayTo("shop.onion", {}), "9150");
    EXPECT_EQ(wayTo("shop.onion", {NET_TOR}), "none");
    for (const char* host : {"shop.example", "127.0.0.1", "::1"}) {
        EXPECT_EQ(wayTo(host, onlyTor), "9150");
    }
    wayTo("", {});
}

TEST_F(Options, TheNodesOwnProxyIsShown)
{
    SetProxy(NET_IPV4, proxyType(LookupNumeric("127.0.0.1:9050")));
    SetProxy(NET_TOR, proxyType(LookupNumeric("127.0.0.1:9150")));
    Open();
    EXPECT_TRUE(Find<QCheckBox>("proxyReachIPv4")->isChecked());
    EXPECT_FALSE(Find<QCheckBox>("proxyReachIPv6")->isChecked());
    EXPECT_FALSE(Find<QCheckBox>("proxyReachTor")->isChecked());
    QNetworkProxy proxy;
    EXPECT_TRUE(model->getProxySettings("shop.example", proxy));
    EXPECT_EQ(proxy, QNetworkProxy(QNetworkProxy::Socks5Proxy, "127.0.0.1", 9050));
}

TEST_F(Options, TheDigitsFollowTheUnit)
{
    settings.setValue("nDisplayUnit", 1);
    settings.setValue("digits", 8);
    Open();
    auto* const digits = Find<QValueComboBox>("digits");
    EXPECT_EQ(digits->count(), 4);
    EXPECT_EQ(digits->currentText(), "5");
    for (const auto& [unit, shown] : {std::pair(0, "5"), {2, "2"}, {3, ""}, {0, "2"}, {3, ""}}) {
        Find<QValueComboBox>("unit")->setValue(unit);
        EXPECT_EQ(digits->currentText(), shown);
        EXPECT_EQ(digits->isHidden(), unit == 3);
    }
    const QSignalSpy units(model.get(), &O::displayUnitChanged);
    Ok();
    EXPECT_EQ(units.value(0), QVariantList{3});
    EXPECT_EQ(Get(O::Digits), "5");
}
}  // namespace
