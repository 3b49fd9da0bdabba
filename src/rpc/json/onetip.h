#pragma once

#include "chain/chain.h"

// What read() finds while the active chain has one tip, for answers that take long and whose parts
// must fit together. Without cs_main, unless a block comes meanwhile: then it reads again and the
// next block waits.
template <typename Read>
auto ReadAtOneTip(const Read& read)
{
    const CBlockIndex* const tip = [] {
        LOCK(cs_main);
        return chainActive.Tip();
    }();
    auto found = read();
    LOCK(cs_main);
    if (chainActive.Tip() != tip) found = read();
    return found;
}
