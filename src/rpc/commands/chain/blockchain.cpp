// Questions about the active chain and single blocks.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "primitives/block.h"
#include "rpc/json/blockjson.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/strencodings.h"
#include "validation/branches.h"
#include "validation/choice.h"
#include "validation/disk/blockfiles.h"
#include "validation/lookups.h"

#include <algorithm>
#include <functional>
#include <stdexcept>

namespace
{
// Both the default and the upper limit of getblockheaders, whose help text prints it as well.
constexpr int MOST_HEADERS = 2000;

// Gives any serializable record as hex in the form that goes over the network. Headers and whole
// blocks both pass through here.
template <typename Record>
std::string ToHex(const Record& record)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << record;
    return HexStr(stream.begin(), stream.end());
}

// Finds a block by its hash, on whatever branch it lies; callers that need the active chain must
// check that themselves. They hold cs_main for the lookup. The parameter has to be a string, or
// get_str() throws.
const CBlockIndex* FindBlock(const UniValue& hash)
{
    const CBlockIndex* index = LookupBlockIndex(uint256S(hash.get_str()));
    // Callers may use the result without a null check, because an unknown hash ends here.
    if (!index) throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Block not found");
    return index;
}

// The common answer of getblockheader and getblockheaders for one block. The verbose form is built
// from the index entry, the other reads the header from the block tree database.
UniValue HeaderToJSON(const CBlockIndex* index, bool verbose)
{
    // The explicit UniValue gives both sides of the choice one type.
    return verbose ? blockheaderToJSON(index) : UniValue(ToHex(pblocktree->ReadHeader(*index)));
}
}  // namespace

static UniValue getblockcount(const UniValue& params, bool fHelp)
{
    // Commands without parameters refuse surplus ones by throwing the help text, just as when help
    // is asked for.
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getblockcount\n"
            "\nReturns the height of the last block of the active chain. The genesis block has "
            "height 0.\n"
            "\nResult:\n"
            "n    (numeric) The height\n"
            "\nExamples:\n" +
            HelpExampleCli("getblockcount", "") + HelpExampleRpc("getblockcount", ""));
    }
    // The chain can grow or switch branches in another thread, so even this single read is made
    // under the lock.
    LOCK(cs_main);
    return chainActive.Height();
}

static UniValue getbestblockhash(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getbestblockhash\n"
            "\nReturns the hash of the last block of the active chain.\n"
            "\nResult:\n"
            "\"hex\"    (string) The block hash\n"
            "\nExamples:\n" +
            HelpExampleCli("getbestblockhash", "") + HelpExampleRpc("getbestblockhash", ""));
    }
    LOCK(cs_main);
    // Relies on the chain having a tip, that is, at least its genesis block.
    return chainActive.Tip()->GetBlockHash().GetHex();
}

static UniValue getdifficulty(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getdifficulty\n"
            "\nReturns the proof-of-work difficulty as a multiple of the minimum difficulty. It is "
            "0 once masternodes produce the blocks.\n"
            "\nResult:\n"
            "n.nnn    (numeric) The difficulty\n"
            "\nExamples:\n" +
            HelpExampleCli("getdifficulty", "") + HelpExampleRpc("getdifficulty", ""));
    }
    LOCK(cs_main);
    // Called without a block here, whereas getchaintips passes the end of each branch.
    return GetDifficulty();
}

static UniValue getblockhash(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getblockhash index\n"
            "\nReturns the hash of the block of the active chain at a height.\n"
            "\nArguments:\n"
            "1. index    (numeric, required) The height\n"
            "\nResult:\n"
            "\"hash\"    (string) The block hash\n"
            "\nExamples:\n" +
            HelpExampleCli("getblockhash", "1000") + HelpExampleRpc("getblockhash", "1000"));
    }
    LOCK(cs_main);
    // The lookup by height gives null for heights outside the chain, so no comparison is needed
    // before it. With the tip at 1000, both 1001 and -1 lead to the error below, while 0 is the
    // genesis block.
    const CBlockIndex* index = chainActive[params[0].get_int()];
    if (!index) throw JSONRPCError(RPC_INVALID_PARAMETER, "Block height out of range");
    return index->GetBlockHash().GetHex();
}

