// The wallet's payments to itself that come before a session: denominations, and coins for
// collaterals. Each spends the coins of one address, so that it ties no two together.
#include "mixwell/client.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/mixing/balances.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/mixable.h"
#include "wallet/wallet.h"

namespace
{
// With more coins than this of a denomination, no more of it are made.
constexpr int MIXING_DENOM_COUNT_MAX = 100;
// The limit counts for one denomination in one payment: SplitIntoDenominations starts again at 1
// for the next one, so a payment can hold 11 outputs of several denominations.
constexpr int MAX_OUTPUTS_OF_DENOMINATION = 11;

// Pays amounts from the coins of one address to new keys, and the rest back to it.
class OwnPayment
{
public:
    // The caller's name is for the log.
    OwnPayment(const char* caller, const CompactTallyItem& from) : caller(caller)
    {
        // Without destChange the rest would go to a key from the pool, and that would tie one more
        // address to this one.
        coinControl.destChange = from.txdest;
        for (const CTxIn& in : from.vecTxIn) coinControl.Select(in.prevout);
    }
    // A payment given up on the way, for want of a key or of a transaction, hands its reserved
    // keys back here, so the callers can simply return.
    ~OwnPayment() { keys.ReturnAll(); }

    // False when the key pool runs out.
    bool AddOutputs(const std::vector<CAmount>& amounts)
    {
        for (const CAmount nAmount : amounts) {
            // Each output gets a key of its own, also where amounts are equal. Keys taken before
            // the pool ran dry stay in the holder until the destructor.
            const std::optional<CScript> script = keys.AddKey(*pwalletMain);
            if (!script) return false;
            CRecipient& recipient = recipients.emplace_back();
            recipient.scriptPubKey = *script;
            recipient.nAmount = nAmount;
        }
        return true;
    }

    // The label stands before "Error" in the log.
    bool Build(AvailableCoinsType nCoinType, const char* label)
    {
        // Fee and change position are local, so a second Build on the same object starts afresh
        // with the same recipients. MakeCollateralAmounts relies on this when it tries another
        // coin type.
        CAmount nFee = 0;
        int nChangePos = -1;
        std::string strReason;
        if (pwalletMain->CreateTransaction(recipients, wtx, changeKey, nFee, nChangePos, strReason,
                                           {.type = nCoinType, .control = &coinControl})) {
            return true;
        }
        LogPrintMessage("CMixwellClient::%s -- %sError: %s\n", caller, label, strReason);
        return false;
    }

    // The keys are kept before the transaction goes out: a key that went back to the pool could be
    // handed out again although a payment to it exists. If KeepAll fails, CommitTransaction is not
    // called.
    bool Commit(CConnman& connman)
    {
        if (!keys.KeepAll() || !pwalletMain->CommitTransaction(wtx, changeKey, &connman)) {
            LogPrintMessage("CMixwellClient::%s -- CommitTransaction failed!\n", caller);
            return false;
        }
        LogPrintMessage("CMixwellClient::%s -- txid=%s\n", caller, wtx.GetHash().GetHex());
        return true;
    }

private:
    // Just the pointer is stored, so the name must outlive the object. The callers pass string
    // literals.
    const char* const caller;
    CCoinControl coinControl;
    CKeyHolderStorage keys;
    CReserveKey changeKey{pwalletMain};
    std::vector<CRecipient> recipients;
    CWalletTx wtx;
};

// The addresses with coins that could be mixed, the poorest first.
std::vector<CompactTallyItem> Tally(const char* caller, bool fSkipDenominated)
{
    std::vector<CompactTallyItem> tally =
        SelectCoinsGrouppedByAddresses(*pwalletMain, fSkipDenominated);
    if (tally.empty()) {
        LogPrintCategory(
            "mixwell",
            "CMixwellClient::%s -- SelectCoinsGrouppedByAddresses can't find any inputs!\n",
            caller);
    }
    return tally;
}
}  // namespace

bool CMixwellClient::CreateDenominated(bool fCreateMixingCollaterals, CConnman& connman)
{
    const std::vector<CompactTallyItem> tally = Tally("CreateDenominated", true);
    if (tally.empty()) return false;
    // The first address that can pay ends the search, so one call commits one transaction at most.
    for (const CompactTallyItem& item : tally) {
        if (CreateDenominated(item, fCreateMixingCollaterals, connman)) return true;
    }
    LogPrintMessage("CMixwellClient::CreateDenominated -- failed!\n");
    return false;
}

bool CMixwellClient::CreateDenominated(const CompactTallyItem& item, bool fCreateMixingCollaterals,
                                       CConnman& connman)
{
    // Room for the fee.
    CAmount nValueLeft = item.nAmount - MIXING_COLLATERAL;
    LogPrintMessage("CreateDenominated0 nValueLeft: %f\n", InCoins(nValueLeft));
    // The collateral's amount is set aside before the split, and its output is put in front
    // afterwards. If nothing is left to split, the payment can still consist of the collateral
    // alone.
    if (fCreateMixingCollaterals) nValueLeft -= MIXING_MAX_COLLATERAL;
    std::vector<CAmount> amounts = SplitIntoDenominations(nValueLeft);
    if (fCreateMixingCollaterals) amounts.insert(amounts.begin(), MIXING_MAX_COLLATERAL);
    if (amounts.empty()) return false;

    OwnPayment payment("CreateDenominated", item);
    if (!payment.AddOutputs(amounts)) {
        return Refuse(_("Keypool ran out, please call keypoolrefill first"));
    }
    if (!payment.Build(ONLY_NONDENOMINATED_NOT1000IFMN, "") || !payment.Commit(connman))
        return false;
    // Reached only after the commit, so a failed try leaves the earlier height in place.
    nLastSuccessBlock = nCachedBlockHeight.load();
    return true;
}

