#include "jpos/signature.h"

#include "chain/blockindex.h"
#include "jpos/assembler.h"
#include "jpos/selection.h"
#include "keys/message_signer.h"
#include "util/log.h"
#include "validation/blocksignature.h"

bool CoinBaseAddJPosExtraData(CBlock& block, const CBlockIndex& prev, const JposProducer& producer,
                              const CKey& key)
{
    constexpr unsigned char TAG_AND_VERSION[] = {'j', 'p', 'o', 's', 1, 0};

    CMutableTransaction coinbase(block.vtx[0]);
    CScript script = CScript() << int64_t{prev.nHeight + 1} << OP_0;
    script.insert(script.end(), COINBASE_FLAGS.begin(), COINBASE_FLAGS.end());
    coinbase.vin[0].scriptSig = script;

    const CKeyID keyId = producer.GetKeyID();
    PayloadBytes& record = coinbase.vout[0].vReserve;
    record.insert(record.end(), std::begin(TAG_AND_VERSION), std::end(TAG_AND_VERSION));
    record.insert(record.end(), keyId.begin(), keyId.end());

    const std::string head(record.begin(), record.end());
    std::vector<unsigned char> signature;
    if (!CMessageSigner::SignMessage(head, signature, key)) {
        LogPrintMessage("JPOS_Error:SignMessage() failed\n");
        return false;
    }
    if (std::string error; !CMessageSigner::VerifyMessage(keyId, signature, head, error)) {
        LogPrintMessage("JPOS_Error:VerifyMessage() failed, error: %s\n", error);
        return false;
    }
    record.insert(record.end(), signature.begin(), signature.end());
    block.vtx[0] = coinbase;
    return SignBlock(block, key);
}
