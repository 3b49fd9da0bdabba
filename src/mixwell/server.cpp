#include "mixwell/server.h"

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "mempool/policy.h"
#include "messages/mixingbroadcast.h"
#include "net/timedata.h"
#include "primitives/payload_class.h"
#include "script/checker.h"
#include "script/hex_text.h"
#include "script/interpreter.h"
#include "storage/coins.h"
#include "util/log.h"
#include "validation/lookups.h"

#include <algorithm>

CMixwellServer mixwellServer;

namespace
{
constexpr int MAX_SESSION_ID = 999999;
constexpr size_t KEY_HASH_SCRIPT_BYTES = 25;
// A collateral and an entry, each of which has to pass as a transaction of its own.
constexpr size_t MAX_REQUEST_BYTES = 2 * MAX_STANDARD_TX_BYTES;

std::string Abbreviate(const CScript& script)
{
    return ScriptToAsmStr(script).substr(0, 24);
}

bool ShareAnInput(const CTransaction& a, const CTransaction& b)
{
    return std::ranges::find_first_of(a.vin, b.vin, {}, &CTxIn::prevout, &CTxIn::prevout) !=
           a.vin.end();
}

bool IsWithinSize(const char* what, size_t count)
{
    if (count <= MIXING_ENTRY_MAX_SIZE) return true;
    LogPrintMessage("UBVIN -- ERROR: too many %s! %d/%d\n", what, count, MIXING_ENTRY_MAX_SIZE);
    return false;
}

// Whether an honest wallet can meet the refusal of an entry: its coins may be unknown here for
// another block, or another may have entered them.
bool IsNoFault(PoolMessage refusal)
{
    return refusal == POOL_MSG_ALREADY_HAVE_INPUT || refusal == POOL_MSG_MISSING_INPUT_TX ||
           refusal == POOL_MSG_INVALID_TX || refusal == POOL_MSG_INVALID_COLLATERAL ||
           refusal == POOL_MSG_SESSION_INCOMPLETE || refusal == POOL_MSG_INCOMPATIBLE_MODE;
}

// Whether an entry would be a good transaction on its own, once it is signed. Its outputs are
// denominations.
std::optional<PoolMessage> CheckAsTransaction(const CUmbrixEntry& entry)
{
    CMutableTransaction tx;
    entry.AddTo(tx);
    CAmount nFee = 0;
    for (const CTxOut& out : tx.vout) {
        nFee -= out.nValue;
        if (out.scriptPubKey.size() != KEY_HASH_SCRIPT_BYTES) {
            LogPrintMessage("UBVIN -- non-standard pubkey detected! scriptPubKey=%s\n",
                            ScriptToAsmStr(out.scriptPubKey));
            return POOL_MSG_NON_STANDARD_PUBKEY;
        }
        if (!out.scriptPubKey.IsPayToPublicKeyHash()) {
            LogPrintMessage("UBVIN -- invalid script! scriptPubKey=%s\n",
                            ScriptToAsmStr(out.scriptPubKey));
            return POOL_MSG_INVALID_SCRIPT;
        }
    }
    for (const CTxIn& in : tx.vin) {
        LogPrintCategory("mixwell", "UBVIN -- txin=%s\n", in.ToString());
        const std::optional<CAmount> value = CMixwell::GetCoinValue(in.prevout);
        if (!value) {
            LogPrintMessage("UBVIN -- missing input! tx=%s", tx.ToString());
            return POOL_MSG_MISSING_INPUT_TX;
        }
        nFee += *value;
    }
    if (nFee != 0) {
        LogPrintMessage("UBVIN -- there should be no fee in mixing tx! fees: %lld, tx=%s", nFee,
                        tx.ToString());
        return POOL_MSG_FEES_TOO_HIGH;
    }
    if (CValidationState state; !AcceptMixingTransaction(state, tx, MixingOffer::DRY_RUN)) {
        LogPrintMessage("UBVIN -- transaction not valid! tx=%s", tx.ToString());
        return POOL_MSG_INVALID_TX;
    }
    return std::nullopt;
}
}  // namespace

