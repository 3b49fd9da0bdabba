// The candy and masternode-payee indexes of CBlockTreeDB.
#include <algorithm>

#include "storage/blocktreedb.h"
#include "storage/indexkeys.h"

using namespace indexkeys;

namespace
{
constexpr char BAD_PUT[] = "failed to get putcandy index value";
constexpr char BAD_CLAIM[] = "failed to get getcandy index value";

template <typename Range, typename Apply>
bool ScanPuts(const CDBWrapper& db, const Range& range, const Apply& apply)
{
    const int nTip = g_nChainHeight;
    return Scan<std::pair<std::string, CPutCandy_IndexKey>, CPutCandy_IndexValue>(
        db, range, range, BAD_PUT,
        [&](const CPutCandy_IndexKey& key, const CPutCandy_IndexValue& value) {
            return value.nHeight > nTip || apply(key, value);
        });
}

template <typename Range, typename Apply>
bool ScanClaims(const CDBWrapper& db, const Range& range, const Apply& apply)
{
    const int nTip = g_nChainHeight;
    return Scan<std::pair<std::string, CGetCandy_IndexKey>, CGetCandy_IndexValue>(
        db, range, range, BAD_CLAIM,
        [&](const CGetCandy_IndexKey& key, const CGetCandy_IndexValue& value) {
            if (value.nHeight <= nTip) apply(key);
            return true;
        });
}

bool ReadHeights(const CDBWrapper& db, const char* prefix, std::vector<int>& heights)
{
    const std::string range = prefix;
    return Scan<std::pair<std::string, int32_t>, Ignored>(db, range, range, "",
                                                          [&](int32_t nHeight, const Ignored&) {
                                                              heights.push_back(nHeight);
                                                              return true;
                                                          }) &&
           !heights.empty();
}

bool EraseHeights(CDBWrapper& db, const char* prefix, const std::vector<int>& heights)
{
    CDBBatch batch(db.GetObfuscateKey());
    for (int32_t nHeight : heights) batch.Erase(Key(prefix, nHeight));
    return db.WriteBatch(batch);
}

template <typename V>
bool WriteHeight(CDBWrapper& db, const char* prefix, int32_t nHeight, const V& value)
{
    CDBBatch batch(db.GetObfuscateKey());
    batch.Write(Key(prefix, nHeight), value);
    return db.WriteBatch(batch);
}
}  // namespace

bool CBlockTreeDB::Read_PutCandy_Index(const uint256& assetId,
                                       std::map<COutPoint, CCandyInfo>& puts) const
{
    return ScanPuts(*this, Key(PUT_CANDY, assetId),
                    [&](const CPutCandy_IndexKey& key, const CPutCandy_IndexValue&) {
                        puts[key.outpoint] = key.candyInfo;
                        return true;
                    }) &&
           !puts.empty();
}

bool CBlockTreeDB::Read_PutCandy_Index(const uint256& assetId, const COutPoint& outpoint,
                                       CCandyInfo& candyInfo) const
{
    bool fFound = false;
    return ScanPuts(*this, Key(PUT_CANDY, std::make_pair(assetId, outpoint)),
                    [&](const CPutCandy_IndexKey& key, const CPutCandy_IndexValue&) {
                        candyInfo = key.candyInfo;
                        fFound = true;
                        return false;
                    }) &&
           fFound;
}

bool CBlockTreeDB::Read_PutCandy_Index(
    std::map<CPutCandy_IndexKey, CPutCandy_IndexValue>& puts) const
{
    return ScanPuts(*this, std::string(PUT_CANDY),
                    [&](const CPutCandy_IndexKey& key, const CPutCandy_IndexValue& value) {
                        puts.emplace(key, value);
                        return true;
                    }) &&
           !puts.empty();
}

bool CBlockTreeDB::Read_GetCandy_Index(const uint256& assetId, const COutPoint& outpoint,
                                       const std::string& address, CAmount& nAmount) const
{
    const auto key = Key(GET_CANDY, CGetCandy_IndexKey{assetId, outpoint, address});
    CGetCandy_IndexValue value;
    if (!Read(key, value)) {
        if (Exists(key)) LogPrintError(BAD_CLAIM);
        return false;
    }
    if (value.nHeight > g_nChainHeight) return false;
    nAmount = value.nAmount;
    return true;
}

