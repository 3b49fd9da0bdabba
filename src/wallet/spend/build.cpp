#include "wallet/spend/build.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/blockspacing.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/sporkhooks.h"
#include "keys/address.h"
#include "mempool/limits.h"
#include "mempool/policy.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "primitives/txorder.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "script/standard.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/random.h"
#include "util/translation.h"
#include "wallet/balances.h"
#include "wallet/fees.h"
#include "wallet/mixing/pledged.h"
#include "wallet/servicehooks.h"
#include "wallet/spend/coinchoice.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace
{
const char* const TOO_SMALL_AFTER_FEE =
    "The transaction amount is too small to send after the fee has been deducted";
}  // namespace

CTransactionBuilder::CTransactionBuilder(CWallet& wallet, CWalletTx& wtx, CReserveKey& reservekey,
                                         CAmount& nFeeRet, int& nChangePosRet,
                                         std::string& strFailReason, const CoinWishes& wishes,
                                         bool fSign)
    : wallet(wallet),
      wtx(wtx),
      reservekey(reservekey),
      nFeeRet(nFeeRet),
      nChangePosRet(nChangePosRet),
      strFailReason(strFailReason),
      wishes(wishes),
      fSign(fSign),
      nStartingFee(wishes.quicklock ? GetLockRequestFee(CTransaction()) : 0)
{
}

bool CTransactionBuilder::Fail(const std::string& reason)
{
    strFailReason = reason;
    return false;
}

bool CTransactionBuilder::CheckSynchronized()
{
    return IsBlockchainSynced() || Fail(_("Synchronizing block data"));
}

bool CTransactionBuilder::AddAmount(CAmount& nTotal, CAmount nAmount)
{
    // Leaves room for the fee.
    constexpr CAmount MAX_TOTAL = std::numeric_limits<CAmount>::max() / 2;
    if (nAmount < 0 || nAmount > MAX_TOTAL - nTotal) {
        return Fail(_("Transaction amounts must be positive"));
    }
    nTotal += nAmount;
    return true;
}

bool CTransactionBuilder::CheckLockMonths(int nLockMonths)
{
    return (nLockMonths >= 0 && nLockMonths <= MAX_LOCK_MONTHS) ||
           Fail(_("Invalid locked month (min: 0, max: 120)"));
}

void CTransactionBuilder::Prepare()
{
    wtx.fTimeReceivedIsTxTime = true;
    wtx.fFromMe = true;
    wtx.BindWallet(&wallet);
    txNew = CMutableTransaction();
    const int nHeight = std::max(0, chainActive.Height());
    if (nHeight < g_nStartJPOSHeight) txNew.nVersion = 102;

    // The lock keeps miners from taking the transaction into a block of the past. Some get a lower
    // height, so that transactions that were made offline do not stand out.
    txNew.nLockTime = nHeight;
    if (GetRandInt(10) == 0) txNew.nLockTime = std::max(0, nHeight - GetRandInt(100));
    nFeeRet = nStartingFee;
}

bool CTransactionBuilder::Run(const std::function<bool()>& attempt)
{
    Prepare();
    while (true) {
        txNew.vin.clear();
        txNew.vout.clear();
        txoutChange.SetNull();
        room = PoolRoom(nReservedBytes);
        try {
            if (!attempt()) return false;
        } catch (const std::runtime_error& e) {
            strFailReason = e.what();  // a damaged pool of keys
            return false;
        }
        if (!Measure()) return false;
        switch (CheckFee()) {
            case Fee::ENOUGH:
                if (HasRoom()) return Finish();
                if (nBytes <= nReservedBytes) return FailWaiting();
                nReservedBytes = 2 * nBytes;
                nFeeRet = nStartingFee;  // the next coins are others
                break;
            case Fee::FAILED:
                return false;
            case Fee::TOO_LOW:
                break;
        }
    }
}

int64_t CTransactionBuilder::UnlockHeight(int nLockMonths)
{
    if (nLockMonths == 0) return 0;
    const int month = g_nChainHeight < g_nStartJPOSHeight ? MINED_MONTH : PRODUCED_MONTH;
    return g_nChainHeight + 1 + int64_t(nLockMonths) * month;
}

bool CTransactionBuilder::IsDust(const CTxOut& out)
{
    return !IsAssetOutput(out) && out.IsDustAt(minRelayTxFee);
}