void CMixwellServer::ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                                    CConnman& connman)
{
    if (!fMasterNode || fLiteMode || !IsBlockchainSynced()) return;
    if (command == NetMsgType::UBQUEUE) {
        queues.Receive(*from, payload, connman);
        return;
    }
    if (payload.size() > MAX_REQUEST_BYTES) {
        LogPrintMessage("%s of %u bytes, peer=%d\n", command, payload.size(), from->id);
        return;
    }
    SessionLock lock(*this);
    if (command == NetMsgType::UBACCEPT) {
        ProcessAccept(*from, payload, connman);
    } else if (command == NetMsgType::UBVIN) {
        ProcessEntry(*from, payload, connman);
    } else if (command == NetMsgType::UBSIGNFINALTX) {
        ProcessSignatures(*from, payload, connman);
    }
}

// Seats.

void CMixwellServer::ProcessAccept(CNode& from, CDataStream& payload, CConnman& connman)
{
    if (!SpeaksMixing(from, "UBACCEPT")) {
        return PushStatus(from, STATUS_UPDATE_REJECTED, POOL_MSG_INCOMPATIBLE_VERSION, connman);
    }
    if (IsSessionFull()) {
        LogPrintMessage("UBACCEPT -- queue is already full!\n");
        return PushStatus(from, STATUS_UPDATE_REJECTED, POOL_MSG_QUEUE_FULL, connman);
    }
    int32_t nDenom;
    CTransaction txCollateral;
    payload >> nDenom >> txCollateral;
    LogPrintCategory("mixwell", "UBACCEPT -- nDenom %d (%s)  txCollateral %s", nDenom,
                     CMixwell::GetDenominationsToString(nDenom), txCollateral.ToString());

    const Refusal refusal = Admit(from, nDenom, txCollateral, connman);
    PushStatus(from, refusal ? STATUS_UPDATE_REJECTED : STATUS_UPDATE_ACCEPTED,
               refusal.value_or(POOL_MSG_NO_ERROR), connman);
}

CMixwellServer::Refusal CMixwellServer::Admit(const CNode& from, int nDenom,
                                              const CTransaction& txCollateral, CConnman& connman)
{
    masternode_info_t self;
    if (!mnodeman.GetMasternodeInfo(activeMasternode.GetCollateralOutpoint(), self)) {
        return POOL_MSG_NOT_IN_MN_LIST;
    }
    // While our last announcement is listed, peers drop the next, and then that session's result.
    queues.RemoveExpired();
    if (vecSeats.empty() && (HasAnnouncedTooRecently(self) || queues.HasFrom(self.vin.prevout))) {
        LogPrintMessage("UBACCEPT -- last ubq too recent, must wait: addr=%s\n",
                        from.addr.ToString());
        return POOL_MSG_TOO_RECENT;
    }

    const Seat seat{from.addr, txCollateral};
    const Refusal refusal = nSessionID == 0 ? CreateNewSession(nDenom, seat, connman)
                                            : AddUserToExistingSession(nDenom, seat);
    LogPrintMessage("UBACCEPT -- %s\n", refusal ? "not compatible with existing transactions!"
                                                : "is compatible, please submit!");
    return refusal;
}

CMixwellServer::Refusal CMixwellServer::CheckDenomAndCollateral(
    int nDenom, const CTransaction& txCollateral) const
{
    if (std::vector<int> bits; !CMixwell::GetDenominationsBits(nDenom, bits)) {
        LogPrintCategory("mixwell",
                         "CMixwellServer::IsAcceptableDenomAndCollateral -- denom not valid!\n");
        return POOL_MSG_NO_MATCHING_DENOMS;
    }
    // Of two collaterals that spend the same coin only one could be charged.
    const auto rivals = [&](const Seat& seat) {
        return ShareAnInput(seat.txCollateral, txCollateral);
    };
    if (std::ranges::any_of(vecSeats, rivals) || !CMixwell::IsCollateralValid(txCollateral)) {
        LogPrintCategory(
            "mixwell", "CMixwellServer::IsAcceptableDenomAndCollateral -- collateral not valid!\n");
        return POOL_MSG_INVALID_COLLATERAL;
    }
    return std::nullopt;
}

