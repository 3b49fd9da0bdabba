#include "qt/util/guiutil.h"

#include "consensus/chainparams.h"
#include "keys/address.h"
#include "qt/util/csvmodelwriter.h"
#include "qt/util/messagebox.h"
#include "qt/util/networkstyle.h"
#include "qt/util/platformstyle.h"
#include "qt/util/questionbox.h"
#include "unit/qt/helpers.h"
#include "unit/qt/letters.h"
#include "util/args.h"
#include "util/paths.h"

#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QProxyStyle>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSettings>
#include <QStandardItemModel>
#include <QTemporaryDir>

namespace
{
TEST(GuiUtil, LongToolTipsBecomeRichText)
{
    QWidget widget;
    widget.installEventFilter(new GUIUtil::ToolTipToRichTextFilter(8, &widget));
    const std::pair<const char*, const char*> cases[] = {
        {"1 < 2 ok", "1 < 2 ok"},
        {"1 < 2\nyes", "<qt style='white-space:pre'>1&nbsp;&lt;&nbsp;2<br>\nyes</qt>"},
        {"one<br/>two", "<qt style='white-space:pre'>one<br/>two</qt>"},
        {"<qt>as it is</qt>", "<qt>as it is</qt>"},
    };
    for (const auto& [given, shown] : cases) {
        widget.setToolTip(given);
        EXPECT_EQ(widget.toolTip(), shown);
    }
}

TEST(GuiUtil, SavingAsksAboutTheCompletedName)
{
    const QTemporaryDir folder;
    QFile(folder.filePath("wallet.dat")).open(QFile::WriteOnly);

    // An empty name cancels the dialog.
    QStringList names;
    QStringList answers;
    const Answering<QFileDialog> typing([&](QFileDialog& dialog) {
        const QString name = names.takeFirst();
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name);
        (static_cast<QDialog&>(dialog).*(name.isEmpty() ? &QDialog::reject : &QDialog::accept))();
    });
    const Answering<QMessageBox> deciding(
        [&](QMessageBox& box) { Press(box, answers.takeFirst()); });
    const auto save = [&](const QStringList& typed, const QStringList& pressed) {
        names = typed;
        answers = pressed;
        QString suffix;
        const QString name =
            GUIUtil::getSaveFileName(nullptr, "Backup", folder.path(), "Data (*.dat)", &suffix);
        EXPECT_TRUE(names.isEmpty() && answers.isEmpty());
        return QFileInfo(name).fileName();
    };
    EXPECT_EQ(save({"copy"}, {}), "copy.dat");
    EXPECT_EQ(save({"copy."}, {}), "copy.dat");
    EXPECT_EQ(save({"copy.bak"}, {}), "copy.bak");
    EXPECT_EQ(save({"wallet"}, {"Yes"}), "wallet.dat");
    EXPECT_EQ(save({"wallet", "other"}, {"No"}), "other.dat");
    EXPECT_EQ(save({"wallet", ""}, {"No"}), "");
}

TEST(GuiUtil, BoxesShowPlainTextAndOutliveTheirParent)
{
    auto parent = std::make_unique<QWidget>();
    const Answering<QMessageBox> answering([&](QMessageBox& box) {
        EXPECT_EQ(box.textFormat(), Qt::PlainText);
        if (box.text() == "<b>escape") return QTest::keyClick(&box, Qt::Key_Escape);
        if (box.text() == "return") return QTest::keyClick(&box, Qt::Key_Return);
        parent.reset();
    });
    for (const char* text : {"<b>escape", "return", "quit"}) {
        EXPECT_FALSE(GUIUtil::askQuestion(parent.get(), QMessageBox::Question, "", text, "Y", "N"));
    }
}