bool CTransactionBuilder::AddPayment(const CRecipient& recipient, const PayloadBytes& payload)
{
    CTxOut& out = txNew.vout.emplace_back(recipient.nAmount, recipient.scriptPubKey,
                                          UnlockHeight(recipient.nLockMonths));
    out.vReserve = payload;
    return !IsDust(out) || Fail(_("Transaction amount too small"));
}

bool CTransactionBuilder::SpendCoins(const CoinChoice& choice, CAmount nPayments,
                                     const std::string& admin, CoinSet& setCoins)
{
    const CAmount nToSelect = nPayments + nFeeRet;
    CAmount nSelected = 0;
    if (!choice.Select(nToSelect, room, setCoins, nSelected)) {
        return FailSelection(nToSelect, nSelected);
    }
    if (!CheckQuicklockLimit(nSelected)) return false;
    if (nSelected == nToSelect) return true;
    CScript script;
    if (!GetChangeScript(setCoins, admin, script)) return false;
    PlaceChange(CTxOut(nSelected - nToSelect, script));
    return true;
}

bool CTransactionBuilder::NeedsFrozenCoins(CAmount nNeeded)
{
    std::vector<COutput> coins;
    wallet.AvailableCoins(coins, wishes, {.frozen = true});
    CAmount nFree = 0, nFrozen = 0;
    std::string strMasternodes;
    for (const COutput& coin : coins) {
        const COutPoint outpoint(coin.tx->GetHash(), coin.i);
        const bool fFrozen = wallet.setFrozenCoins.contains(outpoint);
        if (coin.fSpendable) (fFrozen ? nFrozen : nFree) += coin.tx->vout[coin.i].nValue;
        const std::string strAlias = fFrozen ? GetMasternodeAlias(outpoint) : "";
        if (!strAlias.empty()) strMasternodes += (strMasternodes.empty() ? "" : ", ") + strAlias;
    }
    if (nFree >= nNeeded || nFree + nFrozen < nNeeded) return false;
    Fail(
        strMasternodes.empty()
            ? _("The free coins do not suffice. Others are frozen. They can be spent once they are "
                "unfrozen.")
            : tinyformat::format(
                  _("The free coins do not suffice. Others are frozen as the collateral of a "
                    "masternode (%s), which ends for good when a payment spends them. They can be "
                    "spent once they are unfrozen."),
                  strMasternodes));
    return true;
}

bool CTransactionBuilder::FailSelection(CAmount nNeeded, CAmount nSelected)
{
    const CAmount nPledged = GetPledgedBalance(wallet);
    if (nPledged > 0 && GetBalance(wallet, {}, wishes.from) >= nNeeded) {
        return Fail(
            _("Some coins are still taking part in mixing. They can be spent in a few minutes."));
    }
    if (NeedsFrozenCoins(nNeeded)) return false;
    if (wishes.type == ONLY_DENOMINATED) {
        Fail(_("Unable to locate enough Mixwell denominated funds for this transaction."));
        strFailReason += " " + _("Mixwell uses exact denominated amounts to send funds, you might "
                                 "simply need to anonymize some more coins.");
    } else if (wishes.type == ONLY_NONDENOMINATED_NOT1000IFMN) {
        Fail(
            _("Unable to locate enough Mixwell non-denominated funds for this transaction that are "
              "not equal 1000 KOVA."));
    } else if (wishes.type == ONLY_NOT1000IFMN) {
        Fail(_("Unable to locate enough funds for this transaction that are not equal 1000 KOVA."));
    } else if (nSelected < nNeeded) {
        const bool fEnough = GetBalance(wallet, {}, wishes.from) >= nNeeded;
        if (wishes.from && !fEnough) {
            FailPoorAddress(*wishes.from);
        } else if (wishes.quicklock) {
            strFailReason = tinyformat::format(
                _("Quicklock requires inputs with at least %d confirmations, you might need to "
                  "wait a few minutes and try again."),
                6 * ConvertBlockConfirmationsByHeight(chainActive.Height()));
        } else if (fEnough) {
            FailWaiting();
        } else {
            Fail(_("Insufficient funds."));
        }
        if (wishes.from) return false;
    }
    CheckQuicklockLimit(nSelected);
    return false;
}

