// What the commands on masternodes share.
#pragma once

#include <univalue.h>

#include <string>
#include <vector>

class CPubKey;
struct AliasResult;

// The handler of masternodelist, which "masternode list" stands for.
UniValue masternodelist(const UniValue& params, bool fHelp);

// Fails the command unless there is a wallet that can sign.
void EnsureWalletCanSign();
// The alias, which follows the subcommand.
const std::string& AliasFromParams(const UniValue& params);

// The address of a key.
std::string KeyToAddress(const CPubKey& key);
// Lets the list find the latest payments, and gives the height of the tip.
int UpdateLastPayments();

UniValue AliasResultToJSON(const AliasResult& result);
// For an alias that masternode.conf lacks.
UniValue UnknownAliasToJSON(const std::string& alias, const std::string& result);
// The members "overall" and "detail". The summary takes successes, failures and their sum; those
// that were left alone follow.
UniValue AliasResultsToJSON(const std::vector<AliasResult>& results, const char* summary);
