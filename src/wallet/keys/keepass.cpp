#include "wallet/keys/keepass.h"

#include "util/log.h"
#include "util/options.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/version.h"
#include "wallet/keys/crypter.h"

#include <event2/buffer.h>
#include <event2/event.h>
#include <event2/http.h>
#include <openssl/evp.h>
#include <univalue.h>

#include <algorithm>
#include <stdexcept>

CKeePassIntegrator keePassInt;

namespace
{

constexpr const char* SEVERAL = "KeePassHttp returned multiple matches, bailing out.";
constexpr size_t KEY_SIZE = 32;
constexpr size_t NONCE_SIZE = 16;
constexpr int TIMEOUT_SECONDS = 30;
constexpr size_t MAX_REPLY_SIZE = 1 << 20;
constexpr std::string_view LOGIN = "kova";

SecureString RandomBytes(size_t size)
{
    SecureString bytes(size, '\0');
    RandAddSeedPerfmon();
    GetRandBytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(size));
    return bytes;
}

struct HTTPPostReply {
    int nStatus = 0;
    std::string strBody;
};

void http_post_reply_cb(evhttp_request* request, void* context)
{
    HTTPPostReply& reply = *static_cast<HTTPPostReply*>(context);
    if (!request) return;  // no connection, or no answer in time
    reply.nStatus = evhttp_request_get_response_code(request);
    evbuffer* const body = evhttp_request_get_input_buffer(request);
    reply.strBody.resize(evbuffer_get_length(body));
    evbuffer_remove(body, reply.strBody.data(), reply.strBody.size());
}

template <typename T, void (*Free)(T*)>
struct Freer {
    void operator()(T* object) const { Free(object); }
};
using EventBase = std::unique_ptr<event_base, Freer<event_base, event_base_free>>;
using HTTPConnection =
    std::unique_ptr<evhttp_connection, Freer<evhttp_connection, evhttp_connection_free>>;

[[noreturn]] void ThrowStatus(const std::string& what, int nStatus, const std::string& strResponse)
{
    throw std::runtime_error(tinyformat::format("%s: HTTP code %d - Response:  response: [%s]",
                                                what, nStatus, strResponse));
}

}  // namespace

bool MeansKeePass(const SecureString& passphrase)
{
    return passphrase == "keepass" && GetBoolOption("-keepass");
}

SecureString EncodeBase64Secure(const SecureString& sBytes)
{
    SecureString text((sBytes.size() + 2) / 3 * 4, '\0');
    if (text.empty()) return text;
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                    reinterpret_cast<const unsigned char*>(sBytes.data()),
                    static_cast<int>(sBytes.size()));
    return text;
}

SecureString DecodeBase64Secure(const SecureString& sText)
{
    if (sText.size() % 4 != 0) {
        throw std::runtime_error("Input length should be a multiple of 4");
    }
    if (sText.empty()) return {};
    SecureString bytes(sText.size() / 4 * 3, '\0');
    const int size = EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                                     reinterpret_cast<const unsigned char*>(sText.data()),
                                     static_cast<int>(sText.size()));
    const int padding = static_cast<int>(std::count(sText.end() - 2, sText.end(), '='));
    if (size <= padding) throw std::runtime_error("Input is not Base64");
    bytes.resize(static_cast<size_t>(size - padding));
    return bytes;
}

// Every encrypted field is under the shared key, with the nonce of its message as start value.
class CKeePassIntegrator::CKeePassRequest
{
public:
    CKeePassRequest(const SecureString& sKey, const std::string& strRequestType)
        : objRequest(UniValue::VOBJ), strRequestType(strRequestType), sKey(sKey)
    {
        init();
    }

    void addStrParameter(const std::string& strName, const std::string& strValue)
    {
        objRequest.pushKV(strName, strValue);
    }
    void addStrParameter(const std::string& strName, const SecureString& sValue)
    {
        std::string strCipher;
        if (!EncryptAES256(sKey, sValue, strNonce, strCipher)) {
            throw std::runtime_error("Unable to encrypt Verifier");
        }
        addStrParameter(strName, EncodeBase64(strCipher));
    }

    std::string getJson() const { return objRequest.write(); }
    const std::string& getNonce() const { return strNonce; }

private:
    void init()
    {
        const SecureString nonce = RandomBytes(NONCE_SIZE);
        strNonce.assign(nonce.begin(), nonce.end());
        const std::string strNonceText = EncodeBase64(strNonce);
        addStrParameter("Nonce", strNonceText);
        addStrParameter("Verifier", SecureString(strNonceText));
        addStrParameter("RequestType", strRequestType);
    }

    UniValue objRequest;
    std::string strRequestType;
    std::string strNonce;
    SecureString sKey;
};

class CKeePassIntegrator::CKeePassResponse
{
public:
    CKeePassResponse(const SecureString& sKey, const std::string& strResponse) : sKey(sKey)
    {
        parseResponse(strResponse);
    }

