#pragma once

class CWallet;

// The wallet of the process; null while it is disabled.
extern CWallet* pwalletMain;
