// Signing alerts, and sending one from a running node.
#include <cstdio>

#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/deployment.h"
#include "keys/address.h"
#include "messages/alert.h"
#include "net/timedata.h"
#include "serialize/streams.h"
#include "util/args.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/options.h"
#include "util/shutdown.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "util/version.h"

namespace
{
constexpr int64_t MINUTE = 60;

// The only output of these options: the holder of the key waits for it at the terminal.
template <typename... Args>
void Print(const char* fmt, const Args&... args)
{
    const std::string text = tinyformat::format(fmt, args...);
    std::fputs(text.c_str(), stdout);
    std::fflush(stdout);
}

// False when the option holds no private key of this network.
bool GetAlertKey(CKey& key)
{
    std::string text = GetTextOption("-alertkey");
    CQuenarySecret secret;
    const bool fValid = secret.SetString(text);
    memory_cleanse(text.data(), text.size());
    if (fValid) key = secret.GetKey();
    return fValid;
}

void Send(const CAlert& alert, CConnman& connman)
{
    while (connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0) {
        if (ShutdownRequested()) return;
        MilliSleep(500);
    }
    Print("ThreadSendAlert() : Sending alert\n");
    int nSent = 0;
    connman.ForEachNode([&](CNode* node) {
        if (!CConnman::NodeFullyConnected(node) || !alert.RelayTo(node, connman)) return;
        Print("ThreadSendAlert() : Sent alert to %s\n", node->addr.ToString());
        ++nSent;
    });
    Print("ThreadSendAlert() : Alert sent to %d nodes\n", nSent);
}
}  // namespace

CAlert MakeUpgradeAlert()
{
    CAlert alert;
    alert.nRelayUntil = GetAdjustedTime() + 15 * MINUTE;
    alert.nExpiration = GetAdjustedTime() + 30 * 60 * MINUTE;
    alert.nID = 1;
    alert.nMinVer = 70000;
    alert.nMaxVer = PROTOCOL_VERSION;
    alert.nPriority = 5000;
    alert.strStatusBar = "URGENT: Upgrade required";
    if (!deployment::WEB_SITE.empty()) {
        alert.strStatusBar += ": see " + std::string(deployment::WEB_SITE);
    }
    return alert;
}

bool CAlert::Sign()
{
    CDataStream stream(SER_NETWORK, CLIENT_VERSION);
    stream << static_cast<const CUnsignedAlert&>(*this);
    vchMsg.assign(stream.begin(), stream.end());
    CKey key;
    if (!GetAlertKey(key)) {
        Print("CAlert::SignAlert() : vchSecret.SetString failed\n");
        return false;
    }
    if (!key.IsValid() || !key.Sign(GetHash(), vchSig)) {
        Print("CAlert::SignAlert() : key.Sign failed\n");
        return false;
    }
    return true;
}

void ThreadSendAlert(CConnman& connman)
{
    const bool fSend = IsArgSet("-sendalert");
    if (!fSend && !IsArgSet("-printalert")) return;
    // The peers connect meanwhile.
    if (fSend) MilliSleep(MINUTE * 1000);

    CAlert alert = MakeUpgradeAlert();
    if (!alert.Sign()) {
        LogPrintMessage("ThreadSendAlert() : could not sign alert\n");
        return;
    }
    // As the peers will read it.
    CAlert received;
    received.vchMsg = alert.vchMsg;
    received.vchSig = alert.vchSig;
    if (!received.CheckSignature(Params().AlertKey())) {
        Print("ThreadSendAlert() : CheckSignature failed\n");
        return;
    }
    Print("\nThreadSendAlert:\nhash=%s\n%svchMsg=%s\nvchSig=%s\n", received.GetHash().ToString(),
          received.ToString(), HexStr(received.vchMsg), HexStr(received.vchSig));
    if (fSend) Send(received, connman);
}
