// Who may post under an application, and which changes of that must wait. The rules of the chain
// and the commands both ask here and word the answer themselves. Any thread may ask.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class CTransaction;
class uint256;

enum class Permission { GRANTED, ALL_USERS_BARRED, USER_BARRED, NOT_GRANTED };

// By the authorities in the chain; the administrator needs none.
Permission GetPermission(const uint256& appId, const std::string& user, uint32_t authority);

// A user posts no data while a change of his permissions waits in the pool: its outcome is open.
// Gives the reason in that case.
std::optional<std::string> FindWaitingPermission(const uint256& appId, const std::string& user,
                                                 uint32_t authority);

// Whether the transaction posts data of a user who is not the administrator: the next block can
// take his permission away, and then no block can hold it.
bool DependsOnPermission(const CTransaction& tx);

// Whether the pool holds a change that another change of this authority would collide with.
bool IsChangeWaiting(const uint256& appId, const std::string& user, uint32_t authority);
