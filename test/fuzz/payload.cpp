// The payload of an output, as any transaction from the network can carry it.
#include "payload/payload.h"

#include <cstdlib>

#include "primitives/payload_class.h"

namespace
{
using Bytes = std::vector<unsigned char>;

// Whatever parses can be written again, and then reads as the same record.
template <typename Record, typename Parse, typename Fill>
void ReadAndWrite(const CAppHeader& header, const Bytes& message, const Parse& parse,
                  const Fill& fill)
{
    Record record;
    if (!parse(message, record)) return;
    const Bytes payload = fill(header, record);
    CAppHeader headerAgain;
    Bytes messageAgain;
    Record again;
    if (!ParseReserve(payload, headerAgain, messageAgain) || headerAgain != header ||
        !parse(messageAgain, again) || again != record) {
        std::abort();
    }
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    CAppHeader header;
    Bytes message;
    if (!ParseReserve(Bytes(data, data + size), header, message)) return 0;

    switch (header.nAppCmd) {
        case PAYLOAD_REGISTER_APP: {
            std::string admin;
            ReadAndWrite<CAppData>(
                header, message,
                [&](const Bytes& bytes, CAppData& app) {
                    return ParseRegisterData(bytes, app, &admin);
                },
                [&](const CAppHeader& h, const CAppData& app) {
                    return FillRegisterData(admin, h, app);
                });
            break;
        }
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH: {
            std::string admin;
            ReadAndWrite<CAuthData>(
                header, message,
                [&](const Bytes& bytes, CAuthData& auth) {
                    return ParseAuthData(bytes, auth, &admin);
                },
                [&](const CAppHeader& h, const CAuthData& auth) {
                    return FillAuthData(admin, h, auth);
                });
            break;
        }
        case PAYLOAD_EXTEND_DATA:
            ReadAndWrite<CExtendData>(header, message, ParseExtendData, FillExtendData);
            break;
        case PAYLOAD_ISSUE_ASSET:
            ReadAndWrite<CAssetData>(header, message, ParseIssueData, FillIssueData);
            break;
        case PAYLOAD_ADD_ISSUE:
        case PAYLOAD_TRANSFER_ASSET:
        case PAYLOAD_DESTROY_ASSET:
        case PAYLOAD_CHANGE_ASSET:
            ReadAndWrite<CCommonData>(header, message, ParseCommonData, FillCommonData);
            break;
        case PAYLOAD_PUT_CANDY:
            ReadAndWrite<CPutCandyData>(header, message, ParsePutCandyData, FillPutCandyData);
            break;
        case PAYLOAD_GET_CANDY:
            ReadAndWrite<CGetCandyData>(header, message, ParseGetCandyData, FillGetCandyData);
            break;
        case PAYLOAD_COIN_REMARK:
            ReadAndWrite<CTransferKovaData>(header, message, ParseTransferKovaData,
                                            FillTransferKovaData);
            break;
    }
    return 0;
}