CMixwellServer::Refusal CMixwellServer::CreateNewSession(int nDenom, const Seat& seat,
                                                         CConnman& connman)
{
    if (const Refusal refusal = CheckDenomAndCollateral(nDenom, seat.txCollateral)) return refusal;
    nSessionID = draw(MAX_SESSION_ID) + 1;
    nSessionDenom = nDenom;
    SetState(POOL_STATE_QUEUE);
    nTimeLastStep = clock();

    const CUmbrixQueue queue = MakeAnnouncement(false);
    LogPrintCategory("mixwell",
                     "CMixwellServer::CreateNewSession -- signing and relaying new queue: %s\n",
                     queue.ToString());
    queue.Relay(connman);
    queues.Add(queue);

    vecSeats.push_back(seat);
    LogPrintMessage(
        "CMixwellServer::CreateNewSession -- new session created, nSessionID: %d  nSessionDenom: "
        "%s  vecSessionCollaterals.size(): %d\n",
        nSessionID, DescribeDenom(), vecSeats.size());
    return std::nullopt;
}

CMixwellServer::Refusal CMixwellServer::AddUserToExistingSession(int nDenom, const Seat& seat)
{
    if (nDenom != nSessionDenom) {
        LogPrintMessage(
            "CMixwellServer::AddUserToExistingSession -- incompatible denom %d (%s) != "
            "nSessionDenom %s\n",
            nDenom, CMixwell::GetDenominationsToString(nDenom), DescribeDenom());
        return POOL_MSG_NO_MATCHING_DENOMS;
    }
    if (const Refusal refusal = CheckDenomAndCollateral(nDenom, seat.txCollateral)) return refusal;
    nTimeLastStep = clock();
    vecSeats.push_back(seat);
    LogPrintMessage(
        "CMixwellServer::AddUserToExistingSession -- new user accepted, nSessionID: %d  "
        "nSessionDenom: %s  vecSessionCollaterals.size(): %d\n",
        nSessionID, DescribeDenom(), vecSeats.size());
    return std::nullopt;
}

CUmbrixQueue CMixwellServer::MakeAnnouncement(bool fReady) const
{
    CUmbrixQueue queue(nSessionDenom, activeMasternode.GetCollateralOutpoint(), GetAdjustedTime(),
                       fReady);
    queue.Sign();
    return queue;
}

void CMixwellServer::CheckForCompleteQueue(CConnman& connman)
{
    if (GetSnapshot().nState != POOL_STATE_QUEUE) return;
    SessionLock lock(*this);
    if (nState != POOL_STATE_QUEUE || !IsSessionFull()) return;
    SetState(POOL_STATE_ACCEPTING_ENTRIES);
    const CUmbrixQueue queue = MakeAnnouncement(true);
    LogPrintCategory(
        "mixwell",
        "CMixwellServer::CheckForCompleteQueue -- queue is ready, signing and relaying (%s)\n",
        queue.ToString());
    queue.Relay(connman);
}

// Entries.

void CMixwellServer::ProcessEntry(CNode& from, CDataStream& payload, CConnman& connman)
{
    if (!SpeaksMixing(from, "UBVIN")) {
        return RefuseEntry(from, POOL_MSG_INCOMPATIBLE_VERSION, connman);
    }
    if (!IsSessionFull()) {
        LogPrintMessage("UBVIN -- session not complete!\n");
        return RefuseEntry(from, POOL_MSG_SESSION_INCOMPLETE, connman);
    }
    CUmbrixEntry entry;
    payload >> entry;
    entry.addr = from.addr;
    LogPrintCategory("mixwell", "UBVIN -- txCollateral %s", entry.txCollateral.ToString());

    Refusal refusal = CheckEntry(entry);
    if (!refusal) refusal = AddEntry(entry);
    if (refusal) return RefuseEntry(from, *refusal, connman);

    PushStatus(from, STATUS_UPDATE_ACCEPTED, POOL_MSG_ENTRIES_ADDED, connman);
    CheckPool(connman);
    RelayStatus(connman);
}

// A wallet gives the session up when it hears of that.
void CMixwellServer::RefuseEntry(CNode& from, PoolMessage reason, CConnman& connman)
{
    for (Seat& seat : vecSeats) {
        if (seat.addr == from.addr && !FindEntry(seat) && IsNoFault(reason)) seat.fSentAway = true;
    }
    PushStatus(from, STATUS_UPDATE_REJECTED, reason, connman);
}