bool CTransactionBuilder::FailWaiting(bool fUnits)
{
    const bool fLocked = std::ranges::any_of(wallet.OwnUnspent(), [](const auto& own) {
        const CWalletTx& tx = *own.second.tx;
        return tx.GetDepthInMainChain(false) == 0 && tx.GetDepthInMainChain() > 0 &&
               tx.GetDebit(MINE_ALL) <= 0;
    });
    if (fLocked) {
        return Fail(
            _("Some coins came with a locked payment that is in no block yet. They can be "
              "spent once a block holds it."));
    }
    return Fail(fUnits ? _("Reach the current asset change limit,please try again later.")
                       : _("Reach the current change limit,please try again later."));
}

bool CTransactionBuilder::FailPoorAddress(const CQuenaryAddress& address)
{
    strFailReason = tinyformat::format(_("Please transfer at least 0.01 KOVA to address(%s)."),
                                       address.ToString());
    return false;
}

bool CTransactionBuilder::CheckQuicklockLimit(CAmount nSelected)
{
    if (!wishes.quicklock) return true;
    const int64_t nLimit = GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE);
    if (nSelected <= nLimit * COIN) return true;
    Fail(
        _("Quicklock doesn't support sending high values of transaction inputs yet. Values of "
          "transaction inputs are currently limited to %1 KOVA."));
    const size_t place = strFailReason.find("%1");
    if (place != std::string::npos) strFailReason.replace(place, 2, std::to_string(nLimit));
    return false;
}

bool CTransactionBuilder::GetChangeScript(const CoinSet& setCoins, const std::string& admin,
                                          CScript& script)
{
    if (wishes.control && !std::holds_alternative<CNoDestination>(wishes.control->destChange)) {
        script = GetScriptForDestination(wishes.control->destChange);
        return true;
    }
    const bool fAdmins = !admin.empty() && std::ranges::any_of(setCoins, [&](const auto& coin) {
        std::string holder;
        return GetTxOutAddress(coin.first->vout[coin.second], &holder) && holder == admin;
    });
    if (!fAdmins) return GetNewScript(setCoins, script);
    script = GetScriptForDestination(CQuenaryAddress(admin).Get());
    return true;
}

// A wallet that has lost its seed makes no keys any more: it pays back to one of the spent coins.
bool CTransactionBuilder::GetNewScript(const CoinSet& setCoins, CScript& script)
{
    CPubKey pubkey;
    if (reservekey.GetReservedKey(pubkey, true)) {
        script = scriptNewKey = GetScriptForDestination(pubkey.GetID());
        return true;
    }
    if (!wallet.IsSeedLost()) {
        return Fail(_("Keypool ran out, please call keypoolrefill first"));
    }
    // Rather not to an address that the wallet only watches.
    const auto own = std::ranges::find_if(setCoins, [this](const auto& coin) {
        return wallet.IsMine(coin.first->vout[coin.second]) == MINE_SPENDABLE;
    });
    const auto& [tx, n] = own == setCoins.end() ? *setCoins.begin() : *own;
    script = tx->vout[n].scriptPubKey;
    return true;
}

void CTransactionBuilder::PlaceChange(const CTxOut& change)
{
    if (IsDust(change)) {
        nFeeRet += change.nValue;
    } else {
        txoutChange = change;
        txNew.vout.push_back(change);
    }
}

void CTransactionBuilder::AddInputs(const CoinSet& setCoins)
{
    for (const auto& [tx, n] : setCoins) {
        CTxIn& txin = txNew.vin.emplace_back(tx->GetHash(), n, CScript(), SEQUENCE);
        txin.scriptPrevOut = tx->vout[n].scriptPubKey;
    }
    std::sort(txNew.vin.begin(), txNew.vin.end(), CompareInputBIP69());
}

void CTransactionBuilder::SortOutputs()
{
    std::sort(txNew.vout.begin(), txNew.vout.end(), CompareOutputBIP69());
    const auto change = txoutChange.IsNull()
                            ? txNew.vout.end()
                            : std::find(txNew.vout.begin(), txNew.vout.end(), txoutChange);
    nChangePosRet = change == txNew.vout.end() ? -1 : static_cast<int>(change - txNew.vout.begin());
}

bool CTransactionBuilder::SignInputs(const std::function<bool(unsigned int, CScript&)>& sign)
{
    for (unsigned int i = 0; i + nUnsignedInputs < txNew.vin.size(); ++i) {
        CScript scriptSig;
        bool fSigned = false;
        try {
            fSigned = sign(i, scriptSig);
        } catch (const std::exception& e) {
            LogPrintError("Signing transaction failed: %s", e.what());  // the HD chain is locked
        }
        if (!fSigned) return Fail(_("Signing transaction failed"));
        txNew.vin[i].scriptSig = std::move(scriptSig);
    }
    return true;
}

