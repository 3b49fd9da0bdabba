#include "consensus/chainrules.h"

#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "keys/address.h"
#include "keys/base58.h"
#include "primitives/block.h"
#include "primitives/merkle.h"
#include "primitives/payload_class.h"
#include "script/standard.h"

#include <algorithm>
#include <cassert>
#include <iterator>

const std::string g_strCriticalAddress = "Xx7fUGPeMLr7gyYfWEF5nC2AXaar95sZnQ";
const std::string g_strCancelledKovaAddress = "XagqqFetxiDb9wbartKDrXgnqLah9fKoTx";
const std::string g_strCancelledAssetAddress = "XagqqFetxiDb9wbartKDrXgnqLahHSe2VE";
const std::string g_strPutCandyAddress = "XagqqFetxiDb9wbartKDrXgnqLahUovwfs";
const std::string g_strCancelledMoneroCandyAddress = "XagqqFetxiDb9wbartKDrXgnqLah6SqX2S";

namespace
{
// From this version on, locks are counted in blocks of the produced chain.
constexpr int PRODUCED_LOCK_VERSION = 103;

// Confirmations that a mined coinbase needs.
constexpr int MINED_MATURITY = 100;

constexpr CAmount FIRST_BURN = 500 * COIN;

constexpr size_t PAYLOAD_FEE_STEP = 300;
constexpr CAmount PAYLOAD_STEP_FEE = 10000;

// The burn loses a twentieth each month, rounded to hundredths of a coin, down to 50 coins.
CAmount DecayBurn(int months)
{
    double coins = 500.0;
    for (int i = 0; i < months; ++i) {
        coins *= 0.95;
        const int third = static_cast<int64_t>(coins * 1000) % 10;
        const int fourth = static_cast<int64_t>(coins * 10000) % 10;
        int64_t hundredths = coins * 100;
        if (third >= 5 || (third == 4 && fourth >= 5)) ++hundredths;
        coins = std::max(50.0, hundredths / 100.0);
    }
    CAmount amount = coins * 100000000.0;
    // One unit lost to the binary fraction.
    if (amount % 1000000 == 999999) ++amount;
    return amount;
}

bool IsCountedInMinedBlocks(int txHeight, int txVersion)
{
    return txVersion < PRODUCED_LOCK_VERSION && txHeight < g_nStartJPOSHeight;
}
}  // namespace

std::string OnSelectedNetwork(const std::string& fixedAddress)
{
    std::vector<unsigned char> bytes;
    DecodeBase58Check(fixedAddress, bytes);
    CKeyID id;
    assert(bytes.size() > id.size());
    std::copy(bytes.end() - id.size(), bytes.end(), id.begin());
    return CQuenaryAddress(id).ToString();
}

CBlock CreateCriticalBlock(const CBlockIndex* prev, int32_t version, uint32_t time, uint32_t bits)
{
    if (!prev) return CBlock();

    CMutableTransaction tx;
    tx.nVersion = 101;
    tx.vin.resize(1);
    tx.vin[0].scriptSig = CScript() << CScriptNum(g_nCriticalHeight) << OP_0;
    tx.vout.emplace_back(g_nCriticalReward,
                         GetScriptForDestination(CQuenaryAddress(g_strCriticalAddress).Get()));

    CBlock block;
    block.vtx.emplace_back(std::move(tx));
    block.nVersion = version;
    block.hashPrevBlock = prev->GetBlockHash();
    block.hashMerkleRoot = BlockMerkleRoot(block);
    block.nTime = time;
    block.nBits = bits;
    return block;
}

bool HasExactRules(int height)
{
    return height >= Params().GetConsensus().nExactRulesHeight;
}

bool CheckUnlockedHeight(int txVersion, int64_t blocks)
{
    return txVersion < PRODUCED_LOCK_VERSION ? blocks >= 16129 && blocks <= 2073600
                                             : blocks >= 80641 && blocks <= 10368000;
}

int64_t GetEffectiveUnlockHeight(int txHeight, int64_t unlockHeight, int txVersion)
{
    if (!IsCountedInMinedBlocks(txHeight, txVersion) || unlockHeight < g_nStartJPOSHeight) {
        return unlockHeight;
    }
    return g_nStartJPOSHeight + (unlockHeight - g_nStartJPOSHeight) * ConvertBlockNum();
}

