#include "masternode/broadcast.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "keys/key.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/signing.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "net/netbase.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "validation/globals.h"
#include "validation/lookups.h"
#include "validation/reach.h"
#include "wallet/masternode.h"
#include "wallet/walletmain.h"

namespace
{
bool FailToCreate(std::string& strErrorRet, std::string error)
{
    LogPrintMessage("CMasternodeBroadcast::Create -- %s\n", error);
    strErrorRet = std::move(error);
    return false;
}

// The confirmations that a collateral of the wallet is still to reach; 0 when it has them.
int GetUnreachedConfirmations(const COutPoint& outpoint)
{
    LOCK(cs_main);
    int nHeight = GetUTXOHeight(outpoint);
    if (nHeight < 0) nHeight = chainActive.Height() + 1;  // still in the pool
    return CMasternode::GetConfirmationBlock(nHeight)
               ? 0
               : CMasternode::GetRequiredConfirmations(nHeight);
}

const char* DescribeUnusable(CMasternode::CollateralStatus status)
{
    switch (status) {
        case CMasternode::COLLATERAL_WRONG_AMOUNT:
            return "Masternode UTXO should have 1000 KOVA";
        case CMasternode::COLLATERAL_LOCK_TOO_SHORT:
            return "Masternode UTXO should be locked 6 months at least";
        default:
            return "Failed to find Masternode UTXO";
    }
}

// Why the wallet has no such collateral.
std::string DescribeMissing(const COutPoint& outpoint)
{
    const CMasternode::CollateralStatus status = CMasternode::CheckCollateral(outpoint);
    std::string text = status == CMasternode::COLLATERAL_OK ? "This wallet cannot spend it"
                                                            : DescribeUnusable(status);
    if (status == CMasternode::COLLATERAL_UTXO_MISSING) {
        text += ": it is spent, not confirmed yet or never was";
    }
    return text + ". \"masternode outputs\" lists the collaterals of this wallet";
}

std::string DescribeUnconfirmed(int nRequired)
{
    return tinyformat::format("Masternode input must have at least %d confirmations", nRequired);
}
}  // namespace

bool CMasternodeBroadcast::Create(const std::string& strService,
                                  const std::string& strKeyMasternode, const std::string& strTxHash,
                                  const std::string& strOutputIndex, std::string& strErrorRet,
                                  CMasternodeBroadcast& mnbRet, bool fOffline)
{
    if (!fOffline && !IsFullySynced()) {
        return FailToCreate(
            strErrorRet, "Sync in progress. Must wait until sync is complete to start Masternode");
    }
    CKey keyMasternode;
    CPubKey pubKeyMasternode;
    if (!CMessageSigner::GetKeysFromSecret(strKeyMasternode, keyMasternode, pubKeyMasternode)) {
        return FailToCreate(strErrorRet, "Invalid masternode key");
    }
    COutPoint outpoint;
    CKey keyCollateral;
    CPubKey pubKeyCollateral;
    if (!pwalletMain || !GetMasternodeOutpointAndKeys(*pwalletMain, outpoint, pubKeyCollateral,
                                                      keyCollateral, strTxHash, strOutputIndex)) {
        return FailToCreate(
            strErrorRet,
            tinyformat::format(
                "Could not allocate outpoint %s:%s for masternode %s: %s", strTxHash,
                strOutputIndex, strService,
                DescribeMissing(COutPoint(uint256S(strTxHash), atoi(strOutputIndex)))));
    }
    CService service;
    if (!Lookup(strService.c_str(), service, 0, false)) {
        return FailToCreate(strErrorRet,
                            tinyformat::format("Invalid address %s for masternode.", strService));
    }
    if (!IsMasternodePortAllowed(service.GetPort())) {
        const char* text =
            IsMainNetwork()
                ? "Invalid port %u for masternode %s, only %d is supported on mainnet."
                : "Invalid port %u for masternode %s, %d is the only supported on mainnet.";
        return FailToCreate(strErrorRet, tinyformat::format(text, service.GetPort(), strService,
                                                            GetMainNetworkPort()));
    }
    // Every peer would refuse it.
    if (const int nRequired = fOffline ? 0 : GetUnreachedConfirmations(outpoint)) {
        return FailToCreate(strErrorRet, DescribeUnconfirmed(nRequired));
    }
    return Create(outpoint, service, keyCollateral, pubKeyCollateral, keyMasternode,
                  pubKeyMasternode, strErrorRet, mnbRet);
}

