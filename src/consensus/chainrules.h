// Rules of the chain that are the same on every network: the fork block, how long locked outputs
// stay locked, and what registrations and payloads cost. Everything here is computed from its
// arguments, the switch heights and g_nChainHeight.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <string>

class CBlock;
class CBlockIndex;
class CTransaction;
class CTxOut;

// Addresses of the main network that nobody has the key of.
extern const std::string g_strCriticalAddress;        // the fork block pays to it
extern const std::string g_strCancelledKovaAddress;   // burnt coins
extern const std::string g_strCancelledAssetAddress;  // destroyed assets
extern const std::string g_strPutCandyAddress;        // candy until it is claimed
extern const std::string g_strCancelledMoneroCandyAddress;

// One of these addresses as the selected network writes it: the same key hash behind the network's
// own prefix. Outputs, records and texts for the user hold it in this form.
std::string OnSelectedNetwork(const std::string& fixedAddress);

// The one block at g_nCriticalHeight that needs no proof of work, with the given header values.
CBlock CreateCriticalBlock(const CBlockIndex* prev, int32_t version, uint32_t time, uint32_t bits);

// Whether a block of that height follows the exact rules. Before them a lock that began while blocks
// were mined counted produced blocks like mined ones, the last mined coinbases could be spent at
// once, the coins of all addresses lacked what superblocks had paid, a payload was whatever the
// decoder could read, a spent collateral had no more turns at once, and a block could have any time
// of its slot.
bool HasExactRules(int height);

// Whether an output of a transaction of that version may be locked for that many blocks.
bool CheckUnlockedHeight(int txVersion, int64_t blocks);
// The height of the chain from which an output with that stored unlock height is free: the one
// answer for the chain, the wallet and the masternode list. A lock that an old transaction began while
// blocks were mined counts in mined blocks, each of which takes the time of several produced ones.
int64_t GetEffectiveUnlockHeight(int txHeight, int64_t unlockHeight, int txVersion);
bool IsLockedTxOutByHeight(int txHeight, const CTxOut& out, int txVersion);
// The same, with the height from which it is free; 0 when it is not locked, or no longer.
int64_t GetLockEnd(int txHeight, const CTxOut& out, int txVersion);
// The length of the lock in months, rounded up, at most 120; 0 for an output without one.
int GetLockedMonthByHeight(int txHeight, const CTxOut& out, int txVersion);

// Whether a block of spendHeight may spend the coinbase of a block of coinbaseHeight. What a mined
// one lacks of its 100 blocks at the switch, it waits for afterwards.
bool IsCoinbaseMature(int coinbaseHeight, int spendHeight);
// The first height at which it may.
int GetMaturityHeight(int coinbaseHeight);

// The coins that registering an application or issuing an asset burns.
CAmount GetCancelledAmount(int height);
CAmount GetPowCancelledAmount(int height);
CAmount GetJPOSCancelledAmount(int height);

// What a transaction pays for its payloads beside the ordinary fee; -1 when one is too large.
CAmount GetTxAdditionalFee(const CTransaction& tx);
