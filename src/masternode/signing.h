// The signatures under masternode messages, all of which sign a text.
#pragma once

#include <string>
#include <vector>

class CKey;
class CPubKey;

// Signs, and verifies the result with the public key that others will use. A failure is logged as
// "<caller> -- SignMessage() failed" or "<caller> -- VerifyMessage() failed, error: ...".
bool SignAndVerify(const char* caller, const std::string& text, const CKey& key,
                   const CPubKey& pubkey, std::vector<unsigned char>& signature);
