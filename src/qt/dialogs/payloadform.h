// The common part of the forms that issue assets, deal with candy and register applications.
#pragma once

#include "wallet/spend/payloadsend.h"

#include <QCoreApplication>
#include <QString>

#include <functional>
#include <optional>
#include <string>

class QLineEdit;
class QWidget;
class WalletModel;

// Why a form does not go on. Checks throw it, so that the box opens once they have left the locks.
struct Refusal {
    QString text;              // empty for no box
    QWidget* field = nullptr;  // to be marked

    static void unless(bool condition, const QString& text, QWidget* field = nullptr)
    {
        if (!condition) throw Refusal{text, field};
    }
};

// What a form would send, and what the user is asked before: the thing, the amount, and what cannot
// be taken back.
struct Proposal {
    PayloadPayment payment;
    QString question;
};

// The dialogue of one form with the user: its boxes, all in plain text, and the way from the button
// to the sent transaction. Window thread only.
class PayloadForm
{
    Q_DECLARE_TR_FUNCTIONS(PayloadForm)

public:
    // What the forms ask the user to have for the fee.
    static constexpr CAmount FEE_RESERVE = COIN / 100;

    // The page is the parent of the boxes.
    PayloadForm(QWidget* page, const QString& title) : page(page), title(title) {}

    void setModel(WalletModel* walletModel) { model = walletModel; }
    // Whether signing would ask for the passphrase.
    bool needsUnlock() const;
    // In the user's display unit.
    QString formatCoins(CAmount amount) const;

    void warn(const QString& text) const;
    void inform(const QString& text) const;
    // What can be said of a transaction before a peer has taken it.
    void informOfSending() const;

    // Runs checks. False after their refusal was shown.
    bool passes(const std::function<void()>& checks) const;
    // For those checks: runs work under cs_main and the wallet's lock, or refuses while the node is
    // not synchronised.
    void underLocks(const std::function<void(CWallet&)>& work) const;

    // Has `propose` check everything under the locks, and asks without them. After "Yes" it unlocks
    // the wallet, checks again and sends without letting go in between; a proposal that has changed
    // meanwhile is put to the user anew. The wallet ends as locked as it was.
    bool send(const std::function<Proposal(CWallet&)>& propose, const QString& notCommitted) const;

    // Checks that several forms make; they throw a Refusal. An asset must be confirmed, and is the
    // wallet's own when that administers it.
    static CAmount requireBurn();
    static uint256 requireAssetId(const std::string& name);
    static CAssetId_AssetInfo_IndexValue requireOwnAsset(const CWallet& wallet, const uint256& id);
    static uint16_t requireCandyMonths(QLineEdit* field);

    // Why a transaction was not sent; never empty. Any thread.
    static QString describeFailure(const PayloadResult& result, const QString& notCommitted);

private:
    QWidget* const page;
    const QString title;
    WalletModel* model = nullptr;
};

// Without white space at its ends, as UTF-8.
std::string TrimmedText(const QLineEdit* field);

struct NamedAsset {
    uint256 id;
    CAssetData data;
};
// Does not wait for cs_main.
std::optional<NamedAsset> FindAssetByName(const std::string& name, bool fWithMempool);

// That many thousandths of a total that is not negative, rounded down.
CAmount GetCandyAmount(CAmount total, int ratio);

// "1000000.0000" and "1 000 000.0000 gram".
QString FormatBareAmount(CAmount amount, int decimals);
QString FormatAssetAmount(CAmount amount, const CAssetData& asset);
