/*
 * Gives transactions and their parts their text forms, hashes, sums and sizes. A
 * CMutableTransaction hashes its serialized fields on each call; the constructors of CTransaction
 * copy or move such an object in and store that hash as the id. Value sums keep coins and assets
 * apart and throw on values out of range. The priority divides by a size from which each input's
 * allowance has been taken.
 */
#include "primitives/transaction.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "crypto/hash.h"
#include "primitives/payload_class.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"

std::string COutPoint::ToString() const
{
    return tinyformat::format("COutPoint(%s, %u)", hash.ToString(), n);
}

std::string COutPoint::ToStringShort() const
{
    return tinyformat::format("%s-%u", hash.ToString(), n);
}

std::string CTxIn::ToString() const
{
    std::string text = "CTxIn(" + prevout.ToString();
    // A null prevout is taken for a coinbase, whose script is shown whole; other scripts are cut
    // to 24 hex digits, or 12 bytes.
    if (prevout.IsNull())
        text += ", coinbase " + HexStr(scriptSig);
    else
        text += ", scriptSig=" + HexStr(scriptSig).substr(0, 24);
    if (nSequence != SEQUENCE_FINAL_VALUE) text += tinyformat::format(", nSequence=%u", nSequence);
    return text + ")";
}

// The payload starts as the bare marker, as in SetNull, so a new output and a cleared one agree on
// it.
CTxOut::CTxOut(const CAmount& nValue, CScript scriptPubKey, int64_t nUnlockedHeight)
    : nValue(nValue),
      scriptPubKey(std::move(scriptPubKey)),
      nUnlockedHeight(nUnlockedHeight),
      nMixingRounds(UNKNOWN_ROUNDS),
      vReserve(std::begin(PAYLOAD_MARKER), std::end(PAYLOAD_MARKER))
{
}

// Reading from a stream calls this first, so an output of version 100 or below, which carries
// neither height nor payload, ends up with 0 and the marker. The value -1 is what IsNull looks
// for.
void CTxOut::SetNull()
{
    nValue = -1;
    scriptPubKey.clear();
    nMixingRounds = UNKNOWN_ROUNDS;
    nUnlockedHeight = 0;
    vReserve = PayloadBytes(std::begin(PAYLOAD_MARKER), std::end(PAYLOAD_MARKER));
}

bool CTxOut::IsJPOSKovaOnly() const
{
    return IsBlockProductionPayload(vReserve);
}

uint256 CTxOut::GetHash() const
{
    return SerializeHash(*this);
}

std::string CTxOut::ToString() const
{
    return tinyformat::format(
        "CTxOut(nValue=%d.%08d, scriptPubKey=%s, nUnlockedHeight=%lu, vReserve=%s)", nValue / COIN,
        nValue % COIN, HexStr(scriptPubKey).substr(0, 30), nUnlockedHeight,
        HexStr(vReserve).substr(0, 30));
}

namespace
{
// Serves both transaction classes, since the views in CTransaction bear the same names as the
// fields they show.
template <typename Transaction>
std::string TransactionText(const char* name, const Transaction& tx)
{
    std::string text =
        tinyformat::format("%s(hash=%s, ver=%d, vin.size=%u, vout.size=%u, nLockTime=%u)\n", name,
                           tx.GetHash().ToString().substr(0, 10), tx.nVersion, tx.vin.size(),
                           tx.vout.size(), tx.nLockTime);
    for (const CTxIn& txin : tx.vin) text += "    " + txin.ToString() + "\n";
    for (const CTxOut& txout : tx.vout) text += "    " + txout.ToString() + "\n";
    return text;
}
}  // namespace

CMutableTransaction::CMutableTransaction() : nVersion(CTransaction::CURRENT_VERSION) {}

// The id is not taken along; GetHash computes it anew, so edits to the copy show in it.
CMutableTransaction::CMutableTransaction(const CTransaction& tx)
    : nVersion(tx.nVersion), vin(tx.vin), vout(tx.vout), nLockTime(tx.nLockTime)
{
}

// Fields kept only in memory, scriptPrevOut and nMixingRounds, are not serialized and so leave the
// id unchanged.
uint256 CMutableTransaction::GetHash() const
{
    return SerializeHash(*this);
}

std::string CMutableTransaction::ToString() const
{
    return TransactionText("CMutableTransaction", *this);
}

CTransaction::CTransaction(const CMutableTransaction& tx) : fields(tx)
{
    // Runs once the fields are in place; from here on GetHash returns the stored id.
    UpdateHash();
}

// Takes over the input and output vectors instead of copying them, so the caller's object should
// not be used for its contents afterwards.
CTransaction::CTransaction(CMutableTransaction&& tx) : fields(std::move(tx))
{
    UpdateHash();
}

CAmount CTransaction::GetValueOut(bool fAsset) const
{
    const CAmount limit = fAsset ? MAX_ASSETS : MAX_MONEY;
    CAmount sum = 0;
    for (const CTxOut& txout : vout) {
        // Outputs of the other kind are skipped before the range test, so a bad coin value does
        // not make the asset sum throw.
        if (IsAssetOutput(txout) != fAsset) continue;
        // Values come from peers: they are tested before they are added.
        if (txout.nValue < 0 || txout.nValue > limit || sum + txout.nValue > limit) {
            throw std::runtime_error(fAsset
                                         ? "CTransaction::GetValueOut(): asset value out of range"
                                         : "CTransaction::GetValueOut(): kova value out of range");
        }
        sum += txout.nValue;
    }
    return sum;
}

double CTransaction::ComputePriority(double dPriorityInputs, unsigned int nTxSize) const
{
    const unsigned int size = CalculateModifiedSize(nTxSize);
    return size == 0 ? 0.0 : dPriorityInputs / size;
}

// With a given size of 192 and one input whose scriptSig has 107 bytes, the allowance is 41 + 107
// = 148 and 44 remain.
unsigned int CTransaction::CalculateModifiedSize(unsigned int nTxSize) const
{
    // An input's allowance covers what it takes to spend an output to a key, so that tidying up
    // small outputs costs no priority.
    constexpr unsigned int FIXED_BYTES = 41;
    // Script bytes beyond this stay in the size, so a long scriptSig still lowers the priority.
    constexpr unsigned int MOST_SCRIPT_BYTES = 110;
    unsigned int size = nTxSize == 0 ? GetTotalSize() : nTxSize;
    for (const CTxIn& txin : vin) {
        const unsigned int allowance =
            FIXED_BYTES + std::min<unsigned int>(MOST_SCRIPT_BYTES, txin.scriptSig.size());
        // An allowance that would use up all that remains is not taken, which keeps the unsigned
        // size from wrapping or reaching zero.
        if (size > allowance) size -= allowance;
    }
    return size;
}

unsigned int CTransaction::GetTotalSize() const
{
    // Serializes by the same rules as sending, so the memory-only fields do not count.
    return ::GetSerializeSize(*this, SER_NETWORK, PROTOCOL_VERSION);
}

std::string CTransaction::ToString() const
{
    return TransactionText("CTransaction", *this);
}
