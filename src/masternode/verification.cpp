/*
 * Carries one record through question, answer and broadcast, and lowers a masternode's PoSe score
 * once its address is proven. DoFullVerificationStep picks addresses by rank and sends the
 * questions; ProcessVerification sorts incoming records by the signatures they carry and hands
 * them to the method that answers, judges or relays. mPeersWeAskedToVerify remembers the latest
 * question for an address, the marks in netfulfilledman limit how often it is asked and judged,
 * and mapSeenVerifications keeps finished results so that one verifier counts once for an address.
 * Where both locks are taken, cs_main comes before cs.
 */
#include "masternode/verification.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/signing.h"
#include "messages/netfulfilled.h"
#include "messages/peerstate.h"
#include "util/log.h"
#include "util/random.h"
#include "util/shutdown.h"
#include "validation/lookups.h"

#include <algorithm>

namespace
{
// What this node did with an address lately: asked it, verified it.
const std::string MARK_REQUEST = std::string(NetMsgType::MNVERIFY) + "-request";
const std::string MARK_DONE = std::string(NetMsgType::MNVERIFY) + "-done";

constexpr int NONCE_BOUND = 999999;
// For a reply to no question of ours.
constexpr int BAD_EXCHANGE_POINTS = 20;

// nWhich only tells the log which of the two signatures failed; the caller must pair the key,
// signature and text itself.
bool CheckBroadcastSignature(int nWhich, const CPubKey& key,
                             const std::vector<unsigned char>& signature, const std::string& text)
{
    std::string error;
    if (CMessageSigner::VerifyMessage(key, signature, text, error)) return true;
    LogPrintMessage(
        "CMasternodeMan::ProcessVerifyBroadcast -- VerifyMessage() for masternode%d "
        "failed, error: %s\n",
        nWhich, error);
    return false;
}
}  // namespace

uint256 CMasternodeVerification::GetHash() const
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    hasher << vinMasternode1 << vinMasternode2 << addr << nonce << nBlockHeight;
    return hasher.GetHash();
}

// Address, decimal nonce and block hash are joined without separators. Signer and checker each
// rebuild this text from their own data, so any change of format makes nodes reject each other's
// signatures.
std::string CMasternodeVerification::GetReplyText(const CService& address,
                                                  const uint256& blockHash) const
{
    return tinyformat::format("%s%d%s", address.ToString(false), nonce, blockHash.ToString());
}

std::string CMasternodeVerification::GetBroadcastText(const uint256& blockHash) const
{
    // Starts with the very text of the first signature, taken over the stored addr, then appends
    // both outpoints. So addr and both vins must be filled in before this is signed.
    return GetReplyText(addr, blockHash) + vinMasternode1.prevout.ToStringShort() +
           vinMasternode2.prevout.ToStringShort();
}

void CMasternodeVerification::Relay(CConnman& connman) const
{
    // Only the hash is announced. Both callers here put the record into mapSeenVerifications
    // before they call this.
    connman.RelayInv(CInv(MSG_MASTERNODE_VERIFY, GetHash()), PROTOCOL_VERSION);
}

// The signatures present decide the stage: no first signature means a question to us, only the
// first means an answer, both mean a finished result. The record is taken by value because each
// handler changes its copy.
void CMasternodeMan::ProcessVerification(CNode* pfrom, CMasternodeVerification mnv,
                                         CConnman& connman)
{
    if (!IsMasternodeListSynced()) return;
    if (mnv.vchSigMasternode1.empty()) {
        SendVerifyReply(pfrom, mnv, connman);
    } else if (mnv.vchSigMasternode2.empty()) {
        ProcessVerifyReply(pfrom, mnv, connman);
    } else {
        ProcessVerifyBroadcast(pfrom, mnv, connman);
    }
}

// Several entries may share one address, as anybody can announce it. The pointers lead into
// mapMasternodeEntries, so the caller must hold cs for as long as it uses them.
std::vector<CMasternode*> CMasternodeMan::FindByAddress(const CService& addr)
{
    std::vector<CMasternode*> found;
    for (auto& [outpoint, mn] : mapMasternodeEntries) {
        if (mn.addr == addr) found.push_back(&mn);
    }
    return found;
}

