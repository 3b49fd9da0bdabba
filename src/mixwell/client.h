#pragma once

#include <atomic>
#include <limits>

// Mixes the wallet's coins with those of others, in sessions that masternodes run. Here stands what
// the wallet asks of it.
class CMixwellClient
{
public:
    // Settings. Written from the options at start-up, by the windows and by commands.
    std::atomic<int> nMixwellRounds{2};     // how many rounds each coin should go through
    std::atomic<int> nMixwellAmount{1000};  // whole coins to keep mixed
    std::atomic<bool> fEnableMixwell{false};
    std::atomic<bool> fMixwellMultiSession{false};  // several sessions within one block
    // The height at which the windows last worked out the progress; any other makes them do so.
    std::atomic<int> nCachedNumBlocks{std::numeric_limits<int>::max()};

    // Whether coins can be mixed at all.
    bool IsAvailable() const;
    // The next automatic step makes coins of every denomination again.
    void ClearSkippedDenominations();
};

extern CMixwellClient mixwellClient;
