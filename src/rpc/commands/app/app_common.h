// What the commands of applications, assets and candy share. Failures are thrown as a JSONRPCError.
#pragma once

#include "consensus/sporkhooks.h"
#include "primitives/amount.h"
#include "storage/indexrecords.h"

#include <univalue.h>

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

class COutPoint;
class uint256;

// Parameters. All texts lose the spaces around them.
std::string TextFromValue(const UniValue& value);
// Takes any text: what is no id is the id of nothing.
uint256 IdFromValue(const UniValue& value);
// Fails with the code and the message unless it is an address.
std::string AddressFromValue(const UniValue& value, int code, const char* message);
// Empty when the parameter is absent.
std::string RemarksFromParams(const UniValue& params, std::size_t position);
// An amount of the asset above 0.
CAmount AssetAmountFromValue(const UniValue& value, const CAssetData& asset);
// What the asset may put aside as candy, and for how many months.
CAmount CandyAmountFromValue(const UniValue& value, const CAssetData& asset);
uint16_t CandyMonthsFromValue(const UniValue& value);
// A number from 1 to the value of a spork; 0 when it is none.
uint8_t KindFromValue(const UniValue& value, SporkId sporkId);
// Which transactions of an asset are wanted, by AssetTxClass.
uint8_t AssetTxClassFromValue(const UniValue& value);

// With fWithMempool the asset may still wait in the pool.
CAssetId_AssetInfo_IndexValue FindAsset(const uint256& assetId, bool fWithMempool);
// The same for the commands that describe an asset, which word its absence differently.
CAssetId_AssetInfo_IndexValue FindAssetToShow(const uint256& assetId);
// The transactions that the parameters ask for with an asset id and an AssetTxClass; never none.
std::vector<uint256> FindAssetTxIds(const UniValue& params);
// The time of the block that issued an asset; 0 while it waits in the pool. The caller holds
// cs_main.
int64_t GetIssueTime(const uint256& assetId);

// The transactions of the outputs, each once, in the order of their first output.
std::vector<uint256> GetTxIds(const std::vector<COutPoint>& outpoints);
// An object whose one member is the list of ids.
UniValue IdsToJSON(const char* key, const std::vector<uint256>& ids);
// Appends what an application's record says.
void AppToJSON(const CAppData& app, const std::string& adminAddress, UniValue& out);
// What every description of an asset begins with.
UniValue AssetNamesToJSON(const CAssetData& asset);

// The examples of a help text: a call from the command line, and the same over HTTP.
std::string HelpExamples(const std::string& method, std::initializer_list<std::string> args);

// In the help of commands that take an AssetTxClass: its values, the result and the title of the
// examples.
extern const char* const ASSET_TX_CLASSES;
// A list of asset ids as the result, and the title of the examples.
extern const char* const ASSET_LIST;
// The help of a command that describes an asset, with the members that follow the names.
std::string AssetInfoHelp(const std::string& method, const char* members);
