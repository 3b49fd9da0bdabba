// Work for outside miners: the template of the next block, and the block that they made of it.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/limits.h"
#include "consensus/pow.h"
#include "consensus/sporkhooks.h"
#include "consensus/superblocks.h"
#include "consensus/validation_state.h"
#include "jpos/assembler.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "rpc/caller.h"
#include "rpc/commands/mining/mining.h"
#include "rpc/commands/node/connman.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "util/options.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "util/tinyformat.h"
#include "validation/accept.h"
#include "validation/globals.h"
#include "validation/payeehooks.h"
#include "validation/signals.h"
#include "validation/tip.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <set>
#include <stdexcept>

namespace
{
constexpr int64_t SECONDS_BETWEEN_REBUILDS = 5;
constexpr std::chrono::seconds LONG_POLL_TIME{60};
constexpr std::chrono::seconds LONG_POLL_STEP{10};
constexpr std::chrono::seconds CALLER_CHECK_STEP{1};
constexpr size_t HASH_DIGITS = 64;

// The template that all callers share until the chain or the pool moves on. Guarded by cs_main.
struct CachedTemplate {
    std::unique_ptr<CNewBlockTemplate> blockTemplate;
    UniValue transactions;  // as the answer shows them
    unsigned int poolUpdates = 0;
    int64_t time = 0;
} cached;

UniValue Bip22ResultFromState(const CValidationState& state)
{
    const std::string& reason = state.GetRejectReason();
    if (state.IsValid()) return NullUniValue;
    if (state.IsError()) throw JSONRPCError(RPC_VERIFY_ERROR, reason);
    if (state.IsInvalid()) return reason.empty() ? "rejected" : reason;
    return "valid?";
}

// What is known of a block whose header is in the index.
const char* DescribeDuplicate(const CBlockIndex* index)
{
    if (index->IsValid(BLOCK_VALID_SCRIPTS)) return "duplicate";
    return index->nStatus & BLOCK_FAILED_MASK ? "duplicate-invalid" : "duplicate-inconclusive";
}

UniValue CheckProposal(const UniValue& data)
{
    if (!data.isStr()) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Missing data String key for proposal");
    }
    CBlock block;
    if (!DecodeHexBlk(block, data.get_str())) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "Block decode failed");
    }
    if (const CBlockIndex* index = LookupBlockIndex(block.GetHash())) {
        return DescribeDuplicate(index);
    }
    CBlockIndex* tip = chainActive.Tip();
    if (block.hashPrevBlock != tip->GetBlockHash()) return "inconclusive-not-best-prevblk";
    CValidationState state;
    TestBlockValidity(state, Params(), block, tip, false, true);
    return Bip22ResultFromState(state);
}

// Whether this node knows enough to say what the next block must look like.
void RequireSynchronised()
{
    const int nextHeight = chainActive.Height() + 1;
    if (EnsureConnman().GetNodeCount(CConnman::CONNECTIONS_ALL) == 0) {
        throw JSONRPCError(RPC_CLIENT_NOT_CONNECTED, "Kova Core is not connected!");
    }
    if (IsInitialBlockDownload()) {
        throw JSONRPCError(RPC_CLIENT_IN_INITIAL_DOWNLOAD, "Kova Core is downloading blocks...");
    }
    CScript payee;
    if (IsSporkActive(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT) && !IsWinnersListSynced() &&
        !GetBlockPayee(nextHeight, payee)) {
        throw JSONRPCError(RPC_CLIENT_IN_INITIAL_DOWNLOAD,
                           "Kova Core is downloading masternode winners...");
    }
    if (IsSporkActive(SPORK_9_SUPERBLOCKS_ENABLED) && !IsFullySynced() &&
        IsSuperblockHeight(nextHeight)) {
        throw JSONRPCError(RPC_CLIENT_IN_INITIAL_DOWNLOAD, "Kova Core is syncing with network...");
    }
}

// Waiting callers keep their worker threads, so one thread always stays free for others.
class WaitingCaller
{
public:
    WaitingCaller() : fMayWait(++waiting < GetNumberOption("-rpcthreads")) {}
    ~WaitingCaller() { --waiting; }
    bool MayWait() const { return fMayWait; }

private:
    static inline std::atomic<int> waiting{0};
    const bool fMayWait;
};

