#include "qt/app/splashscreen.h"

#include "node/options.h"
#include "qt/util/guiutil.h"
#include "qt/util/networkstyle.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"
#include "util/version.h"
#include "wallet/wallet.h"

#include <QCloseEvent>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

namespace
{
constexpr QSize PICTURE_SIZE(480, 540);
constexpr int TEXT_LEFT = 14;
constexpr int MAX_TITLE_WIDTH = 160;
}  // namespace

SplashScreen::SplashScreen(const NetworkStyle* networkStyle)
    : QWidget(nullptr, Qt::FramelessWindowHint),
      networkMark(networkStyle->getTitleAddText()),
      picture(":/images/" + GUIUtil::getThemeName() +
              (networkMark.isEmpty() ? "/splash" : "/splash_testnet"))
{
    setObjectName("SplashScreen");
    setWindowTitle((tr("Kova Core") + " " + networkMark).trimmed());
    setAttribute(Qt::WA_TranslucentBackground);
    setFixedSize(PICTURE_SIZE);
    move(QGuiApplication::primaryScreen()->geometry().center() - rect().center());
    subscribeToCoreSignals();
}

void SplashScreen::subscribeToCoreSignals()
{
    const auto showProgress = [this](const std::string& title, int percent) {
        showMessage(QString::fromStdString(title) + QString::number(percent) + "%");
    };
    bridge.forward(uiInterface.InitMessage,
                   [this](const std::string& text) { showMessage(QString::fromStdString(text)); });
    bridge.forward(uiInterface.ShowProgress, showProgress);
    bridge.listen(uiInterface.LoadWallet, [this, showProgress](CWallet* wallet) {
        walletBridge.forward(wallet->ShowProgress, showProgress);
    });
}

void SplashScreen::showMessage(const QString& text)
{
    message = text;
    update();
}

void SplashScreen::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    picture.paint(&painter, rect());
    paintTexts(painter);
    painter.setPen(QColor(55, 55, 55));
    painter.setFont(GUIUtil::interfaceFont(12));
    painter.drawText(rect().adjusted(5, 5, -5, -5), Qt::AlignBottom | Qt::AlignHCenter, message);
}

void SplashScreen::paintTexts(QPainter& painter) const
{
    const QString title = tr("Kova Core");
    const bool wide =
        QFontMetrics(GUIUtil::interfaceFont(28)).horizontalAdvance(title) > MAX_TITLE_WIDTH;
    const auto draw = [&](int size, int baseLine, const QString& text) {
        painter.setFont(GUIUtil::interfaceFont(wide ? size * 3 / 4 : size));
        painter.drawText(TEXT_LEFT, baseLine, text);
    };
    painter.setPen(QColor(100, 100, 100));
    draw(28, 470, title);
    draw(15, 487, tr("Version %1").arg(QString::fromStdString(FormatFullVersion())));
    draw(10, 502, QString::fromStdString(LicenseInfo()).section('\n', 0, 0));

    QFont bold = painter.font();
    bold.setBold(true);
    painter.setFont(bold);
    painter.drawText(width() - painter.fontMetrics().horizontalAdvance(networkMark) - 10,
                     height() - 25, networkMark);
}

void SplashScreen::closeEvent(QCloseEvent* event)
{
    StartShutdown();
    event->ignore();
}
