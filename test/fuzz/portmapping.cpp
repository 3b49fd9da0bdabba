// A router's answers to the search for it, one HTTP reply after the other.
#include "connections/upnp.h"

#include <dlfcn.h>
#include <miniupnpc/miniupnpc.h>
#include <netdb.h>

#include <boost/thread/thread.hpp>

#include "connections/local.h"
#include "consensus/chainparams.h"
#include "loopback.h"
#include "util/log.h"

static AnsweringServer router;

// An answer may name any host as the place to go on. Only the router is found.
extern "C" int getaddrinfo(const char* host, const char* port, const addrinfo* hints,
                           addrinfo** result)
{
    static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, __func__));
    const bool parsesOnly = !port && hints && hints->ai_flags & AI_NUMERICHOST;
    const bool isRouter =
        host && port && host + (':' + std::string(port)) == router.listener.Address();
    return parsesOnly || isRouter ? real(host, port, hints, result) : EAI_NONAME;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    static const bool fReady = (SelectParams("regtest"), true);
    if (!fReady) return 0;
    router.SetAnswers(data, size);

    std::string url = "http://" + router.listener.Address() + "/router.xml";
    char service[] = "urn:schemas-upnp-org:service:WANIPConnection:1";
    char none[] = "";
    UPNPDev device{};
    device.descURL = url.data();
    device.st = service;
    device.usn = none;
    // Ends when it would wait for the renewal.
    boost::thread mapping([&] {
        try {
            KeepPortMapped(&device);
        } catch (const boost::thread_interrupted&) {
        }
    });
    mapping.interrupt();
    mapping.join();
    LOCK(cs_mapLocalHost);
    mapLocalHost.clear();
    return 0;
}
