#include "payload/payload.h"

#include <algorithm>
#include <concepts>

#include "app.pb.h"
#include "primitives/payload_class.h"
#include "util/endian.h"

namespace
{
template <std::unsigned_integral T>
std::string ToBytes(T n)
{
    std::string bytes(sizeof(n), '\0');
    WriteLE(bytes.data(), n);
    return bytes;
}

std::string ToBytes(const uint256& id)
{
    return std::string(id.begin(), id.end());
}

// Missing bytes count as 0, extra ones are ignored.
template <std::unsigned_integral T>
T FromBytes(const std::string& bytes)
{
    unsigned char padded[sizeof(T)] = {};
    std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof(T)), padded);
    return ReadLE<T>(padded);
}

template <typename Message>
std::vector<unsigned char> Finish(const CAppHeader& header, Message& message)
{
    message.set_version(ToBytes(g_nAppDataVersion));
    std::vector<unsigned char> payload;
    FillHeader(header, payload);
    payload.resize(PAYLOAD_HEADER_BYTES + message.ByteSizeLong());
    message.SerializeWithCachedSizesToArray(payload.data() + PAYLOAD_HEADER_BYTES);
    return payload;
}

// The library's strict parser would complain on standard error about missing fields; this one is
// silent and leaves their test to us.
template <typename Message>
bool Parse(const std::vector<unsigned char>& data, Message& message)
{
    return message.ParsePartialFromArray(data.data(), static_cast<int>(data.size())) &&
           message.IsInitialized();
}

// The two messages that have the same fields under different names.
template <typename Message, typename Record>
std::vector<unsigned char> FillAmount(const CAppHeader& header, const Record& data)
{
    Message message;
    message.set_assetid(ToBytes(data.assetId));
    message.set_amount(data.amount);
    message.set_remarks(data.remarks);
    return Finish(header, message);
}

template <typename Message, typename Record>
bool ParseAmount(const std::vector<unsigned char>& data, Record& record)
{
    Message message;
    if (!Parse(data, message) || message.assetid().size() != uint256::WIDTH) return false;
    std::copy_n(message.assetid().begin(), uint256::WIDTH, record.assetId.begin());
    record.amount = message.amount();
    record.remarks = message.remarks();
    return true;
}
}  // namespace

void FillHeader(const CAppHeader& header, std::vector<unsigned char>& bytes)
{
    bytes.insert(bytes.end(), std::begin(PAYLOAD_MARKER), std::end(PAYLOAD_MARKER));
    const std::string version = ToBytes(header.nVersion);
    bytes.insert(bytes.end(), version.begin(), version.end());
    bytes.insert(bytes.end(), header.appId.begin(), header.appId.end());
    const std::string code = ToBytes(header.nAppCmd);
    bytes.insert(bytes.end(), code.begin(), code.end());
}

std::vector<unsigned char> FillRegisterData(const std::string& adminAddress,
                                            const CAppHeader& header, const CAppData& data)
{
    App::RegisterData message;
    message.set_adminaddress(adminAddress);
    message.set_appname(data.appName);
    message.set_appdesc(data.appDesc);
    message.set_devtype(ToBytes(data.devType));
    message.set_devname(data.devName);
    message.set_weburl(data.webUrl);
    message.set_logourl(data.logoUrl);
    message.set_coverurl(data.coverUrl);
    return Finish(header, message);
}

std::vector<unsigned char> FillAuthData(const std::string& adminAddress, const CAppHeader& header,
                                        const CAuthData& data)
{
    App::AuthData message;
    message.set_settype(ToBytes(data.setType));
    message.set_adminaddress(adminAddress);
    message.set_useraddress(data.userAddress);
    message.set_auth(data.auth);
    return Finish(header, message);
}

std::vector<unsigned char> FillExtendData(const CAppHeader& header, const CExtendData& data)
{
    App::ExtendData message;
    message.set_auth(data.auth);
    message.set_extenddata(data.extendData);
    return Finish(header, message);
}

std::vector<unsigned char> FillIssueData(const CAppHeader& header, const CAssetData& data)
{
    App::IssueData message;
    message.set_shortname(data.shortName);
    message.set_assetname(data.assetName);
    message.set_assetdesc(data.assetDesc);
    message.set_assetunit(data.assetUnit);
    message.set_totalamount(data.totalAmount);
    message.set_firstissueamount(data.firstIssueAmount);
    message.set_firstactualamount(data.firstActualAmount);
    message.set_decimals(ToBytes(data.decimals));
    message.set_destory(data.destory);
    message.set_paycandy(data.payCandy);
    message.set_candyamount(data.candyAmount);
    message.set_candyexpired(ToBytes(data.candyExpired));
    message.set_remarks(data.remarks);
    return Finish(header, message);
}