// Whether this verifier's result about the address is known. Each result has a random number, so
// one verifier could sign any count of them.
bool CMasternodeMan::HasVerdict(const CMasternodeVerification& mnv) const
{
    // Nonce, height and the verified masternode are left out of the comparison on purpose: a
    // second result from the same verifier about the same address counts as known even if its hash
    // differs. Needs cs.
    return std::ranges::any_of(mapSeenVerifications, [&](const auto& seen) {
        return seen.second.vinMasternode2.prevout == mnv.vinMasternode2.prevout &&
               seen.second.addr == mnv.addr;
    });
}

// --- The verifier asks ---

void CMasternodeMan::DoFullVerificationStep(CConnman& connman)
{
    const COutPoint self = activeMasternode.GetCollateralOutpoint();
    // The outpoint is null unless this node runs as a started masternode; other nodes send no
    // questions.
    if (self.IsNull() || !IsFullySynced()) return;
    const auto addresses = ChooseAddressesToVerify(self);
    if (!addresses) return;

    // No lock is held from here on: each dead address takes seconds.
    int nSent = 0;
    for (const CService& addr : *addresses) {
        // The limit counts questions sent, not addresses tried: SendVerifyRequest adds 1 or 0, so
        // dead or recently asked addresses don't use it up. Shutdown is tested before each address
        // because connecting may block for seconds.
        if (nSent == POSE_VERIFY_MAX_REQUESTS || ShutdownRequested()) break;
        nSent += SendVerifyRequest(CAddress(addr, NODE_NETWORK), connman);
    }
    LogPrintCategory("masternode",
                     "CMasternodeMan::DoFullVerificationStep -- Sent verification requests to %d "
                     "masternodes\n",
                     nSent);
}

// The top ranks share the rest of the list: rank r takes r + 10, r + 20 and so on. Nothing when
// this masternode has no share.
std::optional<std::vector<CService>> CMasternodeMan::ChooseAddressesToVerify(
    const COutPoint& self) const
{
    LOCK2(cs_main, cs);
    // Ranks are taken one block below the tip, the height that SendVerifyRequest also writes into
    // the question. Receivers of the result rank the verifier at the height in the record.
    const auto ranked = GetRanked(nCachedBlockHeight - 1, POSE_VERIFY_MIN_PROTOCOL);
    // A zero-based position. If our own entry isn't in the ranking, the search ends at
    // ranked.size().
    const size_t nOwn = std::ranges::find(ranked, FindEntry(self)) - ranked.begin();
    if (nOwn >= POSE_VERIFY_TOP_RANKS) {
        LogPrintCategory(
            "masternode",
            "CMasternodeMan::DoFullVerificationStep -- Must be in top %d to send verify request\n",
            POSE_VERIFY_TOP_RANKS);
        return std::nullopt;
    }
    // Reached by an unlisted masternode only when the ranking is short: with 7 entries nOwn is 7,
    // which passes the top ten test above but is no real position.
    if (nOwn == ranked.size()) return std::nullopt;
    LogPrintCategory("masternode",
                     "CMasternodeMan::DoFullVerificationStep -- Found self at rank %d/%d, "
                     "verifying up to %d masternodes\n",
                     nOwn + 1, ranked.size(), POSE_VERIFY_MAX_REQUESTS);
    // With 12 entries, position 1 still gets index 11, while position 3 would start at 13 and has
    // nothing to do.
    if (nOwn + POSE_VERIFY_TOP_RANKS >= ranked.size()) return std::nullopt;

    std::vector<CService> addresses;
    // Position 2 of 35 entries takes indexes 12, 22 and 32. Since the start is below ten and the
    // step is ten, every index from ten on belongs to exactly one of the top positions, and no two
    // of them ask the same entry for one ranking.
    for (size_t i = nOwn + POSE_VERIFY_TOP_RANKS; i < ranked.size(); i += POSE_VERIFY_TOP_RANKS) {
        const CMasternode& mn = *ranked[i];
        const bool fVerified = mn.IsPoSeVerified(), fBanned = mn.IsPoSeBanned();
        if (fVerified || fBanned) {
            LogPrintCategory("masternode",
                             "CMasternodeMan::DoFullVerificationStep -- Already %s%s%s masternode "
                             "%s address %s, skipping...\n",
                             fVerified ? "verified" : "", fVerified && fBanned ? " and " : "",
                             fBanned ? "banned" : "", mn.vin.prevout.ToStringShort(),
                             mn.addr.ToString());
            continue;
        }
        LogPrintCategory("masternode",
                         "CMasternodeMan::DoFullVerificationStep -- Verifying masternode %s rank "
                         "%d/%d address %s\n",
                         mn.vin.prevout.ToStringShort(), i + 1, ranked.size(), mn.addr.ToString());
        // The address is copied, not the entry's pointer, because the caller uses it after both
        // locks are released.
        addresses.push_back(mn.addr);
    }
    return addresses;
}

