#include "node/interaction.h"

#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/strencodings.h"
#include "util/version.h"

#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>

namespace
{
void LogInteraction(const std::string& cause, const std::string& effect)
{
    LogPrintMessage("%s: parameter interaction: %s -> setting %s\n", "InitParameterInteraction",
                    cause, effect);
}

void SoftSet(const char* cause, std::initializer_list<std::pair<const char*, bool>> options)
{
    for (const auto& [option, value] : options) {
        if (SoftSetBoolArg(option, value)) {
            LogInteraction(cause, std::string(option) + (value ? "=1" : "=0"));
        }
    }
}
}  // namespace

void InitLogging()
{
    fPrintToConsole = GetBoolOption("-printtoconsole");
    fPrintToDebugLog = GetBoolOption("-printtodebuglog") && !fPrintToConsole;
    fLogTimestamps = GetBoolOption("-logtimestamps");
    fLogTimeMicros = GetBoolOption("-logtimemicros");
    fLogThreadNames = GetBoolOption("-logthreadnames");
    fLogIPs = GetBoolOption("-logips");

    LogPrintStr(std::string(20, '\n'));
    LogPrintMessage("Kova Core version %s (%s)\n", FormatFullVersion(), CLIENT_DATE);
}

// The order matters: a rule reads what those before it have set, and the first one wins.
void InitParameterInteraction()
{
    if (IsArgSet("-bind")) SoftSet("-bind set", {{"-listen", true}});
    if (IsArgSet("-whitebind")) SoftSet("-whitebind set", {{"-listen", true}});
    if (GetBoolOption("-masternode")) SoftSet("-masternode=1", {{"-listen", true}});
    if (!GetArgs("-connect").empty()) {
        SoftSet("-connect set", {{"-dnsseed", false}, {"-listen", false}});
    }
    if (IsArgSet("-proxy")) {
        SoftSet("-proxy set", {{"-listen", false}, {"-upnp", false}, {"-discover", false}});
    }
    if (!GetBoolOption("-listen")) {
        SoftSet("-listen=0", {{"-upnp", false}, {"-discover", false}, {"-listenonion", false}});
    }
    if (IsArgSet("-externalip")) SoftSet("-externalip set", {{"-discover", false}});
    if (GetBoolOption("-salvagewallet")) SoftSet("-salvagewallet=1", {{"-rescan", true}});
    if (GetBoolArg("-zapwallettxes", false)) SoftSet("-zapwallettxes=<mode>", {{"-rescan", true}});
    if (GetBoolOption("-blocksonly")) {
        SoftSet("-blocksonly=1", {{"-whitelistrelay", false}, {"-walletbroadcast", false}});
    }
    if (GetBoolOption("-whitelistforcerelay")) {
        SoftSet("-whitelistforcerelay=1", {{"-whitelistrelay", true}});
    }
    if (!GetBoolOption("-enablequicklock") && SoftSetArg("-quicklockdepth", "0")) {
        LogInteraction("-enablequicklock=false", "-nQuicklockDepth=0");
    }

    // A provider of liquidity mixes all coins that the wallet has.
    if (const int32_t level = GetNumberOption("-liquidityprovider"); level > 0) {
        const std::string cause = "-liquidityprovider=" + itostr(level);
        for (const auto& [option, value] : {std::pair("-enablemixwell", "1"),
                                            {"-mixwellrounds", "99999"},
                                            {"-mixwellamount", "999999"},
                                            {"-mixwellmultisession", "0"}}) {
            SetArg(option, value);
            LogInteraction(cause, std::string(option) + "=" + value);
        }
    }

    if (IsHex(GetArg("-hdseed", "not hex")) &&
        (IsArgSet("-mnemonic") || IsArgSet("-mnemonicpassphrase"))) {
        EraseArg("-mnemonic");
        EraseArg("-mnemonicpassphrase");
        LogPrintMessage(
            "%s: parameter interaction: can't use -hdseed and -mnemonic/-mnemonicpassphrase "
            "together, will prefer -seed\n",
            "InitParameterInteraction");
    }
}
