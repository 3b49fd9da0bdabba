#include "payload/payload.h"

#include <gtest/gtest.h>

#include "app.pb.h"
#include "payload/names.h"
#include "primitives/payload_class.h"
#include "serialize/streams.h"
#include "util/version.h"

namespace
{
using Bytes = std::vector<unsigned char>;

CAppHeader Header(uint32_t code)
{
    return {g_nAppHeaderVersion, uint256S(g_strKovaAssetId), code};
}

CAssetData Asset()
{
    return {"TKR", "Ticker", "described", "unit", 1000000, 500000,   400000,
            4,     true,     true,        100000, 261,     "remarks"};
}

const uint256 ID = uint256S("0102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f20");

// The message of a payload, whose header must be the given one.
Bytes MessageOf(const Bytes& payload, const CAppHeader& header)
{
    CAppHeader parsed;
    Bytes message;
    EXPECT_TRUE(ParseReserve(payload, parsed, message));
    EXPECT_EQ(parsed, header);
    return message;
}

template <typename Message>
Bytes Encode(const Message& message)
{
    const std::string text = message.SerializePartialAsString();
    return Bytes(text.begin(), text.end());
}
}  // namespace

TEST(Payload, HeaderBytes)
{
    Bytes bytes;
    FillHeader(Header(205), bytes);
    ASSERT_EQ(bytes.size(), 42u);
    EXPECT_EQ(std::string(bytes.begin(), bytes.begin() + 4), "kova");
    EXPECT_EQ(Bytes(bytes.begin() + 4, bytes.begin() + 8), (Bytes{1, 0, 0x88, 0xb2}));
    EXPECT_EQ(Bytes(bytes.begin() + 38, bytes.end()), (Bytes{205, 0, 0, 0}));

    CAppHeader header;
    Bytes message;
    EXPECT_FALSE(ParseReserve(bytes, header, message)) << "a header without a message";
    bytes.push_back(7);
    bytes[0] = 'x';
    EXPECT_TRUE(ParseReserve(bytes, header, message)) << "the marker is not examined here";
    EXPECT_EQ(message, Bytes{7});
    std::copy_n("jpos", 4, bytes.begin() + 4);
    EXPECT_FALSE(ParseReserve(bytes, header, message));
}

TEST(Payload, EveryRecordReadsBackAsWritten)
{
    std::string admin;

    const CAppData app{"name", "", 7, "dev", "http://web", "http://logo", "http://cover"};
    CAppData appBack;
    EXPECT_TRUE(ParseRegisterData(
        MessageOf(FillRegisterData("admin", Header(100), app), Header(100)), appBack, &admin));
    EXPECT_EQ(appBack, app);
    EXPECT_EQ(admin, "admin");

    const CAuthData auth{2, "ALL_USER", 4000000000};
    CAuthData authBack;
    EXPECT_TRUE(ParseAuthData(MessageOf(FillAuthData("boss", Header(102), auth), Header(102)),
                              authBack, &admin));
    EXPECT_EQ(authBack, auth);
    EXPECT_EQ(admin, "boss");

    const CExtendData extend{9, std::string("\0\xff", 2)};
    CExtendData extendBack;
    EXPECT_TRUE(
        ParseExtendData(MessageOf(FillExtendData(Header(103), extend), Header(103)), extendBack));
    EXPECT_EQ(extendBack, extend);

    CAssetData assetBack;
    EXPECT_TRUE(
        ParseIssueData(MessageOf(FillIssueData(Header(200), Asset()), Header(200)), assetBack));
    EXPECT_EQ(assetBack, Asset());

    const CCommonData common{ID, -5, "r"};
    CCommonData commonBack;
    EXPECT_TRUE(
        ParseCommonData(MessageOf(FillCommonData(Header(202), common), Header(202)), commonBack));
    EXPECT_EQ(commonBack, common);

    const CPutCandyData put{ID, 12, 261, "p"};
    CPutCandyData putBack;
    EXPECT_TRUE(
        ParsePutCandyData(MessageOf(FillPutCandyData(Header(205), put), Header(205)), putBack));
    EXPECT_EQ(putBack, put);

    const CGetCandyData get{ID, 13, ""};
    CGetCandyData getBack;
    EXPECT_TRUE(
        ParseGetCandyData(MessageOf(FillGetCandyData(Header(206), get), Header(206)), getBack));
    EXPECT_EQ(getBack, get);

    const CTransferKovaData remark{"thanks"};
    CTransferKovaData remarkBack;
    EXPECT_TRUE(ParseTransferKovaData(
        MessageOf(FillTransferKovaData(Header(300), remark), Header(300)), remarkBack));
    EXPECT_EQ(remarkBack, remark);
}

