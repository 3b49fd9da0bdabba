#pragma once

#include <atomic>
#include <limits>
#include <string>

class CConnman;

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
    // The client backs the wallet up when keys run low. Off where the windows do so.
    std::atomic<bool> fAutoBackups{true};

    // These never wait for cs_main or the wallet.
    // One line for the user; each call moves its dots on.
    std::string GetStatus();
    // The set of denominations of the current session; 0 without one.
    int GetSessionDenom() const;

    // These take cs_main and the wallet's lock.
    // One automatic step. It may connect, so the caller holds no lock.
    bool DoAutomaticDenominating(CConnman& connman, bool fDryRun = false);
    // Gives the wallet back the coins of the current session.
    void UnfreezeCoins();
    // Abandons the session and forgets the collateral and the masternodes that were used.
    void ResetPool();

    // Whether coins can be mixed at all.
    bool IsAvailable() const;
    // The next automatic step makes coins of every denomination again.
    void ClearSkippedDenominations();
};

extern CMixwellClient mixwellClient;
