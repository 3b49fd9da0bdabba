#include "rpc/http/httprpc.h"

#include <event2/http.h>
#include <event2/util.h>
#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "crypto/hmac.h"
#include "rpc/caller.h"
#include "rpc/http/cookie.h"
#include "rpc/http/eventloop.h"
#include "rpc/http/httprequest.h"
#include "rpc/http/routes.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/timer.h"
#include "util/args.h"
#include "util/bootclock.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/options.h"
#include "util/strencodings.h"
#include "util/translation.h"
#include "util/ui_interface.h"

namespace
{
// Slows down guessing.
constexpr auto WRONG_PASSWORD_DELAY = std::chrono::milliseconds(250);
// In one request. They take some 20 MB.
constexpr int MANY_VALUES = 100000;
// In bytes. What it was made of takes several times as much.
constexpr std::size_t LONG_ANSWER = 2 << 20;

class HTTPRPCTimer final : public RPCTimerBase
{
public:
    HTTPRPCTimer(event_base* base, const std::function<void()>& func, int64_t millis)
        : state(std::make_shared<State>())
    {
        state->due = BootClock::in(std::chrono::milliseconds(millis));
        state->func = func;
        state->event.emplace(base, false, [state = state] { state->Run(); });
        state->Wait();
    }
    ~HTTPRPCTimer() override
    {
        const std::lock_guard lock(state->mutex);
        state->event.reset();
    }

private:
    // Outlives the timer while its function runs.
    struct State {
        void Wait()
        {
            using namespace std::chrono;
            const auto left =
                std::clamp<nanoseconds>(due - BootClock::now(), 0ns, BootClock::LONGEST_WAIT);
            const auto micros = ceil<microseconds>(left).count();
            const timeval delay{micros / 1000000, micros % 1000000};
            event->trigger(&delay);
        }
        void Run()
        {
            {
                const std::lock_guard lock(mutex);
                if (!event) return;
                if (BootClock::now() < due) return Wait();
            }
            func();
        }

