// What belongs to one deployment of the currency. The founders of a network supply new values.
//
// The keys below are points of the curve whose private keys nobody knows (their x coordinates are
// SHA-256 digests of plain texts), so nobody can sign an alert or a spork with them. The seed hosts
// are addresses reserved for documentation, so nobody is called. Changing the headline or the
// genesis key makes other genesis blocks, which need other nonces in chainparams.cpp.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace deployment
{
// The text in the coinbase of the genesis blocks.
inline constexpr std::string_view GENESIS_HEADLINE =
    "19/Jan/2014 Town rebuilds its old bridges with money that every neighbour can count again";

// Whom the genesis blocks pay: a public key, compressed or not.
inline constexpr std::string_view GENESIS_KEY =
    "04"
    "796caa549985abeec5dc338ea35c0235e22480fcb761f59e0a224c31de6826f7"
    "ea9a8488e9a08916b0fcc49cbfe3f3f4b500229fe540767c226ebdfdee3171fa";

// Compressed public keys that sign alerts and sporks.
inline constexpr std::string_view MAIN_ALERT_KEY =
    "02b3a1663d531458ecad4654bee80336b44bb9d64a9b55becdb8b5e1cf1f7edc5b";
inline constexpr std::string_view TEST_ALERT_KEY =
    "02257bf382460adeb38e3b613a8618c9f22bddeca1438920e24702f18e9a6e83e6";
inline constexpr std::string_view MAIN_SPORK_KEY =
    "0216d80a9e6ee2fd821358b9a250ce4728ed4e0bc66de3e5a79341d3080ad2ba11";
inline constexpr std::string_view TEST_SPORK_KEY =
    "026f273603c3214db2af558bf017eccf9aab7f0dca1ce40d6cf5f79ad11ab621be";

// Two heights for a chain that was there before these rules; 0 for a new one. By each of them all
// nodes must be updated (docs/founding.md).
//
// From here a produced block is signed whole by its producer; 0 stands for the first produced
// block. Older nodes follow unsigned blocks, too.
inline constexpr int MAIN_SIGNED_BLOCKS_HEIGHT = 0;
inline constexpr int TEST_SIGNED_BLOCKS_HEIGHT = 0;

// From here shares of candy are exact, locks last as long as they say, and payloads have one form
// (HasExactRules in consensus/chainrules.h). That allows what was forbidden before: older nodes
// refuse right claims of candy, and everything that comes after one.
inline constexpr int MAIN_EXACT_RULES_HEIGHT = 0;
inline constexpr int TEST_EXACT_RULES_HEIGHT = 0;
// Only tests change it, before SelectParams.
inline int g_nRegTestExactRulesHeight = 0;

// From here a mined block is never stamped before its parent (GetEarliestTime in consensus/pow.h),
// if the exact rules hold, too. 0, unless the chain had those from its first block but lacked this
// one: older nodes mine and follow blocks whose times go back.
inline constexpr int MAIN_ORDERED_TIMES_HEIGHT = 0;

// Hosts to ask for peers; there may be none. The test network uses the first four.
inline std::vector<std::string> SeedHosts()
{
    return {
        "192.0.2.1", "192.0.2.2", "192.0.2.3", "192.0.2.4", "192.0.2.5",
        "192.0.2.6", "192.0.2.7", "192.0.2.8", "192.0.2.9", "192.0.2.10",
    };
}

// Pages on the web, from "https://" on. Where there is none, nothing points to it.
//
// With the new versions. Alerts name it.
inline constexpr std::string_view WEB_SITE = "";
// On the use of applications. The registration form links to it.
inline constexpr std::string_view APPLICATION_GUIDE = "";
// For translators of the windows. The options link to it.
inline constexpr std::string_view TRANSLATION_SITE = "";
}  // namespace deployment
