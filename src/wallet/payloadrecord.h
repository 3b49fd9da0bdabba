// What a transaction with a payload is about. The class in its header says which alternative is
// meant; the wallet's builders throw std::bad_variant_access when they are given another.
#pragma once

#include <variant>

struct CAppData;
struct CAssetData;
struct CAuthData;
struct CCommonData;
struct CExtendData;
struct CPutCandy_IndexKey;
struct CPutCandyData;

using AppRecord = std::variant<CAppData, CAuthData, CExtendData>;
// The last names the put from which candy is claimed.
using AssetRecord = std::variant<CAssetData, CCommonData, CPutCandyData, CPutCandy_IndexKey>;
