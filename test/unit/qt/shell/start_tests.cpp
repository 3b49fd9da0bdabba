// The chooser of the data directory, the language and the help.
#include "qt/app/intro.h"
#include "qt/app/language.h"
#include "qt/dialogs/helpmessagedialog.h"
#include "qt/dialogs/shutdownwindow.h"
#include "util/args.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSettings>
#include <QTemporaryDir>
#include <QTest>
#include <QTextEdit>
#include <QTextTable>
#include <QTimer>

namespace
{
class Start : public testing::Test
{
protected:
    void TearDown() override
    {
        options({});
        QSettings().clear();
    }

    static void options(std::vector<const char*> words)
    {
        words.insert(words.begin(), "kova-qt");
        ParseParameters(words.size(), words.data());
    }

    // Accepts each path in turn, then cancels; likewise with the answers about a missing directory.
    // Gives what the user saw and the outcome.
    static std::string pick(QStringList paths, QStringList answers = {})
    {
        std::string story;
        QTimer user;
        QObject::connect(&user, &QTimer::timeout, [&] {
            QWidget* dialog = QApplication::activeModalWidget();
            if (auto* box = qobject_cast<QMessageBox*>(dialog)) {
                const QList<QAbstractButton*> buttons = box->buttons();
                if (buttons.size() == 1) {
                    story += "error ";
                    return box->accept();
                }
                story += "missing ";
                if (answers.isEmpty()) return box->reject();
                const QString answer = answers.takeFirst();
                if (answer == "Return") return QTest::keyClick(box, Qt::Key_Return);
                for (QAbstractButton* button : buttons) {
                    if (button->text().remove('&').startsWith(answer)) return button->click();
                }
            } else if (auto* intro = qobject_cast<Intro*>(dialog)) {
                if (!paths.isEmpty()) intro->setDataDirectory(paths.first());
                QPushButton* ok =
                    intro->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
                if (!ok->isEnabled()) return;
                story += "asked ";
                if (paths.isEmpty()) return intro->reject();
                paths.removeFirst();
                ok->click();
            }
        });
        user.start(5);
        const bool picked = Intro::pickDataDirectory();
        story += picked ? GetArg("-datadir", "default") : "cancelled";
        options({});
        return story;
    }

    const QTemporaryDir folder;
};
}  // namespace

TEST_F(Start, AsksForTheDataDirectoryOnlyWhenItHasTo)
{
    const QString custom = folder.filePath("münzen");
    const std::string name = custom.toStdString();
    EXPECT_EQ(pick({}), "asked cancelled");
    EXPECT_EQ(pick({folder.filePath("two/levels"), custom}), "asked error asked " + name);
    ASSERT_TRUE(QFile(custom + "/wallet.dat").open(QFile::WriteOnly));
    EXPECT_EQ(pick({}), name);
    options({"-choosedatadir"});
    EXPECT_EQ(pick({}), "asked cancelled");
    options({"-choosedatadir", "-datadir=given"});
    EXPECT_EQ(pick({}), "given");

    QSettings().setValue("strDataDir", "/proc");
    EXPECT_EQ(pick({custom}, {"Choose"}), "missing asked " + name);
    EXPECT_EQ(pick({}), name);
}

