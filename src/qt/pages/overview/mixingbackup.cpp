#include "qt/pages/overview/mixingbackup.h"

#include "mixwell/client.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "util/log.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <QSettings>

#include <algorithm>
#include <exception>
#include <limits>

namespace
{
QString Escaped(const std::string& text)
{
    return GUIUtil::HtmlEscape2(QString::fromStdString(text));
}
}  // namespace

void MixingBackup::makeIfDue(CWallet& wallet, QWidget* status)
{
    const int64_t keysLeft = wallet.nKeysLeftSinceAutoBackup;
    keysBackedUp = std::max(keysBackedUp, keysLeft);  // others make backups, too
    if (busy || nWalletBackups <= 0) return;
    if (keysLeft >= MIXING_KEYS_WARNING || keysLeft == keysBackedUp) return;

    busy = true;
    announce(status);
    job.start([&wallet] { return make(wallet); },
              [this](const Result& result) {
                  // A locked wallet was not refilled, and needs another backup once it is.
                  keysBackedUp =
                      nWalletBackups > 0 ? result.keysLeft : std::numeric_limits<int64_t>::max();
                  report(result);
                  busy = false;
              });
}

void MixingBackup::announce(QWidget* status)
{
    const bool warns = QSettings().value("fLowKeysWarning").toBool();
    LogPrintMessage(
        "OverviewPage::mixwellStatus -- Very low number of keys left since last automatic backup, "
        "%s and trying to create new backup...\n",
        warns ? "warning user" : "skipping warning");
    if (!warns) return;

    const QString warning =
        tr("Very low number of keys left since last automatic backup!") + "<br><br>" +
        tr("We are about to create a new automatic backup for you, however "
           "<span style='color:red;'> you should always make sure you have backups saved in some "
           "safe place</span>!") +
        "<br><br>" + tr("Note: You turn this message off in options.");
    status->setToolTip(warning);
    warn(warning);
}

MixingBackup::Result MixingBackup::make(CWallet& wallet)
{
    Result result;
    try {
        AutoBackupWallet(&wallet, "", result.warning, result.error);
    } catch (const std::exception& e) {
        nWalletBackups = -1;
        result.error = e.what();
    }
    result.keysLeft = wallet.nKeysLeftSinceAutoBackup;
    return result;
}

void MixingBackup::report(const Result& result)
{
    if (!result.warning.empty()) {
        LogPrintMessage(
            "OverviewPage::mixwellStatus -- WARNING! Something went wrong on automatic backup: "
            "%s\n",
            result.warning);
        warn(tr("WARNING! Something went wrong on automatic backup") + ":<br><br>" +
             Escaped(result.warning));
    }
    if (!result.error.empty()) {
        LogPrintMessage(
            "OverviewPage::mixwellStatus -- ERROR! Failed to create automatic backup: %s\n",
            result.error);
        warn(tr("ERROR! Failed to create automatic backup") + ":<br><br>" + Escaped(result.error) +
             "<br>" + tr("Mixing is disabled, please close your wallet and fix the issue!"));
    }
}

QString MixingBackup::failureToolTip()
{
    return tr("ERROR! Failed to create automatic backup") + ", " +
           tr("see debug.log for details.") + "<br><br>" +
           tr("Mixing is disabled, please close your wallet and fix the issue!");
}

void MixingBackup::warn(const QString& markup)
{
    GUIUtil::showMessage(parent, QMessageBox::Warning, tr("Mixwell"), markup, tr("Ok"),
                         Qt::RichText);
}
