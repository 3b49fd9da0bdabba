#include "rpc/rest/restutxos.h"

#include <gtest/gtest.h>

#include "util/strencodings.h"

namespace
{
const std::string ID(64, 'a');
const std::string OUT = "/" + ID + "-1";

TEST(RESTQuery, TheSuffixNamesTheFormat)
{
    const struct {
        const char* path;
        RESTFormat format;
        const char* params;
    } cases[] = {
        {"a.bin", RESTFormat::BINARY, "a"},    {"a.b.hex", RESTFormat::HEX, "a.b"},
        {".json", RESTFormat::JSON, ""},       {"a.", RESTFormat::UNDEF, "a"},
        {"a.xml", RESTFormat::UNDEF, "a.xml"}, {"a.JSON", RESTFormat::UNDEF, "a.JSON"},
        {"a", RESTFormat::UNDEF, "a"},         {"", RESTFormat::UNDEF, ""},
    };
    for (const auto& c : cases) {
        std::string params;
        EXPECT_EQ(ParseRESTDataFormat(params, c.path), c.format) << c.path;
        EXPECT_EQ(params, c.params);
    }
    EXPECT_EQ(AvailableRESTDataFormats(), ".bin, .hex, .json");
}

TEST(RESTQuery, UnspentOutputsComeFromThePathOrTheBody)
{
    const auto raw = ParseHex("0102" + ID + "01000000" + ID + "00000000");
    const std::string body(raw.begin(), raw.end());
    std::string many;
    for (int i = 0; i < 16; ++i) many += OUT;
    const std::string combined =
        "Combination of URI scheme inputs and raw post data is not allowed";
    const struct {
        std::string params;
        RESTFormat format;
        std::string body;
        std::string result;
    } cases[] = {
        {OUT, RESTFormat::JSON, "ignored", "1"},
        {"/checkmempool" + OUT + OUT, RESTFormat::BINARY, "", "2 with the pool"},
        {"/ab-0", RESTFormat::BINARY, "", "1"},
        {"", RESTFormat::BINARY, body, "2 with the pool"},
        {"/", RESTFormat::HEX, HexStr(raw), "2 with the pool"},
        {"", RESTFormat::HEX, "xyz", "0"},
        {"", RESTFormat::BINARY, "", "Error: empty request"},
        {"/checkmempool", RESTFormat::JSON, "", "Error: empty request"},
        {"", RESTFormat::JSON, body, "Error: empty request"},
        {"/" + ID, RESTFormat::JSON, "", "Parse error"},
        {"/" + ID + "-x", RESTFormat::JSON, "", "Parse error"},
        {"/" + ID + "-4294967296", RESTFormat::JSON, "", "Parse error"},
        {"/abc-0", RESTFormat::JSON, "", "Parse error"},
        {OUT + "/", RESTFormat::JSON, "", "Parse error"},
        {OUT, RESTFormat::BINARY, body, combined},
        {"", RESTFormat::BINARY, body.substr(0, 60), "Parse error"},
        {"", RESTFormat::BINARY, std::string("\x01\xfe\xff\xff\xff\xff", 6), "Parse error"},
        {many, RESTFormat::JSON, "", "Error: max outpoints exceeded (max: 15, tried: 16)"},
        {many.substr(OUT.size()), RESTFormat::JSON, "", "15"},
    };
    for (const auto& c : cases) {
        std::string result;
        if (const auto query = ParseUTXOQuery(c.params, c.format, c.body, result)) {
            result = std::to_string(query->outpoints.size());
            if (query->checkMempool) result += " with the pool";
        }
        EXPECT_EQ(result, c.result) << c.params;
    }
}
}  // namespace
