#pragma once

#include "keys/destination.h"
#include "script/keystore.h"

#include <vector>

// Collects the ids of the keys of a store that a script involves, those of its redeem script
// included.
class CAffectedKeysVisitor
{
public:
    CAffectedKeysVisitor(const CKeyStore& keystore, std::vector<CKeyID>& vKeys)
        : keystore(keystore), vKeys(vKeys)
    {
    }

    void Process(const CScript& script);

private:
    const CKeyStore& keystore;
    std::vector<CKeyID>& vKeys;
};