static UniValue getblockheader(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "getblockheader \"hash\" ( verbose )\n"
            "\nReturns the header of a block.\n"
            "\nArguments:\n"
            "1. \"hash\"     (string, required) The block hash\n"
            "2. verbose    (boolean, optional, default=true) true for a json object, false for the "
            "serialized header\n"
            "\nResult (for verbose = true):\n"
            "{\n"
            "  \"hash\" : \"hash\",               (string) The block hash\n"
            "  \"confirmations\" : n,           (numeric) The number of blocks from this one to "
            "the "
            "tip, or -1 off the active chain\n"
            "  \"height\" : n,                  (numeric) The height\n"
            "  \"version\" : n,                 (numeric) The version\n"
            "  \"merkleroot\" : \"xxxx\",         (string) The merkle root\n"
            "  \"time\" : ttt,                  (numeric) The time in seconds since 1970\n"
            "  \"mediantime\" : ttt,            (numeric) The median of the times of the last "
            "eleven "
            "blocks\n"
            "  \"nonce\" : n,                   (numeric) The nonce\n"
            "  \"bits\" : \"1d00ffff\",           (string) The compact target\n"
            "  \"difficulty\" : x.xxx,          (numeric) The difficulty\n"
            "  \"chainwork\" : \"xxxx\",          (string) The expected number of hashes up to "
            "this "
            "block\n"
            "  \"previousblockhash\" : \"hash\",  (string) The hash of the block before\n"
            "  \"nextblockhash\" : \"hash\"       (string) The hash of the block after\n"
            "}\n"
            "\nResult (for verbose = false):\n"
            "\"data\"    (string) The serialized header as hex\n"
            "\nExamples:\n" +
            HelpExampleCli("getblockheader", "\"hash\"") +
            HelpExampleRpc("getblockheader", "\"hash\""));
    }
    // Held until the answer is complete, because the JSON form depends on the block's place in the
    // active chain as well as on the block.
    LOCK(cs_main);
    const std::string hash = params[0].get_str();
    // The parameter is read only if it was given; leaving it out means JSON.
    const bool verbose = params.size() > 1 ? params[1].get_bool() : true;
    return HeaderToJSON(FindBlock(hash), verbose);
}

static UniValue getblockheaders(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 3) {
        // Made a text once, since the help uses the limit three times.
        const std::string most = std::to_string(MOST_HEADERS);
        throw std::runtime_error(
            "getblockheaders \"hash\" ( count verbose )\n"
            "\nReturns the headers of a block and of those that follow it on the active chain.\n"
            "\nArguments:\n"
            "1. \"hash\"     (string, required) The hash of the first block\n"
            "2. count      (numeric, optional, default/max=" +
            most +
            ") The number of headers\n"
            "3. verbose    (boolean, optional, default=true) true for json objects, false for "
            "serialized headers\n"
            "\nResult:\n"
            "[ ... ]    (array) Objects or texts as those of getblockheader\n"
            "\nExamples:\n" +
            HelpExampleCli("getblockheaders", "\"hash\" " + most) +
            HelpExampleRpc("getblockheaders", "\"hash\", " + most));
    }
    LOCK(cs_main);
    // The hash is looked up before the count is checked, so with both wrong the caller hears about
    // the block.
    const CBlockIndex* index = FindBlock(params[0]);
    const int count = params.size() > 1 ? params[1].get_int() : MOST_HEADERS;
    // A count beyond the limit is refused and not cut down: 2000 passes, while 0 and 2001 are
    // errors. This bounds the work done under the lock.
    if (count < 1 || count > MOST_HEADERS) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Count is out of range");
    }
    const bool verbose = params.size() > 2 ? params[2].get_bool() : true;

    UniValue headers(UniValue::VARR);
    // Next() gives null after the tip, which ends the list early: from height 998 with the tip at
    // 1000, a count of 10 yields three headers. It also gives null for a block off the active
    // chain, so such a block comes back alone.
    for (int i = 0; i < count && index; ++i, index = chainActive.Next(index)) {
        headers.push_back(HeaderToJSON(index, verbose));
    }
    return headers;
}

