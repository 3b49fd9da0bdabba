#pragma once

#include <QString>

// The part of the look that follows the habits of a desktop. Window thread only.
class PlatformStyle
{
public:
    // That of all windows: what -uiplatform names, or "other" for an unknown name.
    static const PlatformStyle& chosen();

    // For "macosx", "windows" or "other"; null for any other.
    static const PlatformStyle* instantiate(const QString& platformId);

    constexpr PlatformStyle(const char* name, bool imagesOnButtons, bool useExtraSpacing)
        : name(name), imagesOnButtons(imagesOnButtons), useExtraSpacing(useExtraSpacing)
    {
    }

    QString getName() const { return name; }
    bool getImagesOnButtons() const { return imagesOnButtons; }
    bool getUseExtraSpacing() const { return useExtraSpacing; }

private:
    const char* name;
    bool imagesOnButtons;
    bool useExtraSpacing;
};
