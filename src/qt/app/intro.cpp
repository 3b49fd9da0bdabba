#include "qt/app/intro.h"

#include "qt/models/optionsmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/buttons.h"
#include "util/args.h"
#include "util/options.h"
#include "util/paths.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSettings>

#include <algorithm>
#include <cmath>

using GUIUtil::named;

namespace
{
constexpr quint64 GIGABYTE = 1'000'000'000;
constexpr quint64 CHAIN_GIGABYTES = 5;

QString DefaultDirectory()
{
    return GUIUtil::boostPathToQString(GetDefaultDataDir());
}

quint64 RequiredGigabytes()
{
    const int64_t mebibytes = std::max<int64_t>(GetNumberOption("-prune"), 0);
    return CHAIN_GIGABYTES + static_cast<quint64>(std::ceil(mebibytes * 1048576.0 / GIGABYTE));
}

QLabel* Paragraph(const char* name, const QString& text = {})
{
    auto* label = named<QLabel>(name, text);
    label->setWordWrap(true);
    return label;
}

// True when the program has been at home there. Without its disk, a directory is missing, an empty
// mount point, or one with other files.
bool IsDataDirectory(const QString& directory)
{
    return !QDir(directory).entryList({"kova.conf", "wallet.dat", "blocks", "testnet3"}).isEmpty();
}

// Gives the place of the answer. Return chooses the first, Escape the last.
int Ask(QMessageBox::Icon icon, const QString& question, const QStringList& answers)
{
    QMessageBox box(icon, Intro::tr("Kova Core"), {});
    box.setTextFormat(Qt::PlainText);
    box.setText(question);
    QList<QPushButton*> buttons;
    for (const QString& answer : answers) {
        buttons << box.addButton(answer, QMessageBox::ActionRole);
    }
    box.setDefaultButton(buttons.first());
    box.setEscapeButton(buttons.last());
    box.exec();
    const auto chosen = std::ranges::find(buttons, box.clickedButton());
    return chosen == buttons.end() ? buttons.size() - 1 : chosen - buttons.begin();
}

enum class Answer { USE, CHOOSE, QUIT };

// A new directory begins with an empty wallet, and the old one is where its disk is. So nothing new
// is made before the user has said so.
Answer AskAboutMissing(const QString& directory)
{
    while (!IsDataDirectory(directory)) {
        const int answer =
            Ask(QMessageBox::Warning,
                Intro::tr(
                    "The files of the data directory \"%1\" are missing. Your wallet is there. If "
                    "the directory is on another disk, connect that disk and try again. "
                    "Another directory begins with a new, empty wallet.")
                    .arg(directory),
                {Intro::tr("Try again"), Intro::tr("Choose another directory"), Intro::tr("Quit")});
        if (answer != 0) return answer == 1 ? Answer::CHOOSE : Answer::QUIT;
    }
    return Answer::USE;
}

Answer AskAboutFound(const QString& directory, const QString& present)
{
    const int answer = Ask(
        QMessageBox::Question,
        Intro::tr("The data directory \"%1\", which was missing before, is there again. Do you "
                  "want to use the wallet in it? The one in \"%2\" stays where it is.")
            .arg(directory, present),
        {Intro::tr("Use it again"), Intro::tr("Keep the present directory"), Intro::tr("Quit")});
    return Answer(answer);
}

void Report(QLabel* label, const QString& text, bool warn)
{
    label->setText(text);
    label->setStyleSheet(warn ? "QLabel { color: #800000 }" : "");
}
}  // namespace

