#include "storage/outputs.h"

#include "consensus/chainrules.h"
#include "crypto/hash.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "script/standard.h"
#include "storage/coins.h"

#include <algorithm>

bool GetTxOutAddress(const CTxOut& out, std::string* address)
{
    CTxDestination destination;
    if (!ExtractDestination(out.scriptPubKey, destination)) return false;
    const CQuenaryAddress text(destination);
    if (!text.IsValid()) return false;
    if (address) *address = text.ToString();
    return true;
}

AddressType GetAddressKey(const CScript& script, uint160& hash)
{
    const auto bytes = script.begin();
    if (script.IsPayToScriptHash()) {
        std::copy_n(bytes + 2, uint160::size(), hash.begin());
        return ADDRESS_SCRIPT_HASH;
    }
    if (script.IsPayToPublicKeyHash()) {
        std::copy_n(bytes + 3, uint160::size(), hash.begin());
        return ADDRESS_KEY_HASH;
    }
    if (script.IsPayToPublicKey()) {
        hash = Hash160(bytes + 1, script.end() - 1);
        return ADDRESS_KEY_HASH;
    }
    return ADDRESS_NONE;
}

bool IsCandyClaim(const CTxIn& in, const CCoinsViewCache& view)
{
    if (!in.scriptSig.empty()) return false;
    const CCoins* coins = view.AccessCoins(in.prevout.hash);
    return coins && coins->IsAvailable(in.prevout.n) && IsCandyClaim(in, coins->vout[in.prevout.n]);
}

bool IsCandyClaim(const CTxIn& in, const CTxOut& spent)
{
    std::string address;
    return in.scriptSig.empty() && GetPayloadClass(spent) == PAYLOAD_PUT_CANDY &&
           GetTxOutAddress(spent, &address) && address == OnSelectedNetwork(g_strPutCandyAddress);
}

bool FindSpentOutputs(const CTransaction& tx, const CCoinsViewCache& view,
                      std::vector<SpentOutput>& spent)
{
    spent.clear();
    if (tx.IsCoinBase()) return true;
    for (const CTxIn& in : tx.vin) {
        const CCoins* coins = view.AccessCoins(in.prevout.hash);
        if (!coins || !coins->IsAvailable(in.prevout.n)) return false;
        spent.push_back(
            {&coins->vout[in.prevout.n], coins->nHeight, IsCandyClaim(in, view), coins->nVersion});
    }
    return true;
}
