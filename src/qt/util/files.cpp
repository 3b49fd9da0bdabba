#include "qt/util/guiutil.h"

#include "qt/util/messagebox.h"
#include "util/paths.h"
#include "wallet/storage/backupdir.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileDialog>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUrl>

namespace
{
QString StartFolder(const QString& folder)
{
    if (!folder.isEmpty()) return folder;
    // The dialog would offer a folder that does not exist as the name of the file.
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return QFileInfo(documents).isDir() ? documents : QDir::homePath();
}

// "csv" for "Comma separated file (*.csv)".
QString SuffixOf(const QString& filterEntry)
{
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern(R"(.* \(\*\.(.*)[ \)])"));
    return pattern.match(filterEntry).captured(1);
}

QString WithSuffix(const QString& name, const QString& suffix)
{
    if (name.isEmpty() || suffix.isEmpty() || !QFileInfo(name).suffix().isEmpty()) return name;
    return name + (name.endsWith('.') ? "" : ".") + suffix;
}

bool MayWrite(QWidget* parent, const QString& caption, const QString& name)
{
    const QFileInfo file(name);
    if (!file.exists()) return true;
    return GUIUtil::askQuestion(
        parent, QMessageBox::Warning, caption,
        QObject::tr("%1 already exists.\nDo you want to replace it?").arg(file.fileName()),
        QObject::tr("Yes"), QObject::tr("No"));
}

void OpenWithDesktop(const std::filesystem::path& path)
{
    const QString name = GUIUtil::boostPathToQString(path);
    const bool exists = QFileInfo::exists(name);
    if (exists && QDesktopServices::openUrl(QUrl::fromLocalFile(name))) return;
    const QString reason = exists ? QObject::tr("The desktop found no program that opens %1.")
                                  : QObject::tr("%1 does not exist.");
    GUIUtil::showMessage(QApplication::activeWindow(), QMessageBox::Warning,
                         QObject::tr("Kova Core"), reason.arg(name));
}
}  // namespace

namespace GUIUtil
{
QString getSaveFileName(QWidget* parent, const QString& caption, const QString& folder,
                        const QString& filter, QString* selectedSuffix)
{
    for (QString start = StartFolder(folder);;) {
        QString filterEntry;
        const QString typed = QDir::toNativeSeparators(
            QFileDialog::getSaveFileName(parent, caption, start, filter, &filterEntry));
        const QString suffix = SuffixOf(filterEntry);
        if (selectedSuffix) *selectedSuffix = suffix;

        // The dialog has asked only about the name as it was typed.
        const QString name = WithSuffix(typed, suffix);
        if (name == typed || MayWrite(parent, caption, name)) return name;
        start = QFileInfo(name).path();
    }
}

QString getOpenFileName(QWidget* parent, const QString& caption, const QString& folder,
                        const QString& filter, QString* selectedSuffix)
{
    QString filterEntry;
    const QString name =
        QFileDialog::getOpenFileName(parent, caption, StartFolder(folder), filter, &filterEntry);
    if (selectedSuffix) *selectedSuffix = SuffixOf(filterEntry);
    return QDir::toNativeSeparators(name);
}

void openDebugLogfile()
{
    OpenWithDesktop(GetDataDir() / "debug.log");
}

void openConfigfile()
{
    OpenWithDesktop(GetConfigFile());
}

void openMNConfigfile()
{
    OpenWithDesktop(GetMasternodeConfigFile());
}

void showBackups()
{
    OpenWithDesktop(GetBackupsDir());
}

std::filesystem::path qstringToBoostPath(const QString& path)
{
    return path.toStdString();
}

QString boostPathToQString(const std::filesystem::path& path)
{
    return QString::fromStdString(path.string());
}
}  // namespace GUIUtil
