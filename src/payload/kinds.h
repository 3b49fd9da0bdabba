// What distinguishes the classes of payloads, one row for each.
#pragma once

#include "primitives/payload_class.h"

#include <cstdint>

// The class byte of application transactions in the indexes.
enum AppTxClass : uint8_t {
    APPTX_REGISTER = 4,
    APPTX_ADD_AUTH = 5,
    APPTX_DELETE_AUTH = 6,
    APPTX_EXTEND_DATA = 7,
};

// The class byte of asset transactions.
enum AssetTxClass : uint8_t {
    ASSETTX_ALL = 1,     // only asked for
    ASSETTX_NORMAL = 2,  // only asked for: all but the locked ones
    ASSETTX_LOCKED_TRANSFER = 3,
    ASSETTX_ISSUE = 4,
    ASSETTX_ADD_ISSUE = 5,
    ASSETTX_DESTROY = 6,
    ASSETTX_TRANSFER = 7,
    ASSETTX_PUT_CANDY = 8,
    ASSETTX_GET_CANDY = 9,
    ASSETTX_CHANGE = 10,
};

struct PayloadKind {
    // How refusals call it, and what their reasons begin with.
    const char* name;
    const char* prefix;
    // An AppTxClass or an AssetTxClass. Locked transfers are listed apart.
    uint8_t txClass;
    // Its outputs build on records of the chain, so wallets do not spend them before they are
    // there.
    bool needsConfirmation;
};

PayloadKind GetPayloadKind(PayloadClass payloadClass);
