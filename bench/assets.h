#pragma once

class CTransaction;
class TestChain;
struct CAssetData;

// Issues an asset, and gives the transaction that spreads its units over as many outputs. The chain
// has its mined heights and some 40 coinbases that can be spent.
CTransaction SpreadAsset(TestChain& chain, const CAssetData& asset, int parts);
