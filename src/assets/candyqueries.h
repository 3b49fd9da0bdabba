// What is known about puts of candy and the claims from them. A put is named by its output. The
// conventions are those of queries.h.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

class COutPoint;
class uint256;
struct CCandyInfo;
struct CPutCandy_IndexKey;

// The puts of an asset.
bool GetAssetIdCandyInfo(const uint256& assetId, std::map<COutPoint, CCandyInfo>& puts);

// What an address claimed from a put.
bool GetGetCandyAmount(const uint256& assetId, const COutPoint& put, const std::string& address,
                       CAmount& amount, bool fWithMempool);
// What all addresses claimed from a put: in the chain and, with fWithMempool, in the pool. False
// only when the record of the claims is damaged.
bool GetGetCandyTotalAmount(const uint256& assetId, const COutPoint& put, CAmount& chainTotal,
                            CAmount& poolTotal, bool fWithMempool);
// The addresses that claimed from each put of an asset.
bool GetCOutPointAddress(const uint256& assetId,
                         std::map<COutPoint, std::vector<std::string>>& claims);
// The puts of an asset from which an address claimed.
bool GetCOutPointList(const uint256& assetId, const std::string& address,
                      std::vector<COutPoint>& puts);

// The coins that all addresses together held at a candy height.
bool GetTotalAmountByHeight(int height, CAmount& total);

// The heights of the first and the last block that may hold claims from a put.
std::pair<int64_t, int64_t> GetClaimHeights(int putHeight, int months);
// What an address can claim, to the last unit: the part of all coins that it held at the put's
// height, of the candy.
CAmount GetCandyShare(CAmount held, CAmount total, CAmount candy, int putHeight);

// Adds a claim to those that came before it in the block, unless all of them together with what is
// claimed already exceed the put. `running` takes their sum in either case.
bool CompareGetCandyPutCandyTotal(std::map<CPutCandy_IndexKey, CAmount>& mapClaimedCandy,
                                  const CPutCandy_IndexKey& put, CAmount claimed, CAmount putAmount,
                                  CAmount claim, CAmount& running);
