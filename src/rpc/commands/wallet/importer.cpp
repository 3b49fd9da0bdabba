#include "rpc/commands/wallet/importer.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/keyfile.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

void RescanFrom(int nHeight)
{
    const CBlockIndex* start;
    {
        LOCK(cs_main);
        start = chainActive[std::min(nHeight, chainActive.Height())];
    }
    bool complete = false;
    pwalletMain->ScanForWalletTransactions(start, true, &complete);
    if (complete) return;
    ThrowIfShuttingDown();
    throw JSONRPCError(RPC_WALLET_ERROR,
                       "A block cannot be read, so the wallet may lack transactions. Restart with "
                       "-reindex to repair the block files.");
}

ImportProgress::ImportProgress()
{
    pwalletMain->ShowProgress(_("Importing..."), 0);
}

ImportProgress::~ImportProgress()
{
    pwalletMain->ShowProgress("", 100);
}

void ImportProgress::Show(int percent) const
{
    pwalletMain->ShowProgress("", std::clamp(percent, 1, 99));
}

void ForEachLine(KeyFileReader& file, const std::function<void(std::string_view)>& function)
{
    const ImportProgress progress;
    SecureString line;
    while (file.ReadLine(line)) {
        ThrowIfShuttingDown();
        progress.Show(file.Percent());
        function(line);
    }
    if (file.HasFailed()) throw JSONRPCError(RPC_WALLET_ERROR, "The file cannot be read");
}

FoundKeys::FoundKeys()
{
    pwalletMain->CheckKeys();
}

void FoundKeys::Add(std::optional<CImportedKey> key)
{
    if (!key) {
        ++unreadable;
        return;
    }
    // Such a date comes from a clock that was wrong, or from a chain that is longer than ours.
    if (key->nCreateTime > chainActive.Tip()->GetBlockTime()) key->nCreateTime = 0;
    keys.try_emplace(key->key.GetPubKey().GetID(), std::move(*key));
}

int64_t FoundKeys::OldestTime(int64_t latest) const
{
    for (const auto& [id, key] : keys) {
        if (!pwalletMain->HaveKey(id)) latest = std::min(latest, key.nCreateTime);
    }
    return latest;
}

// What the user did with the key elsewhere. False when that could not be stored.
static bool UpdateKnownKey(const CKeyID& id, const CImportedKey& key)
{
    if (!key.fUnused) pwalletMain->keyPool.TakeFromPool(id);
    if (!key.label) return true;
    const CAddressBookData* entry = pwalletMain->addressBook.Find(id);
    const bool labelled = entry && (!entry->name.empty() || key.label->empty());
    return labelled || pwalletMain->SetAddressBook(id, *key.label, "receive");
}

void FoundKeys::Store(int nFirstHeight)
{
    if (keys.empty()) throw JSONRPCError(RPC_WALLET_ERROR, "The file has no key that can be read");
    firstHeight = nFirstHeight;
    std::vector<CImportedKey> imported;
    for (const auto& [id, key] : keys) {
        const std::string address = CQuenaryAddress(id).ToString();
        if (pwalletMain->HaveKey(id)) {
            LogPrintMessage("Skipping import of %s (key already present)\n", address);
            allStored &= UpdateKnownKey(id, key);
        } else {
            LogPrintMessage("Importing %s...\n", address);
            imported.push_back(key);
            if (key.label) imported.back().label = AccountFor(id, *key.label);
        }
    }
    pwalletMain->NoteUnscanned(firstHeight);
    allStored &= pwalletMain->ImportKeys(imported);
}

void FoundKeys::FindPayments() const
{
    RescanFrom(firstHeight);
    if (!allStored) throw JSONRPCError(RPC_WALLET_ERROR, "Error adding some keys to wallet");
    std::string faults;
    if (unreadable > 0) {
        faults = tinyformat::format(" %u entries are neither comments nor keys.", unreadable);
    }
    if (cut) faults += " The last line is missing.";
    if (faults.empty()) return;
    throw JSONRPCError(RPC_WALLET_ERROR,
                       tinyformat::format("The file is damaged. The wallet has the %u keys that "
                                          "could be read, but others may be missing.",
                                          keys.size()) +
                           faults);
}
