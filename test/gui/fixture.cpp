#include "gui/fixture.h"

#include "chain/synchooks.h"
#include "qt/app/application.h"
#include "qt/app/startup.h"
#include "qt/models/clientmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/window/modaloverlay.h"
#include "qt/window/quenarygui.h"
#include "qt/window/walletview.h"
#include "rpc/client.h"
#include "rpc/json/write.h"
#include "rpc/server.h"
#include "util/args.h"
#include "util/process.h"

#include <QAbstractButton>
#include <QAction>
#include <QCheckBox>
#include <QDeadlineTimer>
#include <QDir>
#include <QMessageBox>
#include <QProgressDialog>
#include <QRadioButton>
#include <QSettings>
#include <QTest>

#include <future>

namespace
{
constexpr int PATIENCE_MILLIS = 240'000;
// Rewards can be spent once they are 100 blocks deep.
constexpr int BLOCKS_FOR_COINS = 130;

void Require(bool condition, const char* what)
{
    if (!condition) throw std::runtime_error(std::string("Waited in vain for ") + what);
}

void ExpectUsable(const QWidget* widget)
{
    EXPECT_TRUE(widget->isVisible() && widget->isEnabled())
        << widget->objectName().toStdString() << " is hidden or disabled";
}

// The settings of both names: that before the network is known, and the test networks'.
void StoreSettings(const QVariantMap& settings)
{
    for (const char* name : {"Kova-Qt", "Kova-Qt-testnet"}) {
        QSettings store("Kova", name);
        for (const QString& key : settings.keys()) store.setValue(key, settings[key]);
    }
}

// The dialog that the user must answer first, or else a box that no caller waits for.
QWidget* OpenDialog()
{
    if (QWidget* const modal = QApplication::activeModalWidget()) return modal;
    for (QWidget* const widget : QApplication::topLevelWidgets()) {
        const auto* const box = qobject_cast<QMessageBox*>(widget);
        if (box && box->isVisible() && !box->buttons().isEmpty()) return widget;
    }
    return nullptr;
}
}  // namespace

void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

GuiTest::GuiTest()
{
    isolate();
}

GuiTest::~GuiTest() = default;

