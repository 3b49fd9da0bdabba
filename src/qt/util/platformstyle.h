#pragma once

#include <QColor>
#include <QIcon>
#include <QString>

#include <memory>

// The part of the look that follows the habits of a desktop. Window thread only.
class PlatformStyle
{
public:
    // That of all windows: what -uiplatform names, or "other" for an unknown name.
    static const PlatformStyle& chosen();

    // For "macosx", "windows" or "other"; null for any other.
    static std::unique_ptr<const PlatformStyle> instantiate(const QString& platformId);

    PlatformStyle(const QString& name, bool imagesOnButtons, bool colorizeIcons,
                  bool useExtraSpacing);

    const QString& getName() const { return name; }
    bool getImagesOnButtons() const { return imagesOnButtons; }
    bool getUseExtraSpacing() const { return useExtraSpacing; }

    // In the single colour where the style colours icons, otherwise unchanged.
    QIcon SingleColorIcon(const QString& filename) const;
    QIcon SingleColorIcon(const QIcon& icon) const;

private:
    QString name;
    bool imagesOnButtons;
    bool colorizeIcons;
    bool useExtraSpacing;
    QColor singleColor = Qt::black;
};
