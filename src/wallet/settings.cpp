// Apart from the wallet itself, so that a program can show and set these without one.
#include "wallet/wallet.h"

CAtomicFeeRate payTxFee(0);
CAmount maxTxFee = COIN / 5;
std::atomic<unsigned int> nTxConfirmTarget{2};
bool bSpendZeroConfChange = true;
std::atomic<bool> fSendFreeTransactions{false};
CFeeRate CWallet::minTxFee(10000);
CFeeRate CWallet::fallbackFee(20000);