    std::string getStr(const std::string& strName) const { return objResponse[strName].get_str(); }
    const std::string& getNonce() const { return strNonce; }

    std::vector<CKeePassEntry> getEntries() const
    {
        std::vector<CKeePassEntry> entries;
        const UniValue& list = objResponse["Entries"].get_array();
        for (size_t i = 0; i < list.size(); ++i) {
            const auto field = [&](const char* name) { return decrypt(list[i][name].get_str()); };
            entries.push_back({field("Uuid"), field("Name"), field("Login"), field("Password")});
        }
        return entries;
    }

private:
    void parseResponse(const std::string& strResponse)
    {
        if (!objResponse.read(strResponse)) {
            throw std::runtime_error("Unable to parse KeePassHttp response");
        }
        const bool fSuccess = objResponse["Success"].get_bool();
        getStr("RequestType");
        strNonce = DecodeBase64(getStr("Nonce"));
        if (!fSuccess) throw std::runtime_error("KeePassHttp returned failure status");
    }

    SecureString decrypt(const std::string& strValue) const
    {
        SecureString value;
        if (!DecryptAES256(sKey, DecodeBase64(strValue), strNonce, value)) {
            throw std::runtime_error("Unable to decrypt value.");
        }
        return value;
    }

    UniValue objResponse;
    std::string strNonce;
    SecureString sKey;
};

void CKeePassIntegrator::init()
{
    LOCK(cs_keepass);
    nPort = static_cast<int>(GetNumberOption("-keepassport"));
    sKeyText = SecureString(GetTextOption("-keepasskey"));
    strAssociationId = GetTextOption("-keepassid");
    strEntryName = GetTextOption("-keepassname");
    if (!sKeyText.empty()) sKey = DecodeBase64Secure(sKeyText);
    if (!strEntryName.empty()) sEntryUrl = SecureString("http://" + strEntryName + "/");
}

SecureString CKeePassIntegrator::generateKeePassKey()
{
    return EncodeBase64Secure(RandomBytes(KEY_SIZE));
}

void CKeePassIntegrator::doHTTPPost(const std::string& sRequest, int& nStatus,
                                    std::string& strResponse) const
{
    const EventBase base(event_base_new());
    if (!base) throw std::runtime_error("cannot create event_base");
    const HTTPConnection connection(evhttp_connection_base_new(
        base.get(), nullptr, KEEPASS_HTTP_HOST, static_cast<uint16_t>(nPort)));
    if (!connection) throw std::runtime_error("create connection failed");
    evhttp_connection_set_family(connection.get(), AF_INET);  // the store listens there
    evhttp_connection_set_timeout(connection.get(), TIMEOUT_SECONDS);
    evhttp_connection_set_max_body_size(connection.get(), MAX_REPLY_SIZE);

    HTTPPostReply reply;
    evhttp_request* const request = evhttp_request_new(http_post_reply_cb, &reply);
    if (!request) throw std::runtime_error("create http request failed");
    evkeyvalq* const headers = evhttp_request_get_output_headers(request);
    const std::string strAgent = "kova-json-rpc/" + FormatFullVersion();
    evhttp_add_header(headers, "User-Agent", strAgent.c_str());
    evhttp_add_header(headers, "Host", KEEPASS_HTTP_HOST);
    evhttp_add_header(headers, "Accept", "application/json");
    evhttp_add_header(headers, "Content-Type", "application/json");
    evhttp_add_header(headers, "Connection", "close");
    LogPrintCategory("keepass", "CKeePassIntegrator::doHTTPPost -- send POST data\n");
    evbuffer_add(evhttp_request_get_output_buffer(request), sRequest.data(), sRequest.size());

    // From here on the request belongs to the connection.
    if (evhttp_make_request(connection.get(), request, EVHTTP_REQ_POST, "/") != 0) {
        throw std::runtime_error("send http request failed");
    }
    event_base_dispatch(base.get());

    nStatus = reply.nStatus;
    if (nStatus == 0) throw std::runtime_error("couldn't connect to server");
    if (nStatus >= HTTP_BADREQUEST && nStatus != HTTP_BADREQUEST && nStatus != HTTP_NOTFOUND &&
        nStatus != HTTP_INTERNAL) {
        throw std::runtime_error(tinyformat::format("server returned HTTP error %d", nStatus));
    }
    if (reply.strBody.empty()) throw std::runtime_error("no response from server");
    UniValue parsed;
    if (!parsed.read(reply.strBody)) throw std::runtime_error("couldn't parse reply from server");
    if (parsed.get_obj().empty()) {
        throw std::runtime_error("expected reply to have result, error and id properties");
    }
    strResponse = std::move(reply.strBody);
}