TEST_F(Start, NoKeyAloneMakesANewWalletWhenTheDiskIsMissing)
{
    const auto make = [this](const char* name) {
        const QString path = folder.filePath(name);
        EXPECT_TRUE(QDir().mkdir(path) && QFile(path + "/wallet.dat").open(QFile::WriteOnly));
        return path;
    };
    const QString disk = make("disk"), other = make("other"), unplugged = folder.filePath("x");
    const std::string old = disk.toStdString(), present = other.toStdString();
    const auto makeWithPhoto = [&] {
        EXPECT_TRUE(QDir().mkdir(disk) && QFile(disk + "/photo.jpg").open(QFile::WriteOnly));
    };
    EXPECT_EQ(pick({disk}), "asked " + old);
    for (const bool mountPoint : {false, true}) {
        // As after a move to another home directory.
        if (mountPoint) QSettings().setValue("strDataDirDefault", "/home/before/.kova");
        ASSERT_TRUE(QDir().rename(disk, unplugged));
        if (mountPoint) makeWithPhoto();
        EXPECT_EQ(pick({other}, {"Return", "Return"}), "missing missing missing cancelled");
        QDir(disk).removeRecursively();
        ASSERT_TRUE(QDir().rename(unplugged, disk));
        EXPECT_EQ(pick({disk}), (mountPoint ? "asked " : "") + old) << "it is still the chosen one";
    }

    ASSERT_TRUE(QDir().rename(disk, unplugged));
    EXPECT_EQ(pick({other}, {"Choose"}), "missing asked " + present);
    makeWithPhoto();
    EXPECT_EQ(pick({}), present);
    ASSERT_TRUE(QDir(disk).removeRecursively() && QDir().rename(unplugged, disk));
    EXPECT_EQ(pick({}), "missing cancelled");
    EXPECT_EQ(pick({}, {"Use"}), "missing " + old);
    EXPECT_EQ(pick({}), old);
}

TEST_F(Start, JudgesAPath)
{
    QFile(folder.filePath("file")).open(QFile::WriteOnly);
    const std::tuple<QString, bool, QString> rows[] = {
        {folder.filePath("a/b"), true, "A new data directory"},
        {folder.path(), true, "Add <code>/name</code> if"},
        {folder.filePath("file"), false, "is not a directory"},
        {"/proc", false, "Nothing can be written"},
        {"", false, "Cannot create"},
    };
    for (const auto& [path, usable, text] : rows) {
        const auto verdict = FreespaceChecker::check(path);
        EXPECT_EQ(verdict.usable, usable) << qPrintable(path);
        EXPECT_TRUE(verdict.message.contains(text)) << qPrintable(verdict.message);
    }

    options({"-prune=550"});
    Intro intro;
    const QLabel* freeSpace = intro.findChild<QLabel*>("freeSpace");
    intro.setStatus({true, "", 5'999'999'999});
    EXPECT_EQ(freeSpace->text(), "5 GB of free space available (of 6 GB needed).");
    intro.setStatus({true, "", 6'000'000'000});
    EXPECT_EQ(freeSpace->text(), "6 GB of free space available.");
}

TEST_F(Start, TakesTheLanguageOfTheOptionBeforeTheStoredOne)
{
    QSettings().setValue("language", "zh_TW");
    EXPECT_EQ(CurrentLanguageTerritory(), "zh_TW");
    options({"-lang=de_DE"});
    InstallTranslators();
    EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "Cancel"), "Abbrechen");
    options({"-lang=C"});
    EXPECT_EQ(CurrentLanguageTerritory(), "en");
    InstallTranslators();
    EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "Cancel"), "Cancel");
}

TEST_F(Start, ShowsEachOptionBesideItsWholeDescription)
{
    const HelpMessageDialog dialog(nullptr, HelpMessageDialog::CommandLineMode);
    const QTextDocument* text = dialog.findChild<QTextEdit*>()->document();
    const QTextCursor option = text->find("-rootcertificates=<file>");
    const QTextTable* table = option.currentTable();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->rows(), 6);
    EXPECT_EQ(table->cellAt(table->cellAt(option).row(), 1).firstCursorPosition().block().text(),
              "Set SSL root certificates for payment request (default: -system-) ");
    EXPECT_FALSE(text->find("UI Options:").currentTable());

    options({"-help-debug"});
    EXPECT_TRUE(
        HelpMessageDialog::plainText(HelpMessageDialog::CommandLineMode).contains("-uiplatform"));
}

TEST_F(Start, TheShutdownWindowCannotBeClosed)
{
    const QWidget main;
    EXPECT_FALSE(ShutdownWindow::showShutdownWindow(&main)->close());
    EXPECT_FALSE(ShutdownWindow::showShutdownWindow(nullptr));
}
