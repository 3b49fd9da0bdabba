#pragma once

#include "storage/coins.h"

// Stands between the coin cache and the coin database. An unreadable record must never pass for a
// missing one, which would make a valid block look invalid: the process ends instead.
class CCoinsViewErrorCatcher final : public CCoinsViewBacked
{
public:
    using CCoinsViewBacked::CCoinsViewBacked;
    bool GetCoins(const uint256& txid, CCoins& coins) const override;
};