void GuiTest::isolate()
{
    QDir(home.path()).mkdir("data");
    for (const char* name :
         {"HOME", "TMPDIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
        qputenv(name, home.path().toUtf8());
    }
    for (const char* name : {"LANGUAGE", "QT_QPA_PLATFORMTHEME", "QT_SCALE_FACTOR"}) {
        qunsetenv(name);
    }
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_FONT_DPI", "96");  // a scale of 1
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    qputenv("LC_ALL", "C.UTF-8");
}

void GuiTest::TearDown()
{
    EXPECT_TRUE(expectedDialogs.empty()) << "an expected dialog never came";
    stop();
    application.reset();
}

std::optional<int> GuiTest::launch(const std::vector<std::string>& options)
{
    heightsInForce.emplace(heights);
    StoreSettings(settings);
    arguments = {"kova-qt",   "-regtest",       "-datadir=" + path("data").toStdString(),
                 "-listen=0", "-listenonion=0", "-dnsseed=0",
                 "-upnp=0",   "-keypool=5",     "-createwalletbackups=0"};
    arguments.insert(arguments.end(), options.begin(), options.end());
    for (std::string& argument : arguments) argv.push_back(argument.data());
    argc = static_cast<int>(argv.size());
    argv.push_back(nullptr);

    SetupEnvironment();
    ParseParameters(argc, argv.data());
    application = std::make_unique<QuenaryApplication>(argc, argv.data());
    watchDialogs();
    if (const auto exitCode = PrepareStart(*application, argc, argv.data())) return exitCode;
    application->requestInitialize();
    running = true;
    return std::nullopt;
}

void GuiTest::start(const std::vector<std::string>& options)
{
    Require(!launch(options), "the program to start");
    Require(waitUntil([&] { return window()->isVisible() || quitRequested(); }) &&
                window()->isVisible(),
            "the main window");
    // The offscreen platform's small screen has maximised it.
    window()->showNormal();
    window()->resize(1148, 690);
    window()->activateWindow();
}

void GuiTest::startWithCoins(const std::vector<std::string>& options)
{
    start(options);
    mine(BLOCKS_FOR_COINS);
    finishSync();
    const double coins = rpc("getbalance").get_real();
    Require(waitUntil([&] {
                return qFuzzyCompare(double(walletModel()->getBalances().balance) / COIN, coins) &&
                       !window()->findChild<ModalOverlay*>()->isVisible();
            }),
            "the balance");
}

bool GuiTest::quitRequested() const
{
    // A request to quit keeps every later event loop from running.
    QEventLoop loop;
    QTimer::singleShot(0, &loop, &QEventLoop::quit);
    return loop.exec() != 0;
}

void GuiTest::stop()
{
    if (std::exchange(running, false)) application->shutDown();
}

QuenaryGUI* GuiTest::window() const
{
    return application->getWindow();
}

QObject* GuiTest::root() const
{
    return window();
}

ClientModel* GuiTest::clientModel() const
{
    return application->getClientModel();
}

WalletModel* GuiTest::walletModel() const
{
    return application->getWalletModel();
}

UniValue GuiTest::rpc(const std::string& method, const std::vector<std::string>& words)
{
    auto result = std::async(std::launch::async, [&] {
        try {
            return ParseNonRFCJSONValue(
                WriteJSON(tableRPC.execute(method, RPCConvertValues(method, words))));
        } catch (const UniValue& error) {
            throw std::runtime_error(method + ": " + error.write());
        }
    });
    while (result.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready) {
        QCoreApplication::processEvents();
    }
    // The signals of the command reach the models, however quick it was.
    QCoreApplication::processEvents();
    return result.get();
}

void GuiTest::mine(int blocks)
{
    rpc("generate", {std::to_string(blocks)});
}

void GuiTest::finishSync()
{
    while (!IsFullySynced()) rpc("mnsync", {"next"});
    QCoreApplication::processEvents();
}

std::string GuiTest::newAddress()
{
    return rpc("getnewaddress").get_str();
}

bool GuiTest::waitUntil(const std::function<bool()>& condition)
{
    const QDeadlineTimer deadline(PATIENCE_MILLIS);
    while (!condition()) {
        if (deadline.hasExpired()) return false;
        QTest::qWait(10);
    }
    return true;
}

QWidget* GuiTest::gotoPage(const QString& name)
{
    trigger(name);
    QCoreApplication::processEvents();
    return window()->findChild<WalletView*>()->currentWidget();
}

void GuiTest::trigger(const QString& name)
{
    QAction* action = find<QAction>(name + "Action");
    EXPECT_TRUE(action->isEnabled()) << name.toStdString() << " is disabled";
    action->trigger();
}

void GuiTest::click(QWidget* widget)
{
    ExpectUsable(widget);
    // These answer only at their mark and text.
    const bool marked = qobject_cast<QCheckBox*>(widget) || qobject_cast<QRadioButton*>(widget);
    QTest::mouseClick(widget, Qt::LeftButton, {},
                      marked ? QPoint(6, widget->height() / 2) : widget->rect().center());
}

void GuiTest::type(QWidget* field, const QString& text)
{
    while (field->focusProxy()) field = field->focusProxy();
    ExpectUsable(field);
    field->setFocus();
    QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(field, Qt::Key_Delete);
    for (const QChar character : text) {
        QTest::sendKeyEvent(QTest::Click, field, Qt::Key_unknown, QString(character), {});
    }
}

void GuiTest::expectDialog(std::function<void(QWidget*)> handler)
{
    expectedDialogs.push_back(std::move(handler));
}

void GuiTest::expectBox(const QString& textPart, const QString& button)
{
    expectDialog([=](QWidget* dialog) {
        auto* box = qobject_cast<QMessageBox*>(dialog);
        ASSERT_TRUE(box) << "expected a box with: " << textPart.toStdString();
        const QString text = box->text() + "\n" + box->informativeText();
        EXPECT_TRUE(text.contains(textPart)) << "the box says: " << text.toStdString();
        EXPECT_TRUE(waitUntil([&] {
            for (QAbstractButton* offered : box->buttons()) {
                if (offered->isEnabled() &&
                    (button.isEmpty() || offered->text().remove('&') == button)) {
                    offered->click();
                    return true;
                }
            }
            return false;
        })) << "the box has no button "
            << button.toStdString();
    });
}

bool GuiTest::waitForDialogs()
{
    return waitUntil([&] { return expectedDialogs.empty() && dialogsInHand == 0; });
}

void GuiTest::watchDialogs()
{
    const auto handle = [this] {
        const QPointer<QWidget> dialog = OpenDialog();
        if (!dialog || dialog->property("inHand").toBool() ||
            qobject_cast<QProgressDialog*>(dialog))
            return;
        if (expectedDialogs.empty()) {
            if (auto* box = qobject_cast<QMessageBox*>(dialog)) {
                ADD_FAILURE() << "unexpected box: " << box->text().toStdString();
                box->reject();
            }
            return;
        }
        const auto handler = std::move(expectedDialogs.front());
        expectedDialogs.pop_front();
        dialog->setProperty("inHand", true);
        ++dialogsInHand;
        EXPECT_NO_THROW(handler(dialog));
        --dialogsInHand;
        if (!dialog) return;
        dialog->setProperty("inHand", false);
        // A handler that gave up must not leave the test hanging.
        if (HasFailure()) dialog->hide();
    };
    // Queued, since a timer does not fire again while a handler, which may open a dialog, runs.
    auto* timer = new QTimer(application.get());
    QObject::connect(timer, &QTimer::timeout, timer, handle, Qt::QueuedConnection);
    timer->start(10);
}

void GuiTest::screenshot(const QString& name, QWidget* widget)
{
    // Layouts settle over a few rounds of events.
    for (int round = 0; round < 3; ++round) QCoreApplication::processEvents();
    const QPixmap picture = (widget ? widget : window())->grab();
    const QString folder = qEnvironmentVariable("KOVA_SCREENSHOTS");
    if (folder.isEmpty()) return;
    QDir().mkpath(folder);
    EXPECT_TRUE(picture.save(folder + "/" + name + ".png"));
}
