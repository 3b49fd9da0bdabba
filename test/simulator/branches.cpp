// Plays networks of masternodes with the program's own choice of a branch, validation/choice.h. The
// figures there come from here: change one, build, and play again.
//
//     build/bin/simulate_branches [RUNS [MASTERNODES]]
//
// plays each network five times, or as often as given, and with a second number only networks of
// that size. A line tells the median and the worst of the runs. With 3,000 masternodes each run
// takes a minute or two.
//
// Only the turns are simpler than the real ones: nine masternodes are drawn for each nine blocks.
// What a node holds against a block's money is not played.
#include "chain/chain.h"
#include "consensus/heights.h"
#include "jpos/loop.h"
#include "jpos/signature.h"
#include "keys/ecc_context.h"
#include "masternode/sync.h"
#include "primitives/block.h"
#include "support/heights.h"
#include "support/masternodes.h"
#include "support/testchain.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/choice.h"
#include "validation/globals.h"
#include "validation/loophooks.h"
#include "validation/objections.h"
#include "validation/reach.h"
#include "validation/signers.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <random>
#include <set>
#include <utility>
#include <vector>

namespace
{
constexpr int SLOT = 30;
constexpr int LEAST_INTERVAL = 28;
constexpr int TIMEOUT = 600;
constexpr int SEATS = 9;
constexpr int SILENCE = 200;  // so many blocks

std::mt19937 generator;

bool Happens(double probability)
{
    return generator() < probability * std::mt19937::max();
}

// The blocks of all branches, and the masternodes that sign them.
class Tree
{
public:
    void Found(CBlockIndex* lastMined, TestChain& chain, int masternodes)
    {
        root = lastMined;
        while (std::ssize(signedBlocks) < masternodes) {
            CKey key;
            key.MakeNewKey(true);
            JposProducer producer;
            producer.strKeyID = key.GetPubKey().GetID().ToString();
            CBlock& block = signedBlocks.emplace_back(chain.MakeBlock());
            CMutableTransaction coinbase(block.vtx[0]);
            coinbase.vout[0].vReserve.resize(4);
            block.vtx[0] = coinbase;
            CoinBaseAddJPosExtraData(block, *root, producer, key);
        }
        size = masternodes;
        seats.clear();
    }
    int Size() const { return size; }
    CBlockIndex* Root() const { return root; }

    CBlockIndex* Grow(CBlockIndex* parent, int64_t time, int masternode)
    {
        static uint64_t number = 0;
        uint256 hash;
        std::memcpy(hash.begin(), &++number, sizeof(number));
        CBlockHeader header;
        header.hashPrevBlock = parent->GetBlockHash();
        header.nTime = uint32_t(time);
        CBlockIndex* block = AddToBlockIndex(header, hash);
        block->nStatus = BLOCK_VALID_SCRIPTS | BLOCK_HAVE_DATA;
        block->nTx = 1;
        block->nChainTx = parent->nChainTx + 1;
        NoteSigner(signedBlocks[masternode], *block);
        return block;
    }

    // Whose slot it is for a block on this one.
    int SeatAt(const CBlockIndex& prev, int64_t time)
    {
        const CBlockIndex* start = prev.GetAncestor(prev.nHeight / SEATS * SEATS);
        const int64_t timeouts = (time - prev.GetBlockTime()) / TIMEOUT;
        if (timeouts > 0) start = &prev;
        std::vector<int>& drawn = seats[{start, timeouts}];
        if (drawn.empty()) {
            for (int i = 0; i < size; ++i) drawn.push_back(i);
            std::ranges::shuffle(drawn, generator);
            drawn.resize(std::min(size, SEATS));
        }
        return drawn[(time - start->GetBlockTime()) / SLOT % drawn.size()];
    }
    CKeyID KeyOf(int masternode) const { return GetSigner(signedBlocks[masternode]); }

private:
    CBlockIndex* root = nullptr;
    int size = 0;
    std::vector<CBlock> signedBlocks;  // one by each masternode
    std::map<std::pair<const CBlockIndex*, int64_t>, std::vector<int>> seats;
};

Tree tree;

// What one node has heard, and the branch that it follows.
class Node
{
public:
    explicit Node(CBlockIndex* start) : tip(start), ends{start} {}
    CBlockIndex* Tip() const { return tip; }
    int MostReplaced() const { return mostReplaced; }

    void Learn(CBlockIndex* block)
    {
        std::vector<CBlockIndex*> way;
        for (; block->nHeight > start->nHeight && !blocks.contains(block); block = block->pprev) {
            way.push_back(block);
        }
        for (; !way.empty(); way.pop_back()) {
            blocks[way.back()] = {int(blocks.size()), false};
            ends.erase(way.back()->pprev);
            ends.insert(way.back());
        }
    }

