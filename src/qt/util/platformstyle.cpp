#include "qt/util/platformstyle.h"

#include "util/options.h"

#include <algorithm>

namespace
{
constexpr PlatformStyle PLATFORMS[] = {
    {"macosx", false, true},
    {"windows", true, false},
    {"other", true, false},
};
}  // namespace

const PlatformStyle& PlatformStyle::chosen()
{
    static const PlatformStyle* const named =
        instantiate(QString::fromStdString(GetTextOption("-uiplatform")));
    return named ? *named : *instantiate("other");
}

const PlatformStyle* PlatformStyle::instantiate(const QString& platformId)
{
    const auto* const found = std::ranges::find(PLATFORMS, platformId, &PlatformStyle::getName);
    return found == std::end(PLATFORMS) ? nullptr : found;
}
