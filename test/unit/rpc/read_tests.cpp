#include "rpc/json/read.h"

#include <gtest/gtest.h>
#include <univalue.h>

#include <string>

#include "error_of.h"

namespace
{
std::string Elements(const std::string& array)
{
    std::string found;
    const std::string error = ErrorOf([&] {
        ForEachElement(array, [&](const UniValue& value) { found += value.write() + ";"; });
    });
    return error.empty() ? found : error;
}
}  // namespace

TEST(ReadJSON, GivesTheElementsOfAnArray)
{
    const std::string fault = "-32700 Parse error";
    const struct {
        std::string text;
        std::string elements;
    } cases[] = {
        {"[]", ""},
        {" \t[\r\n ] \n", ""},
        {"[1]", "1;"},
        {R"( [ {"a":[1,{"b":"]"}]} , "x\",\\" ,null,[[],{}],-1.50 ] )",
         R"({"a":[1,{"b":"]"}]};"x\",\\";null;[[],{}];-1.50;)"},
        {"", fault},
        {"[", fault},
        {"]", fault},
        {"{}", fault},
        {"[1", fault},
        {"[1]]", fault},
        {"[1],[2]", fault},
        {"[1}", fault},
        {"[,]", fault},
        {"[1,]", fault},
        {"[,1]", fault},
        {"[1 2]", fault},
        {"[1, -]", fault},
        {"[[1}]", fault},
        {"[\"a]", fault},
        {"[\"a\\\"]", fault},
        {"[1] x", fault},
        {std::string("[1]\0", 4), fault},
        {std::string(100000, '['), fault},
        {std::string(1000, '[') + std::string(1000, ']'), fault},
    };
    for (const auto& c : cases) EXPECT_EQ(Elements(c.text), c.elements) << c.text.substr(0, 100);
}

TEST(ReadJSON, TakesNoMoreValuesThanAnyCommandNeeds)
{
    const std::string tooMany = "-32600 Too many values in one request";
    const auto repeat = [](const std::string& text, int times) {
        std::string all;
        for (int i = 0; i < times; ++i) all += text;
        return all;
    };
    const int million = 1000000;
    EXPECT_TRUE(ReadJSON("[" + repeat("1,", million) + "1]").isArray());
    for (const char* value : {"1,", "[],", "{\"\":1},"}) {
        const std::string list = "[" + repeat(value, 2 * million) + "1]";
        EXPECT_EQ(ErrorOf([&] { ReadJSON(list); }), tooMany);
        EXPECT_EQ(ErrorOf([&] { ForEachElement(list, [](const UniValue&) {}); }), tooMany);
        EXPECT_EQ(ErrorOf([&] { ForEachElement("[" + list + "]", [](const UniValue&) {}); }),
                  tooMany);
    }
    EXPECT_TRUE(ReadJSON("[\"" + repeat("[,", 2 * million) + "\"]").isArray());
}