    void Choose()
    {
        // The entries hold what the present node knows of them.
        for (const auto& [block, state] : blocks) {
            block->nSequenceId = state.sequence;
            block->nStatus = BLOCK_HAVE_DATA |
                             (state.connected ? BLOCK_VALID_SCRIPTS : BLOCK_VALID_TRANSACTIONS);
        }
        chainActive.SetTip(tip);
        for (;;) {
            CBlockIndex* best = ChooseTip({ends.begin(), ends.end()});
            if (best == tip) return;
            const CBlockIndex* fork = FindCommonBlock(tip, best);
            mostReplaced = std::max(mostReplaced, tip->nHeight - fork->nHeight);
            tip = best;
            chainActive.SetTip(tip);
            for (CBlockIndex* block = tip; block != fork; block = block->pprev) {
                blocks[block].connected = true;
                block->RaiseValidityLevel(BLOCK_VALID_SCRIPTS);
            }
        }
    }

private:
    struct State {
        int sequence = 0;
        bool connected = false;
    };

    CBlockIndex* tip;
    const CBlockIndex* start = tip;
    std::map<CBlockIndex*, State> blocks;  // above the start
    std::set<CBlockIndex*> ends;
    int mostReplaced = 0;
};

// A chain on which all have signed in their turns, long enough to settle. Some slots stay empty, of
// late all those of the first masternodes, if they are silent.
CBlockIndex* GrowHistory(int masternodes, TestChain& chain, int silent = 0)
{
    static CBlockIndex* const lastMined = chainActive.Tip();
    tree.Found(lastMined, chain, masternodes);
    CBlockIndex* tip = lastMined;
    int64_t time = tip->GetBlockTime();
    ForgetSettledHeight();
    for (int left = 1600 + 2 * masternodes; left > 0; --left) {
        do time += SLOT;
        while (Happens(0.05) || (left <= SILENCE && tree.SeatAt(*tip, time) < silent));
        tip = tree.Grow(tip, time, tree.SeatAt(*tip, time));
        SetMockTime(time);
        chainActive.SetTip(tip);
        NoteConnected(*tip);
    }
    return tip;
}

int Middle(std::vector<int> numbers)
{
    std::ranges::sort(numbers);
    return numbers[numbers.size() / 2];
}

// How many blocks some masternodes can replace by a branch that they have kept back, while they
// were silent.
void PlayHiddenBranch(TestChain& chain, int masternodes, int percent, int runs)
{
    const int cheats = std::max(1, masternodes * percent / 100);
    std::vector<int> replaced;
    for (int run = 0; run < runs; ++run) {
        CBlockIndex* const tip = GrowHistory(masternodes, chain, cheats);
        const int64_t now = tip->GetBlockTime() + SLOT;
        SetMockTime(now);
        replaced.push_back(0);
        const int reach = tip->nHeight - GetFinalHeight();
        for (int depth = 1; depth < reach; depth += 1 + depth / 10) {
            CBlockIndex* const fork = tip->GetAncestor(tip->nHeight - depth);
            Node node(fork);
            node.Learn(tip);
            node.Choose();
            CBlockIndex* branch = fork;
            for (int i = 0; branch->GetBlockTime() + LEAST_INTERVAL <= now; ++i) {
                branch = tree.Grow(branch, branch->GetBlockTime() + LEAST_INTERVAL, i % cheats);
            }
            node.Learn(branch);
            node.Choose();
            if (FindCommonBlock(node.Tip(), tip) != tip) replaced.back() = depth;
        }
    }
    std::printf(
        "%4d masternodes, %3d of them keep a branch back: %3d blocks replaced, %3d at worst\n",
        masternodes, cheats, Middle(replaced), *std::ranges::max_element(replaced));
}

// What some masternodes do while the network is in halves, and later.
struct Cheat {
    const char* name;
    bool signsOnAll = false;        // in his turns a block on each branch that is followed
    bool showsEachAnother = false;  // in each slot a block beside its tip for each half alone
};

// Two halves lose sight of each other and meet again.
void PlayHalves(TestChain& chain, int masternodes, int minutes, const Cheat& cheat, int percent,
                int runs)
{
    constexpr int NODES = 6;
    constexpr int SLOTS_TO_HEAL = 240;
    constexpr int STEADY_SLOTS = 10;
    const int cheats = percent == 0 ? 0 : std::max(1, masternodes * percent / 100);
    const int parted = minutes * 60 / SLOT;
    std::vector<int> healing, replaced;
    for (int run = 0; run < runs; ++run) {
        CBlockIndex* const start = GrowHistory(masternodes, chain);
        std::vector<Node> nodes(NODES, Node(start));
        int slot = 0, agreed = 0;
        for (; slot < parted + SLOTS_TO_HEAL && agreed < STEADY_SLOTS; ++slot) {
            const int64_t now = start->GetBlockTime() + int64_t{slot + 1} * SLOT;
            SetMockTime(now);
            std::set<const CBlockIndex*> signedOn;
            for (int i = 0; i < NODES; ++i) {
                CBlockIndex* const tip = nodes[i].Tip();
                const int seat = tree.SeatAt(*tip, now);
                const bool signs = seat < cheats ? cheat.signsOnAll && signedOn.insert(tip).second
                                                 : seat % NODES == i && !Happens(0.05);
                if (signs && now - tip->GetBlockTime() >= LEAST_INTERVAL) {
                    nodes[i].Learn(tree.Grow(tip, now, seat));
                }
                if (cheat.showsEachAnother && i < 2) {
                    CBlockIndex* beside = tree.Grow(tip->pprev, tip->GetBlockTime(), 0);
                    for (int to = i; to < NODES; to += 2) nodes[to].Learn(beside);
                }
            }
            for (Node& node : nodes) node.Choose();
            // Nodes tell of the branch that they follow, and of no other.
            for (int from = 0; from < NODES; ++from) {
                for (int to = 0; to < NODES; ++to) {
                    const bool hears = slot >= parted || from % 2 == to % 2;
                    if (hears && !Happens(0.1)) nodes[to].Learn(nodes[from].Tip());
                }
            }
            for (Node& node : nodes) node.Choose();
            int highest = 0;
            const CBlockIndex* common = nodes[0].Tip();
            for (const Node& node : nodes) {
                highest = std::max(highest, node.Tip()->nHeight);
                common = FindCommonBlock(common, node.Tip());
            }
            // A node may be some blocks behind.
            const bool agree = slot >= parted && highest - common->nHeight <= 3;
            agreed = agree ? agreed + 1 : 0;
        }
        healing.push_back((slot - agreed - parted) * SLOT / 60);
        replaced.push_back(std::ranges::max(nodes, {}, &Node::MostReplaced).MostReplaced());
    }
    std::printf(
        "%3d masternodes in halves for %3d minutes, %2d %s: together after %d minutes, %d "
        "at worst; %d blocks replaced\n",
        masternodes, minutes, cheats, cheat.name, Middle(healing),
        *std::ranges::max_element(healing), Middle(replaced));
}
}  // namespace

