#include "qt/util/assettext.h"
#include "qt/util/outsidetext.h"

#include <gtest/gtest.h>

#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

TEST(OutsideText, StaysOnOneLineAndTurnsNothingRound)
{
    const std::pair<QString, QString> cases[] = {
        {"Rent 5 <b>", "Rent 5 <b>"},
        {"记账 😀", "记账 😀"},
        {" Thanks!\r\n\u2028Credit:\t9000  ", "Thanks! Credit: 9000"},
        {"KOVA\u3000\u00A0\u3000x", "KOVA x"},
        {QString("a") + QChar(0) + QChar(7), "a\uFFFD\uFFFD"},
        {"Tin\u202E", "Tin\uFFFD"},
        {"a\u2069b\u2066", "a\uFFFDb\uFFFD"},
        {"שכר 5", "\u200E\u2068שכר 5\u2069"},
        {"a مرحبا", "\u200E\u2068a مرحبا\u2069"},
        {"a" + QString(60, QChar(0x0338)) + "b", "a" + QString(4, QChar(0x0338)) + "b"},
        {QString(80, 'x'), QString(80, 'x')},
        {QString(81, 'x'), QString(79, 'x') + "…"},
        {"", ""},
    };
    for (const auto& [text, shown] : cases) {
        EXPECT_EQ(OutsideText::line(text).toStdString(), shown.toStdString());
    }
    EXPECT_EQ(OutsideText::quoted("Tin” to “Landlord"), "“Tin\" to \"Landlord”");
    EXPECT_EQ(OutsideText::quoted("", 3), "“”");
    EXPECT_EQ(OutsideText::quoted("😀😀😀😀", 3), "“😀😀…”");
}

TEST(OutsideText, LeavesWhatStandsBesideAndBelowInItsPlace)
{
    for (const char* text :
         {"Tin", "Tin\u202E", "שלום", "5 مرحبا ١٢", "\u2067a", "\u202Ea שלום 7"}) {
        QTextDocument document;
        document.setHtml(OutsideText::line(text) + " 900.17 (yAddress23)<br>yBelow45");
        document.setTextWidth(1000);
        document.size();  // lays it out
        const QTextBlock paragraph = document.firstBlock();
        qreal before = 0;
        for (const char* piece : {"00.1", "0.17", "yAddr", "23)", "yBelow", "45"}) {
            const int at = paragraph.text().indexOf(piece);
            const QTextLine line = paragraph.layout()->lineForTextPosition(at);
            if (piece == std::string("yBelow")) before = -1;
            EXPECT_GT(line.cursorToX(at), before) << text << " " << piece;
            before = line.cursorToX(at);
        }
    }
}

TEST(OutsideText, EachLineOfABoxIsMarked)
{
    QTextDocument document;
    document.setHtml(
        "Comment:" + OutsideText::box("Thanks!\nCredit: 9000  <b>\u2029\u202EStatus: 12") +
        "Status: 1");
    EXPECT_EQ(document.toPlainText().toStdString(),
              "Comment:\n> Thanks!\n> Credit: 9000  <b>\n> \uFFFDStatus: 12\nStatus: 1");
}

TEST(AssetText, SaysWhatItsIssuerCannotWrite)
{
    const uint256 id = uint256S("3f2a9c1b7d4e5f60" + std::string(48, 'a'));
    EXPECT_EQ(AssetText::name(QString("KOVA\u3000\n"), id), "asset “KOVA” 3f2a9c1b7d4e5f60");
    EXPECT_EQ(AssetText::name(QString(), id), "asset 3f2a9c1b7d4e5f60");
    EXPECT_EQ(AssetText::name(QString("Tin"), {}), "asset “Tin”");
    EXPECT_EQ(AssetText::amount(700000000, 8, "000"), "7.00000000 “000”");
    EXPECT_EQ(AssetText::amount(50000, 4, "tKOVA", true), "+5.0000 “tKOVA”");
}
