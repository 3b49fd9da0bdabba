// Transactions as they are stored, sent and hashed.
//
// Build and edit a CMutableTransaction, then make a CTransaction of it: that one knows its id, is
// only read from then on, and may be shared between threads.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "primitives/amount.h"
#include "primitives/script.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

class CFeeRate;

// A reference to an output of an earlier transaction.
class COutPoint
{
public:
    uint256 hash;
    uint32_t n = NULL_INDEX;

    COutPoint() = default;
    COutPoint(const uint256& hash, uint32_t n) : hash(hash), n(n) {}

    void SetNull() { *this = COutPoint(); }
    bool IsNull() const { return n == NULL_INDEX && hash.IsNull(); }

    friend bool operator==(const COutPoint& a, const COutPoint& b)
    {
        return a.n == b.n && a.hash == b.hash;
    }
    friend bool operator<(const COutPoint& a, const COutPoint& b)
    {
        return a.hash == b.hash ? a.n < b.n : a.hash < b.hash;
    }

    std::string ToString() const;
    std::string ToStringShort() const;  // "hash-n"

    SERIALIZATION_OP { READ_WRITE(self.hash, self.n); }

private:
    static constexpr uint32_t NULL_INDEX = 0xFFFFFFFF;
};

class CTxIn
{
public:
    // An input with this sequence takes no part in lock times.
    static constexpr uint32_t SEQUENCE_FINAL_VALUE = 0xFFFFFFFF;

    COutPoint prevout;  // null in a coinbase
    CScript scriptSig;
    uint32_t nSequence = SEQUENCE_FINAL_VALUE;
    CScript scriptPrevOut;  // memory only: the script being spent, where its owner notes it

    CTxIn() = default;
    explicit CTxIn(const COutPoint& prevout, CScript scriptSig = CScript(),
                   uint32_t nSequence = SEQUENCE_FINAL_VALUE)
        : prevout(prevout), scriptSig(std::move(scriptSig)), nSequence(nSequence)
    {
    }
    CTxIn(const uint256& hash, uint32_t n, CScript scriptSig = CScript(),
          uint32_t nSequence = SEQUENCE_FINAL_VALUE)
        : CTxIn(COutPoint(hash, n), std::move(scriptSig), nSequence)
    {
    }

    // scriptPrevOut is not compared.
    friend bool operator==(const CTxIn& a, const CTxIn& b)
    {
        return a.prevout == b.prevout && a.scriptSig == b.scriptSig && a.nSequence == b.nSequence;
    }

    std::string ToString() const;

    SERIALIZATION_OP { READ_WRITE(self.prevout, self.scriptSig, self.nSequence); }
};

// The payload of an output. Most are just the marker, which lies inside the object.
class PayloadBytes : public prevector<16>
{
public:
    using prevector::prevector;
    PayloadBytes(const std::vector<unsigned char>& bytes) : prevector(bytes.begin(), bytes.end()) {}
};

class CTxOut
{
public:
    CAmount nValue;
    CScript scriptPubKey;
    int64_t nUnlockedHeight;  // the output cannot be spent below this height; 0 when not locked
    int nMixingRounds;        // memory only: the wallet's count, -10 while unknown
    PayloadBytes vReserve;    // see payload_class.h

    CTxOut() { SetNull(); }
    CTxOut(const CAmount& nValue, CScript scriptPubKey, int64_t nUnlockedHeight = 0);

    void SetNull();
    bool IsNull() const { return nValue == -1; }

    // True when the payload is a block producer's record: the output holds coins.
    bool IsJPOSKovaOnly() const;

    // The smallest value that is worth spending at a fee rate, and whether this output has less.
    // Part of the relay policy: defined in mempool/.
    CAmount DustThreshold(const CFeeRate& rate) const;
    bool IsDustAt(const CFeeRate& rate) const;

    // Always covers the unlock height and the payload, whatever the transaction's version.
    uint256 GetHash() const;

