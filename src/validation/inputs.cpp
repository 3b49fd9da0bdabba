#include "validation/inputs.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "payload/kinds.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/interpreter.h"
#include "script/sigcache.h"
#include "storage/coins.h"
#include "storage/outputs.h"
#include "util/money.h"
#include "util/threads.h"
#include "util/tinyformat.h"
#include "validation/checkqueue.h"
#include "validation/disk/undo.h"
#include "validation/lookups.h"

#include <cassert>
#include <optional>

namespace
{
constexpr unsigned int CHECK_BATCH = 128;
// A transaction that fails only because of these is unusual, not invalid.
constexpr unsigned int OPTIONAL_VERIFY_FLAGS = STANDARD_VERIFY_FLAGS & ~MANDATORY_VERIFY_FLAGS;

// The class of a spent output that holds more than plain coins. A bare header without a message
// says nothing, unless it makes the value an asset's.
std::optional<PayloadClass> GetSpentClass(const CTxOut& out)
{
    const std::optional<PayloadClass> code = GetPayloadClass(out);
    if (code && out.vReserve.size() == PAYLOAD_HEADER_BYTES && !IsAssetClass(*code)) return {};
    return code;
}

bool IsClaimOf(const uint256& assetId, const CTxOut& out)
{
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    const CGetCandyData* const claim = payload ? payload->Get<CGetCandyData>() : nullptr;
    return claim && claim->assetId == assetId;
}

// Whether the transaction gives out candy of the put output's asset and carries no other payload:
// only then does a claim need no signature.
bool ClaimsOnly(const CTransaction& tx, const CTxOut& putOut)
{
    const std::optional<Payload> payload = ReadPayload(putOut.vReserve);
    const CPutCandyData* const put = payload ? payload->Get<CPutCandyData>() : nullptr;
    if (!put || payload->header.appId.GetHex() != g_strKovaAssetId || put->assetId.IsNull()) {
        return false;
    }
    bool claims = false;
    for (const CTxOut& out : tx.vout) {
        if (!GetPayloadClass(out)) continue;
        if (!IsClaimOf(put->assetId, out)) return false;
        claims = true;
    }
    return claims;
}
}  // namespace

CCheckQueue<CScriptCheck> scriptCheckQueue(CHECK_BATCH);

void ThreadScriptCheck()
{
    RenameThread("kova-scriptch");
    // The thread that gives them work must never wait for a core.
    SetThreadPriority(4);
    scriptCheckQueue.Loop(false);
}

CScriptCheck::CScriptCheck(const CCoins& from, const CTransaction& tx, unsigned int in,
                           unsigned int flags, bool cacheStore,
                           std::shared_ptr<const SignatureHasher> hasher)
    : scriptPubKey(from.vout[tx.vin[in].prevout.n].scriptPubKey),
      ptxTo(&tx),
      nIn(in),
      nFlags(flags),
      fCacheStore(cacheStore),
      hasher(std::move(hasher))
{
}

bool CScriptCheck::operator()() noexcept
{
    const CachingTransactionSignatureChecker checker(ptxTo, nIn, fCacheStore, hasher.get());
    return VerifyScript(ptxTo->vin[nIn].scriptSig, scriptPubKey, nFlags, checker, &error);
}

bool Consensus::CheckTxInputs(const CTransaction& tx, CValidationState& state,
                              const CCoinsViewCache& view, int spendHeight)
{
    if (!view.HaveInputs(tx)) return state.Invalid(false, 0, "", "Inputs unavailable");

    CAmount valueIn = 0;
    for (const CTxIn& in : tx.vin) {
        const CCoins& coins = *view.AccessCoins(in.prevout.hash);
        const CTxOut& out = coins.vout[in.prevout.n];
        if (coins.fCoinBase && !IsCoinbaseMature(coins.nHeight, spendHeight)) {
            return state.Invalid(false, REJECT_INVALID, "bad-txns-premature-spend-of-coinbase",
                                 tinyformat::format("tried to spend coinbase at depth %d",
                                                    spendHeight - coins.nHeight));
        }
        const std::optional<PayloadClass> payloadClass = GetSpentClass(out);
        if (BringsCoins(out)) {
            valueIn += out.nValue;
            if (!MoneyRange(out.nValue) || !MoneyRange(valueIn)) {
                return state.DoS(100, false, REJECT_INVALID,
                                 payloadClass ? "app_txout: bad-txns-inputvalues-outofrange"
                                              : "kova_txout: bad-txns-inputvalues-outofrange");
            }
        }
        if (payloadClass && GetPayloadKind(*payloadClass).needsConfirmation &&
            (coins.nHeight <= 0 || coins.nHeight == int(MEMPOOL_HEIGHT))) {
            return state.DoS(
                10, false, REJECT_INVALID,
                "app_tx/asset_tx: txin need 1 confirmation at least, " + in.prevout.ToString());
        }
    }

    const CAmount valueOut = tx.GetValueOut(false);
    if (valueIn < valueOut) {
        return state.DoS(100, false, REJECT_INVALID, "bad-txns-in-belowout", false,
                         tinyformat::format("value in (%s) < value out (%s)", FormatMoney(valueIn),
                                            FormatMoney(valueOut)));
    }
    return true;
}

