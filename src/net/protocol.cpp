#include "net/protocol.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "util/log.h"
#include "util/tinyformat.h"

CMessageHeader::CMessageHeader(const MessageStart& messageStart, const std::string& command,
                               uint32_t size)
    : messageStart(messageStart), nMessageSize(size)
{
    command.copy(this->command, COMMAND_SIZE);
}

std::string CMessageHeader::GetCommand() const
{
    return std::string(command, std::find(command, command + COMMAND_SIZE, '\0'));
}

bool CMessageHeader::IsValid(const MessageStart& expected) const
{
    if (messageStart != expected) return false;

    const char* end = command + COMMAND_SIZE;
    const char* nameEnd = std::find(command, end, '\0');
    const bool wellFormed =
        std::all_of(command, nameEnd, [](char c) { return c >= ' ' && c <= '~'; }) &&
        std::all_of(nameEnd, end, [](char c) { return c == '\0'; });
    if (!wellFormed) return false;

    if (nMessageSize > MAX_SIZE) {
        LogPrintMessage("CMessageHeader::IsValid(): (%s, %u bytes) nMessageSize > MAX_SIZE\n",
                        GetCommand(), nMessageSize);
        return false;
    }
    return true;
}

const std::vector<std::string>& getAllNetMessageTypes()
{
#define WIRE_NAME(name, text) text,
    static const std::vector<std::string> types = {NET_MESSAGES(WIRE_NAME)};
#undef WIRE_NAME
    return types;
}

std::string CInv::GetCommand() const
{
    using namespace NetMsgType;
    constexpr const char* COMMANDS[] = {
        TX,
        BLOCK,
        "filtered block",
        TXLOCKREQUEST,
        TXLOCKVOTE,
        SPORK,
        MASTERNODEPAYMENTVOTE,
        MASTERNODEPAYMENTBLOCK,
        MNBUDGETVOTE,
        MNBUDGETPROPOSAL,
        MNBUDGETFINAL,
        MNBUDGETFINALVOTE,
        MNQUORUM,
        MNANNOUNCE,
        MNPING,
        UBTX,
        MNGOVERNANCEOBJECT,
        MNGOVERNANCEOBJECTVOTE,
        MNVERIFY,
    };
    static_assert(std::size(COMMANDS) == MSG_TYPES_END - MSG_TX);
    if (!IsKnownType()) {
        throw std::out_of_range(
            tinyformat::format("CInv::GetCommand(): type=%d unknown type", type));
    }
    return COMMANDS[type - 1];
}

std::string CInv::ToString() const
{
    const std::string kind = IsKnownType() ? GetCommand() : tinyformat::format("0x%08x", type);
    return kind + " " + hash.ToString();
}
