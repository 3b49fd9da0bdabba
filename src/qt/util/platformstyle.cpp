#include "qt/util/platformstyle.h"

#include "util/options.h"

#include <QApplication>
#include <QImage>
#include <QPalette>
#include <QPixmap>

namespace
{
constexpr struct {
    const char* name;
    bool imagesOnButtons;
    bool colorizeIcons;
    bool useExtraSpacing;
} PLATFORMS[] = {
    {"macosx", false, false, true},
    {"windows", true, false, false},
    {"other", true, false, false},
};

QPixmap Recoloured(QImage image, const QColor& color)
{
    image.convertTo(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            row[x] = qRgba(color.red(), color.green(), color.blue(), qAlpha(row[x]));
        }
    }
    return QPixmap::fromImage(image);
}
}  // namespace

const PlatformStyle& PlatformStyle::chosen()
{
    static const std::unique_ptr<const PlatformStyle> style = [] {
        auto named = instantiate(QString::fromStdString(GetTextOption("-uiplatform")));
        return named ? std::move(named) : instantiate("other");
    }();
    return *style;
}

std::unique_ptr<const PlatformStyle> PlatformStyle::instantiate(const QString& platformId)
{
    for (const auto& platform : PLATFORMS) {
        if (platformId != platform.name) continue;
        return std::make_unique<const PlatformStyle>(platform.name, platform.imagesOnButtons,
                                                     platform.colorizeIcons,
                                                     platform.useExtraSpacing);
    }
    return nullptr;
}

PlatformStyle::PlatformStyle(const QString& name, bool imagesOnButtons, bool colorizeIcons,
                             bool useExtraSpacing)
    : name(name),
      imagesOnButtons(imagesOnButtons),
      colorizeIcons(colorizeIcons),
      useExtraSpacing(useExtraSpacing)
{
    if (!colorizeIcons) return;
    const QPalette palette = QApplication::palette();
    const QColor textColor = palette.color(QPalette::WindowText);

    // Of the two colours of a selection, the one that is more like the text.
    const auto distance = [&](const QColor& c) {
        return qAbs(c.lightness() - textColor.lightness());
    };
    const QColor highlight = palette.color(QPalette::Highlight);
    const QColor highlightedText = palette.color(QPalette::HighlightedText);
    singleColor = distance(highlight) < distance(highlightedText) ? highlight : highlightedText;
}

QIcon PlatformStyle::SingleColorIcon(const QString& filename) const
{
    return colorizeIcons ? QIcon(Recoloured(QImage(filename), singleColor)) : QIcon(filename);
}

QIcon PlatformStyle::SingleColorIcon(const QIcon& icon) const
{
    if (!colorizeIcons) return icon;
    QIcon result;
    for (const QSize& size : icon.availableSizes()) {
        result.addPixmap(Recoloured(icon.pixmap(size).toImage(), singleColor));
    }
    return result;
}
