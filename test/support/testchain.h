#pragma once

#include "ecc_environment.h"
#include "primitives/block.h"
#include "primitives/script.h"
#include "primitives/transaction.h"
#include "script/keystore.h"
#include "storage/coinsdb.h"
#include "support/tempdir.h"
#include "validation/signals.h"

#include <gtest/gtest.h>
#include <boost/signals2/connection.hpp>

#include <memory>
#include <string>
#include <vector>

class CBlockIndex;

// The chain state of a node on the regression-test network, with a genesis block and databases in
// memory or in its data directory, and a miner. There is one at a time. The clock stands still, as
// many seconds after the genesis block as are given, and moves with each new block; message boxes
// are answered with no and remembered.
class TestChain : private CValidationInterface
{
public:
    explicit TestChain(bool onDisk = false, int64_t age = 0);
    ~TestChain();

    // Coinbases pay this script, and its key signs every spend.
    CBasicKeyStore keys;
    CScript script;
    // What a produced block claims, as far as its height allows: 30 seconds for each block.
    uint32_t activeTime = 300000;
    std::vector<std::string> messages;

    // A complete block with the transactions on top of prev, or of the tip. It claims no fees. From
    // the start height of masternode production it is signed instead of mined.
    CBlock MakeBlock(const std::vector<CTransaction>& txs = {}, const CBlockIndex* prev = nullptr);
    // One whose coinbase claims too much, which is found out only when it is connected.
    CBlock MakeGreedyBlock(const CBlockIndex* prev = nullptr);
    // Completes a block again after a change: its Merkle root and its work, or its producer's
    // signature.
    static void Solve(CBlock& block);

    // Hands a block to validation. True when it was accepted and, if it was connected, is valid.
    bool Submit(const CBlock& block);
    // Why the last submitted block or transaction was refused.
    const std::string& RejectReason() const { return rejectReason; }

    // Mines blocks on top of the tip, the first with the transactions, and gives the new tip.
    // Throws when a block does not become the tip.
    CBlockIndex* Mine(int count = 1, const std::vector<CTransaction>& txs = {});
    // The same on top of any block, without a demand: gives the last block's entry.
    CBlockIndex* MineOn(const CBlockIndex* prev, int count);

    // Announces a block without its data, and gives the new entry.
    CBlockIndex* SubmitHeader(const CBlock& block);

    // The coinbase of a block of the active chain. It can be spent 100 blocks later.
    CTransaction Coinbase(int height) const;
    // Spends one output to as many equal outputs of our script.
    CTransaction Spend(const CTransaction& from, CAmount fee = 100000, uint32_t index = 0,
                       int outputs = 1) const;
    // Signs every input, all of which must spend outputs of our script.
    CTransaction Sign(CMutableTransaction tx) const;

    // Gives the first output a payload of that class which holds no message.
    CTransaction AddPayload(const CTransaction& tx, uint32_t payloadClass) const;

    // Offers a transaction to the pool.
    bool Send(const CTransaction& tx);
    // Puts it there without any check.
    static void ForceIntoPool(const CTransaction& tx);

    // As after a kill: only what was flushed is left. False when it does not load.
    bool Restart();
    // What pcoinsTip is flushed to.
    CCoinsViewDB& CoinsDatabase() { return *coinsdb; }

private:
    void BlockChecked(const CBlock& block, const CValidationState& state) override;

    TemporaryDataDir datadir;
    std::unique_ptr<CCoinsViewDB> coinsdb;
    boost::signals2::scoped_connection messageBox;
    boost::signals2::scoped_connection question;
    int64_t extraNonce = 0;
    uint256 submitted;
    std::string rejectReason;
};

class ChainTest : public testing::Test
{
protected:
    TestChain chain;
};