std::vector<CKeePassIntegrator::CKeePassEntry> CKeePassIntegrator::rpcGetLogins(
    const std::string& strOwnNonce) const
{
    const SecureString sSharedKey = DecodeBase64Secure(sKeyText);
    CKeePassRequest request(sSharedKey, "get-logins");
    request.addStrParameter("addStrParameter", std::string("true"));
    request.addStrParameter("TriggerUnlock", std::string("true"));
    request.addStrParameter("Id", strAssociationId);
    request.addStrParameter("Url", sEntryUrl);

    int nStatus;
    std::string strResponse;
    doHTTPPost(request.getJson(), nStatus, strResponse);
    LogPrintCategory("keepass", "CKeePassIntegrator::rpcGetLogins -- send result: status: %d\n",
                     nStatus);
    if (nStatus != HTTP_OK) {
        ThrowStatus("Error returned by KeePassHttp", nStatus, strResponse);
    }
    const CKeePassResponse response(sSharedKey, strResponse);
    if (response.getNonce() == strOwnNonce) {
        throw std::runtime_error("KeePassHttp sent no nonce of its own");
    }
    return response.getEntries();
}

std::string CKeePassIntegrator::rpcSetLogin(const SecureString& strWalletPassphrase,
                                            const SecureString& sEntryId) const
{
    const SecureString sSharedKey = DecodeBase64Secure(sKeyText);
    CKeePassRequest request(sSharedKey, "set-login");
    request.addStrParameter("Id", strAssociationId);
    request.addStrParameter("Url", sEntryUrl);
    LogPrintCategory("keepass", "CKeePassIntegrator::rpcSetLogin -- send Url: %s\n",
                     sEntryUrl.c_str());
    request.addStrParameter("Login", SecureString(LOGIN));
    request.addStrParameter("Password", strWalletPassphrase);
    if (!sEntryId.empty()) request.addStrParameter("Uuid", sEntryId);

    int nStatus;
    std::string strResponse;
    doHTTPPost(request.getJson(), nStatus, strResponse);
    LogPrintCategory("keepass",
                     "CKeePassIntegrator::rpcSetLogin -- send result: status: %d response: %s\n",
                     nStatus, strResponse);
    if (nStatus != HTTP_OK) ThrowStatus("Error returned", nStatus, strResponse);
    CKeePassResponse(sSharedKey, strResponse);
    return request.getNonce();
}

void CKeePassIntegrator::rpcAssociate(std::string& strIdRet, SecureString& sKeyBase64Ret)
{
    LOCK(cs_keepass);
    sKey = RandomBytes(KEY_SIZE);
    CKeePassRequest request(sKey, "associate");
    sKeyBase64Ret = EncodeBase64Secure(sKey);
    request.addStrParameter("Key", std::string(sKeyBase64Ret.view()));

    int nStatus;
    std::string strResponse;
    doHTTPPost(request.getJson(), nStatus, strResponse);
    LogPrintCategory("keepass",
                     "CKeePassIntegrator::rpcAssociate -- send result: status: %d response: %s\n",
                     nStatus, strResponse);
    if (nStatus != HTTP_OK) ThrowStatus("Error returned", nStatus, strResponse);
    strIdRet = CKeePassResponse(sKey, strResponse).getStr("Id");
}

void CKeePassIntegrator::RequireOptions() const
{
    const auto require = [](bool fSet, const char* name) {
        if (fSet) return;
        throw std::runtime_error(tinyformat::format(
            "%s parameter is not defined. Please specify the configuration parameter.", name));
    };
    require(!sKey.empty(), "keepasskey");
    require(!strAssociationId.empty(), "keepassid");
    require(!strEntryName.empty(), "keepassname");
}

std::optional<CKeePassIntegrator::CKeePassEntry> CKeePassIntegrator::FindOwn(
    const std::vector<CKeePassEntry>& entries)
{
    std::optional<CKeePassEntry> own;
    for (const CKeePassEntry& entry : entries) {
        if (entry.login != LOGIN) continue;
        if (own) throw std::runtime_error(SEVERAL);
        own = entry;
    }
    return own;
}

SecureString CKeePassIntegrator::retrievePassphrase()
{
    LOCK(cs_keepass);
    RequireOptions();
    const std::vector<CKeePassEntry> entries = rpcGetLogins();
    if (entries.empty()) {
        throw std::runtime_error(
            "KeePassHttp returned 0 matches, please verify the keepassurl setting.");
    }
    if (const auto own = FindOwn(entries)) return own->password;
    // Who made the entry himself may have given it another login.
    if (entries.size() > 1) throw std::runtime_error(SEVERAL);
    return entries[0].password;
}

void CKeePassIntegrator::updatePassphrase(const SecureString& strWalletPassphrase)
{
    LOCK(cs_keepass);
    RequireOptions();
    const auto old = FindOwn(rpcGetLogins());
    const std::string strNonce = rpcSetLogin(strWalletPassphrase, old ? old->uuid : SecureString());
    // Any program that listens there can claim success.
    const auto stored = FindOwn(rpcGetLogins(strNonce));
    if (!stored || stored->password != strWalletPassphrase) {
        throw std::runtime_error("KeePassHttp does not give back the passphrase that it was sent");
    }
}
