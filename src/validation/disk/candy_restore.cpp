#include "validation/disk/candy_restore.h"

#include "assets/candy/archive.h"
#include "assets/candy/balances.h"
#include "assets/candy/totals.h"
#include "assets/candy/writer.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/version.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <stdexcept>
#include <system_error>

namespace fs = std::filesystem;

namespace
{
constexpr int DETAILS_AT_ONCE = 10'000;

// Why the files cannot be used.
class UnfitFiles : public std::runtime_error
{
public:
    using std::runtime_error::runtime_error;
};

template <typename Record>
void ReadRecords(const fs::path& path, const std::function<void(const Record&)>& use)
{
    const uintmax_t size = fs::file_size(path);
    if (size % Record::SIZE != 0) throw UnfitFiles(path.filename().string() + " is damaged");
    CAutoFile file(std::fopen(path.c_str(), "rb"), SER_DISK, CLIENT_VERSION);
    for (uintmax_t i = 0; i < size / Record::SIZE; ++i) {
        Record record;
        file >> record;
        use(record);
    }
}

void ReadAmounts(const fs::path& path,
                 const std::function<void(const std::string& address, CAmount nAmount)>& use)
{
    std::string last;
    ReadRecords<CAddressAmountRecord>(path, [&](const CAddressAmountRecord& record) {
        const std::string address(record.szAddress,
                                  strnlen(record.szAddress, sizeof(record.szAddress)));
        if (address <= last || record.nAmount == 0 || !CQuenaryAddress(address).IsValid()) {
            throw UnfitFiles(path.filename().string() + " is damaged or of another network");
        }
        use(address, record.nAmount);
        last = address;
    });
}

// Every block must have made the same coins, put candy or not, and moved as much to where coins
// end.
void CheckDetails(const fs::path& dir, const CConnectedChain& chain)
{
    const int nLast = GetDetailFileLastHeight(dir);
    if (nLast < g_nCriticalHeight || !chain.last || nLast > chain.last->nHeight) {
        throw UnfitFiles("the chain does not reach the block of the address information");
    }
    std::vector<CBlockDetailRecord> details;
    size_t nNext = 0;
    int nHeight = g_nCriticalHeight;
    ReadRecords<CBlockDetailRecord>(dir / "detail.dat", [&](const CBlockDetailRecord& record) {
        if (nNext == details.size()) {
            details =
                GetBlockDetails(chain, nHeight, std::min(nHeight + DETAILS_AT_ONCE - 1, nLast));
            nNext = 0;
        }
        if (record != details[nNext++]) {
            throw UnfitFiles("the address information does not fit the chain at height " +
                             std::to_string(nHeight));
        }
        ++nHeight;
    });
}

BalanceRecords ReadBalances(const fs::path& dir, const std::vector<int>& candyHeights)
{
    const int nLast = GetDetailFileLastHeight(dir);
    BalanceRecords records;
    std::map<std::string, CAmount> held;
    ReadAmounts(dir / "all.dat", [&](const std::string& address, CAmount nAmount) {
        records[{address, HEIGHT_NOW}] = nAmount;
        held[address] = nAmount;
    });
    for (auto candy = candyHeights.rbegin(); candy != candyHeights.rend(); ++candy) {
        const int nHeight = *candy;
        if (nHeight >= nLast) continue;
        const fs::path path = dir / GetChangeFileName(nHeight);
        if (!fs::exists(path)) {
            if (!IsWithinThreeMonths(nHeight, nLast)) break;
            throw UnfitFiles(path.filename().string() + " is missing");
        }
        ReadAmounts(path, [&](const std::string& address, CAmount nChange) {
            records[{address, nHeight}] = held[address] -= nChange;
        });
    }
    for (const auto& [key, nAmount] : records) {
        if (nAmount < 0) throw UnfitFiles("the files do not agree with each other");
    }
    return records;
}
}  // namespace

bool RestoreBalances(const fs::path& dir, CValidationState& state, std::string& error)
{
    BalanceRecords balances;
    try {
        const CConnectedChain chain = GetConnectedChain();
        CheckDetails(dir, chain);
        balances = ReadBalances(dir, chain.candyHeights);
    } catch (const std::exception& e) {
        error = e.what();
        return false;
    }
    CBlockIndex* next = chainActive[GetDetailFileLastHeight(dir) + 1];
    if (next && !pblocktree->HasBlockRecords(next->GetBlockHash())) {
        error = "the blocks after the address information were pruned";
        return false;
    }

    const CChainParams& params = Params();
    bool fDone = !next || InvalidateBlock(state, params.GetConsensus(), next);
    if (fDone) {
        try {
            ReplaceBalances(*pblocktree, balances);
            ForgetHeightFiles();
        } catch (const dbwrapper_error& e) {
            fDone = AbortWithFatalError(state, std::string("Failed to restore coins: ") + e.what());
        }
    }
    if (next) {
        fDone = ReconsiderBlock(state, next) && ActivateBestChain(state, params) && fDone;
    }
    error = state.GetRejectReason();
    return fDone && state.IsValid();
}

bool ResetCandyHeight(CValidationState& state, std::string& error)
{
    const fs::path dir = GetDataDir() / "height.new";
    const auto clean = [&dir] {
        std::error_code ignored;
        fs::remove_all(dir, ignored);
    };
    clean();
    std::error_code failure;
    fs::create_directory(dir, failure);
    error = "unzip candy height failed";
    const bool fDone =
        !failure && unzip_candy(dir.c_str()) && RestoreBalances(dir / "height", state, error);
    clean();
    return fDone;
}
