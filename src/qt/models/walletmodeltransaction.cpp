#include "qt/models/walletmodeltransaction.h"

#include "keys/address.h"
#include "rpc/commands/wallet/payment.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "wallet/types.h"
#include "wallet/wallettx.h"

#include <algorithm>
#include <limits>
#include <map>
#include <set>

namespace
{
// An output as it was asked for.
struct Wish {
    SendCoinsRecipient* recipient;
    CScript script;
    CAmount amount;
};

std::vector<Wish> WishesOf(QList<SendCoinsRecipient>& recipients)
{
    std::vector<Wish> wishes;
    for (SendCoinsRecipient& recipient : recipients) {
        if (!recipient.paymentRequest.IsInitialized()) {
            const CQuenaryAddress address(recipient.address.toStdString());
            wishes.push_back(
                {&recipient, GetScriptForDestination(address.Get()), recipient.amount});
        }
        for (const auto& [script, amount] : recipient.paymentRequest.getPayTo()) {
            if (amount != 0) wishes.push_back({&recipient, script, amount});
        }
    }
    return wishes;
}
}  // namespace

WalletModelTransaction::WalletModelTransaction(const QList<SendCoinsRecipient>& recipients,
                                               const CoinWishes& wishes)
    : recipients(recipients), wishes(wishes), walletTransaction(std::make_unique<CWalletTx>())
{
}

WalletModelTransaction::~WalletModelTransaction() = default;

unsigned int WalletModelTransaction::getTransactionSize() const
{
    return ::GetSerializeSize(static_cast<const CTransaction&>(*walletTransaction), SER_NETWORK,
                              PROTOCOL_VERSION);
}

CAmount WalletModelTransaction::getTotalTransactionAmount(bool asset, int decimals) const
{
    CAmount total = 0;
    for (const SendCoinsRecipient& recipient : recipients) {
        CAmount amount = recipient.amount;
        if (asset && !ParseFixedPoint(recipient.assetAmount.toStdString(), decimals, &amount)) {
            continue;
        }
        if (__builtin_add_overflow(total, amount, &total)) {
            return std::numeric_limits<CAmount>::max();
        }
    }
    return total;
}

void WalletModelTransaction::newPossibleKeyChange(CWallet* wallet)
{
    keyChange = std::make_unique<CReserveKey>(wallet);
}

void WalletModelTransaction::reassignAmounts(int changePosition)
{
    // The wallet has sorted the outputs, so only their scripts tell whose they are.
    std::map<CScript, std::multiset<CAmount>> values;
    const std::vector<CTxOut>& outputs = walletTransaction->vout;
    for (int i = 0; i < std::ssize(outputs); ++i) {
        if (i != changePosition) values[outputs[i].scriptPubKey].insert(outputs[i].nValue);
    }

    // Payment requests may name one script twice. A recipient that pays no fee finds the output of
    // its exact value; the others take theirs from the largest down.
    std::vector<Wish> wishes = WishesOf(recipients);
    std::ranges::sort(wishes, {}, [](const Wish& wish) {
        return std::pair(wish.recipient->fSubtractFee, -wish.amount);
    });
    for (const Wish& wish : wishes) wish.recipient->amount = 0;
    for (const Wish& wish : wishes) {
        std::multiset<CAmount>& left = values[wish.script];
        auto value = left.upper_bound(wish.amount);
        if (value == left.begin()) continue;
        wish.recipient->amount += *--value;
        left.erase(value);
    }
}