std::vector<unsigned char> FillCommonData(const CAppHeader& header, const CCommonData& data)
{
    return FillAmount<App::CommonData>(header, data);
}

std::vector<unsigned char> FillPutCandyData(const CAppHeader& header, const CPutCandyData& data)
{
    App::PutCandyData message;
    message.set_assetid(ToBytes(data.assetId));
    message.set_amount(data.amount);
    message.set_expired(ToBytes(data.expired));
    message.set_remarks(data.remarks);
    return Finish(header, message);
}

std::vector<unsigned char> FillGetCandyData(const CAppHeader& header, const CGetCandyData& data)
{
    return FillAmount<App::GetCandyData>(header, data);
}

std::vector<unsigned char> FillTransferKovaData(const CAppHeader& header,
                                                const CTransferKovaData& data)
{
    App::TransferKovaData message;
    message.set_remarks(data.remarks);
    return Finish(header, message);
}

bool ParseReserve(std::span<const unsigned char> vReserve, CAppHeader& header,
                  std::vector<unsigned char>& data)
{
    if (vReserve.size() <= PAYLOAD_HEADER_BYTES || IsBlockProductionPayload(vReserve)) return false;
    const unsigned char* from = vReserve.data() + sizeof(PAYLOAD_MARKER);
    header.nVersion = ReadLE<uint16_t>(from);
    from += sizeof(header.nVersion);
    std::copy_n(from, uint256::WIDTH, header.appId.begin());
    header.nAppCmd = ReadLE<uint32_t>(from + uint256::WIDTH);
    data.insert(data.end(), vReserve.begin() + PAYLOAD_HEADER_BYTES, vReserve.end());
    return true;
}

bool ParseRegisterData(const std::vector<unsigned char>& data, CAppData& record,
                       std::string* adminAddress)
{
    App::RegisterData message;
    if (!Parse(data, message)) return false;
    record.appName = message.appname();
    record.appDesc = message.appdesc();
    record.devType = FromBytes<uint8_t>(message.devtype());
    record.devName = message.devname();
    record.webUrl = message.weburl();
    record.logoUrl = message.logourl();
    record.coverUrl = message.coverurl();
    if (adminAddress) *adminAddress = message.adminaddress();
    return true;
}

bool ParseAuthData(const std::vector<unsigned char>& data, CAuthData& record,
                   std::string* adminAddress)
{
    App::AuthData message;
    if (!Parse(data, message)) return false;
    record.setType = FromBytes<uint8_t>(message.settype());
    record.userAddress = message.useraddress();
    record.auth = message.auth();
    if (adminAddress) *adminAddress = message.adminaddress();
    return true;
}

bool ParseExtendData(const std::vector<unsigned char>& data, CExtendData& record)
{
    App::ExtendData message;
    if (!Parse(data, message)) return false;
    record.auth = message.auth();
    record.extendData = message.extenddata();
    return true;
}

bool ParseIssueData(const std::vector<unsigned char>& data, CAssetData& record)
{
    App::IssueData message;
    if (!Parse(data, message)) return false;
    record.shortName = message.shortname();
    record.assetName = message.assetname();
    record.assetDesc = message.assetdesc();
    record.assetUnit = message.assetunit();
    record.totalAmount = message.totalamount();
    record.firstIssueAmount = message.firstissueamount();
    record.firstActualAmount = message.firstactualamount();
    record.decimals = FromBytes<uint8_t>(message.decimals());
    record.destory = message.destory();
    record.payCandy = message.paycandy();
    record.candyAmount = message.candyamount();
    record.candyExpired = FromBytes<uint16_t>(message.candyexpired());
    record.remarks = message.remarks();
    return true;
}

bool ParseCommonData(const std::vector<unsigned char>& data, CCommonData& record)
{
    return ParseAmount<App::CommonData>(data, record);
}