bool CheckInputs(const CTransaction& tx, CValidationState& state, const CCoinsViewCache& view,
                 bool runScripts, unsigned int flags, bool cacheStore,
                 std::vector<CScriptCheck>* checks)
{
    if (tx.IsCoinBase()) return true;
    if (!Consensus::CheckTxInputs(tx, state, view, GetSpendHeight(view))) return false;
    if (!runScripts) return true;

    if (checks) checks->reserve(checks->size() + tx.vin.size());
    std::shared_ptr<const SignatureHasher> hasher;
    if (tx.vin.size() > 1) hasher = std::make_shared<SignatureHasher>(tx);
    for (unsigned int i = 0; i < tx.vin.size(); ++i) {
        const COutPoint& prevout = tx.vin[i].prevout;
        const CCoins& coins = *view.AccessCoins(prevout.hash);
        if (IsCandyClaim(tx.vin[i], view) && ClaimsOnly(tx, coins.vout[prevout.n])) continue;

        CScriptCheck check(coins, tx, i, flags, cacheStore, hasher);
        if (checks) {
            checks->push_back(std::move(check));
            continue;
        }
        if (check()) continue;
        const char* error = ScriptErrorString(check.GetScriptError());
        if ((flags & OPTIONAL_VERIFY_FLAGS) &&
            CScriptCheck(coins, tx, i, flags & ~OPTIONAL_VERIFY_FLAGS, cacheStore, hasher)()) {
            return state.Invalid(
                false, REJECT_NONSTANDARD,
                tinyformat::format("non-mandatory-script-verify-flag (%s)", error));
        }
        return state.DoS(100, false, REJECT_INVALID,
                         tinyformat::format("mandatory-script-verify-flag-failed (%s)", error));
    }
    return true;
}

int GetSpendHeight(const CCoinsViewCache& view)
{
    LOCK(cs_main);
    const CBlockIndex* best = LookupBlockIndex(view.GetBestBlock());
    assert(best);
    return best->nHeight + 1;
}

void UpdateCoins(const CTransaction& tx, CCoinsViewCache& view, CTxUndo& undo, int height)
{
    if (tx.IsCoinBase()) {
        view.ModifyCoins(tx.GetHash())->FromTx(tx, height);
        return;
    }
    undo.vprevout.reserve(tx.vin.size());
    for (const CTxIn& in : tx.vin) {
        if (IsCandyClaim(in, view)) continue;
        CCoins rest;
        CTxInUndo& spent = undo.vprevout.emplace_back(view.SpendOutput(in.prevout, rest));
        spent.fFromCoinbase = rest.fCoinBase;
        spent.nHeight = rest.nHeight;
        spent.nVersion = rest.nVersion;
    }
    view.ModifyNewCoins(tx.GetHash())->FromTx(tx, height);
}

void UpdateCoins(const CTransaction& tx, CCoinsViewCache& view, int height)
{
    CTxUndo undo;
    UpdateCoins(tx, view, undo, height);
}

unsigned int GetLegacySigOpCount(const CTransaction& tx)
{
    unsigned int count = 0;
    for (const CTxIn& in : tx.vin) count += in.scriptSig.GetSigOpCount(false);
    for (const CTxOut& out : tx.vout) count += out.scriptPubKey.GetSigOpCount(false);
    return count;
}

unsigned int GetP2SHSigOpCount(const CTransaction& tx, const CCoinsViewCache& view)
{
    if (tx.IsCoinBase()) return 0;
    unsigned int count = 0;
    for (const CTxIn& in : tx.vin) {
        const CScript& script = view.GetOutputFor(in).scriptPubKey;
        if (script.IsPayToScriptHash()) count += script.GetSigOpCount(in.scriptSig);
    }
    return count;
}
