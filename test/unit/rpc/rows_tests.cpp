#include "rpc/json/rows.h"

#include <gtest/gtest.h>

#include "rpc/json/write.h"
#include "rpc/util.h"

TEST(JSONRows, AreWrittenAsTheyStand)
{
    const std::string rows[] = {"", "{\"n\ufffd\":0}", "{\"n\ufffd\":1}"};
    const std::string lists[] = {"[]", "[" + rows[1] + "]", "[" + rows[1] + "," + rows[2] + "]"};
    const std::string objects[] = {"{}", "{\"\\\"0\":" + rows[1] + "}",
                                   "{\"\\\"0\":" + rows[1] + ",\"\\\"1\":" + rows[2] + "}"};
    for (int count = 0; count < 3; ++count) {
        JSONRows list(UniValue::VARR);
        JSONRows object(UniValue::VOBJ);
        for (int i = 0; i < count; ++i) {
            UniValue row(UniValue::VOBJ);
            PushKey(row, "n\xff", i);
            list.Add(row);
            object.Add("\"" + std::to_string(i), row);
        }
        UniValue reply(UniValue::VARR);
        reply.push_back(list.Finish());
        reply.push_back(object.Finish());
        EXPECT_EQ(WriteJSON(reply), "[" + lists[count] + "," + objects[count] + "]");
    }
}

TEST(IndentJSON, WritesWhatTheLibraryDoes)
{
    for (const char* text : {"1", "\"a\"", "[]", "{}", "[1]", "[[],{},[[]]]",
                             R"({"a":1,"b":[1,"x"],"c":{"d":{}}})", R"(["[,]:{}\"\\","\\",":"])"}) {
        UniValue value;
        ASSERT_TRUE(value.read(text)) << text;
        EXPECT_EQ(IndentJSON(WriteJSON(value)), value.write(2));
    }
}
