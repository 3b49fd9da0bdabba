#include "qt/payments/uri.h"

#include "qt/payments/sendcoinsrecipient.h"
#include "serialize/streams.h"
#include "unit/qt/helpers.h"
#include "util/strencodings.h"

namespace
{
// "address|amount|label|message|asset|decimals|QL", or "refused".
QString Read(const QString& uri)
{
    SendCoinsRecipient r;
    r.label = "refused";
    if (!GUIUtil::parseQuenaryURI(uri, &r)) return r.label;
    const QString asset = QString::fromStdString(r.assetName);
    return QStringList{r.address,
                       QString::number(r.amount),
                       r.label,
                       r.message,
                       r.fIsAsset ? asset + '=' + r.assetAmount : asset,
                       QString::number(r.nAssetDecimals),
                       r.fUseQuicklock ? "QL" : ""}
        .join('|');
}

TEST(Uri, Reading)
{
    const std::pair<const char*, const char*> cases[] = {
        {"kova:Xa", "Xa|0|||KOVA|0|"},
        {"KOVA://Xa/?amount=1.5&amount=&x=y", "Xa|150000000|||KOVA|0|"},
        {"kova:%0AXa%20%09/?label=x", "Xa|0|x||KOVA|0|"},
        {"kova:Xa?req-label=a%20b%26c%25%2B+&message=%E9%87%91", "Xa|0|a b&c%++|金|KOVA|0|"},
        {"kova:Xa?QL=1&QL=0", "Xa|0|||KOVA|0|QL"},
        {"kova:Xa?req-QL=yes&assetName=", "Xa|0|||KOVA|0|"},
        {"kova:Xa?amount=12.50&assetName=GOLD", "Xa|1250|||GOLD=12.50|2|"},
        {"kova:Xa?assetName=GOLD&amount=12", "Xa|0|||GOLD=12|0|"},
        {"kova:Xa?amount=5&assetName=KOVA", "Xa|500000000|||KOVA|0|"},
        {"kova:Xa?amount=5&assetName=Kova", "Xa|500000000|||KOVA|0|"},
        {"kova:Xa?assetName=GOLD&amount=1.2.3", "refused"},
        {"kova:Xa?amount=1.123456789", "refused"},
        {"kova:Xa?amount=1,5", "refused"},
        {"kova:Xa?amount=1%205", "refused"},
        {"kova:Xa?amount=1%E2%80%895", "refused"},
        {"kova:Xa?req-x=y", "refused"},
        {"kova:Xa?req-assetName=GOLD", "refused"},
        {"other:Xa", "refused"},
    };
    for (const auto& [uri, fields] : cases) EXPECT_EQ(Read(uri), fields) << uri;
}

TEST(Uri, WhatIsWrittenReadsBack)
{
    SendCoinsRecipient r("Xa", "a b&c", 0, 0, "", "", false, "", 0, "");
    EXPECT_EQ(GUIUtil::formatQuenaryURI(r), "kova:Xa?label=a%20b%26c");

    r = SendCoinsRecipient("Xa", "%41#", 123450000, 0, "=?", "", true, "金 ", 4, "g");
    r.fUseQuicklock = true;
    const QString uri = GUIUtil::formatQuenaryURI(r);
    EXPECT_EQ(
        uri, "kova:Xa?amount=12345.0000&label=%2541%23&message=%3D%3F&QL=1&assetName=%E9%87%91%20");
    EXPECT_EQ(Read(uri), "Xa|123450000|%41#|=?|金 =12345.0000|4|QL");

    // Byte for byte, or the link would ask for another asset.
    for (const char* name : {"\xEF\xBB\xBFGold", "\xBB\xC6", "\xEF\xBB\xBFKOVA"}) {
        r.assetName = name;
        SendCoinsRecipient again;
        EXPECT_TRUE(GUIUtil::parseQuenaryURI(GUIUtil::formatQuenaryURI(r), &again));
        EXPECT_EQ(again.assetName, name);
    }
}

TEST(Recipient, AnotherAmountIsAnotherRequest)
{
    for (const char* asset : {"", "&assetName=GOLD"}) {
        const char* const amounts[] = {"", "5", "50", "12.5", "1.25", "0.125"};
        for (const char* a : amounts) {
            for (const char* b : amounts) {
                const QString uri = "kova:Xa?amount=%1" + QString(asset);
                SendCoinsRecipient first, second;
                EXPECT_TRUE(GUIUtil::parseQuenaryURI(uri.arg(a), &first));
                EXPECT_TRUE(GUIUtil::parseQuenaryURI(uri.arg(b), &second));
                EXPECT_EQ(first.isSameRequest(second), a == b) << a << "/" << b;
            }
        }
    }
}

TEST(Recipient, StoredForm)
{
    const auto stored = [](const SendCoinsRecipient& recipient) {
        CDataStream stream(SER_DISK, 0);
        recipient.write(stream);
        return QByteArray(stream.data(), stream.size()).toHex().toStdString();
    };
    const auto again = [&](const std::string& hex) {
        const std::vector<unsigned char> bytes = ParseHex(hex);
        CDataStream stream(bytes.begin(), bytes.end(), SER_DISK, 0);
        SendCoinsRecipient recipient;
        recipient.read(stream);
        return stored(recipient);
    };

    const std::string common =
        "0141"
        "014c"
        "0500000000000000"
        "014d"
        "00"
        "00";
    const std::string asset =
        "03000000"
        "0138"
        "0175"
        "014e"
        "01"
        "00";
    EXPECT_EQ(stored({"A", "L", 5, 3, "M", "not stored", true, "N", 8, "u"}),
              "02000000" + common + asset);
    EXPECT_EQ(again("02000000" + common + asset), "02000000" + common + asset);
    EXPECT_EQ(again("01000000" + common), "01000000" + common);
    EXPECT_THROW(again("02000000" + common), std::ios_base::failure);
}
}  // namespace