    // nMixingRounds is compared too.
    friend bool operator==(const CTxOut& a, const CTxOut& b)
    {
        return a.nValue == b.nValue && a.scriptPubKey == b.scriptPubKey &&
               a.nMixingRounds == b.nMixingRounds && a.nUnlockedHeight == b.nUnlockedHeight &&
               a.vReserve == b.vReserve;
    }

    std::string ToString() const;

    // Up to version 100 an output has neither unlock height nor payload. A transaction passes its
    // own version here; an output on its own takes that of the stream.
    SERIALIZATION_OP
    {
        if constexpr (action.ForRead()) self.SetNull();
        READ_WRITE(self.nValue, self.scriptPubKey);
        if (nVersion > LAST_PLAIN_VERSION) READ_WRITE(self.nUnlockedHeight, self.vReserve);
    }

private:
    static constexpr int LAST_PLAIN_VERSION = 100;
    static constexpr int UNKNOWN_ROUNDS = -10;
};

class CTransaction;

// A transaction under construction.
class CMutableTransaction
{
public:
    int32_t nVersion;
    std::vector<CTxIn> vin;
    std::vector<CTxOut> vout;
    uint32_t nLockTime = 0;

    CMutableTransaction();  // empty, of the current version
    explicit CMutableTransaction(const CTransaction& tx);

    // Computed on every call.
    uint256 GetHash() const;

    std::string ToString() const;

    // The version is written first and then decides the form of the outputs.
    SERIALIZATION_OP
    {
        READ_WRITE(self.nVersion);
        nVersion = self.nVersion;
        READ_WRITE(self.vin, self.vout, self.nLockTime);
    }
};

// A finished transaction with its id. Only assignment and reading from a stream change it.
class CTransaction
{
private:
    CMutableTransaction fields;
    uint256 hash;

public:
    static constexpr int32_t CURRENT_VERSION = 103;

    // Read-only views of the fields, so that no edit can leave the id behind.
    const int32_t& nVersion = fields.nVersion;
    const std::vector<CTxIn>& vin = fields.vin;
    const std::vector<CTxOut>& vout = fields.vout;
    const uint32_t& nLockTime = fields.nLockTime;

    // An empty transaction whose id is zero, not computed.
    CTransaction() = default;
    CTransaction(const CMutableTransaction& tx);
    CTransaction(CMutableTransaction&& tx);

    CTransaction(const CTransaction& other) : fields(other.fields), hash(other.hash) {}
    CTransaction(CTransaction&& other) noexcept : fields(std::move(other.fields)), hash(other.hash)
    {
    }
    CTransaction& operator=(const CTransaction& other)
    {
        fields = other.fields;
        hash = other.hash;
        return *this;
    }
    CTransaction& operator=(CTransaction&& other) noexcept
    {
        fields = std::move(other.fields);
        hash = other.hash;
        return *this;
    }

    const uint256& GetHash() const { return hash; }
    void UpdateHash() { hash = fields.GetHash(); }

    bool IsCoinBase() const { return vin.size() == 1 && vin[0].prevout.IsNull(); }

    // The sum of the asset outputs or of the coin outputs. Throws std::runtime_error when a value
    // or the sum is out of range.
    CAmount GetValueOut(bool fAsset) const;

    // The priority of the inputs' sum for the size, which leaves out what each input is allowed.
    // A size of 0 stands for the transaction's own.
    double ComputePriority(double dPriorityInputs, unsigned int nTxSize = 0) const;
    unsigned int CalculateModifiedSize(unsigned int nTxSize = 0) const;

    unsigned int GetTotalSize() const;

    std::string ToString() const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.fields);
        if constexpr (action.ForRead()) self.UpdateHash();
    }
};

// A transaction that pool, wallet and peers hold together.
using CTransactionPtr = std::shared_ptr<const CTransaction>;
