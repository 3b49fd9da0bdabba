/*
 * Keeps a regression-test chain in the program's own globals, and makes blocks and transactions
 * that fit it. MakeBlock assembles a block, Solve completes it, and Submit hands it to
 * ProcessNewBlock, whose verdict returns through BlockChecked into rejectReason; Mine and MineOn
 * repeat that path. Spend, AddPayload and Sign build transactions that Send or a block can take.
 * Parameters, clock, databases and pool are shared with the code under test, so the constructor
 * sets them up in order of dependence and the destructor takes them back.
 */
#include "support/testchain.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "consensus/subsidy.h"
#include "consensus/validation_state.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "mempool/txmempool.h"
#include "primitives/merkle.h"
#include "primitives/payload_class.h"
#include "script/sign.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "util/endian.h"
#include "util/misc_warning.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/blocksignature.h"
#include "validation/criticalblock.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/load.h"
#include "validation/inputs.h"
#include "validation/pool/accept.h"
#include "validation/tip.h"

#include <memory>
#include <stdexcept>

namespace
{
constexpr size_t MEMORY_DATABASE_CACHE = 1 << 20;
// What the program gives the databases of blocks and coins by default.
constexpr size_t BLOCK_TREE_CACHE = 25 << 19;
// 30 MiB, or 31457280 bytes; the block tree above gets 25 halves of a MiB, or 13107200 bytes.
constexpr size_t COINS_CACHE = 30 << 20;
// The length is spelled out because the last byte is zero: taken as a plain literal, the string
// would stop before it and have five bytes.
const std::string BLOCK_PRODUCTION_TAG("jpos\x01\x00", 6);

// Every byte of the secret is 1, so each call gives the same key. The coinbase script, the
// production record and the block signature thus belong together without a key being passed
// around.
CKey MakeKey()
{
    const std::vector<unsigned char> secret(CKey::SIZE, 1);
    CKey key;
    key.Set(secret.begin(), secret.end(), true);
    return key;
}

// Appends tag, key id and signature to the output's reserve, in that order.
void SignProduction(CTxOut& out, const CKey& key)
{
    const CKeyID id = key.GetPubKey().GetID();
    PayloadBytes& record = out.vReserve;
    record.insert(record.end(), BLOCK_PRODUCTION_TAG.begin(), BLOCK_PRODUCTION_TAG.end());
    record.insert(record.end(), id.begin(), id.end());
    std::vector<unsigned char> signature;
    // Covers everything the reserve holds by now, so the tag and the id must be in place before,
    // and the signature itself can only follow.
    CMessageSigner::SignMessage(std::string(record.begin(), record.end()), signature, key);
    record.insert(record.end(), signature.begin(), signature.end());
}

void SignAnew(CBlock& block)
{
    CMutableTransaction coinbase(block.vtx[0]);
    CScript& script = coinbase.vin[0].scriptSig;
    // The signature stands at the end of the script. A block fresh from MakeBlock has only its
    // height and extra nonce here and keeps them; a block signed before loses the old signature,
    // so that solving it again does not pile up two.
    if (script.size() > BLOCK_SIGNATURE_BYTES) script.resize(script.size() - BLOCK_SIGNATURE_BYTES);
    block.vtx[0] = coinbase;
    SignBlock(block, MakeKey());
}
}  // namespace

// Clear() keeps some members. Here, because the threads of a TestNode, which ask the list, live
// within its chain.
static void RenewMasternodeList()
{
    // The new list takes the storage of the old, so the global keeps its address. Between the two
    // calls no object lives there, so no other thread may be using it.
    std::destroy_at(&mnodeman);
    std::construct_at(&mnodeman);
}

TestChain::TestChain(bool onDisk, int64_t age)
{
    RenewMasternodeList();
    // Must precede the uses of Params() below, which answer for the chosen network.
    SelectParams("regtest");
    SetMockTime(Params().GenesisBlock().nTime + age);
    const CKey key = MakeKey();
    keys.AddKey(key);
    script = GetScriptForDestination(key.GetPubKey().GetID());

    // The handlers capture this object; the scoped connections cut them off when it is destroyed.
    messageBox = uiInterface.ThreadSafeMessageBox.connect(
        [this](const std::string& message, const std::string&, unsigned int) {
            messages.push_back(message);
            return false;
        });
    question = uiInterface.ThreadSafeQuestion.connect(
        [this](const std::string& message, const std::string&, const std::string&, unsigned int) {
            messages.push_back(message);
            return false;
        });
    // Without this, BlockChecked would hear nothing, and Submit could not tell a block that failed
    // to connect.
    RegisterValidationInterface(this);

    fCheckBlockIndex = true;
    mempool.setSanityCheck(1.0);
    pblocktree =
        std::make_unique<CBlockTreeDB>(onDisk ? BLOCK_TREE_CACHE : MEMORY_DATABASE_CACHE, !onDisk);
    coinsdb = std::make_unique<CCoinsViewDB>(onDisk ? COINS_CACHE : MEMORY_DATABASE_CACHE, !onDisk);
    // The cache reads through a bare pointer to coinsdb, which therefore has to exist first and
    // live longer.
    pcoinsTip = std::make_unique<CCoinsViewCache>(coinsdb.get());
    if (!InitBlockIndex(Params())) throw std::runtime_error("no genesis block");
}