// The bytes are part of transaction ids, so they may never change.
TEST(Payload, EncodingIsFixed)
{
    const Bytes payload = FillCommonData(Header(202), {ID, 300, "ab"});
    Bytes expected{0x0a, 2, 1, 0, 0x12, 32};
    expected.insert(expected.end(), ID.begin(), ID.end());
    for (unsigned char byte : {0x18, 0xac, 0x02, 0x22, 0x02, 0x61, 0x62}) expected.push_back(byte);
    EXPECT_EQ(Bytes(payload.begin() + 42, payload.end()), expected);
}

TEST(Payload, ScalarsOfOtherWidths)
{
    App::PutCandyData message;
    message.set_version("");
    message.set_assetid(std::string(32, 'x'));
    message.set_amount(1);
    message.set_remarks("");
    CPutCandyData record;
    const std::pair<std::string, int> widths[] = {
        {"", 0}, {"\x05", 5}, {"\x05\x01", 261}, {"\x05\x01\x01", 261}};
    for (const auto& [bytes, value] : widths) {
        message.set_expired(bytes);
        EXPECT_TRUE(ParsePutCandyData(Encode(message), record));
        EXPECT_EQ(record.expired, value);
    }
}

TEST(Payload, RefusesWhatIsNotExactlyTheMessage)
{
    App::CommonData message;
    message.set_version("v");
    message.set_amount(1);
    message.set_remarks("r");
    CCommonData record{ID, 77, "untouched"};
    const CCommonData before = record;

    EXPECT_FALSE(ParseCommonData(Encode(message), record)) << "a missing field";
    for (size_t length : {0, 31, 33}) {
        message.set_assetid(std::string(length, 'x'));
        EXPECT_FALSE(ParseCommonData(Encode(message), record)) << length;
    }
    message.set_assetid(std::string(32, 'x'));
    const Bytes good = Encode(message);
    for (size_t length = 0; length < good.size(); ++length) {
        EXPECT_FALSE(ParseCommonData(Bytes(good.begin(), good.begin() + length), record)) << length;
    }
    EXPECT_EQ(record, before);

    Bytes extended = good;
    extended.insert(extended.end(), {0x78, 0x01});
    EXPECT_TRUE(ParseCommonData(extended, record)) << "a field that the schema does not know";
}

// Each of these reads like the payload it was made from, with this release of the decoder.
TEST(Payload, OnlyOurOwnFormCounts)
{
    const CAppHeader header = Header(PAYLOAD_TRANSFER_ASSET);
    const Bytes good = FillCommonData(header, {ID, 300, "remarks"});
    EXPECT_TRUE(IsInOwnForm(good));
    const size_t begin = PAYLOAD_HEADER_BYTES;
    const Bytes message(good.begin() + begin, good.end());
    const auto with = [&](const Bytes& changed) {
        Bytes payload(good.begin(), good.begin() + begin);
        payload.insert(payload.end(), changed.begin(), changed.end());
        return payload;
    };
    Bytes unknownField = message, twice = message, longTag = message, groups = message;
    unknownField.insert(unknownField.end(), {0x78, 0x01});
    twice.insert(twice.end(), message.begin(), message.end());
    longTag[0] |= 0x80;
    longTag.insert(longTag.begin() + 1, {0x80, 0x80, 0x80, 0x00});
    groups.insert(groups.end(), 99, 0x7b);
    groups.insert(groups.end(), 99, 0x7c);
    CCommonData record;
    for (const Bytes& other : {unknownField, twice, longTag, groups}) {
        EXPECT_TRUE(ParseCommonData(other, record));
        EXPECT_FALSE(IsInOwnForm(with(other)));
    }
    EXPECT_FALSE(IsInOwnForm(with({1, 2, 3})));

    Bytes unknownClass = with({1, 2, 3});
    unknownClass[begin - 4] = 77;
    EXPECT_TRUE(IsInOwnForm(unknownClass)) << "no rule reads it";
}

TEST(Payload, IdsCoverEveryField)
{
    const CAppData app{"name", "desc", 1, "dev", "web", "logo", "cover"};
    CAppData other = app;
    other.devType = 2;
    EXPECT_NE(other.GetId(), app.GetId());
    CAssetData asset = Asset();
    asset.remarks += ".";
    EXPECT_NE(asset.GetId(), Asset().GetId());

    // The form under the hash, and in the index.
    CDataStream stream(SER_GETHASH, PROTOCOL_VERSION);
    stream << CAppData{std::string(253, 'n'), "", 3, "", "", "", ""};
    EXPECT_EQ(stream.size(), 3u + 253 + 6);
    EXPECT_EQ(Bytes(stream.begin(), stream.begin() + 3), (Bytes{0xfd, 0xfd, 0x00}));
}

TEST(Payload, StoredTextsAreLimited)
{
    CAppData app;
    app.appDesc = std::string(600, 'd');
    CDataStream fits(SER_DISK, CLIENT_VERSION);
    fits << app;
    CAppData back;
    fits >> back;
    EXPECT_EQ(back, app);

    app.appDesc += "d";
    CDataStream tooLong(SER_DISK, CLIENT_VERSION);
    tooLong << app;
    EXPECT_THROW(tooLong >> back, std::ios_base::failure);
}
