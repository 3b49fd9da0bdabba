#include "rpc/commands/transactions/multisig.h"

#include "keys/address.h"
#include "keys/pubkey.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "wallet/wallet.h"

#include <univalue.h>

#include <stdexcept>

static CPubKey FindPubKey(const std::string& text)
{
    const CQuenaryAddress address(text);
    if (pwalletMain && address.IsValid()) {
        CKeyID id;
        if (!address.GetKeyID(id)) throw std::runtime_error(text + " does not refer to a key");
        CPubKey key;
        if (!pwalletMain->GetPubKey(id, key)) {
            throw std::runtime_error("no full public key for address " + text);
        }
        return key;
    }
    return IsHex(text) ? CPubKey(ParseHex(text)) : CPubKey();
}

CScript _createmultisig_redeemScript(const UniValue& params)
{
    constexpr size_t MOST_KEYS = 16;
    constexpr size_t MOST_SCRIPT_BYTES = 520;

    const int required = params[0].get_int();
    const std::vector<UniValue>& texts = params[1].get_array().getValues();
    if (required < 1) {
        throw std::runtime_error(
            "a multisignature address must require at least one key to redeem");
    }
    if (texts.size() < static_cast<size_t>(required)) {
        throw std::runtime_error(tinyformat::format(
            "not enough keys supplied (got %u keys, but need at least %d to redeem)", texts.size(),
            required));
    }
    if (texts.size() > MOST_KEYS) {
        throw std::runtime_error(
            "Number of addresses involved in the multisignature address creation > 16\n"
            "Reduce the number");
    }
    std::vector<CPubKey> keys;
    for (const UniValue& text : texts) {
        keys.push_back(FindPubKey(text.get_str()));
        if (!keys.back().IsFullyValid()) {
            throw std::runtime_error(" Invalid public key: " + text.get_str());
        }
    }
    const CScript script = GetScriptForMultisig(required, keys);
    if (script.size() > MOST_SCRIPT_BYTES) {
        throw std::runtime_error(tinyformat::format("redeemScript exceeds size limit: %d > %d",
                                                    script.size(), MOST_SCRIPT_BYTES));
    }
    return script;
}