bool ParsePutCandyData(const std::vector<unsigned char>& data, CPutCandyData& record)
{
    App::PutCandyData message;
    if (!Parse(data, message) || message.assetid().size() != uint256::WIDTH) return false;
    std::copy_n(message.assetid().begin(), uint256::WIDTH, record.assetId.begin());
    record.amount = message.amount();
    record.expired = FromBytes<uint16_t>(message.expired());
    record.remarks = message.remarks();
    return true;
}

bool ParseGetCandyData(const std::vector<unsigned char>& data, CGetCandyData& record)
{
    return ParseAmount<App::GetCandyData>(data, record);
}

bool ParseTransferKovaData(const std::vector<unsigned char>& data, CTransferKovaData& record)
{
    App::TransferKovaData message;
    if (!Parse(data, message)) return false;
    record.remarks = message.remarks();
    return true;
}

std::optional<Payload> ReadPayload(std::span<const unsigned char> vReserve)
{
    std::optional<Payload> payload(std::in_place);
    std::vector<unsigned char> data;
    if (!ParseReserve(vReserve, payload->header, data)) return {};

    const auto read = [&]<typename Record>(std::in_place_type_t<Record>, const auto& parse) {
        Record record;
        if (parse(data, record)) payload->record = std::move(record);
    };
    switch (payload->GetClass()) {
        case PAYLOAD_REGISTER_APP:
            read(std::in_place_type<CAppData>, [&](const auto& bytes, CAppData& record) {
                return ParseRegisterData(bytes, record, &payload->adminAddress);
            });
            break;
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
            read(std::in_place_type<CAuthData>, [&](const auto& bytes, CAuthData& record) {
                return ParseAuthData(bytes, record, &payload->adminAddress);
            });
            break;
        case PAYLOAD_EXTEND_DATA:
            read(std::in_place_type<CExtendData>, ParseExtendData);
            break;
        case PAYLOAD_ISSUE_ASSET:
            read(std::in_place_type<CAssetData>, ParseIssueData);
            break;
        case PAYLOAD_ADD_ISSUE:
        case PAYLOAD_TRANSFER_ASSET:
        case PAYLOAD_DESTROY_ASSET:
        case PAYLOAD_CHANGE_ASSET:
            read(std::in_place_type<CCommonData>, ParseCommonData);
            break;
        case PAYLOAD_PUT_CANDY:
            read(std::in_place_type<CPutCandyData>, ParsePutCandyData);
            break;
        case PAYLOAD_GET_CANDY:
            read(std::in_place_type<CGetCandyData>, ParseGetCandyData);
            break;
        case PAYLOAD_COIN_REMARK:
            read(std::in_place_type<CTransferKovaData>, ParseTransferKovaData);
            break;
        case PAYLOAD_UNKNOWN:
            break;
    }
    return payload;
}

std::optional<uint256> Payload::GetAssetId() const
{
    return std::visit(
        []<typename Record>(const Record& data) -> std::optional<uint256> {
            if constexpr (std::is_same_v<Record, CAssetData>) return data.GetId();
            if constexpr (requires { data.assetId; }) return data.assetId;
            return {};
        },
        record);
}

namespace
{
struct Writer {
    const CAppHeader& header;
    const std::string& admin;

    using Bytes = std::vector<unsigned char>;
    Bytes operator()(std::monostate) const { return {}; }
    Bytes operator()(const CAppData& data) const { return FillRegisterData(admin, header, data); }
    Bytes operator()(const CAuthData& data) const { return FillAuthData(admin, header, data); }
    Bytes operator()(const CExtendData& data) const { return FillExtendData(header, data); }
    Bytes operator()(const CAssetData& data) const { return FillIssueData(header, data); }
    Bytes operator()(const CCommonData& data) const { return FillCommonData(header, data); }
    Bytes operator()(const CPutCandyData& data) const { return FillPutCandyData(header, data); }
    Bytes operator()(const CGetCandyData& data) const { return FillGetCandyData(header, data); }
    Bytes operator()(const CTransferKovaData& data) const
    {
        return FillTransferKovaData(header, data);
    }
};
}  // namespace

std::vector<unsigned char> WritePayload(const Payload& payload)
{
    return std::visit(Writer{payload.header, payload.adminAddress}, payload.record);
}

bool IsInOwnForm(std::span<const unsigned char> vReserve)
{
    const std::optional<Payload> payload = ReadPayload(vReserve);
    return !payload || payload->GetClass() == PAYLOAD_UNKNOWN ||
           std::ranges::equal(WritePayload(*payload), vReserve);
}
