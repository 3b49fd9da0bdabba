// The wallet: the user's keys, the transactions that touch them, and the making of new ones.
//
// One class, one source file for each of its jobs; the groups of members below name them. Wallet
// operations that change the file open a short-lived handle on it, write and close it; loading the
// file is wallet/storage/walletdb.h.
#pragma once

#include "keys/destination.h"
#include "keys/hdchain.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "util/allocators.h"
#include "util/sync.h"
#include "util/ui_interface.h"
#include "util/uint256.h"
#include "validation/signals.h"
#include "wallet/accounts.h"
#include "wallet/addressbook.h"
#include "wallet/keys/crypter.h"
#include "wallet/keys/damagedkeys.h"
#include "wallet/keys/keypool.h"
#include "wallet/mixing/rounds.h"
#include "wallet/owncoins.h"
#include "wallet/payloadrecord.h"
#include "wallet/storage/walletfile.h"
#include "wallet/types.h"
#include "wallet/walletmain.h"
#include "wallet/wallettx.h"

#include <boost/signals2/signal.hpp>

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

class CBlockIndex;
class CConnman;
class CMutableTransaction;
class CQuenaryAddress;
class CWallet;
class CWalletDB;
class HDParentKeys;
struct CAppHeader;
struct CBlockLocator;

// Whether the input claims candy of the active chain: it spends nothing, so it neither conflicts
// with other claims nor needs a key. Takes cs_main unless the unlocking script rules it out.
bool IsCandyClaimInput(const CTxIn& txin);

// Coins as pairs of a transaction and an output's index.
using CoinSet = std::set<std::pair<const CWalletTx*, unsigned int>>;

// Keys and transactions are in memory and in the wallet file, secrets in secure memory only.
//
// cs_wallet guards every member. It is taken after cs_main and before the key store's lock. An
// operation takes it itself unless its group says that the caller holds it. Operations that read
// depths or coins need cs_main as well, taken first.
//
// Written records never depend on luck: an operation whose record could not be written either takes
// its change back and reports the failure, or its comment says what stands.
class CWallet final : public CCryptoKeyStore, public CValidationInterface, public WalletFile
{
public:
    // In memory only.
    CWallet();
    // Reads nothing: LoadWallet does.
    explicit CWallet(const std::string& strWalletFileIn);
    ~CWallet() override;
    CWallet(const CWallet&) = delete;
    CWallet& operator=(const CWallet&) = delete;

    mutable CCriticalSection cs_wallet;

    int nWalletVersion = FEATURE_BASE;     // in force
    int nWalletMaxVersion = FEATURE_BASE;  // the highest it may rise to
    int64_t nOrderPosNext = 0;
    CPubKey vchDefaultKey;

    std::map<uint32_t, CMasterKey> mapMasterKeys;
    uint32_t nMasterKeyMaxID = 0;
    std::map<CKeyID, CKeyMetadata> mapKeyMetadata;
    std::map<CKeyID, CHDPubKey> mapHdPubKeys;
    // When the oldest key was made: 0 while there is none, 1 when nobody knows.
    int64_t nTimeFirstKey = 0;
    DamagedKeys damagedKeys;
    KeyPool keyPool{*this};

    std::map<uint256, CWalletTx> mapWallet;
    std::list<CAccountingEntry> listAccountingEntries;
    // Both kinds by their order position; one pointer of each pair is set.
    using TxPair = std::pair<CWalletTx*, CAccountingEntry*>;
    std::multimap<int64_t, TxPair> mapOrderedTx;
    // How often peers asked for a transaction, or for a block of this node.
    std::map<uint256, int> mapRequestCount;
    AddressBook addressBook{*this};
    mutable MixingRounds mixingRounds{*this};
    // Kept out of coin selection until the program ends.
    std::set<COutPoint> setFrozenCoins;

