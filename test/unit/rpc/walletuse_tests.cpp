#include "chain/chain.h"
#include "chain_commands.h"
#include "keys/address.h"
#include "keys/key.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "wallet/wallet.h"

namespace
{
// Commands of the node with a wallet in memory that owns the miner's key.
class WalletUse : public CommandTest
{
protected:
    WalletUse()
    {
        std::set<CKeyID> ids;
        chain.keys.GetKeys(ids);
        CKey key;
        chain.keys.GetKey(*ids.begin(), key);
        wallet.AddKeyPubKey(key, key.GetPubKey());
        id = *ids.begin();
        pwalletMain = &wallet;
    }
    ~WalletUse() { pwalletMain = nullptr; }

    static std::string Address(const CTxDestination& destination)
    {
        return '"' + CQuenaryAddress(destination).ToString() + '"';
    }

    CWallet wallet;
    CKeyID id;
};

TEST_F(WalletUse, WhatItKnowsOfAddresses)
{
    wallet.addressBook[id].name = "mine";
    const UniValue key = Run("validateaddress", Address(id));
    EXPECT_EQ(
        Keys(key),
        "isvalid address scriptPubKey ismine iswatchonly isscript pubkey iscompressed account ");
    EXPECT_TRUE(key["ismine"].get_bool());
    EXPECT_EQ(key["account"].get_str(), "mine");

    const UniValue shared = Run("createmultisig", "1,[" + Address(id) + "]");
    const auto bytes = ParseHex(shared["redeemScript"].get_str());
    const CScript redeem(bytes.begin(), bytes.end());
    wallet.AddCScript(redeem);
    const UniValue script = Run("validateaddress", Address(CScriptID(redeem)));
    EXPECT_EQ(Keys(script),
              "isvalid address scriptPubKey ismine iswatchonly isscript script hex addresses "
              "sigsrequired ");
    EXPECT_EQ(script["addresses"].write(), "[" + Address(id) + "]");
    EXPECT_EQ(Call("createmultisig", "1,[" + Address(CScriptID(redeem)) + "]"),
              "-1 " + shared["address"].get_str() + " does not refer to a key");
    const std::string stranger = Address(CKeyID());
    EXPECT_EQ(Call("createmultisig", "1,[" + stranger + "]"),
              "-1 no full public key for address " + stranger.substr(1, stranger.size() - 2));
}

TEST_F(WalletUse, ItsKeysSign)
{
    chain.Mine(101);
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1)));
    tx.vin[0].scriptSig.clear();
    const std::string hex = '"' + EncodeHexTx(tx) + '"';
    EXPECT_TRUE(Run("signrawtransaction", hex)["complete"].get_bool());
    EXPECT_FALSE(Run("signrawtransaction", hex + ",null,[]")["complete"].get_bool())
        << "only the given keys count";
}

TEST_F(WalletUse, Summary)
{
    const std::string first = "version protocolversion ";
    const std::string last = "paytxfee relayfee errors ";
    EXPECT_EQ(Keys(Run("getinfo")),
              first +
                  "walletversion balance locked_balance mixwell_balance blocks timeoffset proxy "
                  "difficulty testnet keypoololdest keypoolsize " +
                  last);
    pwalletMain = nullptr;
    EXPECT_EQ(Keys(Run("getinfo")), first + "blocks timeoffset proxy difficulty testnet " + last);
}
}  // namespace