TestChain::~TestChain()
{
    UnregisterValidationInterface(this);
    RenewMasternodeList();
    UnloadBlockIndex();
    // A global, unlike coinsdb, which goes with the members after this body: left alone, it would
    // point to a destroyed database.
    pcoinsTip.reset();
    pblocktree.reset();
    fCheckBlockIndex = false;
    // A request for shutdown raised in one test must not reach the next.
    fRequestShutdown = false;
    SetMiscWarning("");
    // Zero gives the real clock back.
    SetMockTime(0);
    SelectParams("main");
}

CBlock TestChain::MakeBlock(const std::vector<CTransaction>& txs, const CBlockIndex* prev)
{
    LOCK(cs_main);
    const Consensus::Params& params = Params().GetConsensus();
    if (!prev) prev = chainActive.Tip();
    const int height = prev->nHeight + 1;
    // The block at this height is fixed by its predecessor, so the given transactions are not used
    // and nothing is left to solve.
    if (height == g_nCriticalHeight) return GetCriticalBlock(prev);
    const bool produced = height >= g_nStartJPOSHeight;

    CMutableTransaction coinbase;
    coinbase.vin.resize(1);
    // The counter makes each coinbase differ, so two blocks on the same predecessor have different
    // hashes even with the same contents.
    coinbase.vin[0].scriptSig = CScript() << int64_t{height} << ++extraNonce;
    coinbase.vout.emplace_back(produced ? GetJPOSBlockSubsidy(prev->nHeight, params)
                                        : GetBlockSubsidy(prev->nBits, prev->nHeight, params),
                               script);
    if (produced) SignProduction(coinbase.vout[0], MakeKey());

    CBlock block;
    block.nVersion = ComputeBlockVersion(prev, params);
    block.hashPrevBlock = prev->GetBlockHash();
    block.nTime = prev->nTime + (produced ? params.nJposBlockSpacing : params.nPowBlockSpacing);
    // A produced block leaves nBits at zero, by which Solve knows to sign it rather than mine it.
    if (produced) {
        // With the default activeTime and 30 seconds a block, height 400 claims 12000, and from
        // height 10000 on the claim stays at 300000.
        block.nNonce = std::min<int64_t>(activeTime, height * params.nJposBlockSpacing);
    } else {
        block.nBits = GetNextWorkRequired(prev, &block, params);
        const uint32_t easiest = UintToArith256(params.hashPowLimit).GetCompact();
        if (block.nBits != easiest) {
            // A late block may be easy.
            block.nTime = prev->nTime + 2 * params.nPowBlockSpacing + 1;
            // The required work depends on the block's time, so it is asked for again after the
            // time has moved.
            block.nBits = GetNextWorkRequired(prev, &block, params);
        }
    }
    block.vtx.push_back(coinbase);
    block.vtx.insert(block.vtx.end(), txs.begin(), txs.end());
    Solve(block);
    return block;
}

// One unit above the subsidy suffices, as MakeBlock claims exactly that. The changed coinbase
// changes the Merkle root, so the block is solved a second time.
CBlock TestChain::MakeGreedyBlock(const CBlockIndex* prev)
{
    CBlock block = MakeBlock({}, prev);
    CMutableTransaction coinbase(block.vtx[0]);
    ++coinbase.vout[0].nValue;
    block.vtx[0] = coinbase;
    Solve(block);
    return block;
}

void TestChain::Solve(CBlock& block)
{
    if (block.nBits == 0) {
        SignAnew(block);
        return;
    }
    block.hashMerkleRoot = BlockMerkleRoot(block);
    // GetHash gives what the last UpdateHash stored, so each change to the header, here and in the
    // loop, needs another call.
    block.UpdateHash();
    const arith_uint256 target = arith_uint256().SetCompact(block.nBits);
    while (UintToArith256(block.GetHash()) > target) {
        ++block.nNonce;
        block.UpdateHash();
    }
}

bool TestChain::Submit(const CBlock& block)
{
    // The clock only moves forward: a block older than the present time, as on a side branch,
    // leaves it alone.
    if (GetTime() < int64_t{block.nTime}) SetMockTime(block.nTime);
    // Set before processing, because BlockChecked compares with it while ProcessNewBlock runs.
    submitted = block.GetHash();
    rejectReason.clear();
    // A block can be accepted and stored and still fail when it is connected; only the recorded
    // reason shows that.
    return ProcessNewBlock(Params(), block, true, nullptr) && rejectReason.empty();
}

