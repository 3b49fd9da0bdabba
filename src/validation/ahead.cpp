#include "validation/ahead.h"

#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "keys/pubkey.h"
#include "primitives/block.h"
#include "script/interpreter.h"
#include "script/standard.h"
#include "storage/outputs.h"
#include "validation/block_check.h"
#include "validation/checkqueue.h"
#include "validation/connect.h"
#include "validation/inputs.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <optional>

namespace
{
// Once read, a block takes about four times as much memory as it has bytes.
constexpr size_t MAX_WAITING_BYTES = 8 << 20;
// So few that a thread is soon free for the block that is being connected.
constexpr size_t TRANSACTIONS_AT_A_TIME = 8;
// All that a block can ask for. Each flag only forbids something, so a script that passes all
// passes any.
constexpr unsigned int STRICTEST_FLAGS = SCRIPT_VERIFY_P2SH | SCRIPT_VERIFY_STRICT_DER |
                                         SCRIPT_VERIFY_LOCK_TIME | SCRIPT_VERIFY_SEQUENCE;

// The key that an input shows when it spends an output to a key's hash, if its signature is valid.
// Which output it spends is not known yet.
std::optional<CKeyID> FindSigner(const CTransaction& tx, unsigned int in,
                                 const SignatureHasher* hasher)
{
    const CScript& script = tx.vin[in].scriptSig;
    auto at = script.begin();
    opcodetype opcode;
    std::vector<unsigned char> signature, key;
    if (!script.GetOp(at, opcode, signature) || !script.GetOp(at, opcode, key) ||
        at != script.end()) {
        return {};
    }
    const CPubKey pubkey(key);
    if (!pubkey.IsValid()) return {};
    const CKeyID id = pubkey.GetID();
    const TransactionSignatureChecker checker(&tx, in, hasher);
    if (!VerifyScript(script, GetScriptForDestination(id), STRICTEST_FLAGS, checker)) return {};
    return id;
}

// The blocks that have an owner.
struct {
    std::mutex mutex;
    std::map<uint256, std::weak_ptr<BlockAhead>> blocks;
    size_t bytes = 0;
} waiting;

class WaitingBlock final : public BlockAhead,
                           public SpareWork,
                           public std::enable_shared_from_this<WaitingBlock>
{
public:
    WaitingBlock(const CBlockIndex& index, size_t bytes, Reader read)
        : hash(index.GetBlockHash()),
          height(index.nHeight),
          runsScripts(!MaySkipScripts(index)),
          bytes(bytes),
          read(std::move(read))
    {
    }

    ~WaitingBlock() override
    {
        const std::lock_guard lock(waiting.mutex);
        waiting.blocks.erase(hash);
        waiting.bytes -= bytes;
    }

    bool DoPart() noexcept override
    {
        int expected = UNREAD;
        if (state.compare_exchange_strong(expected, READING)) {
            Read();
            return false;
        }
        return expected == READY && VerifyPart();
    }

    std::shared_ptr<const CBlock> Take() override
    {
        int now = UNREAD;
        if (state.compare_exchange_strong(now, USELESS)) return nullptr;
        state.wait(READING);
        if (state != READY) return nullptr;
        return std::shared_ptr<const CBlock>(shared_from_this(), &block);
    }

    bool IsVerified(size_t place, const CTransaction& tx, const std::vector<SpentOutput>& spent,
                    unsigned int flags) const override
    {
        if (state != READY || place >= payments.size()) return false;
        const Payment& payment = payments[place];
        return payment.verified && (flags & ~STRICTEST_FLAGS) == 0 &&
               block.vtx[place].GetHash() == tx.GetHash() &&
               std::ranges::equal(
                   payment.signers, spent, [](const CKeyID& signer, const SpentOutput& input) {
                       return input.out->scriptPubKey == GetScriptForDestination(signer);
                   });
    }

    void Skip(size_t place) override
    {
        size_t begun = next;
        while (begun <= place && !next.compare_exchange_weak(begun, place + 1)) continue;
    }

private:
    enum { UNREAD, READING, READY, USELESS };

    struct Payment {
        std::atomic<bool> verified{false};
        std::vector<CKeyID> signers;  // of all inputs; fixed once it is verified
    };

    void Read()
    {
        bool passed = false;
        try {
            read(block);
            // The work was checked when the header came.
            CValidationState ignored;
            passed = block.GetHash() == hash && CheckBlock(block, height, ignored, false);
            if (passed && runsScripts) payments = std::vector<Payment>(block.vtx.size());
        } catch (const std::exception&) {
            passed = false;
        }
        block.fBlockChecked = passed;
        state = passed ? READY : USELESS;
        state.notify_all();
        if (payments.size() > 1) {
            scriptCheckQueue.AddSpare(shared_from_this(), nScriptCheckThreads - 1);
            scriptCheckQueue.CallWorkers(nScriptCheckThreads - 1);
        }
    }

    bool VerifyPart()
    {
        const size_t first = next.fetch_add(TRANSACTIONS_AT_A_TIME);
        const size_t last = std::min(first + TRANSACTIONS_AT_A_TIME, payments.size());
        for (size_t place = first; place < last; ++place) {
            payments[place].verified = Verify(block.vtx[place], payments[place].signers);
        }
        return last < payments.size();
    }

    static bool Verify(const CTransaction& tx, std::vector<CKeyID>& signers)
    {
        std::optional<SignatureHasher> hasher;
        if (tx.vin.size() > 1) hasher.emplace(tx);
        for (unsigned int in = 0; in < tx.vin.size(); ++in) {
            const std::optional<CKeyID> signer = FindSigner(tx, in, hasher ? &*hasher : nullptr);
            if (!signer) return false;
            signers.push_back(*signer);
        }
        return true;
    }

    const uint256 hash;
    const int height;
    const bool runsScripts;
    const size_t bytes;

    std::atomic<int> state{UNREAD};
    // Of the thread that reads; fixed once the state is READY.
    Reader read;
    CBlock block;
    std::vector<Payment> payments;  // empty when no script needs to run

    std::atomic<size_t> next{1};  // the first payment with which no thread has begun
};
}  // namespace

bool BlockAhead::HasRoom(size_t bytes)
{
    const std::lock_guard lock(waiting.mutex);
    return nScriptCheckThreads > 1 && waiting.bytes + bytes <= MAX_WAITING_BYTES;
}

std::shared_ptr<BlockAhead> BlockAhead::Begin(const CBlockIndex& index, size_t bytes, Reader read)
{
    if (!HasRoom(bytes)) return nullptr;
    std::shared_ptr<WaitingBlock> block;
    {
        const std::lock_guard lock(waiting.mutex);
        if (waiting.blocks.contains(index.GetBlockHash())) return nullptr;
        block = std::make_shared<WaitingBlock>(index, bytes, std::move(read));
        waiting.blocks[index.GetBlockHash()] = block;
        waiting.bytes += bytes;
    }
    scriptCheckQueue.AddSpare(block, 1);
    return block;
}

void BlockAhead::CallThread()
{
    scriptCheckQueue.CallWorkers(1);
}

std::shared_ptr<BlockAhead> BlockAhead::Find(const uint256& hash)
{
    const std::lock_guard lock(waiting.mutex);
    const auto found = waiting.blocks.find(hash);
    return found == waiting.blocks.end() ? nullptr : found->second.lock();
}