// Works in two steps: the block is found and its state checked under cs_main, then it is read from
// disk and turned into the answer.
static UniValue getblock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "getblock \"hash\" ( verbose )\n"
            "\nReturns a block.\n"
            "\nArguments:\n"
            "1. \"hash\"     (string, required) The block hash\n"
            "2. verbose    (boolean, optional, default=true) true for a json object, false for the "
            "serialized block\n"
            "\nResult (for verbose = true):\n"
            "{\n"
            "  ...                 The members of getblockheader, and\n"
            "  \"size\" : n,         (numeric) The size in bytes\n"
            "  \"tx\" : [            (array of string) The transaction ids\n"
            "     \"transactionid\"\n"
            "     ,...\n"
            "  ]\n"
            "}\n"
            "\nResult (for verbose = false):\n"
            "\"data\"    (string) The serialized block as hex\n"
            "\nExamples:\n" +
            HelpExampleCli("getblock", "\"hash\"") + HelpExampleRpc("getblock", "\"hash\""));
    }
    const bool verbose = params.size() > 1 ? params[1].get_bool() : true;
    // Declared outside the block below because it is used after the lock is gone.
    const CBlockIndex* index;
    {
        // The lock covers only the lookup and the look at the status. Reading and converting a
        // block can take long, and validation would have to wait for it.
        LOCK(cs_main);
        index = FindBlock(params[0]);
        // nTx is above 0 only once the block's transactions have been here, so the three
        // conditions together mean that the data was stored and then deleted. A block of which
        // only the header is known has nTx 0 and gets the error about reading instead.
        if (fHavePruned && !(index->nStatus & BLOCK_HAVE_DATA) && index->nTx > 0) {
            throw JSONRPCError(RPC_INTERNAL_ERROR, "Block not available (pruned data)");
        }
    }
    CBlock block;
    // Can still fail after the check above, for example because the block never arrived or its
    // file was removed in the meantime.
    if (!ReadBlockFromDisk(block, index, Params().GetConsensus())) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Can't read block from disk");
    }
    // As in HeaderToJSON, both sides of the choice have to be a UniValue.
    return verbose ? blockToJSON(block, index) : UniValue(ToHex(block));
}

static UniValue getblockhashes(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getblockhashes timestamp\n"
            "\nReturns the hashes of the blocks whose time lies in a range (requires "
            "timestampindex "
            "to be enabled).\n"
            "\nArguments:\n"
            "1. high    (numeric, required) The newer block timestamp\n"
            "2. low     (numeric, required) The older block timestamp\n"
            "\nResult:\n"
            "[\n"
            "  \"hash\"    (string) The block hash\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("getblockhashes", "1231614698 1231024505") +
            HelpExampleRpc("getblockhashes", "1231614698, 1231024505"));
    }
    // The index works with 32-bit times. Reading 64 bits first and cutting at the maximum lets a
    // caller pass a far future time as an open end: 5000000000 becomes 4294967295 and does not
    // wrap to a small number.
    const auto toTime = [](const UniValue& time) {
        return static_cast<uint32_t>(std::min<int64_t>(time.get_int64(), UINT32_MAX));
    };
    // The newer time comes first, both in the parameters and in the call to the index.
    const uint32_t high = toTime(params[0]);
    const uint32_t low = toTime(params[1]);
    std::vector<uint256> hashes;
    if (!GetTimestampIndex(high, low, hashes)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "No information available for block hashes");
    }
    // The index keeps the blocks that others have replaced.
    LOCK(cs_main);
    UniValue result(UniValue::VARR);
    for (const uint256& hash : hashes) {
        const CBlockIndex* const index = LookupBlockIndex(hash);
        // The null test must come first, as an indexed hash need not have an entry in the block
        // index. If no hash passes, the answer is an empty array and not an error.
        if (index && chainActive.Contains(index)) result.push_back(hash.GetHex());
    }
    return result;
}

