#include "support/chainstate.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "validation/disk/blockfiles.h"

#include <cstring>

ChainState ChainState::Now()
{
    LOCK(cs_main);
    ChainState state;
    if (chainActive.Tip()) state.tip = chainActive.Tip()->GetBlockHash();

    // Stale blocks too: nothing of them may be left.
    for (const CBlockIndex& index : mapBlockIndex) {
        CBlock block;
        if (!(index.nStatus & BLOCK_HAVE_DATA) ||
            !ReadBlockFromDisk(block, &index, Params().GetConsensus())) {
            continue;
        }
        for (const CTransaction& tx : block.vtx) {
            const CCoins* coins = pcoinsTip->AccessCoins(tx.GetHash());
            if (coins && !coins->IsFullySpent()) {
                state.coins[tx.GetHash()] = db_detail::Encode(*coins);
            }
        }
    }

    // Our own records have texts in front, behind their length. Transactions and times of stale
    // blocks can still be looked up, the tree of blocks only grows, and from which height on payees
    // are recorded is noted once for all.
    const std::string payeeStart = db_detail::Encode(std::string("localstartsavepayee_height"));
    const auto it = pblocktree->NewIterator();
    for (it->SeekToFirst(); it->Valid(); it->Next()) {
        db_detail::Raw key, value;
        it->GetKey(key);
        it->GetValue(value);
        if (key.bytes == payeeStart) continue;
        if (key.bytes[0] < 0x20 || std::strchr("apu", key.bytes[0])) {
            state.records[key.bytes] = value.bytes;
        }
    }
    return state;
}
