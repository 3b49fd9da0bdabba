// How an asset is named, and how its amounts are written, wherever they appear: in windows, notices
// and exported files.
//
// Its issuer chose the name and the unit, and may have copied them from the coin or from another
// asset. So both stand in quotation marks, and the name between what no issuer can choose: the word
// "asset" and the beginning of the asset's id.
//
// Any thread. All plain text.
#pragma once

#include "qt/util/units.h"
#include "util/uint256.h"

#include <string>

namespace AssetText
{
// asset “Wheat” 3f2a9c1b7d4e5f60. Without a known id or name, what there is of them.
QString name(const QString& name, const uint256& id);
QString name(const std::string& name, const uint256& id);

// For the operations of QuenaryUnits, as the asset's unit: “kg”
QString unit(const QString& unit);
QString unit(const std::string& unit);

// 12.5000 “kg”
QString amount(CAmount amount, int decimals, const QString& unit, bool plusSign = false,
               QuenaryUnits::SeparatorStyle separators = QuenaryUnits::GroupAlways);
}  // namespace AssetText
