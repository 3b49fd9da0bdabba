#include "validation/jpos_check.h"

#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "keys/message_signer.h"
#include "primitives/block.h"
#include "storage/outputs.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "validation/blocksignature.h"
#include "validation/lookups.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace
{
constexpr size_t TAG_OFFSET = 4;
constexpr size_t VERSION_OFFSET = TAG_OFFSET + nConsensusAlgorithmLen;
constexpr size_t KEY_ID_OFFSET = VERSION_OFFSET + 2;
constexpr size_t HEAD_BYTES = KEY_ID_OFFSET + nKeyIdSize;
constexpr char TAG[] = "jpos";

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

// The record of a producer is the same in all its blocks, so each is verified once.
bool IsRecordSigned(const ProducerRecord& record)
{
    constexpr size_t MAX_REMEMBERED = 10000;
    static std::mutex mutex;
    static std::set<std::pair<std::string, std::vector<unsigned char>>> verified;

    const std::pair key(record.head, record.signature);
    const std::lock_guard lock(mutex);
    if (verified.contains(key)) return true;
    std::string error;
    if (!CMessageSigner::VerifyMessage(record.keyId, record.signature, record.head, error)) {
        return false;
    }
    if (verified.size() == MAX_REMEMBERED) verified.clear();
    verified.insert(key);
    return true;
}
}  // namespace

bool ParseCoinBaseReserve(std::span<const unsigned char> reserve, std::vector<unsigned char>& keyId,
                          std::vector<unsigned char>& signature,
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
        return state.DoS(100, false, REJECT_INVALID, reason);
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

    const ProducerRecord record(block);
    if (!record.wellFormed) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock(): analysis CTxOut vReserve fail, height:%d, vchConAlg "
            "size:%d",
            height, record.algorithm.size());
        return reject("bad-vReserve");
    }
    if (!IsRecordSigned(record)) {
        LogPrintError(
            "JPOS_Error CheckJPOSBlock():Signature verification does not pass, height:%d, "
            "keyID:%s, strSigMessage:%s, vchSig size:%d",
            height, record.keyId.ToString(), SanitizeString(record.head), record.signature.size());
        return reject("bad-signature");
    }
    if (height >= Params().GetConsensus().nSignedBlocksHeight &&
        !IsBlockSigned(block, record.keyId)) {
        LogPrintError("%s: the block at height %d is not signed whole by its producer %s",
                      "CheckJPOSBlock", height, record.keyId.ToString());
        state.SetHeightDependent();
        return reject("bad-blocksignature");
    }
    return true;
}
