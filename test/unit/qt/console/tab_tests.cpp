#include "qt/console/consoletab.h"
#include "qt/console/transcript.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QScrollBar>
#include <QSettings>
#include <QTest>
#include <QTextBlock>
#include <QToolButton>

namespace
{
class Console : public testing::Test
{
protected:
    Console()
    {
        tab.resize(700, 400);
        tab.show();
    }
    ~Console() override { QSettings().clear(); }

    void enter(const QString& text)
    {
        line->setText(text);
        QTest::keyClick(line, Qt::Key_Return);
    }
    std::string after(Qt::Key key, int times = 1)
    {
        while (times--) QTest::keyClick(line, key);
        return line->text().toStdString();
    }
    void press(const char* button) { tab.findChild<QToolButton*>(button)->click(); }
    QString copyAll()
    {
        transcript->selectAll();
        transcript->copy();
        return QApplication::clipboard()->text();
    }
    bool waitForLastLine(const QString& text)
    {
        return QTest::qWaitFor([&] { return transcript->document()->lastBlock().text() == text; },
                               120000);
    }

    ConsoleTab tab;
    QLineEdit* const line = tab.findChild<QLineEdit*>("lineEdit");
    Transcript* const transcript =
        static_cast<Transcript*>(tab.findChild<QPlainTextEdit*>("messagesWidget"));
    const QString welcome = copyAll();
};

QString Repeated(const char* text, int times)
{
    return QString(text).repeated(times);
}

TEST_F(Console, RemembersFiftyDifferentLinesUntilCleared)
{
    for (int number = 0; number <= 50; ++number) enter("help " + QString::number(number));
    enter("help 7");
    enter("");
    EXPECT_EQ(after(Qt::Key_Up), "help 7");
    EXPECT_EQ(after(Qt::Key_Up), "help 50");
    EXPECT_EQ(after(Qt::Key_Up, 60), "help 1");
    EXPECT_EQ(after(Qt::Key_Down, 6), "help 8");
    EXPECT_EQ(after(Qt::Key_Down, 60), "");

    press("clearButton");
    EXPECT_EQ(after(Qt::Key_Up), "");
    EXPECT_EQ(copyAll(), welcome);
    EXPECT_TRUE(
        welcome.contains("console.\nUse up and down arrows to navigate history, and Ctrl-L"));
}

TEST_F(Console, ShowsLinesLetterForLetterButNoSecret)
{
    enter("help <b>a</b>  &amp;");
    enter("walletpasphrase secret 5");
    QTest::keyClicks(line, "walletpassphrase secret 5");
    QTest::keyClick(line, Qt::Key_Return);
    EXPECT_EQ(copyAll(),
              welcome + "\nhelp <b>a</b>  &amp;\nwalletpasphrase(…)\nwalletpassphrase(…)");
    QTest::keyClick(line, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(line->text(), "");
    EXPECT_EQ(after(Qt::Key_Up), "walletpassphrase(…)");
}

TEST_F(Console, SecretsGoWhenTheWalletIsLocked)
{
    transcript->addRow({ConsoleCategory::Reply, "{\n  \"mnemonic\": \"secret\"\n}", true});
    transcript->addRow({ConsoleCategory::Request, "getblockcount"});
    transcript->addRow({ConsoleCategory::Reply, "line\n7"});
    transcript->addRow({ConsoleCategory::Reply, QString(20000, 's'), true});
    transcript->addRow({ConsoleCategory::Reply, "end"});
    tab.concealSecrets();
    ASSERT_TRUE(waitForLastLine("end"));
    EXPECT_EQ(copyAll().toStdString(),
              (welcome + "\n(…)\ngetblockcount\nline\n7\n(…)\nend").toStdString());
    enter("help");
    EXPECT_TRUE(copyAll().endsWith("end\nhelp"));
}

TEST_F(Console, TypingAndPastingInTheTranscriptReachTheLine)
{
    QApplication::clipboard()->setText("p");
    QTest::keyClick(transcript, 'a');
    QTest::keyClick(transcript, Qt::Key_B, Qt::ShiftModifier);
    QTest::keyClick(transcript, Qt::Key_V, Qt::ControlModifier);
    QTest::keyClick(transcript, Qt::Key_Insert, Qt::ShiftModifier);
    QTest::keyClick(transcript, Qt::Key_Return);
    QTest::keyClick(transcript, Qt::Key_Tab);
    QApplication::processEvents();
    EXPECT_EQ(line->text(), "app");

    transcript->addRow({ConsoleCategory::Reply, Repeated("line\n", 200)});
    const int end = transcript->verticalScrollBar()->value();
    QTest::keyClick(line, Qt::Key_PageUp);
    QApplication::processEvents();
    EXPECT_LT(transcript->verticalScrollBar()->value(), end);
}

TEST_F(Console, FontSizeStaysInItsRangeAndIsStored)
{
    enter("help");
    for (int times = 0; times < 40; ++times) press("fontBiggerButton");
    EXPECT_EQ(transcript->font().pointSize(), 40);
    for (int times = 0; times < 40; ++times) press("fontSmallerButton");
    EXPECT_EQ(ConsoleTab().findChild<QPlainTextEdit*>()->font().pointSize(), 4);
    EXPECT_EQ(copyAll(), welcome + "\nhelp");
    EXPECT_EQ(after(Qt::Key_Up), "help");
}

TEST_F(Console, LongRepliesEnterBetweenEventsAndStayWhole)
{
    const QString lines = "\n" + QString(4096, 'y') + "\n\n" + QString(4095, 'z') + "\n";
    const QString replies[] = {Repeated("0123456789abcdef", 20000),
                               Repeated("  \"key\": 1,\n", 5000),
                               "",
                               "x" + Repeated("😀", 3000),
                               lines,
                               "x" + Repeated("😀\n", 300000) + lines,
                               "end"};
    QString expected = welcome;
    for (const QString& text : replies) {
        transcript->addRow({ConsoleCategory::Reply, text});
        expected += "\n" + text;
    }
    EXPECT_LT(transcript->document()->characterCount(), 30000);
    ASSERT_TRUE(waitForLastLine("end"));
    const QScrollBar* const bar = transcript->verticalScrollBar();
    EXPECT_EQ(bar->value(), bar->maximum());
    EXPECT_TRUE(copyAll() == expected);

    transcript->verticalScrollBar()->setValue(0);
    QTest::mouseDClick(transcript->viewport(), Qt::LeftButton, {}, {50, 150});
    transcript->copy();
    EXPECT_TRUE(QApplication::clipboard()->text() == replies[0]);

    transcript->addRow({ConsoleCategory::Reply, replies[0]});
    press("clearButton");
    enter("help");
    QTest::qWait(20);
    EXPECT_EQ(copyAll(), welcome + "\nhelp");
}

TEST_F(Console, LinesOfALongReplyShareTheirBlocksAndKeepTheirPlace)
{
    constexpr int LINES = 200000;
    QString reply;
    for (int line = 0; line < LINES; ++line) reply += QString::number(line) + "\n";
    transcript->addRow({ConsoleCategory::Reply, reply});
    transcript->addRow({ConsoleCategory::Reply, "end"});
    ASSERT_TRUE(waitForLastLine("end"));
    EXPECT_LT(transcript->document()->blockCount(), LINES / 100);

    QScrollBar* const bar = transcript->verticalScrollBar();
    const auto topLine = [&] {
        QTextCursor cursor = transcript->cursorForPosition({2, 2});
        cursor.movePosition(QTextCursor::StartOfLine);
        cursor.movePosition(QTextCursor::EndOfLine, QTextCursor::KeepAnchor);
        return cursor.selectedText().toInt();
    };
    bar->setValue(bar->maximum() / 2);
    const int top = topLine();
    EXPECT_NEAR(top, LINES / 2, 100);
    tab.resize(800, 500);
    EXPECT_EQ(topLine(), top);
    press("fontBiggerButton");
    EXPECT_NEAR(topLine(), top, 100);
    bar->setValue(bar->value() + 1000);
    EXPECT_NEAR(topLine(), top + 1000, 100);
}
}  // namespace