// Returns when the chain has another tip than the watched one, or when the pool changed and some
// time has passed, or when the client has left. The caller does not hold cs_main.
void WaitForNews(const uint256& watchedTip, unsigned int watchedUpdates)
{
    const WaitingCaller caller;
    if (!caller.MayWait()) return;
    auto poolCheck = std::chrono::steady_clock::now() + LONG_POLL_TIME;
    std::unique_lock lock(csBestBlock);
    while (hashBestBlock == watchedTip && IsRPCRunning()) {
        if (cvBlockChange.wait_for(lock, CALLER_CHECK_STEP) == std::cv_status::no_timeout) continue;
        // The pool's lock comes before this one.
        lock.unlock();
        bool done = IsRPCCallerGone();
        if (std::chrono::steady_clock::now() >= poolCheck) {
            done |= mempool.GetTransactionsUpdated() != watchedUpdates;
            poolCheck += LONG_POLL_STEP;
        }
        lock.lock();
        if (done) break;
    }
}

void LongPoll(const UniValue& id, std::unique_lock<CCriticalSection>& mainLock)
{
    uint256 watchedTip = chainActive.Tip()->GetBlockHash();
    unsigned int watchedUpdates = cached.poolUpdates;
    if (id.isStr()) {
        const std::string& text = id.get_str();
        if (text.size() < HASH_DIGITS) throw std::runtime_error("longpollid is too short");
        watchedTip.SetHex(text.substr(0, HASH_DIGITS));
        watchedUpdates = atoi64(text.substr(HASH_DIGITS));
    }
    mainLock.unlock();
    WaitForNews(watchedTip, watchedUpdates);
    mainLock.lock();
    if (!IsRPCRunning()) throw JSONRPCError(RPC_CLIENT_NOT_CONNECTED, "Shutting down");
}

UniValue TransactionsToJSON(const CNewBlockTemplate& blockTemplate)
{
    UniValue result(UniValue::VARR);
    std::map<uint256, int> numbers;
    for (size_t i = 0; i < blockTemplate.block.vtx.size(); ++i) {
        const CTransaction& tx = blockTemplate.block.vtx[i];
        numbers[tx.GetHash()] = i;
        if (tx.IsCoinBase()) continue;
        UniValue depends(UniValue::VARR);
        for (const CTxIn& in : tx.vin) {
            const auto parent = numbers.find(in.prevout.hash);
            if (parent != numbers.end()) depends.push_back(parent->second);
        }
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "data", EncodeHexTx(tx));
        PushKey(entry, "hash", tx.GetHash().GetHex());
        PushKey(entry, "depends", depends);
        PushKey(entry, "fee", blockTemplate.vTxFees[i]);
        PushKey(entry, "sigops", blockTemplate.vTxSigOps[i]);
        result.push_back(entry);
    }
    return result;
}

void RefreshTemplate()
{
    const unsigned int poolUpdates = mempool.GetTransactionsUpdated();
    const bool onTip = cached.blockTemplate && cached.blockTemplate->block.hashPrevBlock ==
                                                   chainActive.Tip()->GetBlockHash();
    const int64_t now = GetSteadyTime();
    if (onTip &&
        (poolUpdates == cached.poolUpdates || now - cached.time <= SECONDS_BETWEEN_REBUILDS)) {
        return;
    }
    cached.blockTemplate.reset();
    cached.poolUpdates = poolUpdates;
    cached.time = now;
    auto blockTemplate = CreateNewBlock(Params(), CScript() << OP_1);
    if (!blockTemplate) throw JSONRPCError(RPC_OUT_OF_MEMORY, "Out of memory");
    cached.transactions = TransactionsToJSON(*blockTemplate);
    cached.blockTemplate = std::move(blockTemplate);
}

// The rules of the next block, and the signals for those to come, which the block's version takes.
struct Rules {
    UniValue active{UniValue::VARR};
    UniValue available{UniValue::VOBJ};
};

