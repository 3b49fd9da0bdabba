#include "connections/upnp.h"

#include <miniupnpc/miniupnpc.h>
#include <miniupnpc/upnpcommands.h>
#include <miniupnpc/upnperrors.h>

#include <boost/thread/thread.hpp>
#include <memory>
#include <string>

#include "connections/local.h"
#include "net/netbase.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/version.h"

namespace
{
constexpr int DISCOVERY_TIME = 2000;                  // milliseconds
constexpr int64_t RENEWAL_INTERVAL = 20 * 60 * 1000;  // milliseconds

struct Gateway {
    UPNPUrls urls{};
    IGDdatas data{};
    char lanAddress[64] = "";
    int nResult;  // of the search; 1: there is one and it is connected

    explicit Gateway(UPNPDev* devices)
#if MINIUPNPC_API_VERSION >= 18
        : nResult(
              UPNP_GetValidIGD(devices, &urls, &data, lanAddress, sizeof(lanAddress), nullptr, 0))
#else
        : nResult(UPNP_GetValidIGD(devices, &urls, &data, lanAddress, sizeof(lanAddress)))
#endif
    {
    }
    ~Gateway()
    {
        if (nResult != 0) FreeUPNPUrls(&urls);
    }
    Gateway(const Gateway&) = delete;
    Gateway& operator=(const Gateway&) = delete;
};

void LearnExternalAddress(const Gateway& gateway)
{
    char text[40] = "";
    const int nResult =
        UPNP_GetExternalIPAddress(gateway.urls.controlURL, gateway.data.first.servicetype, text);
    if (nResult != UPNPCOMMAND_SUCCESS) {
        LogPrintMessage("UPnP: GetExternalIPAddress() returned %d\n", nResult);
        return;
    }
    if (!text[0]) {
        LogPrintMessage("UPnP: GetExternalIPAddress failed.\n");
        return;
    }
    CNetAddr address;
    if (!LookupHost(text, address, false)) return;
    LogPrintMessage("UPnP: ExternalIPAddress = %s\n", address.ToString());
    AddLocal(address, LOCAL_UPNP);
}

void ThreadMapPort()
{
    int error = 0;
    const std::unique_ptr<UPNPDev, decltype(&freeUPNPDevlist)> devices(
        upnpDiscover(DISCOVERY_TIME, nullptr, nullptr, UPNP_LOCAL_PORT_ANY, 0, 2, &error),
        freeUPNPDevlist);
    KeepPortMapped(devices.get());
}
}  // namespace

void KeepPortMapped(UPNPDev* devices)
{
    const Gateway gateway(devices);
    if (gateway.nResult != 1) {
        LogPrintMessage("No valid UPnP IGDs found\n");
        return;
    }
    if (fDiscover) LearnExternalAddress(gateway);

    const std::string port = std::to_string(GetListenPort());
    const std::string description = "Kova Core " + FormatFullVersion();
    const char* url = gateway.urls.controlURL;
    const char* service = gateway.data.first.servicetype;
    try {
        for (;;) {
            const int nResult =
                UPNP_AddPortMapping(url, service, port.c_str(), port.c_str(), gateway.lanAddress,
                                    description.c_str(), "TCP", nullptr, "0");
            if (nResult == UPNPCOMMAND_SUCCESS) {
                LogPrintMessage("UPnP Port Mapping successful.\n");
            } else {
                LogPrintMessage("AddPortMapping(%s, %s, %s) failed with code %d (%s)\n", port, port,
                                gateway.lanAddress, nResult, strupnperror(nResult));
            }
            MilliSleep(RENEWAL_INTERVAL);
        }
    } catch (const boost::thread_interrupted&) {
        const int nResult = UPNP_DeletePortMapping(url, service, port.c_str(), "TCP", nullptr);
        LogPrintMessage("UPNP_DeletePortMapping() returned: %d\n", nResult);
        throw;
    }
}

void MapPort(bool fUseUPnP)
{
    static std::unique_ptr<boost::thread> thread;
    if (thread) {
        thread->interrupt();
        thread->join();
        thread.reset();
    }
    if (fUseUPnP) {
        thread = std::make_unique<boost::thread>([] { TraceThread("upnp", ThreadMapPort); });
    }
}
