#include "wallet/wallet.h"

#include "script/standard.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

void CWallet::FindUnseenKeys()
{
    GetKeys(setUnseenKeys);
    for (const auto& [hash, wtx] : mapWallet) {
        for (const CTxOut& out : wtx.vout) {
            CTxDestination address;
            ExtractDestination(out.scriptPubKey, address);
            if (const auto* id = std::get_if<CKeyID>(&address)) setUnseenKeys.erase(*id);
        }
    }
}

bool CWallet::TakeOutUsedKeys(const CTransaction& tx)
{
    const auto isReceived = [&] {
        return !tx.IsCoinBase() && std::none_of(tx.vin.begin(), tx.vin.end(), [&](const auto& in) {
            return IsMine(in) != MINE_NO;
        });
    };
    std::set<int64_t> used;
    for (const CTxOut& out : tx.vout) {
        CTxDestination address;
        ExtractDestination(out.scriptPubKey, address);
        const auto* id = std::get_if<CKeyID>(&address);
        if (!id) continue;
        const auto found = mapPoolKeys.find(*id);
        const bool fPooled = found != mapPoolKeys.end() && IsPooled(found->second);
        if (fPooled) {
            for (const auto* pool : {&setInternalKeyPool, &setExternalKeyPool}) {
                if (pool->count(found->second) == 0) continue;
                // The copy that gave this key out may have given out all that this one has read.
                used.insert(pool->begin(),
                            pool->upper_bound(std::max(found->second, nLastLoadedPoolIndex)));
            }
        }
        const bool fUnseen = setUnseenKeys.erase(*id) > 0 || fPooled;
        if (fUnseen && mapAddressBook.count(*id) == 0 && isReceived()) {
            SetAddressBook(*id, "", "receive");
        }
    }
    if (used.empty()) return false;

    LogPrintMessage("%u keys of the pool were in use already\n", used.size());
    EraseFromPool(used);
    bool fFilled = false;
    try {
        fFilled = TopUpKeyPool();
    } catch (const std::exception& e) {
        LogPrintError("TakeOutUsedKeys: %s", e.what());
    }
    if (!IsHDEnabled()) {
        WarnOfOldCopy(*used.begin());
        return false;
    }
    if (fFilled) {
        fOwnershipChanged = true;
        return true;
    }
    // The next key that was paid may be one that the locked wallet has yet to make.
    if (std::exchange(fKeysMissing, true)) return false;
    QueueMessageBox(_("Keys that this wallet had made ahead were in use already, as after the "
                      "return to an old backup. It may not see payments to later keys. Unlock it, "
                      "fill its key pool and restart the program: it will look for them then."),
                    "", CClientUIInterface::STYLE_WARNING);
    return false;
}

// Random keys that are made now are no help: the other copy has made its own.
void CWallet::WarnOfOldCopy(int64_t nUsedIndex)
{
    if (nUsedIndex > nLastLoadedPoolIndex) return;
    QueueMessageBox(_("This copy of the wallet is older than its last use: keys that it had made "
                      "ahead were in use already. Keys that were made later are not in it, and it "
                      "can neither see nor spend what was paid to them. If there is a newer copy, "
                      "restore that one."),
                    "", CClientUIInterface::STYLE_WARNING);
}
