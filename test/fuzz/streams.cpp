// The serialization of every built-in kind: the first byte chooses the kind, the rest is read as
// it.
#include "serialize/streams.h"

#include <cstdlib>
#include <ios>
#include <list>
#include <map>
#include <set>
#include <string>

#include "util/uint256.h"

namespace
{

// An object that was read is written as the same bytes, unless several forms read alike.
template <typename T>
void ReadAndWrite(CDataStream stream, bool onlyForm = true)
{
    const std::string before(stream.begin(), stream.end());
    T value{};
    stream >> value;
    const std::string taken = before.substr(0, before.size() - stream.size());

    CDataStream again(stream.GetType(), stream.GetVersion());
    again << value;
    if (again.size() != stream.GetSerializeSize(value)) std::abort();
    if (onlyForm && std::string(again.begin(), again.end()) != taken) std::abort();
    T copy{};
    again >> copy;
    if (!again.empty() || copy != value) std::abort();
}

template <typename Number>
struct Packed {
    Number n = 0;
    bool operator==(const Packed&) const = default;
    SERIALIZATION_OP { READ_WRITE(CVarInt(self.n)); }
};

struct Limited {
    std::string text;
    bool operator==(const Limited&) const = default;
    SERIALIZATION_OP { READ_WRITE(LimitedString<100>(self.text)); }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0) return 0;
    const CDataStream stream(data + 1, data + size, SER_DISK, PROTOCOL_VERSION);
    try {
        switch (data[0]) {
            case '0':
                ReadAndWrite<std::vector<unsigned char>>(stream);
                break;
            case '1':
                ReadAndWrite<std::vector<uint256>>(stream);
                break;
            case '2':
                ReadAndWrite<std::list<std::pair<uint16_t, std::string>>>(stream);
                break;
            case '3':
                ReadAndWrite<std::map<std::string, std::set<int>>>(stream, false);
                break;
            case '4':
                ReadAndWrite<std::vector<std::vector<Packed<uint64_t>>>>(stream);
                break;
            case '5':
                ReadAndWrite<Packed<uint32_t>>(stream);
                break;
            case '6':
                ReadAndWrite<Packed<int>>(stream);
                break;
            case '7':
                ReadAndWrite<std::vector<Limited>>(stream);
                break;
        }
    } catch (const std::ios_base::failure&) {
        // The answer to bytes that are no such record.
    }
    return 0;
}