    // Emitted on the thread that made the change. Listeners hand their work on: locks may be held.
    // Wallet, destination, label, whether it is the wallet's own, purpose, kind of change.
    boost::signals2::signal<void(CWallet*, const CTxDestination&, const std::string&, bool,
                                 const std::string&, ChangeType)>
        NotifyAddressBookChanged;
    boost::signals2::signal<void(CWallet*, const uint256&, ChangeType)> NotifyTransactionChanged;
    // Title and percentage: 0 opens the display, 100 closes it.
    boost::signals2::signal<void(const std::string&, int)> ShowProgress;
    boost::signals2::signal<void(bool)> NotifyWatchonlyChanged;

    // --- wallet.cpp: the file as a whole, versions, and the index of spent outputs ---

    // Checks the file before a wallet is made of it, salvaging what is damaged, and keeps other
    // programs from it. The texts are for the user; the wallet can be loaded without an error.
    static void Verify(const std::string& walletFile, std::string& warningString,
                       std::string& errorString);
    static void Flush(bool shutdown);
    // A first run finds neither keys nor transactions.
    WalletLoadResult LoadWallet(bool& fFirstRunRet);
    // Sets all transactions aside, so that they are found anew in the blocks. What the user had
    // noted about them comes back with them, unless it is to be forgotten.
    WalletLoadResult ZapWalletTx(bool fKeepNotes);

    // The record is written through the handle when there is one.
    bool SetMinVersion(WalletFeature version, CWalletDB* pwalletdb = nullptr,
                       bool fExplicit = false);
    // False below the version in force.
    bool SetMaxVersion(int version);
    bool CanSupportFeature(WalletFeature feature) const;
    bool GetBroadcastTransactions() const { return fBroadcastTransactions; }
    void SetBroadcastTransactions(bool broadcast) { fBroadcastTransactions = broadcast; }

    // Null when it is not the wallet's.
    const CWalletTx* GetWalletTx(const uint256& hash) const;
    // Forgets all cached amounts.
    void MarkDirty();

    // The caller holds cs_main and cs_wallet.
    bool IsSpent(const uint256& hash, unsigned int n) const;
    bool IsSpent(const COutPoint& outpoint) const { return IsSpent(outpoint.hash, outpoint.n); }
    bool IsSpent(const OwnCoins::value_type& coin) const
    {
        return coin.second.fDisputed && IsSpent(coin.first);
    }
    // The wallet's own outputs, watched ones included, that no transaction of the wallet spends.
    // After a reorganisation it may for a while hold some that IsSpent knows to be spent.
    const OwnCoins& OwnUnspent() const;
    // The transactions that these outputs belong to, in the order of their hashes. All balances are
    // sums over these few.
    std::vector<const CWalletTx*> TxsWithOwnUnspent() const;

    // The caller holds cs_wallet.
    std::set<uint256> GetConflicts(const uint256& txid) const;
    int64_t IncOrderPosNext(CWalletDB* pwalletdb = nullptr);
    // Stores the entry under a new number; false, with nothing changed, when that fails.
    bool AddAccountingEntry(const CAccountingEntry& acentry, CWalletDB& walletdb);
    // Stores the entries together, at the next places of the history.
    bool AddAccountingEntries(std::vector<CAccountingEntry> entries);

    // --- payees.cpp: whom the known transactions pay ---

    // Their outputs to a destination, the wallet's own or foreign, spent or not, in the order of
    // the transactions' hashes. CNoDestination stands for the outputs that pay to no single one.
    // The caller holds cs_wallet.
    std::set<COutPoint> OutputsTo(const CTxDestination& payee) const;

    // --- keys.cpp: keys, scripts and the HD chain ---

