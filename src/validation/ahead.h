#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <vector>

class CBlock;
class CBlockIndex;
class CTransaction;
class uint256;
struct SpentOutput;

// A block that waits for its turn. Meanwhile idle script-check threads read it, check what needs no
// coins, and verify the signatures of its payments.
//
// All this is only a help. What no thread has begun with when the block is connected, or what did
// not pass, is done by the connecting thread, which also says what is wrong. The work ends when the
// last owner lets go.
class BlockAhead
{
public:
    // Fills the block from its bytes, or throws. Runs on another thread, possibly when its owner is
    // gone, and takes no lock under which another thread may wait for it.
    using Reader = std::function<void(CBlock&)>;

    virtual ~BlockAhead() = default;

    // Whether there are idle threads to count on, and room for a block of so many bytes: the memory
    // of all that wait is bounded.
    static bool HasRoom(size_t bytes);
    // The entry of a block whose header was accepted, and the number of its bytes. Null without
    // room, or when the block waits already. Needs cs_main.
    static std::shared_ptr<BlockAhead> Begin(const CBlockIndex& index, size_t bytes, Reader read);
    // For all that were begun since the last call: it takes as long as reading a small block.
    static void CallThread();
    // What was begun for a block and still has an owner.
    static std::shared_ptr<BlockAhead> Find(const uint256& hash);

    // The block once it has passed CheckBlock, as another owner. Waits for the thread that reads
    // it; null when there is none, or the bytes were not this block.
    virtual std::shared_ptr<const CBlock> Take() = 0;

    // Whether all inputs of the transaction at that place are known to satisfy the scripts of the
    // outputs that they spend, under these flags.
    virtual bool IsVerified(size_t place, const CTransaction& tx,
                            const std::vector<SpentOutput>& spent, unsigned int flags) const = 0;
    // The threads need not begin with the transactions up to that place any more.
    virtual void Skip(size_t place) = 0;
};
