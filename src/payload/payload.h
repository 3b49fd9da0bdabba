// The bytes of a transaction output's payload (CTxOut::vReserve): a header, then one message.
//
// A payload is the marker "kova", the header's version, the application id and the class code,
// 42 bytes in all, and a protobuf message of app.proto that the class code names:
//
//     100 register      101 grant, 102 revoke      103 extend
//     200 issue         201 add issue, 202 transfer, 203 destroy, 204 change
//     205 put candy     206 get candy              300 coin remark
//
// Whether an output holds coins or an asset is decided by primitives/payload_class.h, not by
// parsing. The functions keep no state and may run on any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "payload/records.h"

inline constexpr uint16_t g_nAppHeaderVersion = 1;
inline constexpr uint16_t g_nAppDataVersion = 1;

// The value of the output that carries an application's payload (classes 100 to 103).
inline constexpr int64_t APP_OUT_VALUE = 10000;

// Appends the header's 42 bytes.
void FillHeader(const CAppHeader& header, std::vector<unsigned char>& bytes);

// The whole payload. The caller sets the header: version, application id and class code.
std::vector<unsigned char> FillRegisterData(const std::string& adminAddress,
                                            const CAppHeader& header, const CAppData& data);
std::vector<unsigned char> FillAuthData(const std::string& adminAddress, const CAppHeader& header,
                                        const CAuthData& data);
std::vector<unsigned char> FillExtendData(const CAppHeader& header, const CExtendData& data);
std::vector<unsigned char> FillIssueData(const CAppHeader& header, const CAssetData& data);
std::vector<unsigned char> FillCommonData(const CAppHeader& header, const CCommonData& data);
std::vector<unsigned char> FillPutCandyData(const CAppHeader& header, const CPutCandyData& data);
std::vector<unsigned char> FillGetCandyData(const CAppHeader& header, const CGetCandyData& data);
std::vector<unsigned char> FillTransferKovaData(const CAppHeader& header,
                                                const CTransferKovaData& data);

// A payload that was read: what every rule, index and window goes by.
struct Payload {
    CAppHeader header;
    // Nothing for bytes that are not exactly the message of the class, and for unknown classes.
    std::variant<std::monostate, CAppData, CAuthData, CExtendData, CAssetData, CCommonData,
                 CPutCandyData, CGetCandyData, CTransferKovaData>
        record;
    std::string adminAddress;  // of a registration or a change of authorities

    PayloadClass GetClass() const { return header.GetClass(); }
    // Null when the record is another one.
    template <typename Record>
    const Record* Get() const
    {
        return std::get_if<Record>(&record);
    }
    // The asset that the record is about.
    std::optional<uint256> GetAssetId() const;
    bool operator==(const Payload&) const = default;
};

// Nothing when there is no message or the output carries a block producer's record.
std::optional<Payload> ReadPayload(std::span<const unsigned char> vReserve);
// Empty without a record.
std::vector<unsigned char> WritePayload(const Payload& payload);

// Whether the payload is, to the byte, what the functions above write for what it says. Decoders
// differ in what else they read: unknown fields, longer numbers, groups in each other. False for
// one whose message does not decode; true for a class without a message.
bool IsInOwnForm(std::span<const unsigned char> vReserve);

// The steps of ReadPayload.
//
// Splits a payload and appends the message's bytes to `data`. False when there is no message or the
// output carries a block producer's record.
bool ParseReserve(std::span<const unsigned char> vReserve, CAppHeader& header,
                  std::vector<unsigned char>& data);

// Read the message that the class code names. False, with the record untouched, for bytes that are
// not exactly such a message.
bool ParseRegisterData(const std::vector<unsigned char>& data, CAppData& record,
                       std::string* adminAddress = nullptr);
bool ParseAuthData(const std::vector<unsigned char>& data, CAuthData& record,
                   std::string* adminAddress = nullptr);
bool ParseExtendData(const std::vector<unsigned char>& data, CExtendData& record);
bool ParseIssueData(const std::vector<unsigned char>& data, CAssetData& record);
bool ParseCommonData(const std::vector<unsigned char>& data, CCommonData& record);
bool ParsePutCandyData(const std::vector<unsigned char>& data, CPutCandyData& record);
bool ParseGetCandyData(const std::vector<unsigned char>& data, CGetCandyData& record);
bool ParseTransferKovaData(const std::vector<unsigned char>& data, CTransferKovaData& record);
