// The small records that the wallet keeps, stores and hands around.
//
// The forms in which they are stored are fixed: wallet files live for decades.
#pragma once

#include "keys/destination.h"
#include "keys/key.h"
#include "keys/pubkey.h"
#include "primitives/amount.h"
#include "primitives/script.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/time.h"
#include "validation/reservescript.h"
#include "wallet/coinwishes.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class CWallet;

// Versions of the wallet file, each named after what needs it.
enum WalletFeature : int {
    FEATURE_BASE = 10500,
    FEATURE_ENCRYPTION = 40000,
    FEATURE_COMPRESSED_KEYS = 60000,
    FEATURE_LATEST = 61000,  // what an upgrade without a number aims at
    FEATURE_HD = 120200,
};

enum WalletLoadResult {
    WALLET_LOAD_OK = 0,
    WALLET_LOAD_CORRUPT = 1,  // keys may be missing
    WALLET_LOAD_NONCRITICAL_ERROR = 2,
    WALLET_LOAD_TOO_NEW = 3,  // nothing was read
    WALLET_LOAD_FAIL = 4,
    WALLET_LOAD_NEED_REWRITE = 5,
};

// When a key was made; 0 when nobody knows.
class CKeyMetadata
{
public:
    static constexpr int32_t CURRENT_VERSION = 1;

    int32_t nVersion = CURRENT_VERSION;
    int64_t nCreateTime = 0;

    CKeyMetadata() = default;
    explicit CKeyMetadata(int64_t nCreateTime) : nCreateTime(nCreateTime) {}

    SERIALIZATION_OP { READ_WRITE(self.nVersion, self.nCreateTime); }
};

// A private key that the user brings.
struct CImportedKey {
    CKey key;
    int64_t nCreateTime = 0;           // 0 when nobody knows
    std::optional<std::string> label;  // for the address book
    bool fUnused = false;              // waits in the pool of the wallet that it comes from
};

// A key made ahead of its use. The wallet file holds it under its index in the pool.
class CKeyPool
{
public:
    int64_t nTime = GetTime();
    CPubKey vchPubKey;
    bool fInternal = false;  // for change

    CKeyPool() = default;
    CKeyPool(const CPubKey& vchPubKey, bool fInternal) : vchPubKey(vchPubKey), fInternal(fInternal)
    {
    }

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        SerializeMany(s, nType, nVersion, nVersion, nTime, vchPubKey, fInternal);
    }
    // Records from before there were change keys end without the flag.
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion)
    {
        int32_t writer;
        ::Unserialize(s, writer, nType, nVersion);
        ::Unserialize(s, nTime, nType, nVersion);
        ::Unserialize(s, vchPubKey, nType, nVersion);
        fInternal = false;
        if (!s.empty()) ::Unserialize(s, fInternal, nType, nVersion);
    }
};

// The private keys of very old wallet files. Never written.
class CWalletKey
{
public:
    CPrivKey vchPrivKey;
    int64_t nTimeCreated;
    int64_t nTimeExpires;
    std::string strComment;

    explicit CWalletKey(int64_t nExpires = 0)
        : nTimeCreated(nExpires != 0 ? GetTime() : 0), nTimeExpires(nExpires)
    {
    }

    SERIALIZATION_OP
    {
        READ_WRITE(nVersion, self.vchPrivKey, self.nTimeCreated, self.nTimeExpires,
                   LimitedString<65536>(self.strComment));
    }
};

class CAddressBookData
{
public:
    std::string name;     // the label, which is also the account
    std::string purpose;  // "receive", "send", "refund" or nothing
    // What other parts of the program attach to the address.
    std::map<std::string, std::string> destdata;
};

// The receiving key that an account shows at present.
class CAccount
{
public:
    CPubKey vchPubKey;

    SERIALIZATION_OP { READ_WRITE(nVersion, self.vchPubKey); }
};

// A move between two accounts of the wallet.
class CAccountingEntry
{
public:
    std::string strAccount;
    CAmount nCreditDebit = 0;
    int64_t nTime = 0;
    std::string strOtherAccount;
    std::string strComment;
    std::map<std::string, std::string> mapValue;
    int64_t nOrderPos = -1;
    uint64_t nEntryNo = 0;
    // What a stored entry holds beyond the known fields; written back as it was.
    std::vector<char> vchExtra;

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        SerializeMany(s, nType, nVersion, nVersion, nCreditDebit, nTime, strOtherAccount,
                      StoredComment(nType, nVersion));
    }
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion)
    {
        int32_t writer;
        std::string comment;
        SerializeFields(s, CSerActionUnserialize(), nType, nVersion, writer, nCreditDebit, nTime,
                        LimitedString<65536>(strOtherAccount), LimitedString<65536>(comment));
        ReadStoredComment(comment, nType, nVersion);
    }

private:
    // The comment, and behind a zero byte the map with the order position and the extra bytes.
    std::string StoredComment(int nType, int nVersion) const;
    void ReadStoredComment(const std::string& stored, int nType, int nVersion);
};

// One payment of a transaction to build.
struct CRecipient {
    // Empty for the output whose owner the builder finds itself (a registration, an issue).
    CScript scriptPubKey;
    CAmount nAmount = 0;
    int nLockMonths = 0;  // 0 to 120
    bool fSubtractFeeFromAmount = false;
    bool fAssetOutput = false;  // nAmount counts units of the asset
    std::string strRemarks;
};

// What the user chose about the coins of a payment.
class CCoinControl
{
public:
    CTxDestination destChange;  // a new key of the pool when there is none
    bool fUseMixwell = true;
    bool fUseQuicklock = false;
    bool fAllowOtherInputs = false;
    bool fAllowWatchOnly = false;
    CAmount nMinimumTotalFee = 0;
    std::set<COutPoint> setSelected;

    void SetNull() { *this = CCoinControl(); }
    bool HasSelected() const { return !setSelected.empty(); }
    bool IsSelected(const COutPoint& outpoint) const { return setSelected.count(outpoint) > 0; }
    void Select(const COutPoint& outpoint) { setSelected.insert(outpoint); }
    void UnSelect(const COutPoint& outpoint) { setSelected.erase(outpoint); }
    void UnSelectAll() { setSelected.clear(); }
    void ListSelected(std::vector<COutPoint>& outpoints) const
    {
        outpoints.assign(setSelected.begin(), setSelected.end());
    }
};

// What became of a transaction that was to be kept and sent.
struct CommitResult {
    enum State {
        DONE,
        NOT_STORED,  // and so not sent either
        REFUSED,     // by the memory pool
    };

    State state = DONE;

    explicit operator bool() const { return state == DONE; }
};
// Tells the user of a transaction that was NOT_STORED.
std::string DescribeNotStored();

// A key taken from the pool. It goes back when the object goes, unless it was kept.
class CReserveKey final : public CReserveScript
{
public:
    explicit CReserveKey(CWallet* pwallet) : pwallet(pwallet) {}
    ~CReserveKey() override { ReturnKey(); }
    CReserveKey(const CReserveKey&) = delete;
    CReserveKey& operator=(const CReserveKey&) = delete;

    // The same key on every call. False when the pool is empty.
    bool GetReservedKey(CPubKey& pubkey, bool fInternalIn);
    // Comes before anybody is told of the key. Throws std::runtime_error when that cannot be
    // stored: nobody may be told then.
    void KeepKey();
    void ReturnKey();
    void KeepScript() override { KeepKey(); }

private:
    CWallet* pwallet;
    int64_t nIndex = -1;
    CPubKey vchPubKey;
};
