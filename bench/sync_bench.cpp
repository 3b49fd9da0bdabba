// The first synchronisation: a node takes in whole blocks as they come from a peer, with their
// messages, checks, files and records.
//
// On a machine that has other work, look at the counters of processor time: they say what the clock
// would show if it had none.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "keys/key.h"
#include "mempool/txmempool.h"
#include "messages/payloads.h"
#include "script/interpreter.h"
#include "script/sign.h"
#include "script/standard.h"
#include "signatures.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/scriptcheckers.h"
#include "support/testpeer.h"
#include "util/threads.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"
#include "validation/signals.h"
#include "yardstick.h"

#include <pthread.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <map>
#include <string>
#include <thread>
#include <vector>

namespace
{
// So many that the coins are written to the disk in between, as during years of full blocks.
constexpr int FULL_BLOCKS = 90;
constexpr int PAYMENTS_IN_BLOCK = 3600;
constexpr int EMPTY_BLOCKS = 1900;  // one message holds their headers
constexpr int64_t YEAR = 365 * 24 * 60 * 60;

// From the fork block on it is recorded what each address holds.
SwitchHeights BelowFork()
{
    return {};
}

int Threads()
{
    return std::max(2U, std::thread::hardware_concurrency());
}

// Each payer pays a stranger in each block, and keeps the change.
class Payers
{
public:
    Payers() : users(PAYMENTS_IN_BLOCK)
    {
        for (User& user : users) {
            CKey key;
            key.MakeNewKey(true);
            keys.AddKey(key);
            user.script = GetScriptForDestination(key.GetPubKey().GetID());
        }
    }

    // Shares the coins of a transaction's first output among the users from `first` on.
    CTransaction PayOut(const TestChain& chain, const CTransaction& from, size_t first,
                        size_t count)
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(from.GetHash(), 0);
        const CAmount value = (from.vout[0].nValue - 1000000) / count;
        for (size_t i = 0; i < count; ++i) tx.vout.emplace_back(value, users[first + i].script);
        const CTransaction payout = chain.Sign(tx);
        for (uint32_t i = 0; i < count; ++i) {
            users[first + i].coin = COutPoint(payout.GetHash(), i);
            users[first + i].value = value;
        }
        return payout;
    }

    std::vector<CTransaction> Pay()
    {
        std::vector<CTransaction> payments(users.size());
        ShareAmongCores(users.size(), [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) payments[i] = PayStranger(users[i], strangers + i);
        });
        strangers += users.size();
        return payments;
    }

private:
    struct User {
        CScript script;
        COutPoint coin;
        CAmount value = 0;
    };

    CTransaction PayStranger(User& user, size_t number) const
    {
        constexpr CAmount FEE = 1000;
        const std::string name = "stranger " + std::to_string(number);
        const CKeyID stranger(Hash160(name.begin(), name.end()));
        CMutableTransaction tx;
        tx.vin.emplace_back(user.coin);
        tx.vout.emplace_back(user.value / 100, GetScriptForDestination(stranger));
        tx.vout.emplace_back(user.value - tx.vout[0].nValue - FEE, user.script);
        const CTransaction unsignedTx(tx);
        const TransactionSignatureCreator creator(&keys, &unsignedTx, 0, SIGHASH_ALL);
        if (!ProduceSignature(creator, user.script, tx.vin[0].scriptSig)) std::abort();
        const CTransaction payment(tx);
        user.coin = COutPoint(payment.GetHash(), 1);
        user.value = tx.vout[1].nValue;
        return payment;
    }

    CBasicKeyStore keys;
    std::vector<User> users;
    size_t strangers = 0;
};

// Blocks that a node does not know yet, as the messages that bring them.
struct Delivery {
    std::vector<HeaderEntry> headers;
    std::map<uint256, std::string> messages;

    void Add(const CBlock& block)
    {
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload << block;
        headers.push_back({block});
        messages[block.GetHash()] = TestPeer::Frame("block", payload);
    }

