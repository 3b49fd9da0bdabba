// The login item is a desktop entry in the user's autostart folder.
#include "qt/platform/desktop.h"

#include <QCoreApplication>
#include <QDir>
#include <QSaveFile>
#include <QStandardPaths>

namespace
{
QString EntryFile()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           "/autostart/kova.desktop";
}

// Escaped twice, as the format demands: as one argument of a command, then as a value of the file.
QString QuotedCommand(QString path)
{
    for (const QChar special : {'\\', '"', '`', '$'}) {
        path.replace(special, QString('\\') + special);
    }
    path.replace('%', "%%").replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r");
    return '"' + path + '"';
}
}  // namespace

namespace GUIUtil
{
bool GetStartOnSystemStartup()
{
    // A desktop's own settings switch an entry off by hiding it.
    QFile file(EntryFile());
    return file.open(QFile::ReadOnly) && !file.readAll().split('\n').contains("Hidden=true");
}

bool SetStartOnSystemStartup(bool start)
{
    const QString name = EntryFile();
    if (!start) return !QFile::exists(name) || QFile::remove(name);

    const QByteArray entry = "[Desktop Entry]\nType=Application\nName=Kova Core\nExec=" +
                             QuotedCommand(QCoreApplication::applicationFilePath()).toUtf8() +
                             "\nTerminal=false\n";
    QSaveFile file(name);
    return QDir().mkpath(QFileInfo(name).path()) && file.open(QFile::WriteOnly) &&
           file.write(entry) == entry.size() && file.commit();
}
}  // namespace GUIUtil
