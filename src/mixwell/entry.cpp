// What the wallet puts into a session, and what it signs.
#include "connections/connman.h"
#include "consensus/validation_state.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/client.h"
#include "primitives/txorder.h"
#include "script/hex_text.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "util/log.h"
#include "util/translation.h"
#include "validation/disk/blockfiles.h"
#include "wallet/mixing/mixable.h"
#include "wallet/mixing/pledged.h"
#include "wallet/wallet.h"

#include <algorithm>

namespace
{
// An entry takes from so many coins of each denomination up to as many as fit.
constexpr int FEWEST_STEPS = 5;

// Positions of coins that make an entry: one of each denomination in turn, for so many steps.
std::vector<size_t> TakeInTurn(const std::vector<COutput>& coins, const std::vector<int>& bits,
                               int nSteps)
{
    std::vector<size_t> taken;
    // Say bits are 0 and 2, and the coins are of denominations 0, 2, 0, 0. The first step takes
    // positions 0 and 1, the second takes 2 and the third takes 3. Further steps add nothing, so
    // nSteps may be more than the coins allow.
    for (int step = 0; step < nSteps; ++step) {
        for (const int bit : bits) {
            // Tested before each coin, so a full entry can end in the middle of a step, with one
            // coin more of the earlier denominations than of the later ones.
            if (taken.size() == MIXING_ENTRY_MAX_SIZE) return taken;
            for (size_t i = 0; i < coins.size(); ++i) {
                const CAmount value = coins[i].tx->vout[coins[i].i].nValue;
                // A bit is an index into vecStandardDenominations. The search in taken keeps a
                // coin from being used twice.
                if (value != CMixwell::vecStandardDenominations[bit] ||
                    std::ranges::count(taken, i) != 0) {
                    continue;
                }
                taken.push_back(i);
                break;
            }
        }
    }
    return taken;
}

// BIP69 orders inputs by outpoint, and outputs by amount and then script. Equal neighbours pass.
// CreateFinalTransaction sorts with the same comparators, so the two must change together or
// wallets refuse to sign.
bool IsSorted(const CTransaction& tx)
{
    return std::ranges::is_sorted(tx.vin, CompareInputBIP69()) &&
           std::ranges::is_sorted(tx.vout, CompareOutputBIP69());
}

bool PaysInFull(const CTransaction& tx, const CUmbrixEntry& entry)
{
    // An own output counts only if it stands in the transaction exactly once. One that is missing,
    // altered or doubled makes nFound too small: with 4 found of 5, the wallet does not sign.
    const size_t nFound = std::ranges::count_if(
        entry.vecTxUBOut, [&](const CTxOut& own) { return std::ranges::count(tx.vout, own) == 1; });
    // In older versions a signature leaves the masternode free to lock the outputs afterwards.
    if (nFound == entry.vecTxUBOut.size() && tx.nVersion >= FIRST_SIGNED_PAYLOAD_VERSION)
        return true;
    LogPrintMessage(
        "CMixwellClient::SignFinalTransaction -- My entries are not correct! Refusing to sign: "
        "nFoundOutputsCount: %d, nTargetOuputsCount: %d\n",
        nFound, entry.vecTxUBOut.size());
    return false;
}

// All of the entry's inputs as they stand in the transaction, signed; else none.
std::vector<CTxIn> SignInputs(CMutableTransaction& tx, const CUmbrixEntry& entry)
{
    const CWallet::SigningRun run(*pwalletMain);
    std::vector<CTxIn> sigs;
    for (const CTxIn& own : entry.vecTxUBIn) {
        // The joined inputs are sorted, so the place of an own input has to be looked up. If one
        // is missing, the signatures made so far are dropped with the list.
        const auto found = std::ranges::find(tx.vin, own);
        if (found == tx.vin.end()) return {};
        const int nIndex = static_cast<int>(found - tx.vin.begin());
        LogPrintCategory("mixwell", "CMixwellClient::SignFinalTransaction -- Signing my input %i\n",
                         nIndex);
        // SIGHASH_ALL binds the signature to all outputs, so a changed output makes it invalid.
        // SIGHASH_ANYONECANPAY leaves the other inputs out of what is signed, so it holds whatever
        // inputs the other wallets bring.
        if (!SignSignature(*pwalletMain, own.scriptPrevOut, tx, nIndex,
                           SIGHASH_ALL | SIGHASH_ANYONECANPAY)) {
            LogPrintCategory(
                "mixwell",
                "CMixwellClient::SignFinalTransaction -- Unable to sign my own transaction!\n");
            return {};
        }
        // Copied after SignSignature, because the script is now in tx and not in own.
        sigs.push_back(tx.vin[nIndex]);
        LogPrintCategory("mixwell",
                         "CMixwellClient::SignFinalTransaction -- nMyInputIndex: %d, sigs.size(): "
                         "%d, scriptSig=%s\n",
                         nIndex, sigs.size(), ScriptToAsmStr(sigs.back().scriptSig));
    }
    return sigs;
}
}  // namespace

