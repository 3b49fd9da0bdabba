// The keys and values of the indexes in the block-tree database. The memory pool keeps the
// unconfirmed side of some of them in the same records.
//
// A key is stored behind a character or prefix of its own (see blocktreedb.h). What must be found
// as a range stands first, and numbers that ranges run over are big-endian, so that the order of
// the bytes is that of the numbers.
#pragma once

#include <compare>
#include <concepts>
#include <cstdint>
#include <string>
#include <type_traits>

#include "chain/blockfileinfo.h"
#include "payload/kinds.h"
#include "payload/records.h"
#include "primitives/amount.h"
#include "primitives/script.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/endian.h"
#include "util/uint256.h"

// A 32-bit number with its highest byte first.
template <typename Number>
class CBigEndian
{
    static_assert(sizeof(Number) == 4);

public:
    explicit CBigEndian(Number& n) : n(n) {}

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        unsigned char bytes[4];
        WriteBE(bytes, static_cast<uint32_t>(n));
        s.write(bytes, sizeof(bytes));
    }
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
    {
        unsigned char bytes[4];
        s.read(bytes, sizeof(bytes));
        n = static_cast<Number>(ReadBE<uint32_t>(bytes));
    }

private:
    Number& n;
};

// Where a transaction stands: its block's position, and its offset behind the block's header.
struct CDiskTxPos : CDiskBlockPos {
    uint32_t nTxOffset = 0;

    CDiskTxPos() = default;
    CDiskTxPos(const CDiskBlockPos& block, uint32_t nTxOffset)
        : CDiskBlockPos(block), nTxOffset(nTxOffset)
    {
    }

    SERIALIZATION_OP { READ_WRITE(AsBase<CDiskBlockPos>(self), CVarInt(self.nTxOffset)); }
};

// How the inherited indexes name an address.
enum AddressType : uint8_t {
    ADDRESS_NONE = 0,
    ADDRESS_KEY_HASH = 1,
    ADDRESS_SCRIPT_HASH = 2,
};

struct CSpentIndexKey {
    uint256 txid;
    uint32_t nOutput = 0;

    auto operator<=>(const CSpentIndexKey&) const = default;
    SERIALIZATION_OP { READ_WRITE(self.txid, self.nOutput); }
};

// Which input spent an output.
struct CSpentIndexValue {
    uint256 txid;
    uint32_t nInput = 0;
    int32_t nHeight = 0;  // -1 in the memory pool
    CAmount nAmount = 0;
    int32_t nAddressType = ADDRESS_NONE;
    uint160 hashAddress;

    bool IsNull() const { return txid.IsNull(); }
    SERIALIZATION_OP
    {
        READ_WRITE(self.txid, self.nInput, self.nHeight, self.nAmount, self.nAddressType,
                   self.hashAddress);
    }
};

// A spent output of plain coins that could have been a masternode's collateral.
struct CSpentCollateral_IndexValue {
    int32_t nSpentHeight = 0;
    int32_t nHeight = 0;     // of the block that made it
    int32_t nTxVersion = 0;  // of its transaction
    int64_t nUnlockedHeight = 0;
    CScript script;

    SERIALIZATION_OP
    {
        READ_WRITE(self.nSpentHeight, self.nHeight, self.nTxVersion, self.nUnlockedHeight,
                   self.script);
    }
};

struct CAddressUnspentKey {
    uint8_t nAddressType = ADDRESS_NONE;
    uint160 hashAddress;
    uint256 txid;
    uint32_t nOutput = 0;

    SERIALIZATION_OP { READ_WRITE(self.nAddressType, self.hashAddress, self.txid, self.nOutput); }
};

struct CAddressUnspentValue {
    CAmount nAmount = -1;
    CScript script;
    int32_t nHeight = 0;

    bool IsNull() const { return nAmount == -1; }
    SERIALIZATION_OP { READ_WRITE(self.nAmount, self.script, self.nHeight); }
};

// One change of an address's coins; the value is the amount, negative when it was spent.
struct CAddressIndexKey {
    uint8_t nAddressType = ADDRESS_NONE;
    uint160 hashAddress;
    int32_t nHeight = 0;
    uint32_t nTxIndex = 0;  // position in the block
    uint256 txid;
    uint32_t nIndex = 0;  // of the input or output
    bool fSpending = false;

    SERIALIZATION_OP
    {
        READ_WRITE(self.nAddressType, self.hashAddress, CBigEndian(self.nHeight),
                   CBigEndian(self.nTxIndex), self.txid, self.nIndex, self.fSpending);
    }
};

struct CTimestampIndexKey {
    uint32_t nTime = 0;
    uint256 hashBlock;

    SERIALIZATION_OP { READ_WRITE(CBigEndian(self.nTime), self.hashBlock); }
};

// The output index of records that stand for a whole transaction.
inline constexpr uint32_t WHOLE_TRANSACTION = 0xFFFFFFFF;

// Stored texts that hold an address are never longer.
inline constexpr size_t MAX_ADDRESS_LENGTH = 34;

