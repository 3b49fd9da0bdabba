#include "qt/platform/freedesktopimage.h"

#include <QDBusArgument>
#include <QDBusMetaType>
#include <QImage>

FreedesktopImage::FreedesktopImage(const QImage& image)
    : width(image.width()), height(image.height()), stride(4 * width)
{
    const QImage bytes = image.convertToFormat(QImage::Format_RGBA8888);
    for (int y = 0; y < height; ++y) {
        pixels.append(reinterpret_cast<const char*>(bytes.constScanLine(y)), stride);
    }
}

QVariant FreedesktopImage::toVariant(const QImage& image)
{
    qDBusRegisterMetaType<FreedesktopImage>();
    return QVariant::fromValue(FreedesktopImage(image));
}

QDBusArgument& operator<<(QDBusArgument& argument, const FreedesktopImage& image)
{
    argument.beginStructure();
    argument << image.width << image.height << image.stride << image.hasAlpha << image.bitsPerSample
             << image.channels << image.pixels;
    argument.endStructure();
    return argument;
}

const QDBusArgument& operator>>(const QDBusArgument& argument, FreedesktopImage& image)
{
    argument.beginStructure();
    argument >> image.width >> image.height >> image.stride >> image.hasAlpha >>
        image.bitsPerSample >> image.channels >> image.pixels;
    argument.endStructure();
    return argument;
}
