// What the indexes, the pool and the rules all ask about an output.
#pragma once

#include "storage/indexrecords.h"

#include <string>
#include <vector>

class CCoinsViewCache;
class CScript;
class CTransaction;
class CTxIn;
class CTxOut;

// The address that an output pays to; false when its script has none.
bool GetTxOutAddress(const CTxOut& out, std::string* address = nullptr);
// Whom a script pays, as the address and spent indexes name it; ADDRESS_NONE for other scripts.
AddressType GetAddressKey(const CScript& script, uint160& hash);

// Whether the input claims candy: it refers to a put-candy output at the fixed address with an
// empty signature script. Such an input spends nothing, runs no script and leaves no undo record.
bool IsCandyClaim(const CTxIn& in, const CCoinsViewCache& view);
// The same for a caller that has the output.
bool IsCandyClaim(const CTxIn& in, const CTxOut& spent);

// An output that an input refers to. Found once in the view and shared by all checks of the
// transaction; valid until the view changes.
struct SpentOutput {
    const CTxOut* out = nullptr;
    int nHeight = 0;           // of the block that made it
    bool fCandyClaim = false;  // the output stays unspent
    int nTxVersion = 0;        // of the transaction that made it
};

// One for each input in order, none for a coinbase. False when an output is missing or spent.
bool FindSpentOutputs(const CTransaction& tx, const CCoinsViewCache& view,
                      std::vector<SpentOutput>& spent);