// --- What the choice asks about turns ---

const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, const CBlockIndex& prev)
{
    return tree.KeyOf(tree.SeatAt(prev, header.nTime)) == signer ? nullptr : "bad-blockaddress";
}

bool HasMasternodes()
{
    return true;
}

bool HasVote(const CKeyID&, const CBlockIndex&)
{
    return true;
}

void SelectProducers(const CBlockIndex&) {}

void ForgetLoops() {}

int main(int argc, char** argv)
{
    const int runs = argc > 1 ? std::atoi(argv[1]) : 5;
    const auto played = [size = argc > 2 ? std::atoi(argv[2]) : 0](std::vector<int> sizes) {
        std::erase_if(sizes, [size](int masternodes) { return size && size != masternodes; });
        return sizes;
    };
    std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
    ECC_Start();
    const ECCVerifyHandle verifyHandle;
    SwitchHeights low = LowHeights();
    low.knownSignerBlocks = g_nKnownSignerBlocks;
    const ScopedHeights heights(low);
    TestChain chain;
    fCheckBlockIndex = false;
    chain.Mine(g_nStartJPOSHeight - 1);
    LOCK(cs_main);
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    LookForList();
    for (const int masternodes : played({7, 20, 60, 200, 1000, 3000})) {
        for (const int percent : {7, 15, 20, 25, 30, 35, 40, 45}) {
            PlayHiddenBranch(chain, masternodes, percent, runs);
        }
    }
    for (const int masternodes : played({4, 7, 12, 30})) {
        for (const int minutes : {5, 20, 60, 180}) {
            PlayHalves(chain, masternodes, minutes, {"cheats"}, 0, runs);
        }
    }
    for (const Cheat& cheat :
         {Cheat{"sign on both sides", true}, Cheat{"show each half another block", false, true}}) {
        for (const int percent : {15, 30}) {
            for (const int masternodes : played({7, 30})) {
                PlayHalves(chain, masternodes, 60, cheat, percent, runs);
            }
        }
    }
}