TEST(GuiUtil, ALongQuestionScrollsAboveItsSummaryAndButtons)
{
    const QSize screen = qApp->primaryScreen()->availableGeometry().size();
    const Answering<QMessageBox> answering([&](QMessageBox& box) {
        EXPECT_LE(box.height(), screen.height());
        EXPECT_LE(box.width(), screen.width());
        if (const auto* area = box.findChild<QScrollArea*>()) {
            EXPECT_EQ(area->verticalScrollBar()->maximum(),
                      area->widget()->height() - area->viewport()->height());
        }
        const auto* summary = box.findChild<QLabel*>("qt_msgbox_informativelabel");
        for (const QWidget* widget : std::initializer_list<const QWidget*>{
                 summary, box.defaultButton(), box.escapeButton()}) {
            EXPECT_TRUE(box.rect().contains(widget->geometry())) << "hidden";
            EXPECT_FALSE(widget->visibleRegion().isEmpty());
        }
        Press(box, "Y");
    });
    for (const int lines : {3, 35, 400}) {
        const QString text =
            QString("A recipient who is paid something<br>").repeated(lines) + QString(400, 'm');
        auto* const box = new QMessageBox;
        box->setText(text);
        box->setInformativeText("Total: 5" + QString("<br>= 5 000").repeated(9));
        EXPECT_TRUE(GUIUtil::isAgreedTo(box, "Y", "N"));
    }
}

