#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QImage>
#include <QRegularExpression>
#include <QTranslator>

namespace
{
void ExpectPictures(const QString& folder, const QString& names, QSize size)
{
    for (const QString& name : names.split(' ')) {
        const QImage picture(folder + name);
        EXPECT_EQ(picture.size(), size) << qPrintable(folder + name);
        QImage blank = picture;
        blank.fill(Qt::transparent);
        EXPECT_NE(picture, blank) << qPrintable(folder + name);
    }
}
}  // namespace

TEST(Look, HasEveryPictureThatTheWindowsName)
{
    ExpectPictures(":/icons/", "quenary", {256, 256});
    ExpectPictures(":/icons/", "warning remove fontbigger fontsmaller prompticon", {128, 128});
    ExpectPictures(
        ":/icons/light/",
        "overview send receiving_addresses history locked_history application assets candy "
        "masternodes quit about about_qt options filesave key edit debugwindow browse address-book "
        "connect_0 connect_1 connect_2 connect_3 connect_4 network_disabled synced hd_enabled "
        "hd_disabled lock_closed lock_open transaction_0 transaction_1 transaction_2 transaction_3 "
        "transaction_4 transaction_5 transaction_confirmed transaction_conflicted "
        "transaction_abandoned tx_input tx_output tx_inout tx_mined eye eye_plus eye_minus add "
        "remove export editcopy editpaste fontbigger fontsmaller available pending immature locked "
        "total start stop slider",
        {128, 128});
    ExpectPictures(":/icons/light/", "min max restore close", {160, 30});
    ExpectPictures(":/images/light/", "splash splash_testnet", {480, 540});
    ExpectPictures(":/images/light/", "about", {96, 464});
    ExpectPictures(":/movies/", "spinner-000 spinner-035", {128, 128});
    EXPECT_EQ(QDir(":/movies").count(), 36u);
}

TEST(Look, HasEveryPictureThatTheStyleSheetNames)
{
    auto urls = QRegularExpression(R"(url\(([^)]*)\))").globalMatch(qApp->styleSheet());
    EXPECT_TRUE(urls.hasNext());
    while (urls.hasNext()) {
        const QString path = urls.next().captured(1);
        EXPECT_FALSE(QImage(path).isNull()) << qPrintable(path);
    }
}

TEST(Look, HasLanguagesAndEnglishPlurals)
{
    EXPECT_GT(QDir(":/translations").count(), 1u);
    QTranslator english;
    ASSERT_TRUE(english.load("en", ":/translations/"));
    const char* text = "%n active connection(s) to Kova network";
    EXPECT_EQ(english.translate("MainStatusBar", text, "", 1),
              "%n active connection to the Kova network");
    EXPECT_EQ(english.translate("MainStatusBar", text, "", 2),
              "%n active connections to the Kova network");
}
