#include "wallet/keys/usedkeys.h"

#include "script/standard.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/translation.h"
#include "wallet/storage/store.h"
#include "wallet/wallet.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

namespace fs = std::filesystem;

// The records of a wallet's file: the name of its list, and whether it ever came from elsewhere.
static const std::string LIST = "usedkeys";
static const std::string MOVED = "usedkeysmoved";

// When the file was made, which no program can pretend. 0 where the disk does not tell: there a
// copy of the whole directory looks like the original.
static int64_t BirthOf(const fs::path& file)
{
    constexpr int64_t NANOS = 1000000000;
#ifdef __APPLE__
    struct stat status = {};
    stat(file.c_str(), &status);
    return status.st_birthtimespec.tv_sec * NANOS + status.st_birthtimespec.tv_nsec;
#else
    struct statx status = {};
    statx(AT_FDCWD, file.c_str(), 0, STATX_BTIME, &status);
    return status.stx_btime.tv_sec * NANOS + status.stx_btime.tv_nsec;
#endif
}

static std::string Failure(const fs::path& file)
{
    return tinyformat::format(_("%s cannot be read or written: %s"), file.string(),
                              std::strerror(errno));
}

// The disk has the lines when it returns. Otherwise it throws, and the file is as it was.
static void Append(const fs::path& path, const std::string& lines)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "abe"), std::fclose);
    if (file) {
        std::setvbuf(file.get(), nullptr, _IONBF, 0);
        const auto size = fs::file_size(path);
        if (std::fwrite(lines.data(), lines.size(), 1, file.get()) == 1 && FileCommit(file.get())) {
            return;
        }
        TruncateFile(file.get(), size);
    }
    throw std::runtime_error(Failure(path));
}

static std::string LineOf(const CKeyID& id)
{
    return HexStr(id) + "\n";
}

// An old list may be put back into the very file that it was copied from. Then it is shorter than
// the small file beside it says. That one is made anew with each key and names its own birth, so it
// cannot be put back unnoticed either.
static fs::path SizeFileOf(const fs::path& list)
{
    return list.string() + ".size";
}

// Where it cannot be written the earlier one stays, which holds as well.
static void NoteSize(const fs::path& list)
{
    const fs::path fresh = SizeFileOf(list).string() + ".new";
    std::ofstream file(fresh);
    file << fs::file_size(list) << ' ' << BirthOf(fresh);
    file.close();
    if (file) RenameOver(fresh, SizeFileOf(list));
}

static bool IsLatest(const fs::path& list)
{
    std::ifstream file(SizeFileOf(list));
    uintmax_t size = 0;
    int64_t birth = 0;
    // Older versions made none, and after a power failure it may be empty.
    if (!(file >> size >> birth)) return true;
    return size <= fs::file_size(list) && birth == BirthOf(SizeFileOf(list));
}

// The first line has the name of the list and the birth of its file, each other one a key's id.
void UsedKeys::Open(const fs::path& file)
{
    std::ifstream old(file);
    const bool fOpen = old || errno == ENOENT;
    std::string text, birth;
    old >> text >> birth;
    bool fSame = birth == std::to_string(BirthOf(file)) && IsLatest(file);
    name = uint256S(text);
    while (old >> text) {
        const std::vector<unsigned char> bytes = ParseHex(text);
        if (bytes.size() == CKeyID::size()) {
            ids.insert(ids.end(), CKeyID(uint160(bytes)));  // most of them are in order
        } else {
            fSame = false;
        }
    }
    if (!fOpen || old.bad()) {
        fSame = false;
        QueueMessageBox(Failure(file), "", CClientUIInterface::STYLE_WARNING);
    }
    if (!fSame) name = GetRandHash();

    path = file.string() + ".new";
    std::ofstream(path, std::ios::trunc);
    std::string lines = name.GetHex() + " " + std::to_string(BirthOf(path)) + "\n";
    for (const CKeyID& id : ids) lines += LineOf(id);
    Append(path, lines);
    fs::rename(path, file);
    CommitDirectory(file.parent_path());
    path = file;
    NoteSize(path);
}

void UsedKeys::Add(const std::vector<CKeyID>& used)
{
    std::string lines;
    for (const CKeyID& id : used) {
        if (!Contains(id)) lines += LineOf(id);
    }
    if (!path.empty() && !lines.empty()) {
        Append(path, lines);
        NoteSize(path);
    }
    ids.insert(used.begin(), used.end());
}

// The keys that the transaction pays to, of whatever wallet.
static std::set<CKeyID> PaidKeys(const CTransaction& tx)
{
    std::set<CKeyID> ids;
    for (const CTxOut& out : tx.vout) {
        CTxDestination address;
        ExtractDestination(out.scriptPubKey, address);
        if (const auto* id = std::get_if<CKeyID>(&address)) ids.insert(*id);
    }
    return ids;
}

static constexpr int64_t MOST_PASSED_OVER = 100;

// How far from a paid key others may be in use. A locked wallet needs the rest of its pool.
static int64_t Reach(const KeyPool& pool)
{
    const int64_t nReady = pool.KeypoolCountExternalKeys();
    return std::min(std::max(nReady, GetNumberOption("-keypool")) / 2, MOST_PASSED_OVER);
}

void CWallet::ReadUsedKeys()
{
    UsedKeys& list = keyPool.usedKeys;
    list.Open(GetDataDir() / "usedkeys.dat");
    uint256 named;
    {
        CWalletDB db(strWalletFile, "r");
        db.Read(LIST, named);
        fFromElsewhere = db.Exists(MOVED);
    }
    const bool fForeign = named != list.Name();
    if (fForeign) {
        std::set<CKeyID> given, ready;
        GetKeys(given);
        keyPool.GetAllReserveKeys(ready);
        for (const CKeyID& id : ready) given.erase(id);
        list.Add({given.begin(), given.end()});
    }
    for (const auto& [hash, wtx] : mapWallet) NotePaidKeys(PaidKeys(wtx));
    PassOverUsedKeys(fForeign);
    if (fForeign) Store([&](CWalletDB& db) { return db.Write(LIST, list.Name()); });
}

