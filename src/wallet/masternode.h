// What masternodes and proposals take from the wallet.
#pragma once

#include "primitives/amount.h"

#include <string>

class CKey;
class COutPoint;
class CPubKey;
class CWallet;
class CWalletTx;
class uint256;

// The collateral of a masternode, with the keys of its address: the one that is named by the id of
// its transaction and the index of the output, else the first. False when the wallet has none, when
// it cannot give the key, and while blocks are imported.
bool GetMasternodeOutpointAndKeys(const CWallet& wallet, COutPoint& outpointRet, CPubKey& pubKeyRet,
                                  CKey& keyRet, const std::string& strTxHash = "",
                                  const std::string& strOutputIndex = "");

// Builds the transaction that pays the fee of a proposal and names its hash.
bool GetBudgetSystemCollateralTX(CWallet& wallet, CWalletTx& tx, const uint256& hash,
                                 CAmount amount, bool fUseQuicklock);
