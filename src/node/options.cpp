#include "node/options.h"

#include "connections/torcontrol.h"
#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "primitives/amount.h"
#include "util/args.h"
#include "util/money.h"
#include "util/process.h"
#include "util/strencodings.h"
#include "util/threads.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "wallet/wallet.h"

namespace
{
// Collects the entries of the help. Descriptions are format texts, translated by the caller.
class HelpText
{
public:
    explicit HelpText(HelpMessageMode mode) : mode(mode) {}

    void Group(const std::string& title) { text += HelpMessageGroup(title); }

    template <typename... Args>
    void Add(const char* option, const std::string& description, const Args&... args)
    {
        text += HelpMessageOpt(option, tinyformat::format(description, args...));
    }

    // An entry for developers.
    template <typename... Args>
    void AddDebug(const char* option, const std::string& description, const Args&... args)
    {
        if (showDebug) Add(option, description, args...);
    }

    void AddGeneral();
    void AddConnection();
    void AddWallet();
    void AddPublishers();
    void AddDebugging();
    void AddMasternode();
    void AddRelay();
    void AddServer();

    std::string text;

private:
    const HelpMessageMode mode;
    const bool showDebug = GetBoolArg("-help-debug", false);
};

const CChainParams& MainParams()
{
    return Params(CBaseChainParams::MAIN);
}
const CChainParams& TestParams()
{
    return Params(CBaseChainParams::TESTNET);
}

void HelpText::AddGeneral()
{
    Group(_("Options:"));
    Add("-?", _("Print this help"));
    Add("-version", _("Print the version and exit"));
    Add("-alerts", _("Receive and display P2P network alerts (default: %u)"), 1);
    Add("-alertnotify=<cmd>", _("Execute command when a relevant alert is received or we see a "
                                "really long fork (%%s in cmd is replaced by message)"));
    Add("-blocknotify=<cmd>",
        _("Run this command when the best block changes (%%s in cmd is replaced by block hash)"));
    AddDebug("-blocksonly", _("Blocks-only mode (default: %u)"), 0);
    Add("-assumevalid=<hex>",
        _("Assume that this block and its ancestors are valid and possibly skip their script "
          "checks (0 to verify all, default: %s, testnet: %s)"),
        MainParams().GetConsensus().hashAssumeValid.GetHex(),
        TestParams().GetConsensus().hashAssumeValid.GetHex());
    Add("-conf=<file>", _("Configuration file (default: %s)"), "kova.conf");
    if (mode == HMM_DAEMON) {
        Add("-daemon", _("Run in the background as a daemon and accept commands"));
    }
    Add("-datadir=<dir>", _("Data directory"));
    Add("-dbcache=<n>", _("Database cache in megabytes (%d to %d, default: %d)"), 4, 16384, 100);
    Add("-loadblock=<file>", _("Import blocks from an external block file at start-up"));
    Add("-maxorphantx=<n>", _("Keep at most n unconnectable transactions in memory (default: %u)"),
        100);
    Add("-maxmempool=<n>", _("Keep the memory pool below n megabytes (default: %u)"), 300);
    Add("-mempoolexpiry=<n>",
        _("Keep no transaction in the memory pool longer than n hours (default: %u)"), 72);
    Add("-par=<n>",
        _("Number of script verification threads (%u to %d, 0 = auto, <0 = leave that many cores "
          "free, default: %d)"),
        -GetNumCores(), 16, 0);
    Add("-pid=<file>", _("Pid file (default: %s)"), "kovad.pid");
    Add("-prune=<n>",
        _("Prune old blocks. This mode is incompatible with -txindex and -rescan. (default: 0 = "
          "disable pruning blocks, >%u = target size in MiB to use for block files)"),
        945);
    Add("-reindex-chainstate", _("Rebuild the chain state from the indexed blocks"));
    Add("-reindex", _("Rebuild the chain state and the block index from the block files"));
    Add("-sysperms", _("Create files with the system default permissions instead of umask 077 "
                       "(only effective with disabled wallet functionality)"));
    Add("-txindex", _("Keep a full transaction index, used by getrawtransaction (default: %u)"), 1);
    Add("-addressindex",
        _("Keep a full address index: balance, transaction ids and unspent outputs of each address "
          "(default: %u)"),
        0);
    Add("-timestampindex", _("Keep an index of block hashes by timestamp (default: %u)"), 0);
    Add("-spentindex",
        _("Keep an index of the transaction and input that spend each output (default: %u)"), 0);
}

void HelpText::AddConnection()
{
    Group(_("Connection options:"));
    Add("-addnode=<ip>", _("Add a node to connect to and keep the connection open"));
    Add("-banscore=<n>", _("Threshold for disconnecting misbehaving peers (default: %u)"), 100);
    Add("-bantime=<n>",
        _("Seconds during which a misbehaving peer may not reconnect (default: %u)"), 86400);
    Add("-bind=<addr>",
        _("Bind to this address and always listen on it. Use [host]:port notation for IPv6"));
    Add("-connect=<ip>", _("Connect only to the given node(s)"));
    Add("-discover",
        _("Discover own IP addresses (default: 1 when listening and no -externalip or -proxy)"));
    Add("-dns",
        _("Allow DNS lookups for -addnode, -seednode and -connect") + " " + _("(default: %u)"), 1);
    Add("-dnsseed", _("Ask the DNS seeds for peer addresses when low on addresses (default: 1 "
                      "unless -connect)"));
    Add("-externalip=<ip>", _("Own public address"));
    Add("-forcednsseed", _("Always ask the DNS seeds for peer addresses (default: %u)"), 0);
    Add("-listen", _("Accept connections from outside (default: 1 if no -proxy or -connect)"));
    Add("-listenonion", _("Create a Tor hidden service automatically (default: %d)"), 1);
    Add("-maxconnections=<n>",
        _("Keep at most n peer connections (temporary service connections excluded) (default: %u)"),
        125);
    Add("-maxreceivebuffer=<n>",
        _("Receive buffer of each connection, <n>*1000 bytes (default: %u)"), 5000);
    Add("-maxsendbuffer=<n>", _("Send buffer of each connection, <n>*1000 bytes (default: %u)"),
        1000);
    Add("-onion=<ip:port>",
        _("Separate SOCKS5 proxy for peers behind Tor hidden services (default: %s)"), "-proxy");
    Add("-onlynet=<net>", _("Only connect to nodes in this network (ipv4, ipv6 or onion)"));
    Add("-permitbaremultisig", _("Relay non-P2SH multisig (default: %u)"), 1);
    Add("-peerbloomfilters",
        _("Serve blocks and transactions filtered by bloom filters (default: %u)"), 1);
    AddDebug("-enforcenodebloom",
             "Enforce the minimum protocol version for the use of bloom filters (default: %u)", 0);
    Add("-port=<port>", _("Listen for connections on this port (default: %u or testnet: %u)"),
        MainParams().DefaultPort(), TestParams().DefaultPort());
    Add("-proxy=<ip:port>", _("Connect through this SOCKS5 proxy"));
    Add("-proxyrandomize",
        _("Use random credentials for every proxy connection, which isolates Tor streams (default: "
          "%u)"),
        1);
    Add("-seednode=<ip>", _("Connect to this node to fetch peer addresses, then disconnect"));
    Add("-timeout=<n>", _("Connection timeout in milliseconds (minimum: 1, default: %d)"), 5000);
    Add("-torcontrol=<ip>:<port>",
        _("Tor control port, used when onion listening is on (default: %s)"), DEFAULT_TOR_CONTROL);
    Add("-torpassword=<pass>", _("Password of the Tor control port (default: empty)"));
    Add("-upnp", _("Map the listening port by UPnP (default: %u)"), 0);
    Add("-whitebind=<addr>", _("Bind to this address and whitelist the peers that connect to it. "
                               "Use [host]:port notation for IPv6"));
    Add("-whitelist=<netmask>",
        _("Whitelist the peers of this netmask or IP address. Can be given several times.") + " " +
            _("Whitelisted peers are never banned for misbehaviour, and their transactions are "
              "always relayed"));
    Add("-whitelistrelay",
        _("Accept relayed transactions from whitelisted peers even when not relaying transactions "
          "(default: %d)"),
        1);
    Add("-whitelistforcerelay",
        _("Relay the transactions of whitelisted peers even when they break the local relay policy "
          "(default: %d)"),
        1);
    Add("-maxuploadtarget=<n>",
        _("Keep outbound traffic below this target (in MiB per 24h), 0 = no limit (default: %d)"),
        0);
}

void HelpText::AddWallet()
{
    Group(_("Wallet options:"));
    Add("-disablewallet", _("Do not load the wallet; wallet RPC calls are disabled"));
    Add("-keypool=<n>", _("Key pool size (default: %u)"), 1000);
    Add("-fallbackfee=<amt>",
        _("Fee rate (in %s/KB) used when the fee estimation lacks data (default: %s)"),
        CURRENCY_UNIT, FormatMoney(20000));
    Add("-mintxfee=<amt>",
        _("Fee rates (in %s/KB) below this count as zero fee when creating transactions (default: "
          "%s)"),
        CURRENCY_UNIT, FormatMoney(10000));
    Add("-paytxfee=<amt>", _("Fee rate (in %s/KB) added to sent transactions (default: %s)"),
        CURRENCY_UNIT, FormatMoney(payTxFee.GetFeePerK()));
    Add("-rescan", _("Rescan the block chain for missing wallet transactions at start-up"));
    Add("-salvagewallet",
        _("Try to recover the private keys from a corrupt wallet.dat at start-up"));
    Add("-sendfreetransactions", _("Send transactions without a fee when possible (default: %u)"),
        0);
    Add("-spendzeroconfchange", _("Spend unconfirmed change (default: %u)"), 1);
    Add("-txconfirmtarget=<n>",
        _("When paytxfee is not set, pay enough fee to begin confirmation within n blocks on "
          "average (default: %u)"),
        2);
    Add("-maxtxfee=<amt>", _("Maximum total fee (in %s) of one wallet transaction (default: %s)"),
        CURRENCY_UNIT, FormatMoney(20000000));
    Add("-usehd",
        _("Use hierarchical deterministic keys after BIP39/BIP44. Only has effect during wallet "
          "creation/first start") +
            " " + _("(default: %u)"),
        0);
    Add("-mnemonic", _("BIP39 mnemonic for the HD wallet. Only has effect during wallet "
                       "creation/first start (default: randomly generated)"));
    Add("-mnemonicpassphrase", _("Passphrase of the mnemonic. Only has effect during wallet "
                                 "creation/first start (default: empty string)"));
    Add("-hdseed", _("Seed for the HD wallet (should be in hex). Only has effect during wallet "
                     "creation/first start (default: randomly generated)"));
    Add("-upgradewallet", _("Upgrade the wallet to the latest format at start-up"));
    Add("-wallet=<file>", _("Wallet file (within the data directory)") + " " + _("(default: %s)"),
        "wallet.dat");
    Add("-walletbroadcast", _("The wallet broadcasts its transactions") + " " + _("(default: %u)"),
        1);
    Add("-walletnotify=<cmd>",
        _("Run this command when a wallet transaction changes (%%s in cmd is replaced by TxID)"));
    Add("-zapwallettxes=<mode>",
        _("Delete all wallet transactions and recover them through -rescan at start-up") + " " +
            _("(1 = keep tx meta data e.g. account owner and payment request information, 2 = drop "
              "tx meta data)"));
    Add("-createwalletbackups=<n>", _("Number of automatic wallet backups (default: %u)"),
        nWalletBackups.load());
    Add("-walletbackupsdir=<dir>",
        _("Full path of the directory for automatic wallet backups (must exist)"));
    Add("-keepass",
        _("Keep the passphrase in KeePass 2 through the KeePassHttp plugin (default: %u)"), 0);
    Add("-keepassport=<port>", _("Port of KeePassHttp (default: %u)"), 19455);
    Add("-keepasskey=<key>", _("KeePassHttp key for AES-encrypted communication with KeePass"));
    Add("-keepassid=<name>", _("KeePassHttp id of the established association"));
    Add("-keepassname=<name>", _("Name from which the URL of the KeePass entry that holds the "
                                 "wallet passphrase is built"));
    if (mode == HMM_WINDOWED) Add("-windowtitle=<name>", _("Wallet window title"));
}

void HelpText::AddPublishers()
{
    Group(_("ZeroMQ notification options:"));
    Add("-zmqpubhashblock=<address>", _("Enable publish hash block in <address>"));
    Add("-zmqpubhashtx=<address>", _("Enable publish hash transaction in <address>"));
    Add("-zmqpubhashtxlock=<address>",
        _("Enable publish hash transaction (locked via Quicklock) in <address>"));
    Add("-zmqpubrawblock=<address>", _("Enable publish raw block in <address>"));
    Add("-zmqpubrawtx=<address>", _("Enable publish raw transaction in <address>"));
    Add("-zmqpubrawtxlock=<address>",
        _("Enable publish raw transaction (locked via Quicklock) in <address>"));
}

void HelpText::AddDebugging()
{
    Group(_("Debugging/Testing options:"));
    Add("-uacomment=<cmt>", _("Append a comment to the user agent string"));
    AddDebug("-checkblocks=<n>",
             _("Number of recent blocks verified at start-up (default: %u, 0 = all)"), 288);
    AddDebug("-checklevel=<n>", _("Thoroughness of that verification (0-4, default: %u)"), 3);
    AddDebug("-checkblockindex",
             "Do a full consistency check for mapBlockIndex, setBlockIndexCandidates, chainActive "
             "and mapBlocksUnlinked occasionally. Also sets -checkmempool (default: %u)",
             MainParams().IndexChecksDefault());
    AddDebug("-checkmempool=<n>",
             "Run the checks of the memory pool every n transactions (default: %u)",
             MainParams().IndexChecksDefault());
    AddDebug("-checkpoints", "Skip expensive verification of known chain history (default: %u)", 1);
    AddDebug("-dblogsize=<n>",
             "Flush wallet database activity to the disk log every n megabytes (default: %u)", 100);
    AddDebug("-disablesafemode", "Override a real safe mode event (default: %u)", 0);
    AddDebug("-testsafemode", "Force safe mode (default: %u)", 0);
    AddDebug("-dropmessagestest=<n>", "Drop 1 of every n network messages at random");
    AddDebug("-fuzzmessagestest=<n>", "Corrupt 1 of every n network messages at random");
    AddDebug("-flushwallet", "Run the thread that flushes the wallet periodically (default: %u)",
             1);
    AddDebug("-stopafterblockimport", "Stop after importing blocks from disk (default: %u)", 0);
    AddDebug("-limitancestorcount=<n>",
             "Refuse transactions with n or more ancestors in the memory pool (default: %u)", 25);
    AddDebug("-limitancestorsize=<n>",
             "Refuse transactions whose size with all ancestors in the memory pool exceeds n "
             "kilobytes (default: %u)",
             101);
    AddDebug("-limitdescendantcount=<n>",
             "Refuse transactions if an ancestor would get n or more descendants in the memory "
             "pool (default: %u)",
             25);
    AddDebug("-limitdescendantsize=<n>",
             "Refuse transactions if an ancestor would get more than n kilobytes of descendants in "
             "the memory pool (default: %u)",
             101);
    std::string categories =
        "addrman, alert, bench, coindb, db, http, libevent, lock, mempool, mempoolrej, net, proxy, "
        "prune, rand, reindex, rpc, selectcoins, tor, zmq, kova (or specifically: gobject, "
        "quicklock, keepass, masternode, mnpayments, mnsync, mixwell, spork)";
    if (mode == HMM_WINDOWED) categories += ", qt";
    Add("-debug=<category>",
        _("Output debugging information (default: %u, supplying <category> is optional)") + ". " +
            _("If <category> is not supplied or if <category> = 1, output all debugging "
              "information.") +
            _("<category> can be:") + " " + categories + ".",
        0);
    AddDebug("-nodebug", "Turn off debugging messages, same as -debug=0");
    Add("-gen", _("Generate coins (default: %u)"), 0);
    Add("-genproclimit=<n>", _("Number of mining threads (-1 = all cores, default: %d)"), 1);
    Add("-help-debug", _("Show the debugging options, too (usage: --help -help-debug)"));
    Add("-logips", _("Include IP addresses in debug output (default: %u)"), 0);
    Add("-logtimestamps", _("Begin lines of debug output with a timestamp (default: %u)"), 1);
    AddDebug("-logtimemicros", "Microsecond precision in debug timestamps (default: %u)", 0);
    AddDebug("-logthreadnames", "Thread names in debug messages (default: %u)", 0);
    AddDebug("-mocktime=<n>", "Replace the clock by n seconds since the epoch (default: %u)", 0);
    AddDebug("-limitfreerelay=<n>",
             "Limit free transactions to <n>*1000 bytes per minute (default: %u)", 15);
    AddDebug("-relaypriority",
             "Require high priority for relaying free or low-fee transactions (default: %u)", 1);
    AddDebug("-maxsigcachesize=<n>", "Limit size of signature cache to <n> MiB (default: %u)", 40);
    Add("-minrelaytxfee=<amt>",
        _("Fee rates (in %s/KB) below this count as zero fee for relaying, mining and transaction "
          "creation (default: %s)"),
        CURRENCY_UNIT, FormatMoney(10000));
    Add("-printtoconsole", _("Send trace and debug output to the console instead of debug.log"));
    Add("-printtodebuglog", _("Send trace and debug output to debug.log (default: %u)"), 1);
    AddDebug("-printpriority",
             "Log priority and fee per kB of transactions when mining (default: %u)", 0);
    AddDebug("-privdb", "Set the DB_PRIVATE flag in the wallet database environment (default: %u)",
             1);
    Add("-shrinkdebugfile", _("Shrink debug.log at start-up (default: 1 when no -debug)"));
    AppendParamsHelpMessages(text, showDebug);
    Add("-litemode=<n>",
        _("Disable all Kova specific functionality (Masternodes, Mixwell, Quicklock, Governance) "
          "(0-1, default: %u)"),
        0);
}

void HelpText::AddMasternode()
{
    Group(_("Masternode options:"));
    Add("-masternode=<n>", _("Enable the client to act as a masternode (0-1, default: %u)"), 0);
    Add("-mnconf=<file>", _("Masternode configuration file (default: %s)"), "masternode.conf");
    Add("-mnconflock=<n>", _("Lock masternodes from masternode configuration file (default: %u)"),
        1);
    Add("-masternodeprivkey=<n>", _("The masternode private key"));

    Group(_("Mixwell options:"));
    Add("-enablemixwell=<n>",
        _("Enable use of automated Mixwell for funds stored in this wallet (0-1, default: %u)"), 0);
    Add("-mixwellmultisession=<n>",
        _("Enable multiple Mixwell mixing sessions per block, experimental (0-1, default: %u)"), 0);
    Add("-mixwellrounds=<n>",
        _("Use N separate masternodes for each denominated input to mix funds (2-16, default: %u)"),
        2);
    Add("-mixwellamount=<n>", _("Keep N KOVA anonymized (default: %u)"), 1000);
    Add("-liquidityprovider=<n>",
        _("Provide liquidity to Mixwell by infrequently mixing coins on a continual basis (0-100, "
          "default: %u, 1=very frequent, high fees, 100=very infrequent, low fees)"),
        0);

    Group(_("Quicklock options:"));
    Add("-enablequicklock=<n>",
        _("Enable Quicklock, show confirmations for locked transactions (0-1, default: %u)"), 1);
    Add("-quicklockdepth=<n>",
        _("Show N confirmations for a successfully locked transaction (0-9999, default: %u)"), 5);
    Add("-quicklocknotify=<cmd>", _("Run this command when a wallet transaction is locked by "
                                    "Quicklock (%%s in cmd is replaced by TxID)"));
}

void HelpText::AddRelay()
{
    Group(_("Node relay options:"));
    AddDebug("-acceptnonstdtxn", "Relay and mine \"non-standard\" transactions (%sdefault: %u)",
             "testnet/regtest only; ", !TestParams().StandardOnly());
    Add("-bytespersigop",
        _("Minimum bytes per signature operation in relayed and mined transactions (default: %u)"),
        20);
    Add("-datacarrier", _("Relay and mine data-carrier transactions (default: %u)"), 1);
    Add("-datacarriersize",
        _("Maximum size of data in relayed and mined data-carrier transactions (default: %u)"), 83);
    Add("-mempoolreplacement",
        _("Allow transactions in the memory pool to be replaced (default: %u)"), 0);

    Group(_("Block creation options:"));
    Add("-blockminsize=<n>", _("Minimum block size in bytes (default: %u)"), 0);
    Add("-blockmaxsize=<n>", _("Maximum block size in bytes (default: %d)"), 750000);
    Add("-blockprioritysize=<n>",
        _("Maximum size of high-priority or low-fee transactions in bytes (default: %d)"), 10000);
    AddDebug("-blockversion=<n>", "Override the block version to test forks");
}

void HelpText::AddServer()
{
    Group(_("RPC server options:"));
    Add("-server", _("Accept command-line and JSON-RPC commands"));
    Add("-rest", _("Accept public REST requests (default: %u)"), 0);
    Add("-rpcbind=<addr>", _("Listen for JSON-RPC on this address. Use [host]:port notation for "
                             "IPv6. Can be given several times (default: bind to all interfaces)"));
    Add("-rpccookiefile=<loc>", _("Location of the auth cookie (default: data dir)"));
    Add("-rpcuser=<user>", _("User name for JSON-RPC"));
    Add("-rpcpassword=<pw>", _("Password for JSON-RPC"));
    Add("-rpcauth=<userpw>", _("User name and hashed password for JSON-RPC, "
                               "<USERNAME>:<SALT>$<HASH>. Can be given several times"));
    Add("-rpcport=<port>", _("Listen for JSON-RPC on this port (default: %u or testnet: %u)"),
        BaseParams(CBaseChainParams::MAIN).RPCPort(),
        BaseParams(CBaseChainParams::TESTNET).RPCPort());
    Add("-rpcallowip=<ip>", _("Allow JSON-RPC from this source: a single IP, a network/netmask or "
                              "a network/CIDR. Can be given several times"));
    Add("-rpcthreads=<n>", _("Number of threads that serve RPC calls (default: %d)"), 4);
    AddDebug("-rpcworkqueue=<n>", "Depth of the RPC work queue (default: %d)", 16);
    AddDebug("-rpcservertimeout=<n>", "Timeout during HTTP requests (default: %d)", 30);
}
}  // namespace

std::string HelpMessage(HelpMessageMode mode)
{
    HelpText help(mode);
    help.AddGeneral();
    help.AddConnection();
    help.AddWallet();
    help.AddPublishers();
    help.AddDebugging();
    help.AddMasternode();
    help.AddRelay();
    help.AddServer();
    return help.text;
}

std::string LicenseInfo()
{
    const std::string paragraphs[] = {
        tinyformat::format(_("Copyright (C) %i The Kova Core developers"), 2026),
        _("This is experimental software."),
        _("Distributed under the MIT software license, see the accompanying file COPYING or "
          "<https://opensource.org/licenses/MIT>."),
        _("This program uses the OpenSSL toolkit <https://www.openssl.org/> with cryptographic "
          "software written by Eric Young, and UPnP software written by Thomas Bernard."),
    };
    std::string text;
    for (const std::string& paragraph : paragraphs) {
        text += (text.empty() ? "" : "\n") + FormatParagraph(paragraph) + "\n";
    }
    return text;
}
