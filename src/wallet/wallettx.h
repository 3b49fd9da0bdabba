// A transaction as the wallet knows it, and the coins that it offers.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "script/ismine.h"
#include "serialize/serialize.h"
#include "util/uint256.h"
#include "wallet/coinwishes.h"

#include <cstdint>
#include <list>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

class CBlock;
class CBlockIndex;
class CConnman;
class CWallet;
class CWalletDB;

// A transaction with its place in the chain, or with what keeps it out of it.
//
//     hashBlock              nIndex
//     zero                   -1        unconfirmed
//     hash of its block      0 or more in that block
//     hash of another block  -1        conflicted: that block spends one of its inputs, or belongs
//                                      to a branch in which one was never paid out, or which
//                                      gave its name or its candy to another, or made its lock
//                                      too short
//     ABANDON_HASH           -1        given up by the user
class CMerkleTx : public CTransaction
{
public:
    static const uint256 ABANDON_HASH;

    uint256 hashBlock;
    int32_t nIndex = -1;

    CMerkleTx() = default;
    explicit CMerkleTx(const CTransaction& tx) : CTransaction(tx) {}

    void SetTx(const CTransaction& tx) { CTransaction::operator=(tx); }

    bool IsAbandoned() const { return hashBlock == ABANDON_HASH; }
    bool HasBlock() const { return !hashBlock.IsNull() && !IsAbandoned(); }
    bool IsMarkedConflicted() const { return HasBlock() && nIndex == -1; }

    // Notes the block and the place in it.
    void SetMerkleBranch(const CBlock& block);

    // The number of blocks on top of and including its own; 0 outside the active chain; negative
    // when conflicted. A Quicklock lock adds to a small depth unless fQuicklock is off. The block
    // is set when it lies on the active chain. The caller holds cs_main.
    int GetDepthInMainChain(const CBlockIndex*& pindexRet, bool fQuicklock = true) const;
    int GetDepthInMainChain(bool fQuicklock = true) const;
    // How many blocks are missing until a coinbase may be spent; 0 for other transactions.
    int GetBlocksToMaturity() const;

    // Merkle branches are no longer kept: their place in the record is an empty list.
    SERIALIZATION_OP
    {
        std::vector<uint256> vMerkleBranch;
        READ_WRITE(AsBase<CTransaction>(self), self.hashBlock, vMerkleBranch, self.nIndex);
    }
};

// The key of the note in a transaction's record that GivesBack reads. It is the wallet's own
// business.
inline constexpr char PAYMENTS_NOTE[] = "payments";

struct COutputEntry {
    CTxDestination destination;
    CAmount amount;
    int vout;
};

// A transaction of the wallet. Its wallet owns it and guards it with cs_wallet; the amounts also
// read the chain, so their callers hold cs_main first.
//
// Amounts are those of the currency, and with an address only those of outputs that pay to it. They
// throw std::runtime_error when a sum is out of range.
class CWalletTx : public CMerkleTx
{
public:
    CWalletTx() { Init(nullptr); }
    explicit CWalletTx(const CWallet* pwalletIn) { Init(pwalletIn); }
    CWalletTx(const CWallet* pwalletIn, const CTransaction& tx) : CMerkleTx(tx) { Init(pwalletIn); }

    const CWallet* pwallet;
    std::map<std::string, std::string> mapValue;
    // Messages and payment requests; not only one for each key.
    std::vector<std::pair<std::string, std::string>> vOrderForm;
    uint32_t fTimeReceivedIsTxTime;
    uint32_t nTimeReceived;
    uint32_t nTimeSmart;  // the time to show
    char fFromMe;
    bool fUnsent;  // this node brings it to the network, and no peer is known to have it
    std::string strFromAccount;
    int64_t nOrderPos;  // -1 while unset

    // Memory only: the height of its block, or of the next block while it has none. The rules about
    // time-locked and forbidden outputs go by it.
    int64_t nCachedHeight;

    // Memory only: amounts that hold while their flag is set. Coins only, whatever the address.
    mutable bool fDebitCached;
    mutable bool fCreditCached;
    mutable bool fImmatureCreditCached;
    mutable bool fAvailableCreditCached;
    mutable bool fAnonymizedCreditCached;
    mutable bool fDenomUnconfCreditCached;
    mutable bool fDenomConfCreditCached;
    mutable bool fWatchDebitCached;
    mutable bool fWatchCreditCached;
    mutable bool fImmatureWatchCreditCached;
    mutable bool fAvailableWatchCreditCached;
    mutable CAmount nDebitCached;
    mutable CAmount nCreditCached;
    mutable CAmount nImmatureCreditCached;
    mutable CAmount nAvailableCreditCached;
    mutable CAmount nAnonymizedCreditCached;
    mutable CAmount nDenomUnconfCreditCached;
    mutable CAmount nDenomConfCreditCached;
    mutable CAmount nWatchDebitCached;
    mutable CAmount nWatchCreditCached;
    mutable CAmount nImmatureWatchCreditCached;
    mutable CAmount nAvailableWatchCreditCached;