bool Intro::pickDataDirectory()
{
    if (!GetTextOption("-datadir").empty()) return true;

    QSettings settings;
    const QString defaultDir = DefaultDirectory();
    const QString chosen = settings.value(OptionsModel::DATA_DIR_KEY).toString();
    QStringList missing = settings.value(OptionsModel::MISSING_DATA_DIRS_KEY).toStringList();
    QString dataDir = chosen.isEmpty() ? defaultDir : chosen;
    bool choose = chosen.isEmpty() || GetBoolOption("-choosedatadir");
    if (const auto found = std::ranges::find_if(missing, IsDataDirectory);
        !choose && found != missing.end()) {
        const QString directory = *found;
        const Answer answer = AskAboutFound(directory, dataDir);
        if (answer == Answer::QUIT) return false;
        missing.removeAll(directory);
        if (answer == Answer::USE)
            settings.setValue(OptionsModel::DATA_DIR_KEY, dataDir = directory);
        settings.setValue(OptionsModel::MISSING_DATA_DIRS_KEY, missing);
    }
    if (!choose) {
        const Answer answer = AskAboutMissing(dataDir);
        if (answer == Answer::QUIT) return false;
        choose = answer == Answer::CHOOSE || !FreespaceChecker::check(dataDir).usable ||
                 settings.value(OptionsModel::DEFAULT_DATA_DIR_KEY).toString() != defaultDir;
    }
    if (choose) {
        Intro intro;
        if (IsDataDirectory(dataDir)) intro.setDataDirectory(dataDir);
        if (!intro.runUntilCreated()) return false;
        // The next start may have another working directory.
        dataDir = QDir::current().filePath(intro.getDataDirectory());
        if (!chosen.isEmpty() && !IsDataDirectory(chosen)) missing << chosen;
        missing.removeAll(dataDir);
        missing.removeDuplicates();
        settings.setValue(OptionsModel::MISSING_DATA_DIRS_KEY, missing);
        settings.setValue(OptionsModel::DATA_DIR_KEY, dataDir);
        settings.setValue(OptionsModel::DEFAULT_DATA_DIR_KEY, defaultDir);
    }
    // The default stays unset, so that the configuration file in it can name another.
    if (dataDir != defaultDir)
        SoftSetArg("-datadir", GUIUtil::qstringToBoostPath(dataDir).string());
    return true;
}

bool Intro::runUntilCreated()
{
    while (exec() == Accepted) {
        try {
            TryCreateDirectory(GUIUtil::qstringToBoostPath(getDataDirectory()));
            return true;
        } catch (const std::filesystem::filesystem_error& e) {
            GUIUtil::showMessage(nullptr, QMessageBox::Critical, tr("Kova Core"),
                                 tr("Error: Specified data directory \"%1\" cannot be created.")
                                         .arg(getDataDirectory()) +
                                     "\n" + QString::fromStdString(e.code().message()));
        }
    }
    return false;
}

Intro::Intro(QWidget* parent) : QDialog(parent), requiredGigabytes(RequiredGigabytes())
{
    setObjectName("Intro");
    setWindowTitle(tr("Welcome"));
    setWindowIcon(QIcon(":/icons/quenary"));
    dataDirDefault = named<QRadioButton>("dataDirDefault", tr("Use the default data directory"));
    dataDirCustom = named<QRadioButton>("dataDirCustom", tr("Use a custom data directory:"));
    QDialogButtonBox* buttons = GUIUtil::okCancelButtons(this);
    okButton = buttons->button(QDialogButtonBox::Ok);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(24, 24, 24, 20);
    rows->setSpacing(10);
    rows->addLayout(buildWelcome());
    rows->addSpacing(10);
    rows->addWidget(dataDirDefault);
    rows->addWidget(dataDirCustom);
    rows->addLayout(buildPathRows());
    rows->addStretch();
    rows->addWidget(buttons);
    resize(674, 363);

    connect(dataDirDefault, &QRadioButton::clicked, this,
            [this] { setDataDirectory(DefaultDirectory()); });
    connect(dataDirCustom, &QRadioButton::clicked, this, [this] { allowCustomPath(true); });
    connect(ellipsisButton, &QPushButton::clicked, this, &Intro::browse);
    connect(dataDirectory, &QLineEdit::textChanged, this, &Intro::requestCheck);
    setDataDirectory(DefaultDirectory());
}

