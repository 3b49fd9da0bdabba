// The signatures under masternode messages, all of which sign a text.
#pragma once

#include "util/uint256.h"

#include <string>
#include <vector>

class CKey;
class CPubKey;

// Signs, and verifies the result with the public key that others will use. A failure is logged as
// "<caller> -- SignMessage() failed" or "<caller> -- VerifyMessage() failed, error: ...".
bool SignAndVerify(const char* caller, const std::string& text, const CKey& key,
                   const CPubKey& pubkey, std::vector<unsigned char>& signature);

// Verifies a message's signature and remembers what passed last. A handler verifies before it takes
// any lock, and the same question under the locks then costs a hash. Guarded like its message.
class SignatureMemo
{
public:
    bool Verify(const CPubKey& pubkey, const std::vector<unsigned char>& signature,
                const std::string& text, std::string& error) const;

private:
    mutable uint256 passed;  // the hash of key, signature and text
};