// With placeholders in place of the signatures: only the last attempt is worth signing.
bool CTransactionBuilder::Measure()
{
    const DummySignatureCreator creator(&wallet);
    if (!SignInputs([&](unsigned int i, CScript& scriptSig) {
            return ProduceSignature(creator, txNew.vin[i].scriptPrevOut, scriptSig);
        })) {
        return false;
    }
    nBytes = ::GetSerializeSize(txNew, SER_NETWORK, PROTOCOL_VERSION);
    return nBytes < MAX_STANDARD_TX_BYTES || Fail(_("Transaction too large"));
}

CTransactionBuilder::Fee CTransactionBuilder::CheckFee()
{
    const CTransaction tx(txNew);
    if (dPriority > 0 && nBytes <= MAX_FREE_TX_BYTES) {
        const double priority = tx.ComputePriority(dPriority, nBytes);
        if (priority > FREE_RELAY_PRIORITY &&
            mempool.estimateSmartPriority(nTxConfirmTarget) <= priority) {
            ReturnSurplus(0);
            return Fee::ENOUGH;
        }
    }

    CAmount nNeeded = std::max(nStartingFee, GetMinimumFee(nBytes, nTxConfirmTarget, mempool));
    if (wishes.control && nNeeded > 0) {
        nNeeded = std::max(nNeeded, wishes.control->nMinimumTotalFee);
    }
    if (wishes.quicklock) nNeeded = std::max(nNeeded, GetLockRequestFee(tx));

    const CAmount nPayloadFee = GetTxAdditionalFee(tx);
    if (nPayloadFee < 0) {
        Fail(_("Transaction reserver is too large"));
        return Fee::FAILED;
    }
    nNeeded += nPayloadFee;
    if (nNeeded < minRelayTxFee.GetFee(nBytes)) {
        Fail(_("Transaction too large for fee policy"));
        return Fee::FAILED;
    }
    ReturnSurplus(nNeeded);
    // The user's own rate may be lower than what a full pool takes.
    if (std::max(nFeeRet, nNeeded) < mempool.GetMinFee(GetMaxMempoolBytes()).GetFee(nBytes)) {
        Fail(
            _("So many payments are waiting that one with this fee would be dropped. Choose a "
              "higher fee."));
        return Fee::FAILED;
    }
    if (nFeeRet >= nNeeded) return Fee::ENOUGH;
    nFeeRet = nNeeded;
    return Fee::TOO_LOW;
}

// An earlier attempt may have spent more coins, so that the fee is more than this one needs.
void CTransactionBuilder::ReturnSurplus(CAmount nNeeded)
{
    if (txoutChange.IsNull() || nFeeRet <= nNeeded) return;
    CTxOut& change = *std::ranges::find(txNew.vout, txoutChange);
    change.nValue += nFeeRet - nNeeded;
    txoutChange = change;
    nFeeRet = nNeeded;
}

// The choice of coins did not know the size of this payment, and the user may have chosen himself.
bool CTransactionBuilder::HasRoom() const
{
    PoolRoom exact(nBytes);
    return std::all_of(txNew.vin.begin(), txNew.vin.end() - nUnsignedInputs,
                       [&](const CTxIn& txin) { return exact.Add(txin.prevout.hash); });
}

bool CTransactionBuilder::Finish()
{
    for (CTxIn& txin : txNew.vin) txin.scriptSig.clear();
    SortOutputs();
    if (fSign) {
        const CWallet::SigningRun run(wallet);
        const CTransaction tx(txNew);
        const SignatureHasher hasher(tx);
        if (!SignInputs([&](unsigned int i, CScript& scriptSig) {
                return ProduceSignature(
                    TransactionSignatureCreator(&wallet, &tx, i, SIGHASH_ALL, &hasher),
                    txNew.vin[i].scriptPrevOut, scriptSig);
            })) {
            return false;
        }
    }
    const bool fKeyUsed =
        std::any_of(txNew.vout.begin(), txNew.vout.end(),
                    [this](const CTxOut& out) { return out.scriptPubKey == scriptNewKey; });
    if (!fKeyUsed) reservekey.ReturnKey();
    wtx.SetTx(CTransaction(txNew));
    return true;
}