// Puts the end of a branch into one word for getchaintips. The tests go from the strongest
// statement to the weakest and the first that fits wins, so their order is part of the result. The
// caller holds cs_main.
static const char* GetTipStatus(const CBlockIndex* tip)
{
    if (chainActive.Contains(tip)) return "active";
    // Comes before the test for missing blocks: a branch that is known to be bad is called invalid
    // even if some of its blocks never arrived.
    if (tip->nStatus & BLOCK_FAILED_MASK) return "invalid";
    // nChainTx stays 0 until the block and all those before it have their transactions, so one gap
    // anywhere in the branch is enough.
    if (tip->nChainTx == 0) return "headers-only";
    // The validity is a level within the status bits and not a set of flags. It has to be cut out
    // with the mask before it can be compared by size.
    const uint32_t level = tip->nStatus & BLOCK_VALID_MASK;
    if (level >= BLOCK_VALID_SCRIPTS) return "valid-fork";
    // Reached only below the level of checked scripts, so valid-headers covers the levels from
    // BLOCK_VALID_TREE up to just under that.
    return level >= BLOCK_VALID_TREE ? "valid-headers" : "unknown";
}

// The ends of all branches, the highest first.
static std::vector<const CBlockIndex*> GetChainTips()
{
    // The active tip goes in by hand, so it is listed whatever GetBranchEnds() returns.
    std::vector<const CBlockIndex*> tips{chainActive.Tip()};
    for (const CBlockIndex* end : GetBranchEnds()) {
        // Keeps the active tip from being listed twice if it is among the branch ends too.
        if (end != chainActive.Tip()) tips.push_back(end);
    }
    std::ranges::sort(tips, [](const CBlockIndex* a, const CBlockIndex* b) {
        // Equal heights are told apart by the address of the entry, so different blocks never
        // compare as equal. std::less is used because the plain operator promises no order for
        // pointers to unrelated objects. The order within one height therefore has no meaning and
        // can differ between runs.
        return a->nHeight != b->nHeight ? a->nHeight > b->nHeight : std::less<>()(a, b);
    });
    return tips;
}

static UniValue getchaintips(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() > 2) {
        throw std::runtime_error(
            "getchaintips ( count branchlen )\n"
            "\nReturns the tips of all known branches of the block tree, the active chain's "
            "included.\n"
            "\nArguments:\n"
            "1. count        (numeric, optional) only show this much of latest tips\n"
            "2. branchlen    (numeric, optional) only show tips that have equal or greater length "
            "of "
            "branch\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"height\" : n,          (numeric) The height of the tip\n"
            "    \"hash\" : \"xxxx\",       (string) The hash of the tip\n"
            "    \"difficulty\" : x.xxx,  (numeric) The difficulty\n"
            "    \"chainwork\" : \"xxxx\",  (string) The expected number of hashes up to the tip\n"
            "    \"branchlen\" : n,       (numeric) The number of blocks off the active chain\n"
            "    \"status\" : \"xxxx\"      (string) One of\n"
            "        active         the tip of the active chain\n"
            "        invalid        the branch holds an invalid block\n"
            "        headers-only   some blocks of the branch are missing\n"
            "        valid-fork     fully checked, but not part of the active chain\n"
            "        valid-headers  all blocks are there, but were never fully checked\n"
            "        unknown        anything else\n"
            "    \"objection\" : \"xxxx\"   (string) Why this node does not follow a better branch "
            "yet;\n"
            "        only while that is so\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("getchaintips", "") + HelpExampleRpc("getchaintips", ""));
    }
    LOCK(cs_main);
    // Without a count the limit is the largest int, which in practice means no limit.
    int left = params.size() > 0 ? params[0].get_int() : std::numeric_limits<int>::max();
    // No branch is shorter than 0, so the default of -1 lets all of them through, the active tip
    // included.
    const int shortest = params.size() > 1 ? params[1].get_int() : -1;

    UniValue result(UniValue::VARR);
    for (const CBlockIndex* tip : GetChainTips()) {
        // FindFork() gives the last block that the branch shares with the active chain. A tip at
        // 105 that left the chain at 100 has length 5. The active tip is its own fork and has
        // length 0, so asking for a length of 1 hides it.
        const int branchLength = tip->nHeight - chainActive.FindFork(tip)->nHeight;
        // Stands before the count so that tips left out as too short do not use it up.
        if (branchLength < shortest) continue;
        // Compares first and then lowers: with a count of 2 it sees 2, 1 and 0, and so stops
        // before the third tip. A count of 0 or less shows none. As the list starts with the
        // highest, those are the ones kept.
        if (left-- < 1) break;
        UniValue object(UniValue::VOBJ);
        PushKey(object, "height", tip->nHeight);
        PushKey(object, "hash", tip->GetBlockHash().GetHex());
        PushKey(object, "difficulty", GetDifficulty(tip));
        PushKey(object, "chainwork", tip->GetChainWork().GetHex());
        PushKey(object, "branchlen", branchLength);
        PushKey(object, "status", GetTipStatus(tip));
        const std::string objection = GetObjection(*tip);
        // The member is left out when there is nothing to say, so its mere presence tells the
        // caller that something holds this branch back.
        if (!objection.empty()) PushKey(object, "objection", objection);
        result.push_back(object);
    }
    return result;
}

