#include "masternode/config.h"

#include "keys/address.h"
#include "masternode/rules.h"
#include "net/netbase.h"
#include "primitives/transaction.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/privatefile.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/translation.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <regex>
#include <sstream>

CMasternodeConfig masternodeConfig;

namespace
{
constexpr std::string_view TEMPLATE =
    "# Masternode config file\n"
    "# Format: alias IP:port masternodeprivkey collateral_output_txid collateral_output_index\n"
    "# Example: mn1 127.0.0.2:15555 9TuvWxYzabcdefghijkmnopqrstuvwxyzABCDEFGHJKLMNPQRST "
    "2bcd3c84c84f87eaa86e4e56834c92927a07f9e18718810b92e0d0324456a67c 0\n";

// Some editors begin a text file with it.
constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";

// A line ends with a line feed, a carriage return or both.
bool GetLine(std::istream& text, std::string& line)
{
    line.clear();
    for (char c; text.get(c); line += c) {
        if (c == '\r' && text.peek() == '\n') text.get();
        if (c == '\r' || c == '\n') return true;
    }
    return !line.empty();
}

// Errors reach the log and the screen, so whatever may be a private key or a piece of one is left
// out, in whatever field it stands.
std::string Quote(int number, const std::string& line)
{
    static const std::regex secret("[[:alnum:]]{20,99}");
    return "\n" + tinyformat::format(_("Line: %d"), number) + "\n\"" +
           std::regex_replace(line, secret, "***") + "\"";
}

// The error, or nothing when a masternode may have this address.
std::string CheckAddress(const std::string& address, int number, const std::string& line)
{
    int port = 0;
    std::string host;
    SplitHostPort(address, port, host);
    if (port == 0 || host.empty()) {
        return _("Failed to parse host:port string") + Quote(number, line);
    }
    if (IsMasternodePortAllowed(port)) return "";

    const std::string invalid = _("Invalid port detected in masternode.conf");
    const int mainPort = GetMainNetworkPort();
    if (IsMainNetwork()) {
        return invalid + "\n" + tinyformat::format(_("Port: %d"), port) + Quote(number, line) +
               "\n" + tinyformat::format(_("(must be %d for mainnet)"), mainPort);
    }
    return invalid + Quote(number, line) + "\n" +
           tinyformat::format(_("(%d could be used only on mainnet)"), mainPort);
}
}  // namespace

COutPoint CMasternodeConfig::CMasternodeEntry::GetOutPoint() const
{
    return COutPoint(uint256S(strTxHash), static_cast<uint32_t>(atoi(strOutputIndex)));
}

bool CMasternodeConfig::read(std::string& strErrorText)
{
    const std::filesystem::path path = GetMasternodeConfigFile();
    std::error_code ignored;
    if (std::filesystem::symlink_status(path, ignored).type() ==
        std::filesystem::file_type::not_found) {
        WritePrivateFile(path, TEMPLATE);  // private keys will be added to it
        return true;
    }
    std::ifstream file(path);
    if (!read(file, strErrorText)) return false;
    // A wallet without its masternodes would spend their collaterals.
    if (file.eof()) return true;
    strErrorText = path.string() + ": " + std::strerror(errno);
    return false;
}

bool CMasternodeConfig::read(std::istream& lines, std::string& strErrorText)
{
    std::string line;
    for (int number = 1; GetLine(lines, line); ++number) {
        if (number == 1 && line.starts_with(BYTE_ORDER_MARK)) line.erase(0, BYTE_ORDER_MARK.size());
        std::istringstream fields(line);
        std::string alias, address, key, txHash, index;
        if (!(fields >> alias) || alias.starts_with('#')) continue;
        // Aliases are shown, so none may be a private key.
        if (CQuenarySecret().SetString(alias) || !(fields >> address >> key >> txHash >> index)) {
            strErrorText = _("Could not parse masternode.conf") + Quote(number, line);
            return false;
        }
        if (std::string error = CheckAddress(address, number, line); !error.empty()) {
            strErrorText = std::move(error);
            return false;
        }
        add(alias, address, key, txHash, index);
    }
    return true;
}

void CMasternodeConfig::add(std::string alias, std::string address, std::string privKey,
                            std::string txHash, std::string outputIndex)
{
    entries.push_back({std::move(alias), std::move(address), std::move(privKey), std::move(txHash),
                       std::move(outputIndex)});
}

void CMasternodeConfig::LogClashes() const
{
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        const auto clashes = [&](const CMasternodeEntry& earlier) {
            return earlier.strAlias == entry->strAlias || earlier.strPrivKey == entry->strPrivKey ||
                   earlier.GetOutPoint() == entry->GetOutPoint();
        };
        const auto earlier = std::find_if(entries.begin(), entry, clashes);
        if (earlier == entry) continue;
        LogPrintMessage("The masternodes %s and %s have the same alias, key or collateral\n",
                        earlier->strAlias, entry->strAlias);
    }
}

const CMasternodeConfig::CMasternodeEntry* CMasternodeConfig::find(const std::string& alias) const
{
    const auto found = std::ranges::find(entries, alias, &CMasternodeEntry::strAlias);
    return found == entries.end() ? nullptr : &*found;
}
