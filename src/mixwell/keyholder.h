// Fresh keys for the outputs of one undertaking, of which only its end tells whether they are used.
#pragma once

#include <memory>
#include <optional>
#include <vector>

class CReserveKey;
class CScript;
class CWallet;

// Has no lock. Keys that are still held when it goes return to the pool, so it is empty before
// their wallet goes.
class CKeyHolderStorage
{
public:
    CKeyHolderStorage();
    ~CKeyHolderStorage();

    // Reserves a receiving key and gives the script that pays to it; nothing when the pool is
    // empty.
    std::optional<CScript> AddKey(CWallet& wallet);
    // False when that could not be stored: nobody may be told of them then.
    [[nodiscard]] bool KeepAll();
    void ReturnAll();

private:
    std::vector<std::unique_ptr<CReserveKey>> vecKeyHolders;
};
