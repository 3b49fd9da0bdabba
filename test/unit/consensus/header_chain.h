#pragma once

#include <deque>
#include <functional>

#include "chain/blockindex.h"

// A run of index entries whose last one has the given height; earlier heights may be missing.
class HeaderChain
{
public:
    HeaderChain(int count, int tipHeight, const std::function<void(CBlockIndex&)>& fill)
    {
        for (int height = tipHeight - count + 1; height <= tipHeight; ++height) {
            CBlockIndex* previous = entries.empty() ? nullptr : &entries.back();
            CBlockIndex& entry = entries.emplace_back();
            entry.pprev = previous;
            entry.nHeight = height;
            fill(entry);
        }
    }

    CBlockIndex& Tip() { return entries.back(); }
    CBlockIndex& operator[](int index) { return entries[index]; }

private:
    std::deque<CBlockIndex> entries;
};