bool CMasternodeBroadcast::Create(const COutPoint& outpoint, const CService& service,
                                  const CKey& keyCollateralAddress,
                                  const CPubKey& pubKeyCollateralAddress, const CKey& keyMasternode,
                                  const CPubKey& pubKeyMasternode, std::string& strErrorRet,
                                  CMasternodeBroadcast& mnbRet)
{
    if (fImporting || fReindex) return false;
    LogPrintCategory("masternode",
                     "CMasternodeBroadcast::Create -- pubKeyCollateralAddressNew = %s, "
                     "pubKeyMasternodeNew.GetID() = %s\n",
                     CQuenaryAddress(pubKeyCollateralAddress.GetID()).ToString(),
                     pubKeyMasternode.GetID().ToString());
    const auto fail = [&](const char* what) {
        mnbRet = CMasternodeBroadcast();
        return FailToCreate(
            strErrorRet, tinyformat::format("%s, masternode=%s", what, outpoint.ToStringShort()));
    };

    CMasternodePing ping(outpoint);
    if (!ping.Sign(GetAdjustedTime(), keyMasternode, pubKeyMasternode)) {
        return fail("Failed to sign ping");
    }
    mnbRet = CMasternodeBroadcast(service, outpoint, pubKeyCollateralAddress, pubKeyMasternode,
                                  PROTOCOL_VERSION);
    if (!mnbRet.IsValidNetAddr()) return fail("Invalid IP address");
    mnbRet.lastPing = ping;
    return mnbRet.Sign(keyCollateralAddress) || fail("Failed to sign broadcast");
}

std::string CMasternodeBroadcast::GetSignedText() const
{
    return addr.ToString(false) + std::to_string(sigTime) +
           pubKeyCollateralAddress.GetID().ToString() + pubKeyMasternode.GetID().ToString() +
           std::to_string(nProtocolVersion);
}

bool CMasternodeBroadcast::Sign(const CKey& keyCollateralAddress)
{
    sigTime = GetAdjustedTime();
    return SignAndVerify("CMasternodeBroadcast::Sign", GetSignedText(), keyCollateralAddress,
                         pubKeyCollateralAddress, vchSig);
}

bool CMasternodeBroadcast::IsSigned() const
{
    std::string error;
    return CMessageSigner::VerifyMessage(pubKeyCollateralAddress, vchSig, GetSignedText(), error);
}

bool CMasternodeBroadcast::HasOwnPing() const
{
    return lastPing.vin == CTxIn(vin.prevout) && !lastPing.IsTooFarAhead() &&
           lastPing.IsSignedBy(pubKeyMasternode);
}

bool CMasternodeBroadcast::CheckSignature(int& nDos) const
{
    nDos = 0;
    const std::string text = GetSignedText();
    LogPrintCategory("masternode",
                     "CMasternodeBroadcast::CheckSignature -- strMessage: %s  "
                     "pubKeyCollateralAddress address: %s  sig: %s\n",
                     text, CQuenaryAddress(pubKeyCollateralAddress.GetID()).ToString(),
                     EncodeBase64(vchSig.data(), vchSig.size()));
    std::string error;
    if (CMessageSigner::VerifyMessage(pubKeyCollateralAddress, vchSig, text, error)) return true;
    LogPrintMessage(
        "CMasternodeBroadcast::CheckSignature -- Got bad Masternode announce signature, error: "
        "%s\n",
        error);
    nDos = 100;
    return false;
}

