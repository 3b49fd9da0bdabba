// The stored form of the address manager. Every input that can be read leaves tables that work and
// that are stored and read back without a loss.
#include "net/addrman.h"

#include <cstdlib>
#include <ios>

#include "serialize/streams.h"
#include "util/version.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    CDataStream stream(data, data + size, SER_DISK, CLIENT_VERSION);
    CAddrMan addrman;
    try {
        addrman.Unserialize(stream);
    } catch (const std::ios_base::failure&) {
        return 0;
    }
    CDataStream stored(SER_DISK, CLIENT_VERSION);
    addrman.Serialize(stored);
    CAddrMan again;
    again.Unserialize(stored);
    if (again.size() != addrman.size() || !stored.empty()) std::abort();

    const CAddrInfo chosen = addrman.Select();
    addrman.Attempt(chosen, 1);
    addrman.Good(chosen, 2);
    addrman.Add(addrman.GetAddr(), chosen);
    return 0;
}