bool CMasternodeMan::SendVerifyRequest(const CAddress& addr, CConnman& connman)
{
    // While this mark stands, the address isn't asked again, so later steps move on to the other
    // addresses of the share.
    if (netfulfilledman.HasFulfilledRequest(addr, MARK_REQUEST)) {
        LogPrintCategory(
            "masternode",
            "CMasternodeMan::SendVerifyRequest -- too many requests, skipping... addr=%s\n",
            addr.ToString());
        return false;
    }
    const CNodeRef node = connman.ConnectNode(addr, nullptr, true);
    if (!node) {
        LogPrintMessage(
            "CMasternodeMan::SendVerifyRequest -- can't connect to node to verify it, addr=%s\n",
            addr.ToString());
        return false;
    }
    // Set only after the connection succeeded, so an unreachable address can be tried again in the
    // next step. IsReplyToOurRequest demands this mark, so it has to be in place before the
    // question goes out.
    netfulfilledman.AddFulfilledRequest(addr, MARK_REQUEST);

    // Taken only now, since connecting can last seconds and would block every other user of the
    // list.
    LOCK(cs);
    CMasternodeVerification mnv;
    mnv.addr = addr;
    mnv.nonce = GetRandInt(NONCE_BOUND);
    mnv.nBlockHeight = nCachedBlockHeight - 1;
    // Replaces any older question to this address, so only the latest nonce is accepted. It is
    // stored before the push, so that a quick answer finds it.
    mPeersWeAskedToVerify[addr] = mnv;
    LogPrintMessage("CMasternodeMan::SendVerifyRequest -- verifying node using nonce %d addr=%s\n",
                    mnv.nonce, addr.ToString());
    // The handshake may not have told the peer's version yet.
    connman.PushMessageWithVersionAndFlag(node.get(), PROTOCOL_VERSION, 0, NetMsgType::MNVERIFY,
                                          mnv);
    return true;
}

// --- The masternode answers ---

void CMasternodeMan::SendVerifyReply(CNode* pnode, CMasternodeVerification& mnv, CConnman& connman)
{
    // Another wallet may have announced our address as a masternode's: no fault of the asker.
    if (!fMasterNode) return;
    uint256 blockHash;
    // Asker and masternode name the block by height, and each looks up the hash in its own chain.
    // An unknown height ends here, before the peer's limit below is consulted.
    if (!GetBlockHash(blockHash, mnv.nBlockHeight)) {
        LogPrintMessage(
            "MasternodeMan::SendVerifyReply -- can't get block hash for unknown block "
            "height %d, peer=%d\n",
            mnv.nBlockHeight, pnode->id);
        return;
    }
    if (!MayGive(*pnode, NetMsgType::MNVERIFY, Params().FulfilledExpireSeconds())) {
        LogPrintMessage(
            "MasternodeMan::SendVerifyReply -- ERROR: peer already asked me recently, peer=%d\n",
            pnode->id);
        return;
    }
    // Signs the address that this masternode knows as its own, not the one the asker wrote into
    // the record. The signature then fits the asker's text only if the asker connected to that
    // same address.
    if (!SignAndVerify("MasternodeMan::SendVerifyReply",
                       mnv.GetReplyText(activeMasternode.GetSnapshot().serviceAddress, blockHash),
                       activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode,
                       mnv.vchSigMasternode1)) {
        return;
    }
    // Nonce and height go back unchanged, because the asker compares them with its stored
    // question.
    connman.PushMessageWithVersionAndFlag(pnode, 0, 0, NetMsgType::MNVERIFY, mnv);
}

