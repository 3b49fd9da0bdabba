#include "mixwell/keyholder.h"

#include "script/standard.h"
#include "util/log.h"
#include "wallet/types.h"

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

void CKeyHolderStorage::KeepAll()
{
    if (vecKeyHolders.empty()) return;
    for (const auto& reservation : vecKeyHolders) reservation->KeepKey();
    LogPrintMessage("CKeyHolderStorage::KeepAll -- %lld keys kept\n", vecKeyHolders.size());
    vecKeyHolders.clear();
}

void CKeyHolderStorage::ReturnAll()
{
    if (vecKeyHolders.empty()) return;
    for (const auto& reservation : vecKeyHolders) reservation->ReturnKey();
    LogPrintMessage("CKeyHolderStorage::ReturnAll -- %lld keys returned\n", vecKeyHolders.size());
    vecKeyHolders.clear();
}
