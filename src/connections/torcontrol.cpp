#include "connections/torcontrol.h"

#include <event2/event.h>
#include <event2/thread.h>
#include <fcntl.h>

#include <algorithm>
#include <cassert>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <sstream>
#include <thread>

#include "connections/local.h"
#include "connections/torconnection.h"
#include "crypto/hmac.h"
#include "net/netbase.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/privatefile.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/threads.h"

namespace
{
using Bytes = std::vector<unsigned char>;

constexpr int REPLY_OK = 250;
constexpr int REPLY_UNRECOGNIZED = 510;
constexpr size_t COOKIE_SIZE = 32;
constexpr size_t NONCE_SIZE = 32;
constexpr float FIRST_DELAY = 1.0;  // seconds
constexpr float DELAY_FACTOR = 1.5;
constexpr float MAX_DELAY = 300;
constexpr const char* ONION_PROXY = "127.0.0.1";
constexpr int ONION_PROXY_PORT = 9050;
constexpr const char* KEY_FILE = "onion_private_key";
// Beside a key of the old kind, which an older Tor may still serve.
constexpr const char* SECOND_KEY_FILE = "onion_v3_private_key";

// Fixed by the control protocol.
constexpr std::string_view SERVER_KEY = "Tor safe cookie authentication server-to-controller hash";
constexpr std::string_view CLIENT_KEY = "Tor safe cookie authentication controller-to-server hash";

Bytes ComputeCookieHash(std::string_view key, const Bytes& cookie, const Bytes& clientNonce,
                        const Bytes& serverNonce)
{
    CHMAC_SHA256 hasher(reinterpret_cast<const unsigned char*>(key.data()), key.size());
    for (const Bytes* part : {&cookie, &clientNonce, &serverNonce}) {
        hasher.Write(part->data(), part->size());
    }
    Bytes hash(CHMAC_SHA256::OUTPUT_SIZE);
    hasher.Finalize(hash.data());
    return hash;
}

// At most one byte more than the maximum, so that the caller sees that there is more.
std::optional<std::string> ReadFileBytes(const std::filesystem::path& path, size_t nMaximum)
{
    // Who answers at the control port names the cookie's file. A pipe would never open, nor would
    // the node end.
    const int descriptor = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fdopen(descriptor, "rb"), fclose);
    if (!file) return std::nullopt;
    std::string content(nMaximum + 1, '\0');
    content.resize(fread(content.data(), 1, content.size(), file.get()));
    return content;
}

// Carries the node through the exchange that publishes its onion service, again after every
// disconnection. Lives on the thread of its event loop.
class TorController
{
public:
    TorController(event_base* base, const std::string& target);
    ~TorController();
    TorController(const TorController&) = delete;
    TorController& operator=(const TorController&) = delete;

private:
    void Connect();
    void ConnectLater();
    void WithdrawService();

    // The steps, each with the reply to the one before.
    void connected_cb();
    void protocolinfo_cb(const TorControlReply& reply);
    void authchallenge_cb(const TorControlReply& reply);
    void auth_cb(const TorControlReply& reply);
    void add_onion_cb(const TorControlReply& reply);
    void disconnected_cb();

    void AuthenticateWithCookie(const std::string& cookieFile);
    void AuthenticateWithPassword();
    void UseKeyFile(const char* name);
    void AddOnion();
    bool Send(const std::string& command, void (TorController::*next)(const TorControlReply&))
    {
        return conn.SendCommand(command, [=, this](const TorControlReply& r) { (this->*next)(r); });
    }

    const std::string strTarget;
    std::filesystem::path privateKeyFile;
    TorControlConnection conn;
    event* reconnectEvent;
    float reconnectDelay = FIRST_DELAY;
    std::string strPrivateKey;  // in Tor's own form; empty until the first service was made
    CService onionService;      // invalid while there is none
    Bytes vCookie;
    Bytes vClientNonce;
};

TorController::TorController(event_base* base, const std::string& target)
    : strTarget(target), conn(base)
{
    reconnectEvent = event_new(
        base, -1, 0,
        [](evutil_socket_t, short, void* self) { static_cast<TorController*>(self)->Connect(); },
        this);
    if (!reconnectEvent) {
        LogPrintMessage("tor: Failed to create event for reconnection: out of memory?\n");
    }
    UseKeyFile(KEY_FILE);
    Connect();
}

void TorController::UseKeyFile(const char* name)
{
    privateKeyFile = GetDataDir() / name;
    strPrivateKey = ReadFileBytes(privateKeyFile, 10000).value_or("");
    if (strPrivateKey.empty()) return;
    LogPrintCategory("tor", "tor: Reading cached private key from %s\n", privateKeyFile.string());
}

TorController::~TorController()
{
    if (reconnectEvent) event_free(reconnectEvent);
    WithdrawService();
}

void TorController::Connect()
{
    if (conn.Connect(
            strTarget, [this] { connected_cb(); }, [this] { disconnected_cb(); }))
        return;
    LogPrintMessage("tor: Initiating connection to Tor control port %s failed\n", strTarget);
    ConnectLater();
}