    // Empties everything but the transaction and its place in the chain.
    void Init(const CWallet* pwalletIn);
    void BindWallet(const CWallet* pwalletIn)
    {
        pwallet = pwalletIn;
        MarkDirty();
    }
    // Forgets the cached amounts.
    void MarkDirty() const;

    // The same but for the unlocking scripts.
    bool IsEquivalentTo(const CWalletTx& other) const;
    int64_t GetTxTime() const { return nTimeSmart != 0 ? nTimeSmart : nTimeReceived; }
    bool InMempool() const;
    // Whether it still has to reach a first peer. The caller holds cs_main.
    bool WaitsForPeer() const;
    // Other transactions of the wallet that spend one of its inputs.
    std::set<uint256> GetConflicts() const;
    // How many peers asked for it; -1 when that is not counted.
    int GetRequestCount() const;
    bool WriteToDisk(CWalletDB& walletdb) const;
    // Sends it to the peers while it waits in the pool; a request for a lock goes first.
    // True when it was handed on. The wallet broadcasts: callers ask before.
    bool RelayWalletTransaction(CConnman* connman, bool fLockRequest = false) const;

    // Amounts.
    CAmount GetDebit(isminefilter filter, const Currency& currency = {},
                     const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetCredit(isminefilter filter, const Currency& currency = {},
                      const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetImmatureCredit(const Currency& currency = {},
                              const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetImmatureWatchOnlyCredit(const Currency& currency = {},
                                       const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetAvailableCredit(const Currency& currency = {},
                               const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetAvailableWatchOnlyCredit(const Currency& currency = {},
                                        const CQuenaryAddress* pAddress = nullptr) const;
    // Of outputs that cannot be spent before some height.
    CAmount GetLockedCredit(const Currency& currency = {},
                            const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetLockedWatchOnlyCredit(const Currency& currency = {},
                                     const CQuenaryAddress* pAddress = nullptr) const;
    // Whether the output returns coins to an address that this transaction spends from. That is
    // change, whatever label the address has, unless the user asked for just this payment.
    bool GivesBack(uint32_t n) const;
    // For who built the transaction: all but the change was asked for. Its record keeps that.
    void NotePayments(int nChangePos);
    // Of a transaction that spends the wallet's coins: no payment, neither sent nor received.
    bool IsChange(uint32_t n) const;
    // Of coins.
    CAmount GetChange() const;
    void GetAmounts(std::list<COutputEntry>& listReceived, std::list<COutputEntry>& listSent,
                    CAmount& nFee, std::string& strSentAccount, isminefilter filter) const;

    // Confirmed, or the wallet's own unconfirmed change.
    bool IsTrusted() const;
    // From before the fork block, on a chain that no longer lets such outputs be spent.
    bool IsForbid() const;

    // Mixing.
    CAmount GetAnonymizedCredit() const;
    CAmount GetDenominatedCredit(bool unconfirmed) const;

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        // Two fields of old records: parent transactions and a flag for spent outputs.
        const std::vector<CMerkleTx> vtxPrev;
        const char fSpent = 0;
        SerializeMany(s, nType, nVersion, AsBase<CMerkleTx>(*this), vtxPrev, StoredValues(),
                      vOrderForm, fTimeReceivedIsTxTime, nTimeReceived, fFromMe, fSpent);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion)
    {
        Init(nullptr);
        std::vector<CMerkleTx> vtxPrev;
        std::vector<std::pair<std::string, std::string>> values;
        bool fFromMeRead;
        char fSpent;
        SerializeFields(s, CSerActionUnserialize(), nType, nVersion, AsBase<CMerkleTx>(*this),
                        vtxPrev, values, vOrderForm, fTimeReceivedIsTxTime, nTimeReceived,
                        fFromMeRead, fSpent);
        fFromMe = fFromMeRead;
        TakeStoredValues(std::move(values));
    }

private:
    // In the stored form the map also carries the account, the order position and the time to show.
    std::map<std::string, std::string> StoredValues() const;
    void TakeStoredValues(std::vector<std::pair<std::string, std::string>> values);
};

// An output that could be spent.
class COutput
{
public:
    const CWalletTx* tx;
    int i;
    int nDepth;  // without what a lock adds
    bool fSpendable;
    bool fSolvable;  // only the private keys may be missing

    COutput(const CWalletTx* tx, int i, int nDepth, bool fSpendable, bool fSolvable)
        : tx(tx), i(i), nDepth(nDepth), fSpendable(fSpendable), fSolvable(fSolvable)
    {
    }
};
