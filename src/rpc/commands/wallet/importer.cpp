#include "rpc/commands/wallet/importer.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/keyfile.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <vector>

void RescanFrom(const CBlockIndex* start)
{
    // The scan passes over blocks from before the oldest key.
    int64_t& oldest = pwalletMain->nTimeFirstKey;
    if (oldest == 0 || oldest > start->GetBlockTime()) oldest = start->GetBlockTime();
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

void FoundKeys::Add(const CImportedKey& key)
{
    const CKeyID id = key.key.GetPubKey().GetID();
    const std::string address = CQuenaryAddress(id).ToString();
    if (pwalletMain->HaveKey(id) || !keys.try_emplace(id, key).second) {
        LogPrintMessage("Skipping import of %s (key already present)\n", address);
    } else {
        LogPrintMessage("Importing %s...\n", address);
    }
}

int64_t FoundKeys::OldestTime(int64_t latest) const
{
    for (const auto& [id, key] : keys) latest = std::min(latest, key.nCreateTime);
    return latest;
}

void FoundKeys::Import(const CBlockIndex* start) const
{
    std::vector<CImportedKey> imported;
    for (const auto& [id, key] : keys) imported.push_back(key);
    pwalletMain->NoteUnscanned(start->nHeight);
    const bool all = pwalletMain->ImportKeys(imported);
    RescanFrom(start);
    if (!all) throw JSONRPCError(RPC_WALLET_ERROR, "Error adding some keys to wallet");
}
