#pragma once

#include <cstdint>
#include <vector>

#include "primitives/transaction.h"
#include "serialize/serialize.h"

class CDataStream;
class CPubKey;

// A mixing transaction, signed by the masternode that built it: so it is relayed although it pays
// no fee.
class CUmbrixBroadcastTx
{
public:
    CTransaction tx;
    CTxIn masternodeVin;  // the masternode's collateral
    std::vector<unsigned char> vchSig;
    int64_t sigTime = 0;

    // Whether the owner of the masternode's key signed it.
    bool CheckSignature(const CPubKey& pubKeyMasternode) const;

    SERIALIZATION_OP { READ_WRITE(self.tx, self.masternodeVin, self.vchSig, self.sigTime); }
};

// Appends the record of a transaction to the stream; false when there is none. Any thread may call.
bool GetMixingBroadcast(const uint256& txid, CDataStream& record);
// Keeps the record, unless there is one for its transaction.
void AddMixingBroadcast(const CUmbrixBroadcastTx& record);
