// The way into message processing: from the connections and from validation.
#pragma once

#include "validation/signals.h"

class CConnman;
class CNodeSignals;

// From here on the messages of all peers are handled. Called before the connection manager starts,
// and taken back after it is gone.
void RegisterNodeSignals(CNodeSignals& signals);
void UnregisterNodeSignals(CNodeSignals& signals);

// Announces new tips to the peers, and tells them what was wrong with their blocks. There is one,
// which start-up registers with validation; it outlives the connection manager's threads.
class PeerLogicValidation final : public CValidationInterface
{
public:
    explicit PeerLogicValidation(CConnman* connman);

    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                         bool initialDownload) override;
    void BlockChecked(const CBlock& block, const CValidationState& state) override;

private:
    CConnman* const connman;
};
