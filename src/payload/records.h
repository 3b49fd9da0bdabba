// The records of applications, assets and candy, as payloads and indexes hold them. Plain values;
// texts are UTF-8 bytes that nothing here interprets; amounts count the asset's smallest unit.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <vector>

#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

// What stands at the front of every payload.
struct CAppHeader {
    uint16_t nVersion = 0;
    uint256 appId;         // for assets and coin remarks one of the fixed ids in names.h
    uint32_t nAppCmd = 0;  // the class code

    PayloadClass GetClass() const { return ToPayloadClass(nAppCmd); }
    bool operator==(const CAppHeader&) const = default;
};

// A registered application. Its administrator's address is no part of it.
//
// The serialized form is both what the id is the hash of and what the index stores; reading refuses
// longer texts than the rules let through.
struct CAppData {
    std::string appName;
    std::string appDesc;
    uint8_t devType = 0;
    std::string devName;
    std::string webUrl;
    std::string logoUrl;
    std::string coverUrl;

    void SetNull() { *this = CAppData(); }
    // The application's id.
    uint256 GetId() const;

    bool operator==(const CAppData&) const = default;

    SERIALIZATION_OP
    {
        READ_WRITE(LimitedString<50>(self.appName), LimitedString<600>(self.appDesc), self.devType,
                   LimitedString<100>(self.devName), LimitedString<300>(self.webUrl),
                   LimitedString<300>(self.logoUrl), LimitedString<300>(self.coverUrl));
    }
};

// Grants (setType 1) or revokes (2) an authority within an application.
struct CAuthData {
    uint8_t setType = 0;
    std::string userAddress;  // or "ALL_USER"
    uint32_t auth = 0;

    bool operator==(const CAuthData&) const = default;
};

struct CExtendData {
    uint32_t auth = 0;  // the authority under which the data is posted
    std::string extendData;

    bool operator==(const CExtendData&) const = default;
};

// An issued asset. Its serialized form serves as that of an application does.
struct CAssetData {
    std::string shortName;
    std::string assetName;
    std::string assetDesc;
    std::string assetUnit;
    int64_t totalAmount = 0;        // the most that may ever be issued
    int64_t firstIssueAmount = 0;   // created by the issue
    int64_t firstActualAmount = 0;  // the part of it that the issuer received
    uint8_t decimals = 0;
    bool destory = false;  // amounts may be destroyed
    bool payCandy = false;
    int64_t candyAmount = 0;
    uint16_t candyExpired = 0;  // months
    std::string remarks;

    void SetNull() { *this = CAssetData(); }
    // The asset's id.
    uint256 GetId() const;

    bool operator==(const CAssetData&) const = default;

    SERIALIZATION_OP
    {
        READ_WRITE(LimitedString<20>(self.shortName), LimitedString<20>(self.assetName),
                   LimitedString<300>(self.assetDesc), LimitedString<10>(self.assetUnit),
                   self.totalAmount, self.firstIssueAmount, self.firstActualAmount, self.decimals,
                   self.destory, self.payCandy, self.candyAmount, self.candyExpired,
                   LimitedString<500>(self.remarks));
    }
};

// Additional issue, transfer, destruction and change of an asset.
struct CCommonData {
    uint256 assetId;
    int64_t amount = 0;
    std::string remarks;

    bool operator==(const CCommonData&) const = default;
};

struct CPutCandyData {
    uint256 assetId;
    int64_t amount = 0;
    uint16_t expired = 0;  // months
    std::string remarks;

    bool operator==(const CPutCandyData&) const = default;
};

struct CGetCandyData {
    uint256 assetId;
    int64_t amount = 0;
    std::string remarks;

    bool operator==(const CGetCandyData&) const = default;
};

// The remark of a coin payment.
struct CTransferKovaData {
    std::string remarks;

    bool operator==(const CTransferKovaData&) const = default;
};

// Amount and lifetime of one put of candy.
struct CCandyInfo {
    int64_t nAmount = 0;
    uint16_t nExpired = 0;  // months

    auto operator<=>(const CCandyInfo&) const = default;

    SERIALIZATION_OP { READ_WRITE(self.nAmount, self.nExpired); }
};

// One entry of the list of candy that the windows show.
struct CCandy_BlockTime_Info {
    uint256 assetId;
    CAssetData assetData;
    CCandyInfo candyInfo;
    COutPoint outpoint;  // the output that put the candy
    int64_t nBlockTime = 0;
    int32_t nHeight = 0;
};

using CCandy_BlockTime_InfoVec = std::vector<CCandy_BlockTime_Info>;
