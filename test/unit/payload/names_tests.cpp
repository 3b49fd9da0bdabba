#include "app/payload/names.h"

#include <gtest/gtest.h>

TEST(Names, TrimAndLowerTouchOnlyTheirOwnCharacters)
{
    EXPECT_EQ(TrimString("  a b  "), "a b");
    EXPECT_EQ(TrimString("\ta "), "\ta");
    EXPECT_EQ(TrimString("   "), "");
    EXPECT_EQ(ToLower("AbZ-Ä幣"), "abz-Ä幣");
    EXPECT_TRUE(IsContainSpace("a\tb"));
    EXPECT_FALSE(IsContainSpace("a\nb"));
}

TEST(Names, ReservedWordsAndFragments)
{
    for (const char* reserved : {"KOVA", "kova", "EtherEum", "RMB", "人民币", "a闪鎖b", "x混維"}) {
        EXPECT_TRUE(IsKeyWord(reserved)) << reserved;
    }
    for (const char* allowed : {"kova1", " kova", "kovas", "闪", "my人民币", ""}) {
        EXPECT_FALSE(IsKeyWord(allowed)) << allowed;
    }
}

TEST(Names, Urls)
{
    for (const char* good : {"http://a", "https://x", "http://http://"}) {
        EXPECT_TRUE(IsValidUrl(good)) << good;
    }
    for (const char* bad : {"http://", "https://", "ftp://a", "HTTP://a", " http://a", ""}) {
        EXPECT_FALSE(IsValidUrl(bad)) << bad;
    }
}
