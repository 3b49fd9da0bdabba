#include "util/version.h"

#include <typeinfo>

#include "util/strencodings.h"
#include "util/tinyformat.h"

// The build supplies both; a source tree without its history has neither.
#ifndef KOVA_REVISION
#define KOVA_REVISION "unknown"
#endif
#ifndef KOVA_DATE
#define KOVA_DATE "unknown"
#endif

const std::string CLIENT_NAME = "Kova Core";
const std::string CLIENT_BUILD = tinyformat::format("v%d.%d.%d", CLIENT_VERSION_MAJOR,
                                                    CLIENT_VERSION_MINOR, CLIENT_VERSION_REVISION);
const std::string CLIENT_DATE = KOVA_DATE;

std::string FormatFullVersion()
{
    return CLIENT_BUILD;
}

std::string FormatSubVersion(const std::string& name, int version,
                             const std::vector<std::string>& comments)
{
    std::string text = tinyformat::format("/%s:%d.%d.%d", name, version / 1000000,
                                          version / 10000 % 100, version / 100 % 100);
    if (version % 100) text += tinyformat::format(".%d", version % 100);
    for (std::size_t i = 0; i < comments.size(); ++i) text += (i ? "; " : "(") + comments[i];
    return text + (comments.empty() ? "/" : ")/");
}

std::string FormatFullBuildInfo()
{
    return KOVA_REVISION "@[" + CLIENT_DATE + "]";
}

uint32_t StringVersionToInt(const std::string& text)
{
    uint32_t version = 0;
    int parts = 0;
    for (std::size_t begin = 0, end = 0; end != std::string::npos; begin = end + 1) {
        end = text.find('.', begin);
        int32_t number;
        if (++parts > 3 || !ParseInt32(text.substr(begin, end - begin), &number) || number < 0 ||
            number > 255)
            throw std::bad_cast();
        version = version << 8 | static_cast<uint32_t>(number);
    }
    if (parts != 3) throw std::bad_cast();
    return version;
}

std::string IntVersionToString(uint32_t version)
{
    if (version == 0 || version >= 0x1000000) throw std::bad_cast();
    return tinyformat::format("%d.%d.%d", version >> 16, version >> 8 & 0xFF, version & 0xFF);
}

std::string SafeIntVersionToString(uint32_t version)
{
    try {
        return IntVersionToString(version);
    } catch (const std::bad_cast&) {
        return "invalid_version";
    }
}
