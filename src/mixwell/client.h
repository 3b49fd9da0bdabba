// The wallet's side of mixing: it splits the wallet's coins into denominations and mixes them with
// those of others, in sessions that masternodes run.
//
// The masternode is not trusted. It can waste time and take a collateral's fee, nothing more: the
// client signs once in a session, only a transaction that pays it in full, and to keys that it
// never asks to be paid to again. What it has signed for may be spent without its hearing of it.
#pragma once

#include "mixwell/keyholder.h"
#include "mixwell/session.h"
#include "util/options.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

class CBlockIndex;
class CConnman;
class CDataStream;
class CNode;
struct CompactTallyItem;
struct MixableCoin;
struct masternode_info_t;

// Keys left since the last automatic backup: with fewer than the first mixing stops, with fewer
// than the second a new backup is due.
inline constexpr int MIXING_KEYS_STOP = 50;
inline constexpr int MIXING_KEYS_WARNING = 100;

// Any thread may call. It works on pwalletMain, and does nothing on a masternode.
class CMixwellClient final : public CMixwellBase
{
public:
    // Settings. Written from the options at start-up, by the windows and by commands.
    // How many rounds each coin should go through, and how many whole coins to keep mixed.
    std::atomic<int> nMixwellRounds = DefaultOf<int64_t>("-mixwellrounds");
    std::atomic<int> nMixwellAmount = DefaultOf<int64_t>("-mixwellamount");
    std::atomic<int> nLiquidityProvider{0};         // not 0: only joins the sessions of others
    std::atomic<int> nBlocksToWait{1};              // after a success, unless the next is set
    std::atomic<bool> fMixwellMultiSession{false};  // several sessions within one block
    std::atomic<bool> fEnableMixwell{false};
    // The client backs the wallet up when keys run low. Off where the windows do so.
    std::atomic<bool> fAutoBackups{true};

    CMixwellClient() : CMixwellBase("CMixwellClient") {}

    // --- These never wait for cs_main or the wallet ---

    // One line for the user; each call moves its dots on.
    std::string GetStatus();
    // The set of denominations of the current session; 0 without one.
    int GetSessionDenom() const { return GetSnapshot().nSessionDenom; }
    bool IsCurrentMixingMasternode(const CService& addr) const;

    // --- These take cs_main and the wallet's lock ---

    // One automatic step: makes what is missing first, or asks for a session. It may connect, so
    // the caller holds no lock. A dry run only tells whether there is something to mix.
    bool DoAutomaticDenominating(CConnman& connman, bool fDryRun = false);
    // "ubq", "ubsu", "ubf" and "ubc".
    void ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                        CConnman& connman);
    // Due every second, whether mixing is on or not.
    void CheckTimeout();
    void UpdatedBlockTip(const CBlockIndex* tip);
    // Gives the wallet back the coins of the current session.
    void UnfreezeCoins();
    // Abandons the session and forgets the collateral and the masternodes that were used. Needed
    // before the wallet goes.
    void ResetPool();
    // The next automatic step makes coins of every denomination again.
    void ClearSkippedDenominations();

private:
    // How much an automatic step wants to mix.
    struct Need {
        CAmount nValueMin = 0;
        CAmount nBalanceNeedsAnonymized = 0;
        bool fCollateral = false;  // the wallet has no coin for one
    };

    // Unless a comment says "no lock", the caller of what follows holds a SessionLock.

    // --- client.cpp: the masternode's messages, and the end of a session ---

    void ProcessQueue(CNode& from, CDataStream& payload, CConnman& connman);  // no lock
    void ProcessStatusUpdate(const CNode& from, CDataStream& payload);
    void ProcessFinalTransaction(CNode& from, CDataStream& payload, CConnman& connman);
    void ProcessCompletion(const CNode& from, CDataStream& payload);
    bool IsFromMasternode(const CNode& from) const;
    bool IsForSession(const char* tag, int nMsgSessionID) const;
    bool CheckPoolStateUpdate(const MixingStatusUpdate& update);
    void CompletedTransaction(PoolMessage nMessageID);
    // Unfreezes the coins, returns the keys that the masternode has not seen, and leaves the client
    // idle.
    void EndSession();
    void FailSession(const std::string& reason);
    void NewBlock();  // no lock
    MixingSnapshot MakeSnapshot() const override;

    // --- entry.cpp: what the wallet puts into a session, and signs ---

    bool SubmitDenominate(CNode& to, CConnman& connman);
    // Nothing, with the reason, when these coins make no entry.
    std::optional<CUmbrixEntry> PrepareDenominate(const std::vector<MixableCoin>& coins,
                                                  int nMinRounds, int nMaxRounds,
                                                  std::string& strError);
    bool SendDenominate(const CUmbrixEntry& entry, CNode& to, CConnman& connman);
    void Freeze(const COutPoint& outpoint);
    bool SignFinalTransaction(const CTransaction& txFinal, CNode& to, CConnman& connman);

    // --- join.cpp: finding a session. No lock. ---

    bool JoinExistingQueue(const Need& need, CConnman& connman);
    bool StartNewQueue(const Need& need, CConnman& connman);
    bool FitsWallet(const CUmbrixQueue& queue, const Need& need) const;
    masternode_info_t DrawMasternode();
    bool AskForSeat(const COutPoint& masternode, CNode& node, int nDenom, CConnman& connman);

    // --- automatic.cpp: the automatic step ---

    bool CheckAutomaticBackup();  // no lock
    bool FindNeed(Need& need);
    // What the step answers when it ends here; nothing when all is ready for a session.
    std::optional<bool> PrepareSession(const Need& need, bool fDryRun, CConnman& connman);
    bool PrepareCollateral();
    void TrimMasternodesUsed();

    // --- denominate.cpp: the wallet's own transactions that mixing needs first ---

    bool CreateDenominated(bool fCreateMixingCollaterals, CConnman& connman);
    bool CreateDenominated(const CompactTallyItem& item, bool fCreateMixingCollaterals,
                           CConnman& connman);
    std::vector<CAmount> SplitIntoDenominations(CAmount nValueLeft);
    bool SkipsDenomination(CAmount nDenomination);
    bool MakeCollateralAmounts(CConnman& connman);
    bool MakeCollateralAmounts(const CompactTallyItem& item, bool fTryDenominated,
                               CConnman& connman);

    // --- status.cpp. With or without the lock. ---

    bool MustWaitForBlock() const;
    void SetAutoStatus(const std::string& text);
    // Sets the status and gives false.
    bool Refuse(const std::string& text);

    std::optional<MixingMasternode> infoMixingMasternode;
    int nEntriesCount = 0;  // as the masternode reported it
    bool fEntryAccepted = false;
    std::string strLastPoolMessage;
    CMutableTransaction txSessionCollateral;  // serves until it is spent
    CKeyHolderStorage sessionKeys;
    std::vector<COutPoint> vecFrozenOutpoints;  // by the client, not by the user
    std::vector<COutPoint> vecMasternodesUsed;  // the oldest first
    std::set<CAmount> setSkippedDenoms;

    std::atomic<bool> fStepRunning{false};
    std::atomic<int> nCachedBlockHeight{0};
    std::atomic<int> nLastSuccessBlock{0};
    std::atomic<int64_t> nTimeLastNewBlock{0};

    mutable std::mutex csStatus;  // a leaf, for the next two
    std::string strAutoStatus;
    int nStatusPhase = 0;
};

extern CMixwellClient mixwellClient;