void TorController::ConnectLater()
{
    const timeval delay = MillisToTimeval(static_cast<int64_t>(reconnectDelay * 1000));
    if (reconnectEvent) event_add(reconnectEvent, &delay);
    reconnectDelay = std::min(reconnectDelay * DELAY_FACTOR, MAX_DELAY);
}

void TorController::WithdrawService()
{
    if (onionService.IsValid()) RemoveLocal(onionService);
    onionService = CService();
}

void TorController::disconnected_cb()
{
    WithdrawService();
    LogPrintCategory("tor", "tor: Not connected to Tor control port %s, trying to reconnect\n",
                     strTarget);
    ConnectLater();
}

void TorController::connected_cb()
{
    reconnectDelay = FIRST_DELAY;
    if (!Send("PROTOCOLINFO 1", &TorController::protocolinfo_cb)) {
        LogPrintMessage("tor: Error sending initial protocolinfo command\n");
    }
}

void TorController::protocolinfo_cb(const TorControlReply& reply)
{
    if (reply.nCode != REPLY_OK) {
        LogPrintMessage("tor: Requesting protocol info failed\n");
        return;
    }
    std::set<std::string> methods;
    std::string cookieFile;
    for (const std::string& line : reply.vLines) {
        const auto [word, rest] = SplitReplyLine(line);
        if (word != "AUTH" && word != "VERSION") continue;
        auto mapping = ParseReplyMapping(rest);
        if (word == "AUTH") {
            std::istringstream list(mapping["METHODS"]);
            for (std::string method; std::getline(list, method, ',');) methods.insert(method);
            cookieFile = mapping["COOKIEFILE"];
        } else if (mapping.contains("Tor")) {
            LogPrintCategory("tor", "tor: Connected to Tor version %s\n", mapping["Tor"]);
        }
    }
    for (const std::string& method : methods) {
        LogPrintCategory("tor", "tor: Supported authentication method: %s\n", method);
    }

    if (methods.contains("NULL")) {
        LogPrintCategory("tor", "tor: Using NULL authentication\n");
        Send("AUTHENTICATE", &TorController::auth_cb);
    } else if (methods.contains("SAFECOOKIE")) {
        AuthenticateWithCookie(cookieFile);
    } else if (methods.contains("HASHEDPASSWORD")) {
        AuthenticateWithPassword();
    } else {
        LogPrintMessage("tor: No supported authentication method\n");
    }
}

void TorController::AuthenticateWithCookie(const std::string& cookieFile)
{
    LogPrintCategory(
        "tor", "tor: Using SAFECOOKIE authentication, reading cookie authentication from %s\n",
        cookieFile);
    const auto cookie = ReadFileBytes(cookieFile, COOKIE_SIZE);
    if (!cookie) {
        LogPrintMessage("tor: Authentication cookie %s could not be opened (check permissions)\n",
                        cookieFile);
        return;
    }
    if (cookie->size() != COOKIE_SIZE) {
        LogPrintMessage(
            "tor: Authentication cookie %s is not exactly %i bytes, as is required by the "
            "spec\n",
            cookieFile, COOKIE_SIZE);
        return;
    }
    vCookie.assign(cookie->begin(), cookie->end());
    vClientNonce.resize(NONCE_SIZE);
    GetRandBytes(vClientNonce.data(), vClientNonce.size());
    Send("AUTHCHALLENGE SAFECOOKIE " + HexStr(vClientNonce), &TorController::authchallenge_cb);
}

void TorController::AuthenticateWithPassword()
{
    const std::string password = GetTextOption("-torpassword");
    if (password.empty()) {
        LogPrintMessage(
            "tor: Password authentication required, but no password provided with -torpassword\n");
        return;
    }
    LogPrintCategory("tor", "tor: Using HASHEDPASSWORD authentication\n");
    std::string quoted;
    for (const char c : password) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    Send("AUTHENTICATE \"" + quoted + "\"", &TorController::auth_cb);
}

// The server proves that it knows the cookie before we show that we do.
void TorController::authchallenge_cb(const TorControlReply& reply)
{
    if (reply.nCode != REPLY_OK) {
        LogPrintMessage("tor: SAFECOOKIE authentication challenge failed\n");
        return;
    }
    LogPrintCategory("tor", "tor: SAFECOOKIE authentication challenge succesful\n");
    const auto [word, rest] = SplitReplyLine(reply.vLines[0]);
    if (word != "AUTHCHALLENGE") {
        LogPrintMessage("tor: Invalid reply to AUTHCHALLENGE\n");
        return;
    }
    auto mapping = ParseReplyMapping(rest);
    const Bytes serverHash = ParseHex(mapping["SERVERHASH"]);
    const Bytes serverNonce = ParseHex(mapping["SERVERNONCE"]);
    LogPrintCategory("tor", "tor: AUTHCHALLENGE ServerHash %s ServerNonce %s\n", HexStr(serverHash),
                     HexStr(serverNonce));
    if (serverNonce.size() != NONCE_SIZE) {
        LogPrintMessage("tor: ServerNonce is not 32 bytes, as required by spec\n");
        return;
    }
    const Bytes expected = ComputeCookieHash(SERVER_KEY, vCookie, vClientNonce, serverNonce);
    if (serverHash != expected) {
        LogPrintMessage("tor: ServerHash %s does not match expected ServerHash %s\n",
                        HexStr(serverHash), HexStr(expected));
        return;
    }
    Send(
        "AUTHENTICATE " + HexStr(ComputeCookieHash(CLIENT_KEY, vCookie, vClientNonce, serverNonce)),
        &TorController::auth_cb);
}