bool IsLockedTxOutByHeight(int txHeight, const CTxOut& out, int txVersion)
{
    const int64_t unlockHeight = out.nUnlockedHeight;
    if (unlockHeight <= 0 || txVersion <= 0) return false;

    return g_nChainHeight < GetEffectiveUnlockHeight(txHeight, unlockHeight, txVersion) &&
           CheckUnlockedHeight(txVersion, unlockHeight - txHeight);
}

int64_t GetLockEnd(int txHeight, const CTxOut& out, int txVersion)
{
    return IsLockedTxOutByHeight(txHeight, out, txVersion)
               ? GetEffectiveUnlockHeight(txHeight, out.nUnlockedHeight, txVersion)
               : 0;
}

int GetLockedMonthByHeight(int txHeight, const CTxOut& out, int txVersion)
{
    int64_t unlockHeight = out.nUnlockedHeight;
    if (unlockHeight <= 0 || txVersion <= 0 || unlockHeight < txHeight) return 0;

    // The old rule stretched the height, not the length.
    if (!HasExactRules(g_nChainHeight) && txVersion < PRODUCED_LOCK_VERSION &&
        txHeight >= g_nStartJPOSHeight) {
        unlockHeight *= ConvertBlockNum();
    }
    const int month = IsCountedInMinedBlocks(txHeight, txVersion) ? MINED_MONTH : PRODUCED_MONTH;
    const int64_t months = (unlockHeight - txHeight + month - 1) / month;
    // Anyone can get an output with an odd length into the chain, so it is no error.
    return std::min<int64_t>(months, MAX_LOCK_MONTHS);
}

int GetMaturityHeight(int coinbaseHeight)
{
    const int start = g_nStartJPOSHeight;
    if (coinbaseHeight + MINED_MATURITY <= start) return coinbaseHeight + MINED_MATURITY;
    const int missing = MINED_MATURITY - std::max(0, start - coinbaseHeight);
    return std::max(start, coinbaseHeight) + missing * ConvertBlockNum();
}

bool IsCoinbaseMature(int coinbaseHeight, int spendHeight)
{
    const int start = g_nStartJPOSHeight;
    if (HasExactRules(spendHeight) || coinbaseHeight > start || spendHeight <= start) {
        return spendHeight >= GetMaturityHeight(coinbaseHeight);
    }
    // The old rule took a distance for a height.
    const double passed = (start - coinbaseHeight) / double(MINED_MATURITY);
    const int maturity = MINED_MATURITY * ConvertBlockNum();
    return spendHeight >= static_cast<int>((1.0 - passed) * maturity + 1.0);
}

CAmount GetCancelledAmount(int height)
{
    return height < g_nStartJPOSHeight ? GetPowCancelledAmount(height)
                                       : GetJPOSCancelledAmount(height);
}

CAmount GetPowCancelledAmount(int height)
{
    const int blocks = height - g_nProtocolV2Height;
    if (blocks < 0) return 0;
    return blocks < MINED_MONTH ? FIRST_BURN : DecayBurn(blocks / MINED_MONTH);
}

CAmount GetJPOSCancelledAmount(int height)
{
    const int days = (height - g_nStartJPOSHeight) / (PRODUCED_MONTH / 30) +
                     (g_nStartJPOSHeight - g_nProtocolV2Height) / (MINED_MONTH / 30);
    return days < 30 ? FIRST_BURN : DecayBurn(days / 30);
}

CAmount GetTxAdditionalFee(const CTransaction& tx)
{
    CAmount fee = 0;
    for (const CTxOut& out : tx.vout) {
        const size_t size = out.vReserve.size();
        if (size > MAX_PAYLOAD_BYTES) return -1;
        if (size <= std::size(PAYLOAD_MARKER)) continue;
        fee += (size + PAYLOAD_FEE_STEP - 1) / PAYLOAD_FEE_STEP * PAYLOAD_STEP_FEE;
    }
    return fee;
}
