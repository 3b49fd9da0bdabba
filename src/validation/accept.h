#pragma once

#include <optional>
#include <vector>

class CBlock;
class CBlockHeader;
class CBlockIndex;
class CChainParams;
class CValidationState;
struct CDiskBlockPos;

// The ways by which headers and blocks come in.

// Written from the options at start-up, before the threads that read it exist.
inline bool fCheckpointsEnabled = true;

// A masternode's header costs nothing to make. The node therefore takes only a few for each height
// without a look at their blocks. The next one fails with the code
// REJECT_INTERNAL_NEEDS_BLOCK and no score: ask the peer for the whole block, which shows who
// produced it.
bool ProcessNewBlockHeaders(const std::vector<CBlockHeader>& headers, CValidationState& state,
                            const CChainParams& params, CBlockIndex** last = nullptr);
// Checks and stores a block and follows the best chain. True also for a block that is valid but not
// wanted. With a position the block is already stored there. The caller does not hold cs_main.
bool ProcessNewBlock(const CChainParams& params, const CBlock& block, bool forceProcessing,
                     const CDiskBlockPos* pos, bool* newBlock = nullptr);
// The same for a block that NeedsTransactions() has judged by its header.
bool ProcessUnreadBlock(const CChainParams& params, const CBlockHeader& header,
                        const CValidationState& state);

// These need cs_main.

// Whether a block from outside is worth reading: to take its transactions apart costs far more than
// to send them. If not, its header tells all, and the state what is wrong with it, if anything.
bool NeedsTransactions(const CBlockHeader& header, CValidationState& state,
                       const CChainParams& params, bool requested);

// One header, or one block, which is stored when it is sound as far as that can be told without its
// coins. True also when it is known or not wanted; newBlock tells that it was neither, even if it
// was refused then. The entry is given with a failure, too, if there is one.
bool AcceptBlockHeader(const CBlockHeader& header, CValidationState& state,
                       const CChainParams& params, CBlockIndex** index = nullptr);
bool AcceptBlock(const CBlock& block, CValidationState& state, const CChainParams& params,
                 CBlockIndex** index, bool requested, const CDiskBlockPos* pos, bool* newBlock);
// The block's data lies at that place from now on. Those that waited for it may become the tip.
bool ReceivedBlockTransactions(const CBlock& block, CValidationState& state, CBlockIndex* index,
                               const CDiskBlockPos& pos);
// Tests a block that is not stored, on top of the tip.
bool TestBlockValidity(CValidationState& state, const CChainParams& params, const CBlock& block,
                       CBlockIndex* prev, bool checkPOW = true, bool checkMerkleRoot = true);

// The height of a new block, when the node takes no more headers there without their blocks. Such a
// block is dropped unless it was requested or becomes the tip, and no part of the network may be
// asked for more than a few.
std::optional<int> GetOverfullHeight(const CBlockHeader& header);

// Announces the best header when it changed. Without cs_main.
void NotifyHeaderTip();
