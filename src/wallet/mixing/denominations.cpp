/*
 * Translates amounts into sets of denominations and back, and judges the collateral that a
 * participant offers. A set is built by OR-ing one bit for each amount found in the standard list,
 * and the other helpers unpack such a number after checking its range. A collateral passes from
 * cheap checks of its form, through the values of its inputs in the chain, to a dry run for the
 * pool and a check of its scripts. That order keeps the costly steps for transactions that have
 * passed the rest.
 */
#include "wallet/mixing/denominations.h"

#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "script/interpreter.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/money.h"
#include "util/random.h"
#include "util/sync.h"
#include "util/translation.h"
#include "validation/inputs.h"
#include "validation/pool/accept.h"

#include <algorithm>
#include <iterator>

namespace
{
// Four denominations give 1 << 4 = 16, so valid sets run from 0 to 15. The bounds here follow the
// list if its length changes.
constexpr int DENOMINATION_SETS = 1 << CMixwell::vecStandardDenominations.size();
}  // namespace

// The match is exact: 1000010 is a denomination, 1000000 is not.
bool IsDenominatedAmount(CAmount nInputAmount)
{
    return std::ranges::count(CMixwell::vecStandardDenominations, nInputAmount) > 0;
}

// This accepts 200000, 300000 and 400000. A coin of exactly 100000 is refused, since paying the
// fee from it would leave nothing for an output.
bool IsCollateralAmount(CAmount nInputAmount)
{
    return nInputAmount > MIXING_COLLATERAL && nInputAmount <= MIXING_MAX_COLLATERAL &&
           nInputAmount % MIXING_COLLATERAL == 0;
}

int CMixwell::GetDenominations(const std::vector<CTxOut>& vecTxOut, bool fSingleRandomDenom)
{
    int nDenom = 0;
    for (const CTxOut& out : vecTxOut) {
        const auto found =
            std::find(vecStandardDenominations.begin(), vecStandardDenominations.end(), out.nValue);
        if (found == vecStandardDenominations.end()) return 0;
        // Amounts of 1000010000 and 10000100 are entries 0 and 2, which gives 1 + 4 = 5. Repeated
        // amounts set the same bit again, so their number is lost.
        nDenom |= 1 << (found - vecStandardDenominations.begin());
    }
    if (!fSingleRandomDenom) return nDenom;

    // The draw starts with the largest denomination and gives each one an even chance when its
    // turn comes. The set 5 yields 1 in half of the cases, 4 in a quarter and 0 in the last
    // quarter, so 0 does not prove that an amount was wrong.
    for (int bit = 1; bit < DENOMINATION_SETS; bit <<= 1) {
        if ((nDenom & bit) != 0 && GetRandInt(2) == 1) return bit;
    }
    return 0;
}

// The draw is switched on, so even valid amounts may give 0.
int CMixwell::GetDenominationsByAmounts(const std::vector<CAmount>& vecAmount)
{
    std::vector<CTxOut> outputs;
    for (const CAmount amount : vecAmount) outputs.emplace_back(amount, CScript());
    return GetDenominations(outputs, true);
}

bool CMixwell::GetDenominationsBits(int nDenom, std::vector<int>& vecBitsRet)
{
    if (nDenom < 0 || nDenom >= DENOMINATION_SETS) return false;
    // A number out of range returns before this and leaves the caller's vector as it was; the
    // empty set clears it.
    vecBitsRet.clear();
    for (int i = 0; (1 << i) < DENOMINATION_SETS; ++i) {
        if ((nDenom & (1 << i)) != 0) vecBitsRet.push_back(i);
    }
    return !vecBitsRet.empty();
}

std::string CMixwell::GetDenominationsToString(int nDenom)
{
    // Checked here too, because GetDenominationsBits answers false both for this and for the empty
    // set, and the texts differ.
    if (nDenom < 0 || nDenom >= DENOMINATION_SETS) return "out-of-bounds";
    std::vector<int> bits;
    if (!GetDenominationsBits(nDenom, bits)) return "non-denom";
    std::string text;
    for (const int bit : bits) {
        if (!text.empty()) text += "+";
        text += FormatMoney(vecStandardDenominations[bit]);
    }
    return text;
}

