#include "qt/dialogs/helpmessagedialog.h"

#include "node/options.h"
#include "qt/util/guiutil.h"
#include "util/args.h"
#include "util/options.h"
#include "util/version.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QIcon>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QScrollArea>
#include <QTextEdit>
#include <QTextTable>

namespace
{
QWidget* ScrollingPage(const QString& html)
{
    auto* label = new QLabel(html);
    label->setObjectName("aboutMessage");
    label->setTextFormat(Qt::RichText);
    label->setWordWrap(true);
    label->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard |
                                   Qt::LinksAccessibleByMouse);
    label->setOpenExternalLinks(true);
    label->setCursor(Qt::IBeamCursor);
    label->setMargin(8);

    auto* area = new QScrollArea;
    area->setObjectName("scrollArea");
    area->setWidgetResizable(true);
    area->setWidget(label);
    return area;
}

QLabel* Logo()
{
    auto* logo = new QLabel;
    logo->setObjectName("aboutLogo");
    logo->setPixmap(QIcon(":/images/" + GUIUtil::getThemeName() + "/about").pixmap(96, 464));
    return logo;
}

// Each group of the option help becomes a heading and a table of options and descriptions.
void InsertOptions(QTextCursor cursor, const QString& help)
{
    QTextTableFormat columns;
    columns.setBorder(0);
    columns.setCellPadding(2);
    columns.setBottomMargin(14);
    columns.setColumnWidthConstraints({QTextLength(QTextLength::PercentageLength, 35),
                                       QTextLength(QTextLength::PercentageLength, 65)});
    QTextCharFormat heading;
    heading.setFontWeight(QFont::Bold);

    QTextTable* table = nullptr;
    for (const QString& line : help.split('\n', Qt::SkipEmptyParts)) {
        if (line.startsWith("  -")) {
            if (table) {
                table->appendRows(1);
            } else {
                table = cursor.insertTable(1, 2, columns);
            }
            const int row = table->rows() - 1;
            table->cellAt(row, 0).firstCursorPosition().insertText(line.trimmed(), {});
            cursor = table->cellAt(row, 1).firstCursorPosition();
        } else if (line.startsWith("   ")) {
            cursor.insertText(line.trimmed() + " ", {});
        } else {
            table = nullptr;
            cursor.movePosition(QTextCursor::End);
            cursor.insertText(line.trimmed(), heading);
        }
    }
}
}  // namespace

HelpMessageDialog::HelpMessageDialog(QWidget* parent, HelpMode mode) : QDialog(parent)
{
    setObjectName("HelpMessageDialog");
    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins(12, 12, 12, 12);
    columns->setSpacing(12);
    auto* rows = new QVBoxLayout;

    switch (mode) {
        case AboutMode:
            setWindowTitle(tr("About Kova Core"));
            columns->addWidget(Logo(), 0, Qt::AlignTop);
            rows->addWidget(ScrollingPage(aboutHtml()));
            break;
        case CommandLineMode:
            setWindowTitle(tr("Command-line options"));
            rows->addWidget(optionTables());
            break;
        case MixingInfoMode:
            setWindowTitle(tr("Mixwell information"));
            rows->addWidget(ScrollingPage(mixingHtml()));
            break;
    }

    auto* okButton = new QDialogButtonBox(QDialogButtonBox::Ok);
    okButton->setObjectName("okButton");
    okButton->button(QDialogButtonBox::Ok)->setProperty("role", "primary");
    connect(okButton, &QDialogButtonBox::accepted, this, &QDialog::accept);
    rows->addWidget(okButton);
    columns->addLayout(rows, 1);
    resize(780, 500);
}

QString HelpMessageDialog::plainText(HelpMode mode)
{
    if (mode == AboutMode) return versionLine() + "\n" + QString::fromStdString(LicenseInfo());
    if (mode == CommandLineMode) return versionLine() + "\n" + usage() + "\n" + optionsText();
    return {};
}

