#include "payload/kinds.h"

PayloadKind GetPayloadKind(PayloadClass payloadClass)
{
    switch (payloadClass) {
        case PAYLOAD_REGISTER_APP:
            return {"register", "register_app", APPTX_REGISTER, true};
        case PAYLOAD_ADD_AUTH:
            return {"set_auth", "set_auth", APPTX_ADD_AUTH, true};
        case PAYLOAD_DELETE_AUTH:
            return {"set_auth", "set_auth", APPTX_DELETE_AUTH, true};
        case PAYLOAD_EXTEND_DATA:
            return {"extenddata", "extenddata", APPTX_EXTEND_DATA, false};
        case PAYLOAD_ISSUE_ASSET:
            return {"issue", "issue_asset", ASSETTX_ISSUE, true};
        case PAYLOAD_ADD_ISSUE:
            return {"add", "add_asset", ASSETTX_ADD_ISSUE, true};
        case PAYLOAD_TRANSFER_ASSET:
            return {"transfer", "transfer_asset", ASSETTX_TRANSFER, false};
        case PAYLOAD_DESTROY_ASSET:
            return {"destory", "destory_asset", ASSETTX_DESTROY, true};
        case PAYLOAD_CHANGE_ASSET:
            return {"change", "change_asset", ASSETTX_CHANGE, false};
        case PAYLOAD_PUT_CANDY:
            return {"putcandy", "put_candy", ASSETTX_PUT_CANDY, true};
        case PAYLOAD_GET_CANDY:
            return {"getcandy", "get_candy", ASSETTX_GET_CANDY, true};
        case PAYLOAD_COIN_REMARK:
        case PAYLOAD_UNKNOWN:
            break;
    }
    return {"", "", 0, false};
}
