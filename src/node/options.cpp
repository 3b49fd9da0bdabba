#include "node/options.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "primitives/amount.h"
#include "util/args.h"
#include "util/log.h"
#include "util/money.h"
#include "util/options.h"
#include "util/strencodings.h"
#include "util/threads.h"
#include "util/tinyformat.h"
#include "util/translation.h"

#include <type_traits>

namespace
{
using tinyformat::format;

std::string TextOf(const OptionText& text)
{
    return text.translated ? _(text.text) : text.text;
}

// "%%" is no placeholder.
int CountPlaceholders(const std::string& text)
{
    int count = 0;
    for (size_t at = 0; (at = text.find('%', at)) != std::string::npos; ++at) {
        if (text.compare(at, 2, "%%") == 0) {
            ++at;
        } else {
            ++count;
        }
    }
    return count;
}

std::string FillDefault(const OptionRow& row, const std::string& text)
{
    const int placeholders = CountPlaceholders(text);
    if (placeholders == 0) return format(text);
    return std::visit(
        [&]<typename T>(const T& value) {
            if constexpr (std::is_same_v<T, std::monostate> || std::is_same_v<T, Kind>) {
                return text;
            } else if constexpr (std::is_same_v<T, Money>) {
                return format(text, CURRENCY_UNIT, FormatMoney(value.units));
            } else {
                return placeholders == 1 ? format(text, value)
                                         : format(text, row.least, row.most, value);
            }
        },
        row.value);
}

std::string DescribeDebug(const std::string& text, HelpMessageMode mode)
{
    std::string categories =
        JoinLogCategories(", ") + " (or specifically: " + JoinServiceCategories(", ") + ")";
    if (mode == HMM_WINDOWED) categories += ", qt";
    return format(text, 0) + ". " +
           _("If <category> is not supplied or if <category> = 1, output all debugging "
             "information.") +
           _("<category> can be:") + " " + categories + ".";
}

// Some texts name something else than the row's default.
std::string Describe(const OptionRow& row, HelpMessageMode mode)
{
    const CChainParams& main = Params(CBaseChainParams::MAIN);
    const CChainParams& test = Params(CBaseChainParams::TESTNET);
    const std::string_view name = row.name;
    std::string text = TextOf(row.text);
    if (*row.moreText.text) text += " " + TextOf(row.moreText);

    if (name == "-assumevalid") {
        return format(text, main.GetConsensus().hashAssumeValid.GetHex(),
                      test.GetConsensus().hashAssumeValid.GetHex());
    }
    if (name == "-par") return format(text, -GetNumCores(), 16, 0);
    if (name == "-prune") return format(text, 945);
    if (name == "-onion") return format(text, "-proxy");
    if (name == "-port") return format(text, main.DefaultPort(), test.DefaultPort());
    if (name == "-rpcport") {
        return format(text, BaseParams(CBaseChainParams::MAIN).RPCPort(),
                      BaseParams(CBaseChainParams::TESTNET).RPCPort());
    }
    if (name == "-checkblockindex" || name == "-checkmempool") {
        return format(text, main.IndexChecksDefault());
    }
    if (name == "-acceptnonstdtxn") {
        return format(text, "testnet/regtest only; ", !test.StandardOnly());
    }
    if (name == "-mempoolreplacement") return format(text, 0);
    if (name == "-debug") return DescribeDebug(text, mode);
    return FillDefault(row, text);
}

bool IsShown(const OptionRow& row, HelpMessageMode mode, bool showDebug)
{
    switch (row.shown) {
        case Shown::EVERYWHERE:
            return true;
        case Shown::DEVELOPERS:
            return showDebug;
        case Shown::DAEMON:
            return mode == HMM_DAEMON;
        case Shown::WINDOWS:
            return mode == HMM_WINDOWED;
        case Shown::NOBODY:
            break;
    }
    return false;
}
}  // namespace

std::string HelpMessage(HelpMessageMode mode)
{
    const bool showDebug = GetBoolOption("-help-debug");
    std::string help;
    for (const OptionRow& row : OPTIONS) {
        if (!IsShown(row, mode, showDebug)) continue;
        if (row.name.empty()) {
            help += HelpMessageGroup(TextOf(row.text));
            continue;
        }
        std::string option(row.name);
        if (*row.argument) option += std::string("=") + row.argument;
        help += HelpMessageOpt(option, Describe(row, mode));
    }
    return help;
}

std::string LicenseInfo()
{
    const std::string paragraphs[] = {
        tinyformat::format(_("Copyright (C) %i The Kova Core developers"), 2026),
        _("This is experimental software."),
        _("Distributed under the MIT software license, see the accompanying file COPYING or "
          "<https://opensource.org/licenses/MIT>."),
        _("This program uses the OpenSSL toolkit <https://www.openssl.org/> with cryptographic "
          "software written by Eric Young, and UPnP software written by Thomas Bernard."),
    };
    std::string text;
    for (const std::string& paragraph : paragraphs) {
        text += (text.empty() ? "" : "\n") + FormatParagraph(paragraph) + "\n";
    }
    return text;
}