// --- The verifier judges the answer ---

bool CMasternodeMan::IsReplyToOurRequest(const CNode& node,
                                         const CMasternodeVerification& mnv) const
{
    // Requires cs, which the caller holds. Each false result here costs the peer points there.
    if (!netfulfilledman.HasFulfilledRequest(node.addr, MARK_REQUEST)) {
        LogPrintMessage(
            "CMasternodeMan::ProcessVerifyReply -- ERROR: we didn't ask for "
            "verification of %s, peer=%d\n",
            node.addr.ToString(), node.id);
        return false;
    }
    const auto request = mPeersWeAskedToVerify.find(node.addr);
    // The mark and the stored question live in separate places, so one can exist without the
    // other. A missing question is logged as nonce 0.
    const bool fStored = request != mPeersWeAskedToVerify.end();
    if (!fStored || request->second.nonce != mnv.nonce) {
        LogPrintMessage(
            "CMasternodeMan::ProcessVerifyReply -- ERROR: wrong nounce: requested=%d, "
            "received=%d, peer=%d\n",
            fStored ? request->second.nonce : 0, mnv.nonce, node.id);
        return false;
    }
    // The block hash is looked up by the height in the answer, so that height must be the one that
    // was asked; otherwise the peer could choose which block it signs.
    if (request->second.nBlockHeight != mnv.nBlockHeight) {
        LogPrintMessage(
            "CMasternodeMan::ProcessVerifyReply -- ERROR: wrong nBlockHeight: "
            "requested=%d, received=%d, peer=%d\n",
            request->second.nBlockHeight, mnv.nBlockHeight, node.id);
        return false;
    }
    return true;
}

void CMasternodeMan::ProcessVerifyReply(CNode* pnode, CMasternodeVerification& mnv,
                                        CConnman& connman)
{
    LOCK2(cs_main, cs);
    if (!IsReplyToOurRequest(*pnode, mnv)) return Misbehaving(pnode->id, BAD_EXCHANGE_POINTS);
    uint256 blockHash;
    if (!GetBlockHash(blockHash, mnv.nBlockHeight)) {
        LogPrintMessage(
            "MasternodeMan::ProcessVerifyReply -- can't get block hash for unknown "
            "block height %d, peer=%d\n",
            mnv.nBlockHeight, pnode->id);
        return;
    }
    const CAddress& addr = pnode->addr;
    // PublishVerification keeps nonce and height in the stored entry, so a repeated answer can
    // still pass the checks above. It ends here without points.
    if (netfulfilledman.HasFulfilledRequest(addr, MARK_DONE)) {
        LogPrintMessage(
            "CMasternodeMan::ProcessVerifyReply -- ERROR: already verified %s recently\n",
            addr.ToString());
        return;
    }

    // Uses the address of the connection, not mnv.addr, which the peer could have changed. This
    // ties the signature to the place that was really reached.
    const std::string text = mnv.GetReplyText(addr, blockHash);
    CMasternode* real = nullptr;
    // Entries whose key doesn't fit the signature drop out. Among those left the newest ping wins:
    // of two entries with ping times 500 and 900, the one with 900 is taken, whatever their order
    // in the list.
    for (CMasternode* pmn : FindByAddress(addr)) {
        std::string error;
        if (!CMessageSigner::VerifyMessage(pmn->pubKeyMasternode, mnv.vchSigMasternode1, text,
                                           error)) {
            continue;
        }
        // Any wallet can announce this key, but only its owner pings with it.
        if (!real || real->lastPing.sigTime < pmn->lastPing.sigTime) real = pmn;
    }
    // The peer may have signed the block of another branch.
    if (!real) {
        LogPrintMessage(
            "CMasternodeMan::ProcessVerifyReply -- ERROR: no real masternode found for addr %s\n",
            addr.ToString());
        return;
    }
    LogPrintMessage(
        "CMasternodeMan::ProcessVerifyReply -- verified real masternode %s for addr %s\n",
        real->vin.prevout.ToStringShort(), addr.ToString());
    // Set before publishing, so the address counts as verified even if signing our result then
    // fails.
    netfulfilledman.AddFulfilledRequest(addr, MARK_DONE);
    // Publishing also returns true on a node that isn't a started masternode, so its own score for
    // the entry still goes down although nothing is broadcast.
    if (!PublishVerification(mnv, *real, blockHash, connman)) return;
    real->DecreasePoSeScore();
}