void TorController::auth_cb(const TorControlReply& reply)
{
    if (reply.nCode != REPLY_OK) {
        LogPrintMessage("tor: Authentication failed\n");
        return;
    }
    LogPrintCategory("tor", "tor: Authentication succesful\n");
    // This Tor can also take us to other onion services.
    if (GetTextOption("-onion").empty()) {
        SetProxy(NET_TOR, proxyType(LookupNumeric(ONION_PROXY, ONION_PROXY_PORT), true));
        SetLimited(NET_TOR, false);
    }
    AddOnion();
}

void TorController::AddOnion()
{
    // What answered there before may have added ports of this computer to the key.
    const std::string key =
        strPrivateKey.empty() ? "NEW:ED25519-V3"
                              : strPrivateKey.substr(0, strPrivateKey.find_first_of(" \t\r\n\v\f"));
    Send(tinyformat::format("ADD_ONION %s Port=%i,127.0.0.1:%i", key, GetListenPort(),
                            GetListenPort()),
         &TorController::add_onion_cb);
}

void TorController::add_onion_cb(const TorControlReply& reply)
{
    if (reply.nCode == REPLY_UNRECOGNIZED) {
        LogPrintMessage(
            "tor: Add onion failed with unrecognized command (You probably need to upgrade "
            "Tor)\n");
        return;
    }
    if (reply.nCode != REPLY_OK) {
        LogPrintMessage("tor: Add onion failed; error code %d\n", reply.nCode);
        if (strPrivateKey.starts_with("RSA1024:") && privateKeyFile.filename() == KEY_FILE) {
            UseKeyFile(SECOND_KEY_FILE);
            AddOnion();
        }
        return;
    }
    LogPrintCategory("tor", "tor: ADD_ONION succesful\n");
    std::string strServiceId;
    const bool fNew = strPrivateKey.empty();  // only then does Tor tell a key
    for (const std::string& line : reply.vLines) {
        const auto mapping = ParseReplyMapping(line);
        if (const auto id = mapping.find("ServiceID"); id != mapping.end())
            strServiceId = id->second;
        if (const auto key = mapping.find("PrivateKey"); fNew && key != mapping.end()) {
            strPrivateKey = key->second;
        }
    }
    onionService = LookupNumeric((strServiceId + ".onion").c_str(), GetListenPort());
    if (onionService.IsValid()) {
        LogPrintMessage("tor: Got service ID %s, advertising service %s\n", strServiceId,
                        onionService.ToString());
    } else {
        // The addresses that peers exchange have no room for a name of this length.
        LogPrintMessage("tor: Got service ID %s, reachable at %s.onion:%i but not advertised\n",
                        strServiceId, strServiceId, GetListenPort());
    }
    if (WritePrivateFile(privateKeyFile, strPrivateKey)) {
        LogPrintCategory("tor", "tor: Cached service private key to %s\n", privateKeyFile.string());
    } else {
        LogPrintMessage("tor: Error writing service private key to %s\n", privateKeyFile.string());
    }
    if (onionService.IsValid()) AddLocal(onionService, LOCAL_MANUAL);
}

event_base* base = nullptr;  // null while the thread does not run
std::thread torControlThread;

void TorControlThread()
{
    TorController controller(base, GetTextOption("-torcontrol"));
    event_base_dispatch(base);
}

// From inside the loop, since a loop that only begins would forget an earlier request.
void BreakLoop()
{
    event_base_once(
        base, -1, EV_TIMEOUT, [](evutil_socket_t, short, void*) { event_base_loopbreak(base); },
        nullptr, nullptr);
}
}  // namespace

void StartTorControl(boost::thread_group& threadGroup, CScheduler& scheduler)
{
    assert(!base);
    evthread_use_pthreads();
    base = event_base_new();
    if (!base) {
        LogPrintMessage("tor: Unable to create event_base\n");
        return;
    }
    torControlThread = std::thread([] { TraceThread("torcontrol", TorControlThread); });
}

void InterruptTorControl()
{
    if (!base) return;
    LogPrintMessage("tor: Thread interrupt\n");
    BreakLoop();
}

void StopTorControl()
{
    if (!base) return;
    BreakLoop();
    if (torControlThread.joinable()) torControlThread.join();  // there may have been none to begin
    event_base_free(base);
    base = nullptr;
}
