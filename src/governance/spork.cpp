#include "governance/spork.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "jpos/selection.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/objections.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

CSporkManager sporkManager;

namespace
{

constexpr int64_t OFF = 4070908800;  // the year 2099

struct SporkDefault {
    int id;
    const char* name;
    int64_t value;
};

constexpr SporkDefault SPORKS[] = {
    {SPORK_2_QUICKLOCK_ENABLED, "SPORK_2_QUICKLOCK_ENABLED", 0},
    {SPORK_3_QUICKLOCK_BLOCK_FILTERING, "SPORK_3_QUICKLOCK_BLOCK_FILTERING", 0},
    {SPORK_5_QUICKLOCK_MAX_VALUE, "SPORK_5_QUICKLOCK_MAX_VALUE", 1000},
    {SPORK_6_JPOS_ENABLED, "SPORK_6_JPOS_ENABLED", OFF},
    {SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, "SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT", OFF},
    {SPORK_9_SUPERBLOCKS_ENABLED, "SPORK_9_SUPERBLOCKS_ENABLED", OFF},
    {SPORK_10_MASTERNODE_PAY_UPDATED_NODES, "SPORK_10_MASTERNODE_PAY_UPDATED_NODES", OFF},
    {SPORK_12_RECONSIDER_BLOCKS, "SPORK_12_RECONSIDER_BLOCKS", 0},
    {SPORK_13_OLD_SUPERBLOCK_FLAG, "SPORK_13_OLD_SUPERBLOCK_FLAG", OFF},
    {SPORK_14_REQUIRE_SENTINEL_FLAG, "SPORK_14_REQUIRE_SENTINEL_FLAG", OFF},
    {SPORK_101_DEV_TYPE_MAX_VALUE, "SPORK_101_DEV_TYPE_MAX_VALUE", 2},
    {SPORK_102_SET_TYPE_MAX_VALUE, "SPORK_102_SET_TYPE_MAX_VALUE", 2},
    {SPORK_103_AUTH_CMD_MAX_VALUE, "SPORK_103_AUTH_CMD_MAX_VALUE", 1},
    {SPORK_104_APP_TX_TYPE_MAX_VALUE, "SPORK_104_APP_TX_TYPE_MAX_VALUE", 2},
    {SPORK_105_TX_CLASS_MAX_VALUE, "SPORK_105_TX_CLASS_MAX_VALUE", 9},
};

template <typename Match>
const SporkDefault* Find(Match match)
{
    const auto it = std::find_if(std::begin(SPORKS), std::end(SPORKS), match);
    return it == std::end(SPORKS) ? nullptr : it;
}

const SporkDefault* FindId(int id)
{
    return Find([id](const SporkDefault& spork) { return spork.id == id; });
}

}  // namespace

bool CSporkManager::IsSporkActive(int id) const
{
    if (FindId(id) || FindById(id)) return GetSporkValue(id) < GetAdjustedTime();
    LogPrintCategory("spork", "CSporkManager::IsSporkActive -- Unknown Spork ID %d\n", id);
    return false;
}

int64_t CSporkManager::GetSporkValue(int id) const
{
    {
        LOCK(mutex);
        if (const auto it = mapSporksById.find(id); it != mapSporksById.end()) {
            return it->second.nValue;
        }
    }
    if (const SporkDefault* spork = FindId(id)) return spork->value;
    LogPrintCategory("spork", "CSporkManager::GetSporkValue -- Unknown Spork ID %d\n", id);
    return -1;
}

int64_t CSporkManager::GetSporkTime(int id) const
{
    const auto spork = FindById(id);
    return spork ? spork->nTimeSigned : 0;
}

int CSporkManager::GetSporkIDByName(const std::string& name) const
{
    if (const SporkDefault* spork =
            Find([&](const SporkDefault& entry) { return name == entry.name; })) {
        return spork->id;
    }
    LogPrintCategory("spork", "CSporkManager::GetSporkIDByName -- Unknown Spork name '%s'\n", name);
    return -1;
}

std::string CSporkManager::GetSporkNameByID(int id) const
{
    if (const SporkDefault* spork = FindId(id)) return spork->name;
    LogPrintCategory("spork", "CSporkManager::GetSporkNameByID -- Unknown Spork ID %d\n", id);
    return "Unknown";
}

void CSporkManager::ExecuteSpork(int id, int value)
{
    constexpr int64_t SECONDS_BETWEEN = 600;
    constexpr int MOST_BLOCKS = 576;

    if (id != SPORK_12_RECONSIDER_BLOCKS || value <= 0) return;
    const int64_t passed = GetSteadyTime() - nTimeLastReconsider;
    if (passed < SECONDS_BETWEEN) {
        LogPrintCategory("spork",
                         "CSporkManager::ExecuteSpork -- ERROR: Trying to reconsider blocks, too "
                         "soon - %d/%d\n",
                         passed, SECONDS_BETWEEN);
        return;
    }
    if (value > MOST_BLOCKS) {
        LogPrintMessage(
            "CSporkManager::ExecuteSpork -- ERROR: Trying to reconsider too many blocks %d/%d\n",
            value, MOST_BLOCKS);
        return;
    }
    LogPrintMessage("CSporkManager::ExecuteSpork -- Reconsider Last %d Blocks\n", value);
    {
        LOCK(cs_main);
        WaiveObjections();
    }
    CValidationState state;
    ActivateBestChain(state, Params());
    nTimeLastReconsider = GetSteadyTime();
}

bool CSporkManager::CheckSPORK_6_JPOSValue(int id, int64_t value, std::string& error) const
{
    if (id != SPORK_6_JPOS_ENABLED || value == OFF) return true;
    int height, seats;
    if (!SplitJposSpork(value, height, seats)) {
        throw std::runtime_error(
            "bad lexical cast: source type value could not be interpreted as target");
    }
    if (seats > 0 && seats <= std::ssize(Params().OfficialMasternodes())) return true;
    error =
        "value less than or equal to 0 or greater than the total number of official master nodes";
    return false;
}

std::optional<CSporkMessage> CSporkManager::FindById(int id) const
{
    LOCK(mutex);
    const auto it = mapSporksById.find(id);
    return it == mapSporksById.end() ? std::nullopt : std::optional(it->second);
}

std::optional<CSporkMessage> CSporkManager::FindByHash(const uint256& hash) const
{
    LOCK(mutex);
    const auto it = mapSporks.find(hash);
    return it == mapSporks.end() ? std::nullopt : std::optional(it->second);
}

bool CSporkManager::Store(const CSporkMessage& spork)
{
    const uint256 hash = spork.GetHash();
    LOCK(mutex);
    const auto [held, first] = mapSporksById.try_emplace(spork.nSporkID, spork);
    if (!first && !spork.Replaces(held->second)) return false;
    mapSporks.erase(held->second.GetHash());
    mapSporks[hash] = held->second = spork;
    ReviewObjections();
    return true;
}

void CSporkManager::Clear()
{
    LOCK(mutex);
    mapSporksById.clear();
    mapSporks.clear();
    signerKey.reset();
    nTimeLastReconsider = 0;
}
