// The masternode's side of mixing: it runs one session at a time.
//
// Wallets buy their seats with a collateral transaction, which is published when they hold the
// session up. Nobody without a seat can change a session, and no refusal ends one.
#pragma once

#include "mixwell/session.h"

#include <optional>
#include <string>
#include <vector>

class CConnman;
class CDataStream;
class CNode;

// The public operations take cs_main and the wallet's lock, and do nothing on other nodes.
class CMixwellServer final : public CMixwellBase
{
public:
    CMixwellServer() : CMixwellBase("CMixwellServer") {}

    // "uba", "ubq", "ubi" and "ubs".
    void ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                        CConnman& connman);

    // Both are due every second.
    // Ends a session that stands still, and may charge the wallets that are to blame.
    void CheckTimeout(CConnman& connman);
    // Asks for the entries once all seats are taken.
    void CheckForCompleteQueue(CConnman& connman);

private:
    struct Seat {
        CService addr;
        CTransaction txCollateral;
        // Told to give the session up, for a reason that may not be its own: not to blame for
        // doing so.
        bool fSentAway = false;
    };
    // Nothing when all is well.
    using Refusal = std::optional<PoolMessage>;

    // --- server.cpp: seats, entries and signatures come in ---

    void ProcessAccept(CNode& from, CDataStream& payload, CConnman& connman);
    Refusal Admit(const CNode& from, int nDenom, const CTransaction& txCollateral,
                  CConnman& connman);
    Refusal CheckDenomAndCollateral(int nDenom, const CTransaction& txCollateral) const;
    Refusal CreateNewSession(int nDenom, const Seat& seat, CConnman& connman);
    Refusal AddUserToExistingSession(int nDenom, const Seat& seat);
    CUmbrixQueue MakeAnnouncement(bool fReady) const;

    void ProcessEntry(CNode& from, CDataStream& payload, CConnman& connman);
    void RefuseEntry(CNode& from, PoolMessage reason, CConnman& connman);
    Refusal CheckEntry(const CUmbrixEntry& entry) const;
    bool IsOutputsCompatibleWithSessionDenom(const std::vector<CTxOut>& outputs) const;
    Refusal AddEntry(const CUmbrixEntry& entry);

    void ProcessSignatures(CNode& from, CDataStream& payload, CConnman& connman);
    bool AddScriptSig(CUmbrixEntry& entry, const CTxIn& txin);
    bool IsInputScriptSigValid(size_t nIndex, const CScript& scriptSig) const;

    bool IsSessionFull() const;
    const CUmbrixEntry* FindEntry(const Seat& seat) const;
    void PushStatus(CNode& to, PoolStatusUpdate status, PoolMessage message,
                    CConnman& connman) const;
    // To all wallets that have sent an entry. Sends them away when one of them has gone.
    void RelayStatus(CConnman& connman);
    void SetNull();

    // --- finaltx.cpp: the joint transaction ---

    void CheckPool(CConnman& connman);
    void CreateFinalTransaction(CConnman& connman);
    void CommitFinalTransaction(CConnman& connman);
    void RelayCompletedTransaction(PoolMessage message, CConnman& connman) const;

    // --- charges.cpp: time-outs, and who pays for them ---

    std::vector<const Seat*> FindOffenders() const;
    void ChargeFees(CConnman& connman) const;
    void ChargeRandomFees(CConnman& connman) const;

    std::vector<Seat> vecSeats;  // in the order of admission
    CMutableTransaction finalMutableTransaction;
};

extern CMixwellServer mixwellServer;
