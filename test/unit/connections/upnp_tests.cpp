#include "connections/upnp.h"

#include <gmock/gmock.h>
#include <miniupnpc/miniupnpc.h>

#include <boost/thread/thread.hpp>
#include <cstring>

#include "connections/local.h"
#include "fixture.h"
#include "log_capture.h"

using testing::HasSubstr;

namespace
{
constexpr const char* WAN_SERVICE = "urn:schemas-upnp-org:service:WANIPConnection:1";

// A router on the loopback: answers one HTTP request per connection and notes the actions.
class Router
{
public:
    explicit Router(int nMappingError = 0)
        : nMappingError(nMappingError), thread([this] { Serve(); })
    {
    }
    ~Router()
    {
        fStop = true;
        RawSocket(listener.service).Close();
        thread.join();
    }

    std::string Url() const { return "http://" + listener.service.ToString() + "/router.xml"; }
    std::string Requests()
    {
        std::lock_guard lock(mutex);
        return requests;
    }

private:
    void Serve()
    {
        while (!fStop) {
            RawSocket client(listener.Accept());
            const std::string request = ReadRequest(client);
            if (request.empty()) continue;
            {
                std::lock_guard lock(mutex);
                requests += request;
            }
            const auto [status, body] = Answer(request);
            client.Send("HTTP/1.1 " + status + "\r\nContent-Type: text/xml\r\nContent-Length: " +
                        std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n" + body);
        }
    }
    static std::string ReadRequest(RawSocket& client)
    {
        std::string request;
        while (!request.ends_with("\r\n\r\n")) {
            const std::string next = client.Receive(1);
            if (next.empty()) return "";
            request += next;
        }
        const size_t length = request.find("Content-Length: ");
        if (length == std::string::npos) return request;
        return request + client.Receive(std::stoul(request.substr(length + 16)));
    }
    static std::string Service(const std::string& type)
    {
        return "<service><serviceType>" + type +
               "</serviceType><controlURL>/control</controlURL><eventSubURL>/event</eventSubURL>"
               "<SCPDURL>/scpd</SCPDURL></service>";
    }
    std::pair<std::string, std::string> Answer(const std::string& request) const
    {
        if (request.starts_with("GET")) {
            return {"200 OK",
                    "<root><device><deviceType>urn:schemas-upnp-org:device:InternetGatewayDevice:1"
                    "</deviceType><serviceList>" +
                        Service("urn:schemas-upnp-org:service:WANCommonInterfaceConfig:1") +
                        Service(WAN_SERVICE) + "</serviceList></device></root>"};
        }
        std::string result;
        if (request.find("#GetStatusInfo") != std::string::npos) {
            result = "<NewConnectionStatus>Connected</NewConnectionStatus>";
        } else if (request.find("#GetExternalIPAddress") != std::string::npos) {
            result = "<NewExternalIPAddress>1.2.3.4</NewExternalIPAddress>";
        } else if (nMappingError != 0 && request.find("#AddPortMapping") != std::string::npos) {
            return {"500 Error", "<errorCode>" + std::to_string(nMappingError) + "</errorCode>"};
        }
        return {"200 OK", "<Envelope><Body>" + result + "</Body></Envelope>"};
    }

    const int nMappingError;
    Listener listener;
    std::atomic<bool> fStop{false};
    std::mutex mutex;
    std::string requests;
    std::thread thread;
};

// What a search on the local network finds.
struct FoundDevice {
    explicit FoundDevice(const Router& router)
        : url(router.Url()), memory(sizeof(UPNPDev) + url.size() + 2 + strlen(WAN_SERVICE))
    {
        device = reinterpret_cast<UPNPDev*>(memory.data());
        device->descURL = url.data();
        device->st = const_cast<char*>(WAN_SERVICE);
        device->usn = const_cast<char*>("");
    }

    std::string url;
    std::vector<char> memory;
    UPNPDev* device;
};

std::string MapUntilInterrupted(Router& router, const std::string& action)
{
    FoundDevice found(router);
    return LogOf([&] {
        boost::thread thread([&] { KeepPortMapped(found.device); });
        EXPECT_TRUE(
            Eventually([&] { return router.Requests().find(action) != std::string::npos; }));
        thread.interrupt();
        thread.join();
    });
}
}  // namespace

TEST(PortMapping, LastsUntilTheThreadIsInterrupted)
{
    SelectParams(CBaseChainParams::REGTEST);
    Router router;
    const std::string log = MapUntilInterrupted(router, "#AddPortMapping");
    EXPECT_THAT(log, HasSubstr("UPnP: ExternalIPAddress = 1.2.3.4\n"));
    EXPECT_THAT(log, HasSubstr("UPnP Port Mapping successful.\n"));
    EXPECT_THAT(log, HasSubstr("UPNP_DeletePortMapping() returned: 0\n"));
    EXPECT_EQ(GetnScore(LookupNumeric("1.2.3.4")), LOCAL_UPNP);
    mapLocalHost.clear();

    const std::string port = std::to_string(GetListenPort());
    const std::string requests = router.Requests();
    EXPECT_THAT(requests, HasSubstr("<NewExternalPort>" + port));
    EXPECT_THAT(requests, HasSubstr("<NewInternalPort>" + port));
    EXPECT_THAT(requests, HasSubstr("<NewInternalClient>127.0.0.1<"));
    EXPECT_THAT(requests, HasSubstr("<NewLeaseDuration>0<"));
    EXPECT_THAT(requests, HasSubstr("<NewPortMappingDescription>Kova Core "));
    EXPECT_THAT(requests, HasSubstr("#DeletePortMapping"));
}

TEST(PortMapping, TellsWhyTheRouterRefuses)
{
    SelectParams(CBaseChainParams::REGTEST);
    Router router(718);
    EXPECT_THAT(MapUntilInterrupted(router, "#AddPortMapping"),
                HasSubstr("127.0.0.1) failed with code 718 (ConflictInMappingEntry)\n"));
    mapLocalHost.clear();
}

TEST(PortMapping, EndsWithoutARouter)
{
    EXPECT_EQ(LogOf([] { KeepPortMapped(nullptr); }), "No valid UPnP IGDs found\n");
}