static UniValue getblockchaininfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getblockchaininfo\n"
            "\nReturns the state of the active chain and of its rule changes.\n"
            "\nResult:\n"
            "{\n"
            "  \"chain\" : \"xxxx\",               (string) The network: main, test or regtest\n"
            "  \"blocks\" : n,                   (numeric) The height of the active chain\n"
            "  \"headers\" : n,                  (numeric) The height of the best known header\n"
            "  \"bestblockhash\" : \"xxxx\",       (string) The hash of the tip\n"
            "  \"difficulty\" : x.xxx,           (numeric) The difficulty of the tip\n"
            "  \"mediantime\" : ttt,             (numeric) The median time of the tip\n"
            "  \"verificationprogress\" : x.xx,  (numeric) The part of the chain that is verified, "
            "from 0 to 1\n"
            "  \"chainwork\" : \"xxxx\",           (string) The expected number of hashes in the "
            "chain\n"
            "  \"pruned\" : xx,                  (boolean) Whether old blocks are deleted\n"
            "  \"softforks\" : [                 (array) Rule changes by majority\n"
            "     {\n"
            "        \"id\" : \"xxxx\",            (string) The name\n"
            "        \"version\" : n,            (numeric) The block version\n"
            "        \"enforce\" : {             (object) How far the rules are enforced for new-"
            "version blocks\n"
            "           \"status\" : xx,         (boolean) Whether the threshold is reached\n"
            "           \"found\" : n,           (numeric) Blocks of the new version\n"
            "           \"required\" : n,        (numeric) The threshold\n"
            "           \"window\" : n           (numeric) The number of blocks looked at\n"
            "        },\n"
            "        \"reject\" : { ... }        (object) The same for refusing old-version "
            "blocks\n"
            "     }, ...\n"
            "  ],\n"
            "  \"bip9_softforks\" : [            (array) Rule changes by version bits\n"
            "     {\n"
            "        \"id\" : \"xxxx\",            (string) The name\n"
            "        \"status\" : \"xxxx\"         (string) defined, started, locked_in, active or "
            "failed\n"
            "     }, ...\n"
            "  ],\n"
            "  \"pruneheight\" : n               (numeric) The lowest stored block; only with "
            "pruning\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getblockchaininfo", "") + HelpExampleRpc("getblockchaininfo", ""));
    }
    // One lock for the whole answer, so that height, hash and difficulty in it describe the same
    // tip.
    LOCK(cs_main);
    return chainInfoToJSON();
}

// The json positions count from 0 and name the parameters that the functions read as numbers or
// booleans. A block hash is not among them, because FindBlock wants a string: getblockheaders
// lists 1 and 2, its count and verbose, but not 0. A new parameter that is not text needs its
// position added here.
static const CRPCCommand commands[] = {
    {"blockchain", "getblockchaininfo", getblockchaininfo, true},
    {"blockchain", "getbestblockhash", getbestblockhash, true},
    {"blockchain", "getblockcount", getblockcount, true},
    {"blockchain", "getblock", getblock, true, {.json = At(1)}},
    {"blockchain", "getblockhashes", getblockhashes, true, {.json = At(0, 1)}},
    {"blockchain", "getblockhash", getblockhash, true, {.json = At(0)}},
    {"blockchain", "getblockheader", getblockheader, true, {.json = At(1)}},
    {"blockchain", "getblockheaders", getblockheaders, true, {.json = At(1, 2)}},
    {"blockchain", "getchaintips", getchaintips, true, {.json = At(0, 1)}},
    {"blockchain", "getdifficulty", getdifficulty, true},
};
// Static like the table itself, so that other files can use the same two names. It takes in the
// table during start-up, and must follow it.
static const RPCCommandRegistration registration(commands);
