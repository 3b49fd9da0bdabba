#pragma once

#include <functional>
#include <vector>

#include "chain/chain.h"
#include "util/random.h"

// A run of index entries whose last one has the given height; earlier heights may be missing.
class HeaderChain
{
public:
    HeaderChain(int count, int tipHeight, const std::function<void(CBlockIndex&)>& fill)
    {
        ++living;
        for (int height = tipHeight - count + 1; height <= tipHeight; ++height) {
            CBlockIndex* previous = entries.empty() ? nullptr : entries.back();
            CBlockIndex& entry = *entries.emplace_back(mapBlockIndex.Add(GetRandHash()));
            entry.pprev = previous;
            entry.nHeight = height;
            fill(entry);
        }
    }
    // The last one takes the entries of all with it.
    ~HeaderChain()
    {
        if (--living == 0) mapBlockIndex.clear();
    }
    HeaderChain(const HeaderChain&) = delete;
    HeaderChain& operator=(const HeaderChain&) = delete;

    CBlockIndex& Tip() { return *entries.back(); }
    CBlockIndex& operator[](int index) { return *entries[index]; }

private:
    static inline int living = 0;
    std::vector<CBlockIndex*> entries;
};
