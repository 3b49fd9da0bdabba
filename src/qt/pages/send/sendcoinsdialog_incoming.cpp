#include "qt/pages/send/sendcoinsdialog.h"
#include "qt/pages/send/sendcoinsentry.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/assetselector.h"

#include <QApplication>
#include <QCheckBox>
#include <QTimer>

#include <algorithm>

static constexpr int RETRY_MILLISECONDS = 100;

SendCoinsEntry* SendCoinsDialog::freeEntry()
{
    const QList<SendCoinsEntry*> list = rows();
    return list.size() == 1 && list.front()->isClear() ? list.front() : addEntry();
}

static AssetSelector::Currency CurrencyOf(const SendCoinsRecipient& recipient)
{
    return recipient.fIsAsset ? AssetSelector::Currency{recipient.assetName, true}
                              : AssetSelector::coin();
}

SendCoinsEntry* SendCoinsDialog::entryOf(const SendCoinsRecipient& request) const
{
    // The row lost its amount when another currency was chosen for the form.
    if (CurrencyOf(request) != assetSelector->currency()) return nullptr;
    const QList<SendCoinsEntry*> list = rows();
    const auto known = std::ranges::find_if(
        list, [&](const SendCoinsEntry* entry) { return entry->holds(request); });
    return known == list.end() ? nullptr : *known;
}

bool SendCoinsDialog::handlePaymentRequest(const SendCoinsRecipient& recipient)
{
    pasteEntry(recipient);
    return true;
}

void SendCoinsDialog::pasteEntry(const SendCoinsRecipient& recipient)
{
    incoming.append(recipient);
    if (incoming.size() == 1) takeIncoming();
}

void SendCoinsDialog::takeIncoming()
{
    while (!incoming.isEmpty()) {
        // The open dialog may be about the form: its payment, or the address of a row.
        if (QApplication::activeModalWidget()) {
            QTimer::singleShot(RETRY_MILLISECONDS, this, &SendCoinsDialog::takeIncoming);
            return;
        }
        const SendCoinsRecipient recipient = incoming.front();
        if (SendCoinsEntry* known = entryOf(recipient)) {
            // The newer copy of a request is valid for longer. A link's row may have been edited.
            if (recipient.paymentRequest.IsInitialized()) {
                known->clear();
                known->setValue(recipient);
            }
        } else if (settleCurrency(recipient)) {
            // A link takes Quicklock from no payment that stands there already.
            if (!recipient.fIsAsset && (recipient.fUseQuicklock || isClear())) {
                checkUseQuicklock->setChecked(recipient.fUseQuicklock);
            }
            freeEntry()->setValue(recipient);
            updateTabsAndLabels();
        }
        incoming.removeFirst();
    }
}

bool SendCoinsDialog::isClear() const
{
    return std::ranges::all_of(rows(), &SendCoinsEntry::isClear);
}

bool SendCoinsDialog::settleCurrency(const SendCoinsRecipient& recipient)
{
    const AssetSelector::Currency wanted = CurrencyOf(recipient);
    const AssetSelector::Currency present = assetSelector->currency();
    if (!isClear()) {
        if (wanted == present) return true;
        if (!GUIUtil::askQuestion(
                this, QMessageBox::Question, tr("Kova Core"),
                tr("The link asks for a payment in %1, but the form holds one in %2. One payment "
                   "cannot do both.\n\nEmpty the form and take the link? With Cancel the form "
                   "stays "
                   "as it is, and you can open the link again later.")
                    .arg(assetSelector->nameOf(wanted), assetSelector->nameOf(present)),
                tr("Yes"), tr("Cancel"))) {
            return false;
        }
        clear();
    }
    assetSelector->choose(wanted);
    updateCurrentAsset();
    return true;
}
