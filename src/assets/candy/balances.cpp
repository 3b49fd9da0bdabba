/*
 * Stores balances under keys made of a range name, the address and a height, whose bytes sort by
 * address and then by height. ChangeBalances updates them as part of a block's batch. It keeps the
 * old amount at the last candy height only when an address changes for the first time after it, so
 * readers seek to a height and take the first record found there or later. ReplaceBalances swaps
 * the whole set.
 */
#include "assets/candy/balances.h"

#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/indexrecords.h"

#include <boost/thread/thread.hpp>

#include <memory>
#include <optional>
#include <utility>

namespace
{
// A text that ends in a null, so that the records are in the order of the texts' bytes.
template <typename String>
class CTerminatedText
{
public:
    explicit CTerminatedText(String& text) : text(text) {}

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        // The null makes "ab" sort before "abc", whatever follows in the key. A length in front
        // would sort by length first. The text itself must not contain a null.
        s.write(text.c_str(), text.size() + 1);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
    {
        text.clear();
        for (char c; s.read(&c, 1), c != '\0';) text.push_back(c);
    }

private:
    String& text;
};

struct AddressAt {
    std::string address;
    int32_t nHeight = HEIGHT_NOW;

    // The database compares keys as bytes, so the height needs its highest byte first to sort as a
    // number. HEIGHT_NOW then comes after all candy heights of the address.
    SERIALIZATION_OP { READ_WRITE(CTerminatedText(self.address), CBigEndian(self.nHeight)); }
};

const std::string& Range()
{
    static const std::string range = "balance";
    return range;
}

// Writes the same bytes that GetRecord reads back as a pair, without copying the address. The text
// must outlive the key.
struct Key {
    const std::string& address;
    int32_t nHeight;

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        ::Serialize(s, Range(), nType, nVersion);
        ::Serialize(s, CTerminatedText(address), nType, nVersion);
        ::Serialize(s, CBigEndian(nHeight), nType, nVersion);
    }
};

// False at the end of the range.
bool GetRecord(CDBIterator& records, AddressAt& key, CAmount& nAmount)
{
    static const std::string prefix = db_detail::Encode(Range());
    std::pair<std::string, AddressAt> stored;
    if (!records.Valid() || !records.KeyStartsWith(prefix)) return false;
    // Leaving the range is a normal end, but a record inside it that cannot be read must not pass
    // for one, or balances would silently be missing.
    if (!records.GetKey(stored) || !records.GetValue(nAmount)) {
        throw dbwrapper_error("a record of an address's coins does not decode");
    }
    key = std::move(stored.second);
    return true;
}
}  // namespace

void ChangeBalances(CBlockIndexBatch& batch, const std::map<std::string, CAmount>& changes,
                    int nLastCandyHeight)
{
    // Single keys instead of a search: most are missing, and that costs the database next to
    // nothing.
    for (const auto& [address, nChange] : changes) {
        CAmount nBefore = 0;
        // Older compilers capture a structured binding only like this.
        const auto change = [&, nChange = nChange](std::optional<CAmount>& now) {
            // The update below needs the amount from before this block, so this one has to run
            // first.
            nBefore = now.value_or(0);
            now = nBefore + nChange;
            if (now == 0) now.reset();
        };
        batch.Update<CAmount>(Key{address, HEIGHT_NOW}, change);
        if (nLastCandyHeight <= 0) continue;
        // Only the first change after a candy height writes here. With 100 coins and last candy
        // height 500, a block at 510 that adds 20 stores 100 for 500 and 120 for now; 5 more at
        // 515 make it 125 and leave 500 alone. A 0 is stored too, since a search from 500 would
        // otherwise find a later amount.
        batch.Update<CAmount>(Key{address, nLastCandyHeight}, [&](std::optional<CAmount>& then) {
            if (!then) then = nBefore;
        });
    }
}

CAmount ReadBalance(const CBlockTreeDB& db, const std::string& address, int nHeight)
{
    const auto records = db.NewIterator();
    // Lands on the first record at this height or later. With records at 500, at 700 and for now,
    // asking for 600 finds the one at 700, because the coins did not change in between.
    records->Seek(Key{address, nHeight});
    AddressAt key;
    CAmount nAmount = 0;
    return GetRecord(*records, key, nAmount) && key.address == address ? nAmount : 0;
}

std::vector<std::pair<int32_t, CAmount>> ReadBalances(CDBIterator& records,
                                                      const std::string& address, int nHeight)
{
    std::vector<std::pair<int32_t, CAmount>> balances;
    records.Seek(Key{address, nHeight});
    AddressAt key;
    for (CAmount nAmount; GetRecord(records, key, nAmount) && key.address == address;
         records.Next()) {
        balances.emplace_back(key.nHeight, nAmount);
    }
    return balances;
}

void ForEachBalance(CDBIterator& records,
                    const std::function<void(const std::string& address, int nHeight,
                                             CAmount nAmount, CAmount nNext)>& apply)
{
    records.Seek(Range());
    AddressAt key, next;
    CAmount nAmount = 0, nNext = 0;
    bool fMore = GetRecord(records, key, nAmount);
    while (fMore) {
        boost::this_thread::interruption_point();
        records.Next();
        fMore = GetRecord(records, next, nNext);
        // The last record of an address has nothing after it, so its next amount is 0: either it
        // is the present amount, or the address holds nothing now.
        apply(key.address, key.nHeight, nAmount, fMore && next.address == key.address ? nNext : 0);
        std::swap(key, next);
        nAmount = nNext;
    }
}

void ReplaceBalances(CBlockTreeDB& db, const BalanceRecords& balances)
{
    // Erasing and writing share one batch, applied in order, so a key that is both erased and
    // written again keeps its new amount.
    CDBBatch batch(db.GetObfuscateKey());
    const auto records = db.NewIterator();
    records->Seek(Range());
    AddressAt key;
    for (CAmount nAmount; GetRecord(*records, key, nAmount); records->Next()) {
        batch.Erase(Key{key.address, key.nHeight});
    }
    for (const auto& [at, nAmount] : balances) batch.Write(Key{at.first, at.second}, nAmount);
    db.WriteBatch(batch, true);
}
