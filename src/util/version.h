// The client's name, version and build, and the texts made of them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

constexpr int CLIENT_VERSION_MAJOR = 2;
constexpr int CLIENT_VERSION_MINOR = 6;
constexpr int CLIENT_VERSION_REVISION = 2;
constexpr int CLIENT_VERSION_BUILD = 0;

// Also the stream version of everything written to files and databases.
constexpr int CLIENT_VERSION = 1000000 * CLIENT_VERSION_MAJOR + 10000 * CLIENT_VERSION_MINOR +
                               100 * CLIENT_VERSION_REVISION + CLIENT_VERSION_BUILD;

extern const std::string CLIENT_NAME;   // "Kova Core"
extern const std::string CLIENT_BUILD;  // "v2.6.2"
extern const std::string CLIENT_DATE;   // "2000-01-31 23:59:59 +0000"

std::string FormatFullVersion();

// The user agent sent to peers, as in "/Kova Core:2.6.2(comment; comment)/".
std::string FormatSubVersion(const std::string& name, int version,
                             const std::vector<std::string>& comments);

// The source revision and the build date, for the about box.
std::string FormatFullBuildInfo();

// Dotted versions of three numbers from 0 to 255, packed into 24 bits. Both directions throw
// std::bad_cast for anything else, and 0 is not a version; the safe form gives "invalid_version".
uint32_t StringVersionToInt(const std::string& text);
std::string IntVersionToString(uint32_t version);
std::string SafeIntVersionToString(uint32_t version);