std::optional<CAmount> CMixwell::GetCoinValue(const COutPoint& outpoint)
{
    // A stranger may name coins of transactions with thousands of outputs, so none is copied, and
    // none stays in the cache.
    LOCK(cs_main);
    // Must be asked before AccessCoins, which loads the entry into the cache. Otherwise entries
    // that others had loaded could not be told from the one brought in here.
    const bool fCached = pcoinsTip->HaveCoinsInCache(outpoint.hash);
    std::optional<CAmount> value;
    const CCoins* coins = pcoinsTip->AccessCoins(outpoint.hash);
    if (coins && coins->IsAvailable(outpoint.n)) {
        const CTxOut& out = coins->vout[outpoint.n];
        value = BringsCoins(out) ? out.nValue : 0;
    }
    // The coins pointer may be invalid after this, so the value has been copied out before.
    if (!fCached) pcoinsTip->Uncache(outpoint.hash);
    return value;
}

bool CMixwell::IsCollateralValid(const CTransaction& txCollateral)
{
    if (txCollateral.vout.empty() || txCollateral.nLockTime != 0) return false;
    // As wallets make it. A stranger could have the scripts of many run as often as he likes.
    if (txCollateral.vin.size() != 1) return false;

    CAmount nValueOut = 0;
    for (const CTxOut& out : txCollateral.vout) {
        // The sums below must not overflow, whatever a peer sends.
        if (!MoneyRange(out.nValue) || !MoneyRange(nValueOut += out.nValue)) return false;
        if (!out.scriptPubKey.IsPayToPublicKeyHash()) {
            // Its text would be twenty times as long as what a stranger sent.
            LogPrintMessage("CMixwell::IsCollateralValid -- Invalid Script, txCollateral=%s\n",
                            txCollateral.GetHash().ToString());
            return false;
        }
    }

    // Held to the end, so that the input values, the dry run and the script check see the same
    // chain. GetCoinValue takes the lock again within it.
    LOCK(cs_main);
    CAmount nValueIn = 0;
    for (const CTxIn& in : txCollateral.vin) {
        const std::optional<CAmount> value = GetCoinValue(in.prevout);
        if (!value) {
            LogPrintCategory("mixwell",
                             "CMixwell::IsCollateralValid -- Unknown inputs in collateral "
                             "transaction, txCollateral=%s",
                             txCollateral.ToString());
            return false;
        }
        if (!MoneyRange(nValueIn += *value)) return false;
    }

    // An input of 400000 with an output of 300000 leaves exactly 100000 and passes; an output of
    // 350000 leaves 50000 and fails.
    if (nValueIn - nValueOut < MIXING_COLLATERAL) {
        LogPrintCategory("mixwell",
                         "CMixwell::IsCollateralValid -- did not include enough fees in "
                         "transaction: fees: %d, txCollateral=%s",
                         nValueIn - nValueOut, txCollateral.ToString());
        return false;
    }
    LogPrintCategory("mixwell", "CMixwell::IsCollateralValid -- %s", txCollateral.ToString());

    // The dry run looks at no script, and what is not signed can never be charged.
    CValidationState state;
    if (!AcceptToMemoryPool(mempool, state, txCollateral, false, nullptr, false, true, true) ||
        !CheckInputs(txCollateral, state, *pcoinsTip, true, STANDARD_VERIFY_FLAGS, true)) {
        LogPrintCategory("mixwell",
                         "CMixwell::IsCollateralValid -- didn't pass AcceptToMemoryPool()\n");
        return false;
    }
    return true;
}

std::string CMixwell::GetMessageByID(PoolMessage nMessageID)
{
    // By PoolMessage.
    const std::string messages[] = {
        _("Already have that input."),
        _("No matching denominations found for mixing."),
        _("Entries are full."),
        _("Not compatible with existing transactions."),
        _("Transaction fees are too high."),
        _("Collateral not valid."),
        _("Input is not valid."),
        _("Invalid script detected."),
        _("Transaction not valid."),
        _("Entry exceeds maximum size."),
        _("Not in the Masternode list."),
        _("Incompatible mode."),
        _("Non-standard public key detected."),
        _("This is not a Masternode."),
        _("Masternode queue is full."),
        _("Last Mixwell was too recent."),
        _("Session not complete!"),
        _("Missing input transaction information."),
        _("Incompatible version."),
        _("No errors detected."),
        _("Transaction created successfully."),
        _("Your entries added successfully."),
    };
    // The number serves as an index, so the list must keep the order of the enum, and a value
    // outside it gets the general text.
    const bool known = nMessageID >= 0 && nMessageID < std::ssize(messages);
    return known ? messages[nMessageID] : _("Unknown response.");
}