QLayout* Intro::buildWelcome()
{
    auto* logo = new QLabel;
    logo->setPixmap(windowIcon().pixmap(48));
    QLabel* welcome = Paragraph("label_2", tr("Welcome to Kova Core."));
    welcome->setProperty("role", "heading");

    auto* texts = new QVBoxLayout;
    texts->addWidget(welcome);
    if (!QSettings().contains(OptionsModel::DATA_DIR_KEY)) {
        texts->addWidget(
            Paragraph("label_4", tr("As this is the first time the program is launched, you can "
                                    "choose where Kova Core will store its data.")));
    }
    texts->addWidget(
        Paragraph("sizeWarningLabel",
                  tr("Kova Core will download and store a copy of the Kova block chain. At least "
                     "%1GB of data will be stored in this directory, and it will grow over time. "
                     "The wallet will also be stored in this directory.")
                      .arg(requiredGigabytes)));
    auto* row = new QHBoxLayout;
    row->addWidget(logo, 0, Qt::AlignTop);
    row->addSpacing(6);
    row->addLayout(texts, 1);
    return row;
}

QLayout* Intro::buildPathRows()
{
    dataDirectory = named<QLineEdit>("dataDirectory");
    ellipsisButton = named<QPushButton>("ellipsisButton", "...");
    ellipsisButton->setProperty("role", "icon");
    ellipsisButton->setAutoDefault(false);
    freeSpace = Paragraph("freeSpace");
    errorMessage = Paragraph("errorMessage");
    errorMessage->setTextFormat(Qt::RichText);

    auto* path = new QHBoxLayout;
    path->setSpacing(6);
    path->addWidget(dataDirectory);
    path->addWidget(ellipsisButton);
    auto* rows = new QVBoxLayout;
    rows->setContentsMargins(23, 0, 0, 0);
    rows->setSpacing(6);
    rows->addLayout(path);
    rows->addWidget(freeSpace);
    rows->addWidget(errorMessage);
    return rows;
}

QString Intro::getDataDirectory() const
{
    return dataDirectory->text();
}

void Intro::setDataDirectory(const QString& path)
{
    dataDirectory->setText(path);
    const bool custom = path != DefaultDirectory();
    (custom ? dataDirCustom : dataDirDefault)->setChecked(true);
    allowCustomPath(custom);
}

void Intro::allowCustomPath(bool allow)
{
    dataDirectory->setEnabled(allow);
    ellipsisButton->setEnabled(allow);
}

void Intro::browse()
{
    const QString path =
        QFileDialog::getExistingDirectory(this, "Choose data directory", getDataDirectory());
    if (!path.isEmpty()) dataDirectory->setText(QDir::toNativeSeparators(path));
}

void Intro::requestCheck()
{
    okButton->setEnabled(false);
    const QString path = getDataDirectory();
    checker.start([path] { return FreespaceChecker::check(path); },
                  [this, path](const FreespaceChecker::Verdict& verdict) {
                      if (path == getDataDirectory()) setStatus(verdict);
                  });
}

void Intro::setStatus(const FreespaceChecker::Verdict& verdict)
{
    okButton->setEnabled(verdict.usable);
    if (!verdict.usable) {
        Report(errorMessage, tr("Error") + ": " + verdict.message, true);
        freeSpace->clear();
        return;
    }
    Report(errorMessage, verdict.message, false);
    const quint64 gigabytes = verdict.bytesAvailable / GIGABYTE;
    const bool tooLittle = gigabytes < requiredGigabytes;
    QString text = tr("%1 GB of free space available").arg(gigabytes);
    if (tooLittle) text += " " + tr("(of %1 GB needed)").arg(requiredGigabytes);
    Report(freeSpace, text + ".", tooLittle);
}