    // Gives the node what it asks for until it has the last block with its records.
    void Bring(TestPeer& peer) const
    {
        peer.Send("headers", headers);
        for (size_t sent = 0; sent < messages.size();) {
            for (const CInv& inv : peer.Receive<std::vector<CInv>>("getdata")) {
                peer.SendBytes(messages.at(inv.hash));
                ++sent;
            }
        }
        peer.Sync();
        uint256 last;
        int height;
        if (!pblocktree->ReadLastIndexedBlock(last, height) ||
            last != headers.back().header.GetHash()) {
            std::abort();
        }
    }
};

// What a peer has: blocks that only lead there, and those that are measured.
struct History {
    History(const SwitchHeights& heights, int first, int emptyBlocks, int fullBlocks)
    {
        UseKeys();
        const ScopedHeights scope(heights);
        TestChain chain(false, YEAR);
        fCheckBlockIndex = false;
        const CBlockIndex* tip = chainActive.Tip();
        const auto add = [&](Delivery& delivery, const std::vector<CTransaction>& txs) {
            const CBlock block = chain.MakeBlock(txs, tip);
            tip = chain.SubmitHeader(block);
            delivery.Add(block);
            return block.vtx[0];
        };
        std::vector<CTransaction> coinbases;
        while (tip->nHeight < first - 2) coinbases.push_back(add(before, {}));

        Payers payers;
        constexpr size_t SHARE = PAYMENTS_IN_BLOCK / 4;
        std::vector<CTransaction> payouts;
        for (size_t i = 0; i < 4; ++i) {
            payouts.push_back(payers.PayOut(chain, coinbases[i], i * SHARE, SHARE));
        }
        add(before, payouts);
        for (int i = 0; i < emptyBlocks; ++i) add(measured, {});
        for (int i = 0; i < fullBlocks; ++i) {
            const std::vector<CTransaction> txs = payers.Pay();
            add(measured, txs);
            payments.insert(payments.end(), txs.begin(), txs.end());
        }
    }

    Delivery before, measured;
    std::vector<CTransaction> payments;
};

double Seconds(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec + time.tv_nsec / 1e9;
}

// Notes the clock of the thread that handles the messages and connects the blocks.
class MessageThread : CValidationInterface
{
public:
    MessageThread() { RegisterValidationInterface(this); }
    ~MessageThread() { UnregisterValidationInterface(this); }

    clockid_t clock = CLOCK_THREAD_CPUTIME_ID;

private:
    void UpdatedBlockTip(const CBlockIndex*, const CBlockIndex*, bool) override
    {
        pthread_getcpuclockid(pthread_self(), &clock);
    }
};

// What something took on the clock, of the message thread, and of all threads but this one, which
// plays the peer.
struct Effort {
    double clock = 0, messages = 0, all = 0;

    static Effort Now(const MessageThread& thread)
    {
        return {Seconds(CLOCK_MONOTONIC), Seconds(thread.clock),
                Seconds(CLOCK_PROCESS_CPUTIME_ID) - Seconds(CLOCK_THREAD_CPUTIME_ID)};
    }
    void Add(const Effort& from, const Effort& to)
    {
        clock += to.clock - from.clock;
        messages += to.messages - from.messages;
        all += to.all - from.all;
    }
    // The clock of a machine without other work: the busiest thread sets the pace.
    double Undisturbed() const { return std::max(messages, all / Threads()); }
};

// For the test network a chain is old only after 68 years. With a younger one the node would think
// that it had caught up, and learn fees and look for unknown rules with every block.
constexpr int64_t AGE_OF_OLD_CHAIN = 70 * YEAR;

