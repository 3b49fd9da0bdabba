#pragma once

#include <QIcon>
#include <QString>

#include <memory>

class QImage;

// What tells the windows of one network from those of another.
class NetworkStyle
{
public:
    // For "main", "test" or "regtest"; null for any other. Gives the application the network's
    // name, and with it the network's settings store.
    static std::unique_ptr<const NetworkStyle> instantiate(const QString& networkId);

    const QIcon& getAppIcon() const { return appIcon; }
    const QIcon& getTrayAndWindowIcon() const { return trayAndWindowIcon; }
    // "[testnet]"; empty on the main network.
    const QString& getTitleAddText() const { return titleAddText; }

    static void rotateColors(QImage& image, int hueShift, int saturationReduction);

private:
    NetworkStyle(const QString& appName, int hueShift, int saturationReduction,
                 const char* titleAddText);

    QIcon appIcon;
    QIcon trayAndWindowIcon;
    QString titleAddText;
};
