#include "messages/payloads.h"

#include "connections/connman.h"

void PushReject(CNode* pnode, CConnman& connman, int nVersion, const std::string& strCommand,
                uint8_t nCode, const std::string& strReason)
{
    connman.PushMessageWithVersionAndFlag(pnode, nVersion, 0, NetMsgType::REJECT, strCommand, nCode,
                                          strReason.substr(0, MAX_REJECT_MESSAGE_LENGTH));
}

void PushReject(CNode* pnode, CConnman& connman, const std::string& strCommand, uint8_t nCode,
                const std::string& strReason, const uint256& hash)
{
    connman.PushMessageWithVersionAndFlag(pnode, 0, 0, NetMsgType::REJECT, strCommand, nCode,
                                          strReason.substr(0, MAX_REJECT_MESSAGE_LENGTH), hash);
}
