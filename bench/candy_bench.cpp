#include "app/candy/balances.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "storage/blocktreedb.h"
#include "support/tempdir.h"
#include "yardstick.h"

#include <cstdlib>
#include <string>
#include <vector>

namespace
{
constexpr int HOLDERS = 500000;
constexpr int CANDY_HEIGHTS = 1000;

std::string Address(uint32_t n)
{
    std::vector<unsigned char> id(uint160::size());
    for (size_t i = 0; i < id.size(); ++i) id[i] = (n = n * 1664525 + 1013904223) >> 24;
    return CQuenaryAddress(CKeyID(uint160(id))).ToString();
}

// What one of very many addresses held at a candy height long ago.
void ReadOldBalance(benchmark::State& state)
{
    const TemporaryDataDir dir;
    SelectParams("regtest");
    constexpr size_t CACHE = 2 << 20;
    std::vector<std::string> addresses;
    BalanceRecords records;
    for (int i = 0; i < HOLDERS; ++i) {
        const std::string& address = addresses.emplace_back(Address(i));
        records[{address, 1 + i % CANDY_HEIGHTS}] = i;
        records[{address, HEIGHT_NOW}] = i + 1;
    }
    {
        CBlockTreeDB db(CACHE);
        ReplaceBalances(db, records);
    }
    // Opened again it reads from its files.
    const CBlockTreeDB db(CACHE);
    int i = 0;
    for (auto _ : state) {
        i = (i + 7919) % HOLDERS;
        if (ReadBalance(db, addresses[i], 1) != i) std::abort();
    }
    CompareWithVerification(state);
}
BENCHMARK(ReadOldBalance)->Unit(benchmark::kMicrosecond);
}  // namespace
