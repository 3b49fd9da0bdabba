#include "payload/names.h"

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

TEST(Names, WhatSomethingNewMayBeCalled)
{
    const std::string longest(50, 'a');
    for (const std::string& good : {std::string("ab"), std::string("A 1 b"), std::string("记"),
                                    std::string("a记 2"), longest}) {
        EXPECT_TRUE(IsAppName(good)) << good;
    }
    for (const std::string& bad : {std::string(), std::string("a"), std::string("1a"),
                                   std::string("a_b"), std::string("aꀀ"), longest + "a"}) {
        EXPECT_FALSE(IsAppName(bad)) << bad;
    }
    EXPECT_TRUE(IsAssetName(longest.substr(0, 20)));
    EXPECT_FALSE(IsAssetName(longest.substr(0, 21)));
    EXPECT_FALSE(IsAssetName("a b"));
    EXPECT_TRUE(IsAssetUnit("a"));
    EXPECT_TRUE(IsAssetUnit(longest.substr(0, 10)));
    for (const std::string& bad : {std::string(), std::string("a1"), longest.substr(0, 11)}) {
        EXPECT_FALSE(IsAssetUnit(bad)) << bad;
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