// The coins that are nearest to their goal go first, and coins of different rounds go together only
// when no single round makes an entry.
bool CMixwellClient::SubmitDenominate(CNode& to, CConnman& connman)
{
    // The coins are listed once and the rounds read once, so the tries below all work from the
    // same data.
    const std::vector<MixableCoin> coins = ListMixableCoins(*pwalletMain);
    const int nRounds = nMixwellRounds;
    std::string strError;
    // With nRounds at 4 the tries pass 3 and 4, then 2 and 3, 1 and 2, and last 0 and 1. A larger
    // nRounds starts no higher than MAX_COUNTED_ROUNDS + 1. With 0 the loop is skipped.
    for (int r = std::min(nRounds, MAX_COUNTED_ROUNDS + 1); r > 0; --r) {
        if (const auto entry = PrepareDenominate(coins, r - 1, r, strError)) {
            LogPrintMessage(
                "CMixwellClient::SubmitDenominate -- Running Mixwell denominate for %d rounds, "
                "success\n",
                r);
            return SendDenominate(*entry, to, connman);
        }
        LogPrintCategory("mixwell",
                         "CMixwellClient::SubmitDenominate -- Running Mixwell denominate for %d "
                         "rounds, error: %s\n",
                         r, strError);
    }
    // The last try spans the whole range from 0 to nRounds. Each failed try overwrites strError,
    // so Refuse gets the reason of this one.
    const auto entry = PrepareDenominate(coins, 0, nRounds, strError);
    LogPrintMessage(
        "CMixwellClient::SubmitDenominate -- Running Mixwell denominate for all rounds, %s\n",
        entry ? "success" : "error: " + strError);
    return entry ? SendDenominate(*entry, to, connman) : Refuse(strError);
}

std::optional<CUmbrixEntry> CMixwellClient::PrepareDenominate(const std::vector<MixableCoin>& coins,
                                                              int nMinRounds, int nMaxRounds,
                                                              std::string& strError)
{
    // Failures below leave through here, so a failed try holds no keys when SubmitDenominate calls
    // again with the same sessionKeys.
    const auto fail = [&](const std::string& reason) {
        sessionKeys.ReturnAll();
        strError = reason;
        return std::nullopt;
    };
    if (pwalletMain->IsLocked(true)) return fail("Wallet locked, unable to create transaction!");
    std::vector<int> bits;
    // This must succeed before bits.front() is read below.
    if (!CMixwell::GetDenominationsBits(nSessionDenom, bits))
        return fail("Incorrect session denom");

    MixingSelection selected;
    if (!SelectCoinsByDenominations(coins, nSessionDenom,
                                    CMixwell::vecStandardDenominations[bits.front()],
                                    MAX_MIXED_AT_ONCE, nMinRounds, nMaxRounds, selected)) {
        return fail("Can't select current denominated inputs");
    }
    LogPrintMessage("CMixwellClient::PrepareDenominate -- max value: %f\n",
                    InCoins(selected.nValue));

    // The number of steps is drawn anew for each entry, so entries from the same coins can differ
    // in size. TakeInTurn still stops at MIXING_ENTRY_MAX_SIZE, which several denominations reach
    // in fewer steps.
    const int nSteps = FEWEST_STEPS + draw(MIXING_ENTRY_MAX_SIZE - FEWEST_STEPS + 1);
    std::vector<CTxIn> inputs;
    std::vector<CTxOut> outputs;
    // Each coin taken gives one input and one output of the same amount, so the entry leaves
    // nothing for a fee. The scripts stay empty until the denominations have been checked.
    for (const size_t i : TakeInTurn(selected.coins, bits, nSteps)) {
        const COutput& coin = selected.coins[i];
        inputs.push_back(InputFrom(coin));
        outputs.emplace_back(coin.tx->vout[coin.i].nValue, CScript());
    }
    // The outputs must show exactly the session's denominations. If it has two and coins of just
    // one were taken, the entry does not fit. Checked here, this costs no keys.
    if (CMixwell::GetDenominations(outputs) != nSessionDenom) {
        return fail("Can't make current denominated outputs");
    }
    // Each output is paid to its own key. On success the keys stay reserved in sessionKeys until
    // SendDenominate keeps them.
    for (CTxOut& out : outputs) {
        const std::optional<CScript> script = sessionKeys.AddKey(*pwalletMain);
        if (!script) return fail(_("Keypool ran out, please call keypoolrefill first"));
        out.scriptPubKey = *script;
    }
    return CUmbrixEntry(inputs, outputs, txSessionCollateral);
}

