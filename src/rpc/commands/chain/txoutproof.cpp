// Proofs that transactions are in a block.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "net/merkleblock.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "serialize/streams.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/strencodings.h"
#include "validation/disk/blockfiles.h"
#include "validation/lookups.h"

#include <algorithm>
#include <set>
#include <stdexcept>

static const CBlockIndex* FindBlockOf(const uint256& txid)
{
    const CCoins* coins = pcoinsTip->AccessCoins(txid);
    if (coins && coins->nHeight > 0 && coins->nHeight <= chainActive.Height()) {
        return chainActive[coins->nHeight];
    }
    CTransaction tx;
    uint256 blockHash;
    if (!GetTransaction(txid, tx, Params().GetConsensus(), blockHash) || blockHash.IsNull()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Transaction not yet in block");
    }
    const CBlockIndex* index = LookupBlockIndex(blockHash);
    if (!index) throw JSONRPCError(RPC_INTERNAL_ERROR, "Transaction index corrupt");
    return index;
}

static UniValue gettxoutproof(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "gettxoutproof [\"txid\",...] ( blockhash )\n"
            "\nReturns a proof that transactions are in a block. Without the block hash and "
            "without "
            "the option -txindex the last transaction must have an unspent output.\n"
            "\nArguments:\n"
            "1. \"txids\"         (array, required) The transaction ids\n"
            "    [\n"
            "      \"txid\"       (string) A transaction id\n"
            "      ,...\n"
            "    ]\n"
            "2. \"block hash\"    (string, optional) The block that holds them\n"
            "\nResult:\n"
            "\"data\"    (string) The proof as hex\n"
            "\nExamples:\n" +
            HelpExampleCli("gettxoutproof", "\"[\\\"mytxid\\\"]\"") +
            HelpExampleRpc("gettxoutproof", "[\"mytxid\"]"));
    }
    std::set<uint256> txids;
    uint256 last;
    for (const UniValue& value : params[0].get_array().getValues()) {
        const std::string& text = value.get_str();
        if (text.size() != 2 * uint256::WIDTH || !IsHex(text)) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid txid " + text);
        }
        last = uint256S(text);
        if (!txids.insert(last).second) {
            throw JSONRPCError(RPC_INVALID_PARAMETER,
                               "Invalid parameter, duplicated txid: " + text);
        }
    }

    LOCK(cs_main);
    const CBlockIndex* index = nullptr;
    if (params.size() > 1) {
        index = LookupBlockIndex(uint256S(params[1].get_str()));
        if (!index) throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Block not found");
    } else {
        index = FindBlockOf(last);
    }
    CBlock block;
    if (!ReadBlockFromDisk(block, index, Params().GetConsensus())) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Can't read block from disk");
    }
    const size_t found = std::ranges::count_if(
        block.vtx, [&](const CTransaction& tx) { return txids.contains(tx.GetHash()); });
    if (found != txids.size()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY,
                           "(Not all) transactions not found in specified block");
    }
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << CMerkleBlock(block, txids);
    return HexStr(stream.begin(), stream.end());
}

static UniValue verifytxoutproof(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "verifytxoutproof \"proof\"\n"
            "\nChecks a proof of gettxoutproof and returns the transactions that it is about. It "
            "fails when the block is not part of the active chain.\n"
            "\nArguments:\n"
            "1. \"proof\"    (string, required) The proof as hex\n"
            "\nResult:\n"
            "[ \"txid\", ... ]    (array) The transaction ids, or nothing when the proof is not "
            "valid\n"
            "\nExamples:\n" +
            HelpExampleCli("verifytxoutproof", "\"proof\"") +
            HelpExampleRpc("verifytxoutproof", "\"proof\""));
    }
    const std::vector<unsigned char> bytes = ParseHexV(params[0], "proof");
    CDataStream stream(bytes.begin(), bytes.end(), SER_NETWORK, PROTOCOL_VERSION);
    CMerkleBlock proof;
    stream >> proof;

    UniValue result(UniValue::VARR);
    std::vector<uint256> matches;
    if (proof.partialTree.ExtractMatches(matches) != proof.blockHeader.hashMerkleRoot) {
        return result;
    }
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(proof.blockHeader.GetHash());
    if (!index || !chainActive.Contains(index)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Block not found in chain");
    }
    // A lower tree has the same root, and would pass inner nodes off as transactions.
    if (proof.partialTree.GetTxCount() != index->nTx) return result;
    for (const uint256& txid : matches) result.push_back(txid.GetHex());
    return result;
}

static const CRPCCommand commands[] = {
    {"blockchain", "gettxoutproof", gettxoutproof, true, {.json = At(0)}},
    {"blockchain", "verifytxoutproof", verifytxoutproof, true},
};
static const RPCCommandRegistration registration(commands);
