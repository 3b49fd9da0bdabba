#include "wallet/keys/damagedkeys.h"

#include "keys/address.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/ui_interface.h"

#include <algorithm>

// An empty id stands for a key whose address is unknown.
static std::string AddressOf(const CKeyID& id)
{
    return id.IsNull() ? "?" : CQuenaryAddress(id).ToString();
}

// The addresses, as many as a message can show.
static std::string AddressesOf(const std::set<CKeyID>& ids)
{
    static constexpr size_t MOST = 20;
    std::string text;
    for (auto id = ids.begin(); id != std::next(ids.begin(), std::min(MOST, ids.size())); ++id) {
        text += (text.empty() ? "" : ", ") + AddressOf(*id);
    }
    return ids.size() > MOST ? text + ", ..." : text;
}

std::string DescribeLostSeed()
{
    return _(
        "The wallet's seed is damaged: it can make no new addresses and cannot be encrypted, but "
        "what it still has can be spent. To leave it, save its keys with dumpwallet, start with a "
        "backup of the wallet or with a new one made from your words, and bring the keys there "
        "with importwallet.");
}

void DamagedKeys::Add(const std::set<CKeyID>& ids)
{
    const size_t known = damaged.size();
    damaged.insert(ids.begin(), ids.end());
    if (damaged.size() == known) return;
    for (const CKeyID& id : ids) {
        LogPrintError("The wallet's key of %s is damaged", AddressOf(id));
    }
    warning = tinyformat::format(
        _("Warning: The wallet's keys of these addresses are damaged, so that their coins cannot "
          "be spent: %s. Give out none of them any more, and look for the keys in a backup."),
        AddressesOf(damaged));
    if (seedLost) warning += " " + DescribeLostSeed();
    SetMiscWarning(warning);
    QueueMessageBox(warning, "", CClientUIInterface::STYLE_WARNING);
}

void DamagedKeys::Remove(const CKeyID& id)
{
    if (damaged.erase(id) > 0 && damaged.empty() && GetMiscWarning() == warning) SetMiscWarning("");
}