Rules ChooseRules(CBlock& block, const CBlockIndex* tip, const std::set<std::string>& clientRules)
{
    const Consensus::Params& params = Params().GetConsensus();
    Rules rules;
    for (int i = 0; i < Consensus::DEPLOY_COUNT; ++i) {
        const auto pos = static_cast<Consensus::DeploymentPos>(i);
        const DeploymentInfo& info = VersionBitsDeploymentInfo[pos];
        const std::string name = (info.fForceInTemplate ? "" : "!") + std::string(info.name);
        const bool supported = info.fForceInTemplate || clientRules.contains(info.name);
        const ThresholdState state = VersionBitsState(tip, params, pos, versionbitscache);
        const int32_t mask = VersionBitsMask(params, pos);
        if (state == THRESHOLD_LOCKED_IN) block.nVersion |= mask;
        if (state == THRESHOLD_LOCKED_IN || state == THRESHOLD_STARTED) {
            PushKey(rules.available, name, params.vDeploy[pos].nBit);
            if (!supported) block.nVersion &= ~mask;
        } else if (state == THRESHOLD_ACTIVE) {
            rules.active.push_back(name);
            if (!supported) {
                throw JSONRPCError(
                    RPC_INVALID_PARAMETER,
                    tinyformat::format("Support for '%s' rule requires explicit client support",
                                       info.name));
            }
        }
    }
    return rules;
}

UniValue PaymentToJSON(const CTxOut& out)
{
    CTxDestination destination;
    ExtractDestination(out.scriptPubKey, destination);
    UniValue payment(UniValue::VOBJ);
    PushKey(payment, "payee", CQuenaryAddress(destination).ToString());
    PushKey(payment, "script", HexStr(out.scriptPubKey));
    PushKey(payment, "amount", out.nValue);
    return payment;
}

UniValue TemplateToJSON(const std::set<std::string>& clientRules, int64_t clientMaxVersion)
{
    constexpr int64_t FIRST_FREE_VERSION = 2;

    const CBlockIndex* tip = chainActive.Tip();
    const Consensus::Params& params = Params().GetConsensus();
    CBlock& block = cached.blockTemplate->block;
    UpdateTime(&block, params, tip);
    block.nNonce = 0;
    const Rules rules = ChooseRules(block, tip, clientRules);
    const bool vip0001 = fVIP0001ActiveAtTip;

    UniValue capabilities(UniValue::VARR);
    capabilities.push_back("proposal");
    UniValue flags(UniValue::VOBJ);
    PushKey(flags, "flags", HexStr(COINBASE_FLAGS));
    UniValue changeable(UniValue::VARR);
    for (const char* part : {"time", "transactions", "prevblock"}) changeable.push_back(part);
    if (clientMaxVersion >= FIRST_FREE_VERSION) changeable.push_back("version/force");
    UniValue superblock(UniValue::VARR);
    for (const CTxOut& out : block.voutSuperblockPayments) superblock.push_back(PaymentToJSON(out));

    UniValue result(UniValue::VOBJ);
    PushKey(result, "capabilities", capabilities);
    PushKey(result, "version", block.nVersion);
    PushKey(result, "rules", rules.active);
    PushKey(result, "vbavailable", rules.available);
    PushKey(result, "vbrequired", 0);
    PushKey(result, "previousblockhash", block.hashPrevBlock.GetHex());
    PushKey(result, "transactions", cached.transactions);
    PushKey(result, "coinbaseaux", flags);
    PushKey(result, "coinbasevalue", block.vtx[0].GetValueOut(false));
    PushKey(result, "longpollid",
            tip->GetBlockHash().GetHex() + std::to_string(cached.poolUpdates));
    PushKey(result, "target", arith_uint256().SetCompact(block.nBits).GetHex());
    PushKey(result, "mintime", GetEarliestTime(*tip));
    PushKey(result, "mutable", changeable);
    PushKey(result, "noncerange", "00000000ffffffff");
    PushKey(result, "sigoplimit", int(MaxBlockSigOps(vip0001)));
    PushKey(result, "sizelimit", int(MaxBlockBytes(vip0001)));
    PushKey(result, "curtime", block.nTime);
    PushKey(result, "bits", tinyformat::format("%08x", block.nBits));
    PushKey(result, "height", tip->nHeight + 1);
    PushKey(result, "masternode",
            block.txoutMasternodePayment == CTxOut() ? UniValue(UniValue::VOBJ)
                                                     : PaymentToJSON(block.txoutMasternodePayment));
    PushKey(result, "masternode_payments_started",
            tip->nHeight >= params.nMasternodePayStartHeight);
    PushKey(result, "masternode_payments_enforced",
            IsSporkActive(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT));
    PushKey(result, "superblock", superblock);
    PushKey(result, "superblocks_started", tip->nHeight >= params.nSuperblockStartHeight);
    PushKey(result, "superblocks_enabled", IsSporkActive(SPORK_9_SUPERBLOCKS_ENABLED));
    return result;
}