// Turns a good reply into a broadcast, if this masternode is started. False when signing fails.
bool CMasternodeMan::PublishVerification(CMasternodeVerification& mnv, const CMasternode& verified,
                                         const uint256& blockHash, CConnman& connman)
{
    const COutPoint self = activeMasternode.GetCollateralOutpoint();
    if (self.IsNull()) return true;
    // Taken from the list entry, since the answer was only compared by nonce and height. The three
    // fields must be set before signing because the broadcast text contains them.
    mnv.addr = verified.addr;
    mnv.vinMasternode1 = verified.vin;
    mnv.vinMasternode2 = CTxIn(self);
    if (!SignAndVerify("MasternodeMan::ProcessVerifyReply", mnv.GetBroadcastText(blockHash),
                       activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode,
                       mnv.vchSigMasternode2)) {
        return false;
    }
    mPeersWeAskedToVerify[verified.addr] = mnv;
    // Makes HasVerdict true for our own result, so it isn't counted a second time when a peer
    // sends it back.
    mapSeenVerifications.try_emplace(mnv.GetHash(), mnv);
    mnv.Relay(connman);
    return true;
}

// --- All nodes hear the result ---

// Whether the broadcast is recent and its verifier was among the top ranks then.
bool CMasternodeMan::IsVerifierEntitled(const CNode& node, const CMasternodeVerification& mnv,
                                        uint256& blockHashRet) const
{
    // At block 1000 with a maximum age of 10, height 990 is still accepted and 989 is refused.
    // Heights that this node doesn't have yet fail at the block hash below.
    if (mnv.nBlockHeight < nCachedBlockHeight - POSE_VERIFY_MAX_AGE_BLOCKS) {
        LogPrintCategory("masternode",
                         "CMasternodeMan::ProcessVerifyBroadcast -- Outdated: current block %d, "
                         "verification block %d, peer=%d\n",
                         nCachedBlockHeight, mnv.nBlockHeight, node.id);
        return false;
    }
    const COutPoint& verifier = mnv.vinMasternode2.prevout;
    // A masternode can't vouch for itself. This is the only refusal here that costs the peer
    // points; an unknown block or rank may simply come from a different view of the chain or list.
    if (mnv.vinMasternode1.prevout == verifier) {
        LogPrintCategory("masternode",
                         "CMasternodeMan::ProcessVerifyBroadcast -- ERROR: same vins %s, peer=%d\n",
                         verifier.ToStringShort(), node.id);
        Misbehaving(node.id, 100);
        return false;
    }
    if (!GetBlockHash(blockHashRet, mnv.nBlockHeight)) {
        LogPrintMessage(
            "CMasternodeMan::ProcessVerifyBroadcast -- Can't get block hash for unknown "
            "block height %d, peer=%d\n",
            mnv.nBlockHeight, node.id);
        return false;
    }
    int nRank;
    // The rank is computed for the height in the record, because the verifier may have left the
    // top since then.
    if (!GetMasternodeRank(verifier, nRank, mnv.nBlockHeight, POSE_VERIFY_MIN_PROTOCOL)) {
        LogPrintCategory(
            "masternode",
            "CMasternodeMan::ProcessVerifyBroadcast -- Can't calculate rank for masternode %s\n",
            verifier.ToStringShort());
        return false;
    }
    // Rank 10 passes and 11 is refused. ChooseAddressesToVerify compares a zero-based position,
    // hence its >= for the same limit.
    if (nRank > POSE_VERIFY_TOP_RANKS) {
        LogPrintCategory("masternode",
                         "CMasternodeMan::ProcessVerifyBroadcast -- Masternode %s is not in top "
                         "%d, current rank %d, peer=%d\n",
                         verifier.ToStringShort(), POSE_VERIFY_TOP_RANKS, nRank, node.id);
        return false;
    }
    return true;
}

