// A transaction as a peer sends it, and the compact form in which its outputs are stored.
#include "primitives/transaction.h"

#include <cstdint>
#include <cstdlib>
#include <stdexcept>

#include "keys/ecc_context.h"
#include "primitives/compressor.h"
#include "primitives/payload_class.h"
#include "script/hex_text.h"
#include "serialize/streams.h"

namespace
{
void Require(bool condition)
{
    if (!condition) std::abort();
}

void CheckStoredForm(const CTxOut& output)
{
    if (output.nValue < 0 || output.nValue > MAX_ASSETS) return;
    CDataStream stream(SER_DISK, PROTOCOL_VERSION);
    stream << CTxOutCompressor(output);
    CTxOut copy;
    stream >> CTxOutCompressor(copy);
    Require(copy == output && stream.empty());
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const ECCVerifyHandle verify;
    CDataStream stream(data, data + size, SER_NETWORK, PROTOCOL_VERSION);
    CTransaction tx;
    try {
        stream >> tx;
    } catch (const std::ios_base::failure&) {
        return 0;
    }

    // Every transaction has one form, so its id stands for its bytes.
    const size_t used = size - stream.size();
    CDataStream written(SER_NETWORK, PROTOCOL_VERSION);
    written << tx;
    Require(written.size() == used &&
            std::equal(written.begin(), written.end(), (const char*)data));
    Require(tx.GetTotalSize() == used);
    Require(CMutableTransaction(tx).GetHash() == tx.GetHash());

    for (const bool asset : {false, true}) {
        try {
            const CAmount sum = tx.GetValueOut(asset);
            Require(sum >= 0 && sum <= (asset ? MAX_ASSETS : MAX_MONEY));
        } catch (const std::runtime_error&) {
        }
    }
    for (const CTxOut& output : tx.vout) {
        CheckStoredForm(output);
        ScriptToAsmStr(output.scriptPubKey);
    }
    for (const CTxIn& input : tx.vin) ScriptToAsmStr(input.scriptSig, true);
    tx.ToString();
    tx.ComputePriority(1e15);
    return 0;
}