// Remembers what validation says about one block. Registered as long as it lives, which starts and
// ends with cs_main held: so does every call of BlockChecked.
class submitblock_StateCatcher final : public CValidationInterface
{
public:
    explicit submitblock_StateCatcher(const uint256& hash) : hash(hash)
    {
        LOCK(cs_main);
        RegisterValidationInterface(this);
    }
    ~submitblock_StateCatcher()
    {
        LOCK(cs_main);
        UnregisterValidationInterface(this);
    }

    bool found = false;
    CValidationState state;

private:
    void BlockChecked(const CBlock& block, const CValidationState& checked) override
    {
        if (block.GetHash() != hash) return;
        found = true;
        state = checked;
    }

    const uint256 hash;
};
}  // namespace

static UniValue getblocktemplate(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "getblocktemplate ( \"jsonrequestobject\" )\n"
            "\nReturns what is needed to mine the next block, or checks a block that was made of "
            "it "
            "(see BIP 22, 23 and 9).\n"
            "\nArguments:\n"
            "1. \"jsonrequestobject\"    (object, optional)\n"
            "   {\n"
            "     \"mode\" : \"template\"       (string, optional) \"template\", \"proposal\" or "
            "omitted\n"
            "     \"data\" : \"hex\"            (string) The block to check; only with "
            "\"proposal\"\n"
            "     \"longpollid\" : \"id\"       (string, optional) Answer only when the template "
            "with "
            "this id is out of date\n"
            "     \"rules\" : [ \"name\", ... ] (array, optional) The rule changes that the client "
            "knows\n"
            "     \"maxversion\" : n          (numeric, optional) The highest block version that a "
            "client without rules knows\n"
            "   }\n"
            "\nResult:\n"
            "{\n"
            "  \"capabilities\" : [ \"proposal\" ],    (array) What the server can do\n"
            "  \"version\" : n,                      (numeric) The block version\n"
            "  \"rules\" : [ \"name\", ... ],          (array) The active rule changes\n"
            "  \"vbavailable\" : { \"name\" : bit },   (object) Those that versions may signal\n"
            "  \"vbrequired\" : n,                   (numeric) The bits that must be set\n"
            "  \"previousblockhash\" : \"xxxx\",       (string) The hash of the tip\n"
            "  \"transactions\" : [                  (array) The transactions after the coinbase\n"
            "      {\n"
            "         \"data\" : \"xxxx\",             (string) The transaction as hex\n"
            "         \"hash\" : \"xxxx\",             (string) Its id\n"
            "         \"depends\" : [ n, ... ],      (array) The places, from 1, of those that it "
            "spends\n"
            "         \"fee\" : n,                   (numeric) The fee in vunds\n"
            "         \"sigops\" : n                 (numeric) The signature operations\n"
            "      }, ...\n"
            "  ],\n"
            "  \"coinbaseaux\" : { \"flags\" : \"xx\" }, (object) What belongs into the coinbase's "
            "script\n"
            "  \"coinbasevalue\" : n,                (numeric) The most that the coinbase may pay, "
            "in "
            "vunds\n"
            "  \"longpollid\" : \"xxxx\",              (string) The id of this template\n"
            "  \"target\" : \"xxxx\",                  (string) The block hash must not exceed it\n"
            "  \"mintime\" : ttt,                    (numeric) The least block time\n"
            "  \"mutable\" : [ \"value\", ... ],       (array) What may be changed\n"
            "  \"noncerange\" : \"00000000ffffffff\",  (string) The range of nonces\n"
            "  \"sigoplimit\" : n,                   (numeric) The most signature operations\n"
            "  \"sizelimit\" : n,                    (numeric) The largest size\n"
            "  \"curtime\" : ttt,                    (numeric) The block time\n"
            "  \"bits\" : \"xxxxxxxx\",                (string) The compact target\n"
            "  \"height\" : n,                       (numeric) The height\n"
            "  \"masternode\" : {                    (object) The masternode payment that the "
            "block "
            "must hold\n"
            "      \"payee\" : \"xxxx\",               (string) The address\n"
            "      \"script\" : \"xxxx\",              (string) The output script as hex\n"
            "      \"amount\" : n                    (numeric) The amount in vunds\n"
            "  },\n"
            "  \"masternode_payments_started\" : xx,  (boolean) Whether masternodes are paid\n"
            "  \"masternode_payments_enforced\" : xx, (boolean) Whether blocks without that are "
            "refused\n"
            "  \"superblock\" : [ {...}, ... ],      (array) The budget payments that the block "
            "must "
            "hold, in the same form\n"
            "  \"superblocks_started\" : xx,         (boolean) Whether there are superblocks\n"
            "  \"superblocks_enabled\" : xx          (boolean) Whether they are switched on\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getblocktemplate", "") + HelpExampleRpc("getblocktemplate", ""));
    }
    std::unique_lock<CCriticalSection> lock(cs_main);
    RequireMining();

    std::string mode = "template";
    std::set<std::string> clientRules;
    int64_t clientMaxVersion = -1;
    UniValue longPollId;
    if (params.size() > 0) {
        const UniValue& request = params[0].get_obj();
        const UniValue modeValue = find_value(request, "mode");
        if (!modeValue.isNull() && !modeValue.isStr()) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid mode");
        }
        if (modeValue.isStr()) mode = modeValue.get_str();
        longPollId = find_value(request, "longpollid");
        if (mode == "proposal") return CheckProposal(find_value(request, "data"));

        const UniValue rules = find_value(request, "rules");
        const UniValue maxVersion = find_value(request, "maxversion");
        if (rules.isArray()) {
            for (const UniValue& rule : rules.getValues()) clientRules.insert(rule.get_str());
        } else if (maxVersion.isNum()) {
            clientMaxVersion = maxVersion.get_int64();
        }
    }
    if (mode != "template") throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid mode");

    RequireNextMined();
    RequireSynchronised();
    if (!longPollId.isNull()) {
        LongPoll(longPollId, lock);
        RequireNextMined();
    }
    RefreshTemplate();
    return TemplateToJSON(clientRules, clientMaxVersion);
}