CMixwellServer::Refusal CMixwellServer::CheckEntry(const CUmbrixEntry& entry) const
{
    if (nState != POOL_STATE_ACCEPTING_ENTRIES) return POOL_MSG_INCOMPATIBLE_MODE;
    const auto isFreeSeatOfSender = [&](const Seat& seat) {
        return seat.addr == entry.addr &&
               seat.txCollateral.GetHash() == entry.txCollateral.GetHash() && !FindEntry(seat);
    };
    if (std::ranges::none_of(vecSeats, isFreeSeatOfSender)) return POOL_MSG_INVALID_COLLATERAL;

    if (!IsWithinSize("inputs", entry.vecTxUBIn.size()) ||
        !IsWithinSize("outputs", entry.vecTxUBOut.size())) {
        return POOL_MSG_ENTRY_TOO_LARGE;
    }
    if (!IsOutputsCompatibleWithSessionDenom(entry.vecTxUBOut)) {
        LogPrintMessage("UBVIN -- not compatible with existing transactions!\n");
        return POOL_MSG_INCOMPATIBLE_WITH_EXISTING;
    }
    return CheckAsTransaction(entry);
}

bool CMixwellServer::IsOutputsCompatibleWithSessionDenom(const std::vector<CTxOut>& outputs) const
{
    // Peers drop a mixing transaction that does more than pay.
    const auto isPlain = [](const CTxOut& out) {
        return out.nUnlockedHeight == 0 && out.vReserve.size() <= sizeof(PAYLOAD_MARKER);
    };
    return CMixwell::GetDenominations(outputs) == nSessionDenom &&
           std::ranges::all_of(outputs, isPlain);
}

CMixwellServer::Refusal CMixwellServer::AddEntry(const CUmbrixEntry& entry)
{
    // It may have been spent since it was admitted.
    if (!CMixwell::IsCollateralValid(entry.txCollateral)) {
        LogPrintCategory("mixwell", "CMixwellServer::AddEntry -- collateral not valid!\n");
        return POOL_MSG_INVALID_COLLATERAL;
    }
    for (const CTxUBIn& in : entry.vecTxUBIn) {
        LogPrintCategory("mixwell", "looking for txin -- %s\n", in.ToString());
        for (const CUmbrixEntry& other : vecSessionEntries) {
            if (std::ranges::count(other.vecTxUBIn, in.prevout, &CTxIn::prevout) == 0) continue;
            LogPrintCategory("mixwell", "CMixwellServer::AddEntry -- found in txin\n");
            return POOL_MSG_ALREADY_HAVE_INPUT;
        }
    }
    vecSessionEntries.push_back(entry);
    for (Seat& seat : vecSeats) {
        if (FindEntry(seat) == &vecSessionEntries.back()) seat.fSentAway = false;
    }
    LogPrintCategory("mixwell", "CMixwellServer::AddEntry -- adding entry\n");
    nTimeLastStep = clock();
    return std::nullopt;
}

// Signatures.

void CMixwellServer::ProcessSignatures(CNode& from, CDataStream& payload, CConnman& connman)
{
    if (!SpeaksMixing(from, "UBSIGNFINALTX") || nState != POOL_STATE_SIGNING) return;
    std::vector<CTxIn> vecTxIn;
    payload >> vecTxIn;
    LogPrintCategory("mixwell", "UBSIGNFINALTX -- vecTxIn.size() %s\n", vecTxIn.size());

    for (size_t i = 0; i < vecTxIn.size(); ++i) {
        const auto takes = [&](CUmbrixEntry& entry) {
            return entry.addr == from.addr && AddScriptSig(entry, vecTxIn[i]);
        };
        if (std::ranges::none_of(vecSessionEntries, takes)) {
            LogPrintCategory("mixwell",
                             "UBSIGNFINALTX -- AddScriptSig() failed at %d/%d, session: %d\n",
                             i + 1, vecTxIn.size(), nSessionID);
            break;
        }
        LogPrintCategory("mixwell", "UBSIGNFINALTX -- AddScriptSig() %d/%d success\n", i + 1,
                         vecTxIn.size());
    }
    CheckPool(connman);
}

