// The wallet's coins by address. The caller holds cs_main and cs_wallet.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"

#include <map>
#include <set>

class CWallet;

std::map<CTxDestination, CAmount> GetAddressBalances(const CWallet& wallet);
// Addresses that the chain shows to have one owner.
std::set<std::set<CTxDestination>> GetAddressGroupings(const CWallet& wallet);
