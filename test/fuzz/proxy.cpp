// What a SOCKS5 proxy answers. The first byte says whether it is shown credentials.
#include <sys/socket.h>

#include <cstdlib>

#include "loopback.h"
#include "net/netbase.h"
#include "util/log.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    if (size == 0) return 0;
    static const LoopbackListener listener;
    SetNameProxy(proxyType(LookupNumeric(listener.Address().c_str()), data[0] & 1));
    std::string asked;
    std::thread answering(
        [&] { asked = Exchange(listener.Accept(), std::string(data + 1, data + size)); });
    CService address;
    SOCKET s;
    bool fProxyFailed = false;
    const bool fConnected =
        ConnectSocketByName(address, s, "some.host:80", 0, 10000, &fProxyFailed);
    if (fConnected) CloseSocket(s);
    answering.join();
    if (fProxyFailed) std::abort();
    // Nothing is taken for a connection before the proxy knows the destination.
    if (fConnected && asked.find("some.host") == std::string::npos) std::abort();
    return 0;
}
