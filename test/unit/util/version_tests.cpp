#include "util/version.h"

#include <gtest/gtest.h>

#include <typeinfo>

TEST(Version, UserAgent)
{
    EXPECT_EQ(FormatSubVersion(CLIENT_NAME, CLIENT_VERSION, {}), "/Kova Core:2.6.2/");
    EXPECT_EQ(FormatSubVersion(CLIENT_NAME, 2060201, {"a", "b"}), "/Kova Core:2.6.2.1(a; b)/");
    EXPECT_EQ(FormatSubVersion("x", 12345678, {}), "/x:12.34.56.78/");
    EXPECT_EQ(FormatFullVersion(), "v2.6.2");
}

TEST(Version, PackedVersions)
{
    const std::pair<const char*, uint32_t> cases[] = {{"1.2.3", 0x010203},
                                                      {"255.255.255", 0xFFFFFF}};
    for (const auto& [text, packed] : cases) {
        EXPECT_EQ(StringVersionToInt(text), packed);
        EXPECT_EQ(IntVersionToString(packed), text);
    }
    for (const char* text : {"", "1.2", "1.2.3.4", "1..3", "1.2.", "1.2.x", "256.0.0", "-1.0.0"})
        EXPECT_THROW(StringVersionToInt(text), std::bad_cast) << text;
    for (const uint32_t packed : {0u, 0x1000000u}) {
        EXPECT_THROW(IntVersionToString(packed), std::bad_cast);
        EXPECT_EQ(SafeIntVersionToString(packed), "invalid_version");
    }
}
