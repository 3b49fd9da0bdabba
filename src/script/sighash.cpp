/*
 * Computes the digest that a transaction signature signs. Parts serializes the inputs, with empty
 * scripts, and the outputs once, and saves the state of the hash at regular steps. Hash resumes
 * from the nearest saved state, writes the inputs with the script code put into its own, and ends
 * with the outputs, lock time and hash type. The saved states hold the real sequence numbers, so
 * they fit only when all of those are signed.
 */
#include "script/sighash.h"

#include "crypto/hash.h"
#include "primitives/transaction.h"

#include <vector>

namespace
{

// 36 + 1 + 4: the byte in the middle is the zero length of the empty script. The fixed width puts
// input i at i * 41.
constexpr size_t INPUT_BYTES = 41;  // outpoint, empty script, sequence
constexpr size_t OUTPOINT_BYTES = 36;
constexpr size_t SEQUENCE_BYTES = 4;

// The hasher remembers its state before every so many inputs.
constexpr size_t RUN = 64;

struct ByteWriter {
    std::vector<unsigned char>& bytes;

    void write(const void* from, size_t length)
    {
        const auto* first = static_cast<const unsigned char*>(from);
        bytes.insert(bytes.end(), first, first + length);
    }
};

// Version 101 gives 0, which keeps the unlock height and payload out of the serialized outputs;
// 102 gives 102 and brings them in.
int OutputVersion(const CTransaction& tx)
{
    return tx.nVersion >= FIRST_SIGNED_PAYLOAD_VERSION ? tx.nVersion : 0;
}

// Without its OP_CODESEPARATORs. Behind a place that does not parse nothing is written, though the
// length counts it: such a script fails anyway.
void WriteScriptCode(CHashWriter& writer, const CScript& code)
{
    std::vector<CScript::const_iterator> cuts;  // behind each separator
    CScript::const_iterator pc = code.begin();
    opcodetype opcode;
    while (code.GetOp(pc, opcode)) {
        if (opcode == OP_CODESEPARATOR) cuts.push_back(pc);
    }
    // GetOp steps over whole pushes, so a separator's byte value inside pushed data is not cut.
    // With separators at offsets 3 and 7 of 10 bytes, the cuts are 4 and 8, the length is 8, and
    // the pieces have 3, 3 and 2 bytes.
    WriteCompactSize(writer, code.size() - cuts.size());
    CScript::const_iterator from = code.begin();
    for (CScript::const_iterator cut : cuts) {
        writer.write(from, cut - 1 - from);
        from = cut;
    }
    writer.write(from, pc - from);
}

}  // namespace

struct SignatureHasher::Parts {
    const CTransaction& tx;
    std::vector<unsigned char> inputs;   // all of them, with empty scripts
    std::vector<unsigned char> outputs;  // their number and all of them
    // The state of the hash before input 0, RUN, 2 * RUN and so on.
    std::vector<CHashWriter> before;

    explicit Parts(const CTransaction& tx) : tx(tx)
    {
        inputs.reserve(tx.vin.size() * INPUT_BYTES);
        ByteWriter inputWriter{inputs};
        for (const CTxIn& in : tx.vin) {
            SerializeMany(inputWriter, SER_GETHASH, 0, in.prevout, CScript(), in.nSequence);
        }

        ByteWriter outputWriter{outputs};
        outputs.reserve(64 * (tx.vout.size() + 1));
        ::Serialize(outputWriter, tx.vout, SER_GETHASH, OutputVersion(tx));

        CHashWriter writer(SER_GETHASH, 0);
        writer << tx.nVersion;
        WriteCompactSize(writer, tx.vin.size());
        before.push_back(writer);
        // For 130 inputs, states are saved before inputs 0, 64 and 128. The rest behind the last
        // state is left to Hash.
        for (size_t i = RUN; i < tx.vin.size(); i += RUN) {
            writer.write(&inputs[(i - RUN) * INPUT_BYTES], RUN * INPUT_BYTES);
            before.push_back(writer);
        }
    }