TEST(GuiUtil, OneEndlessWordWidensNoBox)
{
    const Answering<QMessageBox> answering([&](QMessageBox& box) {
        EXPECT_LE(box.width(), qApp->primaryScreen()->availableGeometry().width());
        EXPECT_LE(box.height(), 300);
        const auto* area = box.findChild<QScrollArea*>();
        ASSERT_TRUE(area);
        EXPECT_GT(area->horizontalScrollBar()->maximum(), 0) << "it cannot be read to its end";
        Press(box, "Y");
    });
    EXPECT_TRUE(
        GUIUtil::askQuestion(nullptr, QMessageBox::Question, "", QString(40'000, 'x'), "Y", "N"));
}

TEST(GuiUtil, ABoxIsNoNarrowerThanItsTitle)
{
    const QString title = "Kova Core - Send Coins to somebody else";
    const Answering<QMessageBox> answering([&](QMessageBox& box) {
        EXPECT_GT(box.width(), box.fontMetrics().horizontalAdvance(title) * 5 / 4 + 100);
        Press(box, "Ok");
    });
    GUIUtil::showMessage(nullptr, QMessageBox::Warning, title, "No.", "Ok");
}

TEST(GuiUtil, AFileThatCannotBeOpenedIsNamedWithTheReason)
{
    const QTemporaryDir folder;
    SetArg("-datadir", folder.path().toStdString());
    SelectParams("main");
    ClearDatadirCache();
    QStringList texts;
    const Answering<QMessageBox> reading([&](QMessageBox& box) {
        texts << box.text();
        box.accept();
    });
    const QString log = folder.filePath("debug.log");
    GUIUtil::openDebugLogfile();
    // This platform has no programs at all.
    ASSERT_TRUE(QFile(log).open(QFile::WriteOnly));
    GUIUtil::openDebugLogfile();
    EXPECT_EQ(texts, QStringList({log + " does not exist.",
                                  "The desktop found no program that opens " + log + "."}));
}

TEST(GuiUtil, AddressesHaveEquallyWideLettersInTheUsualSize)
{
    const QFont fixed = GUIUtil::fixedPitchFont();
    EXPECT_TRUE(HasEquallyWideLetters(fixed));
    EXPECT_EQ(QFontInfo(fixed).pixelSize(), QFontInfo(QFont()).pixelSize());
    EXPECT_FALSE(HasEquallyWideLetters(GUIUtil::interfaceFont(12)));
}

TEST(GuiUtil, Dust)
{
    SelectParams("main");
    const QString address = QString::fromStdString(CQuenaryAddress(CKeyID()).ToString());
    EXPECT_TRUE(GUIUtil::isDust(address, 0));
    EXPECT_FALSE(GUIUtil::isDust(address, COIN));
}

TEST(GuiUtil, WindowsReturnToTheirPlaceOnAScreen)
{
    QSettings().clear();
    const QSize usual(300, 200);
    // The usual place lies above and to the left of this small screen.
    ASSERT_EQ(qApp->primaryScreen()->availableGeometry(), QRect(0, 0, 800, 600));
    const QPoint corner(0, 40);  // with room for a title bar
    const auto restored = [&](const QPoint& place, const QSize& size = {400, 250}) {
        QWidget before, after;
        before.setGeometry(QRect(place, size));
        GUIUtil::saveWindowGeometry("nTest", &before);
        GUIUtil::restoreWindowGeometry("nTest", usual, &after);
        return QRect(after.pos(), after.size());
    };
    EXPECT_EQ(restored({30, 40}), QRect(30, 40, 400, 250));
    // Under Wayland, every window says that it is there.
    EXPECT_EQ(restored({0, 0}), QRect(0, 0, 400, 250));
    EXPECT_EQ(restored({9000, 40}), QRect(corner, usual));
    // From a larger screen.
    EXPECT_EQ(restored({700, 500}), QRect(400, 350, 400, 250));
    EXPECT_EQ(restored({30, 40}, {2000, 300}), QRect(0, 40, 800, 300));

    // One that needs more room than the screen has keeps the size from before it was maximised.
    QWidget wide;
    wide.setGeometry(30, 40, 400, 250);
    GUIUtil::saveWindowGeometry("nTest", &wide);
    wide.setWindowState(Qt::WindowMaximized);
    wide.setMinimumWidth(900);
    GUIUtil::saveWindowGeometry("nTest", &wide);
    EXPECT_EQ(QSettings().value("nTestSize").toSize(), QSize(400, 250));
}

TEST(GuiUtil, OldSettingsAreForgottenOnce)
{
    QSettings settings;
    settings.clear();
    settings.setValue("theme", "old");
    GUIUtil::migrateQtSettings();
    EXPECT_EQ(GUIUtil::getThemeName(), "light");
    EXPECT_FALSE(settings.contains("theme"));
    settings.setValue("theme", "light");
    GUIUtil::migrateQtSettings();
    EXPECT_EQ(settings.value("theme").toString(), "light");
}

TEST(Styles, TestNetworksHaveTheirOwnNameAndColour)
{
    const QString name = QApplication::applicationName();
    const auto picture = [](const NetworkStyle& s) { return s.getAppIcon().pixmap(64).toImage(); };
    const auto main = NetworkStyle::instantiate("main");
    EXPECT_EQ(QApplication::applicationName(), "Kova-Qt");
    const auto regtest = NetworkStyle::instantiate("regtest");
    EXPECT_EQ(QApplication::applicationName(), "Kova-Qt-testnet");
    EXPECT_EQ(regtest->getTitleAddText(), "[regtest]");
    EXPECT_NE(picture(*main), picture(*regtest));
    EXPECT_FALSE(NetworkStyle::instantiate("Main"));
    QApplication::setApplicationName(name);

    QImage image(2, 1, QImage::Format_ARGB32);
    image.setPixel(0, 0, qRgba(0, 0, 255, 77));
    image.setPixel(1, 0, qRgba(128, 128, 128, 255));
    NetworkStyle::rotateColors(image, 240, 0);
    EXPECT_EQ(image.pixel(0, 0) & 0xfffcfcfc, qRgba(0, 252, 0, 77));
    EXPECT_EQ(image.pixel(1, 0), qRgba(128, 128, 128, 255));
}

TEST(Styles, TheDesktopsColoursChangeNothing)
{
    const QColor text = QApplication::palette().color(QPalette::Text);
    QApplication::setPalette(QPalette(Qt::black));
    EXPECT_EQ(QApplication::palette().color(QPalette::Text), text);
    EXPECT_EQ(QApplication::palette().color(QPalette::Base), QColor(Qt::white));
}

TEST(Styles, TheDesktopsFontAndStyleChangeNothing)
{
    const QFont font = QApplication::font();
    QApplication::setFont(QFont("Serif", 20));
    EXPECT_EQ(QApplication::font(), font);

    // KDE's style comes with a font for labels.
    struct DesktopStyle : QProxyStyle {
        void polish(QApplication*) override { QApplication::setFont(QFont("Serif"), "QLabel"); }
    };
    const int rows =
        QApplication::style()->pixelMetric(QStyle::PM_HeaderDefaultSectionSizeVertical);
    for (int choice = 0; choice < 2; ++choice) {
        QApplication::setStyle(new DesktopStyle);
        EXPECT_EQ(QApplication::font("QLabel"), font);
        EXPECT_EQ(QApplication::style()->pixelMetric(QStyle::PM_HeaderDefaultSectionSizeVertical),
                  rows);
    }
}

TEST(Styles, AnOpenQuestionKeepsItsDefaultButton)
{
    QMessageBox box;
    box.addButton("Pay", QMessageBox::YesRole);
    box.setDefaultButton(box.addButton("Cancel", QMessageBox::NoRole));
    box.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
    QApplication::setStyle(new QProxyStyle);
    EXPECT_TRUE(box.defaultButton()->isDefault() && box.defaultButton()->hasFocus());
}

TEST(Styles, Platforms)
{
    EXPECT_TRUE(PlatformStyle::instantiate("windows")->getImagesOnButtons());
    EXPECT_TRUE(PlatformStyle::instantiate("macosx")->getUseExtraSpacing());
    EXPECT_FALSE(PlatformStyle::instantiate("MACOSX"));

    QPixmap red(4, 4);
    red.fill(Qt::red);
    const PlatformStyle colouring("own", true, true, false);
    EXPECT_EQ(colouring.SingleColorIcon(QIcon(red)).pixmap(4).toImage().pixelColor(0, 0),
              QApplication::palette().color(QPalette::Highlight));
}

TEST(Csv, QuotesEverythingAndGuardsStrangersText)
{
    QStandardItemModel model;
    model.appendRow({new QStandardItem("=cmd()"), new QStandardItem("-1.5")});
    model.appendRow({new QStandardItem("a\"b,\n金"), new QStandardItem("")});
    model.appendRow({new QStandardItem("units"), new QStandardItem("-1.0 +cmd|a!A0")});
    model.appendRow({new QStandardItem("units"), new QStandardItem("-1.0 kg")});
    model.appendRow({new QStandardItem("Rent;=2*3, \"@A1\t-x"), new QStandardItem("-1.0 “k;g”")});
    model.appendRow({new QStandardItem("a-b = c\n\u00A0+1"), new QStandardItem("-1.0 “k;=g”")});
    const auto write = [&model](const QString& name) {
        CSVModelWriter writer(name);
        writer.setModel(&model);
        writer.addColumn("Label", 0);
        writer.addAmounts("Amount", 1);
        return writer.write();
    };

    const QTemporaryDir folder;
    QFile file(folder.filePath("out.csv"));
    ASSERT_TRUE(write(file.fileName()) && file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll().toStdString(),
              "\"Label\",\"Amount\"\n\"'=cmd()\",\"-1.5\"\n\"a\"\"b,\n金\",\"\"\n"
              "\"units\",\"'-1.0 +cmd|a!A0\"\n\"units\",\"-1.0 kg\"\n"
              "\"Rent;'=2*3, \"\"'@A1\t'-x\",\"-1.0 “k;g”\"\n"
              "\"a-b = c\n\u00A0'+1\",\"'-1.0 “k;'=g”\"\n");
    EXPECT_FALSE(write(folder.filePath("missing/out.csv")));
    EXPECT_FALSE(write("/dev/full"));
}
}  // namespace
