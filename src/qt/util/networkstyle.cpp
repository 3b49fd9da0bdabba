#include "qt/util/networkstyle.h"

#include "qt/util/guiutil.h"

#include <QApplication>
#include <QImage>
#include <QPixmap>

#include <algorithm>

namespace
{
constexpr struct {
    const char* id;
    const char* appName;
    int hueShift;
    int saturationReduction;
    const char* titleAddText;
} NETWORKS[] = {
    {"main", "Kova-Qt", 0, 0, ""},
    {"test", "Kova-Qt-testnet", 190, 20, QT_TRANSLATE_NOOP("SplashScreen", "[testnet]")},
    {"regtest", "Kova-Qt-testnet", 160, 30, QT_TRANSLATE_NOOP("SplashScreen", "[regtest]")},
};
}  // namespace

std::unique_ptr<const NetworkStyle> NetworkStyle::instantiate(const QString& networkId)
{
    for (const auto& network : NETWORKS) {
        if (networkId != network.id) continue;
        return std::unique_ptr<const NetworkStyle>(new NetworkStyle(
            network.appName, network.hueShift, network.saturationReduction, network.titleAddText));
    }
    return nullptr;
}

NetworkStyle::NetworkStyle(const QString& appName, int hueShift, int saturationReduction,
                           const char* titleAddText)
    : titleAddText(QApplication::translate("SplashScreen", titleAddText))
{
    QApplication::setApplicationName(appName);
    GUIUtil::migrateQtSettings();

    QImage image(":/icons/quenary");
    if (hueShift != 0 && saturationReduction != 0) {
        rotateColors(image, hueShift, saturationReduction);
    }
    const QPixmap pixmap = QPixmap::fromImage(image);
    appIcon = QIcon(pixmap);
    trayAndWindowIcon =
        QIcon(pixmap.scaled(256, 256, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

void NetworkStyle::rotateColors(QImage& image, int hueShift, int saturationReduction)
{
    image.convertTo(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const QColor old(row[x]);
            row[x] = QColor::fromHsl((old.hslHue() + hueShift + 360) % 360,
                                     std::max(old.hslSaturation() - saturationReduction, 0),
                                     old.lightness(), qAlpha(row[x]))
                         .rgba();
        }
    }
}
