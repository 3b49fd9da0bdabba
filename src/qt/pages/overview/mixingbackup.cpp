/*
 * Decides at each status step whether the keys left since the last backup have run low, makes a
 * new backup on a worker thread and tells the user how it went. makeIfDue() starts make(), and the
 * key count that make() returns reaches the finishing callback, which updates keysBackedUp and
 * lastMade and clears busy. The global nWalletBackups carries the outcome: -1 after an exception,
 * which also stops further attempts here.
 */
#include "qt/pages/overview/mixingbackup.h"

#include "mixwell/client.h"
#include "qt/util/guiutil.h"
#include "util/log.h"
#include "util/ui_interface.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <QSettings>

#include <algorithm>
#include <exception>

void MixingBackup::makeIfDue(CWallet& wallet)
{
    const int64_t keysLeft = wallet.keyPool.nKeysLeftSinceAutoBackup;
    // The mark starts at the highest possible value, so the first low count is due at once. If a
    // backup then leaves 40 keys, still below the warning level, 40 is not due again but 39 is. A
    // count that rises lifts the mark with it.
    keysBackedUp = std::max(keysBackedUp, keysLeft);  // other threads make backups, too
    if (busy || nWalletBackups <= 0) return;
    if (keysLeft >= MIXING_KEYS_WARNING || keysLeft == keysBackedUp) return;

    // Set before the start and cleared in the callback, so steps that come meanwhile return early
    // and no second backup overlaps.
    busy = true;
    // The thread gets the wallet alone. make() is static and so cannot touch the members, which
    // belong to the window thread.
    job.start([&wallet] { return make(wallet); },
              [this](int64_t keysNow) {
                  // A locked wallet was not refilled, and needs another backup once it is.
                  keysBackedUp = nWalletBackups > 0 ? keysNow : std::numeric_limits<int64_t>::max();
                  if (nWalletBackups != -1) lastMade = QDateTime::currentDateTime();
                  busy = false;
              });
}

int64_t MixingBackup::make(CWallet& wallet)
{
    LogPrintMessage(
        "OverviewPage::mixwellStatus -- Very low number of keys left since last automatic backup, "
        "trying to create new backup...\n");
    std::string warning;
    std::string error;
    try {
        AutoBackupWallet(&wallet, "", warning, error);
    } catch (const std::exception& e) {
        // The panel takes -1 as a lasting failure and switches mixing off at its next step.
        nWalletBackups = -1;
        error = e.what();
    }
    // Read after the attempt, because the caller keeps it as the mark for the next one.
    const int64_t keysLeft = wallet.keyPool.nKeysLeftSinceAutoBackup;
    const QString end = nWalletBackups == -1 ? "\n" + mixingIsOff() : QString();
    if (!warning.empty()) {
        LogPrintMessage(
            "OverviewPage::mixwellStatus -- WARNING! Something went wrong on automatic backup: "
            "%s\n",
            warning);
        tell(tr("WARNING! Something went wrong on automatic backup") + ":\n\n" +
                 QString::fromStdString(warning) + end,
             CClientUIInterface::STYLE_WARNING);
    }
    if (!error.empty()) {
        LogPrintMessage(
            "OverviewPage::mixwellStatus -- ERROR! Failed to create automatic backup: %s\n", error);
        tell(tr("ERROR! Failed to create automatic backup") + ":\n\n" +
                 QString::fromStdString(error) + end,
             CClientUIInterface::STYLE_WARNING);
    }
    // Success is silent unless the setting is on; a missing setting counts as off.
    if (warning.empty() && error.empty() && QSettings().value("fLowKeysWarning").toBool()) {
        QString notice =
            tr("Mixing has used most keys of the last automatic backup, so a new one was made.");
        // Any copy of a seed leads to all keys.
        if (!wallet.IsHDEnabled()) {
            notice += " " + tr("Copies that you keep elsewhere lack the new keys: replace them.");
        }
        tell(notice, CClientUIInterface::ICON_INFORMATION);
    }
    return keysLeft;
}

// A box with a warning, or a notice on the desktop. Neither is waited for.
void MixingBackup::tell(const QString& text, unsigned int style)
{
    QueueMessageBox(text.toStdString(), tr("Mixwell").toStdString(), style);
}

QString MixingBackup::describeLast() const
{
    // Kept in memory only, so it is empty after a restart even if older backups exist.
    if (lastMade.isNull()) return {};
    return tr("Last automatic backup: %1").arg(GUIUtil::dateTimeStr(lastMade));
}

QString MixingBackup::failureText()
{
    return tr("ERROR! Failed to create automatic backup") + ", " +
           tr("see debug.log for details.") + "\n\n" + mixingIsOff();
}

QString MixingBackup::mixingIsOff()
{
    return tr("Mixing is disabled, please close your wallet and fix the issue!");
}