        std::mutex mutex;
        std::optional<HTTPEvent> event;  // none once the timer is gone
        BootClock::time_point due;
        std::function<void()> func;
    };
    const std::shared_ptr<State> state;
};

class HTTPRPCTimerInterface final : public RPCTimerInterface
{
public:
    explicit HTTPRPCTimerInterface(event_base* base) : base(base) {}
    const char* Name() override { return "HTTP"; }
    RPCTimerBase* NewTimer(const std::function<void()>& func, int64_t millis) override
    {
        return new HTTPRPCTimer(base, func, millis);
    }

private:
    event_base* const base;
};

std::unique_ptr<HTTPRPCTimerInterface> httpRPCTimerInterface;

// "user:password"; written once, before the server runs.
std::string strRPCUserColonPass;

// The time it takes tells nothing about b but whether it is empty.
bool TimingResistantEqual(const std::string& a, const std::string& b)
{
    if (b.empty()) return a.empty();
    std::size_t difference = a.size() ^ b.size();
    for (std::size_t i = 0; i < a.size(); ++i) {
        difference |= static_cast<unsigned char>(a[i] ^ b[i % b.size()]);
    }
    return difference == 0;
}

std::vector<std::string> SplitAuthEntry(const std::string& entry)
{
    std::vector<std::string> fields(1);
    for (const char c : entry) {
        if (c == ':' || c == '$') {
            fields.emplace_back();
        } else {
            fields.back() += c;
        }
    }
    return fields;
}

// Against the entries "name:salt$hash" of -rpcauth.
bool UserAuthorized(const std::string& user, const std::string& password)
{
    for (const std::string& entry : GetArgs("-rpcauth")) {
        const std::vector<std::string> fields = SplitAuthEntry(entry);
        if (fields.size() != 3 || !TimingResistantEqual(fields[0], user)) continue;
        unsigned char hash[CHMAC_SHA256::OUTPUT_SIZE];
        CHMAC_SHA256(reinterpret_cast<const unsigned char*>(fields[1].data()), fields[1].size())
            .Write(reinterpret_cast<const unsigned char*>(password.data()), password.size())
            .Finalize(hash);
        if (TimingResistantEqual(HexStr(hash, hash + sizeof(hash)), fields[2])) return true;
    }
    return false;
}

std::string Trim(const std::string& text)
{
    const auto from = std::find_if_not(text.begin(), text.end(), IsSpace);
    const auto to = std::find_if_not(text.rbegin(), std::make_reverse_iterator(from), IsSpace);
    return {from, to.base()};
}

bool RPCAuthorized(const std::string& header)
{
    const std::string scheme = "Basic ";
    if (strRPCUserColonPass.empty() || !header.starts_with(scheme)) return false;
    const std::string given = DecodeBase64(Trim(header.substr(scheme.size())));
    if (TimingResistantEqual(given, strRPCUserColonPass)) return true;
    const std::size_t colon = given.find(':');
    return colon != std::string::npos &&
           UserAuthorized(given.substr(0, colon), given.substr(colon + 1));
}

bool BeginsWith(const std::string& text, std::string_view start)
{
    return evutil_ascii_strncasecmp(text.c_str(), start.data(), start.size()) == 0;
}

// Any page can make a browser send commands here, with the password that its user once gave for
// this node. Only JSON says that the two belong together: no browser sends it to another site
// without asking that site first.
bool IsForeignPage(HTTPRequest* req)
{
    const std::string origin = req->GetHeader("origin").second;
    if (origin != "null" && !BeginsWith(origin, "http:") && !BeginsWith(origin, "https:")) {
        return false;
    }
    constexpr std::string_view JSON = "application/json";
    const std::string type = req->GetHeader("content-type").second;
    return !BeginsWith(type, JSON) || std::strcspn(type.c_str(), "; \t") != JSON.size();
}

void AskForCredentials(HTTPRequest* req, std::chrono::milliseconds delay = {})
{
    req->WriteHeader("WWW-Authenticate", "Basic realm=\"jsonrpc\"");
    req->WriteReply(401, "", delay);
}

struct Reply {
    int status;
    std::string json;
};

Reply ErrorReply(const UniValue& error, const UniValue& id)
{
    const int code = find_value(error, "code").get_int();
    const int status = code == RPC_INVALID_REQUEST    ? HTTP_BADREQUEST
                       : code == RPC_METHOD_NOT_FOUND ? HTTP_NOTFOUND
                                                      : HTTP_INTERNAL;
    return {status, JSONRPCReply(NullUniValue, error, id)};
}

// What a client sends may hold a passphrase.
struct SecretText {
    std::string text;
    ~SecretText() { memory_cleanse(text.data(), text.size()); }
};

// The reply to a single call or a batch. The request keeps what was understood of a call that
// fails.
std::string Execute(const std::string& body, JSONRequest& request)
{
    UniValue value;
    if (!value.read(body) || !(value.isObject() || value.isArray())) {
        throw JSONRPCError(RPC_PARSE_ERROR, "Parse error");
    }
    if (value.isArray()) return JSONRPCExecBatch(value);
    request.parse(value);
    return request.Execute();
}

bool MaySendCommands(HTTPRequest* req)
{
    if (req->GetRequestMethod() != HTTPRequest::POST) {
        req->WriteReply(HTTP_BADMETHOD, "JSONRPC server handles only POST requests");
        return false;
    }
    if (IsForeignPage(req)) {
        req->WriteReply(403);  // asking for credentials would make the browser do so
        return false;
    }
    const auto [given, credentials] = req->GetHeader("authorization");
    if (!given) {
        AskForCredentials(req);
        return false;
    }
    if (!RPCAuthorized(credentials)) {
        LogPrintMessage("ThreadRPCServer incorrect password attempt from %s\n",
                        req->GetPeer().ToString(false));
        AskForCredentials(req, WRONG_PASSWORD_DELAY);
        return false;
    }
    return true;
}

Reply Answer(HTTPRequest* req, const std::string& body)
{
    JSONRequest request;
    const RPCCaller caller([req] { return req->IsClientGone(); });
    try {
        return {HTTP_OK, Execute(body, request)};
    } catch (const UniValue& error) {
        return ErrorReply(error, request.id);
    } catch (const std::exception& e) {
        return ErrorReply(JSONRPCError(RPC_PARSE_ERROR, e.what()), request.id);
    }
}

bool HandleJSONRPCRequest(HTTPRequest* req, const std::string&)
{
    const CleanseFreed copies;
    const SecretText body{req->ReadBody()};
    Reply reply = Answer(req, body.text);
    const bool isLong =
        reply.json.size() > LONG_ANSWER || std::ranges::count(body.text, ',') > MANY_VALUES;
    reply.json += '\n';
    req->WriteHeader("Content-Type", "application/json");
    req->WriteReply(reply.status, std::move(reply.json));
    // Every thread's heap would keep what this took. To search all heaps takes a moment.
    if (isLong) malloc_trim(0);
    return reply.status == HTTP_OK;
}
}  // namespace

bool StartHTTPRPC()
{
    LogPrintCategory("rpc", "Starting HTTP RPC server\n");
    const std::string password = GetTextOption("-rpcpassword");
    if (password.empty()) {
        LogPrintMessage("No rpcpassword set - using random cookie authentication\n");
        if (!GenerateAuthCookie(&strRPCUserColonPass)) {
            uiInterface.ThreadSafeMessageBox(
                _("Error: A fatal internal error occurred, see debug.log for details"), "",
                CClientUIInterface::STYLE_ERROR);
            return false;
        }
    } else {
        LogPrintMessage(
            "Config options rpcuser and rpcpassword will soon be deprecated. Locally-run instances "
            "may remove rpcuser to use cookie-based auth, or may be replaced with rpcauth. Please "
            "see share/rpcuser for rpcauth auth generation.\n");
        strRPCUserColonPass = GetTextOption("-rpcuser") + ":" + password;
    }
    if (!EventBase()) {
        LogPrintError("StartHTTPRPC -- the HTTP server is not initialised");
        std::abort();
    }
    RegisterHTTPHandler("/", true, HandleJSONRPCRequest, MaySendCommands);
    httpRPCTimerInterface = std::make_unique<HTTPRPCTimerInterface>(EventBase());
    RPCRegisterTimerInterface(httpRPCTimerInterface.get());
    return true;
}

void InterruptHTTPRPC()
{
    LogPrintCategory("rpc", "Interrupting HTTP RPC server\n");
    RemoveAuthCookie();
}

void StopHTTPRPC()
{
    LogPrintCategory("rpc", "Stopping HTTP RPC server\n");
    UnregisterHTTPHandler("/", true);
    if (!httpRPCTimerInterface) return;
    RPCUnregisterTimerInterface(httpRPCTimerInterface.get());
    httpRPCTimerInterface.reset();
}
