#pragma once

#include <QByteArray>
#include <QMetaType>
#include <QVariant>

class QDBusArgument;
class QImage;

// An image as the desktop's notification service takes it; on the bus (iiibiiay).
struct FreedesktopImage {
    FreedesktopImage() = default;
    explicit FreedesktopImage(const QImage& image);

    // Ready to be sent.
    static QVariant toVariant(const QImage& image);

    int width = 0;
    int height = 0;
    int stride = 0;
    bool hasAlpha = true;
    int bitsPerSample = 8;
    int channels = 4;
    QByteArray pixels;  // red, green, blue, alpha
};

QDBusArgument& operator<<(QDBusArgument& argument, const FreedesktopImage& image);
const QDBusArgument& operator>>(const QDBusArgument& argument, FreedesktopImage& image);

Q_DECLARE_METATYPE(FreedesktopImage)
