// What peers say of messages, items and addresses, and the addresses that users type: the first
// byte chooses the kind.
#include <cstdlib>
#include <ios>
#include <string>

#include "net/netbase.h"
#include "net/protocol.h"
#include "serialize/streams.h"
#include "util/log.h"

namespace
{
// A record that was read is written as the same bytes.
template <typename Record>
Record ReadAndWrite(const uint8_t* data, size_t size, int type, int version, Record record)
{
    CDataStream stream(data, data + size, type, version);
    const std::string before(stream.begin(), stream.end());
    stream >> record;
    CDataStream again(type, version);
    again << record;
    if (!before.starts_with(std::string(again.begin(), again.end()))) std::abort();
    return record;
}

// Walks through every judgement on an address.
void Judge(const CService& service)
{
    // Port 0 is no port in a text.
    const bool readable = service.IsValid() && service.GetPort() != 0;
    if (readable && LookupNumeric(service.ToString().c_str()) != service) std::abort();
    if (service.IsRoutable() != (service.GetGroup().size() > 1)) std::abort();
    if (service.IsRoutable() != (service.GetReachabilityFrom(&service) > 0)) std::abort();
    if (service.IsValid() && !CSubNet(service).Match(service)) std::abort();
}

void ReadTyped(const std::string& text)
{
    Judge(LookupNumeric(text.c_str(), 1));
    CSubNet subnet;
    if (LookupSubNet(text.c_str(), subnet) && !LookupSubNet(subnet.ToString().c_str(), subnet)) {
        std::abort();
    }
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    if (size == 0) return 0;
    const uint8_t* rest = data + 1;
    --size;
    try {
        switch (data[0]) {
            case 'h': {
                const auto header =
                    ReadAndWrite(rest, size, SER_NETWORK, INIT_PROTO_VERSION, CMessageHeader({}));
                if (header.IsValid(header.messageStart) && header.nMessageSize > MAX_SIZE) {
                    std::abort();
                }
                if (header.GetCommand().size() > CMessageHeader::COMMAND_SIZE) std::abort();
                break;
            }
            case 'i':
                ReadAndWrite(rest, size, SER_NETWORK, PROTOCOL_VERSION, CInv()).ToString();
                break;
            case 'a':
                Judge(ReadAndWrite(rest, size, SER_NETWORK, PROTOCOL_VERSION, CAddress()));
                break;
            case 'v':
                Judge(ReadAndWrite(rest, size, SER_NETWORK, INIT_PROTO_VERSION, CAddress()));
                break;
            case 't':
                ReadTyped(std::string(rest, rest + size));
                break;
        }
    } catch (const std::ios_base::failure&) {
        // The answer to bytes that end early.
    }
    return 0;
}