static UniValue submitblock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "submitblock \"hexdata\" ( \"jsonparametersobject\" )\n"
            "\nHands a mined block to the node (see BIP 22).\n"
            "\nArguments:\n"
            "1. \"hexdata\"                 (string, required) The serialized block as hex\n"
            "2. \"jsonparametersobject\"    (object, optional) Ignored\n"
            "\nResult:\n"
            "null when the block is valid, else a text that says why it is not\n"
            "\nExamples:\n" +
            HelpExampleCli("submitblock", "\"mydata\"") +
            HelpExampleRpc("submitblock", "\"mydata\""));
    }
    {
        LOCK(cs_main);
        RequireMining();
    }
    CBlock block;
    if (!DecodeHexBlk(block, params[0].get_str())) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "Block decode failed");
    }
    const uint256 hash = block.GetHash();
    bool known = false;
    {
        LOCK(cs_main);
        if (const CBlockIndex* index = LookupBlockIndex(hash)) {
            const std::string duplicate = DescribeDuplicate(index);
            if (duplicate != "duplicate-inconclusive") return duplicate;
            known = true;
        }
    }

    submitblock_StateCatcher catcher(hash);
    const bool accepted = ProcessNewBlock(Params(), block, true, nullptr);
    // Another peer's copy may be checked at this moment.
    LOCK(cs_main);
    const bool undecided = !catcher.found || catcher.state.IsObjection();
    if (known) return accepted && undecided ? "duplicate-inconclusive" : "duplicate";
    if (!catcher.found) return "inconclusive";
    return Bip22ResultFromState(catcher.state);
}

static const CRPCCommand commands[] = {
    {"mining", "getblocktemplate", getblocktemplate, true, {.json = At(0)}},
    {"mining", "submitblock", submitblock, true, {.either = At(1)}},
};
static const RPCCommandRegistration registration(commands);
