// Finished mixing transactions: how they enter the pool, and the records with which they travel.
// Any thread may call; the store's lock is a leaf.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "primitives/transaction.h"
#include "serialize/serialize.h"

class CBlock;
class CPubKey;
class CValidationState;

// A mixing transaction, signed by the masternode that built it: so it is relayed although it pays
// no fee.
class CUmbrixBroadcastTx
{
public:
    int32_t nMinedHeight = -1;  // memory only; -1 while it is in no block
    CTransaction tx;
    CTxIn masternodeVin;  // the masternode's collateral
    std::vector<unsigned char> vchSig;
    int64_t sigTime = 0;

    std::string GetSignedText() const;
    // Whether the owner of the masternode's key signed it.
    bool CheckSignature(const CPubKey& pubKeyMasternode) const;
    // Whether it lies so deep in a chain of this height that no peer asks for it.
    bool IsStale(int nHeight) const;

    SERIALIZATION_OP { READ_WRITE(self.tx, self.masternodeVin, self.vchSig, self.sigTime); }
};

enum class MixingOffer { FROM_PEER, OWN, DRY_RUN };
// Offers a transaction to the pool as if it paid a fee. The credit stays only with one that
// entered. The caller holds cs_main.
bool AcceptMixingTransaction(CValidationState& state, const CTransaction& tx, MixingOffer offer,
                             bool* missingInputs = nullptr);

bool HaveMixingBroadcast(const uint256& txid);
std::optional<CUmbrixBroadcastTx> FindMixingBroadcast(const uint256& txid);
// Keeps the record, unless there is one for its transaction.
void AddMixingBroadcast(const CUmbrixBroadcastTx& record);
// A transaction was mined, or with null is in no block. Takes cs_main.
void SyncMixingBroadcast(const CTransaction& tx, const CBlock* block);
// Forgets the stale records, and after an hour those that are neither mined nor in the pool. Takes
// cs_main.
void CheckMixingBroadcasts(int nHeight);