// False unless both masternodes are listed, the verified one at the broadcast's address.
bool CMasternodeMan::GetVerificationKeys(const CMasternodeVerification& mnv, CPubKey& key1Ret,
                                         CPubKey& key2Ret) const
{
    const CMasternode* verified = FindEntry(mnv.vinMasternode1.prevout);
    const CMasternode* verifier = FindEntry(mnv.vinMasternode2.prevout);
    if (!verified || !verifier) {
        // If both are missing, the verified one is reported.
        const CTxIn& missing = verified ? mnv.vinMasternode2 : mnv.vinMasternode1;
        LogPrintMessage("CMasternodeMan::ProcessVerifyBroadcast -- can't find masternode%d %s\n",
                        verified ? 2 : 1, missing.prevout.ToStringShort());
        return false;
    }
    // The entry may have moved to another address since the check; the result then says nothing
    // about where it runs now.
    if (verified->addr != mnv.addr) {
        LogPrintMessage("CMasternodeMan::ProcessVerifyBroadcast -- addr %s does not match %s\n",
                        mnv.addr.ToString(), verified->addr.ToString());
        return false;
    }
    // Copied out, so that the caller can check signatures after it releases the locks and no
    // longer depends on the entries.
    key1Ret = verified->pubKeyMasternode;
    key2Ret = verifier->pubKeyMasternode;
    return true;
}

// Works in three steps: the checks against list and chain under both locks, the signatures without
// them, then a second look under cs before anything is stored or counted.
void CMasternodeMan::ProcessVerifyBroadcast(CNode* pnode, CMasternodeVerification& mnv,
                                            CConnman& connman)
{
    // Scripts and sequences are hashed but not signed: a relay could make one result count often.
    mnv.vinMasternode1 = CTxIn(mnv.vinMasternode1.prevout);
    mnv.vinMasternode2 = CTxIn(mnv.vinMasternode2.prevout);

    uint256 blockHash;
    CPubKey key1, key2;
    {
        LOCK2(cs_main, cs);
        // The order matters: known results stop before any ranking is done, and IsVerifierEntitled
        // fills blockHash, which the signed texts below need.
        if (HasVerdict(mnv) || !IsVerifierEntitled(*pnode, mnv, blockHash) ||
            !GetVerificationKeys(mnv, key1, key2)) {
            return;
        }
    }
    // Both are required: the first shows that the masternode answered at the address, the second
    // that the entitled verifier stands behind this result.
    if (!CheckBroadcastSignature(1, key1, mnv.vchSigMasternode1,
                                 mnv.GetReplyText(mnv.addr, blockHash)) ||
        !CheckBroadcastSignature(2, key2, mnv.vchSigMasternode2, mnv.GetBroadcastText(blockHash))) {
        return;
    }

    LOCK(cs);
    CMasternode* verified = Find(mnv.vinMasternode1.prevout);
    // The locks were released during the signature checks, so the entry may be gone, or another
    // thread may have counted the same result. Without this second test the score could drop twice
    // for one verdict.
    if (!verified || HasVerdict(mnv)) return;
    mapSeenVerifications.emplace(mnv.GetHash(), mnv);
    mnv.Relay(connman);
    LogPrintMessage(
        "CMasternodeMan::ProcessVerifyBroadcast -- verified masternode %s for addr %s\n",
        verified->vin.prevout.ToStringShort(), mnv.addr.ToString());
    verified->DecreasePoSeScore();
}