QString HelpMessageDialog::versionLine()
{
    return tr("Kova Core") + " " + tr("version") + " " +
           QString::fromStdString(FormatFullVersion() + " | build info: " + FormatFullBuildInfo()) +
           " " + tr("(%1-bit)").arg(8 * sizeof(void*));
}

QString HelpMessageDialog::usage()
{
    return tr("Usage:") + "\n  kova-qt [" + tr("command-line options") + "]" + QString(21, ' ') +
           "\n";
}

QString HelpMessageDialog::optionsText()
{
    std::string text =
        HelpMessage(HMM_WINDOWED) + HelpMessageGroup(tr("UI Options:").toStdString());
    const auto add = [&](const char* option, const QString& description) {
        text += HelpMessageOpt(option, description.toStdString());
    };
    const bool debug = GetBoolOption("-help-debug");
    if (debug)
        add("-allowselfsignedrootcertificates", "Allow self signed root certificates (default: 0)");
    add("-choosedatadir", tr("Choose data directory on startup (default: %u)").replace("%u", "0"));
    add("-lang=<lang>", tr("Set language, for example \"de_DE\" (default: system locale)"));
    add("-min", tr("Start minimized"));
    add("-rootcertificates=<file>",
        tr("Set SSL root certificates for payment request (default: -system-)"));
    add("-splash", tr("Show splash screen on startup (default: %u)").replace("%u", "1"));
    add("-resetguisettings", tr("Reset all settings changed in the GUI"));
    if (debug) {
        add("-uiplatform",
            "Select platform to customize UI for (one of windows, macosx, other; default: macosx)");
    }
    return QString::fromStdString(text);
}

QWidget* HelpMessageDialog::optionTables()
{
    auto* edit = new QTextEdit;
    edit->setObjectName("helpMessage");
    edit->setReadOnly(true);
    edit->setUndoRedoEnabled(false);
    QTextCursor cursor(edit->document());
    cursor.beginEditBlock();
    cursor.insertText(versionLine() + "\n" + usage() + "\n");
    InsertOptions(cursor, optionsText());
    cursor.endEditBlock();
    edit->moveCursor(QTextCursor::Start);
    return edit;
}

QString HelpMessageDialog::aboutHtml()
{
    QString licence = QString::fromStdString(LicenseInfo());
    licence.replace(QRegularExpression("<(.*?)>"), R"(<a href="\1">\1</a>)");
    return "<b>" + versionLine() + "</b><br><br>" + licence.replace("\n\n", "<br><br>");
}

QString HelpMessageDialog::mixingHtml()
{
    return tr(
        "<h3>Mixwell Basics</h3>"
        "<p>Mixwell gives you financial privacy by obscuring where your funds came from. The funds "
        "in your wallet consist of separate inputs, which you can think of as discrete coins. "
        "Mixwell mixes your inputs with those of two other people, without your coins ever leaving "
        "your wallet.</p><hr>"
        "<b>The process works like this:</b><ol>"
        "<li>Your inputs are first broken down into the standard denominations 0.01, 0.1, 1 and "
        "10 KOVA.</li>"
        "<li>Your wallet asks masternodes to mix a denomination. It sends them nothing that "
        "identifies you.</li>"
        "<li>When two other people ask for the same denomination, a session begins. The masternode "
        "has all three wallets pay the transformed inputs back to themselves, each to a change "
        "address of its own.</li>"
        "<li>This is repeated for each denomination. Each pass is called a \"round\", and every "
        "round makes the origin of your funds exponentially harder to find.</li>"
        "<li>Mixing runs in the background, so your funds are already mixed when you want to "
        "pay.</li></ol><hr>"
        "<p><b>IMPORTANT:</b> Your wallet holds 1000 change addresses. Each mixing event uses up "
        "to 9 of them, so they last for about 100 events. When 900 are used, your wallet must "
        "create more, and it can do so only with automatic backups enabled. Users without "
        "automatic backups therefore have mixing disabled as well.</p><hr>");
}
