/*
 * Turns the changes of one connected block into records in its batch: the amount moved to filtered
 * addresses, the total of all other coins, and the balance of each changed address. Filtered
 * addresses keep balance records like any other, but their amounts are taken out of the total. The
 * steps of PutChangeInfoToList depend on their order, since each works on the state from before
 * the block.
 */
#include "assets/candy/changes.h"

#include "assets/candy/balances.h"
#include "assets/candy/totals.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "storage/blockundo.h"
#include "storage/indexrecords.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
struct FilteredAt {
    std::string range = "candyfilter";
    int32_t nHeight = 0;

    SERIALIZATION_OP { READ_WRITE(self.range, CBigEndian(self.nHeight)); }
};
}  // namespace

static const std::array<std::string, 4>& GetFilteredAddresses()
{
    // Asked for every block and address, and slow to make.
    thread_local const CChainParams* network = nullptr;
    // One copy for each thread, so no lock is needed. It is made anew when Params() refers to
    // another network, and on the thread's first call, when the pointer is still null.
    thread_local std::array<std::string, 4> addresses;
    if (network != &Params()) {
        network = &Params();
        addresses = {OnSelectedNetwork(g_strCancelledMoneroCandyAddress),
                     OnSelectedNetwork(g_strCancelledKovaAddress),
                     OnSelectedNetwork(g_strCancelledAssetAddress),
                     OnSelectedNetwork(g_strPutCandyAddress)};
    }
    return addresses;
}

bool IsFilteredAddress(const std::string& address)
{
    return std::ranges::count(GetFilteredAddresses(), address) != 0;
}

CAmount GetFilterAmount(const CChangeInfo& info)
{
    CAmount nFiltered = 0;
    for (const std::string& address : GetFilteredAddresses()) {
        const auto change = info.mapChangeAmount.find(address);
        if (change != info.mapChangeAmount.end()) nFiltered += change->second;
    }
    return nFiltered;
}

std::map<int32_t, CAmount> ReadFilterAmounts(CDBIterator& records, int nFirst, int nLast)
{
    std::map<int32_t, CAmount> amounts;
    FilteredAt key;
    const std::string prefix = db_detail::Encode(key.range);
    // The prefix was encoded from the range alone, so it covers every height; the key with its
    // height only sets where to start.
    key.nHeight = nFirst;
    for (records.Seek(key); records.Valid() && records.KeyStartsWith(prefix); records.Next()) {
        CAmount nAmount;
        if (!records.GetKey(key) || key.nHeight > nLast || !records.GetValue(nAmount)) break;
        amounts[key.nHeight] = nAmount;
    }
    return amounts;
}

// What the addresses hold that count for candy.
static CAmount SumBalances(CDBIterator& records)
{
    CAmount nTotal = 0;
    ForEachBalance(records, [&](const std::string& address, int nHeight, CAmount nAmount, CAmount) {
        // Records at candy heights are past amounts of the same addresses and would be counted
        // again.
        if (nHeight == HEIGHT_NOW && !IsFilteredAddress(address)) nTotal += nAmount;
    });
    return nTotal;
}

void PutChangeInfoToList(CBlockIndexBatch& batch, const CChangeInfo& info)
{
    const CAmount nFiltered = GetFilterAmount(info);
    if (nFiltered != 0) batch.Write(FilteredAt{.nHeight = info.nHeight}, nFiltered);
    // The blocks before left out what superblocks paid.
    if (HasExactRules(info.nHeight) && !HasExactRules(info.nHeight - 1)) {
        batch.CorrectAddressCoins(SumBalances(*batch.NewIterator()));
    }
    // Returns the state before this block. If 600 puts candy and the last candy height was 500,
    // the old amounts are stored for 500, and the changes in 600 already count at 600.
    const CAddressCoins_IndexValue before =
        batch.AddToAddressCoins(info.nReward - nFiltered, info.fCandy);
    ChangeBalances(batch, info.mapChangeAmount, before.nLastCandyHeight);
    if (info.fCandy) AnnounceCandyHeight(info.nHeight);
}
