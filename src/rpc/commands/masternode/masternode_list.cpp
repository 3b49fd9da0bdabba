// The masternode list, one member for each entry, in a choice of modes.
#include "masternode/list.h"
#include "rpc/commands/masternode/masternode_common.h"
#include "rpc/json/rows.h"
#include "rpc/server.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/version.h"

#include <algorithm>
#include <stdexcept>

namespace
{
int64_t ActiveSeconds(const CMasternode& entry)
{
    return SecondsBetween(entry.sigTime, entry.lastPing.sigTime);
}

// How the long lines begin.
std::string Summary(const CMasternode& entry)
{
    return tinyformat::format("%18s %d %s %d %8d", entry.GetStatus(), entry.nProtocolVersion,
                              KeyToAddress(entry.pubKeyCollateralAddress), entry.lastPing.sigTime,
                              ActiveSeconds(entry));
}

UniValue FullLine(const CMasternode& entry)
{
    return tinyformat::format("%s %10d %6d %s", Summary(entry), entry.nLastPaidTime,
                              entry.nLastPaidBlock, entry.addr.ToString());
}

UniValue InfoLine(const CMasternode& entry)
{
    return tinyformat::format(
        "%s %s %s %s", Summary(entry), SafeIntVersionToString(entry.lastPing.nPingSentinelVersion),
        entry.lastPing.fSentinelCurrent ? "current" : "expired", entry.addr.ToString());
}

// Whether a filter is held against the value too, beside the outpoint.
enum class Match { NEVER, PART, WHOLE };

struct Mode {
    const char* name;
    const char* description;
    UniValue (*value)(const CMasternode&);  // null for the rank, which no entry knows
    Match match = Match::NEVER;
    bool fShowsPayments = false;
};

using Entry = const CMasternode&;
const Mode MODES[] = {
    {"activeseconds", "Print the seconds from the announcement to the last ping",
     [](Entry entry) -> UniValue { return ActiveSeconds(entry); }},
    {"addr", "Print the network address",
     [](Entry entry) -> UniValue { return entry.addr.ToString(); }, Match::PART},
    {"full",
     "Print info in format 'status protocol payee lastseen activeseconds lastpaidtime "
     "lastpaidblock IP'",
     FullLine, Match::PART, true},
    {"info",
     "Print info in format 'status protocol payee lastseen activeseconds sentinelversion "
     "sentinelstate IP'",
     InfoLine, Match::PART},
    {"lastpaidblock", "Print the height of the block that paid it last",
     [](Entry entry) -> UniValue { return entry.nLastPaidBlock; }, Match::NEVER, true},
    {"lastpaidtime", "Print the time of the block that paid it last",
     [](Entry entry) -> UniValue { return entry.nLastPaidTime; }, Match::NEVER, true},
    {"lastseen", "Print the time of the last ping",
     [](Entry entry) -> UniValue { return entry.lastPing.sigTime; }},
    {"payee", "Print the address that is paid",
     [](Entry entry) -> UniValue { return KeyToAddress(entry.pubKeyCollateralAddress); },
     Match::PART},
    {"protocol", "Print the protocol version",
     [](Entry entry) -> UniValue { return entry.nProtocolVersion; }, Match::WHOLE},
    {"pubkey", "Print the masternode (not collateral) public key",
     [](Entry entry) -> UniValue { return HexStr(entry.pubKeyMasternode); }},
    {"rank", "Print the rank at the current block", nullptr},
    {"status",
     "Print the state: PRE_ENABLED, ENABLED, EXPIRED, OUTPOINT_SPENT, UPDATE_REQUIRED, "
     "WATCHDOG_EXPIRED, NEW_START_REQUIRED or POSE_BAN",
     [](Entry entry) -> UniValue { return entry.GetStatus(); }, Match::PART},
};

std::string Help()
{
    std::string help =
        "masternodelist ( \"mode\" \"filter\" )\n"
        "Get a list of masternodes in different modes\n"
        "\nArguments:\n"
        "1. \"mode\"      (string, optional, default \"status\") What to print of each masternode\n"
        "2. \"filter\"    (string, optional) Keeps those whose outpoint contains it; in some modes "
        "the value may match instead\n"
        "\nAvailable modes:\n";
    for (const Mode& mode : MODES) {
        const char* filter = mode.match == Match::PART    ? " (can be filtered, partial match)"
                             : mode.match == Match::WHOLE ? " (can be filtered, exact match)"
                                                          : "";
        help += tinyformat::format("  %-14s - %s%s\n", mode.name, mode.description, filter);
    }
    return help;
}

bool Contains(const std::string& text, const std::string& part)
{
    return text.find(part) != std::string::npos;
}
}  // namespace

UniValue masternodelist(const UniValue& params, bool fHelp)
{
    const std::string name = params.size() >= 1 ? params[0].get_str() : "status";
    const std::string filter = params.size() == 2 ? params[1].get_str() : "";
    const Mode* mode = std::ranges::find(MODES, name, &Mode::name);
    if (fHelp || mode == std::end(MODES)) throw std::runtime_error(Help());
    if (mode->fShowsPayments) UpdateLastPayments();

    JSONRows result(UniValue::VOBJ);
    const auto add = [&](const COutPoint& collateral, const UniValue& value) {
        const std::string outpoint = collateral.ToStringShort();
        if (Contains(outpoint, filter) ||
            (mode->match == Match::PART && Contains(value.getValStr(), filter)) ||
            (mode->match == Match::WHOLE && value.getValStr() == filter)) {
            result.Add(outpoint, value);
        }
    };
    if (mode->value) {
        for (const auto& [collateral, entry] : mnodeman.CopyMasternodeMap()) {
            add(collateral, mode->value(entry));
        }
    } else {
        CMasternodeMan::rank_pair_vec_t ranks;
        mnodeman.GetMasternodeRanks(ranks, -1, 0);
        for (const auto& [rank, entry] : ranks) add(entry.vin.prevout, rank);
    }
    return result.Finish();
}

static const CRPCCommand commands[] = {
    {"kova", "masternodelist", masternodelist, true},
};
static const RPCCommandRegistration registration(commands);
