// Makes kovad-lowheights of kovad: in force before main, and until the program ends.
//
//   KOVA_TEST_MINED      set: every block is mined, so that a chain needs no masternodes
//   KOVA_TEST_DELAY      so many more blocks are mined before the switch; a multiple of 90
//   KOVA_TEST_EXACT      the height from which the exact rules of the chain hold; from the start
//                        without it
//   KOVA_TEST_SPORK_KEY  the public spork key, in hexadecimal
//   KOVA_TEST_OFFICIAL   the collaterals of the official masternodes: "TXID INDEX TXID INDEX ..."
#include "support/heights.h"

#include <cstdlib>
#include <sstream>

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
    return heights;
}

static const ScopedHeights lowHeights(FromEnvironment());
