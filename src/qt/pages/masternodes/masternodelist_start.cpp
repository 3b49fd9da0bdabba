// Starting the user's masternodes from their page.
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "masternode/entry.h"
#include "masternode/list.h"
#include "masternode/queue.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/masternodes/masternodelist.h"
#include "qt/pages/masternodes/masternodetable.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"

using namespace GUIUtil;

bool MasternodeList::whenAgreed(const QString& title, const QString& question,
                                const std::function<void()>& start)
{
    if (!walletModel ||
        !askQuestion(this, QMessageBox::Question, title, question, tr("Yes"), tr("Cancel"))) {
        return false;
    }
    // The unlock ends before the result is shown: an open box does not keep the wallet unlocked.
    const WalletModel::UnlockContext unlocked = walletModel->requestUnlock();
    if (unlocked.isValid()) start();
    return unlocked.isValid();
}

void MasternodeList::startSelected()
{
    const QModelIndexList selected = myTable->selectionModel()->selectedRows();
    if (selected.isEmpty()) return;
    const QString alias = selected.first().data().toString();
    const Entry* const entry = masternodeConfig.find(
        selected.first().data(MasternodeTable::KeyRole).toByteArray().toStdString());
    std::optional<AliasResult> result;
    const auto start = [&] {
        if (entry) result = StartMasternode(*entry, true, *g_connman);
    };
    QString question = tr("Are you sure you want to start masternode %1?").arg(alias);
    if (entry) question += costOfRestart(*entry);
    if (!whenAgreed(tr("Confirm masternode start"), question, start)) return;
    showMessage(this, QMessageBox::NoIcon, tr("masternodes"), describe(alias, result), {},
                Qt::RichText);
    updateMyNodeList(true);
}

QString MasternodeList::describe(const QString& alias, const std::optional<AliasResult>& result)
{
    QString text = "<center>Alias: " + HtmlEscape2(alias);
    if (result && result->fSuccess) {
        text += "<br>" + tr("Successfully started masternode.");
    } else if (result) {
        text += "<br>" + tr("Failed to start masternode.") + "<br>" + tr("Error:") +
                HtmlEscape2(QString::fromStdString(result->error));
    }
    return text + "</center>";
}

void MasternodeList::startAll()
{
    startMany(StartMode::ALL, tr("Confirm all masternodes start"),
              tr("Are you sure you want to start ALL masternodes?"));
}

QString MasternodeList::costOfRestart(const Entry& entry)
{
    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(entry.GetOutPoint(), listed) ||
        !CMasternode::IsValidStateForAutoStart(listed.nState)) {
        return "";
    }
    const double minutes = mnodeman.CountMasternodes() * QUEUE_MINUTES_PER_MASTERNODE;
    return "\n\n" +
           tr("A masternode that runs already is announced anew. It then gets no payment for about "
              "%1.")
               .arg(formatNiceTimeOffset(static_cast<qint64>(minutes * 60)));
}

void MasternodeList::startMissing()
{
    if (!IsMasternodeListSynced()) {
        showMessage(this, QMessageBox::Critical, tr("Command is not available right now"),
                    tr("You can't use this command until masternode list is synced"), tr("Yes"));
        return;
    }
    startMany(StartMode::MISSING, tr("Confirm missing masternodes start"),
              tr("Are you sure you want to start MISSING masternodes?"));
}

void MasternodeList::startMany(StartMode mode, const QString& title, const QString& question)
{
    std::vector<AliasResult> results;
    const auto start = [&] {
        for (const Entry& entry : UsableMasternodeEntries()) {
            if (mode == StartMode::MISSING && mnodeman.Has(entry.GetOutPoint())) continue;
            results.push_back(StartMasternode(entry, false, *g_connman));
        }
    };
    if (!whenAgreed(title, question, start)) return;
    if (walletModel->getEncryptionStatus() != WalletModel::Unencrypted) {
        walletModel->setWalletLocked(true);
    }
    showMessage(this, QMessageBox::Information, tr("masternodes"), summarize(results), tr("Ok"));
    updateMyNodeList(true);
}

QString MasternodeList::summarize(const std::vector<AliasResult>& results)
{
    size_t started = 0, failed = 0;
    std::string others;
    for (const AliasResult& result : results) {
        if (result.fSuccess) {
            ++started;
        } else if (result.fLeftAlone) {
            others += "\nLeft " + result.alias + " alone. " + result.error;
        } else {
            ++failed;
            others += "\nFailed to start " + result.alias + ". Error: " + result.error;
        }
    }
    return tr("Successfully started %1 masternodes, failed to start %2, total %3")
               .arg(started)
               .arg(failed)
               .arg(started + failed) +
           QString::fromStdString(others);
}