bool CMasternodeBroadcast::SimpleCheck(int& nDos)
{
    nDos = 0;
    const std::string name = vin.prevout.ToStringShort();
    if (!IsValidNetAddr()) {
        LogPrintMessage(
            "CMasternodeBroadcast::SimpleCheck -- Invalid addr, rejected: masternode=%s  addr=%s\n",
            name, addr.ToString());
        return false;
    }
    if (SecondsBetween(GetAdjustedTime(), sigTime) > MN_MAX_FUTURE_SECONDS) {
        LogPrintMessage(
            "CMasternodeBroadcast::SimpleCheck -- Signature rejected, too far into the "
            "future: masternode=%s\n",
            name);
        return false;
    }

    if (!lastPing.SimpleCheck()) nState = MASTERNODE_EXPIRED;
    if (nProtocolVersion < mnpayments.GetMinMasternodePaymentsProto()) {
        LogPrintMessage(
            "CMasternodeBroadcast::SimpleCheck -- ignoring outdated Masternode: "
            "masternode=%s  nProtocolVersion=%d\n",
            name, nProtocolVersion);
        return false;
    }
    if (!vin.scriptSig.empty()) {
        LogPrintMessage("CMasternodeBroadcast::SimpleCheck -- Ignore Not Empty ScriptSig %s\n",
                        vin.ToString());
        nDos = 100;
        return false;
    }
    if (!IsMasternodePortAllowed(addr.GetPort())) return false;

    // The owner does not sign which of his collaterals he means, nor does he prove that the
    // operating key is his. The ping does both. A relay can exchange it, so the next copy may pass.
    if (HasOwnPing()) return true;
    LogPrintMessage("CMasternodeBroadcast::SimpleCheck -- Without its own ping: masternode=%s\n",
                    name);
    CheckSignature(nDos);
    return false;
}

bool CMasternodeBroadcast::IsNewerThan(const CMasternodeBroadcast& other) const
{
    if (sigTime != other.sigTime) return sigTime > other.sigTime;
    return GetSignedText() > other.GetSignedText();
}

bool CMasternodeBroadcast::Update(CMasternode* pmn, int& nDos, CConnman& connman) const
{
    nDos = 0;
    const std::string name = vin.prevout.ToStringShort();
    const CMasternodeBroadcast listed(*pmn);
    if (!pmn->IsFromFastClock() &&
        (fRecoveryReply ? listed.IsNewerThan(*this) : !IsNewerThan(listed))) {
        LogPrintMessage(
            "CMasternodeBroadcast::Update -- Bad sigTime %d (existing broadcast is at "
            "%d) for Masternode %s %s\n",
            sigTime, pmn->sigTime, name, addr.ToString());
        return false;
    }
    pmn->Check();
    // That this key owns the collateral was proved when the entry was made.
    if (pmn->pubKeyCollateralAddress != pubKeyCollateralAddress) {
        LogPrintMessage(
            "CMasternodeBroadcast::Update -- Got mismatched pubKeyCollateralAddress and vin\n");
        nDos = 33;
        return false;
    }
    if (!CheckSignature(nDos)) {
        LogPrintMessage("CMasternodeBroadcast::Update -- CheckSignature() failed, masternode=%s\n",
                        name);
        return false;
    }
    if (!fRecoveryReply && mnodeman.MustWait(*pmn, *this)) return true;

    LogPrintMessage("CMasternodeBroadcast::Update -- Got UPDATED Masternode entry: addr=%s\n",
                    addr.ToString());
    if (pmn->UpdateFromNewBroadcast(*this, connman)) {
        pmn->Check();
        Relay(connman);
    }
    masternodeSync.BumpStageTime("CMasternodeBroadcast::Update");
    return true;
}