    void WriteOwnInput(CHashWriter& writer, const CScript& scriptCode, unsigned int nIn) const
    {
        const unsigned char* own = &inputs[nIn * INPUT_BYTES];
        writer.write(own, OUTPOINT_BYTES);
        WriteScriptCode(writer, scriptCode);
        writer.write(own + INPUT_BYTES - SEQUENCE_BYTES, SEQUENCE_BYTES);
    }
};

SignatureHasher::SignatureHasher(const CTransaction& tx) : parts(std::make_unique<Parts>(tx)) {}
// Defined here because the unique_ptr needs the complete Parts to delete it.
SignatureHasher::~SignatureHasher() = default;

uint256 SignatureHasher::Hash(const CScript& scriptCode, unsigned int nIn, int nHashType) const
{
    const CTransaction& tx = parts->tx;
    // The mask drops SIGHASH_ANYONECANPAY: 0x83 becomes 3. Values other than 2 and 3 count as
    // covering everything.
    const int covered = nHashType & 0x1f;
    const bool single = covered == SIGHASH_SINGLE;
    const bool everything = !single && covered != SIGHASH_NONE;

    // This must come first, as it also keeps the indexes into inputs and outputs below in range.
    if (nIn >= tx.vin.size() || (single && nIn >= tx.vout.size())) {
        uint256 one;
        one.data[0] = 1;
        return one;
    }

    CHashWriter writer(SER_GETHASH, 0);
    if (nHashType & SIGHASH_ANYONECANPAY) {
        writer << tx.nVersion;
        WriteCompactSize(writer, 1);
        parts->WriteOwnInput(writer, scriptCode, nIn);
    } else {
        const std::vector<unsigned char>* inputs = &parts->inputs;
        // For input 130 of 200, first is 128: the state before[2] is resumed, inputs 128 and 129
        // are written, then the own one, then the 69 behind it.
        size_t first = nIn / RUN * RUN;
        std::vector<unsigned char> free;  // the signers of other inputs may change their sequence
        if (!everything) {
            free = *inputs;
            for (size_t end = INPUT_BYTES; end <= free.size(); end += INPUT_BYTES) {
                std::fill_n(&free[end - SEQUENCE_BYTES], SEQUENCE_BYTES, 0);
            }
            inputs = &free;
            // Only the state before input 0 has hashed no sequence numbers yet, so only that one
            // suits the zeroed copy.
            first = 0;
        }
        const unsigned char* bytes = inputs->data();
        writer = parts->before[first / RUN];
        writer.write(bytes + first * INPUT_BYTES, (nIn - first) * INPUT_BYTES);
        // Reads from the untouched bytes in Parts, not from the copy, so the input's own sequence
        // stays signed.
        parts->WriteOwnInput(writer, scriptCode, nIn);
        writer.write(bytes + (nIn + 1) * INPUT_BYTES, (tx.vin.size() - nIn - 1) * INPUT_BYTES);
    }

    if (everything) {
        writer.write(parts->outputs.data(), parts->outputs.size());
    } else if (single) {
        // For input 2 the count is 3: two null outputs hold the places of 0 and 1, then comes
        // output 2. Later outputs are not covered.
        WriteCompactSize(writer, nIn + 1);
        const CTxOut null;
        for (unsigned int i = 0; i < nIn; ++i) {
            ::Serialize(writer, null, SER_GETHASH, OutputVersion(tx));
        }
        ::Serialize(writer, tx.vout[nIn], SER_GETHASH, OutputVersion(tx));
    } else {
        WriteCompactSize(writer, 0);
    }
    // The hash type goes in whole, with the bits that the mask dropped, so two types that cover
    // the same parts still give different digests.
    writer << tx.nLockTime << nHashType;
    return writer.GetHash();
}

uint256 SignatureHash(const CScript& scriptCode, const CTransaction& txTo, unsigned int nIn,
                      int nHashType)
{
    // Builds all of Parts for a single digest; for several inputs, one shared SignatureHasher
    // saves that work.
    return SignatureHasher(txTo).Hash(scriptCode, nIn, nHashType);
}
