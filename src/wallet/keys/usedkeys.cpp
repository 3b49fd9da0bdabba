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
        const std::set<int64_t> alike = keyPool.GivenOutWith(*id);
        used.insert(alike.begin(), alike.end());
        const bool fUnseen = setUnseenKeys.erase(*id) > 0 || !alike.empty();
        if (fUnseen && !addressBook.Find(*id) && isReceived()) {
            SetAddressBook(*id, "", "receive");
        }
    }
    return PassOverKeys(used);
}

bool CWallet::PassOverKeys(const std::set<int64_t>& used)
{
    LOCK(cs_wallet);
    if (used.empty()) return false;
    LogPrintMessage("%u keys of the pool were in use already\n", used.size());
    keyPool.Erase(used);
    bool fFilled = false;
    try {
        fFilled = TopUpKeyPool();
    } catch (const std::exception& e) {
        LogPrintError("PassOverKeys: %s", e.what());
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
    if (!keyPool.WasLoaded(nUsedIndex) || std::exchange(fOldCopy, true)) return;
    QueueMessageBox(_("This copy of the wallet seems to be older than its last use. Keys that were "
                      "made later are not in it, and it can neither see nor spend what was paid to "
                      "them. If there is a newer copy, restore that one. If not, make a new backup "
                      "soon: the old one has fewer of the keys that come next."),
                    "", CClientUIInterface::STYLE_WARNING);
}
