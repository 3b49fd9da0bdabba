#pragma once

#include <vector>

class CBlockIndex;
struct CBlockHeaderFields;

// The whole headers of many blocks, for peers and for whatever changes many entries. Takes cs_main
// for a moment. Throws dbwrapper_error when one can be read nowhere.
//
// Those of neighbours lie close together in the block files, while the index has them all over the
// disk, where each can cost a movement of its heads.
std::vector<CBlockHeaderFields> ReadHeadersFromDisk(const std::vector<const CBlockIndex*>& blocks);
