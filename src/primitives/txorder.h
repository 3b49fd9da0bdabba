// The order in which transactions list their inputs and outputs when their makers want it to tell
// nothing: everybody who builds the same transaction gets the same one.
#pragma once

class CTxIn;
class CTxOut;

// By the transaction spent, in the order of the ids as they are displayed, then by the output.
struct CompareInputBIP69 {
    bool operator()(const CTxIn& a, const CTxIn& b) const;
};

// By value, then by script: a shorter one first. Locks and payloads do not matter.
struct CompareOutputBIP69 {
    bool operator()(const CTxOut& a, const CTxOut& b) const;
};