void CWallet::NoteMove()
{
    if (std::exchange(fFromElsewhere, true)) return;
    Store([](CWalletDB& db) { return db.Write(MOVED, true); });
}

KeyPlace CWallet::PlaceOf(const CKeyID& id) const
{
    const auto key = mapHdPubKeys.find(id);
    if (key == mapHdPubKeys.end()) return {false, keyPool.NumberOf(id)};
    return {key->second.nChangeIndex != 0, key->second.extPubKey.nChild};
}

bool CWallet::NotePaidKeys(const std::set<CKeyID>& ids)
{
    bool fNews = false;
    for (const CKeyID& id : ids) {
        const auto [fInternal, nNumber] = PlaceOf(id);
        nLastPaid[fInternal] = std::max(nLastPaid[fInternal], nNumber);
        if (nNumber == -1 || keyPool.usedKeys.Contains(id)) continue;
        fNews |= paidElsewhere[fInternal].insert(nNumber).second;
    }
    return fNews;
}

int64_t CWallet::CountPassedOver(bool fInternal) const
{
    std::set<CKeyID> ready;
    keyPool.GetAllReserveKeys(ready);
    return std::ranges::count_if(mapHdPubKeys, [&](const auto& entry) {
        const auto& [id, key] = entry;
        return (key.nChangeIndex != 0) == fInternal &&
               key.extPubKey.nChild > nLastPaid[fInternal] && !ready.contains(id) &&
               !addressBook.Find(id);
    });
}

bool CWallet::IsInUse(const CKeyID& id, const KeyPlace& place) const
{
    // Those before a paid key were given out where this wallet comes from. In one that stayed they
    // are its own, but for the last few, fewer than a copy passes over: so it keeps apart from a
    // copy that is used at the same time, and need not leave its place whenever that one is paid.
    const std::set<int64_t>& paid = paidElsewhere[place.fInternal];
    const int64_t nReach = Reach(keyPool);
    const auto near = paid.lower_bound(place.nNumber - nReach);
    return (near != paid.end() && (fFromElsewhere || *near <= place.nNumber + nReach / 10)) ||
           keyPool.usedKeys.Contains(id);
}

bool CWallet::TakeOutUsedKeys(const CTransaction& tx)
{
    const std::set<CKeyID> ids = PaidKeys(tx);
    bool fMorePaid = false;
    // It may pay the new keys, too.
    while (NotePaidKeys(ids) && PassOverUsedKeys(false)) fMorePaid = true;

    const auto isOwn = [this](const CTxIn& in) { return IsMine(in) != MINE_NO; };
    if (tx.IsCoinBase() || std::ranges::any_of(tx.vin, isOwn)) return fMorePaid;
    for (const CKeyID& id : ids) {
        if (HaveKey(id) && !addressBook.Find(id)) SetAddressBook(id, "", "receive");
    }
    return fMorePaid;
}

bool CWallet::PassOverUsedKeys(bool fGuess)
{
    LOCK(cs_wallet);
    const auto fill = [this] {
        try {
            return TopUpKeyPool();
        } catch (const std::exception& e) {
            LogPrintError("PassOverUsedKeys: %s", e.what());
            return false;
        }
    };
    // A short pool would hide how many keys customers may have.
    if (fGuess && IsHDEnabled()) {
        NoteMove();
        fill();
    }
    std::set<int64_t> used, guessed;
    for (const KeyPool::Entries* pool : {&keyPool.External(), &keyPool.Internal()}) {
        std::vector<int64_t> left;
        for (const auto& [nIndex, entry] : *pool) {
            const CKeyID id = entry.vchPubKey.GetID();
            IsInUse(id, PlaceOf(id)) ? void(used.insert(nIndex)) : left.push_back(nIndex);
        }
        if (!fGuess) continue;
        const int64_t nFree = MOST_PASSED_OVER - CountPassedOver(pool == &keyPool.Internal());
        guessed.insert(left.begin(),
                       left.begin() + std::clamp<int64_t>(nFree, 0, left.size() / 10));
    }
    const bool fKnown = !used.empty();
    if (!guessed.empty()) NoteMove();
    used.merge(guessed);
    if (used.empty()) return false;
    LogPrintMessage("%u keys of the pool may be in use already\n", used.size());
    keyPool.Erase(used);
    const bool fFilled = fill();
    if (!IsHDEnabled()) {
        // Random keys that are made now are no help: the other copy has made its own.
        if (!fKnown || std::exchange(fOldCopy, true)) return false;
        QueueMessageBox(
            _("This wallet was restored or moved, or an older version of the program used it last. "
              "If it is your newest copy, all is well: only make a new backup soon. If there is a "
              "newer one, restore that: this one lacks the keys that were made later, and sees no "
              "payment to them."),
            "", CClientUIInterface::STYLE_WARNING);
        return false;
    }
    if (fFilled) {
        fOwnershipChanged = true;
        return true;
    }
    // The next key that was paid may be one that the locked wallet has yet to make.
    if (!fKnown || std::exchange(fKeysMissing, true)) return false;
    QueueMessageBox(_("Keys that this wallet had made ahead were in use already, as after the "
                      "return to an old backup. It may not see payments to later keys. Unlock it, "
                      "fill its key pool and restart the program: it will look for them then."),
                    "", CClientUIInterface::STYLE_WARNING);
    return false;
}