bool CWallet::CreateTransaction(const std::vector<CRecipient>& vecRecipients, CWalletTx& wtx,
                                CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                                std::string& strFailReason, const CoinWishes& wishes, bool fSign)
{
    CTransactionBuilder builder(*this, wtx, reservekey, nFeeRet, nChangePosRet, strFailReason,
                                wishes, fSign);
    if (!builder.CheckSynchronized()) return false;
    CAmount nTotal = 0;
    int nFeePayers = 0;
    for (const CRecipient& recipient : vecRecipients) {
        if (!builder.AddAmount(nTotal, recipient.nAmount)) return false;
        if (!builder.CheckLockMonths(recipient.nLockMonths)) return false;
        nFeePayers += recipient.fSubtractFeeFromAmount;
    }
    if (vecRecipients.empty()) return builder.Fail(_("Transaction amounts must be positive"));

    LOCK2(cs_main, cs_wallet);
    const CoinChoice choice(*this, wishes);
    CMutableTransaction& txNew = builder.txNew;

    const bool fBuilt = builder.Run([&] {
        CTxOut* firstFeePayer = nullptr;
        txNew.vout.reserve(vecRecipients.size() + 1);
        for (const CRecipient& recipient : vecRecipients) {
            const int64_t nUnlockHeight = CTransactionBuilder::UnlockHeight(recipient.nLockMonths);
            LogPrintMessage(
                "CWallet::CreateTransaction -- g_nChainHeight:%d----"
                "g_nStartJPOSHeight:%d----ntempUnlockedHeightIn%d\n",
                g_nChainHeight, g_nStartJPOSHeight,
                std::max<int64_t>(nUnlockHeight, g_nChainHeight + 1));
            CTxOut& out =
                txNew.vout.emplace_back(recipient.nAmount, recipient.scriptPubKey, nUnlockHeight);
            if (!recipient.strRemarks.empty()) {
                out.vReserve = FillTransferKovaData(
                    {g_nAppHeaderVersion, uint256S(g_strKovaPayId), PAYLOAD_COIN_REMARK},
                    {recipient.strRemarks});
            }
            if (recipient.fSubtractFeeFromAmount) {
                out.nValue -= nFeeRet / nFeePayers;
                if (!firstFeePayer) {
                    firstFeePayer = &out;
                    out.nValue -= nFeeRet % nFeePayers;
                }
            }
            if (!CTransactionBuilder::IsDust(out)) continue;
            if (!recipient.fSubtractFeeFromAmount || nFeeRet <= 0) {
                return builder.Fail(_("Transaction amount too small"));
            }
            return builder.Fail(out.nValue < 0
                                    ? _("The transaction amount is too small to pay the fee")
                                    : _(TOO_SMALL_AFTER_FEE));
        }

        const CAmount nToSelect = nTotal + (firstFeePayer ? 0 : nFeeRet);
        CoinSet setCoins;
        CAmount nSelected = 0;
        if (!choice.Select(nToSelect, builder.room, setCoins, nSelected)) {
            return builder.FailSelection(nToSelect, nSelected);
        }
        if (!builder.CheckQuicklockLimit(nSelected)) return false;
        builder.dPriority = 0;
        if (fSendFreeTransactions && !wishes.quicklock) {
            for (const auto& [tx, n] : setCoins) {
                const int nDepth = tx->GetDepthInMainChain();
                if (nDepth > 0) builder.dPriority += double(tx->vout[n].nValue) * (nDepth + 1);
            }
        }

        const CAmount nChange = nSelected - nToSelect;
        if (nChange > 0 && wishes.type == ONLY_DENOMINATED) {
            // Change would tie the mixed coins together.
            nFeeRet += nChange;
            wtx.mapValue["UB"] = "1";
            ClearSkippedDenominations();
        } else if (nChange > 0) {
            CScript script;
            if (!builder.GetChangeScript(setCoins, "", script)) return false;
            CTxOut change(nChange, script);
            if (firstFeePayer && CTransactionBuilder::IsDust(change)) {
                // The payee goes without the few units, not the sender.
                change.nValue = change.DustThreshold(minRelayTxFee);
                firstFeePayer->nValue -= change.nValue - nChange;
                if (CTransactionBuilder::IsDust(*firstFeePayer)) {
                    return builder.Fail(_(TOO_SMALL_AFTER_FEE));
                }
            }
            builder.PlaceChange(change);
        }
        builder.AddInputs(setCoins);
        return true;
    });
    if (fBuilt) wtx.NotePayments(nChangePosRet);
    return fBuilt;
}