bool CMixwellServer::AddScriptSig(CUmbrixEntry& entry, const CTxIn& txin)
{
    const auto awaits = [&](const CTxUBIn& in) { return in.Matches(txin) && !in.fSigned; };
    if (std::ranges::none_of(entry.vecTxUBIn, awaits)) return false;

    std::vector<CTxIn>& inputs = finalMutableTransaction.vin;
    const auto own = std::ranges::find(inputs, txin.prevout, &CTxIn::prevout);
    if (!IsInputScriptSigValid(own - inputs.begin(), txin.scriptSig)) {
        LogPrintCategory("mixwell", "CMixwellServer::AddScriptSig -- Invalid scriptSig\n");
        return false;
    }
    LogPrintCategory("mixwell", "CMixwellServer::AddScriptSig -- scriptSig=%s new\n",
                     Abbreviate(txin.scriptSig));
    own->scriptSig = txin.scriptSig;
    return entry.AddScriptSig(txin);
}

bool CMixwellServer::IsInputScriptSigValid(size_t nIndex, const CScript& scriptSig) const
{
    LogPrintCategory("mixwell", "CMixwellServer::IsInputScriptSigValid -- verifying scriptSig %s\n",
                     Abbreviate(scriptSig));
    const COutPoint& spent = finalMutableTransaction.vin[nIndex].prevout;
    CCoins coins;
    // By the pool's rules: a signature that only the pool refuses would end the session for free.
    if (!GetUTXOCoins(spent, coins) ||
        !VerifyScript(scriptSig, coins.vout[spent.n].scriptPubKey, STANDARD_VERIFY_FLAGS,
                      MutableTransactionSignatureChecker(&finalMutableTransaction, nIndex))) {
        LogPrintCategory(
            "mixwell",
            "CMixwellServer::IsInputScriptSigValid -- VerifyScript() failed on input %d\n", nIndex);
        return false;
    }
    LogPrintCategory(
        "mixwell",
        "CMixwellServer::IsInputScriptSigValid -- Successfully validated input and scriptSig\n");
    return true;
}

// The session as a whole.

bool CMixwellServer::IsSessionFull() const
{
    return std::ssize(vecSeats) >= Params().MixwellMaxPoolTx();
}

const CUmbrixEntry* CMixwellServer::FindEntry(const Seat& seat) const
{
    const auto found = std::ranges::find_if(vecSessionEntries, [&](const CUmbrixEntry& entry) {
        return entry.txCollateral.GetHash() == seat.txCollateral.GetHash();
    });
    return found == vecSessionEntries.end() ? nullptr : &*found;
}

void CMixwellServer::PushStatus(CNode& to, PoolStatusUpdate status, PoolMessage message,
                                CConnman& connman) const
{
    const MixingStatusUpdate update{
        nSessionID, nState, static_cast<int32_t>(vecSessionEntries.size()), status, message};
    connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::UBSTATUSUPDATE, update);
}

void CMixwellServer::RelayStatus(CConnman& connman)
{
    const auto tell = [&](const Seat& seat, PoolStatusUpdate status) {
        return connman.ForNode(seat.addr, CConnman::NodeFullyConnected, [&](CNode* node) {
            PushStatus(*node, status, POOL_MSG_NO_ERROR, connman);
            return true;
        });
    };
    size_t nGone = 0;
    for (const Seat& seat : vecSeats) {
        if (FindEntry(seat) && !tell(seat, STATUS_UPDATE_ACCEPTED)) ++nGone;
    }
    if (nGone == 0) return;

    LogPrintMessage(
        "CMixwellServer::RelayStatus -- can't continue, %llu client(s) disconnected, nSessionID: "
        "%d  nSessionDenom: %s\n",
        nGone, nSessionID, DescribeDenom());
    for (Seat& seat : vecSeats) {
        if (FindEntry(seat) && tell(seat, STATUS_UPDATE_REJECTED)) seat.fSentAway = true;
    }
    if (nGone == vecSeats.size()) SetNull();
}

void CMixwellServer::SetNull()
{
    vecSeats.clear();
    finalMutableTransaction = CMutableTransaction();
    CMixwellBase::SetNull();
}