bool CBlockTreeDB::Read_GetCandy_Index(const uint256& assetId,
                                       std::map<COutPoint, std::vector<std::string>>& claims) const
{
    // One scan meets no address twice; only the caller's own entries can repeat it.
    const bool fMayRepeat = !claims.empty();
    return ScanClaims(*this, Key(GET_CANDY, assetId),
                      [&](const CGetCandy_IndexKey& key) {
                          std::vector<std::string>& addresses = claims[key.outpoint];
                          if (!fMayRepeat || std::find(addresses.begin(), addresses.end(),
                                                       key.address) == addresses.end()) {
                              addresses.push_back(key.address);
                          }
                      }) &&
           !claims.empty();
}

bool CBlockTreeDB::Read_GetCandy_Index(const uint256& assetId, const std::string& address,
                                       std::vector<COutPoint>& outpoints) const
{
    // There are few puts, and as many claims from each as addresses.
    return ScanPuts(*this, Key(PUT_CANDY, assetId),
                    [&](const CPutCandy_IndexKey& key, const CPutCandy_IndexValue&) {
                        CAmount nAmount;
                        if (Read_GetCandy_Index(assetId, key.outpoint, address, nAmount)) {
                            outpoints.push_back(key.outpoint);
                        }
                        return true;
                    }) &&
           !outpoints.empty();
}

bool CBlockTreeDB::Is_Exists_GetCandyCount_Key(const uint256& assetId,
                                               const COutPoint& outpoint) const
{
    return Exists(Key(GET_CANDY_COUNT, CGetCandyCount_IndexKey{assetId, outpoint}));
}

bool CBlockTreeDB::Read_GetCandyCount_Index(const uint256& assetId, const COutPoint& outpoint,
                                            CGetCandyCount_IndexValue& value) const
{
    if (Read(Key(GET_CANDY_COUNT, CGetCandyCount_IndexKey{assetId, outpoint}), value)) return true;
    if (Is_Exists_GetCandyCount_Key(assetId, outpoint)) LogPrintError(BAD_CLAIM);
    return false;
}

bool CBlockTreeDB::Write_CandyHeight_Index(int nHeight)
{
    return WriteHeight(*this, CANDY_HEIGHT, nHeight, int32_t(0));
}

bool CBlockTreeDB::Erase_CandyHeight_Index(const std::vector<int>& heights)
{
    return EraseHeights(*this, CANDY_HEIGHT, heights);
}

bool CBlockTreeDB::Read_CandyHeight_Index(std::vector<int>& heights) const
{
    return ReadHeights(*this, CANDY_HEIGHT, heights);
}

bool CBlockTreeDB::Write_CandyHeight_TotalAmount_Index(int nHeight, CAmount nTotal)
{
    return WriteHeight(*this, CANDY_TOTAL, nHeight, nTotal);
}

bool CBlockTreeDB::Erase_CandyHeight_TotalAmount_Index(const std::vector<int>& heights)
{
    return EraseHeights(*this, CANDY_TOTAL, heights);
}

bool CBlockTreeDB::Read_CandyHeight_TotalAmount_Index(int nHeight, CAmount& nTotal) const
{
    return Read(Key(CANDY_TOTAL, nHeight), nTotal);
}

bool CBlockTreeDB::Read_CandyHeight_TotalAmount_Index(std::vector<int>& heights) const
{
    return ReadHeights(*this, CANDY_TOTAL, heights);
}

bool CBlockTreeDB::Is_Exists_MasternodePayee_Key(const std::string& payee) const
{
    return Exists(Key(MASTERNODE_PAYEE, payee));
}

bool CBlockTreeDB::Read_MasternodePayee_Index(const std::string& payee,
                                              CMasternodePayee_IndexValue& value) const
{
    return Read(Key(MASTERNODE_PAYEE, payee), value);
}

bool CBlockTreeDB::Read_MasternodePayee_Index(
    std::map<std::string, CMasternodePayee_IndexValue>& payees) const
{
    const std::string range = MASTERNODE_PAYEE;
    return Scan<std::pair<std::string, std::string>, CMasternodePayee_IndexValue>(
               *this, range, range, "failed to get masternode payee index value",
               [&](const std::string& payee, const CMasternodePayee_IndexValue& value) {
                   payees[payee] = value;
                   return true;
               }) &&
           !payees.empty();
}

bool CBlockTreeDB::Read_LocalStartSavePayeeHeight_Index(int& nHeight) const
{
    const std::string key = PAYEE_START_HEIGHT;
    if (Read(key, nHeight)) return true;
    if (Exists(key)) LogPrintError("failed to get local start save payee height index value");
    return false;
}

bool CBlockTreeDB::Read_SpentCollateral_Index(const COutPoint& outpoint,
                                              CSpentCollateral_IndexValue& value) const
{
    return Read(Key(SPENT_COLLATERAL, outpoint), value);
}
