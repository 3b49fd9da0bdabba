#include "qt/dialogs/payloadform.h"

#include "assets/queries.h"
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "payload/limits.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/units.h"
#include "util/money.h"
#include "wallet/wallet.h"

#include <QLineEdit>

namespace
{
bool IsSame(const Proposal& a, const Proposal& b)
{
    // The burn is no part of the record, but the question names it.
    return a.question == b.question && a.payment.record == b.payment.record;
}

void SendOrRefuse(CWallet& wallet, const PayloadPayment& payment, const QString& notCommitted)
{
    const PayloadResult result = SendPayload(wallet, payment);
    if (result.sent) return;
    throw Refusal{PayloadForm::describeFailure(result, notCommitted)};
}
}  // namespace

bool PayloadForm::needsUnlock() const
{
    if (!model) return false;
    const WalletModel::EncryptionStatus status = model->getEncryptionStatus();
    return status == WalletModel::Locked || status == WalletModel::UnlockedForMixingOnly;
}

QString PayloadForm::formatCoins(CAmount amount) const
{
    return QuenaryUnits::formatWithUnit(model->getOptionsModel()->getDisplayUnit(), amount);
}

void PayloadForm::warn(const QString& text) const
{
    GUIUtil::showMessage(page, QMessageBox::Warning, title, text, tr("Ok"));
}

void PayloadForm::inform(const QString& text) const
{
    GUIUtil::showMessage(page, QMessageBox::Information, title, text, tr("Ok"));
}

void PayloadForm::informOfSending() const
{
    inform(tr("The transaction leaves %1. The page Transactions shows when it has been sent.")
               .arg(GUIUtil::whenSent()));
}

bool PayloadForm::passes(const std::function<void()>& checks) const
{
    Refusal refusal;
    try {
        checks();
        return true;
    } catch (const Refusal& thrown) {
        refusal = thrown;
    }
    if (refusal.field) GUIUtil::setValidInput(refusal.field, false);
    if (!refusal.text.isEmpty()) warn(refusal.text);
    return false;
}

void PayloadForm::underLocks(const std::function<void(CWallet&)>& work) const
{
    Refusal::unless(model, tr("Wallet unavailable"));
    CWallet& wallet = *model->getWallet();
    LOCK2(cs_main, wallet.cs_wallet);
    Refusal::unless(IsBlockchainSynced(),
                    tr("Nothing was sent, because the wallet does not know the newest blocks of "
                       "the network yet. Try again as soon as the wallet is up to date, which "
                       "needs a connection to the network."));
    work(wallet);
}

bool PayloadForm::send(const std::function<Proposal(CWallet&)>& propose,
                       const QString& notCommitted) const
{
    return passes([&] {
        std::optional<Proposal> agreed;
        for (;;) {
            // Only to send, so that no question keeps the wallet open.
            std::optional<WalletModel::UnlockContext> unlock;
            if (agreed && needsUnlock()) {
                Refusal::unless(unlock.emplace(model->requestUnlock()).isValid(), {});
            }
            Proposal proposal;
            bool sent = false;
            underLocks([&](CWallet& wallet) {
                proposal = propose(wallet);
                sent = agreed && IsSame(*agreed, proposal);
                if (sent) SendOrRefuse(wallet, proposal.payment, notCommitted);
            });
            if (sent) return;
            unlock.reset();
            Refusal::unless(GUIUtil::askQuestion(page, QMessageBox::Question, title,
                                                 proposal.question, tr("Yes"), tr("Cancel")),
                            {});
            agreed = proposal;
        }
    });
}

CAmount PayloadForm::requireBurn()
{
    const std::optional<CAmount> burn = GetNextBurn();
    Refusal::unless(burn.has_value(), tr("Invalid cancelled kova amount"));
    return *burn;
}

uint256 PayloadForm::requireAssetId(const std::string& name)
{
    uint256 id;
    Refusal::unless(GetAssetIdByAssetName(name, id, false), tr("Invalid asset name"));
    return id;
}

CAssetId_AssetInfo_IndexValue PayloadForm::requireOwnAsset(const CWallet& wallet, const uint256& id)
{
    CAssetId_AssetInfo_IndexValue info;
    Refusal::unless(GetAssetInfoByAssetId(id, info, false), tr("Non-existent asset id"));
    Refusal::unless(IsAdmin(wallet, info.adminAddress), tr("You are not the admin"));
    return info;
}

uint16_t PayloadForm::requireCandyMonths(QLineEdit* field)
{
    const int months = field->text().toInt();
    Refusal::unless(months >= 1 && months <= MAX_CANDY_MONTHS,
                    tr("Invalid candy expired (min: %1, max: %2)").arg(1).arg(MAX_CANDY_MONTHS),
                    field);
    return static_cast<uint16_t>(months);
}

QString PayloadForm::describeFailure(const PayloadResult& result, const QString& notCommitted)
{
    if (result.coinsFallShort) {
        return tr("Insufficient kova funds, this transaction requires a transaction fee of at "
                  "least %1!")
            .arg(QString::fromStdString(FormatMoney(result.fee)));
    }
    return result.reason.empty() ? notCommitted : QString::fromStdString(result.reason);
}

std::string TrimmedText(const QLineEdit* field)
{
    return field->text().trimmed().toStdString();
}

std::optional<NamedAsset> FindAssetByName(const std::string& name, bool fWithMempool)
{
    uint256 id;
    CAssetId_AssetInfo_IndexValue info;
    if (!GetAssetIdByAssetName(name, id, fWithMempool) ||
        !GetAssetInfoByAssetId(id, info, fWithMempool)) {
        return std::nullopt;
    }
    return NamedAsset{id, info.assetData};
}

CAmount GetCandyAmount(CAmount total, int ratio)
{
    // In two parts, as the whole product may leave 64 bits.
    return total / 1000 * ratio + total % 1000 * ratio / 1000;
}

QString FormatBareAmount(CAmount amount, int decimals)
{
    return QuenaryUnits::format(decimals, amount, false, QuenaryUnits::GroupNever, true);
}

QString FormatAssetAmount(CAmount amount, const CAssetData& asset)
{
    return AssetText::amount(amount, asset.decimals, QString::fromStdString(asset.assetUnit));
}