// Submitting one block may get others checked as well, and their verdicts must not pass for its
// own.
void TestChain::BlockChecked(const CBlock& block, const CValidationState& state)
{
    if (!state.IsValid() && block.GetHash() == submitted) rejectReason = state.GetRejectReason();
}

CBlockIndex* TestChain::Mine(int count, const std::vector<CTransaction>& txs)
{
    for (int i = 0; i < count; ++i) {
        const CBlock block = MakeBlock(i == 0 ? txs : std::vector<CTransaction>());
        // Being accepted is not enough, since a valid block may also end up on a side branch.
        if (!Submit(block) || chainActive.Tip()->GetBlockHash() != block.GetHash()) {
            throw std::runtime_error("block did not become the tip: " + rejectReason);
        }
    }
    return chainActive.Tip();
}

// The result of Submit is ignored: an entry in the index is all that the next block needs to build
// on. A count of zero gives null.
CBlockIndex* TestChain::MineOn(const CBlockIndex* prev, int count)
{
    CBlockIndex* last = nullptr;
    for (int i = 0; i < count; ++i) {
        const CBlock block = MakeBlock({}, i == 0 ? prev : last);
        Submit(block);
        last = LookupBlockIndex(block.GetHash());
        if (!last) throw std::runtime_error("block was not accepted: " + rejectReason);
    }
    return last;
}

// Only the header goes in. Unlike Submit, this does not move the clock.
CBlockIndex* TestChain::SubmitHeader(const CBlock& block)
{
    CValidationState state;
    CBlockIndex* index = nullptr;
    if (!ProcessNewBlockHeaders({block}, state, Params(), &index)) {
        throw std::runtime_error("header was not accepted: " + state.GetRejectReason());
    }
    return index;
}

CTransaction TestChain::Coinbase(int height) const
{
    CBlock block;
    if (!ReadBlockFromDisk(block, chainActive[height], Params().GetConsensus())) {
        throw std::runtime_error("no block data");
    }
    return block.vtx[0];
}

CTransaction TestChain::Spend(const CTransaction& from, CAmount fee, uint32_t index,
                              int outputs) const
{
    CMutableTransaction tx;
    tx.vin.emplace_back(from.GetHash(), index);
    // The division rounds down and the rest goes to the fee: 1000000 less a fee of 100000 over 7
    // outputs gives 128571 each, and 100003 are paid. There must be at least one output.
    tx.vout.assign(outputs, CTxOut((from.vout[index].nValue - fee) / outputs, script));
    return Sign(std::move(tx));
}

CTransaction TestChain::Sign(CMutableTransaction tx) const
{
    // The creators point to this copy, which stays as it is while the scripts are filled in. That
    // does no harm to the signatures, as the hash they sign leaves out the input scripts.
    const CTransaction unsignedTx(tx);
    for (unsigned int i = 0; i < tx.vin.size(); ++i) {
        const TransactionSignatureCreator creator(&keys, &unsignedTx, i, SIGHASH_ALL);
        if (!ProduceSignature(creator, script, tx.vin[i].scriptSig)) {
            throw std::runtime_error("cannot sign");
        }
    }
    return tx;
}

CTransaction TestChain::AddPayload(const CTransaction& tx, uint32_t payloadClass) const
{
    CMutableTransaction changed(tx);
    PayloadBytes& payload = changed.vout[0].vReserve;
    payload.resize(PAYLOAD_HEADER_BYTES + 1, 1);
    // The class takes the last four bytes of the header, low byte first, so class 5 is stored as
    // 05 00 00 00. One byte follows the header.
    WriteLE(payload.data() + PAYLOAD_HEADER_BYTES - sizeof(payloadClass), payloadClass);
    // The old signatures covered the output as it was, so the inputs have to be signed anew.
    return Sign(std::move(changed));
}

bool TestChain::Send(const CTransaction& tx)
{
    LOCK(cs_main);
    CValidationState state;
    bool missingInputs = false;
    const bool accepted = AcceptToMemoryPool(mempool, state, tx, false, &missingInputs);
    // Missing inputs are reported by a flag of their own, so they get a text here.
    rejectReason = missingInputs ? "missing inputs" : state.GetRejectReason();
    return accepted;
}

void TestChain::ForceIntoPool(const CTransaction& tx)
{
    // An assumed figure, which need not match the inputs less the outputs.
    constexpr CAmount fee = 1000000;
    LOCK2(cs_main, mempool.cs_pool);
    const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(tx), fee, GetTime(), 0,
                                chainActive.Height(), true, 0, false, GetLegacySigOpCount(tx),
                                LockPoints());
    mempool.addUnchecked(tx.GetHash(), entry, *pcoinsTip, {});
}

bool TestChain::Restart()
{
    UnloadBlockIndex();
    // The old cache is dropped without a flush, which loses what was only in it. The databases
    // stay open, so this works for those in memory too.
    pcoinsTip = std::make_unique<CCoinsViewCache>(coinsdb.get());
    return LoadBlockIndex();
}
