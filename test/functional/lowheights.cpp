// Makes kovad-lowheights of kovad: in force before main, and until the program ends.
//
//   KOVA_TEST_MINED      set: every block is mined, so that a chain needs no masternodes
//   KOVA_TEST_DELAY      so many more blocks are mined before the switch; a multiple of 90
//   KOVA_TEST_EXACT      the height from which the exact rules of the chain hold; from the start
//                        without it
//   KOVA_TEST_SPORK_KEY  the public spork key, in hexadecimal
//   KOVA_TEST_OFFICIAL   the collaterals of the official masternodes: "TXID INDEX TXID INDEX ..."
//   KOVA_TEST_KILL       a number: the node dies when it is about to write for so many times
//
// It has six commands more. "killatwrite N" does the same, counted from then on. "setclock N" sets
// the node's clock N seconds ahead of the real one, which mock time cannot. "whoseturn TIME"
// names the masternode that may give the tip a block of that time. "cheat TIME" makes this node's
// masternode sign a block of that time on the tip, whosever turn it is, and gives the block in
// hexadecimal; "cheat TIME KEY" signs it with a key that no masternode has. The node follows its
// own while it is not synchronised. "takeblock HEX" brings one to a node, as a peer would. "endlock
// TXID N" makes this node take the lock of an output as ended.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "jpos/assembler.h"
#include "jpos/signature.h"
#include "jpos/turns.h"
#include "keys/message_signer.h"
#include "masternode/local.h"
#include "rpc/server.h"
#include "script/hex_text.h"
#include "serialize/streams.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/dayclock.h"
#include "support/heights.h"
#include "support/killatwrite.h"
#include "util/strencodings.h"
#include "util/version.h"
#include "validation/accept.h"

#include <univalue.h>

#include <cstdlib>
#include <sstream>
#include <stdexcept>

static SwitchHeights FromEnvironment()
{
    SwitchHeights heights = std::getenv("KOVA_TEST_MINED") ? MinedHeights() : LowHeights();
    if (const char* delay = std::getenv("KOVA_TEST_DELAY")) {
        for (int* height : {&heights.startJpos, &heights.forbidOldVersion, &heights.adjustReward,
                            &heights.lastMinedSuperblock, &heights.firstProducedSuperblock}) {
            *height += std::atoi(delay);
        }
    }
    if (const char* exact = std::getenv("KOVA_TEST_EXACT")) heights.exactRules = std::atoi(exact);
    if (const char* key = std::getenv("KOVA_TEST_SPORK_KEY")) heights.sporkKey = key;
    if (const char* official = std::getenv("KOVA_TEST_OFFICIAL")) {
        std::istringstream words(official);
        std::string txid;
        for (uint32_t n; words >> txid >> n;) heights.official.push_back({uint256S(txid), n});
    }
    if (const char* kill = std::getenv("KOVA_TEST_KILL")) KillAtWrite(std::atoi(kill));
    return heights;
}

static const ScopedHeights lowHeights(FromEnvironment());

static UniValue whoseturn(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) throw std::runtime_error("whoseturn time\n");
    const int64_t time = params[0].get_int64();
    LOCK(cs_main);
    const JposLoop loop = jposTurns.GetLoop(*chainActive.Tip(), time);
    const int64_t slot = loop.SlotAt(time);
    return loop.producers.empty() || slot < 0 ? "" : loop.producers[loop.SeatOf(slot)].strAddress;
}

static UniValue cheat(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() > 2) throw std::runtime_error("cheat time ( key )\n");
    CKey key = activeMasternode.privKeyMasternode;
    CPubKey pubKey = activeMasternode.pubKeyMasternode;
    if (params.size() == 2 &&
        !CMessageSigner::GetKeysFromSecret(params[1].get_str(), key, pubKey)) {
        throw std::runtime_error("this is no key");
    }
    const auto assembled = CreateNewBlock(Params(), CScript());
    if (!assembled) throw std::runtime_error("this node has no masternode");
    CBlock& block = assembled->block;
    block.nTime = params[0].get_int64();
    block.nNonce = g_nMasternodeCanBeSelectedTime + 1;
    JposProducer producer;
    producer.strKeyID = pubKey.GetID().ToString();
    const CBlockIndex* prev;
    {
        LOCK(cs_main);
        prev = chainActive.Tip();
    }
    if (!CoinBaseAddJPosExtraData(block, *prev, producer, key)) {
        throw std::runtime_error("the block cannot be signed");
    }
    ProcessNewBlock(Params(), block, true, nullptr, nullptr);
    CDataStream bytes(SER_NETWORK, PROTOCOL_VERSION);
    bytes << block;
    return HexStr(bytes.begin(), bytes.end());
}

static UniValue takeblock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) throw std::runtime_error("takeblock hex\n");
    CBlock block;
    return DecodeHexBlk(block, params[0].get_str()) &&
           ProcessNewBlock(Params(), block, true, nullptr, nullptr);
}

static UniValue endlock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) throw std::runtime_error("endlock txid n\n");
    // Longer than any lock may be, which therefore locks nothing.
    constexpr int64_t TOO_LONG = 20'000'000;
    LOCK(cs_main);
    auto coins = pcoinsTip->ModifyCoins(uint256S(params[0].get_str()));
    coins->vout.at(params[1].get_int()).nUnlockedHeight = TOO_LONG;
    return UniValue();
}

static UniValue killatwrite(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) throw std::runtime_error("killatwrite n\n");
    KillAtWrite(params[0].get_int());
    return UniValue();
}

static UniValue setclock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) throw std::runtime_error("setclock n\n");
    SetDayClock(params[0].get_int64());
    return UniValue();
}

static const CRPCCommand commands[] = {
    {"hidden", "whoseturn", whoseturn, true, {.json = At(0)}},
    {"hidden", "cheat", cheat, true, {.json = At(0)}},
    {"hidden", "takeblock", takeblock, true},
    {"hidden", "endlock", endlock, true, {.json = At(1)}},
    {"hidden", "killatwrite", killatwrite, true, {.json = At(0)}},
    {"hidden", "setclock", setclock, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
