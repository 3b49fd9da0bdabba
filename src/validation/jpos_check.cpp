#include "validation/jpos_check.h"

#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "jpos/selection.h"
#include "keys/message_signer.h"
#include "masternode/sync.h"
#include "primitives/block.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "validation/lookups.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr size_t TAG_OFFSET = 4;
constexpr size_t VERSION_OFFSET = TAG_OFFSET + nConsensusAlgorithmLen;
constexpr size_t KEY_ID_OFFSET = VERSION_OFFSET + 2;
constexpr size_t HEAD_BYTES = KEY_ID_OFFSET + nKeyIdSize;
constexpr char TAG[] = "jpos";

std::string DateText(int64_t seconds)
{
    return DateTimeStrFormat("%Y-%m-%d %H:%M:%S", seconds);
}

// The seat of a loop whose slot holds the time; negative before the first slot.
int FindSeat(int64_t blockTime)
{
    const int64_t offset = blockTime - g_nStartNewLoopTimeMS / 1000 - g_nPushForwardTime;
    const int slot = int(offset / Params().GetConsensus().nJposBlockSpacing) - 1;
    return slot % int(g_vecResultMasternodes.size());
}
}  // namespace

bool ParseCoinBaseReserve(const std::vector<unsigned char>& reserve,
                          std::vector<unsigned char>& keyId, std::vector<unsigned char>& signature,
                          std::vector<unsigned char>& algorithm, uint16_t& version,
                          std::string& signedHead)
{
    if (reserve.size() <= HEAD_BYTES) return false;
    const auto at = [&](size_t offset) { return reserve.begin() + offset; };
    algorithm.insert(algorithm.end(), at(TAG_OFFSET), at(VERSION_OFFSET));
    version = ReadLE<uint16_t>(&reserve[VERSION_OFFSET]);
    keyId.insert(keyId.end(), at(KEY_ID_OFFSET), at(HEAD_BYTES));
    signature.insert(signature.end(), at(HEAD_BYTES), reserve.end());
    signedHead.append(at(0), at(HEAD_BYTES));
    return true;
}

bool CheckJPOSBlock(const CBlock& block, CValidationState& state, int height, bool logSuccess)
{
    const auto reject = [&state](const char* reason) {
        return state.DoS(100, false, REJECT_INVALID, reason, true);
    };
    const std::vector<CTxOut>& outputs = block.vtx[0].vout;
    std::string address;
    if (LogAcceptCategory("jposinfo") && !outputs.empty() &&
        GetTxOutAddress(outputs[0], &address)) {
        LogPrintMessage("JPOS_Message:AAAAABlockAddress:%s, height:%d, blockHash:%s\n", address,
                        height, block.GetHash().ToString());
    }

    if (block.nBits != 0) {
        LogPrintError(
            "JPOS_Warning CheckJPOSBlock(): block.nBits  not equal to 0,this block may receive "
            "from pow chain,height:%d,",
            height);
        return reject("bad-nBits");
    }

    const int64_t now = GetTime();
    const int64_t blockTime = block.nTime;
    if (blockTime - now > g_nAllowableErrorTime) {
        LogPrintError(
            "JPOS_Warning CheckJPOSBlock():Block time(block.nTime:%lld,%s) minus local "
            "time(now:%lld,%s) exceeds allowable time error "
            "range(allowableErrorTime:%d),height:%d",
            blockTime, DateText(blockTime), now, DateText(now), g_nAllowableErrorTime, height);
        // It may be this node's clock that is wrong.
        return state.DoS(0, false, REJECT_INVALID, "bad-nTime", true);
    }

    std::vector<unsigned char> keyIdBytes, signature, algorithm;
    uint16_t version = 0;
    std::string head;
    if (outputs.empty() ||
        !ParseCoinBaseReserve(outputs[0].vReserve, keyIdBytes, signature, algorithm, version,
                              head) ||
        !std::equal(algorithm.begin(), algorithm.end(), TAG)) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock(): analysis CTxOut vReserve fail, height:%d, vchConAlg "
            "size:%d",
            height, algorithm.size());
        return reject("bad-vReserve");
    }

    CKeyID keyId;
    std::copy(keyIdBytes.begin(), keyIdBytes.end(), keyId.begin());
    const std::string keyIdText = keyId.ToString();
    std::string error;
    if (!CMessageSigner::VerifyMessage(keyId, signature, head, error)) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():Signature verification does not pass, height:%d, "
            "keyID:%s, strSigMessage:%s, vchSig size:%d",
            height, keyIdText, SanitizeString(head), signature.size());
        return reject("bad-signature");
    }

    if (!masternodeSync.IsSynced()) return true;
    LOCK(cs_jpos);
    const int seats = g_vecResultMasternodes.size();
    if (seats == 0) {
        // After a reset of the selection nobody can judge the producer.
        if (g_nSelectMasterNodeRet == g_nSelectMasterNodeReset) return true;
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():g_vecResultMasternodes is empty,height:%d, signature "
            "error, keyID:%s, strSigMessage:%s, vchSig size:%d,g_nSelectMasterNodeRet:%d",
            height, keyIdText, SanitizeString(head), signature.size(), g_nSelectMasterNodeRet);
        return reject("bad-mnSize");
    }
    const int seat = FindSeat(blockTime);
    if (seat < 0) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():incorrect index value,height:%d, invalid "
            "index:%d,blockTime:%lld,startLoopTime:%lld",
            height, seat, blockTime, g_nStartNewLoopTimeMS);
        return reject("bad-index");
    }

    const JposProducer& producer = g_vecResultMasternodes[seat];
    if (producer.strKeyID != keyIdText) {
        LogPrintError(
            "JPOS_Warning CheckJPOSBlock():the keyID in out.vReserve is not equal to the keyid of "
            "the index master node, height:%d,remote keyID:%s,local mnkeyID:%s,local "
            "nIndex:%d,ip:%s,blocktime:%lld,startlooptime:%lld",
            height, keyIdText, producer.strKeyID, seat, producer.strAddress, blockTime,
            g_nStartNewLoopTimeMS);
        return reject("bad-blockaddress");
    }
    if (block.nNonce <= uint32_t(g_nMasternodeCanBeSelectedTime)) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():the block.nNonce(%d) is less than can be selected "
            "time(%d),height:%d",
            block.nNonce, g_nMasternodeCanBeSelectedTime, height);
        return reject("bad-nNonce");
    }
    const unsigned int activeTime = getCanbeSelectTime(producer, height);
    if (block.nNonce > activeTime) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():the block.nNonce(%d) is bigger than real active "
            "time(%d),height:%d",
            block.nNonce, activeTime, height);
        return reject("bad-nNonce");
    }

    if (logSuccess) {
        const int64_t loopStart = g_nStartNewLoopTimeMS / 1000;
        LogPrintMessage(
            "JPOS_Message:check jpos block "
            "succ,height:%d,index:%d,ip:%s,blockTime:%lld(%s),nStartNewLoopTime:%lld(%s),mnSize:%d,"
            "nPushForwardTime:%d,strKeyID:%s\n",
            height, seat, producer.strAddress, blockTime, DateText(blockTime), loopStart,
            DateText(loopStart), seats, g_nPushForwardTime, keyIdText);
    }
    return true;
}
