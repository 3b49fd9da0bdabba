#include "node/interaction.h"

#include "quicklock/quicklock.h"
#include "util/args.h"
#include "util/log.h"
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
    fPrintToConsole = GetBoolArg("-printtoconsole", false);
    fPrintToDebugLog = GetBoolArg("-printtodebuglog", true) && !fPrintToConsole;
    fLogTimestamps = GetBoolArg("-logtimestamps", true);
    fLogTimeMicros = GetBoolArg("-logtimemicros", false);
    fLogThreadNames = GetBoolArg("-logthreadnames", false);
    fLogIPs = GetBoolArg("-logips", false);

    LogPrintStr(std::string(20, '\n'));
    LogPrintMessage("Kova Core version %s (%s)\n", FormatFullVersion(), CLIENT_DATE);
}

// The order matters: a rule reads what those before it have set, and the first one wins.
void InitParameterInteraction()
{
    if (IsArgSet("-bind")) SoftSet("-bind set", {{"-listen", true}});
    if (IsArgSet("-whitebind")) SoftSet("-whitebind set", {{"-listen", true}});
    if (GetBoolArg("-masternode", false)) SoftSet("-masternode=1", {{"-listen", true}});
    if (!GetArgs("-connect").empty()) {
        SoftSet("-connect set", {{"-dnsseed", false}, {"-listen", false}});
    }
    if (IsArgSet("-proxy")) {
        SoftSet("-proxy set", {{"-listen", false}, {"-upnp", false}, {"-discover", false}});
    }
    if (!GetBoolArg("-listen", true)) {
        SoftSet("-listen=0", {{"-upnp", false}, {"-discover", false}, {"-listenonion", false}});
    }
    if (IsArgSet("-externalip")) SoftSet("-externalip set", {{"-discover", false}});
    if (GetBoolArg("-salvagewallet", false)) SoftSet("-salvagewallet=1", {{"-rescan", true}});
    if (GetBoolArg("-zapwallettxes", false)) SoftSet("-zapwallettxes=<mode>", {{"-rescan", true}});
    if (GetBoolArg("-blocksonly", false)) {
        SoftSet("-blocksonly=1", {{"-whitelistrelay", false}, {"-walletbroadcast", false}});
    }
    if (GetBoolArg("-whitelistforcerelay", true)) {
        SoftSet("-whitelistforcerelay=1", {{"-whitelistrelay", true}});
    }
    if (!GetBoolArg("-enablequicklock", fEnableQuicklock) && SoftSetArg("-quicklockdepth", "0")) {
        LogInteraction("-enablequicklock=false", "nQuicklockDepth=0");
    }

    // Who provides liquidity mixes whatever is there.
    if (const int32_t level = GetArg("-liquidityprovider", int64_t{0}); level > 0) {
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