struct CAppId_AppInfo_IndexValue {
    std::string adminAddress;  // of the output that registered the application
    CAppData appData;
    int32_t nHeight = 0;

    SERIALIZATION_OP
    {
        READ_WRITE(LimitedString<MAX_ADDRESS_LENGTH>(self.adminAddress), self.appData,
                   self.nHeight);
    }
};

struct CAssetId_AssetInfo_IndexValue {
    std::string adminAddress;  // of the output that issued the asset
    CAssetData assetData;
    int32_t nHeight = 0;

    SERIALIZATION_OP
    {
        READ_WRITE(LimitedString<MAX_ADDRESS_LENGTH>(self.adminAddress), self.assetData,
                   self.nHeight);
    }
};

// What an application's or asset's name stands for.
struct CName_Id_IndexValue {
    uint256 id;
    int32_t nHeight = 0;

    SERIALIZATION_OP { READ_WRITE(self.id, self.nHeight); }
};

struct CAppTx_IndexKey {
    uint256 appId;
    std::string address;
    uint8_t txClass = 0;  // AppTxClass
    COutPoint outpoint;

    std::strong_ordering operator<=>(const CAppTx_IndexKey&) const = default;
    SERIALIZATION_OP
    {
        READ_WRITE(self.appId, LimitedString<MAX_ADDRESS_LENGTH>(self.address), self.txClass,
                   self.outpoint);
    }
};

struct CAssetTx_IndexKey {
    uint256 assetId;
    std::string address;
    uint8_t txClass = 0;  // AssetTxClass
    COutPoint outpoint;

    std::strong_ordering operator<=>(const CAssetTx_IndexKey&) const = default;
    SERIALIZATION_OP
    {
        READ_WRITE(self.assetId, LimitedString<MAX_ADDRESS_LENGTH>(self.address), self.txClass,
                   self.outpoint);
    }
};

// An authority of a user, or of "ALL_USER", within an application.
struct CAuth_IndexKey {
    uint256 appId;
    std::string address;
    uint32_t auth = 0;

    std::strong_ordering operator<=>(const CAuth_IndexKey&) const = default;
    SERIALIZATION_OP
    {
        READ_WRITE(self.appId, LimitedString<MAX_ADDRESS_LENGTH>(self.address), self.auth);
    }
};

struct CPutCandy_IndexKey {
    uint256 assetId;
    COutPoint outpoint;  // the output that put the candy
    CCandyInfo candyInfo;

    std::strong_ordering operator<=>(const CPutCandy_IndexKey&) const = default;
    SERIALIZATION_OP { READ_WRITE(self.assetId, self.outpoint, self.candyInfo); }
};

struct CPutCandy_IndexValue {
    int32_t nHeight = 0;
    uint256 hashBlock;
    int32_t nTxIndex = 0;  // position in the block

    SERIALIZATION_OP { READ_WRITE(self.nHeight, self.hashBlock, self.nTxIndex); }
};

struct CGetCandy_IndexKey {
    uint256 assetId;
    COutPoint outpoint;  // the put from which the candy was taken
    std::string address;

    std::strong_ordering operator<=>(const CGetCandy_IndexKey&) const = default;
    SERIALIZATION_OP
    {
        READ_WRITE(self.assetId, self.outpoint, LimitedString<MAX_ADDRESS_LENGTH>(self.address));
    }
};

struct CGetCandy_IndexValue {
    CAmount nAmount = 0;
    int32_t nHeight = 0;
    uint256 hashBlock;
    int32_t nTxIndex = 0;  // position in the block

    SERIALIZATION_OP { READ_WRITE(self.nAmount, self.nHeight, self.hashBlock, self.nTxIndex); }
};

struct CGetCandyCount_IndexKey {
    uint256 assetId;
    COutPoint outpoint;  // the put

    std::strong_ordering operator<=>(const CGetCandyCount_IndexKey&) const = default;
    SERIALIZATION_OP { READ_WRITE(self.assetId, self.outpoint); }
};

// All that was claimed from one put.
struct CGetCandyCount_IndexValue {
    CAmount nAmount = 0;

    SERIALIZATION_OP { READ_WRITE(self.nAmount); }
};

// What the shares of candy are parts of, as it stands after a block.
struct CAddressCoins_IndexValue {
    CAmount nTotal = 0;            // the coins that all addresses hold together
    int32_t nLastCandyHeight = 0;  // of the last block that put candy; 0 when there is none

    SERIALIZATION_OP { READ_WRITE(self.nTotal, self.nLastCandyHeight); }
};

// How often blocks paid one masternode payee, and the latest that did.
struct CMasternodePayee_IndexValue {
    int32_t nHeight = 0;
    int64_t blockTime = 0;
    int32_t nPayeeTimes = 1;

    bool operator==(const CMasternodePayee_IndexValue&) const = default;
    SERIALIZATION_OP { READ_WRITE(self.nPayeeTimes, self.nHeight, self.blockTime); }
};
