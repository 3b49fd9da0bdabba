// The login item is a desktop entry in the user's autostart folder.
#include "qt/platform/desktop.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"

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
QString Quoted(QString argument)
{
    for (const QChar special : {'\\', '"', '`', '$'}) {
        argument.replace(special, QString('\\') + special);
    }
    argument.replace('%', "%%").replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r");
    return '"' + argument + '"';
}

// Opens the same wallet: with the present network, and what the command line says of the files. The
// rest of the command line was for one start.
QByteArray CommandLine()
{
    QStringList words{Quoted(QCoreApplication::applicationFilePath())};
    const std::string network = Params().NetworkName();
    if (network == CBaseChainParams::TESTNET) words << Quoted("-testnet");
    if (network == CBaseChainParams::REGTEST) words << Quoted("-regtest");
    for (const QString& argument : QCoreApplication::arguments().mid(1)) {
        if (!argument.startsWith('-')) break;
        const QString name = argument.section('=', 0, 0).replace("--", "-");
        QString value = argument.section('=', 1);
        // The next start may have another working directory.
        if (name == "-datadir") value = QDir::current().absoluteFilePath(value);
        if (name == "-datadir" || name == "-conf" || name == "-wallet") {
            words << Quoted(name + '=' + value);
        }
    }
    return "Exec=" + words.join(' ').toUtf8();
}
}  // namespace

namespace GUIUtil
{
bool GetStartOnSystemStartup()
{
    QFile file(EntryFile());
    if (!file.open(QFile::ReadOnly)) return false;
    const QList<QByteArray> lines = file.readAll().split('\n');
    // A desktop's own settings switch an entry off by hiding it.
    return lines.contains(CommandLine()) && !lines.contains("Hidden=true");
}

bool SetStartOnSystemStartup(bool start)
{
    // The entry of another wallet stays.
    if (start == GetStartOnSystemStartup()) return true;
    const QString name = EntryFile();
    if (!start) return QFile::remove(name);

    const QByteArray entry = "[Desktop Entry]\nType=Application\nName=Kova Core\n" + CommandLine() +
                             "\nTerminal=false\n";
    QSaveFile file(name);
    return QDir().mkpath(QFileInfo(name).path()) && file.open(QFile::WriteOnly) &&
           file.write(entry) == entry.size() && file.commit();
}
}  // namespace GUIUtil