bool CMixwellClient::SendDenominate(const CUmbrixEntry& entry, CNode& to, CConnman& connman)
{
    if (nSessionID == 0) {
        LogPrintMessage("CMixwellClient::SendDenominate -- No Masternode has been selected yet.\n");
        EndSession();
        return false;
    }
    // Lack of disk space ends more than this session: mixing is switched off as well, so it does
    // not simply start again.
    if (!CheckDiskSpace()) {
        EndSession();
        fEnableMixwell = false;
        LogPrintMessage(
            "CMixwellClient::SendDenominate -- Not enough disk space, disabling Mixwell.\n");
        return false;
    }
    SetState(POOL_STATE_ACCEPTING_ENTRIES);
    strLastPoolMessage.clear();
    LogPrintMessage("CMixwellClient::SendDenominate -- Added transaction to pool.\n");

    CMutableTransaction tx;
    entry.AddTo(tx);
    for (const CTxIn& in : tx.vin) {
        LogPrintCategory("mixwell", "CMixwellClient::SendDenominate -- txin=%s\n", in.ToString());
    }
    for (const CTxOut& out : tx.vout) {
        LogPrintCategory("mixwell", "CMixwellClient::SendDenominate -- txout=%s\n", out.ToString());
    }
    LogPrintMessage("CMixwellClient::SendDenominate -- Submitting partial tx %s", tx.ToString());
    // The wallet tries its own part alone, before it keeps keys, freezes coins or sends anything.
    // A part that fails here never reaches the masternode.
    if (CValidationState state; !AcceptMixingTransaction(state, tx, MixingOffer::DRY_RUN)) {
        LogPrintMessage("CMixwellClient::SendDenominate -- AcceptToMemoryPool() failed! tx=%s",
                        tx.ToString());
        EndSession();
        return false;
    }

    // The masternode knows these addresses from now on: paid to by others, they would tell it who
    // the payee is. And the signatures fit any transaction with these outputs: if a later session
    // paid other coins to the same keys, it could join the inputs of both and pay once.
    if (!sessionKeys.KeepAll()) {
        EndSession();
        return false;
    }
    // Collateral and inputs are both promised to the session now, and another payment that spent
    // them would spoil it. Freezing comes before the message goes out.
    for (const CTxIn& in : entry.txCollateral.vin) Freeze(in.prevout);
    for (const CTxIn& in : tx.vin) Freeze(in.prevout);
    // Kept for SignFinalTransaction, which checks the masternode's transaction against this entry.
    vecSessionEntries.push_back(entry);
    LogPrintMessage("CMixwellClient::RelayIn -- found master, relaying message to %s\n",
                    to.addr.ToString());
    connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::UBVIN, entry);
    nTimeLastStep = clock();
    return true;
}

void CMixwellClient::Freeze(const COutPoint& outpoint)
{
    // A coin that was frozen already is not added to vecFrozenOutpoints. The list thus holds just
    // the coins frozen here, and whoever thaws by it leaves the others alone.
    if (pwalletMain->setFrozenCoins.insert(outpoint).second) vecFrozenOutpoints.push_back(outpoint);
}

bool CMixwellClient::SignFinalTransaction(const CTransaction& txFinal, CNode& to, CConnman& connman)
{
    LogPrintMessage("CMixwellClient::SignFinalTransaction -- finalMutableTransaction=%s",
                    txFinal.ToString());
    // Another order could tell onlookers whose outputs belong together.
    if (!IsSorted(txFinal)) {
        LogPrintMessage(
            "CMixwellClient::SignFinalTransaction -- WARNING! Masternode %s is not BIP69 "
            "compliant!\n",
            infoMixingMasternode->outpoint.ToStringShort());
        return false;
    }
    // SendDenominate must have stored an entry before this: front() of an empty vector is
    // undefined. Just the first entry is checked and signed.
    const CUmbrixEntry& entry = vecSessionEntries.front();
    if (!PaysInFull(txFinal, entry)) return false;

    // Signing writes into the inputs, so it works on a copy and the received transaction stays as
    // it was.
    CMutableTransaction tx(txFinal);
    const std::vector<CTxIn> sigs = SignInputs(tx, entry);
    if (sigs.empty()) {
        LogPrintMessage("CMixwellClient::SignFinalTransaction -- can't sign anything!\n");
        return false;
    }
    std::vector<COutPoint> coins;
    for (const CTxIn& in : sigs) coins.push_back(in.prevout);
    // The signatures are still local here. If PledgeCoins returns false they are dropped unsent,
    // and the state does not move to signing.
    if (!PledgeCoins(*pwalletMain, coins)) return false;
    LogPrintMessage(
        "CMixwellClient::SignFinalTransaction -- pushing sigs to the masternode, "
        "finalMutableTransaction=%s",
        tx.ToString());
    connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::UBSIGNFINALTX, sigs);
    SetState(POOL_STATE_SIGNING);
    nTimeLastStep = clock();
    return true;
}