    bool GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const override;
    // Derives the keys of the HD chain; throws std::runtime_error when that is not possible.
    bool GetKey(const CKeyID& address, CKey& keyOut) const override;
    bool HaveKey(const CKeyID& address) const override;
    void GetKeys(std::set<CKeyID>& setAddress) const override;
    // These store the record as well. False when that fails: a new key is forgotten again, a script
    // stays known until the program ends.
    bool AddKeyPubKey(const CKey& key, const CPubKey& pubkey) override;
    bool AddCryptedKey(const CPubKey& vchPubKey,
                       const std::vector<unsigned char>& vchCryptedSecret) override;
    bool AddCScript(const CScript& redeemScript) override;
    bool AddWatchOnly(const CScript& dest) override;
    bool RemoveWatchOnly(const CScript& dest) override;

    // The reader of the wallet file adds what it finds with these. It holds cs_wallet.
    bool LoadKey(const CKey& key, const CPubKey& pubkey)
    {
        return CCryptoKeyStore::AddKeyPubKey(key, pubkey);
    }
    bool LoadCryptedKey(const CPubKey& vchPubKey,
                        const std::vector<unsigned char>& vchCryptedSecret)
    {
        return CCryptoKeyStore::AddCryptedKey(vchPubKey, vchCryptedSecret);
    }
    bool LoadKeyMetadata(const CPubKey& pubkey, const CKeyMetadata& meta);
    // Leaves out, with a warning in the log, a script that is too long to be spent.
    bool LoadCScript(const CScript& redeemScript);
    bool LoadWatchOnly(const CScript& dest) { return CCryptoKeyStore::AddWatchOnly(dest); }
    bool LoadHDPubKey(const CHDPubKey& hdPubKey);
    void LoadMinVersion(int version);

    // False when the record could not be written: the old one stays in force.
    bool SetDefaultKey(const CPubKey& vchPubKey);
    bool IsHDEnabled() const;
    // Damaged beyond repair: its keys are gone and no new ones can be made, so the wallet gives out
    // no address any more. Imported keys stay. Unknown, and false, while it is locked.
    bool IsSeedLost() const;
    // Makes the chain of a new wallet from the options -hdseed or -mnemonic, or at random, and
    // removes the options. True when the user gave the secret: the chain's keys may have been paid
    // long ago, and only a scan from the first block finds that. Throws std::runtime_error.
    bool GenerateNewHDChain();
    // memonly: the record exists already.
    bool SetHDChain(const CHDChain& chain, bool memonly);
    bool SetCryptedHDChain(const CHDChain& chain, bool memonly);
    // A copy with its secrets in the clear, and without words that are damaged, which the user
    // could take for a backup. False while the wallet is locked, or when the seed is damaged.
    bool GetDecryptedHDChain(CHDChain& hdChainRet) const;

    // While one exists, the private keys of the HD chain follow from parent keys that are derived
    // once and kept in secure memory: signing many inputs takes less time. Its owner holds
    // cs_wallet.
    class SigningRun
    {
    public:
        explicit SigningRun(const CWallet& wallet);
        ~SigningRun();
        SigningRun(const SigningRun&) = delete;
        SigningRun& operator=(const SigningRun&) = delete;

    private:
        const CWallet& wallet;
    };

    // --- import.cpp: private keys that the user brings ---

    // Adds those that the wallet lacks. False when some could not be stored; these are forgotten
    // again. The caller holds cs_wallet.
    bool ImportKeys(const std::vector<CImportedKey>& keys);

    // --- newkeys.cpp: new keys, most of them for the pool ---

    // A new key outside the pool. The caller holds cs_wallet. Throws std::runtime_error.
    CPubKey GenerateNewKey(uint32_t nAccountIndex, bool fInternal);
    // Fills the pools up to a size, 0 for that of -keypool. Those of a seed from elsewhere hold at
    // least 1,000 keys, so that payments to later ones are seen. False while the wallet is locked.
    // Throws std::runtime_error when the keys could not be stored; none of them is used then.
    bool TopUpKeyPool(unsigned int kpSize = 0);
    // Throws the pools away and fills them anew.
    bool NewKeyPool();
    // Takes those out of the pool that another copy of the wallet has given out as far as is known,
    // with fGuess also the next ones, which it may have, and makes new ones. True when these may
    // have been paid.
    bool PassOverUsedKeys(bool fGuess);
    // Its keys may have been given out elsewhere, as when they follow from words that the user has.
    void NoteMove();
    // Index -1 when the pool is empty. Throws std::runtime_error when the wallet lacks the key.
    void ReserveKeyFromKeyPool(int64_t& nIndex, CKeyPool& keypool, bool fInternal);
    // Takes a key for good. False only when the pool is empty and the wallet locked.
    bool GetKeyFromPool(CPubKey& result, bool fInternal);
    void GetScriptForMining(std::shared_ptr<CReserveScript>& script) override;

