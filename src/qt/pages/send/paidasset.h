#pragma once

#include "primitives/amount.h"
#include "util/uint256.h"

#include <QString>

#include <optional>
#include <string>

// What the send page must know of the asset in which it pays.
struct PaidAsset {
    uint256 id;  // null when no asset has the name
    int decimals = 4;
    QString unit;  // the issuer's text, as is the name
    QString name = {};

    // By exact name, from the chain or the pool, without cs_main.
    static PaidAsset find(const std::string& name);

    // An amount whose writer may not know the asset's decimals: zeros at the end do not count.
    // Nothing when the asset has no such amount.
    std::optional<CAmount> parse(QString text) const;
    // Without the unit.
    QString format(CAmount amount) const;

    bool operator==(const PaidAsset&) const = default;
};
