#include "validation/jpos_check.h"

#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "keys/message_signer.h"
#include "primitives/block.h"
#include "storage/outputs.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/lookups.h"
#include "validation/producers.h"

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

// Such a block's time has come once, whatever the clock says now.
bool WasConnectedBefore(const CBlock& block)
{
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(block.GetHash());
    return index && WasConnected(*index);
}

// The payload of a produced coinbase, in its parts.
struct ProducerRecord {
    explicit ProducerRecord(const CBlock& block)
    {
        const std::vector<CTxOut>& outputs = block.vtx[0].vout;
        std::vector<unsigned char> keyIdBytes;
        uint16_t version = 0;
        wellFormed = !outputs.empty() &&
                     ParseCoinBaseReserve(outputs[0].vReserve, keyIdBytes, signature, algorithm,
                                          version, head) &&
                     std::equal(algorithm.begin(), algorithm.end(), TAG);
        std::copy(keyIdBytes.begin(), keyIdBytes.end(), keyId.begin());
    }

    bool wellFormed;
    CKeyID keyId;
    std::vector<unsigned char> signature, algorithm;
    std::string head;
};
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

bool CheckJPOSBlock(const CBlock& block, CValidationState& state, int height)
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
    if (blockTime - now > g_nAllowableErrorTime && !WasConnectedBefore(block)) {
        LogPrintError(
            "JPOS_Warning CheckJPOSBlock():Block time(block.nTime:%lld,%s) minus local "
            "time(now:%lld,%s) exceeds allowable time error "
            "range(allowableErrorTime:%d),height:%d",
            blockTime, DateText(blockTime), now, DateText(now), g_nAllowableErrorTime, height);
        // It may be this node's clock that is wrong.
        return state.DoS(0, false, REJECT_INVALID, "bad-nTime", true);
    }

    const ProducerRecord record(block);
    if (!record.wellFormed) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock(): analysis CTxOut vReserve fail, height:%d, vchConAlg "
            "size:%d",
            height, record.algorithm.size());
        return reject("bad-vReserve");
    }

    std::string error;
    if (!CMessageSigner::VerifyMessage(record.keyId, record.signature, record.head, error)) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():Signature verification does not pass, height:%d, "
            "keyID:%s, strSigMessage:%s, vchSig size:%d",
            height, record.keyId.ToString(), SanitizeString(record.head), record.signature.size());
        return reject("bad-signature");
    }
    return true;
}
