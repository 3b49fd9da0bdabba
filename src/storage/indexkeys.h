// How the files of CBlockTreeDB name and scan their records. Only for them.
//
// Inherited records have a character in front of their key, our own a text. A text is stored behind
// its length, so all of these sort before the characters, and no two texts share a range.
#pragma once

#include <boost/thread/thread.hpp>

#include <string>
#include <utility>

#include "chain/chain.h"
#include "storage/dbwrapper.h"
#include "storage/indexrecords.h"
#include "util/log.h"

namespace indexkeys
{
inline constexpr char BLOCK_INDEX = 'b';
inline constexpr char BLOCK_FILE = 'f';
inline constexpr char LAST_BLOCK_FILE = 'l';
inline constexpr char SETTLED_HEIGHT = 'h';
inline constexpr char REINDEXING = 'R';
inline constexpr char FLAG = 'F';
inline constexpr char TX = 't';
inline constexpr char SPENT = 'p';
inline constexpr char ADDRESS_UNSPENT = 'u';
inline constexpr char ADDRESS = 'a';
inline constexpr char TIMESTAMP = 's';
// All texts are shorter than this.
inline constexpr char FIRST_CHARACTER = 0x20;

inline constexpr char APP_INFO[] = "appid_appinfo";
inline constexpr char APP_NAME[] = "appname_appid";
inline constexpr char APP_TX[] = "apptx";
inline constexpr char AUTH[] = "auth";
inline constexpr char ASSET_INFO[] = "assetid_assetinfo";
inline constexpr char ASSET_SHORT_NAME[] = "shortname_assetid";
inline constexpr char ASSET_NAME[] = "assetname_assetid";
inline constexpr char ASSET_TX[] = "assettx";
inline constexpr char PUT_CANDY[] = "putcandy";
inline constexpr char GET_CANDY[] = "getcandy";
inline constexpr char GET_CANDY_COUNT[] = "getcandycount";
inline constexpr char CANDY_HEIGHT[] = "candyheight";
inline constexpr char CANDY_TOTAL[] = "candyheight_totalamount";
inline constexpr char MASTERNODE_PAYEE[] = "masternode_payee";
inline constexpr char PAYEE_START_HEIGHT[] = "localstartsavepayee_height";

// What additional issues put on top of an asset: asset id to amount.
inline constexpr char ADDED_AMOUNT[] = "assetid_addedamount";
// The applications and assets that have a transaction of an address: CAddressId to the height of
// the first one.
inline constexpr char ADDRESS_APPS[] = "address_appid";
inline constexpr char ADDRESS_ASSETS[] = "address_assetid";
// COutPoint to CSpentCollateral_IndexValue.
inline constexpr char SPENT_COLLATERAL[] = "spentcollateral";
// The coins of all addresses at the last indexed block: CAddressCoins_IndexValue.
inline constexpr char ADDRESS_COINS[] = "addresscoins";
// What takes a block's records back, and the last block that has any.
inline constexpr char BLOCK_UNDO[] = "indexundo";
inline constexpr char LAST_INDEXED[] = "lastindexedblock";

struct CAddressId {
    std::string address;
    uint256 id;

    SERIALIZATION_OP { READ_WRITE(LimitedString<MAX_ADDRESS_LENGTH>(self.address), self.id); }
};

template <typename K>
std::pair<char, K> Key(char prefix, const K& key)
{
    return {prefix, key};
}

template <typename K>
std::pair<std::string, K> Key(const char* prefix, const K& key)
{
    return {prefix, key};
}

// Stands for a value that a scan has no use for.
struct Ignored {
    template <typename Stream>
    void Unserialize(Stream&, int, int)
    {
    }
};

// Walks over the records whose keys begin with the fields of `range`, from the start key on, while
// apply(key, value) gives true. False, with the error in the log, when a value does not decode; a
// key that does not decode ends the walk.
template <typename K, typename V, typename Range, typename Start, typename Apply>
bool Scan(const CDBWrapper& db, const Range& range, const Start& start, const char* error,
          const Apply& apply)
{
    const std::string prefix = db_detail::Encode(range);
    const auto iterator = db.NewIterator();
    for (iterator->Seek(start); iterator->Valid() && iterator->KeyStartsWith(prefix);
         iterator->Next()) {
        boost::this_thread::interruption_point();
        K key;
        if (!iterator->GetKey(key)) break;
        V value;
        if (!iterator->GetValue(value)) return LogPrintError(error);
        if (!apply(key.second, value)) break;
    }
    return true;
}
}  // namespace indexkeys
