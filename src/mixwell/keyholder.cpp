#include "mixwell/keyholder.h"

#include "script/standard.h"
#include "util/log.h"
#include "wallet/types.h"

#include <stdexcept>

CKeyHolderStorage::CKeyHolderStorage() = default;
CKeyHolderStorage::~CKeyHolderStorage() = default;

std::optional<CScript> CKeyHolderStorage::AddKey(CWallet& wallet)
{
    auto reservation = std::make_unique<CReserveKey>(&wallet);
    CPubKey pubKey;
    if (!reservation->GetReservedKey(pubKey, false)) return std::nullopt;
    vecKeyHolders.push_back(std::move(reservation));
    LogPrintMessage("CKeyHolderStorage::AddKey -- storage size %lld\n", vecKeyHolders.size());
    return GetScriptForDestination(pubKey.GetID());
}

bool CKeyHolderStorage::KeepAll()
try {
    if (vecKeyHolders.empty()) return true;
    for (const auto& reservation : vecKeyHolders) reservation->KeepKey();
    LogPrintMessage("CKeyHolderStorage::KeepAll -- %lld keys kept\n", vecKeyHolders.size());
    vecKeyHolders.clear();
    return true;
} catch (const std::runtime_error& e) {
    return LogPrintError("CKeyHolderStorage::KeepAll -- %s", e.what());
}

void CKeyHolderStorage::ReturnAll()
{
    if (vecKeyHolders.empty()) return;
    for (const auto& reservation : vecKeyHolders) reservation->ReturnKey();
    LogPrintMessage("CKeyHolderStorage::ReturnAll -- %lld keys returned\n", vecKeyHolders.size());
    vecKeyHolders.clear();
}
