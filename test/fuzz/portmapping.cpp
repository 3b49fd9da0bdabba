// What a router answers to the one who looks for it, one HTTP reply after the other.
#include "connections/upnp.h"

#include <miniupnpc/miniupnpc.h>

#include <boost/thread/thread.hpp>

#include "connections/local.h"
#include "consensus/chainparams.h"
#include "loopback.h"
#include "util/log.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    static const bool fReady = (SelectParams("regtest"), true);
    static AnsweringServer router;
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
