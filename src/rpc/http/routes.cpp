#include "rpc/http/routes.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "util/log.h"

namespace
{
std::mutex routesMutex;
std::vector<HTTPRoute> routes;  // guarded by the mutex
}  // namespace

void RegisterHTTPHandler(const std::string& prefix, bool exactMatch,
                         const HTTPRequestHandler& handler, const HTTPRequestCheck& check)
{
    LogPrintCategory("http", "Registering HTTP handler for %s (exactmatch %d)\n", prefix,
                     exactMatch);
    const std::lock_guard lock(routesMutex);
    routes.push_back({prefix, exactMatch, handler, check});
}

void UnregisterHTTPHandler(const std::string& prefix, bool exactMatch)
{
    const std::lock_guard lock(routesMutex);
    const auto at = std::ranges::find_if(routes, [&](const HTTPRoute& route) {
        return route.prefix == prefix && route.exactMatch == exactMatch;
    });
    if (at == routes.end()) return;
    LogPrintCategory("http", "Unregistering HTTP handler for %s (exactmatch %d)\n", prefix,
                     exactMatch);
    routes.erase(at);
}

std::optional<HTTPRoute> FindHTTPRoute(const std::string& uri)
{
    const std::lock_guard lock(routesMutex);
    const auto route = std::ranges::find_if(routes, [&](const HTTPRoute& candidate) {
        return candidate.exactMatch ? uri == candidate.prefix : uri.starts_with(candidate.prefix);
    });
    return route == routes.end() ? std::nullopt : std::optional(*route);
}
