// Apart from the wallet itself, so that a program can show and set these without one.
#include "util/options.h"
#include "wallet/wallet.h"

CAtomicFeeRate payTxFee(DefaultOf<Money>("-paytxfee").units);
CAmount maxTxFee = DefaultOf<Money>("-maxtxfee").units;
std::atomic<unsigned int> nTxConfirmTarget{2};
bool bSpendZeroConfChange = true;
std::atomic<bool> fSendFreeTransactions{false};
CFeeRate CWallet::minTxFee(DefaultOf<Money>("-mintxfee").units);
CFeeRate CWallet::fallbackFee(DefaultOf<Money>("-fallbackfee").units);