// From the smallest denomination up. Those that the wallet has plenty of are made only when no
// other fits.
std::vector<CAmount> CMixwellClient::SplitIntoDenominations(CAmount nValueLeft)
{
    std::vector<CAmount> amounts;
    // The second pass runs only if the first took nothing, so it starts with the full nValueLeft.
    // It does not ask SkipsDenomination.
    for (const bool fSkip : {true, false}) {
        for (size_t i = CMixwell::vecStandardDenominations.size(); i-- > 0;) {
            const CAmount nDenomination = CMixwell::vecStandardDenominations[i];
            if (fSkip && SkipsDenomination(nDenomination)) continue;
            const size_t nBefore = amounts.size();
            // If the denominations were 10, 1 and 0.1 and 13.25 was left, eleven of 0.1 would
            // leave 12.15 and eleven of 1 would leave 1.15, too little for a 10. That remainder
            // gets no output here. A negative nValueLeft gives no amounts.
            for (int n = 1; n <= MAX_OUTPUTS_OF_DENOMINATION && nValueLeft >= nDenomination; ++n) {
                amounts.push_back(nDenomination);
                nValueLeft -= nDenomination;
                LogPrintMessage(
                    "CreateDenominated1: totalOutputs: %d, nOutputsTotal: %d, nOutputs: %d, "
                    "nValueLeft: %f\n",
                    amounts.size(), nBefore, n, InCoins(nValueLeft));
            }
            if (nValueLeft == 0) break;
        }
        LogPrintMessage("CreateDenominated2: nOutputsTotal: %d, nValueLeft: %f\n", amounts.size(),
                        InCoins(nValueLeft));
        if (!amounts.empty()) break;
    }
    LogPrintMessage("CreateDenominated3: nOutputsTotal: %d, nValueLeft: %f\n", amounts.size(),
                    InCoins(nValueLeft));
    return amounts;
}

bool CMixwellClient::SkipsDenomination(CAmount nDenomination)
{
    // Once in the set, a denomination stays skipped even if its count falls again, until
    // ClearSkippedDenominations. The status is therefore set once and not at each payment.
    if (setSkippedDenoms.contains(nDenomination)) return true;
    // The largest denomination is exempt whatever its count. Of the others, 100 coins still pass
    // and 101 do not.
    if (nDenomination == CMixwell::vecStandardDenominations.front() ||
        CountInputsWithAmount(*pwalletMain, nDenomination) <= MIXING_DENOM_COUNT_MAX) {
        return false;
    }
    const std::string status =
        tinyformat::format(_("Too many %f denominations, removing."), InCoins(nDenomination));
    SetAutoStatus(status);
    LogPrintMessage("CMixwellClient::CreateDenominated -- %s\n", status);
    setSkippedDenoms.insert(nDenomination);
    return true;
}

void CMixwellClient::ClearSkippedDenominations()
{
    LOCK(cs);
    setSkippedDenoms.clear();
}

// Denominations are broken up only when no address has other coins for it.
bool CMixwellClient::MakeCollateralAmounts(CConnman& connman)
{
    const std::vector<CompactTallyItem> tally = Tally("MakeCollateralAmounts", false);
    if (tally.empty()) return false;
    // The passes are the outer loop for a reason: the other way round, a poor address would give
    // up a denomination while a later one still had ordinary coins.
    for (const bool fTryDenominated : {false, true}) {
        for (const CompactTallyItem& item : tally) {
            if (MakeCollateralAmounts(item, fTryDenominated, connman)) return true;
        }
    }
    LogPrintMessage("CMixwellClient::MakeCollateralAmounts -- ERROR: Can't make collaterals!\n");
    return false;
}

bool CMixwellClient::MakeCollateralAmounts(const CompactTallyItem& item, bool fTryDenominated,
                                           CConnman& connman)
{
    // A lone coin of a standard amount is passed over before a key is taken, since the one Build
    // of the first pass asks for coins that are not denominated.
    if (!fTryDenominated && item.vecTxIn.size() == 1 && IsDenominatedAmount(item.nAmount)) {
        return false;
    }
    OwnPayment payment("MakeCollateralAmounts", item);
    if (!payment.AddOutputs({MIXING_MAX_COLLATERAL})) {
        return Refuse(_("Keypool ran out, please call keypoolrefill first"));
    }
    // Ordinary coins come first in the second pass too. The first Build that works ends the
    // expression, so wtx holds its transaction when Commit sends it.
    const bool fBuilt =
        payment.Build(ONLY_NONDENOMINATED_NOT1000IFMN, "ONLY_NONDENOMINATED_NOT1000IFMN ") ||
        (fTryDenominated && payment.Build(ONLY_NOT1000IFMN, "ONLY_NOT1000IFMN "));
    if (!fBuilt || !payment.Commit(connman)) return false;
    nLastSuccessBlock = nCachedBlockHeight.load();
    return true;
}
