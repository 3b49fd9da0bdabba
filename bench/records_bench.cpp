// The index records of full blocks, as a synchronisation writes them behind the thread that
// connects the blocks.
#include "assets/candy/changes.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "primitives/transaction.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/outputs.h"
#include "support/heights.h"
#include "support/tempdir.h"
#include "util/arith_uint256.h"
#include "validation/balance_changes.h"
#include "yardstick.h"

#include <cstdlib>
#include <ctime>
#include <memory>
#include <string>
#include <vector>

namespace
{
constexpr int BLOCKS = 90;
constexpr int PAYMENTS_IN_BLOCK = 3600;
// The blocks take the heights 110 to 199.
constexpr int FIRST_HEIGHT = 110;

double Seconds(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec + time.tv_nsec / 1e9;
}

// Each payer pays a stranger in each block, and keeps the change. Shows the processor time for a
// payment, that of the writing thread and that of the engine's, which merges files.
void RecordFullBlocks(benchmark::State& state)
{
    SelectParams("regtest");
    const ScopedHeights scope(MinedHeights());
    double writing = 0, merging = 0;
    for (auto _ : state) {
        const TemporaryDataDir dir;
        // Process time less that of the calling thread, which leaves the time of all other
        // threads.
        const auto others = [] {
            return Seconds(CLOCK_PROCESS_CPUTIME_ID) - Seconds(CLOCK_THREAD_CPUTIME_ID);
        };
        // Read before the database is opened, so that work started by the opening counts too.
        const double othersBefore = others();
        auto db = std::make_unique<CBlockTreeDB>(25 << 19);
        uint256 last;
        for (int i = 0; i < BLOCKS; ++i) {
            const int height = FIRST_HEIGHT + i;
            // Each hash is made from the one before, which gives a chain of distinct blocks
            // without any real header.
            const uint256 hash = Hash(last.begin(), last.end());
            CBlockIndexBatch batch(*db, hash, height, last);
            last = hash;
            BalanceChanges changes(height);
            for (int n = 0; n < PAYMENTS_IN_BLOCK; ++n) {
                // The payer has the same name in every block and the stranger a new one, such as
                // "user 7 3" in block 3. Old addresses thus gain records while 3600 new ones come
                // with each block.
                const std::string user = "user " + std::to_string(n);
                const std::string stranger = user + ' ' + std::to_string(i);
                const auto pay = [](const std::string& name, CAmount value) {
                    // The hash of the name stands in for that of a key, as nothing is signed here.
                    const CKeyID id(Hash160(name.begin(), name.end()));
                    return CTxOut(value, GetScriptForDestination(id));
                };
                CMutableTransaction tx;
                tx.vin.emplace_back(hash, n);
                // The amounts follow on from block to block: the first spends 91 coins and keeps
                // 90, the next spends those 90, and the last spends 2 and keeps 1, so the change
                // does not reach zero.
                tx.vout = {pay(stranger, COIN), pay(user, (BLOCKS - i) * COIN)};
                const CTxOut spent = pay(user, (BLOCKS - i + 1) * COIN);
                const CTransaction payment(tx);
                changes.AddTransaction(payment, {{&spent, height - 1}});
                // Made-up positions that do not collide: blocks lie 1,000,000 bytes apart, and the
                // last payment of one starts at 3599 * 200 = 719,800.
                batch.WriteTxIndex(payment.GetHash(), CDiskTxPos({0, 1000000U * i}, 200 * n));
            }
            // The making of the payments above stays out of this figure; collecting the changes
            // and committing the batch are in it.
            const double before = Seconds(CLOCK_THREAD_CPUTIME_ID);
            PutChangeInfoToList(batch, changes.GetInfo(COIN, false));
            if (!batch.Commit()) std::abort();
            writing += Seconds(CLOCK_THREAD_CPUTIME_ID) - before;
        }
        // Closing waits for a merge that is under way, so the clock is read afterwards.
        db.reset();
        merging += others() - othersBefore;
    }
    // Two iterations make 2 * 90 * 3600 = 648,000 payments.
    const double payments = double(state.iterations()) * BLOCKS * PAYMENTS_IN_BLOCK;
    state.counters["writing_us"] = writing / payments * 1e6;
    state.counters["merging_us"] = merging / payments * 1e6;
}
BENCHMARK(RecordFullBlocks)->Iterations(2)->Unit(benchmark::kMillisecond);
}  // namespace