// A new node takes in the history; what is measured begins with the headers.
Effort TakeIn(const History& history, const SwitchHeights& heights)
{
    const ScopedHeights scope(heights);
    // As on the main network, where no transaction can repeat and the node does not look for one
    // that does.
    auto& rules = const_cast<Consensus::Params&>(Params("regtest").GetConsensus());
    rules.nHeightBIP34 = 1;
    rules.hashBlockBIP34 = history.before.headers.front().header.GetHash();
    const ScriptCheckers checkers(Threads());
    TestNode node(ServiceFlags(NODE_NETWORK | NODE_BLOOM), true, AGE_OF_OLD_CHAIN);
    fCheckBlockIndex = false;
    mempool.setSanityCheck(0);
    const size_t budget = std::exchange(nCoinCacheUsage, 100 << 20);
    const auto peer = node.Connect({.nStartingHeight = 10000});
    const MessageThread thread;
    history.before.Bring(*peer);
    const Effort start = Effort::Now(thread);
    history.measured.Bring(*peer);
    Effort effort;
    effort.Add(start, Effort::Now(thread));
    nCoinCacheUsage = budget;
    rules.nHeightBIP34 = -1;
    return effort;
}

// Blocks full of payments. The share is that of the rate at which libsecp256k1 alone verifies the
// same signatures on all cores, by the clock and by processor time. The goal is 0.7, which leaves
// the message thread 12 us for a payment where 8 cores take 8.3 us for a signature.
void TakeFullBlocks(benchmark::State& state, const SwitchHeights& heights, int first)
{
    const History history(heights, first, 0, FULL_BLOCKS);
    const PaymentSignatures signatures(history.payments);
    Effort taking;
    double verifying = 0, verifyingWork = 0;
    for (auto _ : state) {
        const Effort effort = TakeIn(history, heights);
        state.SetIterationTime(effort.clock);
        taking.Add({}, effort);
        const double work = Seconds(CLOCK_PROCESS_CPUTIME_ID);
        verifying += signatures.Verify(Threads());
        verifyingWork += Seconds(CLOCK_PROCESS_CPUTIME_ID) - work;
    }
    const double payments = double(state.iterations()) * history.payments.size();
    state.counters["share"] = verifying / taking.clock;
    state.counters["share_undisturbed"] = verifyingWork / Threads() / taking.Undisturbed();
    state.counters["message_thread_us"] = taking.messages / payments * 1e6;
    state.counters["all_threads_us"] = taking.all / payments * 1e6;
    state.counters["verification_us"] = verifyingWork / payments * 1e6;
}

// Blocks with nothing but a coinbase. The goal is 2 signature verifications for each.
void TakeEmptyBlocks(benchmark::State& state, const SwitchHeights& heights, int first)
{
    const History history(heights, first, EMPTY_BLOCKS, 0);
    Effort taking;
    for (auto _ : state) {
        const Effort effort = TakeIn(history, heights);
        state.SetIterationTime(effort.clock);
        taking.Add({}, effort);
    }
    const double blocks = double(state.iterations()) * EMPTY_BLOCKS * VerificationSeconds();
    state.counters["verifications"] = taking.clock / blocks;
    state.counters["verifications_undisturbed"] = taking.Undisturbed() / blocks;
}

// Below the fork block, under the rules of the main network for mined blocks, and for those that
// masternodes produce.
#define UNDER_ALL_RULES(function)                             \
    BENCHMARK_CAPTURE(function, below_fork, BelowFork(), 110) \
        ->Iterations(2)                                       \
        ->Unit(benchmark::kMillisecond)                       \
        ->UseManualTime();                                    \
    BENCHMARK_CAPTURE(function, mined, MinedHeights(), 110)   \
        ->Iterations(2)                                       \
        ->Unit(benchmark::kMillisecond)                       \
        ->UseManualTime();                                    \
    BENCHMARK_CAPTURE(function, produced, LowHeights(), 230)  \
        ->Iterations(2)                                       \
        ->Unit(benchmark::kMillisecond)                       \
        ->UseManualTime()

UNDER_ALL_RULES(TakeFullBlocks);
UNDER_ALL_RULES(TakeEmptyBlocks);
}  // namespace