bool CMasternodeBroadcast::CheckOutpoint(int& nDos)
{
    nDos = 0;
    // This node has entered its own broadcast already.
    if (IsOurs() && vin.prevout == activeMasternode.GetCollateralOutpoint()) return false;
    const std::string name = vin.prevout.ToStringShort();
    if (!CheckSignature(nDos)) {
        LogPrintMessage(
            "CMasternodeBroadcast::CheckOutpoint -- CheckSignature() failed, masternode=%s\n",
            name);
        return false;
    }

    LOCK(cs_main);
    int nHeight;
    const int nUnspentAt = chainActive.Height() - MAX_BRANCH_DEPTH;
    if (const CollateralStatus status = CheckCollateral(vin.prevout, nHeight, nUnspentAt);
        status != COLLATERAL_OK) {
        LogPrintCategory("masternode", "CMasternodeBroadcast::CheckOutpoint -- %s, masternode=%s\n",
                         DescribeUnusable(status), name);
        return false;
    }
    const CBlockIndex* confirmation = GetConfirmationBlock(nHeight);
    if (!confirmation) {
        LogPrintMessage(
            "CMasternodeBroadcast::CheckOutpoint -- Masternode UTXO must have at least "
            "%d confirmations, masternode=%s\n",
            GetRequiredConfirmations(nHeight), name);
        return false;
    }
    collateralConfBlockHash = confirmation->GetBlockHash();
    LogPrintCategory("masternode",
                     "CMasternodeBroadcast::CheckOutpoint -- Masternode UTXO verified\n");

    if (!IsInputAssociatedWithPubkey(nUnspentAt)) {
        LogPrintMessage(
            "CMasternodeMan::CheckOutpoint -- Got mismatched pubKeyCollateralAddress and vin\n");
        nDos = 33;
        return false;
    }
    // It does not name the collateral, so somebody who ran a masternode of this owner before could
    // take another one with it. A reorganisation may date the collateral's block anew.
    const int64_t nTolerance = MAX_BRANCH_DEPTH * Params().GetConsensus().nJposBlockSpacing;
    if (SecondsBetween(sigTime, confirmation->GetBlockTime()) > nTolerance) {
        LogPrintMessage(
            "CMasternodeBroadcast::CheckOutpoint -- Bad sigTime %d (%d conf block is at "
            "%d) for Masternode %s %s\n",
            sigTime, GetRequiredConfirmations(nHeight), confirmation->GetBlockTime(), name,
            addr.ToString());
        return false;
    }
    return true;
}

std::string CMasternodeBroadcast::FindObstacle(CMasternode* pmn)
{
    const auto wait = [](const char* reason, int64_t nSeconds) {
        return tinyformat::format("%s, try again in %d seconds", reason, nSeconds);
    };
    if (!HasOwnPing()) return "The announcement lacks the first ping of its masternode";
    if (!pmn) {
        int nHeight;
        if (const CollateralStatus status = CheckCollateral(vin.prevout, nHeight);
            status != COLLATERAL_OK) {
            return DescribeUnusable(status);
        }
        const CBlockIndex* confirmation = GetConfirmationBlock(nHeight);
        if (!confirmation) return DescribeUnconfirmed(GetRequiredConfirmations(nHeight));
        collateralConfBlockHash = confirmation->GetBlockHash();
        return "";
    }

    if (vchSig == pmn->vchSig) return "";  // listed already
    pmn->Check(true);
    if (pmn->IsPoSeBanned()) {
        const int nHeight = chainActive.Height();
        const int64_t nSpacing =
            Params().GetConsensus().nPowBlockSpacing / ConvertBlockConfirmationsByHeight(nHeight);
        return wait("The masternode is banned", (pmn->nPoSeBanUntilHeight - nHeight) * nSpacing);
    }
    if (pmn->IsFromFastClock()) return "";
    if (pmn->IsBroadcastedWithin(MN_MIN_BROADCAST_SECONDS)) {
        return wait("The masternode was started just now",
                    MN_MIN_BROADCAST_SECONDS - SecondsBetween(pmn->sigTime, GetAdjustedTime()));
    }
    return sigTime > pmn->sigTime ? "" : "The masternode has been started anew since";
}

void CMasternodeBroadcast::Relay(CConnman& connman) const
{
    if (!IsFullySynced()) {
        LogPrintCategory("masternode",
                         "CMasternodeBroadcast::Relay -- won't relay until fully synced\n");
        return;
    }
    connman.RelayInv(CInv(MSG_MASTERNODE_ANNOUNCE, GetHash()), PROTOCOL_VERSION);
}