    // --- encrypt.cpp: the passphrase ---

    // Encrypts every secret once and for all, and leaves the wallet locked. False when it is
    // encrypted already or nothing could be changed. Ends the process when it fails half-way: the
    // file is whole then, the memory is not.
    bool EncryptWallet(const SecureString& strWalletPassphrase);
    bool Unlock(const SecureString& strWalletPassphrase, bool fForMixingOnly = false);
    // False leaves the old passphrase in force. The wallet stays locked, unlocked or unlocked for
    // mixing only, as it is.
    bool ChangeWalletPassphrase(const SecureString& strOldWalletPassphrase,
                                const SecureString& strNewWalletPassphrase);

    // --- keycheck.cpp: damaged and forged keys ---

    // The first unlock, or the start of a plain wallet, checks the keys of the pool, and this all
    // other keys. With many it takes seconds and lets other threads use the wallet in between; it
    // ends early when the wallet is locked, and the next call goes on. No private key leaves the
    // wallet unchecked: GetKey checks the one that it gives. The caller holds no lock.
    void CheckKeys();

    // Tells the owner which keys are lost. The caller holds cs_wallet.
    void NoteDamagedKeys(std::set<CKeyID> ids);

    // --- tracking.cpp: transactions come in and change ---

    void SyncTransaction(const CTransaction& tx, const CBlock* pblock) override;
    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                         bool initialDownload) override;
    void ResendWalletTransactions(int64_t nBestBlockTime, CConnman* connman) override;
    void SetBestChain(const CBlockLocator& locator) override;
    bool UpdatedTransaction(const uint256& hash) override;
    void Inventory(const uint256& hash) override;
    void ResetRequestCount(const uint256& hash) override;

    // Adds the transaction or merges it with what is known about it. False when the record could
    // not be written: the change stands in memory. While loading, nothing is written or announced.
    bool AddToWallet(CWalletTx wtxIn, bool fFromLoadWallet, CWalletDB* pwalletdb);
    // Once all transactions are loaded: puts them in order, and notes what spends what. The caller
    // holds cs_main and cs_wallet.
    void LinkLoaded();
    // Takes a transaction out of memory again that AddToWallet has just added. The caller holds
    // cs_main and cs_wallet.
    void RemoveFromMemory(const uint256& hash);
    // True when it was added or merged. The caller holds cs_main and cs_wallet.
    bool AddToWalletIfInvolvingMe(const CTransaction& tx, const CBlock* pblock, bool fUpdate);
    // Gives up an unconfirmed transaction and what spends it, so that its inputs are free. False
    // when it is confirmed, in the pool or not the wallet's, and when that could not be stored:
    // then nothing has changed.
    bool AbandonTransaction(const uint256& hashTx);
    // Looks for the wallet's transactions from that block to the tip. Gives the number found; an
    // unreadable block ends the scan and clears *pfComplete. The caller holds no lock: other
    // threads use chain and wallet meanwhile, and new blocks are looked at as well.
    int ScanForWalletTransactions(const CBlockIndex* pindexStart, bool fUpdate = false,
                                  bool* pfComplete = nullptr);
    // The wallet may lack payments from this block on: the next start looks for them, unless a scan
    // from there has reached the tip by then. Who imports keys or scripts says so before they are
    // stored. The caller holds cs_main and cs_wallet.
    void NoteUnscanned(int nHeight);
    // Puts the payments that no block holds into the pool again. Those that it refuses are tried
    // with each new tip: after a kill, the chain may first have to catch up with the wallet. Does
    // nothing while blocks are imported from files; the import calls it at its end.
    void ReacceptWalletTransactions();
    std::vector<uint256> ResendWalletTransactionsBefore(int64_t nTime, CConnman* connman);
    isminetype IsMine(const CTxIn& txin) const;
    isminetype IsMine(const CTxOut& txout) const;

    // --- labels.cpp: what depends on the names of addresses ---

    // An empty purpose keeps the one known. False when a write failed.
    bool SetAddressBook(const CTxDestination& address, const std::string& strName,
                        const std::string& purpose);
    bool DelAddressBook(const CTxDestination& address);

    // --- amounts.cpp: what inputs and outputs are worth to the wallet; see CWalletTx ---

    CAmount GetDebit(const CTxIn& txin, isminefilter filter, const Currency& currency = {},
                     const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetCredit(const CTxOut& txout, isminefilter filter,
                      const Currency& currency = {}) const;
    // Whether the output is the wallet's and no address of the address book gets it. See
    // CWalletTx::IsChange for what is change.
    bool IsUnlabelled(const CTxOut& txout) const;
    CAmount GetDebit(const CTransaction& tx, isminefilter filter, const Currency& currency = {},
                     const CQuenaryAddress* pAddress = nullptr) const;
    CAmount GetCredit(const CTransaction& tx, isminefilter filter, const Currency& currency = {},
                      const CQuenaryAddress* pAddress = nullptr) const;

    // What each account received less what it spent; see AccountSums. The caller holds cs_main
    // and cs_wallet.
    AccountBalances GetAccountBalances(int nMinDepth, bool fAddLocked, isminefilter filter) const
    {
        return accountSums.Count(*this, nMinDepth, fAddLocked, filter);
    }

    // --- select.cpp: which coins can be spent; spend/coinchoice.h takes some of them ---

    void AvailableCoins(std::vector<COutput>& vCoins, const CoinWishes& wishes = {},
                        const CoinListing& also = {}) const;

    // --- build.cpp, build_app.cpp, build_asset.cpp: new transactions ---

    // Each leaves the finished transaction in wtx, or the reason for the user in strFailReason. The
    // wallet does not change: CommitTransaction comes next.
    bool CreateTransaction(const std::vector<CRecipient>& vecRecipients, CWalletTx& wtx,
                           CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                           std::string& strFailReason, const CoinWishes& wishes = {},
                           bool fSign = true);
    bool CreateAppTransaction(const CAppHeader& header, const AppRecord& record,
                              const std::vector<CRecipient>& vecRecipients, CWalletTx& wtx,
                              CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                              std::string& strFailReason, const CoinWishes& wishes = {});
    // The wishes are about the coins that pay for it; units come from pAssetAddress.
    bool CreateAssetTransaction(const CAppHeader& header, const AssetRecord& record,
                                const std::vector<CRecipient>& vecRecipients,
                                const CQuenaryAddress* pAssetAddress, CWalletTx& wtx,
                                CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                                std::string& strFailReason, const CoinWishes& wishes = {});
    // Adds inputs and change to the outputs of a caller's transaction.
    bool FundTransaction(CMutableTransaction& tx, CAmount& nFeeRet, int& nChangePosRet,
                         std::string& strFailReason, bool includeWatching);

    // --- commit.cpp ---

    // Keeps the transaction, then sends it. One that the pool refused stays in the wallet, but is
    // never sent later.
    CommitResult CommitTransaction(CWalletTx& wtxNew, CReserveKey& reservekey, CConnman* connman,
                                   const CoinWishes& wishes = {});

private:
    bool fBroadcastTransactions = false;
    int64_t nNextResend = 0;
    int64_t nLastResend = 0;

    // The transactions of the wallet that spend an output. Each of them is in mapWallet.
    std::multimap<COutPoint, CWalletTx*> mapTxSpends;
    bool fRivals = false;  // two of them spend the same output, or did
    mutable OwnCoins ownUnspent;
    mutable AccountSums accountSums;
    // Transactions whose last change could not be written. Until it is, and until a scan that broke
    // off has been made up for, the file's best block stays behind: the next start looks again.
    std::set<uint256> setUnstored;
    int nUnscannedFrom = -1;          // height; -1 for none
    std::multiset<int> setScansFrom;  // where those in progress began
    // There may be payments to keys that the locked wallet could not derive. The best block stays
    // behind for them as well.
    bool fKeysMissing = false;
    // Keys were added or lost that may own outputs of any known transaction.
    mutable bool fOwnershipChanged = false;
    // Made by the first question, since most wallets never ask.
    mutable std::optional<std::multimap<CTxDestination, std::pair<const CWalletTx*, uint32_t>>>
        payees;

    // The HD chain was made at random in this run, so that no one can have used its keys before.
    bool fHDChainIsNew = false;

    // Of the signing run in progress.
    mutable std::unique_ptr<HDParentKeys> pHDParents;
    mutable int nSigningRuns = 0;

    // wallet.cpp. Callers hold cs_main and cs_wallet.
    void AddToSpends(CWalletTx& wtx);
    void SyncMetaData(const COutPoint& outpoint);
    // What the output brings, and the remembered amounts of its transaction, may have changed.
    void UpdateUnspent(const COutPoint& outpoint) const;
    void UpdateUnspentAround(const CWalletTx& wtx) const;
    void RebuildUnspent() const;
    void RewriteWithoutKeyPool();

    // payees.cpp. Callers hold cs_wallet.
    void AddPayees(const CWalletTx& wtx) const;
    void RemovePayees(const CWalletTx& wtx) const;
    // Whether the wallet owns what these are paid may have changed.
    void UpdateOwnership(const std::set<CTxDestination>& changed);
    void UpdateOwnership(const CScript& changed);
    // Those whose outputs can belong to the wallet because of these keys.
    std::set<CTxDestination> PayeesWith(const std::vector<CKeyID>& keys) const;

    // encrypt.cpp: the steps of EncryptWallet, and of each unlock
    class EncryptedCopy;
    // The file gets all of it or nothing. False, with the wallet as it was, when that fails.
    bool StoreEncrypted(const EncryptedCopy& copy, const SecureVector& vMasterKey,
                        const CMasterKey& record);
    void TakeOver(const EncryptedCopy& copy);
    void RenewPool();
    // Rewrites the file while it may hold old copies of the keys that are not encrypted.
    void FinishEncryption();
    void ResumeBackups();
    bool UnlockKeys(const SecureVector& vMasterKeyIn, bool fForMixingOnly);

    // keycheck.cpp. Callers hold cs_wallet. The master key of a plain wallet is empty.
    std::optional<std::vector<CKeyID>> uncheckedKeys;  // nothing before the check has begun
    // A damaged seed is made anew from what else the file knows of it.
    void RestoreSeed(const SecureVector& vMasterKeyIn);
    // Checks what the wallet gives out next, and leaves the rest to CheckKeys.
    void BeginKeyCheck(const SecureVector& vMasterKeyIn);
    // All that are not encrypted, at once: the encryption replaces only records of good ones.
    void CheckPlainKeys();
    // Takes the lock itself. False when none is left or the wallet is locked.
    bool CheckNextKeys(std::set<CKeyID>& bad);
    std::set<CKeyID> FindBadKeys(const SecureVector& vMasterKeyIn,
                                 std::span<const CKeyID> ids) const;
    // With the seed at hand, keys in the place of its own can be replaced.
    void TakeOutBadKeys(const std::set<CKeyID>& bad, bool fSeed);
    void RestoreMissingKeys();

    // keys.cpp
    void NoteKeyTime(int64_t nCreateTime);
    static std::vector<CScript> ScriptsOf(const CPubKey& pubkey);
    void StopWatching(const CPubKey& pubkey);
    // The key of that place in the chain; an invalid one when the address there is not its own.
    static CKey DeriveHDKey(HDParentKeys& parents, const CHDPubKey& place);
    // The chain in the clear. Throws std::runtime_error; the text names the caller.
    CHDChain PlainHDChain(const char* caller) const;

    // import.cpp
    // All of them last, or none does.
    bool ImportTogether(std::span<const CImportedKey> keys);

    // newkeys.cpp
    // Drops the entries whose keys are lost or in use.
    void CleanPool();
    CKeyMetadata MetadataOfNewKey() const;
    // Makes keys and stores them, with records of the pool when they are for it.
    std::vector<CPubKey> MakeKeys(uint32_t nAccountIndex, size_t nExternal, size_t nInternal,
                                  bool fForPool);
    std::vector<CPubKey> MakeHDKeys(uint32_t nAccountIndex, const std::vector<bool>& internal,
                                    bool fForPool);
    std::vector<CPubKey> MakeRandomKeys(const std::vector<bool>& internal, bool fForPool);
    std::vector<CHDPubKey> DeriveKeys(uint32_t nAccountIndex, const std::vector<bool>& internal,
                                      CHDChain& chain, bool fNew) const;
    // Makes the keys again that the HD chain has made and the file has lost. The next start looks
    // for payments to them. Throws std::runtime_error. The caller holds cs_wallet.
    void RestoreHDKeys();

    // usedkeys.cpp: keys that a copy of this wallet has given out; see there. Callers hold cs_main
    // and cs_wallet.
    void ReadUsedKeys();
    // A known transaction pays to these keys. False when that is no news.
    bool NotePaidKeys(const std::set<CKeyID>& ids);
    KeyPlace PlaceOf(const CKeyID& id) const;
    // The numbers of the keys that were given out elsewhere and paid; also those for change.
    std::set<int64_t> paidElsewhere[2];
    int64_t nLastPaid[2] = {-1, -1};  // wherever it was given out
    // How many keys of the seed were passed over since then.
    int64_t CountPassedOver(bool fInternal) const;
    bool IsInUse(const CKeyID& id, const KeyPlace& place) const;
    // A payment to a key that was given out elsewhere shows that the wallet was restored from its
    // words or from a backup. All keys that may be in use leave the pool, and as many follow, so
    // that the next payments are seen as well. True when there are new keys that may have been
    // paid. The first payment from another wallet to a key gives it an entry in the address book.
    bool TakeOutUsedKeys(const CTransaction& tx);
    bool fFromElsewhere = false;  // so all keys before a paid one were given out
    bool fOldCopy = false;        // the owner was told

    // tracking.cpp. Callers hold cs_main and cs_wallet.
    std::set<uint256> setToSubmit;  // those that may be in no block and not in the pool
    const CBlockIndex* pindexLastTip = nullptr;  // also after blocks were only taken back
    int64_t nLastTipTime = 0;                    // 0 when there is no chain
    void SubmitWaiting();
    void SetUnsent(const uint256& hash, bool fUnsent);
    bool StoreTx(const CWalletTx& wtx, CWalletDB* pwalletdb);
    bool RestoreNotes(CWalletTx& wtx, CWalletDB* pwalletdb) const;
    uint32_t SmartTime(const CWalletTx& wtx, int64_t nBlockTime) const;
    void MarkConflicted(const uint256& hashBlock, const uint256& hashTx, bool fStore);
    // What spends a transaction that the chain has ruled out can be in no block either.
    void RuleOutSpenders(bool fStore);
    // Puts the mark on the transaction and on all that spend its outputs, where `applies` says so.
    // Gives the marked ones.
    std::vector<uint256> MarkWithDescendants(const uint256& hashTx, const uint256& mark,
                                             const std::function<bool(const CWalletTx&)>& applies,
                                             bool fStore);
};
