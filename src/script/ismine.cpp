/*
 * Sorts an output script into spendable, watched or foreign. IsMine lets Solver split the script
 * into a type and its solutions, and IsSpendable then asks the key store for the private keys,
 * going at most one level down into a redeem script. The watch list is asked only when that fails,
 * so an output that is both spendable and watched gives MINE_SPENDABLE.
 */
#include "script/ismine.h"

#include "keys/pubkey.h"
#include "script/interpreter.h"
#include "script/keystore.h"
#include "script/sign.h"
#include "script/standard.h"

#include <algorithm>

namespace
{

using Solutions = std::vector<std::vector<unsigned char>>;

// A redeem script is itself never a script hash: such an output could never be spent.
bool IsSpendable(const CKeyStore& keystore, txnouttype type, const Solutions& solutions,
                 bool redeemScript = false)
{
    switch (type) {
        case TXOUT_PUBKEY:
            return keystore.HaveKey(CPubKey(solutions[0]).GetID());
        case TXOUT_PUBKEYHASH:
            return keystore.HaveKey(CKeyID(uint160(solutions[0])));
        case TXOUT_SCRIPTHASH: {
            CScript redeem;
            txnouttype redeemType;
            Solutions redeemSolutions;
            // The order matters: GetCScript fills in the script that Solver reads, and Solver
            // fills in what the recursion reads.
            return !redeemScript && keystore.GetCScript(CScriptID(uint160(solutions[0])), redeem) &&
                   Solver(redeem, redeemType, redeemSolutions) && HasMinimalPushes(redeem) &&
                   IsSpendable(keystore, redeemType, redeemSolutions, true);
        }
        case TXOUT_MULTISIG: {
            // Some of the keys may be enough to sign, but others could take the coins too.
            const Solutions keys(solutions.begin() + 1, solutions.end() - 1);
            // With two of three private keys HaveKeys gives 2, not 3, and the output does not
            // count as spendable.
            return HaveKeys(keys, keystore) == keys.size();
        }
        default:
            return false;
    }
}

}  // namespace

unsigned int HaveKeys(const std::vector<std::vector<unsigned char>>& pubkeys,
                      const CKeyStore& keystore)
{
    // A key that is listed twice counts twice, which keeps the result comparable with the size of
    // the list.
    return std::count_if(pubkeys.begin(), pubkeys.end(), [&](const auto& bytes) {
        return keystore.HaveKey(CPubKey(bytes).GetID());
    });
}

isminetype IsMine(const CKeyStore& keystore, const CScript& scriptPubKey)
{
    txnouttype type;
    Solutions solutions;
    const bool standard = Solver(scriptPubKey, type, solutions) && HasMinimalPushes(scriptPubKey);
    if (standard && IsSpendable(keystore, type, solutions)) return MINE_SPENDABLE;
    if (!keystore.HaveWatchOnly(scriptPubKey)) return MINE_NO;

    CScript scriptSig;
    // The dummy creator does without private keys, so success shows that everything else is known.
    // The built script is thrown away.
    return standard && ProduceSignature(DummySignatureCreator(&keystore), scriptPubKey, scriptSig)
               ? MINE_WATCH_SOLVABLE
               : MINE_WATCH_UNSOLVABLE;
}

isminetype IsMine(const CKeyStore& keystore, const CTxDestination& dest)
{
    return IsMine(keystore, GetScriptForDestination(dest));
}
